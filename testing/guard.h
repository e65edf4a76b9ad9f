#pragma once

#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <span>

// Memory that ends, or begins, exactly at an unreadable page: one byte too far ends the test, also where no sanitizer
// looks. The sanitizers in turn don't know about these blocks, so it pays to run both.
class GuardedBlock {
public:
    enum Side { Behind, Before };

    // With a guard behind, data() is only as aligned as the size is.
    explicit GuardedBlock(size_t bytes, Side guard = Behind) : m_size(bytes) {
        const size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
        const size_t inner = (bytes + page - 1) / page * page;
        m_mapped = inner + 2 * page;
        m_map =
            static_cast<uint8_t*>(mmap(nullptr, m_mapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        if (m_map == MAP_FAILED || mprotect(m_map, page, PROT_NONE) != 0 ||
            mprotect(m_map + page + inner, page, PROT_NONE) != 0)
            std::abort();
        m_data = m_map + page + (guard == Behind ? inner - bytes : 0);
    }
    explicit GuardedBlock(std::span<const uint8_t> content, Side guard = Behind) : GuardedBlock(content.size(), guard) {
        if (!content.empty()) std::memcpy(m_data, content.data(), content.size());
    }
    ~GuardedBlock() { munmap(m_map, m_mapped); }
    GuardedBlock(const GuardedBlock&) = delete;
    GuardedBlock& operator=(const GuardedBlock&) = delete;

    uint8_t* data() { return m_data; }
    size_t size() const { return m_size; }
    std::span<uint8_t> bytes() { return {m_data, m_size}; }
    template <class T>
    T* as() {
        return reinterpret_cast<T*>(m_data);
    }

private:
    size_t m_size;
    size_t m_mapped;
    uint8_t* m_map;
    uint8_t* m_data;
};

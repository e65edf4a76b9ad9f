#pragma once

#include <new>
#include <utility>

#include "platform/platform.h"

// Memory of a caller's context, owned. Sizes come from files, so growing answers false instead of throwing.
class Block {
public:
    explicit Block(MMemContext context = nullptr) : m_context(context) {}
    ~Block() { release(); }
    Block(Block&& other) noexcept
        : m_context(other.m_context),
          m_data(std::exchange(other.m_data, nullptr)),
          m_size(std::exchange(other.m_size, 0)) {}
    Block& operator=(Block&& other) noexcept {
        std::swap(m_context, other.m_context);
        std::swap(m_data, other.m_data);
        std::swap(m_size, other.m_size);
        return *this;
    }

    // Room for at least that many bytes. Growing loses the contents; new memory is cleared.
    bool reserve(size_t bytes) {
        if (m_data && bytes <= m_size) return true;
        release();
        m_data = static_cast<uint8_t*>(MMemAllocZero(m_context, bytes));
        m_size = m_data ? bytes : 0;
        return m_data != nullptr;
    }
    void release() {
        MMemFree(m_context, m_data);
        m_data = nullptr;
        m_size = 0;
    }

    uint8_t* data() const { return m_data; }
    size_t size() const { return m_size; }
    explicit operator bool() const { return m_data != nullptr; }

private:
    MMemContext m_context;
    uint8_t* m_data = nullptr;
    size_t m_size = 0;
};

// A record that lives in a memory context; null when that is full.
template <class Record, class... Arguments>
Record* makeIn(MMemContext context, Arguments&&... arguments) {
    void* memory = MMemAlloc(context, sizeof(Record));
    return memory ? new (memory) Record(std::forward<Arguments>(arguments)...) : nullptr;
}

template <class Record>
void destroyIn(MMemContext context, Record* record) {
    if (!record) return;
    record->~Record();
    MMemFree(context, record);
}

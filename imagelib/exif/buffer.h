#pragma once

#include <algorithm>
#include <cstring>
#include <span>
#include <utility>

#include "platform/platform.h"

namespace exif {

using ByteSpan = std::span<const uint8_t>;

// Bytes whose number comes from a file: a lack of memory is an answer. What is released goes to callers, who give it
// back to MeFreeExifData.
class Buffer {
public:
    Buffer() = default;
    // Takes over a block that such a buffer had released.
    Buffer(uint8_t* data, size_t size) : m_data(data), m_size(size) {}
    Buffer(Buffer&& other) noexcept
        : m_data(std::exchange(other.m_data, nullptr)), m_size(std::exchange(other.m_size, 0)) {}
    Buffer& operator=(Buffer&& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_size, other.m_size);
        return *this;
    }
    ~Buffer() { MMemFree(nullptr, m_data); }

    // Keeps the content as far as it fits. Further bytes are not cleared.
    [[nodiscard]] bool resize(size_t bytes) {
        if (bytes > m_size || !m_data) {
            void* const grown = MMemRealloc(nullptr, m_data, std::max<size_t>(bytes, 1));
            if (!grown) return false;
            m_data = static_cast<uint8_t*>(grown);
        }
        m_size = bytes;
        return true;
    }
    [[nodiscard]] bool append(ByteSpan bytes) {
        const size_t before = m_size;
        if (!resize(before + bytes.size())) return false;
        if (!bytes.empty()) std::memcpy(m_data + before, bytes.data(), bytes.size());
        return true;
    }
    [[nodiscard]] bool append(size_t count, uint8_t byte) {
        const size_t before = m_size;
        if (!resize(before + count)) return false;
        std::memset(m_data + before, byte, count);
        return true;
    }
    [[nodiscard]] bool assign(ByteSpan bytes) {
        Buffer fresh;
        if (!fresh.append(bytes)) return false;
        *this = std::move(fresh);
        return true;
    }
    void clear() { *this = Buffer(); }
    uint8_t* release() {
        m_size = 0;
        return std::exchange(m_data, nullptr);
    }

    uint8_t* data() const { return m_data; }
    size_t size() const { return m_size; }
    bool empty() const { return m_size == 0; }
    operator ByteSpan() const { return {m_data, m_size}; }
    std::span<uint8_t> bytes() const { return {m_data, m_size}; }

private:
    uint8_t* m_data = nullptr;
    size_t m_size = 0;
};

// What callers give; nothing without a pointer or a size.
inline ByteSpan spanOf(const void* data, int32_t size) {
    return {static_cast<const uint8_t*>(data), data && size > 0 ? static_cast<size_t>(size) : 0};
}
inline ByteSpan bytesOf(const char* text, size_t size) { return {reinterpret_cast<const uint8_t*>(text), size}; }

}  // namespace exif

/*
 * Keeps a stream's whole content in one piece of memory, either the caller's block or one that
 * grows on the heap. Writing and resizing first ask reserve() for room, then go by the capacity
 * they find, so a refused reserve() shows as a short write or a false setSize().
 */
#include "platform/memory_stream.h"

#include <algorithm>
#include <cstdlib>

uint32_t MemoryStream::readBeyondWindow(uint8_t* to, uint32_t bytes) {
    // The position may lie past the end, after setSize() has shortened the content for instance;
    // the subtraction below would then wrap.
    if (m_position >= m_windowBytes) return 0;
    bytes = std::min(bytes, m_windowBytes - m_position);
    std::memcpy(to, m_window + m_position, bytes);
    m_position += bytes;
    return bytes;
}

uint32_t MemoryStream::write(const uint8_t* from, uint32_t bytes) {
    bytes = std::min(bytes, kLimit - m_position);
    reserve(m_position + bytes);
    if (m_position >= m_capacity) return 0;
    bytes = std::min(bytes, m_capacity - m_position);
    // A gap left by seeking past the end reads as zeros: with 10 bytes of content and position 15,
    // bytes 10 to 14 are cleared.
    if (m_position > m_windowBytes) std::memset(m_window + m_windowBytes, 0, m_position - m_windowBytes);
    // Two streams may lie over the same block.
    std::memmove(m_window + m_position, from, bytes);
    m_position += bytes;
    m_windowBytes = std::max(m_windowBytes, m_position);
    return bytes;
}

bool MemoryStream::setSize(uint32_t bytes) {
    reserve(bytes);
    if (bytes > m_capacity) return false;
    if (bytes > m_windowBytes) std::memset(m_window + m_windowBytes, 0, bytes - m_windowBytes);
    m_windowBytes = bytes;
    return true;
}

BlockStream::BlockStream(uint8_t* block, uint32_t bytes) {
    m_window = block;
    m_windowBytes = m_capacity = std::min(bytes, kLimit);
}

GrowingStream::GrowingStream(uint32_t sizeHint) {
    // A hint is a guess, often a whole file's size: a wrong one must not cost much.
    constexpr uint32_t kTrusted = 1 << 20;
    reserve(std::min(sizeHint, kTrusted));
}

GrowingStream::~GrowingStream() { std::free(m_window); }

void GrowingStream::reserve(uint32_t bytes) {
    if (bytes <= m_capacity) return;
    // Doubling keeps many small writes from copying the content each time. From 4096, a need of
    // 5000 gives 8192.
    const uint32_t roomy = std::max({bytes, std::min(m_capacity, kLimit / 2) * 2, 4096u});
    // If the roomy size is refused, the bare need may still be granted. If both are, the old block
    // stays in use.
    for (const uint32_t capacity : {roomy, bytes}) {
        if (void* block = std::realloc(m_window, capacity)) {
            m_window = static_cast<uint8_t*>(block);
            m_capacity = capacity;
            return;
        }
    }
}

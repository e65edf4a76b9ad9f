#pragma once

#include "imagelib/jpeg/memory.h"
#include "imagelib/jpeg/stream.h"

namespace jpeg {

// A window of the stream. Several windows can share one stream: each goes to its own place before it reads.
// Offsets count from the stream's start, wherever the photo begins in it.
class Bytes {
public:
    [[nodiscard]] bool open(Memory& memory, const Stream& stream, uint32_t size) {
        m_stream = &stream;
        return m_buffer.allocate(memory, size);
    }

    uint32_t offset() const { return m_base + m_at; }
    // Within the window this costs nothing.
    void seek(uint32_t offset) {
        if (offset >= m_base && offset <= m_base + m_valid) {
            m_at = offset - m_base;
        } else {
            m_base = offset;
            m_at = m_valid = 0;
        }
        m_ended = false;
    }

    // -1 at the end.
    int next() { return m_at < m_valid || refill() ? m_buffer[m_at++] : -1; }
    // The bytes at hand: none only at the end.
    const uint8_t* rest(uint32_t& count) {
        if (m_at == m_valid) refill();
        count = m_valid - m_at;
        return m_buffer.get() + m_at;
    }
    void skip(uint32_t count) { m_at += count; }
    bool ended() const { return m_ended; }
    // After the stream was exchanged for another one.
    void forget() {
        m_base = offset();
        m_at = m_valid = 0;
        m_ended = false;
    }

private:
    bool refill();

    const Stream* m_stream = nullptr;
    Array<uint8_t> m_buffer;
    uint32_t m_base = 0;  // stream offset of the first byte
    uint32_t m_valid = 0;
    uint32_t m_at = 0;
    bool m_ended = false;
};

}  // namespace jpeg

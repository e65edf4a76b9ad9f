/*
 * Decodes header fields in either byte order and returns a stream to an earlier position. The
 * number readers all go through bytes, so its check of the failure covers them. Neither class
 * closes the stream; the caller keeps it open for as long as they live.
 */
#pragma once

#include <cstring>

#include "platform/platform.h"
#include "platform/result.h"

// Numbers out of a stream's header. After the first failure all numbers are 0 and nothing moves any more, so a parser
// reads on and asks once.
class StreamReader {
public:
    explicit StreamReader(MStreamHandle stream) : m_stream(stream) {}

    bool bytes(void* buffer, uint32_t count) {
        if (!m_failure && MStreamRead(m_stream, buffer, count) != count) m_failure = kReadFailed;
        // Also wipes what a short read left behind, so no half-filled number gets out.
        if (m_failure) std::memset(buffer, 0, count);
        return !m_failure;
    }
    uint8_t u8() {
        uint8_t byte;
        bytes(&byte, 1);
        return byte;
    }
    uint16_t u16() {
        uint8_t b[2];
        bytes(b, 2);
        return uint16_t(m_bigEndian ? b[0] << 8 | b[1] : b[1] << 8 | b[0]);
    }
    uint32_t u32() {
        // Declarators run from left to right, so the halves come off the stream in order. Bytes 01
        // 02 03 04 give 0x0201 and 0x0403, together 0x04030201, or 0x01020304 in big-endian order.
        const uint32_t first = u16(), second = u16();
        return m_bigEndian ? first << 16 | second : second << 16 | first;
    }
    void setBigEndian(bool on) { m_bigEndian = on; }

    void seek(uint64_t position) {
        if (m_failure) return;
        // MStreamSeek takes an int32_t; a larger position would turn negative in the cast, so it
        // counts as a failed seek.
        if (position > INT32_MAX || MStreamSeek(m_stream, kFromStart, int32_t(position)) != 0) m_failure = kSeekFailed;
    }
    void skip(uint32_t count) {
        // Added in 64 bits, so that a huge count from a file can't wrap to a position further
        // back.
        if (count) seek(uint64_t(position()) + count);
    }
    uint32_t position() const { return MStreamTell(m_stream); }

    Result failure() const { return m_failure; }

private:
    MStreamHandle m_stream;
    Result m_failure = kOk;
    bool m_bigEndian = false;
};

// Puts a stream back where it was.
class KeepPosition {
public:
    explicit KeepPosition(MStreamHandle stream) : m_stream(stream), m_position(MStreamTell(stream)) {}
    ~KeepPosition() { restore(); }
    KeepPosition(const KeepPosition&) = delete;
    KeepPosition& operator=(const KeepPosition&) = delete;

    // May be called early; the destructor then seeks to the same place once more.
    void restore() const {
        if (m_position <= INT32_MAX) MStreamSeek(m_stream, kFromStart, int32_t(m_position));
    }

private:
    MStreamHandle m_stream;
    uint32_t m_position;
};

/*
 * Carries the codec's stream operations to the caller's access function, or to the platform's
 * stream calls when there is none. Without a stream neither is called: read, write and tell answer
 * 0, flush and seek false.
 */
#pragma once

#include "imagelib/jpeg/types.h"
#include "platform/platform.h"

namespace jpeg {

// The caller's stream, through his own access function when he has one.
class Stream {
public:
    Stream() = default;
    Stream(MStreamHandle stream, JpgStreamProc access) : m_stream(stream), m_access(access) {}

    // The access function stays, so it must be able to serve the new stream too.
    void replace(MStreamHandle stream) { m_stream = stream; }
    MStreamHandle handle() const { return m_stream; }

    uint32_t read(void* buffer, uint32_t count) const {
        if (!m_stream) return 0;
        if (!m_access) return MStreamRead(m_stream, buffer, count);
        JpgStreamBytes bytes{buffer, count};
        // A count above what was asked becomes 0 and is not cut down: 120 for 100 asked reads as
        // nothing.
        return atMost(m_access(kJpgStreamRead, m_stream, &bytes), count);
    }
    uint32_t write(const void* buffer, uint32_t count) const {
        if (!m_stream) return 0;
        if (!m_access) return MStreamWrite(m_stream, buffer, count);
        // Reading and writing share one argument struct, hence the cast; the access function must
        // not change these bytes.
        JpgStreamBytes bytes{const_cast<void*>(buffer), count};
        return atMost(m_access(kJpgStreamWrite, m_stream, &bytes), count);
    }
    // False when bytes were lost.
    bool flush() const {
        if (!m_stream) return false;
        // Flush reports success by a non-zero answer, seek by 0.
        return m_access ? m_access(kJpgStreamFlush, m_stream, nullptr) != 0 : MStreamFlush(m_stream) != 0;
    }
    bool seek(uint32_t origin, int32_t offset) const {
        if (!m_stream) return false;
        if (!m_access) return MStreamSeek(m_stream, origin, offset) == 0;
        JpgStreamPlace place{origin, offset};
        return m_access(kJpgStreamSeek, m_stream, &place) == 0;
    }
    uint32_t tell() const {
        if (!m_stream) return 0;
        return m_access ? m_access(kJpgStreamTell, m_stream, nullptr) : MStreamTell(m_stream);
    }

private:
    // A broken callback must not make us read behind the buffer.
    static uint32_t atMost(uint32_t moved, uint32_t asked) { return moved <= asked ? moved : 0; }

    MStreamHandle m_stream = nullptr;
    JpgStreamProc m_access = nullptr;
};

}  // namespace jpeg

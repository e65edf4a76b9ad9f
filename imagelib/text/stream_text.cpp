/*
 * Copies a stream's first bytes into memory by seeking to the start, reading them in one call and
 * then putting the old position back; a short read counts as a failure.
 */
#include "imagelib/text/stream_text.h"

#include <algorithm>
#include <new>

Result StreamText::read(MStreamHandle stream, uint32_t atMost) {
    const uint32_t position = MStreamTell(stream);
    const uint32_t size = std::min(MStreamGetSize(stream), atMost);
    m_bytes.reset(new (std::nothrow) char[size]);
    if (!m_bytes) return kNoMemory;
    if (MStreamSeek(stream, kFromStart, 0) != 0 || MStreamRead(stream, m_bytes.get(), size) != size) return kReadFailed;
    m_size = size;
    MStreamSeek(stream, kFromStart, static_cast<int32_t>(position));
    return kOk;
}

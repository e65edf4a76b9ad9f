/*
 * Refills the window from the offset just behind the bytes consumed, moving the shared stream only
 * when another reader has left it elsewhere.
 */
#include "imagelib/jpeg/decoder/bytes.h"

#include <climits>

namespace jpeg {

bool Bytes::refill() {
    if (m_ended) return false;
    forget();
    m_ended = true;
    if (m_base > INT32_MAX) return false;
    if (m_stream->tell() != m_base && !m_stream->seek(kFromStart, static_cast<int32_t>(m_base))) return false;
    m_valid = m_stream->read(m_buffer.get(), static_cast<uint32_t>(m_buffer.size()));
    m_ended = m_valid == 0;
    return !m_ended;
}

}  // namespace jpeg

/*
 * Feeds the block readers with entropy-coded bytes from which the stuffed zeros are gone, while
 * still able to name places in the stream. refill() moves unused bytes to the front of the buffer,
 * appends more and closes the data at the first marker; start() enters at a recorded bit, and
 * nextMarker() with passMarker() steps to the next stretch. A place is m_start plus the bytes used
 * plus the zeros dropped among them, so position() has to run before refill() shifts the buffer.
 */
#include "imagelib/jpeg/decoder/entropy.h"

#include <algorithm>

namespace jpeg {

namespace {
constexpr uint8_t kEoi = 0xD9;
}

void EntropyData::start(uint64_t position) {
    const auto offset = static_cast<uint32_t>(position / 8);
    // Steps one byte back to see whether the place lies behind a 0xFF. If a stuffed 0 follows,
    // reading goes on behind it; otherwise the second seek returns to the place.
    m_bytes.seek(offset ? offset - 1 : 0);
    const bool afterFF = offset && m_bytes.next() == 0xFF;
    if (afterFF && m_bytes.next() != 0) m_bytes.seek(offset);
    passMarker();
    refill();
    // Only data can be entered in mid-byte.
    if (m_end) m_at = static_cast<uint32_t>(position % 8);
}

uint64_t EntropyData::position() {
    const uint32_t whole = m_at / 8;
    // Counts again only once a 0xFF is used up: one at byte 10 changes nothing until whole is 11.
    if (m_nextStuffed < whole) {
        m_stuffed += static_cast<uint32_t>(std::count(m_data + m_nextStuffed, m_data + whole, uint8_t{0xFF}));
        findStuffed(whole);
    }
    return (static_cast<uint64_t>(m_start) + whole + m_stuffed) * 8 + m_at % 8;
}

void EntropyData::findStuffed(uint32_t from) {
    const uint32_t end = m_end / 8;
    const void* found = from < end ? std::memchr(m_data + from, 0xFF, end - from) : nullptr;
    m_nextStuffed = found ? static_cast<uint32_t>(static_cast<const uint8_t*>(found) - m_data) : end;
}

uint8_t EntropyData::nextMarker() {
    while (!m_closed) {
        m_at = m_end;
        refill();
    }
    return m_marker;
}

void EntropyData::passMarker() {
    m_at = m_end = 0;
    m_closed = m_stopped = false;
    m_start = m_bytes.offset();
    m_nextStuffed = m_stuffed = 0;
}

// Drops what was used and appends what follows, up to the next marker.
bool EntropyData::refill() {
    m_start = static_cast<uint32_t>(position() / 8);
    const uint32_t used = m_at / 8;
    uint32_t length = m_end / 8 - used;
    std::memmove(m_data, m_data + used, length);
    m_at %= 8;
    m_stuffed = 0;
    while (length < kRoom && !m_closed) {
        uint32_t count;
        const uint8_t* from = m_bytes.rest(count);
        if (!count) {
            close(-1);
            break;
        }
        count = std::min(count, kRoom - length);
        const auto* ff = static_cast<const uint8_t*>(std::memchr(from, 0xFF, count));
        const uint32_t plain = ff ? static_cast<uint32_t>(ff - from) : count;
        std::memcpy(m_data + length, from, plain);
        length += plain;
        m_bytes.skip(plain);
        if (!ff) continue;
        int code = 0xFF;
        while (code == 0xFF) code = m_bytes.next();
        if (code == 0)
            m_data[length++] = 0xFF;
        else
            close(code);
    }
    m_end = length * 8;
    findStuffed(0);
    return m_end - m_at >= kLongestBlock * 8;
}

// The end of the stream stands for the end of the photo.
void EntropyData::close(int marker) {
    m_closed = true;
    m_marker = marker < 0 ? kEoi : static_cast<uint8_t>(marker);
}

}  // namespace jpeg

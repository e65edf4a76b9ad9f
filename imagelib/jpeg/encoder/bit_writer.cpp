/*
 * Carries bits and bytes to the stream through two stores: m_collected takes entropy-coded bytes
 * as they arise, and m_buffer takes bytes in their final form. settle moves the first into the
 * second, so whatever adds plain bytes or asks for the position settles first, or the order would
 * be lost. A buffer from open and a stream from start must come before any output.
 */
#include "imagelib/jpeg/encoder/bit_writer.h"

#include <algorithm>

namespace jpeg {

bool BitWriter::open(Memory& memory, uint32_t bufferSize) { return m_buffer.allocate(memory, bufferSize); }

void BitWriter::start(const Stream& stream) {
    m_stream = stream;
    m_filled = 0;
    m_written = 0;
    m_lost = false;
    m_bits = {0, 0, m_collected};
}

void BitWriter::resume(uint64_t position, uint8_t lastByte) {
    // Position 19 means 2 whole bytes and 3 bits, which are the upper three of lastByte.
    m_written = position / 8;
    m_bits.count = position % 8;
    m_bits.value = static_cast<uint64_t>(lastByte) >> (8 - m_bits.count);
}

void BitWriter::align() {
    // Three waiting bits get five ones, 31. An aligned writer is left alone, as put takes no
    // length of 0.
    if (m_bits.count) m_bits.put((1u << (8 - m_bits.count)) - 1, 8 - m_bits.count);
    settle();
}

void BitWriter::bytes(const void* from, size_t count) {
    settle();
    append(static_cast<const uint8_t*>(from), count);
}

uint64_t BitWriter::position() {
    settle();
    return (m_written + m_filled) * 8 + m_bits.count;
}

JpgResult BitWriter::flush() {
    settle();
    writeOut();
    return result();
}

// JPEG, F.1.2.3.
void BitWriter::settle() {
    constexpr uint8_t kZero = 0;
    const uint8_t* from = m_collected;
    while (from < m_bits.at) {
        const auto left = static_cast<size_t>(m_bits.at - from);
        const auto* found = static_cast<const uint8_t*>(std::memchr(from, 0xFF, left));
        // The 0xFF itself belongs to the piece, so that its zero follows directly.
        const size_t count = found ? static_cast<size_t>(found + 1 - from) : left;
        append(from, count);
        if (found) append(&kZero, 1);
        from += count;
    }
    m_bits.at = m_collected;
}

void BitWriter::append(const uint8_t* from, size_t count) {
    while (count > 0) {
        if (m_filled == m_buffer.size()) writeOut();
        const size_t piece = std::min(count, m_buffer.size() - m_filled);
        std::memcpy(m_buffer.get() + m_filled, from, piece);
        m_filled += piece;
        from += piece;
        count -= piece;
    }
}

void BitWriter::writeOut() {
    // The owner may have moved the stream since he made the encoder.
    if (m_written == 0) m_origin = m_stream.tell();
    const auto count = static_cast<uint32_t>(m_filled);
    // After a failure nothing more is written, but m_written goes on counting and positions stay
    // consistent.
    if (!m_lost && count) m_lost = m_stream.write(m_buffer.get(), count) != count;
    m_written += m_filled;
    m_filled = 0;
}

}  // namespace jpeg

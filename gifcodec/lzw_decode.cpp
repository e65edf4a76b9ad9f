#include "gifcodec/lzw_decode.h"

#include "platform/platform.h"

namespace gif {

namespace {

constexpr uint32_t kSingleBytes = 256;
// Most strings are short: eight bytes at once are faster than the right number.
constexpr uint32_t kPiece = 8;

void copyString(uint8_t* to, const uint8_t* from, uint32_t length) {
    if (length > kPiece) {
        std::memcpy(to, from, length);
        return;
    }
    uint64_t piece;
    std::memcpy(&piece, from, kPiece);
    std::memcpy(to, &piece, kPiece);
}

}  // namespace

Result LzwDecoder::start(MStreamHandle stream) {
    m_stream = stream;
    m_untaken = {};
    m_bits = m_bitCount = m_dataSize = m_dataTaken = 0;
    uint8_t rootBits = 0;
    if (MStreamRead(stream, &rootBits, 1) != 1 || rootBits < 2 || rootBits > 8) return kReadFailed;
    if (!growBlock(m_text, 0, size_t{1} << 16)) return kNoMemory;
    m_rootBits = rootBits;
    m_clearCode = 1u << rootBits;
    for (uint32_t i = 0; i < m_clearCode; ++i) {
        m_text.data()[i] = uint8_t(i);
        m_strings[i] = {i, 1};
    }
    clear();
    return kOk;
}

void LzwDecoder::clear() {
    m_end = kSingleBytes;
    m_next = m_clearCode + 2;
    m_codeBits = m_rootBits + 1;
    m_previous = {};
}

bool LzwDecoder::readCode(uint32_t* code) {
    while (m_bitCount < m_codeBits) {
        if (m_dataTaken == m_dataSize) {
            uint8_t size = 0;
            if (MStreamRead(m_stream, &size, 1) != 1 || !size) return false;
            // Of a file that was cut off, all that is there counts.
            m_dataSize = MStreamRead(m_stream, m_data, size);
            m_dataTaken = 0;
            if (!m_dataSize) return false;
        }
        m_bits |= uint32_t{m_data[m_dataTaken++]} << m_bitCount;
        m_bitCount += 8;
    }
    *code = m_bits & ((1u << m_codeBits) - 1);
    m_bits >>= m_codeBits;
    m_bitCount -= m_codeBits;
    return true;
}

// GIF89a, appendix F.
Result LzwDecoder::nextString() {
    for (;;) {
        uint32_t code = 0;
        if (!readCode(&code) || code == m_clearCode + 1) return kReadFailed;
        if (code != m_clearCode) return append(code);
        clear();
    }
}

Result LzwDecoder::append(uint32_t code) {
    if (m_next == kMostCodes) {
        // Files may go on with a full table. Nothing refers to this text any more.
        m_untaken = m_strings[code];
        return kOk;
    }
    // The string that this very code completes: the previous one and its own first byte.
    const bool isNewest = code == m_next && m_previous.length;
    if (code >= m_next && !isNewest) return kReadFailed;
    const String string = isNewest ? m_previous : m_strings[code];
    const uint32_t length = string.length + isNewest;
    if (!growBlock(m_text, m_end, size_t{m_end} + length + kPiece)) return kNoMemory;
    uint8_t* const text = m_text.data();
    copyString(text + m_end, text + string.place, string.length);
    if (isNewest) text[m_end + string.length] = text[string.place];

    if (m_previous.length) {
        m_strings[m_next++] = {m_previous.place, m_previous.length + 1};
        if (m_next == 1u << m_codeBits && m_next < kMostCodes) ++m_codeBits;
    }
    m_previous = m_untaken = {m_end, length};
    m_end += length;
    return kOk;
}

Result LzwDecoder::take(uint8_t* to, size_t count) {
    while (count) {
        if (!m_untaken.length) ZEL_TRY(nextString());
        const auto taken = uint32_t(std::min<size_t>(count, m_untaken.length));
        if (to) {
            // Where the pixels that are still wanted leave room for a whole piece.
            const uint8_t* const from = m_text.data() + m_untaken.place;
            if (count >= kPiece)
                copyString(to, from, taken);
            else
                std::memcpy(to, from, taken);
            to += taken;
        }
        m_untaken = {m_untaken.place + taken, m_untaken.length - taken};
        count -= taken;
    }
    return kOk;
}

}  // namespace gif

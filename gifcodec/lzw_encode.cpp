#include "gifcodec/lzw_encode.h"

#include <cstring>

namespace gif {

namespace {

constexpr uint32_t kRootBits = 8, kClearCode = 1 << kRootBits, kEndCode = kClearCode + 1, kMostCodes = 4096;

// The data go out in blocks of up to 255 bytes, each with its size in front.
class CodeWriter {
public:
    explicit CodeWriter(MStreamHandle stream) : m_stream(stream) {}

    void put(uint32_t code, uint32_t bits) {
        m_bits |= code << m_bitCount;
        for (m_bitCount += bits; m_bitCount >= 8; m_bitCount -= 8, m_bits >>= 8) putByte(uint8_t(m_bits));
    }
    Result finish() {
        if (m_bitCount) putByte(uint8_t(m_bits));
        if (m_size) flush();
        flush();  // the block without data that ends them
        return m_failure;
    }

private:
    void putByte(uint8_t byte) {
        m_block[++m_size] = byte;
        if (m_size == 255) flush();
    }
    void flush() {
        m_block[0] = uint8_t(m_size);
        if (!m_failure && MStreamWrite(m_stream, m_block, m_size + 1) != m_size + 1) m_failure = kWriteFailed;
        m_size = 0;
    }

    MStreamHandle m_stream;
    Result m_failure = kOk;
    uint32_t m_bits = 0;
    uint32_t m_bitCount = 0;
    uint8_t m_block[256];
    uint32_t m_size = 0;
};

// Finds the code of a string by the code of all but its last byte, and that byte. One word holds all three.
class CodeTable {
public:
    CodeTable() { clear(); }
    void clear() { std::memset(m_slots, 0xFF, sizeof(m_slots)); }

    // The place of the string, or the free one where it belongs.
    uint32_t* find(uint32_t prefix, uint8_t last) {
        const uint32_t key = prefix << 8 | last;
        uint32_t slot = (key * 0x9E3779B1u) >> (32 - kSlotBits);
        while (m_slots[slot] != kFree && m_slots[slot] >> 12 != key) slot = (slot + 1) & (kSlots - 1);
        return &m_slots[slot];
    }
    static bool isFree(uint32_t slot) { return slot == kFree; }
    static uint32_t codeOf(uint32_t slot) { return slot & (kMostCodes - 1); }
    static uint32_t slotFor(uint32_t prefix, uint8_t last, uint32_t code) { return (prefix << 8 | last) << 12 | code; }

private:
    static constexpr uint32_t kSlotBits = 14, kSlots = 1 << kSlotBits;
    static constexpr uint32_t kFree = 0xFFFFFFFF;  // no string: it would continue itself
    uint32_t m_slots[kSlots];
};

}  // namespace

// GIF89a, appendix F.
Result writeLzw(MStreamHandle stream, const uint8_t* pixels, ptrdiff_t pitch, int32_t width, int32_t height) {
    if (width < 1 || height < 1) return kBadArgument;
    const uint8_t rootBits = kRootBits;
    if (MStreamWrite(stream, &rootBits, 1) != 1) return kWriteFailed;
    CodeWriter writer(stream);
    CodeTable table;
    uint32_t next = kEndCode + 1, bits = kRootBits + 1;
    writer.put(kClearCode, bits);
    uint32_t current = pixels[0];
    for (int32_t y = 0; y < height; ++y, pixels += pitch)
        for (int32_t x = y == 0; x < width; ++x) {
            uint32_t* const slot = table.find(current, pixels[x]);
            if (!CodeTable::isFree(*slot)) {
                current = CodeTable::codeOf(*slot);
                continue;
            }
            writer.put(current, bits);
            *slot = CodeTable::slotFor(current, pixels[x], next);
            // Readers know of a string one code later.
            if (next == 1u << bits) ++bits;
            if (++next == kMostCodes) {
                writer.put(kClearCode, bits);
                table.clear();
                next = kEndCode + 1;
                bits = kRootBits + 1;
            }
            current = pixels[x];
        }
    writer.put(current, bits);
    if (next == 1u << bits) ++bits;
    writer.put(kEndCode, bits);
    return writer.finish();
}

}  // namespace gif

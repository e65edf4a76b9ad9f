/*
 * Writes the Huffman codes of one block, or tells whether the tables have them. encodeBlock
 * borrows the writer's bit state, codes the DC difference, then jumps from one AC coefficient that
 * isn't 0 to the next through the mask that present makes, and gives the state back. It checks
 * neither ranges nor missing codes, which is what canEncode is for.
 */
#include "imagelib/jpeg/encoder/block_coder.h"

#include <cstdlib>
#include <limits>

#include "imagelib/jpeg/tables.h"
#include "imagelib/pixels/wide_registers.h"

#if defined(__SSE2__)
#include <emmintrin.h>
#elif defined(ZEL_NEON)
#include <arm_neon.h>
#endif

namespace jpeg {

namespace {

int bitLength(int value) { return std::bit_width(static_cast<uint32_t>(value)); }

#if defined(__SSE2__) || defined(ZEL_NEON)

// Moves the bits of eight natural positions to their places in zig-zag order.
struct ZigZagBits {
    // Indexed by the row of the block and by which of its eight columns aren't 0. Row 1 with only
    // column 0 is natural position 8, so its entry has just bit 2. Different rows never share a
    // bit, and the eight entries can simply be combined.
    uint64_t row[8][256] = {};

    constexpr ZigZagBits() {
        for (int y = 0; y < 8; ++y)
            for (int bits = 0; bits < 256; ++bits)
                for (int x = 0; x < 8; ++x)
                    if (bits >> x & 1) row[y][bits] |= uint64_t{1} << kZigZag[y * 8 + x];
    }
};
constexpr ZigZagBits kZigZagBits;

#endif

#if defined(__SSE2__)

// Bit k is set when the coefficient at zig-zag index k isn't 0.
uint64_t present(const int16_t* block) {
    const auto* rows = reinterpret_cast<const __m128i*>(block);
    uint64_t result = 0;
    for (int y = 0; y < 8; y += 2) {
        // The narrowing must saturate: 256 becomes 127, where cutting off the upper byte would
        // make it 0 and lose the coefficient. The loads need the block's 16 byte alignment.
        const __m128i two = _mm_packs_epi16(_mm_load_si128(rows + y), _mm_load_si128(rows + y + 1));
        const int bits = _mm_movemask_epi8(_mm_cmpeq_epi8(two, _mm_setzero_si128())) ^ 0xFFFF;
        result |= kZigZagBits.row[y][bits & 255] | kZigZagBits.row[y + 1][bits >> 8];
    }
    return result;
}

#elif defined(ZEL_NEON)

uint64_t present(const int16_t* block) {
    constexpr uint8x8_t kBits = {1, 2, 4, 8, 16, 32, 64, 128};
    const auto row = [&](int y) {
        const int16x8_t values = vld1q_s16(block + y * 8);
        return vand_u8(vmovn_u16(vtstq_s16(values, values)), kBits);
    };
    const auto two = [&](int y) { return vpadd_u8(row(y), row(y + 1)); };
    // Each lane holds a different bit, so adding neighbours three times gathers a row into one
    // byte without carries.
    const uint8x8_t all = vpadd_u8(vpadd_u8(two(0), two(2)), vpadd_u8(two(4), two(6)));
    uint8_t rows[8];
    vst1_u8(rows, all);
    uint64_t result = 0;
    for (int y = 0; y < 8; ++y) result |= kZigZagBits.row[y][rows[y]];
    return result;
}

#else

uint64_t present(const int16_t* block) {
    uint64_t result = 0;
    for (int k = 0; k < 64; ++k) result |= static_cast<uint64_t>(block[kNaturalOrder[k]] != 0) << k;
    return result;
}

#endif

// A value's size, and above 4 bits its own bits: negative ones are one less. JPEG, F.1.2.1.
struct ValueBits {
    static constexpr int kLargest = 2047;
    uint16_t entry[2 * kLargest + 1] = {};

    constexpr ValueBits() {
        for (int value = -kLargest; value <= kLargest; ++value) {
            const int size = std::bit_width(static_cast<uint32_t>(value < 0 ? -value : value));
            // The value -5 has size 3 and own bits -5 + 7 = 2, so its entry is 2 << 4 | 3 = 35;
            // for 5 it is 83. The largest, 2047 with size 11, still fits into 16 bits.
            const int own = value < 0 ? value + (1 << size) - 1 : value;
            entry[value + kLargest] = static_cast<uint16_t>(own << 4 | size);
        }
    }
    // Values beyond kLargest on either side would read outside the table.
    uint32_t of(ptrdiff_t value) const { return entry[value + kLargest]; }
};
constexpr ValueBits kValueBits;

// The writer's bits for the length of a block. Registers of 64 bits hold them as they are. Those of 32 bits are filled
// first, and then written whole.
#if SIZE_MAX > UINT32_MAX
struct BlockBits : BitWriter::Bits {
    explicit BlockBits(const BitWriter::Bits& bits) : Bits(bits) {}
    const BitWriter::Bits& written() const { return *this; }
};
#else
class BlockBits {
public:
    explicit BlockBits(const BitWriter::Bits& bits)
        : m_value(static_cast<uint32_t>(bits.value)), m_free(32 - static_cast<uint32_t>(bits.count)), m_at(bits.at) {}

    // `length` is 1 to 27.
    void put(uint32_t bits, uint32_t length) {
        // An equal length goes on below, so at least one bit stays free here. As no length reaches
        // 32, an empty register always takes this branch, and the shift by m_free below stays
        // under 32.
        if (length < m_free) {
            m_value = m_value << length | bits;
            m_free -= length;
            return;
        }
        // With 5 bits free and 8 to come, the upper 5 complete the word and 3 remain. m_value
        // keeps all 8; those already stored are pushed out by later shifts.
        const uint32_t rest = length - m_free;
        store(m_value << m_free | bits >> rest);
        m_at += 4;
        m_value = bits;
        m_free = 32 - rest;
    }
    BitWriter::Bits written() {
        const uint32_t count = 32 - m_free;
        // An empty register would need a shift by 32, which is undefined. Otherwise a whole word
        // is stored but only full bytes count: 19 bits move the address by 2 and leave 3 to the
        // writer.
        if (count) store(m_value << m_free);
        return {m_value, count % 8, m_at + count / 8};
    }

private:
    void store(uint32_t word) {
        if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap32(word);
        std::memcpy(m_at, &word, sizeof word);
    }

    uint32_t m_value;
    uint32_t m_free;  // bits above those that count, 1 to 32
    uint8_t* m_at;
};
#endif

}  // namespace

int encodeBlock(BitWriter& writer, const int16_t* block, const BlockCodes& codes, int16_t& predictor) {
    BlockBits bits(writer.bits());
    // An entry holds its length in the lower five bits, and above them the code with room for the
    // value's own bits, so both go out in one put.
    const auto put = [&bits](uint32_t entry, uint32_t own) { bits.put(entry >> 5 | own, entry & 31); };

    const uint32_t difference = kValueBits.of(ptrdiff_t{block[0]} - predictor);
    predictor = block[0];
    put(codes.dc->entry[difference & 15], difference >> 4);

    const uint32_t* ac = codes.ac->entry;
    // DC is already written, and its bit would be taken for an AC coefficient.
    const uint64_t all = present(block) & ~uint64_t{1};
    size_t last = 0;
    // One turn for each register that they fill.
    for (size_t first = 0; first < 64; first += std::numeric_limits<size_t>::digits)
        for (auto left = static_cast<size_t>(all >> first); left; left &= left - 1) {
            const size_t k = first + static_cast<size_t>(std::countr_zero(left));
            size_t step = k - last;  // one more than there are zeros between
            last = k;
            // From index 1 to 21 the step is 20, for 19 zeros: one code for 16 zeros goes out, and
            // the remaining step of 4 picks the row for 3.
            for (; step > 16; step -= 16) put(ac[0xF0], 0);
            const uint32_t value = kValueBits.of(block[kNaturalOrder[k]]);
            put(ac[(step - 1) * 16 + (value & 15)], value >> 4);
        }
    // The end-of-block code stands for the zeros at the end. A block whose coefficient 63 isn't 0
    // must not have it.
    if (last != 63) put(ac[0], 0);
    writer.setBits(bits.written());
    return last ? static_cast<int>(last) + 1 : 0;
}

bool canEncode(const int16_t* block, const BlockCodes& codes, int16_t predictor) {
    const int dcSize = bitLength(std::abs(block[0] - predictor));
    // An entry of 0 means that the table has no such code.
    if (dcSize > 11 || !codes.dc->entry[dcSize]) return false;
    int run = 0;
    for (int k = 1; k < 64; ++k) {
        const int value = block[kNaturalOrder[k]];
        if (value == 0) {
            ++run;
            continue;
        }
        const int size = bitLength(std::abs(value));
        if (size > 10 || !codes.ac->entry[run % 16 * 16 + size]) return false;
        if (run > 15 && !codes.ac->entry[0xF0]) return false;
        run = 0;
    }
    // Zeros left over at the end need the end-of-block code.
    return run == 0 || codes.ac->entry[0] != 0;
}

}  // namespace jpeg

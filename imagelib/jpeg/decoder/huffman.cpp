/*
 * Checks a JPEG Huffman specification and lays its codes out for lookup by the next bits of the
 * stream. buildHuffmanTable() relies on the limits that checkHuffmanSpec() enforces, so the check
 * comes first. addValues() and addSkips() derive their tables from `coefficients` and have to
 * follow its filling; addSkips() is a separate call.
 */
#include "imagelib/jpeg/decoder/huffman.h"

#include <cstring>
#include <iterator>

namespace jpeg {

namespace {

void addValues(HuffmanTable& table) {
    for (uint32_t bits = 0; bits < std::size(table.values); ++bits) {
        const uint32_t entry = table.coefficients[bits];
        const uint32_t run = entry >> 9, length = entry & 31, size = entry >> 5 & 15;
        if (run >= HuffmanTable::kOther || length > kLookupBits) continue;
        // Shifts the code out at the top so that the value's bits lead the word: with length 5 and
        // size 2, three code bits go.
        const int32_t value = extend(bits << (32 - kLookupBits) << (length - size), size);
        table.values[bits] = static_cast<uint32_t>(value) << 16 | (run + 1) << 8 | length;
    }
}

}  // namespace

JpgResult checkHuffmanSpec(const HuffmanSpec& spec, bool dc) {
    uint32_t code = 0;
    int total = 0;
    for (int length = 1; length <= 16; ++length) {
        // Now one past the last code of this length. Counts 1, 1 give 1 and 3, below 2 and 4; a
        // first count of 2 gives 2 and is refused.
        code = (code << 1) + spec.counts[length - 1];
        total += spec.counts[length - 1];
        // No code may consist of 1-bits only.
        if (spec.counts[length - 1] && code >= 1u << length) return kJpgBadArgument;
    }
    if (total > 256) return kJpgBadArgument;
    for (int i = 0; dc && i < total; ++i)
        if (spec.symbols[i] > 15) return kJpgBadArgument;
    return kJpgOk;
}

void buildHuffmanTable(HuffmanTable& table, const HuffmanSpec& spec, bool dc) {
    std::memset(&table, 0, sizeof table);
    std::memcpy(table.ordered, spec.symbols, sizeof table.ordered);
    // Zero would read as a coefficient of length 0, on which addSkips() would never advance.
    for (uint16_t& entry : table.coefficients) entry = HuffmanTable::kOther << 9;
    uint32_t code = 0;
    int32_t place = 0;
    for (int length = 1; length <= 16; ++length) {
        code <<= 1;
        // May be negative: after a single 2-bit code, length 3 starts at code 2 and place 1, which
        // makes -1.
        table.firstSymbol[length] = place - static_cast<int32_t>(code);
        for (int i = 0; i < spec.counts[length - 1]; ++i, ++code, ++place) {
            if (length > kLookupBits) continue;
            const uint32_t symbol = spec.symbols[place], size = symbol & 15;
            const uint32_t run = symbol == 0 && !dc ? HuffmanTable::kEndOfBlock : symbol >> 4;
            // A short code owns every index that begins with it: the 3-bit code 2 fills 256 to
            // 383.
            const uint32_t first = code << (kLookupBits - length), count = 1u << (kLookupBits - length);
            for (uint32_t k = first; k < first + count; ++k) {
                table.symbols[k] = static_cast<uint16_t>(symbol << 8 | length);
                if (size || !run || run == HuffmanTable::kEndOfBlock)
                    table.coefficients[k] = static_cast<uint16_t>(run << 9 | size << 5 | (length + size));
            }
        }
        // A length without codes ends where the previous one did, so findSymbol() passes over it.
        table.endOfLength[length] = code << (16 - length);
    }
    if (HuffmanTable::kHasValues) addValues(table);
}

void addSkips(HuffmanTable& table) {
    for (uint32_t bits = 0; bits < 1u << kSkipBits; ++bits) {
        uint32_t used = 0, passed = 0, end = 0;
        while (!end) {
            const uint32_t rest = bits << used & ((1u << kSkipBits) - 1);
            const uint32_t entry = table.coefficients[rest >> (kSkipBits - kLookupBits)];
            const uint32_t run = entry >> 9, length = entry & 31;
            // A code can look whole only because zeros were moved in behind it.
            if (run == HuffmanTable::kOther || used + length > kSkipBits) break;
            used += length;
            if (run == HuffmanTable::kEndOfBlock)
                end = 1;
            else
                passed += run + 1;
        }
        const bool fits = passed < 64 && used > 0;
        // A 3-bit coefficient without zeros before it, then a 4-bit end of block, give 0x8107.
        table.skips[bits] = fits ? static_cast<uint16_t>(end << 15 | passed << 8 | used) : HuffmanTable::kNoSkip;
    }
}

}  // namespace jpeg

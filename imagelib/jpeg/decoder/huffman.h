#pragma once

#include "imagelib/jpeg/decoder/entropy.h"
#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/jpeg/types.h"

namespace jpeg {

// Codes of up to kLookupBits are found with one look.
inline constexpr int kLookupBits = 10;
inline constexpr int kSkipBits = 12;

struct HuffmanTable {
    // What the next kLookupBits bits begin with, laid out for coefficients: bits 0-4 the length of the code and of the
    // value that follows it, bits 5-8 the length of the value, bits 9-15 the zero coefficients before it, or one of
    // these two.
    static constexpr uint32_t kOther = 64;  // a longer code, or 16 zero coefficients
    static constexpr uint32_t kEndOfBlock = 65;
    uint16_t coefficients[1 << kLookupBits];

    // For registers of 32 bits: the first whole coefficient of AC tables, so that nobody has to take its bits apart.
    // Bits 0-7 the length of code and value, 8-15 how many coefficients it goes on, 16-31 the value. 0: none fits.
    static constexpr bool kHasValues = !kHasLongRegisters;
    uint32_t values[kHasValues ? 1 << kLookupBits : 1];

    // The same for the bare symbol: bits 0-7 the length of the code, 8-15 the symbol. 0: a longer code, or none.
    uint16_t symbols[1 << kLookupBits];

    // For those who want no coefficients: how far one gets within the next kSkipBits bits. Bits 0-7 the bits used, 8-14
    // the coefficients passed, 15 set at the end of the block. kNoSkip: not even one fits. Only AC tables of sequential
    // scans have it.
    static constexpr uint16_t kNoSkip = 0xFF00;
    uint16_t skips[1 << kSkipBits];

    // Codes of each length, at the top of 16 bits, end below this.
    uint32_t endOfLength[17];
    int32_t firstSymbol[17];  // plus the code: its place in `ordered`
    uint8_t ordered[256];
};

// JPEG, Annex C. kJpgBadArgument: the lengths make no prefix code, or a DC difference has more than 15 bits.
JpgResult checkHuffmanSpec(const HuffmanSpec& spec, bool dc);
// Of a checked one.
void buildHuffmanTable(HuffmanTable& table, const HuffmanSpec& spec, bool dc);
void addSkips(HuffmanTable& table);

struct Symbol {
    uint8_t length;  // 0: no code begins like this, which counts as symbol 0
    uint8_t value;
};

// `next16` are the next 16 bits.
inline Symbol findSymbol(const HuffmanTable& table, uint32_t next16) {
    const uint32_t found = table.symbols[next16 >> (16 - kLookupBits)];
    if (found) return {static_cast<uint8_t>(found), static_cast<uint8_t>(found >> 8)};
    for (int length = kLookupBits + 1; length <= 16; ++length)
        if (next16 < table.endOfLength[length]) {
            const int32_t code = static_cast<int32_t>(next16 >> (16 - length));
            return {static_cast<uint8_t>(length), table.ordered[table.firstSymbol[length] + code]};
        }
    return {0, 0};
}

}  // namespace jpeg

#pragma once

#include <cstddef>
#include <cstdint>

// From quantised coefficients to samples, at the full size, a half, a quarter or an eighth of it. Dequantisation is
// part of the transform. All results are exact integers: every processor gives the same samples.
namespace jpeg {

struct alignas(32) DequantTable {
    int32_t factor[64];  // quantiser times the transform's own scale, natural order
    int16_t limit[64];   // larger coefficients would leave 32 bits; pictures stay below
};

// Scale 0 to 3 stands for 1/1, 1/2, 1/4 and 1/8.
void setDequantTable(DequantTable& table, const uint16_t quant[64], int scale);

// Writes a square of 8 >> scale samples, and leaves the block all zero, ready for the next one. `last` is the zig-zag
// index after which all coefficients are 0; 63 is always right, but rounds a few smooth blocks differently.
// `block` is aligned to 32 bytes.
using InverseDct = void (*)(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last);

struct InverseDcts {
    InverseDct scale[4];
};

// The fastest that this processor runs.
const InverseDcts& inverseDcts();
// The same in plain code.
extern const InverseDcts kPortableInverseDcts;

}  // namespace jpeg

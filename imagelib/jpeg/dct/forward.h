#pragma once

#include <cstddef>
#include <cstdint>

// From samples to quantised coefficients. All results are exact integers: every processor writes the same files.
namespace jpeg {

struct alignas(16) QuantScale {
    // Quantisation and the transform's own scale in one factor, natural order.
    uint16_t factor[64];
    // Added to the product before its low 16 bits go: 0 truncates.
    uint16_t rounding[64];
};

// Truncating costs a little detail and gives smaller files.
void setQuantScale(QuantScale& scale, const uint16_t quant[64], bool rounded);

// 8 x 8 samples side by side, and what to quantise them with.
struct SampleBlock {
    const uint8_t* samples;
    ptrdiff_t pitch;
    const QuantScale* scale;
};

// Two blocks, since processors can do two as fast as one. `to` is aligned to 16 bytes and gets natural order.
using ForwardDct = void (*)(int16_t to[2][64], const SampleBlock from[2]);

// The fastest that this processor runs.
ForwardDct forwardDct();
// The same in plain code.
void portableForwardDct(int16_t to[2][64], const SampleBlock from[2]);

}  // namespace jpeg

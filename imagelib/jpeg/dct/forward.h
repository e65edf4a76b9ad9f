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

// 8 x 8 samples side by side. `block` is aligned to 16 bytes and gets natural order.
void forwardDct(int16_t* block, const uint8_t* samples, ptrdiff_t pitch, const QuantScale& scale);
// The same in plain code.
void portableForwardDct(int16_t* block, const uint8_t* samples, ptrdiff_t pitch, const QuantScale& scale);

}  // namespace jpeg

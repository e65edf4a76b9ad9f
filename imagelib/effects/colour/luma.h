#pragma once

#include "imagelib/effects/yuv_colors.h"

// Effects weigh colours in ways of their own, and their pictures show it. Yuv10 and Yuv8 have the other two.
namespace effects {

constexpr int32_t luma15(const Pixel& rgb) { return (9798 * rgb.c[0] + 19235 * rgb.c[1] + 3735 * rgb.c[2]) >> 15; }

// Some greys come out one darker, because the three products don't add up.
constexpr int32_t lumaOfParts(const Pixel& rgb) {
    return static_cast<int32_t>(0.299 * rgb.c[0] + 0.587 * rgb.c[1] + 0.114 * rgb.c[2]);
}

// In single precision. Also weighs differences, which may be negative.
constexpr int32_t lumaInSingle(const Pixel& rgb) {
    return static_cast<int32_t>(0.299f * static_cast<float>(rgb.c[0]) + 0.587f * static_cast<float>(rgb.c[1]) +
                                0.114f * static_cast<float>(rgb.c[2]));
}

}  // namespace effects

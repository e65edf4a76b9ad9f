#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#include "imagelib/png/png.h"

// One pixel in the orders that callers can ask for.

namespace png {

constexpr size_t pixelBytes(Order order) {
    switch (order) {
        case kRgb:
        case kBgr:
            return 3;
        case kBgra:
            return 4;
        case kBgr565:
        case kRgb565:
            return 2;
        case kNative:
            break;
    }
    return 0;
}

// The pixel's bytes in memory order, lowest first. Only 32-bit pixels keep the alpha.
template <Order kOrder>
constexpr uint32_t packPixel(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha = 255) {
    if constexpr (kOrder == kRgb) return red | green << 8 | blue << 16;
    if constexpr (kOrder == kBgr) return blue | green << 8 | red << 16;
    if constexpr (kOrder == kBgra) return blue | green << 8 | red << 16 | alpha << 24;
    if constexpr (kOrder == kBgr565) return blue >> 3 << 11 | green >> 2 << 5 | red >> 3;
    if constexpr (kOrder == kRgb565) return red >> 3 << 11 | green >> 2 << 5 | blue >> 3;
}

template <size_t kBytes>
inline void storePixel(uint8_t* to, uint32_t pixel) {
    if constexpr (kBytes == 3) {
        to[0] = static_cast<uint8_t>(pixel);
        to[1] = static_cast<uint8_t>(pixel >> 8);
        to[2] = static_cast<uint8_t>(pixel >> 16);
    } else {
        std::memcpy(to, &pixel, kBytes);
    }
}

// (sample * alpha + (255 - alpha) * behind) / 255, truncated: the shift form is equal for all products of two bytes.
constexpr uint32_t mix(uint32_t sample, uint32_t alpha, uint32_t behind) {
    const uint32_t sum = sample * alpha + (255 - alpha) * behind;
    return (sum + 1 + (sum >> 8)) >> 8;
}

// Transparency survives in 32-bit pixels; elsewhere the background shows through. `opaque` is 255 to leave it out.
template <Order kOrder>
constexpr uint32_t overBackground(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha, uint32_t opaque,
                                  const Samples& background) {
    if constexpr (kOrder == kBgra) return packPixel<kOrder>(red, green, blue, alpha);
    alpha |= opaque;
    return packPixel<kOrder>(mix(red, alpha, background.red & 255), mix(green, alpha, background.green & 255),
                             mix(blue, alpha, background.blue & 255));
}

}  // namespace png

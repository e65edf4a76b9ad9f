#include "imagelib/effects/blend.h"

#include <cstring>

#include "imagelib/postprocess/portable/vector.h"

namespace effects {

// With a weight below one half, the difference times the weight is a product of two signed 16-bit numbers, and its high
// half is the answer: that is what vector units do best. Above, the weight is taken less one, and the difference added.
ZEL_WIDE void blendRow(uint8_t* row, const uint8_t* partner, size_t bytes, int32_t opacity) {
    const int32_t weight = 648 * opacity;
    const auto factor = static_cast<int16_t>(weight < 0x8000 ? weight : weight - 0x10000);
    const auto whole = static_cast<int16_t>(weight < 0x8000 ? 0 : -1);
    for (size_t i = 0; i < bytes; ++i) {
        const auto difference = static_cast<int16_t>(partner[i] - row[i]);
        const auto part = static_cast<int16_t>((difference * factor) >> 16);
        row[i] = static_cast<uint8_t>(row[i] + part + (difference & whole));
    }
}

ZEL_WIDE void blendRow(uint8_t* row, const uint8_t* partner, const uint8_t* mask, size_t bytes, int32_t opacity) {
    const int32_t weight = 81 * opacity;
    for (size_t i = 0; i < bytes; ++i)
        row[i] = static_cast<uint8_t>(row[i] + (((partner[i] - row[i]) * (weight * (255 - mask[i]))) >> 21));
}

ZEL_WIDE void copyColors(uint8_t* to, const uint8_t* colorsFrom, const uint8_t* othersFrom, size_t pixels,
                         uint32_t colors) {
    for (size_t i = 0; i < pixels; ++i) {
        uint32_t color, other;
        std::memcpy(&color, colorsFrom + 4 * i, 4);
        std::memcpy(&other, othersFrom + 4 * i, 4);
        color = (color & colors) | (other & ~colors);
        std::memcpy(to + 4 * i, &color, 4);
    }
}

}  // namespace effects

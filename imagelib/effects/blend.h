#pragma once

#include <cstddef>
#include <cstdint>

// Rows of bytes, blended into what is there.
namespace effects {

// 100 percent is a little less than all of the partner: 64800 of 65536.
inline int32_t blended(int32_t sample, int32_t partner, int32_t opacity) {
    return sample + (((partner - sample) * 648 * opacity) >> 16);
}
// A mask byte of 255 keeps the sample.
inline int32_t blended(int32_t sample, int32_t partner, int32_t opacity, int32_t mask) {
    return sample + (((partner - sample) * (81 * opacity * (255 - mask))) >> 21);
}

// The same for whole rows; partner and mask have a byte for each byte of the row.
void blendRow(uint8_t* row, const uint8_t* partner, size_t bytes, int32_t opacity);
void blendRow(uint8_t* row, const uint8_t* partner, const uint8_t* mask, size_t bytes, int32_t opacity);

// Copies pixels, but takes the bits outside `colors` from the others.
void copyColors(uint8_t* to, const uint8_t* colorsFrom, const uint8_t* othersFrom, size_t pixels, uint32_t colors);

}  // namespace effects

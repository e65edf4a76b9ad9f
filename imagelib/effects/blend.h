#pragma once

#include <cstddef>
#include <cstdint>

// The blend of two samples, and of whole rows with the same bytes.
namespace effects {

// 100 percent is a little less than all of the partner: 64800 of 65536.
inline int32_t blended(int32_t sample, int32_t partner, int32_t opacity) {
    return sample + (((partner - sample) * 648 * opacity) >> 16);
}
// A mask byte of 255 keeps the sample.
inline int32_t blended(int32_t sample, int32_t partner, int32_t opacity, int32_t mask) {
    return sample + (((partner - sample) * (81 * opacity * (255 - mask))) >> 21);
}

// Rows are blended in place. The mask has a byte for each byte of the row.
void blendRow(uint8_t* row, const uint8_t* partner, size_t bytes, int32_t opacity);
void blendRow(uint8_t* row, const uint8_t* partner, const uint8_t* mask, size_t bytes, int32_t opacity);

// Pixels of 5, 6 and 5 bits as three rows of bytes, one behind the other. Blended as they are, fields come out as if
// they had been widened.
void splitFields(uint8_t* to, const uint8_t* pixels, size_t count);
void joinFields(uint8_t* pixels, const uint8_t* from, size_t count);

// Copies pixels of 32 bits, but takes the bits outside `colors` from the others.
void copyColors(uint8_t* to, const uint8_t* colorsFrom, const uint8_t* othersFrom, size_t pixels, uint32_t colors);

// Copies bytes that lie `step` apart, each so many times.
void spread(uint8_t* to, const uint8_t* from, size_t step, size_t count, int32_t times);

}  // namespace effects

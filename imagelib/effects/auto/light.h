#pragma once

#include "imagelib/effects/pixel_rows.h"

// The light that values of sRGB stand for (IEC 61966-2-1). Values and light run from 0 to 1.
namespace effects {

double linearOf(double value);
double storedOf(double light);

// Light for histograms: of each byte, as a rounded byte.
const Table& linearLight();

// Light that goes back into a picture has 16 bits, or the shadows would fall into bands. 65535 is white.
const std::array<int32_t, 256>& lightOfBytes();
// The way back goes by its upper 13 bits, which tell all bytes apart.
inline constexpr int32_t kLightSteps = 1 << 13;
const std::array<uint8_t, kLightSteps>& bytesOfLight();

// Red, green and blue of a row of pixels, as light or as steps of it.
struct LightRow {
    alignas(32) int32_t c[3][PixelRow::kMost];
};
void toLight(const PixelRow& row, LightRow& light);
void toBytes(const LightRow& steps, PixelRow& row);

}  // namespace effects

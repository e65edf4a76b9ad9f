#pragma once

#include "imagelib/effects/pixel_rows.h"

namespace effects {

// 0 to 255.
int32_t saturationOf(const Pixel& rgb);

// Scales the saturation (HSL) and keeps hue and lightness. A gain of 1024 is 1.
int32_t saturationGain(int32_t percent);
Pixel saturate(const Pixel& rgb, int32_t gain);
void saturateRow(PixelRow& row, int32_t gain);

}  // namespace effects

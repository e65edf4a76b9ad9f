#pragma once

#include "imagelib/effects/pixel_drivers.h"

namespace effects {

// Scales the saturation (HSL) and keeps hue and lightness. 1024 is 1.
Pixel saturate(const Pixel& rgb, int64_t gain);
// 0 to 255.
int32_t saturationOf(const Pixel& rgb);

}  // namespace effects

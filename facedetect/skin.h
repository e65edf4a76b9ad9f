#pragma once

// The mask of skin has half the working image's size: 1 where the colour could be skin and no face has been found yet.

#include "facedetect/image.h"
#include "platform/types.h"

namespace facedetect {

// U is the blue difference, V the red one. Grey lies exactly on both limits, and counts.
constexpr bool isSkin(int32_t u, int32_t v) { return 1816 * u - 1437 * v <= 48512 && 1437 * v + 587 * u >= 259072; }

// The box is in pixels of the working image.
void coverFace(const ZFImage& mask, int32_t left, int32_t top, int32_t width, int32_t height);

}  // namespace facedetect

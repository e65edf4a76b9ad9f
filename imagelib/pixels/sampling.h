#pragma once

#include <cstdint>

// How the pixels of one picture are taken from another. Bitmaps, codecs and the editor count alike.

// A flip comes after the rotation. The first two are bits; only bitmaps take both at once.
inline constexpr int32_t kFlipNone = 0;
inline constexpr int32_t kFlipLeftRight = 1;
inline constexpr int32_t kFlipTopBottom = 2;
inline constexpr int32_t kFlipBoth = 3;

inline constexpr int32_t kResampleNearest = 1;
inline constexpr int32_t kResampleBilinear = 2;
// Decoders only: bilinear where it leaves less than 80 percent of the pixels, else nearest.
inline constexpr int32_t kResampleBySize = 8;

#pragma once

#include <cstdint>

// How the pixels of one picture are taken from another. Bitmaps, codecs, the editor and the document count alike.

// A flip comes after the rotation. Horizontal and vertical are bits; only bitmaps take both at once.
inline constexpr int32_t kFlipNone = 0;
inline constexpr int32_t kFlipHorizontal = 1;  // left to right
inline constexpr int32_t kFlipVertical = 2;    // top to bottom
inline constexpr int32_t kFlipBoth = 3;

inline constexpr int32_t kResampleNearest = 1;
inline constexpr int32_t kResampleBilinear = 2;
// Decoders only: bilinear where it leaves less than 80 percent of the pixels, else nearest.
inline constexpr int32_t kResampleBySize = 8;

#pragma once

#include "render/pixels/patch.h"

namespace DozezUveraEngine {

// Other sizes leave the pixels sharp.
constexpr bool blurs(int64_t size) { return size >= 2 && size <= 1000; }
// How far a blur looks to each side.
constexpr int32_t reachOfBlur(int32_t size) { return blurs(size) ? size / 2 : 0; }

// A box blur of 8 bits in place; beyond the patch its edge goes on. Each of the two passes turns 255 into 254.
Result boxBlur(const Patch& coverage, int32_t size, bool invert);

namespace CUtil {
// The same on a bitmap.
Result MatAverage(MBITMAP* mask, int32_t size, bool invert);
}  // namespace CUtil

}  // namespace DozezUveraEngine

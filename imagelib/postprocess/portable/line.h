#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Conversions go through runs of pixels on the stack, one byte for each component and pixel: short enough for the
// first cache, long enough to forget the cost of starting a loop.
inline constexpr int kRun = 512;

struct Line {
    alignas(64) uint8_t component[4][kRun];  // R, G, B and alpha, or Y, Cb and Cr
    bool pairedChroma = false;               // one Cb and one Cr for two pixels, from the first one on
};

// Hands out a band in runs: work(left, count).
template <class Work>
void forEachRun(const Rect& band, Work work) {
    for (int64_t left = band.left; left < band.right; left += kRun)
        work(left, static_cast<int>(std::min<int64_t>(kRun, band.right - left)));
}

}  // namespace postprocess::portable

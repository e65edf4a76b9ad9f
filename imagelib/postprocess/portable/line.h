#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Conversions go through runs of pixels on the stack, one byte for each component and pixel. Short runs stay in the
// first cache. Resampling prefers long ones: it reads the source from afar, and memory likes whole rows.
inline constexpr int kShortRun = 1024, kRun = 2048;

struct Line {
    Line() = default;
    Line(const Line&) = delete;
    Line& operator=(const Line&) = delete;

    // R, G, B and alpha, or Y, Cb and Cr. The padding keeps them out of each other's way in the cache.
    alignas(64) uint8_t component[4][kRun + 64];
    bool pairedChroma = false;           // one Cb and one Cr for two pixels, from the first one on
    const uint8_t* luma = component[0];  // of YUV; may lie in the source itself
};

// Whether a run needs a table of its columns. Palette indices have no addresses.
constexpr bool tablesColumns(const StagePlan& plan) {
    return plan.stepX != kOnePixel || plan.bilinear || plan.src.family == Family::Palette;
}

// Hands out a band in runs: work(left, count).
template <class Work>
void forEachRun(const StagePlan& plan, const Rect& band, Work work) {
    const int run = tablesColumns(plan) ? kRun : kShortRun;
    for (int64_t left = band.left; left < band.right; left += run)
        work(left, static_cast<int>(std::min<int64_t>(run, band.right - left)));
}

// Hands out a band row by row: work(row, count). Without resampling whole rows follow each other; else all rows of a
// run do, so that its columns are worked out only once. `begin` (left, count) comes before the rows of a run.
template <class Begin, class Work>
void forEachRow(const StagePlan& plan, const Rect& band, Begin begin, Work work) {
    const auto rows = [&](int32_t top, int32_t bottom) {
        forEachRun(plan, band, [&](int64_t left, int count) {
            begin(left, count);
            for (int64_t row = top; row < bottom; ++row) work(row, count);
        });
    };
    if (tablesColumns(plan)) return rows(band.top, band.bottom);
    for (int32_t row = band.top; row < band.bottom; ++row) rows(row, row + 1);
}

}  // namespace postprocess::portable

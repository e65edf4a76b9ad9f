#pragma once

#include "imagelib/effects/pixel_drivers.h"

// The driver of effects that move pixels and change none.
namespace effects {

// Where some pixels of one line come from, from column x on.
struct Origins {
    static constexpr int32_t kMost = 256;

    alignas(32) int32_t fromX[kMost], fromY[kMost];
    int32_t count, x, y;

    // Places beyond the picture become its edge.
    void limit(const Size& image);
};

// The first plane: pixels move as a whole, with their alpha.
void movePixels(const PixelLayout& layout, const Band& band, const Origins& origins);
// Chroma samples that a line decides about. Runs must not end inside of one.
void moveChroma(const PixelLayout& layout, const Band& band, const Origins& origins, Decides decides);

// Calls visit(origins) for runs of pixels that together are the area.
template <class Visit>
void forEachRun(const PixelLayout& layout, const Rect& area, const Visit& visit) {
    const int32_t across = layout.planeCount == 3 ? cellOf(layout, 2).across : 1;
    const int32_t most = Origins::kMost / across * across;
    Origins run;
    for (run.y = area.top; run.y < area.bottom; ++run.y)
        for (run.x = area.left; run.x < area.right; run.x += run.count) {
            run.count = std::min(area.right - run.x, most - run.x % across);
            visit(run);
        }
}

// Calls find(origins), which says where the pixels come from, and moves them. Of those that share their chroma, one
// decides.
template <class Find>
Result resample(const Stage& stage, const Band& band, const Find& find, Decides decides = Decides::Last) {
    forEachRun(stage.layout, band.area, [&](Origins& origins) {
        find(origins);
        origins.limit(stage.image);
        movePixels(stage.layout, band, origins);
        if (stage.layout.planeCount == 3) moveChroma(stage.layout, band, origins, decides);
    });
    return kOk;
}

// The longest way, in rows or columns, that a pixel comes to one line and to one column of the picture, as far as they
// lie in a part of it. An effect knows where its longest ways are.
template <class Find>
int32_t longestWay(const Size& image, const Rect& part, int32_t line, int32_t column, const Find& find) {
    int32_t longest = 0;
    Origins run;
    const auto measure = [&] {
        find(run);
        run.limit(image);
        for (int32_t i = 0; i < run.count; ++i)
            longest = std::max({longest, std::abs(run.fromX[i] - run.x - i), std::abs(run.fromY[i] - run.y)});
    };
    run.y = line;
    for (run.x = part.left; run.x < part.right; run.x += run.count) {
        run.count = std::min(part.right - run.x, Origins::kMost);
        measure();
    }
    run.x = column;
    run.count = 1;
    for (run.y = part.top; run.y < part.bottom; ++run.y) measure();
    return longest;
}

}  // namespace effects

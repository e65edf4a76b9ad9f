#pragma once

#include "imagelib/effects/test_runs.h"

// What effects with running sums must give, counted pixel by pixel.

inline constexpr effects::Size kBoxSizes[] = {{23, 17}, {40, 150}};
inline constexpr int32_t kBoxReaches[] = {1, 3, 40};

// Large squares take their time, so not every pixel is counted.
inline bool isCounted(int32_t x, int32_t y, int32_t reach) { return reach < 10 || (x + 3 * y) % 31 == 0; }

// `sample(x, y)` is asked for places inside the picture only.
template <class Sample>
int64_t sumAround(const PaddedBitmap& picture, int32_t x, int32_t y, int32_t reach, const Sample& sample) {
    int64_t sum = 0;
    for (int32_t row = y - reach; row <= y + reach; ++row)
        for (int32_t column = x - reach; column <= x + reach; ++column)
            sum +=
                sample(std::clamp(column, 0, picture.bitmap.width - 1), std::clamp(row, 0, picture.bitmap.height - 1));
    return sum;
}

template <class Sample>
int32_t meanAround(const PaddedBitmap& picture, int32_t x, int32_t y, int32_t reach, const Sample& sample) {
    const int64_t sum = sumAround(picture, x, y, reach, sample), side = 2 * reach + 1, area = side * side;
    if (side > 51) return static_cast<int32_t>((sum + area / 2) / area);
    const auto factor = static_cast<int64_t>(1024.0f / static_cast<float>(side) + 0.5);
    return static_cast<int32_t>(std::min<int64_t>((factor * ((factor * sum) >> 10)) >> 10, 255));
}

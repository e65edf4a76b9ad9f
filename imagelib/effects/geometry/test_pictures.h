#pragma once

#include <cmath>

#include "imagelib/effects/test_runs.h"

// What tests compare bent pictures with: samples of a smooth one, for any place between its pixels.
inline double smoothAt(double x, double y, int channel) {
    return 128 + 100 * std::sin(x / 40 + channel) * std::cos(y / 30);
}
inline PaddedBitmap smoothPicture(uint32_t color, int32_t width, int32_t height) {
    PaddedBitmap picture(color, width, height);
    const int channels = static_cast<int>(picture.layout.lineBytes(0, 1));
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            for (int k = 0; k < channels; ++k)
                planesAt(picture, x, y).plane[0][k] = static_cast<uint8_t>(std::lround(smoothAt(x, y, k)));
    return picture;
}

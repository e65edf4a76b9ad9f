/*
 * Builds 16 lookup tables at compile time, to be read as row, column and then value. What is left
 * of a value within its step is compared with the threshold of its place, so equal pixels in a
 * cell can come out differently.
 */
#pragma once

#include "imagelib/effects/effect.h"

namespace effects {

// One table for each place in a cell of 4 x 4 pixels.
inline constexpr auto kDither = [] {
    constexpr int32_t kThresholds[4][4] = {{1, 15, 2, 12}, {9, 5, 10, 6}, {3, 13, 0, 14}, {11, 7, 8, 4}};
    // Dark and light shades are few, and lie closer in the middle.
    const auto shade = [](int32_t value) {
        if (value <= 48) return 2 * value & 0xF0;
        if (value < 64) return 2 * value & 0xE0;
        if (value < 144) return (value & 0xF0) + 0x30;
        if (value < 160) return (value & 0xE0) + 0x30;
        if (value < 192) return (value & 0xE0) + 0x20;
        if (value < 224) return (value & 0xE0) + 0x10;
        return value & 0xE0;
    };
    // Steps differ in width, but remainders share the scale of the thresholds: below 48 a step has
    // 8 values, so 20 leaves 4, doubled to 8.
    const auto remainder = [](int32_t value) {
        if (value < 48) return (value & 7) << 1;
        return value <= 128 ? value & 15 : ((value & 31) + 1) >> 1;
    };
    std::array<std::array<Table, 4>, 4> tables{};
    for (size_t y = 0; y < 4; ++y)
        for (size_t x = 0; x < 4; ++x)
            for (int32_t value = 0; value < 256; ++value)
                tables[y][x][static_cast<size_t>(value)] =
                    static_cast<uint8_t>(remainder(value) < kThresholds[y][x] ? shade(value)
                                         : value < 240                        ? value + 16
                                                                              : 255);
    return tables;
}();

}  // namespace effects

/*
 * Checks the light tables against known values, and that no byte is lost on the way to light and
 * back.
 */
#include "imagelib/effects/auto/light.h"

#include <gtest/gtest.h>

using namespace effects;

TEST(Light, GoesThereAndBack) {
    constexpr struct {
        uint8_t value, light;
    } kLinear[] = {{0, 0}, {10, 1}, {64, 13}, {128, 55}, {200, 147}, {255, 255}};
    for (const auto& [value, light] : kLinear) EXPECT_EQ(linearLight()[value], light);
    for (double value = 0; value <= 1; value += 0.01) EXPECT_NEAR(storedOf(linearOf(value)), value, 1e-4);
    // Dividing by 8 leaves 13 of 16 bits.
    for (size_t i = 0; i < 256; ++i) EXPECT_EQ(bytesOfLight()[static_cast<size_t>(lightOfBytes()[i] / 8)], i);
}

#include "imagelib/effects/auto/light.h"

#include <gtest/gtest.h>

using namespace effects;

TEST(Light, GoesThereAndBack) {
    constexpr struct {
        uint8_t value, light;
    } kLinear[] = {{0, 0}, {10, 1}, {64, 13}, {128, 55}, {200, 147}, {255, 255}},
      kStored[] = {{0, 0}, {13, 1}, {56, 10}, {137, 64}, {188, 128}, {255, 255}};
    for (const auto& [value, light] : kLinear) EXPECT_EQ(linearLight()[value], light);
    for (const auto& [value, light] : kStored) EXPECT_EQ(storedLight()[light], value);
    for (double value = 0; value <= 1; value += 0.01) EXPECT_NEAR(storedOf(linearOf(value)), value, 1e-4);
}

#include <gtest/gtest.h>

#include "imagelib/effects/colour/test_pixel.h"

// The brightest channel follows the curve, and the others keep their share of it.
TEST(DynamicLighting, KeepsHues) {
    // A curve that gives everything half again as much, and 30 for 5.
    MIPDynamicLightingParam param = {};
    for (int i = 0; i < 256; ++i) param.curve[i] = static_cast<uint8_t>(std::min(i * 3 / 2, 255));
    param.curve[5] = 30;
    const struct {
        const char* why;
        Color from, to;
    } kCases[] = {
        {"grey", {100, 100, 100}, {150, 150, 150}},
        {"orange stays orange", {160, 80, 20}, {240, 120, 30}},
        {"limited by the brightest", {40, 200, 100}, {51, 255, 127}},
        {"black", {0, 0, 0}, {0, 0, 0}},
        {"the darkest share a gain", {1, 2, 4}, {6, 12, 24}},
    };
    for (const auto& c : kCases) {
        EXPECT_EQ(changedBy({sample(kEffectDynamicLighting, param)}, c.from), c.to) << c.why;
        const Color other = {c.from[2], c.from[1], c.from[0]}, expected = {c.to[2], c.to[1], c.to[0]};
        EXPECT_EQ(changedBy({sample(kEffectDynamicLighting, param)}, other, kColorBgr24), expected) << c.why;
    }
}

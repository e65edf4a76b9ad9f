/*
 * Runs the split tone effect on single pixels: against worked colours, for the brightness it must
 * leave alone, and for lights and shadows being tinted apart.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(SplitTone, TintsAndKeepsTheLuma) {
    const struct {
        const char* why;
        MIPSplitToneParam param;
        Color from, to;
    } cases[] = {
        {"greys without a tint", {0, 0, 0, 0, 0}, {77, 77, 77}, {77, 77, 77}},
        // All of the luma 77 in red, whose weight that is.
        {"pure red", {0, 100, 0, 360, 100}, {77, 77, 77}, {255, 1, 0}},
        {"black stays", {200, 100, 100, 40, 100}, {0, 0, 0}, {0, 0, 0}},
        // By a second program that has no line in common with ours.
        {"a strong colour", {40, 60, 10, 230, 50}, {200, 80, 50}, {163, 93, 85}},
        {"a light one", {40, 60, 10, 230, 50}, {230, 240, 220}, {255, 233, 187}},
        {"a dark one", {40, 60, 10, 230, 50}, {20, 60, 10}, {20, 46, 90}},
    };
    for (const auto& c : cases) EXPECT_EQ(changedBy({sample(kEffectSplitTone, c.param)}, c.from), c.to) << c.why;

    // The weights add up to 256, so a grey keeps its own value, and 128 rounds to the nearest:
    // {200, 80, 50} gives 29008 / 256, which is 113.
    const auto lumaOf = [](const Color& c) { return (77 * c[0] + 151 * c[1] + 28 * c[2] + 128) / 256; };
    for (int32_t hue = 0; hue <= 360; hue += 15)
        for (const Color& color : {Color{200, 80, 50}, Color{40, 90, 200}, Color{230, 240, 220}, Color{20, 60, 10}}) {
            // The two hues run in opposite directions, so that many pairs of tints are met, from
            // equal ones at 180 to far apart.
            const SampleRecord record = sample(kEffectSplitTone, MIPSplitToneParam{hue, 60, 20, 360 - hue, 50});
            EXPECT_NEAR(lumaOf(changedBy({record}, color)), lumaOf(color), 4) << hue;
        }
}

TEST(SplitTone, LightsAndShadowsHaveTheirOwn) {
    const SampleRecord record = sample(kEffectSplitTone, MIPSplitToneParam{0, 50, 0, 240, 50});
    // Both pixels start out grey, so a gap between red and blue can only come from the tint.
    const Color light = changedBy({record}, {200, 200, 200}), shadow = changedBy({record}, {50, 50, 50});
    EXPECT_GT(light[0], light[2] + 20) << "red";
    EXPECT_GT(shadow[2], shadow[0] + 20) << "blue";
}

/*
 * Checks the hue, vivid and tint effects on single pixels, and then turns one colour through a
 * whole circle to see that its extremes hold.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Hue, ChangesPixels) {
    const auto hue = [](int32_t degrees, int32_t saturation) {
        return sample(kEffectHueSaturation, MIPHueSaturationParam{degrees, saturation});
    };
    // Vivid moves channels half as far again from the brightest: 100 becomes 50, and 50 would be
    // -25 and stops at 0. The turned red keeps a 1 because 120 degrees lands just short of the
    // next sextant.
    expectChanges({
        {"neutral", hue(0, 0), {200, 80, 50}, {200, 80, 50}},
        {"a third of the circle", hue(120, 0), {255, 0, 0}, {1, 255, 0}},
        {"one degree", hue(1, 0), {200, 80, 50}, {200, 83, 50}},
        {"greys have no hue", hue(77, 100), {90, 90, 90}, {90, 90, 90}},
        {"no saturation is grey", hue(0, -100), {200, 80, 50}, {200, 200, 200}},
        {"limited", hue(0, -9999), {200, 80, 50}, {200, 200, 200}},
        {"vivid", {kEffectVivid}, {200, 100, 50}, {200, 50, 0}},
        {"tint of white", {kEffectTint}, {255, 255, 255}, {245, 215, 175}},
        {"tint of black", {kEffectTint}, {0, 0, 0}, {0, 0, 0}},
        // Red 200 - 10; green (45925 x 200 + 19611 x 100) / 65536 - 40.
        {"tint", {kEffectTint}, {200, 100, 50}, {190, 130, 0}},
        // A pale (244, 255, 255), whose red is drawn out by 11 x 0.96.
        {"inverted tint", {kEffectInvertedTint}, {255, 0, 0}, {233, 255, 255}},
    });
}

// Once round the circle, in steps: the brightest and the darkest channel always stay.
TEST(Hue, TurnsByAnyAngle) {
    // The colour starts at about 31 degrees, so turns from -32 down pass below 0 and test the
    // wrap.
    for (int32_t degrees = -180; degrees <= 180; ++degrees) {
        const Color turned =
            changedBy({sample(kEffectHueSaturation, MIPHueSaturationParam{degrees, 0})}, {220, 130, 30});
        EXPECT_EQ(std::max({turned[0], turned[1], turned[2]}), 220) << degrees;
        EXPECT_NEAR(std::min({turned[0], turned[1], turned[2]}), 30, 1) << degrees;
    }
}

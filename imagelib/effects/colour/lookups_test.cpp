/*
 * Checks the lookup effects against exact values. The table of cases runs single effects. The
 * tests after it run several in a row, run effects on YUV, and call the band function of the
 * curves by itself. The lambdas only wrap numbers in records, so numbers beyond the limits reach
 * the effects as they are and test the clamping there.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Lookups, ChangePixels) {
    const auto brightness = [](int32_t a, int32_t b) {
        return sample(kEffectBrightnessContrast, MIPBrightnessContrastParam{a, b});
    };
    const auto scale = [](int32_t r, int32_t g, int32_t b) {
        return sample(kEffectChannelScale, MIPChannelScaleParam{{r, g, b}});
    };
    const auto gains = [](int32_t r, int32_t g, int32_t b) {
        return sample(kEffectChannelGains, MIPChannelGainsParam{{r, g, b}});
    };
    const auto levels = [](int32_t n) { return sample(kEffectPosterize, MIPPosterizeParam{n}); };
    const auto curves = [](int32_t p) { return sample(kEffectChannelCurves, MIPChannelCurvesParam{p}); };
    // A contrast of 9999 becomes 127, so the ends are 127 and 128: 126 turns to 0 and 128 to 255.
    // The curves with strength 40 are tried at their ends as well, where a shift by one would
    // show.
    expectChanges({
        {"neutral", brightness(0, 0), {0, 127, 255}, {0, 127, 255}},
        {"brighter", brightness(30, 0), {0, 100, 230}, {30, 130, 255}},
        {"what lies between the ends is stretched", brightness(0, 55), {54, 55, 128}, {0, 0, 128}},
        {"limited to 127, which leaves two values", brightness(0, 9999), {126, 128, 129}, {0, 255, 255}},
        {"negative", {kEffectNegative}, {0, 100, 255}, {255, 155, 0}},
        {"neutral scale", scale(0, 0, 0), {1, 128, 255}, {1, 128, 255}},
        {"a scale is limited at both ends", scale(-500, 100, 9999), {200, 100, 20}, {0, 200, 71}},
        {"fold", {kEffectFold}, {127, 128, 255}, {127, 127, 0}},
        {"four levels", levels(4), {15, 16, 200}, {0, 32, 224}},
        {"lighter", {kEffectLighten}, {0, 100, 255}, {127, 177, 255}},
        {"warm", {kEffectWarm}, {230, 100, 40}, {255, 120, 20}},
        {"cool", {kEffectCool}, {20, 250, 77}, {0, 255, 77}},
        {"neutral curves", curves(0), {1, 128, 255}, {1, 128, 255}},
        {"a negative strength is none", curves(-7), {1, 128, 255}, {1, 128, 255}},
        // Red and green from 20 to 179, blue from 76 to 215.
        {"blue has less range", curves(40), {20, 179, 75}, {0, 255, 0}},
        {"neutral gains", gains(0, 0, 0), {1, 128, 255}, {1, 128, 255}},
        {"gains", gains(100, -50, -200), {100, 101, 200}, {200, 50, 0}},
        {"endless gains", gains(INT32_MAX, INT32_MIN, 0), {1, 255, 9}, {255, 0, 9}},
    });
}

// One after the other gives what the folded tables give.
TEST(Lookups, Fold) {
    // Red goes from 200 to 55, 85 and 85, green from 100 to 155, 175 and 80, blue from 10 to 245,
    // 225 and 30. The order counts: warm before the negative would give a red of 25.
    EXPECT_EQ(changedBy({{kEffectNegative}, {kEffectWarm}, {kEffectFold}}, {200, 100, 10}), (Color{85, 80, 30}));
    EXPECT_EQ(MIPIsSupEffMerge(kEffectNegative, kEffectLighten), 1u);
    // Gains are tables too, but their entry sets no folding.
    EXPECT_EQ(MIPIsSupEffMerge(kEffectChannelGains, kEffectNegative), 0u);
}

// Brightness on YUV is one of colours: a strong one turns all to white. The negative is one of samples.
TEST(Lookups, OnYuv) {
    // With these numbers a channel value of 28 or more becomes 255, since 28 + 127 reaches the
    // upper end of 155. White is then luma 255 with neutral chroma.
    EXPECT_EQ(changedBy({sample(kEffectBrightnessContrast, MIPBrightnessContrastParam{127, 100})}, {200, 140, 120},
                        kColorNv21),
              (Color{255, 128, 128}));
    EXPECT_EQ(changedBy({{kEffectNegative}}, {0, 128, 100}, kColorNv21), (Color{255, 127, 155}));
    EXPECT_EQ(changedBy({{kEffectNegative}}, {0, 128, 100}, kColorYuvPlanar22), (Color{255, 127, 155}));
    // Luma from 20 to 179, U from 76 to 215, V from 40 to 215.
    EXPECT_EQ(changedBy({sample(kEffectChannelCurves, MIPChannelCurvesParam{40})}, {179, 76, 215}, kColorYuvPlanar22),
              (Color{255, 0, 255}));
}

// No layout gets this far today, because all that are taken have tables.
TEST(Lookups, StretchWithoutTables) {
    // The set-up is not called, so the stage has no tables. The layout is the one thing
    // stretchFixed reads from it.
    Stage stage;
    ASSERT_EQ(mbf_GetPixInfo(kColorRgb24, &stage.layout), kOk);
    uint8_t pixels[] = {9, 105, 105, 10, 200, 255};
    Band band;
    band.area = {0, 0, 2, 1};
    // Source and target are the same row of two pixels with three bytes each, so the change is
    // made in place.
    band.to[0] = band.from[0] = {reinterpret_cast<uintptr_t>(pixels), 6, 0};
    EXPECT_EQ(findEffect(allEffects(), kEffectChannelCurves)->slow(stage, band), kOk);
    // 9 and 10 turn to 0 and 200 to 255, 105 becomes 255 * 95 / 190 = 127, and the third channel
    // keeps its 105 and 255.
    const uint8_t expected[] = {0, 127, 105, 0, 255, 255};
    EXPECT_TRUE(std::equal(pixels, pixels + 6, expected));
}

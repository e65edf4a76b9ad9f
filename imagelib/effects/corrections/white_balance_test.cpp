#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "imagelib/effects/colour/test_pixel.h"
#include "imagelib/effects/corrections/states.h"

using namespace effects;

namespace {

Color balanced(int32_t mode, int32_t temperature, int32_t tint, Color pixel, uint32_t color = kColorRgb24) {
    return changedBy({sample(kEffectWhiteBalance, MIPWhiteBalanceParam{mode, temperature, tint})}, pixel, color);
}

}  // namespace

// The curves go through 8-bit light, so shadows lose steps, and nothing else.
TEST(WhiteBalance, LeavesDaylightAlone) {
    EXPECT_EQ(balanced(kWhiteBalanceAsShot, 0, 0, {255, 200, 137}), (Color{255, 200, 137}));
    EXPECT_EQ(balanced(kWhiteBalanceCustom, 5000, 10, {0, 10, 64}), (Color{0, 13, 64}));
}

TEST(WhiteBalance, KnowsLightsByName) {
    const struct {
        int32_t mode, temperature, tint;
    } kLights[] = {{kWhiteBalanceDaylight, 5500, 10},    {kWhiteBalanceCloudy, 6500, 10},
                   {kWhiteBalanceShade, 7500, 10},       {kWhiteBalanceTungsten, 2850, 0},
                   {kWhiteBalanceFluorescent, 3800, 21}, {kWhiteBalanceFlash, 5500, 0}};
    for (const auto& [mode, temperature, tint] : kLights)
        for (const Color& pixel : {Color{200, 170, 130}, Color{40, 90, 250}})
            EXPECT_EQ(balanced(mode, 9999, 99, pixel), balanced(kWhiteBalanceMeasured, temperature, tint, pixel))
                << mode;
    EXPECT_EQ(balanced(kWhiteBalanceMeasured, INT32_MIN, INT32_MAX, {90, 80, 70}),
              balanced(kWhiteBalanceCustom, 2000, 150, {90, 80, 70}));
    for (const int32_t mode : {-1, 9})
        EXPECT_EQ(answerTo(sample(kEffectWhiteBalance, MIPWhiteBalanceParam{mode, 5000, 10})), kUnsupported) << mode;
}

TEST(WhiteBalance, CorrectsWhatWasMeasured) {
    const struct {
        Color lit, corrected;
        int32_t temperature, tint;
    } kCases[] = {{{200, 170, 130}, {200, 199, 197}, 3550, 11}, {{150, 170, 200}, {200, 199, 199}, 7050, 12}};
    for (const auto& c : kCases) {
        const FlatPicture picture(kColorRgb24, 64, 64, {c.lit[0], c.lit[1], c.lit[2]});
        MIPWhiteBalanceParam param = {};
        ASSERT_EQ(MIP_GetWhiteBalancePara(&picture.bitmap, &param), kOk);
        EXPECT_EQ(param.temperature, c.temperature);
        EXPECT_EQ(param.tint, c.tint);
        const Color result = balanced(param.mode, param.temperature, param.tint, c.lit);
        for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(result[k], c.corrected[k], 1) << k;
    }
}

// By hand. Where green and blue of the light are less than 255, brighter ones don't tint the other channels.
TEST(WhiteBalance, MixesLimitedChannels) {
    Stage stage;
    ASSERT_EQ(mbf_GetPixInfo(kColorRgb24, &stage.layout), kOk);
    WhiteBalanceState* state;
    ASSERT_EQ(makeState(stage, nullptr, &state), kOk);
    for (size_t i = 0; i < 256; ++i) state->toLight[i] = state->fromLight[i] = static_cast<uint8_t>(i);
    state->light = {{1024, 0, 512, 256, 1024, 0, 512, -1024, 1024}, {100, 150, 200}};
    uint8_t pixels[] = {220, 180, 120, 10, 20, 40};
    Band band;
    band.area = {0, 0, 2, 1};
    band.to[0] = band.from[0] = {reinterpret_cast<uintptr_t>(pixels), 6, 0};
    ASSERT_EQ(findEffect(allEffects(), kEffectWhiteBalance)->slow(stage, band), kOk);
    // Red: 100 / 2 - 150 + 220. Green: 100 / 4 + 150. Blue: 120 + 200 / 2.
    const uint8_t expected[] = {120, 175, 220, 10, 30, 45};
    EXPECT_TRUE(std::equal(pixels, pixels + 6, expected));
}

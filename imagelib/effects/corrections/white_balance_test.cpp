/*
 * Tests white balance on single pixels and flat pictures, through the whole effect. Neutral light
 * must change nothing, named lights must match their numbers, and a measured light must turn its
 * own colour grey. The last test repeats the mixing in floating point, with coefficients from the
 * same SetWBTemperatureTint that the effect uses, so it checks the arithmetic and not the
 * coefficients.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

Color balanced(int32_t mode, int32_t temperature, int32_t tint, Color pixel, uint32_t color = kColorRgb24) {
    return changedBy({sample(kEffectWhiteBalance, MIPWhiteBalanceParam{mode, temperature, tint})}, pixel, color);
}

}  // namespace

TEST(WhiteBalance, LeavesDaylightAlone) {
    for (int32_t i = 0; i < 256; ++i) {
        // The cast wraps 7 * i, and as 7 is odd, each channel still runs through all 256 values.
        const Color pixel = {static_cast<uint8_t>(i), static_cast<uint8_t>(255 - i), static_cast<uint8_t>(7 * i)};
        EXPECT_EQ(balanced(kWhiteBalanceAsShot, 0, 0, pixel), pixel);
        EXPECT_EQ(balanced(kWhiteBalanceCustom, 5000, 10, pixel), pixel);
    }
}

TEST(WhiteBalance, KnowsLightsByName) {
    const struct {
        int32_t mode, temperature, tint;
    } kLights[] = {{kWhiteBalanceDaylight, 5500, 10},    {kWhiteBalanceCloudy, 6500, 10},
                   {kWhiteBalanceShade, 7500, 10},       {kWhiteBalanceTungsten, 2850, 0},
                   {kWhiteBalanceFluorescent, 3800, 21}, {kWhiteBalanceFlash, 5500, 0}};
    // Named lights must ignore the record's numbers, so 9999 and 99 are there to show if they
    // count.
    for (const auto& [mode, temperature, tint] : kLights)
        for (const Color& pixel : {Color{200, 170, 130}, Color{40, 90, 250}})
            EXPECT_EQ(balanced(mode, 9999, 99, pixel), balanced(kWhiteBalanceMeasured, temperature, tint, pixel))
                << mode;
    // Numbers out of range are limited to 2000 and 150 rather than refused, unlike a mode out of
    // range.
    EXPECT_EQ(balanced(kWhiteBalanceMeasured, INT32_MIN, INT32_MAX, {90, 80, 70}),
              balanced(kWhiteBalanceCustom, 2000, 150, {90, 80, 70}));
    for (const int32_t mode : {-1, 9})
        EXPECT_EQ(answerTo(sample(kEffectWhiteBalance, MIPWhiteBalanceParam{mode, 5000, 10})), kUnsupported) << mode;
}

TEST(WhiteBalance, CorrectsWhatWasMeasured) {
    // A warm and a bluish grey. The corrected channels lie within 3 of each other.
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

// In numbers of any precision. What burns out in the light's colour doesn't tint the other channels.
TEST(WhiteBalance, MixesLimitedLight) {
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        const int32_t temperature = 2000 + static_cast<int32_t>(random() % 10001),
                      tint = static_cast<int32_t>(random() % 301) - 150;
        const auto byte = [&] { return static_cast<uint8_t>(random()); };
        // Every tenth pixel is white, the case where the limits matter most.
        const Color pixel = i % 10 ? Color{byte(), byte(), byte()} : Color{255, 255, 255};
        MIPWBCoefficients light;
        ASSERT_EQ(SetWBTemperatureTint(&temperature, &tint, &light), kOk);
        double own[3], limited[3];  // blue, green, red
        for (size_t k = 0; k < 3; ++k) {
            own[k] = linearOf(pixel[2 - k] / 255.0);
            // The white here has 8 bits. The effect's 257 * (white + 1) out of 65535 is the same
            // fraction, because 65535 is 257 * 255.
            limited[k] = std::min(own[k], (light.white[k] + 1) / 255.0);
        }
        const Color result = balanced(kWhiteBalanceMeasured, temperature, tint, pixel);
        for (size_t row = 0; row < 3; ++row) {
            double sum = 0;
            // Blue and red count in full for their own channel, but green, k = 1, is limited
            // everywhere, as in the effect.
            for (size_t k = 0; k < 3; ++k)
                sum += light.matrix[3 * row + k] / 1024.0 * (k == row && k != 1 ? own[k] : limited[k]);
            EXPECT_NEAR(result[2 - row], 255 * storedOf(std::clamp(sum, 0.0, 1.0)), 1) << temperature << ", " << tint;
        }
    }
}

/*
 * Checks the conversions between chromaticity, gains, temperature and tint. The first two tests
 * compare lightColorOf with known lights and with a black body formula that doesn't depend on the
 * table under test. The others cover the whole-number side: gains to a rounded balance, and a
 * balance to matrix and white.
 */
#include "imagelib/effects/auto/temperature.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "imagelib/effects/auto/auto.h"

using namespace effects;

TEST(ColorTemperature, AgreesWithTheStandardLights) {
    struct Light {
        const char* name;
        double x, y, kelvin;
    };
    constexpr Light kLights[] = {
        {"A", 0.44757, 0.40745, 2856}, {"D65", 0.31271, 0.32902, 6503}, {"D75", 0.29902, 0.31485, 7506}};
    for (const Light& light : kLights)
        EXPECT_NEAR(lightColorOf(light.x, light.y).temperature, light.kelvin, 2) << light.name;
}

TEST(ColorTemperature, FollowsBlackBodies) {
    // Runs over the temperatures that whiteBalanceOf can return, in its steps of 50 K.
    for (double t = 2000; t <= 12000; t += 50) {
        // Krystek 1985, in the CIE 1960 diagram.
        const double u =
            (0.860117757 + 1.54118254e-4 * t + 1.28641212e-7 * t * t) / (1 + 8.42420235e-4 * t + 7.08145163e-7 * t * t);
        const double v =
            (0.317398726 + 4.22806245e-5 * t + 4.20481691e-8 * t * t) / (1 - 2.89741816e-5 * t + 1.61456053e-7 * t * t);
        // Back to CIE 1931, which is what lightColorOf takes.
        const double scale = 2 * u - 8 * v + 4;
        const LightColor light = lightColorOf(3 * u / scale, 2 * v / scale);
        // The tolerance grows with the temperature: 6 K at 2000 and 36 K at 12000.
        EXPECT_NEAR(light.temperature, t, 0.003 * t);
        EXPECT_LT(std::abs(light.tint), 1) << t;
    }
}

TEST(ColorTemperature, ComesFromGains) {
    struct Case {
        Gains gains;
        int32_t temperature, tint;
    };
    // Equal gains stand for the white of the RGB space itself, so they have to give the very pair
    // for which SetWBTemperatureTint returns the identity.
    constexpr Case kCases[] = {
        {{1024, 1024, 1024}, 5000, 10},
        {{1024, 1200, 1600}, 4200, 13},
        {{1600, 1200, 1024}, 6200, 26},
    };
    for (const Case& c : kCases) {
        const WhiteBalance balance = whiteBalanceOf(c.gains);
        EXPECT_EQ(balance.temperature, c.temperature);
        EXPECT_EQ(balance.tint, c.tint);
    }
    // A light with hardly any blue is cooler than the lower limit, and one with hardly any red is
    // hotter than the upper one.
    EXPECT_EQ(whiteBalanceOf({1024, 4000, 60000}).temperature, 2000);
    EXPECT_EQ(whiteBalanceOf({60000, 8000, 1024}).temperature, 12000);
}

namespace {

// Nine words of matrix, then three of white, so that one comparison covers both.
std::array<int32_t, 12> coefficientsFor(int32_t temperature, int32_t tint) {
    MIPWBCoefficients coefficients = {};
    EXPECT_EQ(SetWBTemperatureTint(&temperature, &tint, &coefficients), kOk);
    std::array<int32_t, 12> words;
    std::copy_n(coefficients.matrix, 9, words.begin());
    std::copy_n(coefficients.white, 3, words.begin() + 9);
    return words;
}

}  // namespace

TEST(ColorTemperature, GivesTheCorrection) {
    EXPECT_EQ(coefficientsFor(5000, 10), (std::array<int32_t, 12>{1024, 0, 0, 0, 1024, 0, 0, 0, 1024, 255, 255, 255}));
    // Blue first: a lamp has little of it, so blue grows about fourfold (4093 / 1024) and the
    // white holds 53 of blue against 255 of red.
    const std::array<int32_t, 12> lamp = {4093, 205, 56, -45, 1947, 29, -120, -633, 1375, 53, 131, 255};
    const auto words = coefficientsFor(2850, 0);
    for (int i = 0; i < 12; ++i) EXPECT_NEAR(words[i], lamp[i], 1) << i;
    // Values out of range have to act like the nearest limit, even at the ends of int32_t.
    EXPECT_EQ(coefficientsFor(0, INT32_MIN), coefficientsFor(2000, -150));
    EXPECT_EQ(coefficientsFor(INT32_MAX, INT32_MAX), coefficientsFor(12000, 150));
}

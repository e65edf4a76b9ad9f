/*
 * Tests both saturation effects on single pixels. The plain one is held to results that can be
 * worked out by hand, the natural one to a floating-point model of the same steps, with random
 * colours and percentages. Greys get a test of their own, which allows no deviation.
 */
#include <cmath>

#include "imagelib/effects/auto/light.h"
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

SampleRecord saturation(int32_t percent) { return sample(kEffectSaturation, MIPSaturationParam{percent}); }
SampleRecord natural(int32_t percent) { return sample(kEffectNaturalSaturation, MIPSaturationParam{percent}); }

}  // namespace

// For 200, 80, 50 the lightness is (200 + 50) / 2 = 125, which -100 percent gives to all channels;
// -9999 must act just like it.
TEST(Saturation, MovesColoursFromTheirLightness) {
    const struct {
        const char* why;
        int32_t percent;
        Color from, to;
    } cases[] = {
        {"neutral", 0, {200, 80, 50}, {200, 80, 50}},
        {"grey", -100, {200, 80, 50}, {125, 125, 125}},
        {"limited", -9999, {200, 80, 50}, {125, 125, 125}},
        {"twice the distance from 150", 100, {200, 100, 100}, {250, 50, 50}},
        {"strong colours have nothing to gain", 50, {255, 0, 0}, {255, 0, 0}},
        {"greys have no colour", 100, {90, 90, 90}, {90, 90, 90}},
    };
    for (const auto& c : cases) EXPECT_EQ(changedBy({saturation(c.percent)}, c.from), c.to) << c.why;
}

// In numbers of any precision: CIE Lab, with the white of print.
TEST(NaturalSaturation, ScalesColoursInLab) {
    // Each row adds up to the white below, so after the division by kWhite a grey has the same
    // value in X, Y and Z.
    constexpr double kToXyz[3][3] = {{0.4361, 0.3851, 0.1431}, {0.2225, 0.7169, 0.0606}, {0.0139, 0.0971, 0.7142}};
    constexpr double kToRgb[3][3] = {{3.134, -1.617, -0.4907}, {-0.9788, 1.9161, 0.0334}, {0.0719, -0.229, 1.4052}};
    constexpr double kWhite[3] = {0.9643, 1, 0.8252};
    const auto root = [](double t) { return t > 0.008856 ? std::cbrt(t) : 7.787 * t + 4 / 29.0; };
    const auto cube = [](double t) { return t > 6 / 29.0 ? t * t * t : (t - 4 / 29.0) / 7.787; };
    // The fixed seed repeats the same 1000 cases on every run, so a failure can be reproduced.
    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        const int32_t percent = static_cast<int32_t>(random() % 201) - 100;
        const Color color = {static_cast<uint8_t>(random()), static_cast<uint8_t>(random()),
                             static_cast<uint8_t>(random())};
        double roots[3] = {}, light[3];
        for (int k = 0; k < 3; ++k) {
            for (size_t c = 0; c < 3; ++c) roots[k] += kToXyz[k][c] / kWhite[k] * linearOf(color[c] / 255.0);
            roots[k] = root(roots[k]);
        }
        // This needs a loop of its own, because each channel is measured from roots[1], which must
        // be complete. That one has a distance of 0 and so keeps its value.
        for (int k = 0; k < 3; ++k)
            light[k] = kWhite[k] * cube(std::clamp(roots[1] + (roots[k] - roots[1]) * (1 + percent / 100.0), 0.0, 1.0));
        const Color found = changedBy({natural(percent)}, color);
        for (size_t c = 0; c < 3; ++c) {
            double sum = 0;
            for (int k = 0; k < 3; ++k) sum += kToRgb[c][k] * light[k];
            // Integer tables and shifts may differ from the model by up to 2 of 255.
            EXPECT_NEAR(found[c], 255 * storedOf(std::clamp(sum, 0.0, 1.0)), 2) << percent;
        }
    }
}

// At 0 percent the kernel returns early, while -1 and 1 send nearly the same request through the
// whole conversion, where rounding must not tint a grey.
TEST(NaturalSaturation, LeavesGreys) {
    for (const int32_t percent : {-100, -1, 0, 1, 100})
        for (int i = 0; i < 256; ++i) {
            const auto value = static_cast<uint8_t>(i);
            EXPECT_EQ(changedBy({natural(percent)}, {value, value, value}), (Color{value, value, value})) << percent;
        }
}

#include <cmath>

#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

namespace {

SampleRecord saturation(int32_t percent) { return sample(kEffectSaturation, MIPSaturationParam{percent}); }
SampleRecord natural(int32_t percent) { return sample(kEffectNaturalSaturation, MIPSaturationParam{percent}); }

}  // namespace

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

// Without its colour, a pixel keeps the luminance that the sRGB standard gives it, adapted to the white of print.
TEST(NaturalSaturation, KeepsTheLuminance) {
    const auto linear = [](double v) {
        return v <= 0.04045 * 255 ? v / 255 / 12.92 : std::pow((v / 255 + 0.055) / 1.055, 2.4);
    };
    for (const Color& color : {Color{200, 80, 50}, Color{40, 90, 200}, Color{30, 180, 60}, Color{128, 128, 128}}) {
        const double luminance = 0.2225 * linear(color[0]) + 0.7169 * linear(color[1]) + 0.0606 * linear(color[2]);
        const double gray = 255 * (1.055 * std::pow(luminance, 1 / 2.4) - 0.055);
        for (const uint8_t value : changedBy({natural(-100)}, color)) EXPECT_NEAR(value, gray, 8);
        EXPECT_EQ(changedBy({natural(0)}, color), color);
    }
    // By a second program that has no line in common with ours.
    EXPECT_EQ(changedBy({natural(70)}, {230, 240, 220}), (Color{229, 246, 216}));
    EXPECT_EQ(changedBy({natural(70)}, {40, 90, 200}), (Color{0, 90, 255}));
    EXPECT_EQ(changedBy({natural(-70)}, {200, 80, 50}), (Color{149, 113, 100}));
    EXPECT_EQ(changedBy({natural(-70)}, {20, 60, 10}), (Color{38, 52, 33}));
    EXPECT_EQ(changedBy({natural(100)}, {0, 0, 0}), (Color{0, 0, 0}));
}

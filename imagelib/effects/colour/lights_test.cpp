#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Lights, ChangePixelsByTheirPlace) {
    const auto spotlight = [](int32_t radius) { return sample(kEffectSpotlight, MIPSpotParam{radius, 100, 100}); };
    const auto focus = [](int32_t radius) { return sample(kEffectFocalGray, MIPSpotParam{radius, 0, 0}); };
    const SampleRecord glow = {kEffectGlow}, rainbow = sample(kEffectColorGradient, MIPColorGradientParam{0});
    constexpr PixelPlace kCentre = {50, 50, 100, 100}, kCorner = {0, 0, 100, 100};
    const struct {
        const char* why;
        SampleRecord record;
        PixelPlace place;
        uint32_t color;
        Color from, to;
    } cases[] = {
        {"4.5 times 5/16", spotlight(100), {100, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {139, 255, 0}},
        {"dark around it", spotlight(100), {200, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {31, 62, 0}},
        // A darkness of (3600 / 16) * (65536 / 625).
        {"between", spotlight(100), {160, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {89, 179, 0}},
        {"a spot of one pixel", spotlight(-5), {100, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {139, 255, 0}},
        {"and its neighbour", spotlight(-5), {101, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {31, 62, 0}},
        {"larger than 32 bits", spotlight(70000), {100, 100, 300, 200}, kColorRgb24, {100, 200, 0}, {139, 255, 0}},

        {"colours in focus", focus(100), {49, 0, 300, 200}, kColorRgb24, {200, 80, 50}, {200, 80, 50}},
        {"grey outside", focus(100), {101, 0, 300, 200}, kColorRgb24, {200, 80, 50}, {200, 200, 200}},
        {"fading", focus(100), {75, 0, 300, 200}, kColorRgb24, {200, 80, 50}, {200, 129, 112}},
        {"fading in a large circle", focus(10000), {7500, 0, 20000, 9}, kColorRgb24, {200, 80, 50}, {200, 129, 112}},

        {"glow", glow, kCentre, kColorNv21, {100, 20, 200}, {159, 20, 200}},
        {"glow has an end", glow, kCentre, kColorNv21, {200, 20, 200}, {255, 20, 200}},
        {"dim corners", glow, kCorner, kColorNv21, {100, 20, 200}, {79, 20, 200}},
        // Luma 100 goes up by 59.
        {"glow keeps colours", glow, kCentre, kColorRgb24, {150, 90, 23}, {209, 149, 82}},

        {"one pixel is red", rainbow, {}, kColorRgb24, {255, 255, 255}, {254, 184, 184}},
        {"the end is nearly red", rainbow, {0, 0, 101, 1}, kColorRgb24, {255, 255, 255}, {254, 184, 189}},
        {"half a circle", rainbow, {50, 0, 101, 1}, kColorRgb24, {255, 255, 255}, {184, 254, 251}},
        {"black stays", rainbow, {50, 0, 101, 1}, kColorRgb24, {0, 0, 0}, {0, 0, 0}},
        {"a turned circle",
         sample(kEffectColorGradient, MIPColorGradientParam{-240}),
         {},
         kColorRgb24,
         {255, 255, 255},
         {184, 254, 184}},
        {"by way of RGB", rainbow, {}, kColorNv21, {128, 128, 128}, {126, 120, 149}},
    };
    for (const auto& c : cases) EXPECT_EQ(changedBy({c.record}, c.from, c.color, c.place), c.to) << c.why;
}

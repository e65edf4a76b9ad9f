/*
 * Pins the exact output of effects whose change depends on a pixel's place: spotlight, focal grey,
 * glow and colour gradient. The lambdas build effect records from a radius, and the table hands
 * expectChanges a colour before and after, with a layout and a place where these matter. A place
 * is x and y followed by the picture's width and height, so a change of x alone walks out of the
 * circle.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Lights, ChangePixelsByTheirPlace) {
    // The circle's centre is 100, 100. Outside it 100 becomes 100 * 5 / 16 = 31, and in the middle
    // 4.5 times that, 139. For 200 it would be 279, which is cut to 255.
    const auto spotlight = [](int32_t radius) { return sample(kEffectSpotlight, MIPSpotParam{radius, 100, 100}); };
    // The centre is the corner 0, 0, so with y = 0 the distance is x itself. The grey outside is
    // 200, the greatest channel of the input and not its luma.
    const auto focus = [](int32_t radius) { return sample(kEffectFocalGray, MIPSpotParam{radius, 0, 0}); };
    const SampleRecord glow = {kEffectGlow}, rainbow = sample(kEffectColorGradient, MIPColorGradientParam{0});
    constexpr PixelPlace kCentre = {50, 50, 100, 100}, kCorner = {0, 0, 100, 100};
    expectChanges({
        {"4.5 times 5/16", spotlight(100), {100, 200, 0}, {139, 255, 0}, kColorRgb24, {100, 100, 300, 200}},
        {"dark around it", spotlight(100), {100, 200, 0}, {31, 62, 0}, kColorRgb24, {200, 100, 300, 200}},
        // A darkness of (3600 / 16) * (65536 / 625).
        {"between", spotlight(100), {100, 200, 0}, {89, 179, 0}, kColorRgb24, {160, 100, 300, 200}},
        {"a spot of one pixel", spotlight(-5), {100, 200, 0}, {139, 255, 0}, kColorRgb24, {100, 100, 300, 200}},
        {"and its neighbour", spotlight(-5), {100, 200, 0}, {31, 62, 0}, kColorRgb24, {101, 100, 300, 200}},
        {"larger than 32 bits", spotlight(70000), {100, 200, 0}, {139, 255, 0}, kColorRgb24, {100, 100, 300, 200}},

        {"colours in focus", focus(100), {200, 80, 50}, {200, 80, 50}, kColorRgb24, {49, 0, 300, 200}},
        {"grey outside", focus(100), {200, 80, 50}, {200, 200, 200}, kColorRgb24, {101, 0, 300, 200}},
        {"fading", focus(100), {200, 80, 50}, {200, 129, 112}, kColorRgb24, {75, 0, 300, 200}},
        {"fading in a large circle", focus(10000), {200, 80, 50}, {200, 129, 112}, kColorRgb24, {7500, 0, 20000, 9}},

        {"glow", glow, {100, 20, 200}, {159, 20, 200}, kColorNv21, kCentre},
        {"glow has an end", glow, {200, 20, 200}, {255, 20, 200}, kColorNv21, kCentre},
        {"dim corners", glow, {100, 20, 200}, {79, 20, 200}, kColorNv21, kCorner},
        // Luma 100 goes up by 59.
        {"glow keeps colours", glow, {150, 90, 23}, {209, 149, 82}, kColorRgb24, kCentre},

        {"one pixel is red", rainbow, {255, 255, 255}, {254, 184, 184}},
        {"the end is nearly red", rainbow, {255, 255, 255}, {254, 184, 189}, kColorRgb24, {0, 0, 101, 1}},
        {"half a circle", rainbow, {255, 255, 255}, {184, 254, 251}, kColorRgb24, {50, 0, 101, 1}},
        {"black stays", rainbow, {0, 0, 0}, {0, 0, 0}, kColorRgb24, {50, 0, 101, 1}},
        {"a turned circle",
         sample(kEffectColorGradient, MIPColorGradientParam{-240}),
         {255, 255, 255},
         {184, 254, 184}},
        {"by way of RGB", rainbow, {128, 128, 128}, {126, 120, 149}, kColorNv21},
    });
}

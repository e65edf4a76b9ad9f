/*
 * Pins the figures of the table effects on single pixels, and then which of them can be merged
 * with another effect. Small helpers build the records, so that a case shows little more than its
 * factors. Expected values include the ends of the number range, where a product in 32 bits would
 * overflow.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/colour/test_pixel.h"

namespace {

// The nines lie off the diagonal and must have no effect. If they mixed the channels, the red 10
// of the first case would become 10 and not 0.
SampleRecord stretch(uint32_t effect, int32_t gain, int32_t offset) {
    return sample(effect, MIPChannelStretchParam{{{gain, 9, 9, offset}, {9, gain, 9, offset}, {9, 9, gain, offset}}});
}
SampleRecord color(int32_t red, int32_t green, int32_t blue) {
    return sample(kEffectAutoColor, MIPAutoColorParam{{red, green, blue}, {}});
}
// 256 is a factor of 1.
SampleRecord exposure(int32_t factor) { return sample(kEffectAutoExposure, MIPAutoExposureParam{factor, {}}); }
SampleRecord brightness(int32_t amount) { return sample(kEffectAutoBrightness, MIPAutoBrightnessParam{amount}); }

}  // namespace

TEST(AutoLookups, ChangePixels) {
    // With the endless factors, 1 gives INT32_MAX + INT32_MIN = -1, which rounds to 0, and 255
    // runs into the upper clamp. Where each channel has its own, 50 becomes 2 * 50 = 100, 50 + 10
    // = 60 and 255 - 50 = 205.
    expectChanges({
        {"10 to 200 become black and white",
         stretch(kEffectStretchChannels, 344, -3435),
         {10, 100, 200},
         {0, 120, 255}},
        {"rounded towards zero", stretch(kEffectStretch, 256, -100), {0, 1, 2}, {0, 0, 1}},
        {"endless factors", stretch(kEffectStretch, INT32_MAX, INT32_MIN), {0, 1, 255}, {0, 0, 255}},
        {"each channel has its own",
         sample(kEffectStretchChannels,
                MIPChannelStretchParam{{{512, 0, 0, 0}, {0, 256, 0, 2560}, {0, 0, -256, 65280}}}),
         {50, 50, 50},
         {100, 60, 205}},

        {"a gain of 1 lifts the shadows a little", color(1024, 1024, 1024), {0, 1, 2}, {6, 7, 8}},
        {"and leaves the rest", color(1024, 1024, 1024), {136, 200, 255}, {136, 200, 255}},
        {"light, not values", color(2048, 512, 4096), {100, 100, 188}, {139, 72, 255}},
        {"no light", color(0, -5, INT32_MIN), {1, 100, 255}, {0, 0, 0}},

        {"a factor of 1", exposure(256), {6, 17, 25}, {6, 17, 25}},
        {"a little less is a little darker", exposure(255), {128, 200, 255}, {128, 200, 255}},
        {"less light", exposure(157), {128, 200, 255}, {102, 175, 255}},
        {"no light but white", exposure(0), {64, 128, 255}, {0, 0, 255}},
        {"more light, and white stays white", exposure(388), {64, 128, 255}, {79, 155, 255}},
        {"twice the light at most", exposure(INT32_MAX), {64, 128, 200}, {90, 176, 251}},
        {"negative", exposure(INT32_MIN), {64, 128, 255}, {0, 0, 255}},
    });
}

TEST(AutoLookups, ExposeWithoutBands) {
    // A factor of 1 still takes a value to light and back, so this shows that the rounding returns
    // all 256 of them.
    for (int32_t i = 0; i < 256; ++i) {
        const auto value = static_cast<uint8_t>(i);
        EXPECT_EQ(changedBy({exposure(256)}, {value, value, value}), (Color{value, value, value}));
    }
}

// 40 is a gamma of 1.4: 255 * (i / 255) ^ (1 / 1.4).
TEST(AutoLookups, ChangeBrightness) {
    EXPECT_EQ(changedBy({brightness(0)}, {1, 128, 250}, kColorBgr24), (Color{1, 128, 250}));
    // The results are cut and not rounded: 64 comes to just under 95 and 128 to about 155.9.
    EXPECT_EQ(changedBy({brightness(40)}, {0, 64, 128}, kColorBgr24), (Color{0, 94, 155}));
    // The darkest setting leaves white alone and turns the rest black.
    EXPECT_EQ(changedBy({brightness(INT32_MIN)}, {10, 200, 255}, kColorBgr24), (Color{0, 0, 255}));
    EXPECT_EQ(changedBy({brightness(40)}, {0, 64, 128}, kColorRgb24), (Color{0, 94, 155}));
    EXPECT_EQ(answerTo(brightness(40), kColorGray8), kUnsupported);
}

TEST(AutoLookups, BeginAFoldButNeverJoinOne) {
    // The first argument is the effect that runs first.
    for (const uint32_t effect : {kEffectStretchChannels, kEffectStretch, kEffectAutoColor}) {
        EXPECT_EQ(MIPIsSupEffMerge(effect, kEffectNegative), 1u);
        EXPECT_EQ(MIPIsSupEffMerge(kEffectNegative, effect), 0u);
    }
    for (const uint32_t effect : {kEffectAutoExposure, kEffectAutoBrightness})
        EXPECT_EQ(MIPIsSupEffMerge(effect, kEffectNegative), 0u);
    // Stretched and then turned round, and the other way round.
    EXPECT_EQ(changedBy({stretch(kEffectStretchChannels, 512, 0), {kEffectNegative}}, {50, 100, 200}),
              (Color{155, 55, 0}));
    // Turned round, the pixel is 205, 55 and 5. Doubled, that is 255 after the clamp, 110 and 10,
    // so the order of the two shows in the result.
    EXPECT_EQ(changedBy({{kEffectNegative}, stretch(kEffectStretchChannels, 512, 0)}, {50, 200, 250}),
              (Color{255, 110, 10}));
}

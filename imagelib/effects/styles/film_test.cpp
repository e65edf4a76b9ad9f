#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Film, ChangesPixels) {
    const auto film = [](uint32_t effect) { return sample(effect, MIPStyleParam{}); };
    const auto brightness = [](int32_t amount) {
        return sample(kEffectCurveBrightness, MIPCurveBrightnessParam{amount});
    };
    expectChanges({
        {"vintage begins its pieces here", film(kEffectVintage), {80, 67, 0}, {56, 37, 19}},
        {"and here", film(kEffectVintage), {192, 181, 255}, {213, 201, 203}},
        // Red and blue are 71, green is that of 155 -> 190 -> 173, and then all move away from 122.
        {"gothic", film(kEffectGothic), {90, 155, 90}, {49, 194, 49}},
        {"cold blue keeps white", film(kEffectColdBlue), {255, 255, 255}, {255, 255, 255}},
        {"purple keeps black", film(kEffectPurple), {0, 0, 0}, {0, 0, 0}},
        {"nostalgic white", film(kEffectNostalgic), {255, 255, 255}, {254, 254, 254}},
        {"neutral brightness", brightness(0), {1, 128, 255}, {1, 128, 255}},
        {"brighter", brightness(30), {41, 100, 255}, {101, 197, 247}},
        {"limited", brightness(999), {41, 100, 255}, {101, 197, 247}},
    });
    // Only the lightness counts.
    EXPECT_EQ(changedBy({film(kEffectNostalgic)}, {255, 0, 0}), changedBy({film(kEffectNostalgic)}, {128, 127, 127}));
}

TEST(Film, Vignettes) {
    const auto vintage = [](int32_t y, int32_t radius) {
        return sample(kEffectVintage, MIPStyleParam{1, 0, y, 9, radius});
    };
    const Color color = {192, 181, 255}, black = {0, 0, 0};
    EXPECT_EQ(changedBy({vintage(0, 64)}, color), (Color{213, 201, 203})) << "the centre";
    // One radius away 496 of 512 parts remain.
    EXPECT_EQ(changedBy({vintage(-64, 64)}, color), (Color{206, 194, 196}));
    EXPECT_EQ(changedBy({vintage(-3000, 1)}, color), black) << "far away";
    EXPECT_EQ(changedBy({vintage(INT32_MIN, 1)}, color), black) << "farther";
    EXPECT_EQ(changedBy({vintage(-2, 0)}, color), black) << "no radius";

    EXPECT_EQ(answerTo(sample(kEffectVintage, MIPStyleParam{2, 0, 0, 9, 9})), kBadArgument);
}

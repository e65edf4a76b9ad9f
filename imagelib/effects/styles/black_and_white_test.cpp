#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(BlackAndWhite, ChangesPixels) {
    const MIPStyleParam plain = {}, far = {1, -3000, 0, 1, 1};
    const struct {
        const char* why;
        SampleRecord record;
        uint32_t color;
        Color from, to;
    } cases[] = {
        {"deep black", sample(kEffectDeepBlackAndWhite, plain), kColorRgb24, {0, 0, 0}, {3, 3, 3}},
        {"deep, on luma alone", sample(kEffectDeepBlackAndWhite, plain), kColorNv21, {0, 20, 200}, {3, 128, 128}},
        {"dark before the curve", sample(kEffectDeepBlackAndWhite, far), kColorRgb24, {255, 255, 255}, {3, 3, 3}},
        {"vintage black", sample(kEffectVintageBlackAndWhite, plain), kColorRgb24, {0, 0, 0}, {32, 32, 32}},
        {"vintage black YUV",
         sample(kEffectVintageBlackAndWhite, plain),
         kColorYuvPlanar22,
         {0, 128, 128},
         {32, 128, 128}},
        {"dark after the curve", sample(kEffectVintageBlackAndWhite, far), kColorRgb24, {255, 255, 255}, {0, 0, 0}},
    };
    for (const auto& c : cases) EXPECT_EQ(changedBy({c.record}, c.from, c.color), c.to) << c.why;
    // One goes by luma, the other by lightness.
    EXPECT_EQ(changedBy({cases[0].record}, {255, 0, 0}), changedBy({cases[0].record}, {76, 76, 76}));
    EXPECT_EQ(changedBy({cases[3].record}, {255, 0, 0}), changedBy({cases[3].record}, {127, 127, 127}));
}

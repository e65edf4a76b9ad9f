/*
 * Checks the looks on single colours, then their vignettes, and at last the YUV layouts and the
 * range of looks.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(ToyCamera, ChangesPixels) {
    const struct {
        const char* why;
        int32_t look;
        Color from, to;
    } cases[] = {
        {"cross-processed black", kToyCrossProcessed, {0, 0, 0}, {0, 2, 0}},
        {"cross-processed white", kToyCrossProcessed, {255, 255, 255}, {240, 245, 248}},
        {"cool grey", kToyCool, {128, 128, 128}, {92, 153, 203}},
        {"plain", kToyPlain, {1, 128, 254}, {1, 128, 254}},
        {"magic white", kToyMagic, {255, 255, 255}, {245, 255, 252}},
        {"soft black", kToySoft, {0, 0, 0}, {0, 7, 31}},
    };
    // The centre is at the pixel, so radii of 9 darken nothing here.
    for (const auto& c : cases)
        EXPECT_EQ(changedBy({sample(kEffectToyCamera, MIPToyCameraParam{c.look, 0, 0, 9, 9})}, c.from), c.to) << c.why;
}

TEST(ToyCamera, Vignettes) {
    // Puts the centre y rows above the pixel, with a vertical radius of 16.
    const auto whiteAt = [](int32_t look, int32_t y, int32_t radiusX) {
        return changedBy({sample(kEffectToyCamera, MIPToyCameraParam{look, 0, -y, radiusX, 16})}, {255, 255, 255});
    };
    // One radius away: 496 of 512 parts remain, or 55296 of 65536.
    EXPECT_EQ(whiteAt(kToyPlain, 16, 16), (Color{247, 247, 247}));
    // White is {245, 255, 252} before the vignette, and 245 * 55296 >> 16 is 206.
    EXPECT_EQ(whiteAt(kToyMagic, 16, 16), (Color{206, 215, 212}));
    // A radius of 0 turns the vignette off for magic, which equals a pixel right at the centre.
    EXPECT_EQ(whiteAt(kToyMagic, 16, 0), whiteAt(kToyMagic, 0, 16)) << "no vignette";
    // So far out that the row's term is capped at 65536.
    EXPECT_EQ(whiteAt(kToyPlain, 3000, 1), (Color{0, 0, 0}));
    EXPECT_EQ(whiteAt(kToyMagic, 3000, 1), (Color{0, 0, 0}));
}

TEST(ToyCamera, KnowsItsLayouts) {
    const SampleRecord record = sample(kEffectToyCamera, MIPToyCameraParam{kToyCrossProcessed, 0, 0, 9, 9});
    // Black becomes {0, 2, 0}, as in the cases above, and that has a luma of 1.
    EXPECT_EQ(changedBy({record}, {0, 128, 128}, kColorYuvPlanar22), (Color{1, 127, 127}));
    EXPECT_EQ(changedBy({record}, {0, 128, 128}, kColorYuvPlanar11), (Color{1, 127, 127}));
    // Just outside the valid looks, 0 to 4.
    for (const int32_t look : {-1, 5})
        EXPECT_EQ(answerTo(sample(kEffectToyCamera, MIPToyCameraParam{look, 0, 0, 9, 9})), kBadArgument) << look;
}

/*
 * Checks how much extra saturation is asked for and what a given percentage does to single pixels.
 * The pictures consist of flat areas, so the expected numbers follow from the colours and the
 * share of the picture they cover. Measuring goes through a packed entry and a planar one, which
 * write their answer into the request's saturation; scaling reads that same field and changes the
 * bitmap in place.
 */
#include "imagelib/effects/auto/saturation.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

TEST(AutoSaturation, Measures) {
    struct Case {
        const char* why;
        int32_t width, height;
        std::initializer_list<uint8_t> left, right;
        int32_t expected;
    };
    const Case kCases[] = {
        {"grey", 40, 40, {40, 40, 40}, {200, 200, 200}, 0},
        {"faint colours", 40, 40, {40, 40, 50}, {200, 200, 210}, 50},
        {"faint colours without light and shade", 40, 40, {100, 100, 110}, {100, 100, 110}, 0},
        {"too large to be counted", 1024, 1025, {40, 40, 50}, {200, 200, 210}, 0},
        {"strong colours", 40, 40, {0, 0, 255}, {200, 200, 210}, 0},
    };
    for (const Case& c : kCases) {
        const FlatPicture picture(kColorBgr24, c.width, c.height, c.left);
        paint(picture.bitmap, c.right, c.width / 2, c.width);
        MIPAutoFixParam request = {};
        // No case expects 77, so a 0 afterwards must have been written by the measurement.
        request.saturation = 77;
        EXPECT_EQ(GetAutoSaturationPara(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
        EXPECT_EQ(request.saturation, c.expected) << c.why;
    }
    FlatPicture yuv(kColorYuvPlanar22, 40, 40, {0});
    paintHalves(yuv.bitmap, 40, 200);
    // Chroma is 20 by 20 here, hence 400 samples. 128 is neutral and 134 a slight tint, which has
    // to measure like the faint colours above.
    std::fill_n(yuv.bitmap.plane[1], 400, 128);
    std::fill_n(yuv.bitmap.plane[2], 400, 134);
    MIPAutoFixParam request = {};
    EXPECT_EQ(AutoSaturationPara(&yuv.bitmap, nullptr, &request, nullptr), kOk);
    EXPECT_EQ(request.saturation, 50);
}

// The more strong colours there are, the less they may grow.
TEST(AutoSaturation, HoldsBackForStrongColours) {
    const std::pair<int32_t, int32_t> kCases[] = {{3, 15}, {5, 8}, {9, 4}, {12, 0}};
    for (const auto& [strongPercent, expected] : kCases) {
        const FlatPicture picture(kColorBgr24, 100, 40, {40, 40, 50});
        paint(picture.bitmap, {200, 200, 210}, 50, 100);
        // Painted last, over the dark half. The picture is 100 columns wide, so a number of
        // columns is the same percentage of the area.
        paint(picture.bitmap, {22, 22, 178}, 0, strongPercent);
        MIPAutoFixParam request = {};
        ASSERT_EQ(GetAutoSaturationPara(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
        EXPECT_EQ(request.saturation, expected) << strongPercent;
    }
}

TEST(AutoSaturation, ScalesColours) {
    struct Case {
        int32_t percent;
        std::array<uint8_t, 3> from, to;  // red, green, blue
    };
    // At -100 percent a colour falls to its HSL lightness: (100 + 50) / 2 = 75. Pure red is
    // already fully saturated, so 50 percent more leaves it about where it was.
    constexpr Case kCases[] = {
        {-100, {100, 50, 50}, {75, 75, 75}},
        {20, {200, 100, 50}, {213, 95, 36}},
        {50, {255, 0, 0}, {253, 0, 0}},
        // Whatever the order of the channels is, each keeps its place.
        {20, {200, 50, 100}, {213, 36, 95}},
        {20, {100, 200, 50}, {95, 213, 36}},
        {20, {50, 200, 100}, {36, 213, 95}},
        {20, {100, 50, 200}, {95, 36, 213}},
        {20, {50, 100, 200}, {36, 95, 213}},
    };
    for (const Case& c : kCases) {
        const FlatPicture picture(kColorRgb24, 1, 1, {c.from[0], c.from[1], c.from[2]});
        MIPAutoFixParam request = {};
        request.saturation = c.percent;
        EXPECT_EQ(AutoSaturationProcess(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(picture.bitmap.plane[0][i], c.to[i]) << i;
    }
}

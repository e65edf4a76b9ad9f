#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

using Curve = std::array<uint8_t, 256>;

// Figures of a model in double precision.
TEST(DynamicLighting, MakesTheCurve) {
    struct Case {
        const char* why;
        uint8_t left, right;
        int32_t key, shadows;
        std::array<int, 6> expected;  // at 0, 32, 64, 128, 200 and 255
    };
    constexpr Case kCases[] = {
        {"a middle grey", 128, 128, 18, 50, {0, 7, 22, 76, 170, 255}},
        {"half of it dark", 20, 200, 18, 50, {0, 46, 77, 130, 195, 255}},
        {"at full strength", 20, 200, 100, 100, {0, 157, 180, 204, 230, 255}},
        {"white", 255, 255, 50, 50, {0, 32, 64, 128, 200, 255}},
    };
    for (const Case& c : kCases)
        for (const uint32_t colorId : {kColorBgr24, kColorGray8}) {
            const ExactBitmap picture(colorId, 60, 50);
            paintHalves(picture.bitmap, c.left, c.right);
            Curve curve;
            ASSERT_EQ(MIP_GetDLightPara(&picture.bitmap, c.key, c.shadows, curve.data()), kOk);
            const std::array<int, 6> values = {curve[0], curve[32], curve[64], curve[128], curve[200], curve[255]};
            EXPECT_EQ(values, c.expected) << c.why;
        }
}

TEST(DynamicLighting, LimitsItsStrengths) {
    const ExactBitmap picture(kColorGray8, 60, 50);
    paintHalves(picture.bitmap, 20, 200);
    Curve weak, weakest, untouched = {1, 2, 3};
    EXPECT_EQ(MIP_GetDLightPara(&picture.bitmap, 9, 10, weak.data()), kOk);
    EXPECT_EQ(MIP_GetDLightPara(&picture.bitmap, 5, 0, weakest.data()), kOk);
    EXPECT_EQ(weak, weakest);
    EXPECT_EQ(MIP_GetDLightPara(&picture.bitmap, 101, 0, untouched.data()), kBadArgument);
    EXPECT_EQ(MIP_GetDLightPara(&picture.bitmap, 0, -1, untouched.data()), kBadArgument);
    EXPECT_EQ(untouched, (Curve{1, 2, 3}));
}

TEST(DynamicLighting, LeavesAHandfulOfPixelsAlone) {
    const FlatPicture picture(kColorGray8, 1, 1, {90});
    const ExactBitmap yuv(kColorYuvPlanar22, 4, 4);
    Curve curve;
    ASSERT_EQ(MIP_GetDLightPara(&picture.bitmap, 18, 50, curve.data()), kOk);
    for (int i = 0; i < 256; ++i) EXPECT_EQ(curve[i], i);
    EXPECT_EQ(MIP_GetDLightPara(&yuv.bitmap, 18, 50, curve.data()), kUnsupported);
    EXPECT_EQ(curve, Curve{});
}

/*
 * The tests run the automatic white balance on pictures of one or two flat colours and compare
 * gains, temperature and tint with exact numbers. The last row of blocks isn't measured, so
 * pictures are at least 32 pixels high unless their size is the point. A second colour covers
 * whole columns of blocks from the left.
 */
#include <gtest/gtest.h>

#include <array>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

TEST(GreyWorld, FindsTheLight) {
    struct Case {
        const char* why;
        std::initializer_list<uint8_t> pixel;  // blue, green, red
        int32_t temperature, tint;
    };
    const Case kCases[] = {
        {"lamp light", {130, 170, 200}, 3550, 11},
        {"shade", {200, 170, 150}, 7050, 12},
        {"neutral", {90, 90, 90}, 5000, 10},
    };
    for (const Case& c : kCases) {
        const FlatPicture picture(kColorBgr24, 64, 64, c.pixel);
        MIPWhiteBalanceParam param = {};
        ASSERT_EQ(MIP_GetWhiteBalancePara(&picture.bitmap, &param), kOk);
        EXPECT_EQ(param.mode, kWhiteBalanceMeasured);
        EXPECT_EQ(param.temperature, c.temperature) << c.why;
        EXPECT_EQ(param.tint, c.tint) << c.why;
    }
}

TEST(GreyWorld, NeedsTwoRowsOfBlocks) {
    using Gains = std::array<int32_t, 3>;
    constexpr Gains kNone = {1024, 1024, 1024};
    // The first leaves 31 / 16 - 1 = 0 rows and the second 15 / 16 = 0 columns. The third has one
    // block that counts, so only its gains differ from 1,024.
    const std::pair<int, int> kSizes[] = {{64, 31}, {15, 64}, {16, 32}};
    for (const auto& [width, height] : kSizes) {
        const FlatPicture picture(kColorRgb24, width, height, {200, 170, 130});
        Gains gains = {};
        ASSERT_EQ(MIP_GetAutoColorFormula(&picture.bitmap, nullptr, gains.data()), kOk);
        EXPECT_EQ(gains == kNone, width != 16) << width << " x " << height;
    }
}

// A few strong colours don't make the light.
TEST(GreyWorld, TrustsGreyBlocks) {
    FlatPicture picture(kColorBgr24, 64, 64, {120, 120, 120});
    // Green gives less than half of red's light here, so these blocks aren't grey, and a darkest
    // channel of 10 keeps them from passing for white.
    paint(picture.bitmap, {10, 20, 250}, 0, 16);
    std::array<int32_t, 3> gains = {};
    ASSERT_EQ(MIP_GetAutoColorFormula(&picture.bitmap, nullptr, gains.data()), kOk);
    EXPECT_EQ(gains, (std::array<int32_t, 3>{1024, 1024, 1024}));
}

// A sky may be pale blue. Only in blue light are its clouds blue too.
TEST(GreyWorld, AsksWhatIsWhite) {
    struct Case {
        const char* why;
        std::initializer_list<uint8_t> most, tenth;  // blue, green, red
        std::array<int32_t, 3> gains;                // red, green, blue
    };
    // White's cast and the squared cast of the grey blocks both limit a gain. In the last case
    // green stops at the square, about 1.41 × 1,024 = 1,444, and blue at white's cast, about 4.208
    // × 1,024 = 4,309.
    const Case kCases[] = {
        {"blue light", {210, 180, 150}, {210, 180, 150}, {2153, 1448, 1024}},
        {"a blue sky with a white cloud", {210, 180, 150}, {230, 230, 230}, {1024, 1024, 1024}},
        {"a cloud that is a little blue", {210, 180, 150}, {240, 230, 220}, {1242, 1125, 1024}},
        {"a burnt-out lamp isn't white", {210, 180, 150}, {255, 255, 255}, {2153, 1448, 1024}},
        {"nor is a red ball", {200, 200, 200}, {20, 30, 250}, {1024, 1024, 1024}},
        {"a lamp so strong that white isn't grey", {90, 120, 130}, {120, 190, 230}, {1024, 1444, 4309}},
    };
    for (const Case& c : kCases) {
        FlatPicture picture(kColorBgr24, 160, 64, c.most);
        paint(picture.bitmap, c.tenth, 0, 16);
        std::array<int32_t, 3> gains = {};
        EXPECT_EQ(MIP_GetAutoColorFormula(&picture.bitmap, nullptr, gains.data()), kOk);
        EXPECT_EQ(gains, c.gains) << c.why;
    }
}

TEST(GreyWorld, LeavesTheAnswerAfterAFailure) {
    const FlatPicture gray(kColorGray8, 64, 64, {90});
    int32_t temperature = 1, tint = 2;
    EXPECT_EQ(MIP_GetAutoWBPara(&gray.bitmap, &temperature, &tint), kUnsupported);
    EXPECT_EQ(MIP_GetAutoWBPara(nullptr, &temperature, &tint), kBadArgument);
    EXPECT_EQ(temperature, 1);
    EXPECT_EQ(tint, 2);
    MIPWhiteBalanceParam param = {7, 8, 9};
    // A picture that isn't fixable RGB is no error here, unlike in MIP_GetAutoWBPara, and param
    // stays as it was.
    EXPECT_EQ(MIP_GetWhiteBalancePara(&gray.bitmap, &param), kOk);
    EXPECT_EQ(param.mode, 7);
}

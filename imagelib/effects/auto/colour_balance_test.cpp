#include "imagelib/effects/auto/colour_balance.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

namespace {

using Percents = std::array<int32_t, 3>;  // red, green, blue

Percents percentsOf(const MIPAutoFixParam& request) { return {request.red, request.green, request.blue}; }
MIPAutoFixParam withPercents(const Percents& percents) {
    MIPAutoFixParam request = {};
    request.balanceFlag = 1;
    request.red = percents[0];
    request.green = percents[1];
    request.blue = percents[2];
    return request;
}

}  // namespace

TEST(AutoColorBalance, SeesBrightGreysOnly) {
    struct Case {
        const char* why;
        std::initializer_list<uint8_t> pixel;  // blue, green, red
    };
    const Case kCases[] = {
        {"grey has no cast", {150, 150, 150}}, {"too dark", {90, 100, 110}}, {"colours are meant", {40, 140, 250}}};
    for (const Case& c : kCases) {
        const FlatPicture picture(kColorBgr24, 6, 5, c.pixel);
        MIPAutoFixParam request = withPercents({7, 7, 7});
        EXPECT_EQ(GetAutoColorBalancePara(&picture.bitmap, nullptr, &request, nullptr), kOk);
        EXPECT_EQ(percentsOf(request), (Percents{0, 0, 0})) << c.why;
    }
    const FlatPicture cast(kColorBgr24, 6, 5, {170, 190, 200});
    MIPAutoFixParam request = withPercents({7, 7, 7});
    request.balanceFlag = 0;
    EXPECT_EQ(GetAutoColorBalancePara(&cast.bitmap, nullptr, &request, nullptr), kOk);
    EXPECT_EQ(percentsOf(request), (Percents{7, 7, 7}));
}

TEST(AutoColorBalance, LessensACast) {
    for (const auto& pixel : {std::initializer_list<uint8_t>{170, 190, 200}, {210, 200, 180}}) {
        const FlatPicture picture(kColorBgr24, 6, 5, pixel);
        MIPAutoFixParam request = withPercents({});
        ASSERT_EQ(GetAutoColorBalancePara(&picture.bitmap, nullptr, &request, nullptr), kOk);
        const uint8_t* const at = picture.bitmap.plane[0];
        const int before = std::abs(at[2] - at[0]);
        ASSERT_EQ(AutoColorBalanceProcess(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
        EXPECT_LT(std::abs(at[2] - at[0]), before / 2);
    }
    // Y, U and V of the first one.
    FlatPicture yuv(kColorYuvPlanar22, 6, 6, {190});
    std::fill_n(yuv.bitmap.plane[1], 9, 117);
    std::fill_n(yuv.bitmap.plane[2], 9, 135);
    MIPAutoFixParam request = withPercents({});
    ASSERT_EQ(AutoColorBalancePara(&yuv.bitmap, nullptr, &request, nullptr), kOk);
    ASSERT_EQ(ColorBalanceAdjust(&yuv.bitmap, yuv.bitmap.plane, &request, nullptr), kOk);
    EXPECT_NEAR(yuv.bitmap.plane[1][0], 128, 5);
    EXPECT_NEAR(yuv.bitmap.plane[2][0], 128, 4);
}

TEST(AutoColorBalance, CorrectsByPercent) {
    const FlatPicture picture(kColorBgra32, 2, 1, {200, 60, 70, 80});
    paint(picture.bitmap, {240, 61, 71, 81}, 1, 2);
    const MIPAutoFixParam request = withPercents({0, 0, 10});
    ASSERT_EQ(AutoColorBalanceProcess(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
    const uint8_t expected[] = {219, 60, 70, 80, 255, 61, 71, 81};
    EXPECT_TRUE(std::equal(std::begin(expected), std::end(expected), picture.bitmap.plane[0]));
}

TEST(AutoColorBalance, KeepsPartOfAYellowCast) {
    const std::pair<Percents, Percents> kCases[] = {
        {{0, -6, 20}, {0, -2, 8}}, {{-20, 9, 30}, {-8, 3, 12}}, {{20, 9, 30}, {20, 9, 30}}, {{-5, 9, -1}, {-5, 9, -1}}};
    for (const auto& [measured, damped] : kCases) {
        MIPAutoFixParam request = withPercents(measured);
        effects::dampCast(request);
        EXPECT_EQ(percentsOf(request), damped);
    }
    const FlatPicture yellow(kColorBgr24, 6, 5, {170, 190, 200}), gray(kColorGray8, 6, 5, {170});
    MIPAutoFixParam request = withPercents({});
    ASSERT_EQ(GetAutoColorBalancePara(&yellow.bitmap, nullptr, &request, nullptr), kOk);
    effects::dampCast(request);
    Percents percents = {1, 2, 3};
    EXPECT_EQ(MIP_GetAutoWhiteBalancePara(&gray.bitmap, percents.data()), kOk);
    EXPECT_EQ(percents, (Percents{1, 2, 3}));
    EXPECT_EQ(MIP_GetAutoWhiteBalancePara(&yellow.bitmap, percents.data()), kOk);
    EXPECT_EQ(percents, percentsOf(request));
}

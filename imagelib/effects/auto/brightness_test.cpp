/*
 * Checks how brightness is measured and how it is applied, mostly with small pictures painted in
 * one or two colours. The measuring tests pin the amounts for flat greys, for photos meant to be
 * dark or bright, and for a red cloth. The others pin points on the tone curve and what it makes
 * of packed RGB and YUV pixels. Expected numbers are cut toward zero, not rounded.
 */
#include "imagelib/effects/auto/brightness.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "testing/padded_bitmap.h"

namespace {

MIPAutoFixParam withBrightness(int32_t brightness) {
    MIPAutoFixParam request = {};
    request.brightness = brightness;
    return request;
}

}  // namespace

TEST(AutoBrightness, FollowsTheMean) {
    // A flat picture has no range, so the mean alone decides. 100 gives (2.5 - 2.3) * 100 / 3 =
    // 6.67, cut to 6, and 157 gives -1.67, cut to -1.
    const std::pair<uint8_t, int32_t> kCases[] = {{0, 83},  {100, 6}, {108, 0}, {110, 0},  {111, -1},  {119, -7},
                                                  {120, 0}, {130, 0}, {156, 0}, {157, -1}, {200, -37}, {255, -83}};
    for (const auto& [gray, expected] : kCases) {
        const FlatPicture picture(kColorBgr24, 5, 3, {gray, gray, gray});
        int32_t brightness = 1000;
        EXPECT_EQ(MIP_GetAutoBrightnessPara(&picture.bitmap, &brightness), kOk);
        EXPECT_EQ(brightness, expected) << int{gray};

        const FlatPicture luma(kColorYuvPlanar22, 5, 3, {gray});
        MIPAutoFixParam request = {};
        EXPECT_EQ(AutoBriPara(&luma.bitmap, nullptr, &request, nullptr), kOk);
        EXPECT_EQ(request.brightness, expected) << int{gray};
    }
    const FlatPicture other(kColorRgb24, 5, 3, {1, 1, 1});
    // No measurement gives 1000, so it shows that a refused format writes nothing.
    int32_t brightness = 1000;
    EXPECT_EQ(MIP_GetAutoBrightnessPara(&other.bitmap, &brightness), kUnsupported);
    EXPECT_EQ(brightness, 1000);
}

// Each photo has one grey, and a few pixels of another one.
TEST(AutoBrightness, LeavesWhatIsMeantToBeDarkOrBright) {
    struct Case {
        const char* why;
        uint8_t most, few;
        int32_t expected;
    };
    // One pixel in a hundred has the second grey. The snow has a mean of 232.75 and asks for -64.
    // Stretched from 10 and 235 to the full range it would ask for -81, which covers all of that.
    // The greys of 60 ask for 37, but stretched they would be bright, so nothing is taken off.
    constexpr Case kCases[] = {
        {"a night with its lights", 20, 250, 0},
        {"snow and a dark tree", 235, 10, 0},
        {"greys in too little light", 60, 0, 37},
        {"greys in haze", 190, 255, -29},
    };
    for (const Case& c : kCases)
        for (const uint32_t colorId : {kColorBgr24, kColorYuvPlanar22}) {
            const ExactBitmap picture(colorId, 100, 10);
            paintHalves(picture.bitmap, c.most, c.most);
            if (colorId == kColorBgr24)
                paint(picture.bitmap, {c.few, c.few, c.few}, 0, 1);
            else
                paint(picture.bitmap, {c.few}, 0, 1);
            MIPAutoFixParam request = {};
            request.brightnessFlag = 1;
            if (colorId == kColorBgr24)
                GetAutoBrightnessPara(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr);
            else
                AutoBriPara(&picture.bitmap, nullptr, &request, nullptr);
            EXPECT_EQ(request.brightness, c.expected) << c.why;
        }
}

TEST(AutoBrightness, KnowsBrightColours) {
    // By the usual luma weights even the stronger red is dark, about 74, though its red channel is
    // nearly full. Such a cloth must get next to no brightening.
    const FlatPicture cloth(kColorRgb24, 100, 10, {240, 0, 20});
    paint(cloth.bitmap, {90, 0, 10}, 0, 50);
    MIPAutoFixParam request = {};
    request.brightnessFlag = 1;
    EXPECT_EQ(GetAutoBrightnessPara(&cloth.bitmap, cloth.bitmap.plane[0], &request, nullptr), kOk);
    EXPECT_LE(request.brightness, 3);
}

TEST(AutoBrightness, MeasuresWhenAsked) {
    const FlatPicture black(kColorRgb24, 5, 3, {0, 0, 0});
    MIPAutoFixParam request = withBrightness(12);
    EXPECT_EQ(GetAutoBrightnessPara(&black.bitmap, black.bitmap.plane[0], &request, nullptr), kOk);
    // Black would give 83, so 12 shows that nothing was measured.
    EXPECT_EQ(request.brightness, 12);
    request.brightnessFlag = 1;
    EXPECT_EQ(GetAutoBrightnessPara(&black.bitmap, black.bitmap.plane[0], &request, nullptr), kOk);
    EXPECT_EQ(request.brightness, 83);
}

TEST(AutoBrightness, BendsTheCurve) {
    struct Case {
        int32_t brightness;
        int at1, at64, at128, at200, at255;
    };
    // For 20 the exponent is 1 / 1.2, and 255 * (128 / 255) ^ 0.833 = 143.6 is cut to 143. Black
    // and white stay at both strengths.
    constexpr Case kCases[] = {{20, 2, 80, 143, 208, 255}, {-20, 0, 45, 107, 188, 255}};
    for (const Case& c : kCases) {
        const auto table = effects::gammaTable(c.brightness);
        const int expected[] = {0, c.at1, c.at64, c.at128, c.at200, c.at255};
        const int values[] = {table[0], table[1], table[64], table[128], table[200], table[255]};
        for (int i = 0; i < 6; ++i) EXPECT_EQ(values[i], expected[i]) << c.brightness;
    }
    // Rounding costs white one step at some strengths, on every processor at the same ones.
    int shortened = 0;
    // The table cuts off fractions, so a white that comes out just under 255 ends at 254.
    for (int32_t brightness = -99; brightness <= 100; ++brightness)
        shortened += effects::gammaTable(brightness)[255] == 254;
    EXPECT_EQ(shortened, 22);
    // The limit of -99 applies before the multiplication by 3, which would overflow otherwise.
    EXPECT_EQ(effects::gammaTable(INT32_MIN), effects::gammaTable(-99));
}

TEST(AutoBrightness, CorrectsPackedPixels) {
    MIPAutoFixParam request = withBrightness(20);
    // The fourth byte, 77, has to stay, and one curve goes for the other three. In 565 two bytes
    // of 0xFF are white.
    const FlatPicture color(kColorBgra32, 3, 2, {64, 128, 200, 77}), white(kColorRgb565, 3, 2, {0xFF, 0xFF});
    const FlatPicture expected(kColorBgra32, 3, 2, {80, 143, 208, 77}), sameWhite(kColorRgb565, 3, 2, {0xFF, 0xFF});
    EXPECT_EQ(AutoBrightnessProcess(&color.bitmap, color.bitmap.plane[0], &request, nullptr), kOk);
    EXPECT_EQ(AutoBrightnessProcess(&white.bitmap, white.bitmap.plane[0], &request, nullptr), kOk);
    EXPECT_EQ(color.bytes(), expected.bytes());
    EXPECT_EQ(white.bytes(), sameWhite.bytes());
}

TEST(AutoBrightness, CorrectsYuv) {
    const MIPAutoFixParam request = withBrightness(-20);
    // The outcome goes to planes of its own, so picture still has the values to compare with.
    PaddedBitmap picture(kColorYuvPlanar22, 5, 3), corrected(kColorYuvPlanar22, 5, 3);
    ASSERT_EQ(BrightnessAdjust(&picture.bitmap, corrected.bitmap.plane, &request, nullptr), kOk);
    const int32_t u = picture.bitmap.plane[1][0], v = picture.bitmap.plane[2][0];
    EXPECT_EQ(corrected.bitmap.plane[0][4], effects::gammaTable(-20)[picture.bitmap.plane[0][4]]);
    // Darkening by 20 strengthens colours just as brightening does: 1024 * (1 + 60 / 600) is cut
    // to 1126.
    EXPECT_EQ(corrected.bitmap.plane[1][0], std::clamp((1126 * (u - 127) + 130560) >> 10, 0, 255));
    EXPECT_EQ(corrected.bitmap.plane[2][0], std::clamp((1126 * (v - 127) + 130560) >> 10, 0, 255));
}

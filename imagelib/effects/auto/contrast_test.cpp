#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

TEST(AutoContrast, FindsLevels) {
    struct Case {
        const char* why;
        uint8_t left, right;
        int32_t brightness, white, black;
    };
    constexpr Case kCases[] = {
        {"flat", 100, 100, 0, 255, 0},
        {"held to the limits of its brightness", 60, 140, 0, 160, 40},
        {"nearer together when it is to be brightened", 60, 140, 50, 155, 54},
        {"darkening changes nothing", 60, 140, -50, 160, 40},
        {"bright photos", 160, 220, 0, 219, 60},
        {"brighter ones keep more of their shadows", 161, 221, 0, 230, 120},
        {"contrast enough", 20, 221, 0, 255, 0},
    };
    for (const Case& c : kCases)
        for (const uint32_t colorId : {kColorBgr24, kColorYuvPlanar22}) {
            const ExactBitmap picture(colorId, 40, 40);
            paintHalves(picture.bitmap, c.left, c.right);
            MIPAutoFixParam request = {};
            if (colorId == kColorBgr24)
                GetAutoContrastPara(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr, c.brightness);
            else
                AutoContrastPara(&picture.bitmap, nullptr, &request, nullptr, c.brightness);
            EXPECT_EQ(request.whiteLevel, c.white) << c.why;
            EXPECT_EQ(request.blackLevel, c.black) << c.why;
        }
}

TEST(AutoContrast, Stretches) {
    MIPAutoFixParam request = {};
    request.whiteLevel = 230;
    request.blackLevel = 20;
    const FlatPicture packed(kColorBgr24, 2, 1, {20, 125, 230});
    paint(packed.bitmap, {235, 0, 255}, 1, 2);
    EXPECT_EQ(AutoContrastProcess(&packed.bitmap, packed.bitmap.plane[0], &request, nullptr), kOk);
    const uint8_t expected[] = {0, 127, 254, 255, 0, 255};
    EXPECT_TRUE(std::equal(std::begin(expected), std::end(expected), packed.bitmap.plane[0]));

    const FlatPicture yuv(kColorYuvPlanar22, 1, 1, {100});
    yuv.bitmap.plane[1][0] = 200;
    yuv.bitmap.plane[2][0] = 127;
    EXPECT_EQ(ContrastAdjust(&yuv.bitmap, yuv.bitmap.plane, &request, nullptr), kOk);
    EXPECT_EQ(yuv.bitmap.plane[0][0], 123);
    EXPECT_EQ(yuv.bitmap.plane[1][0], 216);
    EXPECT_EQ(yuv.bitmap.plane[2][0], 127);
}

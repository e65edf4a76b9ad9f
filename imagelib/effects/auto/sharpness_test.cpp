/*
 * Checks the amount of sharpening asked for pictures with vertical stripes one pixel wide, as
 * packed BGR through one entry and as NV21 luma through the other. Both have to give the same
 * number.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

// Fine stripes differ from their surroundings by two thirds of their height.
TEST(AutoSharpness, AsksForMoreWhereDetailIsWeak) {
    struct Case {
        const char* why;
        int32_t width, height;
        uint8_t stripe;
        int32_t expected;
    };
    // Stripes of 9 measure 6 * 63 / 64 = 5.9, just past the point where the amount reaches 0.
    // Stripes of 90 measure about 59, far above the limit of 16.
    constexpr Case kCases[] = {
        {"weak detail", 128, 64, 3, 18}, {"strong detail", 128, 64, 9, 0}, {"flat", 128, 64, 0, 0},
        {"too narrow", 63, 1000, 3, 0},  {"too low", 1000, 63, 3, 0},      {"one block", 64, 64, 3, 18},
        {"too rough", 128, 64, 90, 0},
    };
    for (const Case& c : kCases)
        for (const uint32_t colorId : {kColorBgr24, kColorNv21}) {
            const ExactBitmap picture(colorId, c.width, c.height);
            const uint8_t stripe = c.stripe;
            for (int32_t x = 1; x < c.width; x += 2)
                if (colorId == kColorBgr24)
                    paint(picture.bitmap, {stripe, stripe, stripe}, x, x + 1);
                else
                    paint(picture.bitmap, {stripe}, x, x + 1);
            MIPAutoFixParam request = {};
            // Differs from the expected values, so a 0 has to come from the measurement.
            request.sharpness = 77;
            if (colorId == kColorBgr24)
                EXPECT_EQ(GetAutoSharpPara(&picture.bitmap, picture.bitmap.plane[0], &request, nullptr), kOk);
            else
                EXPECT_EQ(AutoSharpPara(&picture.bitmap, nullptr, &request, nullptr), kOk);
            EXPECT_EQ(request.sharpness, c.expected) << c.why;
        }
}

/*
 * Runs the auto levels and the shadow measurement on small painted pictures and compares the
 * numbers they report and the bytes they leave. The levels tests pass the bitmap's own plane, so
 * the picture is corrected in place and is read again after the call. Gains and offsets are in
 * 1024ths. The shadow test looks at the result alone.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"

TEST(AutoLevels, StretchesEachChannel) {
    // Each red value fills one of 256 columns, 0.39 percent of the pixels. Two columns are needed
    // to pass the 0.6 percent left out at an end, so red runs from 2 to 253.
    const ExactBitmap picture(kColorRgb24, 256, 10);
    for (int32_t x = 0; x < 256; ++x)
        paint(picture.bitmap, {static_cast<uint8_t>(x), 99, static_cast<uint8_t>(x % 2 ? 100 : 102)}, x, x + 1);
    MIPAutoFixResult result = {};
    ASSERT_EQ(GetAutolevelPara(&picture.bitmap, picture.bitmap.plane[0], nullptr, &result, nullptr), kOk);
    EXPECT_EQ(result.redGain, 1040);
    EXPECT_EQ(result.redOffset, -2080);
    // One value alone has levels that cross, and two near each other levels that meet.
    EXPECT_EQ(result.greenGain, 1024);
    EXPECT_EQ(result.greenOffset, 0);
    EXPECT_EQ(result.blueGain, 1024);
    EXPECT_EQ(result.blueOffset, 0);
    // Red 253 becomes (253 * 1040 - 2080) / 1024 = 254.9, cut to 254. Green and blue come out as
    // painted.
    const std::pair<int, std::array<int, 3>> kPixels[] = {
        {2, {0, 99, 102}}, {253, {254, 99, 100}}, {255, {255, 99, 100}}};
    for (const auto& [x, pixel] : kPixels)
        for (int c = 0; c < 3; ++c) EXPECT_EQ(picture.bitmap.plane[0][3 * x + c], pixel[c]) << x;
}

// The words on a card must not turn its colour black, and the stars not that of the night.
TEST(AutoLevels, KeepTheColourBehindAllElse) {
    // White covers 5 percent, far more than the 0.6 percent the levels leave out, so leaving out
    // the ends can't protect the card. It stays because levels that remain zero are no range and
    // give a gain of 1.
    const std::initializer_list<uint8_t> kColors[] = {{235, 120, 30}, {14, 16, 40}};
    for (const auto& color : kColors) {
        const FlatPicture card(kColorRgb24, 100, 10, color);
        paint(card.bitmap, {255, 255, 255}, 0, 5);
        const std::string before = card.bytes();
        MIPAutoFixResult result = {};
        ASSERT_EQ(GetAutolevelPara(&card.bitmap, card.bitmap.plane[0], nullptr, &result, nullptr), kOk);
        EXPECT_EQ(card.bytes(), before);
    }
}

// Of the two, only the light is to be corrected. Both photos run from a dark colour to a bright one.
TEST(AutoLevels, TellTheColourOfLightFromThatOfThings) {
    using Color = std::array<int, 3>;
    struct Case {
        const char* why;
        Color dark, bright, expected;  // what becomes of the bright one
    };
    constexpr Case kCases[] = {
        {"greys under a lamp", {20, 16, 13}, {250, 210, 170}, {255, 255, 255}},
        {"greys in haze", {120, 120, 120}, {220, 220, 220}, {255, 255, 255}},
        {"a meadow", {30, 60, 10}, {130, 220, 60}, {146, 255, 61}},
        {"a blue sky", {40, 90, 150}, {130, 180, 240}, {115, 179, 255}},
    };
    // Column 200 holds exactly the bright colour, and its bytes start at 600. The sky's channels
    // lie 50 and 60 apart before and 64 and 76 after, so they share one gain, while the lamp's
    // channels each reach 255 by their own.
    for (const Case& c : kCases) {
        const ExactBitmap photo(kColorRgb24, 201, 64);
        for (int x = 0; x <= 200; ++x) {
            const auto at = [&](int k) {
                return static_cast<uint8_t>(c.dark[k] + (c.bright[k] - c.dark[k]) * x / 200);
            };
            paint(photo.bitmap, {at(0), at(1), at(2)}, x, x + 1);
        }
        MIPAutoFixResult result = {};
        ASSERT_EQ(GetAutolevelPara(&photo.bitmap, photo.bitmap.plane[0], nullptr, &result, nullptr), kOk);
        for (int k = 0; k < 3; ++k) EXPECT_NEAR(photo.bitmap.plane[0][600 + k], c.expected[k], 3) << c.why << ' ' << k;
    }
}

TEST(AutoLevels, FindsShadowsAndHighlights) {
    struct Case {
        const char* why;
        uint8_t left, right;
        int32_t shadows, highlights, shadowLevel, highlightLevel;
    };
    constexpr Case kCases[] = {
        {"all black", 0, 0, 30, 0, 256, 0},
        {"all white", 255, 255, 0, 30, 0, -1},
        // A mean of 130 makes 49 of 100 pixels dark, and 50 bright.
        {"half and half", 60, 200, 1, 1, 61, 59},
        {"nothing asked", 60, 200, 0, 0, 0, 0},
    };
    // With 50 pixels at 60, 49 are passed in bin 60, after 61 bins. From the top, the 50 at 200
    // don't pass 50, so the count goes on to bin 60: 196 bins, and 255 - 196 = 59.
    for (const Case& c : kCases) {
        const ExactBitmap picture(kColorBgr24, 10, 10);
        paintHalves(picture.bitmap, c.left, c.right);
        MIPAutoFixParam request = {};
        request.shadows = c.shadows;
        request.highlights = c.highlights;
        MIPAutoFixResult result = {};
        ASSERT_EQ(GetShadowHighlightPara(&picture.bitmap, picture.bitmap.plane[0], &request, &result), kOk);
        EXPECT_EQ(result.shadowLevel, c.shadowLevel) << c.why;
        EXPECT_EQ(result.highlightLevel, c.highlightLevel) << c.why;
        EXPECT_EQ(result.shadows, c.shadows);
        EXPECT_EQ(result.highlights, c.highlights);
        // The points wrap within a byte: 256 reads as 0, and -1 as 255. The highlight level above
        // doesn't wrap and can be -1.
        EXPECT_EQ(result.blackPoint, (c.left + 1) & 255) << c.why;
        EXPECT_EQ(result.whitePoint, c.right == 0 ? 255 : c.right - 1) << c.why;
    }
}

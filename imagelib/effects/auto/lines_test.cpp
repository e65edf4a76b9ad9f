/*
 * Calls the line routines on lines a few pixels long and the picture functions on small painted
 * bitmaps. The helper run gives a routine a source and a target block of exactly the line's size
 * and returns the target's bytes; measuring routines report through the pointers passed along
 * instead. Expected values are worked out by hand from the formulas, with cuts to whole numbers
 * and limits at 0 and 255.
 */
#include "imagelib/effects/auto/lines.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "imagelib/effects/pixel_drivers.h"

using namespace effects;

namespace {

using Bytes = std::vector<uint8_t>;

// Calls a line routine with an exact line and its arguments.
template <class Routine, class... Arguments>
Bytes run(const Routine& routine, uint32_t colorId, const Bytes& pixels, Arguments... arguments) {
    GuardedBlock source(pixels.size()), target(pixels.size());
    std::copy(pixels.begin(), pixels.end(), source.data());
    const uint8_t* const from = source.data();
    uint8_t* const to = target.data();
    // The width follows from the bytes, with three a pixel or two, told apart by the top byte of
    // the colour id.
    const MIPLine line = {colorId, static_cast<int32_t>(pixels.size() / (colorId >> 24 == 0x16 ? 3 : 2))};
    // The 77 goes in as the word that no routine reads.
    EXPECT_EQ(routine(&from, &line, &to, 77u, arguments...), kOk);
    return {to, to + pixels.size()};
}

}  // namespace

TEST(CorrectionLines, Measure) {
    // The same bins serve several calls, which shows that counts are added and not set.
    std::vector<uint32_t> a(256), b(256), c(256);
    run(MIPGetHistory, kColorBgr24, {0, 0, 255, 0, 255, 0}, a.data());
    run(MIPGetHistory, kColorRgb24, {0, 0, 255}, a.data());
    run(MIPGetHistory, kColorRgb565, {0x1F, 0xF8}, a.data());
    run(MIPGetHistory, kColorBgrx32, {1, 2, 3, 4}, a.data());
    // Red, green, blue, and the widened violet of the 5-6-5 pixel.
    for (const int luma : {76, 149, 29, 102}) EXPECT_EQ(std::exchange(a[static_cast<size_t>(luma)], 0), 1u) << luma;
    // The loop has emptied each bin it checked, so a count in any other place shows up here. The
    // 32-bit line must have added nothing.
    EXPECT_EQ(a, std::vector<uint32_t>(256));

    run(MIPAutoLevelParam, kColorBgr24, {1, 2, 3, 1, 5, 6}, a.data(), b.data(), c.data());
    EXPECT_EQ(a[3] + a[6] + b[2] + b[5], 4u);
    EXPECT_EQ(c[1], 2u);
    std::vector<uint32_t> all(256);
    run(MIPAutoContrastParam, kColorBgr24, {1, 1, 3, 1, 3, 9}, all.data());
    EXPECT_EQ(all[1], 3u);
    EXPECT_EQ(all[3], 2u);

    // A warm grey, a cool one, a dark one, and a colour that is no grey.
    int32_t cr = 5, cb = 0, count = 0;
    // Pixels are blue, green, red. The third has a luma of 100, and the fourth a cb of -125, so
    // two are counted. The sum of cr starts at 5 to show that it is added to.
    run(MIPColorTemperature, kColorBgr24, {170, 180, 200, 220, 200, 190, 100, 100, 100, 0, 250, 250}, &cr, &cb, &count);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(cr, 5 + 10 - 6);  // 0.5 * 200 - 0.4187 * 180 - 0.0813 * 170, and 0.5 * 190 - 0.4187 * 200 - 0.0813 * 220
    EXPECT_EQ(cb, -8 + 11);
}

TEST(CorrectionLines, Map) {
    // The scale and offset for byte 2 come first: 30 + 5.5 is cut to 35, 20 * 2 - 50 is raised to
    // 0, and 100 - 10 is 90. In the second pixel, 350 is lowered to 255.
    EXPECT_EQ(run(MIPAutoLevel, kColorBgr24, {10, 20, 30, 200, 200, 200}, 1.0, 5.5, 2.0, -50.0, -1.0, 100.0),
              (Bytes{90, 0, 35, 0, 255, 205}));
    const Table negative = tableOf([](int32_t i) { return 255 - i; });
    EXPECT_EQ(run(s_LinearBri1, kColorBgr24, {0, 100, 255}, negative.data()), (Bytes{255, 155, 0}));
    // Red 31 of 31, green 1 of 63, blue 0: 255 - 248, 255 - 4 and 255 become 0, 62 and 31.
    EXPECT_EQ(run(s_LinearBri1, kColorRgb565, {0x20, 0xF8}, negative.data()), (Bytes{0xDF, 0x07}));
}

TEST(CorrectionLines, BrightenEdges) {
    const auto sharpened = [](uint8_t left, uint8_t right, double amount) {
        const Bytes row = {left, left, left, left, left, left, right, right, right, right, right, right};
        // Three equal rows leave no gradient down, so the step across counts alone.
        const uint8_t* const rows[] = {row.data(), row.data(), row.data()};
        return run(MIPSharpenProcess, kColorBgr24, row, 160, rows, amount);
    };
    // The gradient of a step is four times as high.
    EXPECT_EQ(sharpened(100, 140, 5), (Bytes{100, 100, 100, 100, 100, 100, 140, 140, 140, 140, 140, 140}));
    // A step of 41 gives about 164, just above 160, and 164 * 5 / 255 adds 3. The outer pixels are
    // copied.
    EXPECT_EQ(sharpened(100, 141, 5), (Bytes{100, 100, 100, 103, 103, 103, 144, 144, 144, 141, 141, 141}));
    // The gradient is limited to 255, which adds 5, and 254 + 5 stops at 255.
    EXPECT_EQ(sharpened(0, 254, 5), (Bytes{0, 0, 0, 5, 5, 5, 255, 255, 255, 254, 254, 254}));
}

TEST(CorrectionLines, RefuseNulls) {
    const uint8_t pixel[3] = {};
    const uint8_t *const from = pixel, *const none = nullptr;
    const MIPLine line = {kColorBgr24, 1};
    // The bins can stay unset, as each call must refuse before it counts.
    uint32_t bins[256];
    EXPECT_EQ(MIPGetHistory(nullptr, &line, nullptr, 0, bins), kBadArgument);
    EXPECT_EQ(MIPGetHistory(&none, &line, nullptr, 0, bins), kBadArgument);
    EXPECT_EQ(MIPAutoLevelParam(&from, &line, nullptr, 0, bins, bins, nullptr), kBadArgument);
    EXPECT_EQ(MIPAutoLevel(&from, &line, nullptr, 0, 1, 0, 1, 0, 1, 0), kBadArgument);
}

TEST(CorrectionLines, MeasureBrightness) {
    struct Case {
        const char* why;
        uint32_t colorId;
        uint8_t left, right;
        Result result;
        int32_t brightness, contrast;
    };
    constexpr Case kCases[] = {
        {"black", kColorBgr24, 0, 0, kOk, 0, 0},
        {"white", kColorRgb24, 255, 255, kOk, 100, 0},
        {"half and half", kColorBgr24, 0, 200, kOk, 39, 78},
        {"other colour ids", kColorRgb565, 0, 0, kUnsupported, 4, 50},
    };
    for (const Case& c : kCases) {
        const ExactBitmap picture(c.colorId, 6, 5);
        // The unsupported picture isn't painted, for its answer doesn't depend on its pixels.
        if (c.result == kOk) paint(picture.bitmap, {c.left, c.left, c.left}, 0, 3);
        if (c.result == kOk) paint(picture.bitmap, {c.right, c.right, c.right}, 3, 6);
        int32_t brightness = -1, contrast = -1;
        // Half 0 and half 200 has a mean and a deviation of 100, thus 39 and 78.
        EXPECT_EQ(MdBitmapBrightnessAnalysis(&picture.bitmap, &brightness, &contrast), c.result) << c.why;
        EXPECT_EQ(brightness, c.brightness) << c.why;
        EXPECT_EQ(contrast, c.contrast) << c.why;
    }
    const MBITMAP empty = {kColorBgr24, 0, 4, {}, {}};
    int32_t number = 0;
    EXPECT_EQ(MdBitmapBrightnessAnalysis(&empty, &number, &number), kBadArgument);
}

TEST(CorrectionLines, StretchContrast) {
    // 2,000 pixels: one is black, the others are 50, 100 and 200.
    const ExactBitmap picture(kColorBgr24, 50, 40), result(kColorBgr24, 50, 40);
    paint(picture.bitmap, {50, 50, 50}, 0, 25);
    paint(picture.bitmap, {100, 100, 100}, 25, 40);
    paint(picture.bitmap, {200, 200, 200}, 40, 50);
    // One black pixel is 0.05 percent, less than the 0.1 left out at the dark end, so low is found
    // past 50.
    std::fill_n(picture.bitmap.plane[0], 3, uint8_t{0});
    const auto valuesAt = [&](std::initializer_list<int> columns) {
        std::vector<int> values;
        // Reads the second row, away from the black pixel in the first.
        for (const int x : columns) values.push_back(result.bitmap.plane[0][result.bitmap.pitch[0] + 3 * x]);
        return values;
    };
    // From 51 to 199: a bin nearer the middle than the last ones that count.
    autoContrast(picture.bitmap, result.bitmap, 0);
    // 100 becomes (100 - 51) * 255 / 148 = 84.4.
    EXPECT_EQ(valuesAt({0, 30, 45}), (std::vector<int>{0, 84, 255}));
    // A fifth of the pixels is 200.
    autoContrast(picture.bitmap, result.bitmap, 20);
    // Exactly 20 percent is not more than 20, so the count goes on to 100 and high is 99. Then 100
    // lies above the range.
    EXPECT_EQ(valuesAt({0, 30, 45}), (std::vector<int>{0, 255, 255}));
    const FlatPicture flat(kColorBgr24, 50, 40, {90, 90, 90});
    autoContrast(flat.bitmap, result.bitmap, 10);
    EXPECT_EQ(result.bytes(), flat.bytes());
}

// 5 percent of light are enough.
TEST(CorrectionLines, BrightenDarkPictures) {
    for (const int32_t bright : {4, 5}) {
        const FlatPicture picture(kColorBgr24, 100, 3, {60, 60, 60}), result(kColorBgr24, 100, 3, {});
        // 128 is the lowest value that counts as light, and each column is 1 percent of the
        // picture.
        paint(picture.bitmap, {128, 128, 128}, 0, bright);
        // Byte 299 belongs to the last pixel of the first row, a 60: 10 + 60 * 1.3136 = 88.8, cut
        // to 88.
        DarkImage_AutoFix(picture.bitmap, result.bitmap);
        if (bright == 5)
            EXPECT_EQ(result.bytes(), picture.bytes());
        else  // The mean is 62.72, so the gain is 1.3136.
            EXPECT_EQ(result.bitmap.plane[0][299], 88);
    }
}

/*
 * Checks the automatic fix through the engine, from a filled record to the bytes of the result.
 * Small flat pictures pin the figures of single corrections for packed pixels, and a few set
 * samples do so for 4:2:0. Sharpening is compared with a plain 3 by 3 filter that the test runs
 * over the corrected picture. The last test calls the engine for a part of a photo and compares it
 * with the same rows of the whole.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/colour_balance.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "imagelib/effects/test_runs.h"

using namespace effects;

namespace {

template <class Set>
SampleRecord fixBy(const Set& set) {
    // All zero corrects nothing, so a case sets just the fields that it is about.
    MIPAutoFixResult record = {};
    set(record);
    return sample(kEffectAutoFix, record);
}

// A flat picture of one colour, in both orders.
Pixel fixed(const SampleRecord& record, const Pixel& rgb) {
    Pixel results[2];
    // redAt is the byte that holds red. For blue first, at(2) is written to byte 0 and at(0) to
    // byte 2, and the result is read back the same way, so both orders have to give the same
    // colour.
    for (const int redAt : {0, 2}) {
        const PaddedBitmap picture(redAt ? kColorBgr24 : kColorRgb24, 5, 4);
        const auto at = [&](int k) { return static_cast<uint8_t>(rgb.c[k]); };
        paint(picture.bitmap, {at(redAt), at(1), at(2 - redAt)}, 0, 5);
        const PaddedBitmap result = changedBy(record, picture);
        const uint8_t* const pixel = planesAt(result, 3, 2).plane[0];
        results[redAt / 2] = {{pixel[redAt], pixel[1], pixel[2 - redAt]}};
    }
    for (int k = 0; k < 3; ++k) EXPECT_EQ(results[0].c[k], results[1].c[k]);
    return results[0];
}

}  // namespace

TEST(AutoFix, CorrectsColours) {
    using Record = MIPAutoFixResult;
    // Where channels don't affect each other, one pixel tries three inputs of a table. The
    // highlights cases use greys, as their offset goes by luma. There, 170 lies 30 from the pivot
    // and gets 5 * 30 * e^-0.9, or 61, which makes 231. 100 lies 50 below the limit, where the 56
    // of the limit has faded to 34, which makes 134.
    const struct {
        const char* why;
        SampleRecord record;
        Pixel from, to;
    } cases[] = {
        {"nothing", fixBy([](Record&) {}), {{200, 100, 50}}, {{200, 100, 50}}},
        {"more blue", fixBy([](Record& r) { r.blue = 50; }), {{200, 100, 50}}, {{200, 100, 75}}},
        {"no saturation", fixBy([](Record& r) { r.saturation = -100; }), {{200, 100, 50}}, {{125, 125, 125}}},
        {"brighter", fixBy([](Record& r) { r.brightness = 50; }), {{100, 100, 100}}, {{136, 136, 136}}},
        {"contrast",
         fixBy([](Record& r) { r.whiteLevel = 200, r.blackLevel = 100; }),
         {{150, 90, 210}},
         {{127, 0, 255}}},
        {"levels",
         fixBy([](Record& r) {
             // Gains and offsets have 10 bits of fraction. Red becomes 2 * 60 - 20 = 100, and
             // green has a gain of 1. Blue has a gain of 0, so its offset alone counts: 7168 /
             // 1024 = 7.
             r.levelsFlag = 1;
             r.redGain = 2048, r.redOffset = -20480;
             r.greenGain = 1024;
             r.blueOffset = 7168;
         }),
         {{60, 60, 60}},
         {{100, 60, 7}}},
        {"shadows up to their limit and behind it",
         fixBy([](Record& r) { r.shadows = 100, r.shadowLevel = 50; }),
         {{0, 33, 100}},
         {{0, 94, 133}}},
        {"a shadow limit before its pivot",
         fixBy([](Record& r) { r.shadows = 100, r.shadowLevel = -1, r.blackPoint = 9; }),
         {{5, 33, 100}},
         {{5, 33, 100}}},
        {"the pivot of the lights takes its neighbour's offset",
         fixBy([](Record& r) { r.highlights = 100, r.whitePoint = 200, r.highlightLevel = 150; }),
         {{200, 200, 200}},
         {{205, 205, 205}}},
        {"lights above their limit",
         fixBy([](Record& r) { r.highlights = 100, r.whitePoint = 200, r.highlightLevel = 150; }),
         {{170, 170, 170}},
         {{231, 231, 231}}},
        {"lights below their limit",
         fixBy([](Record& r) { r.highlights = 100, r.whitePoint = 200, r.highlightLevel = 150; }),
         {{100, 100, 100}},
         {{134, 134, 134}}},
    };
    for (const auto& [why, record, from, to] : cases) {
        const Pixel result = fixed(record, from);
        for (int k = 0; k < 3; ++k) EXPECT_EQ(result.c[k], to.c[k]) << why << ", channel " << k;
    }
}

TEST(AutoFix, CorrectsYuv) {
    PaddedBitmap picture(kColorYuvPlanar22, 6, 6);
    for (int p = 0; p < 3; ++p) picture.bitmap.plane[p][0] = std::array<uint8_t, 3>{100, 147, 107}[p];
    const PaddedBitmap result = changedBy(fixBy([](MIPAutoFixResult& r) { r.brightness = 50; }), picture);
    // Brightness moves chroma away from 128 as it lifts luma: 147 lies 19 above and ends 24 above,
    // 107 lies 21 below and ends 26 below.
    EXPECT_EQ(result.bitmap.plane[0][0], 136);
    EXPECT_EQ(result.bitmap.plane[1][0], 152);
    EXPECT_EQ(result.bitmap.plane[2][0], 102);
    // Chroma goes by the first pixel of its cell. Figures of a second model.
    constexpr uint8_t kLumas[] = {100, 180, 30, 220}, kExpected[] = {98, 177, 29, 217};
    for (int p = 0; p < 3; ++p) picture.fill(p, 10);
    // The four pixels of one cell, row by row: they differ in luma and share the chroma set below.
    // Chroma therefore has to follow the 100 of the first.
    for (int i = 0; i < 4; ++i) *planesAt(picture, 2 + i % 2, 2 + i / 2).plane[0] = kLumas[i];
    *planesAt(picture, 2, 2).plane[1] = 147;
    *planesAt(picture, 2, 2).plane[2] = 107;
    const PaddedBitmap colored =
        changedBy(fixBy([](MIPAutoFixResult& r) { r.blue = 20, r.red = -10, r.saturation = 30; }), picture);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(*planesAt(colored, 2 + i % 2, 2 + i / 2).plane[0], kExpected[i]) << i;
    EXPECT_EQ(*planesAt(colored, 2, 2).plane[1], 170);
    EXPECT_EQ(*planesAt(colored, 2, 2).plane[2], 94);
    // The weights of luma add up to just below 1.
    const Pixel same = YuvGains(1, 1, 1)({{255, 200, 60}});
    EXPECT_EQ(same.c[0], 254);
    EXPECT_EQ(same.c[1], 200);
    EXPECT_EQ(same.c[2], 60);
}

// Sharpening goes over the corrected photo as a whole, however the engine cuts it.
TEST(AutoFix, SharpensWithoutSeams) {
    constexpr int32_t kWidth = 300, kHeight = 150, kPercent = 60, kFactor = 4 * 65536;
    for (const uint32_t color : {kColorRgb24, kColorBgra32, kColorRgb565, kColorYuvPlanar22, kColorNv21}) {
        PaddedBitmap source(color, kWidth, kHeight);
        // The same fix without sharpness is what the filter below starts from, so errors of the
        // colours don't count here.
        const PaddedBitmap corrected = changedBy(sample(kEffectAutoFix, sampleFix(0)), source);
        const PaddedBitmap sharp = changedBy(sample(kEffectAutoFix, sampleFix(kPercent)), source);
        // For 4:2:0 luma alone is compared, as chroma isn't sharpened.
        const int channels = source.layout.planes == 1 ? 3 : 1;
        // Samples of a pixel in the order of their bits.
        const auto read = [&](const PaddedBitmap& picture, int32_t x, int32_t y) {
            const uint8_t* const at = planesAt(picture, x, y).plane[0];
            if (color != kColorRgb565) return Pixel{{at[0], channels > 1 ? at[1] : 0, channels > 1 ? at[2] : 0}};
            // Five, six and five bits, moved to the top of a byte with zeros below them.
            const int32_t word = at[0] | at[1] << 8;
            return Pixel{{word >> 8 & 0xF8, word >> 3 & 0xFC, word << 3 & 0xF8}};
        };
        int wrong = 0;
        for (int32_t y = 0; y < kHeight; ++y)
            for (int32_t x = 0; x < kWidth; ++x)
                for (int k = 0; k < channels; ++k) {
                    // Sums the pixel and its eight neighbours. Past an edge of the photo, the
                    // nearest pixel counts again.
                    int32_t sum = 0;
                    for (int32_t i = -1; i <= 1; ++i)
                        for (int32_t j = -1; j <= 1; ++j)
                            sum += read(corrected, std::clamp(x + j, 0, kWidth - 1), std::clamp(y + i, 0, kHeight - 1))
                                       .c[k];
                    // 3640 / 32768 is a little less than 1 / 9. With the factor of 4, a value of
                    // 110 over a mean of 100 becomes 100 + 4 * 10 = 140.
                    const int32_t mean = (sum * 3640) >> 15, value = read(corrected, x, y).c[k];
                    int32_t expected = std::clamp(mean + ((kFactor * (value - mean) + 32768) >> 16), 0, 255);
                    // The expected value loses the bits that a 16-bit pixel has no room for.
                    if (color == kColorRgb565) expected &= k == 1 ? 0xFC : 0xF8;
                    // Counted rather than expected one by one, so that a failure gives one message
                    // and not thousands.
                    wrong += read(sharp, x, y).c[k] != expected;
                }
        EXPECT_EQ(wrong, 0) << std::hex << color;
    }
}

// A band that begins or ends within the photo repeats its own rows, and shares the chroma of an odd row.
TEST(AutoFix, GoesByTheRowsOfTheCall) {
    const PaddedBitmap source(kColorYuvPlanar22, 40, 60),
        whole = changedBy(sample(kEffectAutoFix, sampleFix(0)), source);
    const PaddedBitmap result(kColorYuvPlanar22, 40, 60, 7);
    MIPAutoFixResult record = sampleFix(0);
    // Makes the engine hold back 16 rows at either end instead of 1.
    record.holdsBackMore = 1;
    MIPHandle handle = nullptr;
    ASSERT_EQ(create(sample(kEffectAutoFix, record), kColorYuvPlanar22, {40, 60}, &handle), kOk);
    // The call gives rows 1 to 49. Without 16 at either end, rows 17 to 33 are left, which is why
    // the target starts at row 17 and the rectangle comes back as 17 to 34.
    __tag_rect rect = {0, 1, 40, 50};
    const MIPPlanes to = planesAt(result, 0, 17), from = planesAt(source, 0, 1);
    ASSERT_EQ(MIPProcess(handle, &to, &from, &rect), kOk);
    MIPDestroy(handle);
    EXPECT_EQ(rect, (__tag_rect{0, 17, 40, 34}));
    for (int p = 0; p < 3; ++p)
        for (int32_t y = p ? 8 : 17; y < (p ? 17 : 34); ++y)
            EXPECT_EQ(std::memcmp(result.bitmap.plane[p] + y * result.bitmap.pitch[p],
                                  whole.bitmap.plane[p] + y * whole.bitmap.pitch[p], p ? 20 : 40),
                      0)
                << p << ' ' << y;
}

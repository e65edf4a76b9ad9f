/*
 * Flat pictures with known pixel values go through the counting functions, and hand-filled bins go
 * through the formula, so that each half is tested without the other. Expected numbers are exact,
 * including what rounding does to them. Bins and records start with known contents, which shows
 * both what a call writes and what it leaves alone.
 */
#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/lines.h"
#include "imagelib/effects/auto/test_flat_picture.h"

namespace {

// What a histogram block holds, but for the zeros: part × 1000 + bin.
using Counts = std::map<int, uint32_t>;
// Bin 384 is value 128 of part 1 and gets the key 1128. Zeros are left out, so comparing two maps
// also proves that no other bin was touched.
Counts countsOf(const std::vector<uint32_t>& bins) {
    Counts counts;
    for (int i = 0; i < static_cast<int>(bins.size()); ++i)
        if (bins[i]) counts[i / 256 * 1000 + i % 256] = bins[i];
    return counts;
}

// The pointers lead into the vectors of the same object. A copy would still point to the bins of
// the original, so a set is used where it was made.
struct HistogramSet {
    std::vector<uint32_t> bins[4];
    uint32_t* all[4];
    HistogramSet() {
        for (int i = 0; i < 4; ++i) {
            bins[i].resize(256);
            all[i] = bins[i].data();
        }
    }
};

}  // namespace

TEST(AutoHistograms, CountsForEffects) {
    struct Case {
        const char* why;
        uint32_t colorId;
        std::initializer_list<uint8_t> pixel;
        uint32_t effect;
        Result result;
        Counts expected;
    };
    // Each picture has three pixels, so a bin gets 3 for each time that a pixel is counted. White
    // gets 6 in the exposure parts because its stored value and its light are both 255. The 565
    // pixel is 0xF81F: red and blue are 31, moved up by three bits to 248, where widening would
    // give 255.
    const Case kCases[] = {
        {"a part for each channel",
         kColorBgr24,
         {50, 100, 200},
         kEffectStretchChannels,
         kOk,
         {{200, 3}, {1100, 3}, {2050, 3}}},
        {"red comes first in memory",
         kColorRgba32,
         {200, 100, 50, 9},
         kEffectStretchChannels,
         kOk,
         {{200, 3}, {1100, 3}, {2050, 3}}},
        {"fields are moved up, not widened",
         kColorRgb565,
         {0x1F, 0xF8},
         kEffectStretchChannels,
         kOk,
         {{248, 3}, {1000, 3}, {2248, 3}}},
        {"alpha comes first",
         kColorArgb32,
         {9, 200, 100, 50},
         kEffectStretchChannels,
         kOk,
         {{200, 3}, {1100, 3}, {2050, 3}}},
        {"all channels in one part", kColorBgr24, {50, 100, 200}, kEffectStretch, kOk, {{200, 3}, {100, 3}, {50, 3}}},
        {"grey", kColorGray8, {7}, kEffectStretch, kOk, {{7, 3}, {1128, 3}, {2128, 3}}},
        {"white, stored and as light",
         kColorBgr24,
         {255, 255, 255},
         kEffectAutoExposure,
         kOk,
         {{255, 6}, {1255, 6}, {2255, 6}, {3255, 3}}},
        {"a middle grey is a fifth of the light",
         kColorBgr24,
         {128, 128, 128},
         kEffectAutoExposure,
         kOk,
         {{55, 3}, {128, 3}, {1055, 3}, {1128, 3}, {2055, 3}, {2128, 3}, {3055, 3}}},
        {"grey has no exposure", kColorGray8, {7}, kEffectAutoExposure, kUnsupported, {}},
        {"a depth without a layout", kColorGray4, {7}, kEffectStretchChannels, kUnsupported, {}},
        {"an effect without a histogram", kColorBgr24, {1, 2, 3}, kEffectAutoColor, kBadArgument, {}},
    };
    for (const Case& c : kCases) {
        const FlatPicture picture(c.colorId, 3, 1,
                                  c.colorId == kColorGray4 ? std::initializer_list<uint8_t>{} : c.pixel);
        // New bins for each case, since the function adds to what is there.
        std::vector<uint32_t> bins(1024);
        EXPECT_EQ(MIP_GetHistogram(&picture.bitmap, c.effect, bins.data()), c.result) << c.why;
        EXPECT_EQ(countsOf(bins), c.expected) << c.why;
    }
}

TEST(AutoHistograms, GivesPercentages) {
    const FlatPicture colored(kColorBgr24, 100, 100, {50, 100, 200});
    HistogramSet set;
    ASSERT_EQ(MIP_GetCommonHistogram(&colored.bitmap, kHistogramRgb | kHistogramGray, set.all), kOk);
    // Of 10,000 pixels all fall into one bin: 10,000 × 655 = 6,550,000, a little under 100 ×
    // 65,536 because the factor is rounded down. Luma is 0.299 × 200 + 0.587 × 100 + 0.114 × 50 =
    // 124.2, so bin 124.
    const std::pair<int, int> kFilled[] = {{0, 200}, {1, 100}, {2, 50}, {3, 124}};
    for (const auto& [part, bin] : kFilled) EXPECT_EQ(countsOf(set.bins[part]), (Counts{{bin, 6550000}})) << part;

    const FlatPicture gray(kColorGray8, 100, 100, {77});
    HistogramSet graySet;
    // The RGB half refuses a grey image, yet the whole call succeeds, and the grey half copies its
    // percentages to the three colour histograms.
    ASSERT_EQ(MIP_GetCommonHistogram(&gray.bitmap, kHistogramRgb | kHistogramGray, graySet.all), kOk);
    for (const auto& bins : graySet.bins) EXPECT_EQ(countsOf(bins), (Counts{{77, 6550000}}));
}

TEST(AutoHistograms, RefusesWhatItCannotCount) {
    const FlatPicture gray(kColorGray8, 4, 4, {77}), alpha(kColorBgra32, 4, 4, {1, 2, 3, 4});
    const MBITMAP empty = {kColorBgr24, 0, 4, {}, {}};
    HistogramSet set;
    EXPECT_EQ(MIP_GetHistogramRGB(&gray.bitmap, set.all), kUnsupported);
    EXPECT_EQ(MIP_GetCommonHistogram(&alpha.bitmap, kHistogramRgb, set.all), kUnsupported);
    EXPECT_EQ(MIP_GetHistogramGray(&alpha.bitmap, set.all), kUnsupported);
    EXPECT_EQ(MIP_GetCommonHistogram(&empty, kHistogramGray, set.all), kBadArgument);
    // Without flags nothing is counted, and that is no error. The check at the end holds for this
    // call as well as for the refused ones.
    EXPECT_EQ(MIP_GetCommonHistogram(&gray.bitmap, 0, set.all), kOk);
    EXPECT_EQ(MIP_GetCommonHistogram(&gray.bitmap, kHistogramGray, nullptr), kBadArgument);
    for (const auto& bins : set.bins) EXPECT_TRUE(countsOf(bins).empty());
}

TEST(AutoHistograms, CountsWholePhotos) {
    // The photo has 6,556,160 pixels, more than 100 × 65,536, so a factor rounded down to a whole
    // number would be 0 and clear every bin. Half the columns are white: 3,278,080 × 6,553,600 /
    // 6,556,160 = 3,276,800, exactly 50 percent.
    FlatPicture photo(kColorBgr24, 2560, 2561, {0, 0, 0});
    paint(photo.bitmap, {255, 255, 255}, 1280, 2560);
    HistogramSet set;
    ASSERT_EQ(MIP_GetHistogramGray(&photo.bitmap, set.all), kOk);
    EXPECT_EQ(countsOf(set.bins[3]), (Counts{{0, 3276800}, {255, 3276800}}));
    EXPECT_NEAR(effects::tonesOf(photo.bitmap).deviation, 127.5, 0.001);
}

TEST(AutoHistograms, MakesRecords) {
    constexpr int32_t kKept = -77;
    struct Case {
        const char* why;
        uint32_t effect;
        std::initializer_list<int> filled;  // in all parts
        int32_t gain, offset;
    };
    // From 20 to 120 the factor is 2.55, so the gain is 652.8, rounded to 653, and the offset -51
    // × 256 + 0.5, cut to -13055. Exposure of nothing takes 255 as the highest value: 153 / 255 =
    // 0.6 is -14 steps of a twentieth stop, which gives 157. Nearly black would need 30.6, but 16
    // is the limit, hence 4096.
    const Case kCases[] = {
        {"the whole range is used", kEffectStretchChannels, {0, 255}, 256, 0},
        {"each by itself", kEffectStretchChannels, {10, 200}, 344, -3435},
        {"a narrow range", kEffectStretchChannels, {20, 120}, 653, -13055},
        {"one value can't be stretched", kEffectStretchChannels, {9}, 256, kKept},
        {"nothing counted", kEffectStretchChannels, {}, 256, 0},
        {"together, from a whole number on", kEffectStretch, {10, 200}, 344, -3327},
        {"nothing counted, together", kEffectStretch, {}, 256, 0},
        {"exposure of nothing", kEffectAutoExposure, {}, 157, kKept},
        {"exposure that is right", kEffectAutoExposure, {2, 153}, 256, kKept},
        {"too dark", kEffectAutoExposure, {0, 100}, 388, kKept},
        {"too bright, and no blacks", kEffectAutoExposure, {10, 255}, 40, kKept},
        {"nearly black", kEffectAutoExposure, {0, 5}, 4096, kKept},
        {"black", kEffectAutoExposure, {0}, 4096, kKept},
    };
    for (const Case& c : kCases) {
        std::vector<uint32_t> bins(1024);
        for (int part = 0; part < 4; ++part)
            for (const int bin : c.filled) bins[256 * part + bin] = 1;
        int32_t record[12];
        // Words that still hold this value afterwards were not written. Exposure writes only the
        // first word, and a stretch of a single value writes no offsets.
        std::fill(std::begin(record), std::end(record), kKept);
        ASSERT_EQ(MIP_GetAutoProcessFormula(bins.data(), c.effect, record), kOk);
        EXPECT_EQ(record[0], c.gain) << c.why;
        EXPECT_EQ(record[3], c.offset) << c.why;
        const bool isStretch = c.effect != kEffectAutoExposure;
        for (const int word : {5, 10}) EXPECT_EQ(record[word], isStretch ? c.gain : kKept) << c.why;
        for (const int word : {7, 11}) EXPECT_EQ(record[word], c.offset) << c.why;
    }
    // One word is enough here, as both calls have to refuse before they write.
    int32_t record = kKept;
    const std::vector<uint32_t> bins(1024);
    EXPECT_EQ(MIP_GetAutoProcessFormula(bins.data(), kEffectAutoColor, &record), kBadArgument);
    EXPECT_EQ(MIP_GetAutoProcessFormula(nullptr, kEffectAutoExposure, &record), kBadArgument);
    EXPECT_EQ(record, kKept);
}

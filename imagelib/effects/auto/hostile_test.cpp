/*
 * Random pictures, sizes and parameters, many of them extreme, are fed to the functions of the
 * library. Few results are compared with numbers: what counts is that each call returns, keeps its
 * answer within bounds and leaves the measured pixels unchanged. Each test copies the bytes of its
 * picture before the calls and compares them at the end of the round. Seeds are fixed, so a
 * failing round comes back in the next run.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/lines.h"
#include "imagelib/effects/corrections/noise_profile.h"
#include "testing/exact_bitmap.h"

namespace {

// Many of these are formats that some functions refuse. A refusal is a good answer, too.
constexpr uint32_t kColorIds[] = {
    kColorRgb444,      kColorRgb555,      kColorBgr555,      kColorRgb565,      kColorBgr565,      kColorRgb666,
    kColorBgr24,       kColorRgb24,       kColorBgrx32,      kColorRgbx32,      kColorBgra32,      kColorRgba32,
    kColorAbgr32,      kColorArgb32,      kColorIndex1,      kColorIndex8,      kColorYuv422Code4, kColorYuvPlanar11,
    kColorYuvPlanar12, kColorYuvPlanar14, kColorYuvPlanar21, kColorYuvPlanar22, kColorYuvPlanar41, kColorYvuPlanar22,
    kColorGray1,       kColorGray4,       kColorGray8,       kColorGray16,      kColorNv21,        kColorNv12};

}  // namespace

// Whatever the picture and the records hold, every function answers, reads no byte beside the planes and leaves the
// picture that it measures as it was.
TEST(AutoHostile, AnswersToEverything) {
    std::mt19937 random(32);
    const auto upTo = [&](int most) { return static_cast<int32_t>(random() % (most + 1)); };
    for (int round = 0; round < 1500; ++round) {
        const uint32_t colorId = kColorIds[random() % std::size(kColorIds)];
        // Sizes run from 0 to 70, so there are empty pictures, pictures smaller than a block of 16
        // and odd widths for the formats with halved colour planes. The target has the same format
        // and size, so that whatever is written for the picture fits.
        ExactBitmap picture(colorId, upTo(70), upTo(70)), target(colorId, picture.bitmap.width, picture.bitmap.height);
        // Flat, of two values, or noise.
        const auto a = static_cast<uint8_t>(random()), b = static_cast<uint8_t>(random());
        const int kind = upTo(2);
        for (int p = 0; p < picture.layout.planes; ++p) {
            // In semi-planar formats both colour channels share one plane, and NV12 starts it with
            // the one and NV21 with the other. The lower of the two pointers is where its bytes
            // begin. Planar formats use the pointer of each plane.
            uint8_t* const start =
                p ? std::min(picture.bitmap.plane[1], picture.bitmap.plane[2]) : picture.bitmap.plane[0];
            uint8_t* const from = p && !picture.layout.isSemiPlanar() ? picture.bitmap.plane[p] : start;
            const int64_t bytes = picture.bitmap.pitch[p] * picture.layout.lines(p, picture.bitmap.height);
            for (int64_t i = 0; i < bytes; ++i)
                from[i] = kind == 0 ? a : kind == 1 ? (random() & 1 ? a : b) : static_cast<uint8_t>(random());
        }
        const std::string before = picture.bytes();
        // Values at and just beside limits, and the ends of the number range, where a sum or a
        // negation would overflow. Zero is listed three times to come up more often.
        const auto anyWord = [&] {
            constexpr int32_t kWords[] = {INT32_MIN, -300, -100, -99, -1, 0, 0, 0, 1, 20, 100, 399, 400, INT32_MAX};
            return kWords[random() % std::size(kWords)];
        };
        MIPAutoFixParam request;
        int32_t words[16];
        for (int32_t& word : words) word = anyWord();
        // The record is filled as raw words, so it must not be larger than the 64 bytes of words.
        std::memcpy(&request, words, sizeof request);
        MIPAutoFixResult result = {};
        // One round in 50 passes no picture at all.
        const MBITMAP* const image = round % 50 ? &picture.bitmap : nullptr;
        uint8_t* const plane = target.bitmap.plane[0];
        uint8_t* const* const planes = target.bitmap.plane;

        // The bins are not cleared between the effects, so the formula also meets counts that an
        // earlier effect left. The four histograms are parts of this same block.
        uint32_t bins[1024] = {};
        uint32_t* const histograms[4] = {bins, bins + 256, bins + 512, bins + 768};
        // A stretch writes up to word 11, so the record needs all twelve.
        int32_t record[12] = {};
        for (const uint32_t effect : {kEffectStretchChannels, kEffectStretch, kEffectAutoExposure, kEffectAutoColor}) {
            MIP_GetHistogram(image, effect, bins);
            MIP_GetAutoProcessFormula(bins, effect, record);
        }
        MIP_GetCommonHistogram(image, random() % 4, histograms);
        MIP_GetHistogramRGB(image, histograms);
        MIP_GetHistogramGray(image, histograms);

        int32_t found[3] = {};
        MIPWhiteBalanceParam balance = {};
        MIPWBCoefficients coefficients = {};
        uint8_t curve[256];
        MIP_GetAutoBrightnessPara(image, found);
        GetAutoBrightnessPara_565(image, found);
        MIP_GetAutoColorFormula(image, nullptr, found);
        MIP_GetAutoWBPara(image, found, found + 1);
        MIP_GetWhiteBalancePara(image, &balance);
        MIP_GetAutoWhiteBalancePara(image, found);
        SetWBTemperatureTint(&words[0], &words[1], &coefficients);
        MIP_GetDLightPara(image, words[2], words[3], curve);
        MdDL_CreateParam(image, words[2], words[3], curve);

        MdBitmapBrightnessAnalysis(image, found, found + 1);

        // These take one plane pointer, while the next group takes the array of planes. Functions
        // of one signature share a loop, and their results are ignored.
        for (const auto step :
             {GetAutoColorBalancePara, GetAutoSaturationPara, GetAutoBrightnessPara, GetAutoSharpPara})
            step(image, plane, &request, nullptr);
        GetAutoContrastPara(image, plane, &request, nullptr, words[4]);
        GetShadowHighlightPara(image, plane, &request, &result);
        for (const auto step : {AutoColorBalancePara, AutoColorBalancePara_NV21, AutoSaturationPara,
                                AutoSaturationPara_NV21, AutoBriPara, AutoBriPara_NV21, AutoSharpPara})
            step(image, planes, &request, nullptr);
        for (const auto step : {AutoContrastPara, AutoContrastPara_NV21})
            step(image, planes, &request, nullptr, words[5]);

        // The steps above were given a pointer to the request and may have changed it. Filling it
        // again makes sure that the next functions meet the extreme words and not tidied ones.
        std::memcpy(&request, words, sizeof request);
        for (const auto step :
             {AutoColorBalanceProcess, AutoSaturationProcess, AutoBrightnessProcess, AutoContrastProcess})
            step(image, plane, &request, nullptr);
        GetAutolevelPara(image, plane, &request, &result, nullptr);
        for (const auto step : {ColorBalanceAdjust, ColorBalanceAdjust_NV21, SaturationAdjust, SaturationAdjust_NV21,
                                BrightnessAdjust, BrightnessAdjust_NV21, ContrastAdjust, ContrastAdjust_NV21})
            step(image, planes, &request, nullptr);
        // This result is checked: whatever the request holds, it has to be one of these three.
        const Result fixed = MIP_GetAutoFixPara(image, &request, &result);
        EXPECT_TRUE(fixed == kOk || fixed == kBadArgument || fixed == kUnsupported);
        ASSERT_EQ(picture.bytes(), before) << std::hex << colorId;
    }
}

TEST(AutoHostile, LinesAnswerToEverything) {
    std::mt19937 random(34);
    const auto anyNumber = [&] {
        // Infinity and NaN are included because comparisons with NaN are false, so a limit written
        // as a comparison may let it through.
        constexpr double kNumbers[] = {0, 1, -1, 0.5, 255, 1e9, -1e300, INFINITY, NAN};
        return kNumbers[random() % std::size(kNumbers)];
    };
    for (int round = 0; round < 2000; ++round) {
        const uint32_t colorId = round % 2 ? kColorBgr24 : kColorRgb565;
        const auto width = static_cast<int32_t>(random() % 71);
        const ExactBitmap above(colorId, width, 1), from(colorId, width, 1), to(colorId, width, 1);
        for (const ExactBitmap* picture : {&above, &from})
            for (int32_t i = 0; i < picture->bitmap.pitch[0]; ++i)
                picture->bitmap.plane[0][i] = static_cast<uint8_t>(random());
        const std::string before = from.bytes();
        const uint8_t* const source = from.bitmap.plane[0];
        uint8_t* const target = to.bitmap.plane[0];
        // One line in 50 has its width negated, and the calls below must still answer kOk.
        const MIPLine line = {colorId, round % 50 ? width : -width};
        uint32_t bins[256] = {};
        EXPECT_EQ(MIPGetHistory(&source, &line, &target, 0, bins), kOk);
        uint8_t table[256] = {7};
        EXPECT_EQ(s_LinearBri1(&source, &line, &target, 0, table), kOk);
        if (colorId == kColorBgr24) {
            int32_t sums[3] = {};
            EXPECT_EQ(MIPAutoContrastParam(&source, &line, &target, 0, bins), kOk);
            EXPECT_EQ(MIPColorTemperature(&source, &line, &target, 0, sums, sums + 1, sums + 2), kOk);
            EXPECT_EQ(MIPAutoLevel(&source, &line, &target, 0, anyNumber(), anyNumber(), anyNumber(), anyNumber(),
                                   anyNumber(), anyNumber()),
                      kOk);
            // Three rows are needed around the line. The row above also serves as the row below.
            const uint8_t* const rows[] = {above.bitmap.plane[0], source, above.bitmap.plane[0]};
            // toI32 meets NaN and -1e300 here, which a plain cast to an integer leaves undefined.
            EXPECT_EQ(MIPSharpenProcess(&source, &line, &target, 0, toI32(anyNumber()), rows, anyNumber()), kOk);
        }
        ASSERT_EQ(from.bytes(), before);
    }
}

TEST(AutoHostile, NoiseAnswersToEverything) {
    // The channel order in a function's name often differs from that of the colour id, so go by
    // these pairs. A wrong pair of 24 and 32 bits would also read beyond the row.
    constexpr struct {
        uint32_t colorId;
        decltype(&NoiseProfileLocator_RGB) locate;
    } kLocators[] = {
        {kColorBgr24, NoiseProfileLocator_RGB},    {kColorRgb24, NoiseProfileLocator_BGR},
        {kColorBgra32, NoiseProfileLocator_ARGB},  {kColorRgba32, NoiseProfileLocator_BGRA},
        {kColorRgb565, NoiseProfileLocator_RGB16}, {kColorBgr565, NoiseProfileLocator_BGR16},
    };
    std::mt19937 random(35);
    const auto anyWord = [&] {
        constexpr int32_t kWords[] = {INT32_MIN, -1, 0, 1, 2, 3, 7, 20, 52, 53, 100, INT32_MAX};
        return kWords[random() % std::size(kWords)];
    };
    for (int round = 0; round < 2000; ++round) {
        const auto& [colorId, locate] = kLocators[random() % std::size(kLocators)];
        const auto width = static_cast<int32_t>(random() % 40), height = static_cast<int32_t>(random() % 40);
        // About one picture in eight gets a format from the long list, so that the handle
        // functions also see some without a locator.
        const ExactBitmap picture(random() % 8 ? colorId : kColorIds[random() % std::size(kColorIds)], width, height);
        const std::string before = picture.bytes();
        // A locator is told no colour id and has to trust the caller, so it runs only on pictures
        // of its own format.
        if (picture.bitmap.colorId == colorId) {
            const int32_t rows = anyWord(), columns = anyWord();
            MIPNoiseBlock block = {anyWord(), anyWord(), rows, columns};
            EXPECT_EQ(locate(picture.bitmap.plane[0], height, width, picture.bitmap.pitch[0], &block), kOk);
            // The block goes in with a number of rows and columns and comes out with its ends.
            // Less than one row counts as one, and 53 rows stay 53 even though the picture has at
            // most 39. The difference is taken in 64 bits so that the check itself can't overflow.
            EXPECT_EQ(int64_t{block.bottom} - block.top, std::max(rows, 1));
            EXPECT_EQ(int64_t{block.right} - block.left, std::max(columns, 1));
        }
        MIPDenoiseParam record = {{anyWord(), anyWord(), anyWord()}, {anyWord(), anyWord(), anyWord()}, anyWord()};
        MIPEffect effect = {kEffectDenoise, &record, sizeof record};
        const MIPEffectList list = {&effect, 1, 0};
        // The photo is only a size, up to INT32_MAX each way, and has no planes. Creating a handle
        // must work without its pixels.
        const MBITMAP photo = {colorId, std::max(anyWord(), 1), std::max(anyWord(), 1), {}, {}};
        MIPHandle handle = nullptr;
        ASSERT_EQ(MIPCreate(&photo, &photo, &list, &handle), kOk);
        __tag_rect region = {};
        // A refusal is allowed. If there is a region, it must lie within the photo, however wild
        // the record is.
        if (GetDenoiseRt(handle, &picture.bitmap, &region) == kOk) {
            EXPECT_TRUE(region.left >= 0 && region.left <= region.right && region.right <= photo.width);
            EXPECT_TRUE(region.top >= 0 && region.top <= region.bottom && region.bottom <= photo.height);
        }
        MIPDenoiseResult noise = {};
        DenoiseAnalyse(handle, &picture.bitmap, &noise);
        EXPECT_EQ(DenoiseUpdate(handle, {{}, anyWord()}), kOk);
        // The handle is released before the last check, since a failed ASSERT leaves the test at
        // once.
        MIPDestroy(handle);
        ASSERT_EQ(picture.bytes(), before);
    }
}

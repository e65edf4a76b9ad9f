/*
 * Calls the corrections with random bitmaps, records and amounts, to see that each call returns
 * one of three results and leaves the source alone. A round draws a source and a target, sometimes
 * spoils a pointer, and collects the answers of sixteen calls before it judges them. The calls
 * share one target, so later ones find there what earlier ones wrote.
 */
#include <random>

#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/effects/effect_ids.h"
#include "testing/exact_bitmap.h"

namespace {

using CorrectionsTest = BitmapTest;

// Two of the ids stand here twice and are therefore drawn twice as often as the others.
constexpr uint32_t kColorIds[] = {
    kColorRgb444,      kColorRgb555,      kColorRgb565,      kColorBgr565,      kColorRgb666,      kColorBgr24,
    kColorRgb24,       kColorBgr24,       kColorRgb24,       kColorBgrx32,      kColorBgra32,      kColorRgba32,
    kColorArgb32,      kColorIndex8,      kColorYuv422Code4, kColorYuvPlanar11, kColorYuvPlanar12, kColorYuvPlanar21,
    kColorYuvPlanar22, kColorYuvPlanar41, kColorYvuPlanar22, kColorGray1,       kColorGray8,       kColorGray16,
    kColorNv21,        kColorNv12};

}  // namespace

// Whatever the bitmaps are, every correction answers, and only the destination changes.
TEST_F(CorrectionsTest, AnswerToEverything) {
    // The seed is fixed, so a failure comes back when the test runs again.
    std::mt19937 random(33);
    // The upper end is included: sizes run from 0 to 70, and empty bitmaps need an answer too.
    const auto upTo = [&](uint32_t most) { return static_cast<int32_t>(random() % (most + 1)); };
    const auto anyWord = [&] {
        constexpr int32_t kWords[] = {INT32_MIN, -1, 0, 1, 5, 10, 50, 100, 101, INT32_MAX};
        return kWords[random() % std::size(kWords)];
    };
    int done = 0;
    for (int round = 0; round < 1500; ++round) {
        const uint32_t colorId = kColorIds[random() % std::size(kColorIds)];
        const ExactBitmap source(colorId, upTo(70), upTo(70));
        // Two rounds in three use one format, without which MdUtilFilter would refuse nearly
        // everything.
        const bool hasOneFormat = random() % 3;
        ExactBitmap target(hasOneFormat ? colorId : kColorIds[random() % std::size(kColorIds)],
                           hasOneFormat ? source.bitmap.width : upTo(70),
                           hasOneFormat ? source.bitmap.height : upTo(70));
        // Flat, of two values, or noise.
        const auto a = static_cast<uint8_t>(random()), b = static_cast<uint8_t>(random());
        const int32_t kind = upTo(2);
        for (int p = 0; p < source.layout.planes; ++p) {
            // The two colour planes of such a layout lie interleaved in the same memory, so
            // filling starts at the lower pointer. From the higher one it would run past the end.
            const bool isPairs = p && source.layout.isSemiPlanar();
            uint8_t* const first =
                isPairs ? std::min(source.bitmap.plane[1], source.bitmap.plane[2]) : source.bitmap.plane[p];
            std::generate_n(first, source.bitmap.pitch[p] * source.layout.lines(p, source.bitmap.height), [&] {
                return kind == 0 ? a : kind == 1 ? (random() & 1 ? a : b) : static_cast<uint8_t>(random());
            });
        }
        const std::string before = source.bytes();
        const MBITMAP* const from = round % 40 ? &source.bitmap : nullptr;
        MBITMAP broken = target.bitmap;
        // The copy shares the target's memory and loses one plane pointer. That plane may be one
        // the format doesn't use, in which case the call may still succeed.
        if (round % 37 == 0) broken.plane[random() % 3] = nullptr;
        MBITMAP* const to = round % 41 ? &broken : nullptr;

        std::vector<Result> answers;
        constexpr struct {
            uint32_t id, recordSize;
        } kEffects[] = {{kEffectBrightnessContrast, 8}, {kEffectStretchChannels, 48},
                        {kEffectNegative, 0},           {kEffectSharpen, 4},
                        {kEffectStretch, 48},           {kEffectAutoColor, 48},
                        {kEffectAutoExposure, 48},      {kEffectWhiteBalance, 12},
                        {kEffectAutoBrightness, 4}};
        for (const auto& [id, recordSize] : kEffects) {
            // Twelve words are 48 bytes, the largest size in the table. They are drawn anew for
            // each effect, because measured ones overwrite them.
            int32_t words[12];
            for (int32_t& word : words) word = anyWord();
            answers.push_back(MdUtilFilter(manager, from, id, words, recordSize, to, anyWord()));
        }
        // A word of -1 becomes 4294967295 here, far above the highest amount.
        const auto amount = [&] { return static_cast<uint32_t>(anyWord()); };
        answers.push_back(MdUtilsAutoBrightnessFix(manager, from, to, anyWord()));
        answers.push_back(MdUtilsAutoEnhance(manager, from, to));
        answers.push_back(MdUtilsSharpen(manager, from, to, amount()));
        answers.push_back(Mdutils4DarkImage_AutoFix(manager, from, to));
        answers.push_back(MdUtilsAdjustContrastSharpness(manager, from, to, 0, amount()));
        answers.push_back(MdUtilsAdjustContrastSharpness2(manager, from, to, amount(), amount()));
        answers.push_back(MdUtilsAdjustContrastSharpness3(manager, from, to, 0, amount()));
        for (const Result answer : answers) {
            EXPECT_TRUE(answer == kOk || answer == kBadArgument || answer == kUnsupported)
                << answer << " from " << std::hex << colorId << " to " << target.bitmap.colorId;
            done += answer == kOk;
        }
        // Compared once after the sixteen calls, so a difference names the round's format but not
        // the call.
        ASSERT_EQ(source.bytes(), before) << std::hex << colorId;
    }
    // Out of 1500 * 16 = 24000 answers more than 5000 must be successes; otherwise refusals alone
    // could pass the test.
    EXPECT_GT(done, 5000);
}

/*
 * Checks the corrections that join tones and sharpness against the single steps they consist of.
 * Shades draws grey patterns between two values, and kKinds names three such ranges, one for each
 * way the tones can go. Expected pictures come from MdUtilFilter, Mdutils4DarkImage_AutoFix and
 * MdUtilsSharpen, called one after the other. Further tests look at single pixels beside an edge,
 * and at destinations of another colour id or size.
 */
#include <functional>

#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/effects/auto/auto.h"
#include "testing/padded_bitmap.h"

namespace {

using CorrectionsTest = BitmapTest;

// Grey values that go up and down between two, as samples of the given layout.
class Shades : public PaddedBitmap {
public:
    Shades(uint32_t colorId, int32_t width, int32_t height, int darkest, int brightest)
        : PaddedBitmap(colorId, width, height) {
        // Both ends belong to the range: 30 to 70 has 41 shades, so x = 6 in the first line gives
        // 30 + 42 % 41 = 31.
        const int range = brightest - darkest + 1;
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x) {
                const int shade = darkest + (x * 7 + y * 13) % range;
                uint8_t* const line = bitmap.plane[0] + ptrdiff_t{bitmap.pitch[0]} * y;
                if (colorId >> 24 == 0x16) {
                    std::fill_n(line + 3 * x, 3, static_cast<uint8_t>(shade));
                } else {
                    // A shade of 200 gives 25, 50 and 25, and so the word 52825. The outer fields
                    // are equal, so one word serves both channel orders.
                    const auto word = static_cast<uint16_t>(shade >> 3 << 11 | shade >> 2 << 5 | shade >> 3);
                    std::memcpy(line + 2 * x, &word, 2);
                }
            }
    }
};

struct Kind {
    const char* why;
    int darkest, brightest;
};
// The tests know the first entry by its address and the last by its 170, so order and values
// matter. The first is stretched, the second brightened, and the third keeps its tones.
constexpr Kind kKinds[] = {{"enough contrast", 20, 220}, {"flat and dark", 30, 70}, {"flat and bright", 170, 200}};

}  // namespace

TEST_F(CorrectionsTest, GiveTheTonesThatAPhotoLacks) {
    for (const Kind& kind : kKinds) {
        SCOPED_TRACE(kind.why);
        const Shades source(kColorBgr24, 61, 47, kind.darkest, kind.brightest);
        PaddedBitmap toned(kColorBgr24, 61, 47), expected(kColorBgr24, 61, 47);
        MIPChannelStretchParam record;
        if (&kind == kKinds)
            ASSERT_EQ(MdUtilFilter(manager, &source.bitmap, kEffectStretch, &record, sizeof record, &toned.bitmap, 0),
                      kOk);
        else
            ASSERT_EQ(Mdutils4DarkImage_AutoFix(manager, &source.bitmap, &toned.bitmap), kOk);
        // Of the three kinds, the bright one alone must come through the tone step unchanged;
        // otherwise the comparisons below would prove little.
        EXPECT_EQ(toned == source, kind.darkest == 170);
        ASSERT_EQ(MdUtilsSharpen(manager, &toned.bitmap, &expected.bitmap, 40), kOk);
        // Both variants must match the two separate steps. The 7 is the word that isn't read, so
        // it must make no difference.
        for (const auto adjust : {MdUtilsAdjustContrastSharpness, MdUtilsAdjustContrastSharpness3}) {
            PaddedBitmap result(kColorBgr24, 61, 47, 2), inPlace(kColorBgr24, 61, 47);
            inPlace.copyFrom(source);
            EXPECT_EQ(adjust(manager, &source.bitmap, &result.bitmap, 7, 40), kOk);
            EXPECT_TRUE(result == expected);
            // With one bitmap as source and destination, the measuring must be over before the
            // first pixel is written.
            EXPECT_EQ(adjust(manager, &inPlace.bitmap, &inPlace.bitmap, 7, 40), kOk);
            EXPECT_TRUE(inPlace == expected);
        }
        // A freshly drawn pattern shows that none of the calls wrote to the source.
        EXPECT_TRUE(source == Shades(kColorBgr24, 61, 47, kind.darkest, kind.brightest));
    }
}

// Without strength the effect sharpens nothing, so only the tones differ.
TEST_F(CorrectionsTest, GiveTonesTo16Bits) {
    for (const uint32_t colorId : {kColorRgb565, kColorBgr565})
        for (const Kind& kind : kKinds) {
            SCOPED_TRACE(kind.why);
            const Shades source(colorId, 33, 21, kind.darkest, kind.brightest);
            PaddedBitmap result(colorId, 33, 21, 2), expected(colorId, 33, 21, 3), sharpened(colorId, 33, 21, 4);
            EXPECT_EQ(MdUtilsAdjustContrastSharpness3(manager, &source.bitmap, &result.bitmap, 0, 0), kOk);
            MIPChannelStretchParam record;
            // Flat kinds have no such comparison: Mdutils4DarkImage_AutoFix would take 16-bit
            // pictures through 24 bits and back, while the variant tested here brightens them
            // directly.
            if (&kind == kKinds) {
                ASSERT_EQ(
                    MdUtilFilter(manager, &source.bitmap, kEffectStretch, &record, sizeof record, &expected.bitmap, 0),
                    kOk);
                EXPECT_TRUE(result == expected);
            }
            EXPECT_EQ(result == source, kind.darkest == 170);
            EXPECT_TRUE(result.isPaddingWhole());
            // At full strength it is just the success that counts, not the pixels.
            EXPECT_EQ(MdUtilsAdjustContrastSharpness3(manager, &source.bitmap, &sharpened.bitmap, 0, 100), kOk);
        }
}

TEST_F(CorrectionsTest, StretchAndBrightenEdges) {
    // Flat halves of 60 and 100 become black and white; their edge is already as bright as can be.
    PaddedBitmap source(kColorBgr24, 20, 9), result(kColorBgr24, 20, 9, 2);
    // A line has 20 pixels of 3 bytes, so byte 30 begins the eleventh pixel and the halves are ten
    // pixels wide.
    for (int32_t y = 0; y < 9; ++y)
        for (int32_t i = 0; i < 60; ++i) source.bitmap.plane[0][source.bitmap.pitch[0] * y + i] = i < 30 ? 60 : 100;
    ASSERT_EQ(MdUtilsAdjustContrastSharpness2(manager, &source.bitmap, &result.bitmap, 0, 100), kOk);
    // The middle line has neighbours above and below. Byte 27 is the last dark pixel there, byte
    // 30 the first light one.
    const uint8_t* const line = result.bitmap.plane[0] + result.bitmap.pitch[0] * 4;
    EXPECT_EQ(line[0], 0);
    EXPECT_EQ(line[27], 5) << "beside the edge";
    EXPECT_EQ(line[30], 255);
    EXPECT_EQ(result.bitmap.plane[0][27], 0) << "the first line stays";
    EXPECT_TRUE(result.isPaddingWhole());
    PaddedBitmap other(kColorRgba32, 20, 9);
    ASSERT_EQ(MdUtilsAdjustContrastSharpness2(manager, &source.bitmap, &other.bitmap, 0, 100), kOk);
    // The same pixel as byte 27 above: it is the tenth, and at 4 bytes each it begins at 36.
    EXPECT_EQ(other.bitmap.plane[0][other.bitmap.pitch[0] * 4 + 36], 5);
}

// The correction of the source's own format, resampled.
TEST_F(CorrectionsTest, FillBitmapsOfAnotherFormat) {
    using Correct = std::function<Result(const MBITMAP*, MBITMAP*)>;
    // MdUtilsAdjustContrastSharpness3 is absent because it refuses a destination of another colour
    // id or size.
    const Correct kCorrections[] = {
        [&](auto from, auto to) { return MdUtilsAutoEnhance(manager, from, to); },
        [&](auto from, auto to) { return MdUtilsAutoBrightnessFix(manager, from, to, 10); },
        [&](auto from, auto to) { return MdUtilsSharpen(manager, from, to, 50); },
        [&](auto from, auto to) { return Mdutils4DarkImage_AutoFix(manager, from, to); },
        [&](auto from, auto to) { return MdUtilsAdjustContrastSharpness(manager, from, to, 0, 50); },
        [&](auto from, auto to) { return MdUtilsAdjustContrastSharpness2(manager, from, to, 10, 50); },
    };
    for (const Kind& kind : kKinds)
        for (const Correct& correct : kCorrections) {
            const Shades source(kColorBgr24, 61, 47, kind.darkest, kind.brightest);
            // The place in the list tells in a failure message which correction it was.
            const auto number = &correct - kCorrections;
            PaddedBitmap same(kColorBgr24, 61, 47, 2);
            // This result in the source's own format is the reference. Resampling it must give the
            // same as asking for the other format at once.
            ASSERT_EQ(correct(&source.bitmap, &same.bitmap), kOk) << number;
            for (const uint32_t colorId : {kColorBgra32, kColorYuvPlanar22})
                for (const __tag_size size : {__tag_size{61, 47}, {30, 25}}) {
                    PaddedBitmap result(colorId, size.cx, size.cy, 3), expected(colorId, size.cx, size.cy, 4);
                    EXPECT_EQ(correct(&source.bitmap, &result.bitmap), kOk) << number;
                    ASSERT_EQ(MdBitmapResample(manager, &same.bitmap, &expected.bitmap), kOk);
                    EXPECT_TRUE(result == expected) << number << " " << kind.why;
                }
        }
}

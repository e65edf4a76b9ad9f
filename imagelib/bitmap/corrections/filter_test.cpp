/*
 * Checks single corrections by the pixels they give, mostly on pictures of one colour, where one
 * pixel stands for the whole. The first test runs a table of colours through the automatic
 * effects, each into another bitmap and then in place. Ramps and painted columns show how channels
 * are stretched, and when they must not be. The last test covers the arguments that MdUtilFilter
 * refuses and what it leaves in the caller's record.
 */
#include "imagelib/bitmap/corrections/filter.h"
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/test_flat_picture.h"
#include "testing/padded_bitmap.h"

namespace {

using CorrectionsTest = BitmapTest;
using Color = std::array<int, 3>;

Color firstPixel(const MBITMAP& bitmap) { return {bitmap.plane[0][0], bitmap.plane[0][1], bitmap.plane[0][2]}; }

}  // namespace

// Blue, green and red of flat pictures.
TEST_F(CorrectionsTest, CorrectWhatTheyMeasure) {
    struct Case {
        const char* why;
        Color pixel;
        std::function<Result(const MBITMAP*, MBITMAP*)> correct;
        Color expected;
    };
    const auto autoColor = [&](const MBITMAP* from, MBITMAP* to) {
        MIPAutoColorParam param;
        return MdUtilFilter(manager, from, kEffectAutoColor, &param, sizeof param, to, 0);
    };
    // The inner lambda takes the level by value, since it is called after this one has returned.
    const auto brightness = [&](int32_t level) {
        return
            [=, this](const MBITMAP* from, MBITMAP* to) { return MdUtilsAutoBrightnessFix(manager, from, to, level); };
    };
    const auto dark = [&](const MBITMAP* from, MBITMAP* to) { return Mdutils4DarkImage_AutoFix(manager, from, to); };
    // The brightness rows belong together: 60 gains 28 at level 10, half of that at level 5, and
    // 28 / 10 = 2 at level 1. Levels of -9 and 99 give the same as 1 and 10.
    const Case kCases[] = {
        {"a warm cast", {130, 170, 200}, autoColor, {200, 200, 200}},
        {"a cold one", {200, 170, 150}, autoColor, {200, 200, 200}},
        {"none, and dark", {12, 12, 12}, autoColor, {12, 12, 12}},
        {"too dark", {60, 60, 60}, brightness(10), {88, 88, 88}},
        {"half as much", {60, 60, 60}, brightness(5), {74, 74, 74}},
        {"the least level is 1", {60, 60, 60}, brightness(-9), {62, 62, 62}},
        {"the most is 10", {60, 60, 60}, brightness(99), {88, 88, 88}},
        {"no lights", {60, 60, 60}, dark, {87, 87, 87}},
        {"enough lights", {160, 160, 160}, dark, {160, 160, 160}},
    };
    for (const Case& c : kCases) {
        const std::initializer_list<uint8_t> pixel = {uint8_t(c.pixel[0]), uint8_t(c.pixel[1]), uint8_t(c.pixel[2])};
        FlatPicture picture(kColorBgr24, 64, 64, pixel), corrected(kColorBgr24, 64, 64, {});
        EXPECT_EQ(c.correct(&picture.bitmap, &corrected.bitmap), kOk) << c.why;
        EXPECT_EQ(firstPixel(corrected.bitmap), c.expected) << c.why;
        // The source has to be looked at before the next call, which overwrites it.
        EXPECT_EQ(firstPixel(picture.bitmap), c.pixel) << c.why;
        EXPECT_EQ(c.correct(&picture.bitmap, &picture.bitmap), kOk) << c.why;
        // The whole memory is compared here, so a pixel that was read after it had been written
        // would show.
        EXPECT_EQ(picture.bytes(), corrected.bytes()) << "in place: " << c.why;
    }
}

TEST_F(CorrectionsTest, EnhanceARamp) {
    PaddedBitmap ramp(kColorBgr24, 191, 3, 1), enhanced(kColorBgr24, 191, 3, 2);
    // A line has 191 * 3 = 573 bytes, and each value from 10 to 200 fills one grey pixel.
    for (int32_t y = 0; y < 3; ++y)
        for (int32_t i = 0; i < 573; ++i)
            ramp.bitmap.plane[0][ramp.bitmap.pitch[0] * y + i] = static_cast<uint8_t>(10 + i / 3);
    ASSERT_EQ(MdUtilsAutoEnhance(manager, &ramp.bitmap, &enhanced.bitmap), kOk);
    // The last of the three lines is read, so a wrong step from line to line would show.
    const uint8_t* const last = enhanced.bitmap.plane[0] + enhanced.bitmap.pitch[0] * 2;
    EXPECT_EQ(last[0], 0);
    // Pixel 95 holds 105, and (105 - 10) * 255 / 190 is 127.5, of which 127 remains.
    EXPECT_EQ(last[3 * 95], 127);
    EXPECT_EQ(last[572], 255);
    EXPECT_TRUE(enhanced.isPaddingWhole());
}

// A meadow stays green: blue, which it hardly has, is not stretched to white.
TEST_F(CorrectionsTest, EnhanceAMeadow) {
    FlatPicture meadow(kColorBgr24, 64, 64, {10, 60, 30}), enhanced(kColorBgr24, 64, 64, {});
    // Each column gets its own colour: blue runs from 10 to 73, green from 60 to 186 and red from
    // 30 to 93.
    for (int32_t x = 0; x < 64; ++x)
        paint(meadow.bitmap, {uint8_t(10 + x), uint8_t(60 + 2 * x), uint8_t(30 + x)}, x, x + 1);
    ASSERT_EQ(MdUtilsAutoEnhance(manager, &meadow.bitmap, &enhanced.bitmap), kOk);
    // The darkest column was {10, 60, 30}. Blue falls to 0, while green stays far above the other
    // two.
    EXPECT_EQ(firstPixel(enhanced.bitmap), (Color{0, 72, 28}));
}

// Its words must not turn the colour of a card black.
TEST_F(CorrectionsTest, EnhanceNoCard) {
    FlatPicture card(kColorBgr24, 100, 4, {30, 120, 235}), enhanced(kColorBgr24, 100, 4, {});
    // Five of the hundred columns are white and stand for the words; the rest is one colour.
    paint(card.bitmap, {255, 255, 255}, 0, 5);
    for (const uint32_t effect : {kEffectStretchChannels, kEffectStretch}) {
        // Needs no values, as MdUtilFilter writes the measured ones into it.
        MIPChannelStretchParam param;
        ASSERT_EQ(MdUtilFilter(manager, &card.bitmap, effect, &param, sizeof param, &enhanced.bitmap, 0), kOk);
        EXPECT_EQ(enhanced.bytes(), card.bytes());
    }
}

TEST_F(CorrectionsTest, FilterTakesItsRecords) {
    FlatPicture picture(kColorBgr24, 8, 8, {100, 100, 100}), other(kColorRgb24, 8, 8, {1, 1, 1}),
        narrow(kColorBgr24, 7, 8, {1, 1, 1}), grey(kColorGray8, 8, 8, {1}), target(kColorBgr24, 8, 8, {1, 1, 1});
    // The sevens are marks: they show later whether a record was written beyond its first word.
    int32_t words[12] = {256, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7};
    const auto filter = [&](uint32_t effect, uint32_t size, const MBITMAP& from, MBITMAP& to) {
        return MdUtilFilter(manager, &from, effect, words, size, &to, 0);
    };
    EXPECT_EQ(filter(kEffectNegative, 3, picture.bitmap, other.bitmap), kBadArgument) << "another order";
    EXPECT_EQ(filter(kEffectNegative, 3, picture.bitmap, narrow.bitmap), kBadArgument) << "another size";
    EXPECT_EQ(filter(kEffectStretchChannels, 12, picture.bitmap, target.bitmap), kBadArgument) << "a short record";
    EXPECT_EQ(filter(kEffectBrightnessContrast, 4, picture.bitmap, target.bitmap), kBadArgument);
    EXPECT_EQ(filter(kEffectSepia, 0, picture.bitmap, target.bitmap), kUnsupported) << "an effect that is no filter";
    EXPECT_EQ(filter(kEffectChannelGains, 12, picture.bitmap, target.bitmap), kUnsupported);
    EXPECT_EQ(filter(kEffectAutoColor, 48, grey.bitmap, grey.bitmap), kUnsupported) << "what can't be measured";
    EXPECT_EQ(MdUtilFilter(manager, &picture.bitmap, kEffectNegative, nullptr, 0, &target.bitmap, 0), kBadArgument);
    // After all these refusals both the target and the record must be as they were.
    EXPECT_EQ(firstPixel(target.bitmap), (Color{1, 1, 1}));
    EXPECT_EQ(words[0], 256);

    // Size 3 fits no record, but this effect isn't measured and so its size isn't compared. The
    // result is 255 - 100 = 155.
    EXPECT_EQ(filter(kEffectNegative, 3, picture.bitmap, target.bitmap), kOk) << "any size";
    EXPECT_EQ(firstPixel(target.bitmap), (Color{155, 155, 155}));
    EXPECT_EQ(filter(kEffectAutoExposure, 48, picture.bitmap, target.bitmap), kOk);
    EXPECT_EQ(words[0], 256) << "no blacks ask for less light, which no photo gets";
    EXPECT_EQ(firstPixel(target.bitmap), (Color{100, 100, 100}));
    // Half of the eight columns turn black, which now asks for more light than the 256 that
    // changes nothing.
    paint(picture.bitmap, {0, 0, 0}, 0, 4);
    EXPECT_EQ(filter(kEffectAutoExposure, 48, picture.bitmap, target.bitmap), kOk);
    EXPECT_EQ(words[0], 388) << "the record comes back as it was used";
    // It held 7 before, so the record was replaced as a whole and not just in its first word.
    EXPECT_EQ(words[1], 0);
}

/*
 * Checks MIP_GetAutoFixPara on pictures made in memory. The main test compares it with
 * fixStepByStep, which corrects a picture for real after each measurement, and expects the same
 * records byte for byte. Others apply the result through changedBy and look at the pixels, or
 * check the two YUV layouts, the limits and the refusals. requestOf turns the bits of a number
 * into flags and fills in values for steps that aren't measured.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "imagelib/effects/auto/measured.h"
#include "imagelib/effects/test_runs.h"

namespace {

// Dark and yellowish, with some bright greys and fine noise.
PaddedBitmap photo(uint32_t colorId) {
    PaddedBitmap picture(colorId, 71, 66);
    const int32_t step = picture.layout.bits / 8;
    for (int32_t y = 0; y < 66; ++y)
        for (int32_t x = 0; x < 71; ++x) {
            uint8_t* const at = picture.bitmap.plane[0] + y * picture.bitmap.pitch[0] + x * step;
            // The noise is what the bitmap already held, so it must be read before the pixel is
            // written. light runs from 20 to 172, which keeps blue at 6 or more and red at 183 or
            // less, inside a byte.
            const int light = (x < 20 ? 165 : 10 + x / 2) + *at % 8;
            const int blue = light - 14, red = light + 9 + y % 3;
            // Five bits of red, six of green, five of blue: 176, 165 and 151 give 0xB532, stored
            // as 0x32 and then 0xB5.
            const int word = (red & 0xF8) << 8 | (light & 0xFC) << 3 | blue >> 3;
            at[0] = static_cast<uint8_t>(step == 2 ? word : blue);
            if (step > 1) at[1] = static_cast<uint8_t>(step == 2 ? word >> 8 : light);
            if (step > 2) at[2] = static_cast<uint8_t>(red);
        }
    // One U and one V serve two by two pixels, so 71 by 66 pixels need 36 by 33 of each. U lies at
    // 112 to 116 and V at 130 to 134, which is yellowish against the neutral 128.
    for (int p = 1; p < 3 && picture.layout.planes > 1; ++p)
        for (int32_t y = 0; y < 33; ++y)
            for (int32_t x = 0; x < 36; ++x)
                *planesAt(picture, 2 * x, 2 * y).plane[p] = static_cast<uint8_t>((p == 1 ? 112 : 130) + (x + y) % 5);
    return picture;
}

// Compares the whole record, so fields the tests don't name count too.
bool areEqual(const auto& a, const auto& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// Every step on the picture itself, whether a later one looks or not.
void fixStepByStep(const MBITMAP& original, PaddedBitmap& picture, MIPAutoFixParam& r, MIPAutoFixResult& result) {
    const MBITMAP* const image = &picture.bitmap;
    uint8_t* const plane = image->plane[0];
    if (r.balanceFlag && r.levelsFlag) {
        r.red = r.green = r.blue = 0;
    } else if (r.balanceFlag) {
        GetAutoColorBalancePara(image, plane, &r, nullptr);
        // Only a cast that asks for more blue and less red is damped: blue 10, green -3 and red -5
        // become 4, -1 and -2.
        if (r.blue >= 0 && r.red <= 0) {
            r.blue = static_cast<int32_t>(r.blue / 2.5);
            r.red = static_cast<int32_t>(r.red / 2.5);
            r.green /= 3;
        }
    }
    AutoColorBalanceProcess(image, plane, &r, nullptr);
    if (r.saturationFlag) GetAutoSaturationPara(image, plane, &r, nullptr);
    AutoSaturationProcess(image, plane, &r, nullptr);
    // No flag is asked for here, because GetAutoBrightnessPara looks at it itself.
    GetAutoBrightnessPara(image, plane, &r, nullptr);
    AutoBrightnessProcess(image, plane, &r, nullptr);
    if (r.contrastFlag) {
        // measureAll passes on the limited brightness. Here the plain one is the same: a measured
        // value lies within 83 of zero, and requestOf sets 15.
        GetAutoContrastPara(image, plane, &r, nullptr, r.brightness);
        r.blackLevel = static_cast<int32_t>(r.blackLevel / 1.5);
        if (r.whiteLevel < 220) r.whiteLevel += 10;
    }
    AutoContrastProcess(image, plane, &r, nullptr);
    if (r.levelsFlag) effects::lookUpRgb(*image, effects::measureLevels(*image, original, result));
    if (r.shadows || r.highlights) GetShadowHighlightPara(image, plane, &r, &result);
    if (r.sharpnessFlag) GetAutoSharpPara(image, plane, &r, nullptr);
    // Copied without limits, so the comparison holds only while the values for this photo lie
    // inside those of measureAll.
    result.blue = r.blue;
    result.green = r.green;
    result.red = r.red;
    result.saturation = r.saturation;
    result.brightness = r.brightness;
    result.whiteLevel = r.whiteLevel;
    result.blackLevel = r.blackLevel;
    result.sharpness = r.sharpness;
    result.balanceFlag = r.balanceFlag;
    result.saturationFlag = r.saturationFlag;
    result.brightnessFlag = r.brightnessFlag;
    result.contrastFlag = r.contrastFlag;
    result.sharpnessFlag = r.sharpnessFlag;
    result.levelsFlag = r.levelsFlag;
}

// Bit 0 is levels, then come balance, saturation, brightness, contrast and sharpness, and bit 6 is
// shadows. So 1 asks for levels alone, 63 for everything but shadows, and 127 for all.
MIPAutoFixParam requestOf(int flags) {
    MIPAutoFixParam request = {};
    request.levelsFlag = flags & 1;
    request.balanceFlag = flags >> 1 & 1;
    request.saturationFlag = flags >> 2 & 1;
    request.brightnessFlag = flags >> 3 & 1;
    request.contrastFlag = flags >> 4 & 1;
    request.sharpnessFlag = flags >> 5 & 1;
    request.shadows = flags >> 6 & 1 ? 20 : 0;
    // Not zero, so that a step whose flag is off still has something to correct, which the later
    // measurements must see.
    request.red = 3;
    request.saturation = 12;
    request.brightness = 15;
    request.whiteLevel = 240;
    request.blackLevel = 12;
    return request;
}

}  // namespace

TEST(AutoFixAnalysis, MeasuresWhatEarlierCorrectionsLeave) {
    for (const uint32_t colorId : {kColorBgr24, kColorRgba32, kColorRgb565})
        for (int flags = 0; flags < 128; ++flags) {
            const PaddedBitmap picture = photo(colorId);
            // before stays as it is: fixStepByStep needs the original for the levels, and at the
            // end it shows that the call left picture alone.
            PaddedBitmap before = photo(colorId), corrected = photo(colorId);
            MIPAutoFixParam request = requestOf(flags), expectedRequest = request;
            MIPAutoFixResult result = {}, expected = {};
            ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
            fixStepByStep(before.bitmap, corrected, expectedRequest, expected);
            EXPECT_TRUE(areEqual(request, expectedRequest)) << flags;
            EXPECT_TRUE(areEqual(result, expected)) << flags;
            ASSERT_TRUE(picture == before);
        }
}

TEST(AutoFixAnalysis, FindsWhatADarkPhotoNeeds) {
    for (const uint32_t color : {kColorBgr24, kColorYuvPlanar22, kColorNv21}) {
        const PaddedBitmap picture = photo(color);
        MIPAutoFixParam request = {};
        request.balanceFlag = request.brightnessFlag = 1;
        MIPAutoFixResult result = {};
        ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
        EXPECT_GT(result.blue, result.red);
        EXPECT_GT(result.brightness, 0);

        const PaddedBitmap fixed = changedBy(sample(kEffectAutoFix, result), picture);
        const auto meanOf = [](const PaddedBitmap& of, int plane, int byte, int32_t left, int32_t right) {
            double sum = 0;
            for (int32_t y = 0; y < 66; ++y)
                for (int32_t x = left; x < right; ++x) sum += planesAt(of, x, y).plane[plane][byte];
            return sum / 66 / (right - left);
        };
        // The dark part, from column 20 on. The comparison serves as the byte index: 1 is green in
        // BGR, 0 is luma in YUV.
        const auto light = [&](const PaddedBitmap& of) { return meanOf(of, 0, color == kColorBgr24, 20, 71); };
        // The cast is read off the bright greys. For BGR it is how far red exceeds blue, such as
        // 176 / 151 - 1 = 0.17. For YUV it is how far U lies below 128, at first 12 to 16.
        const auto yellow = [&](const PaddedBitmap& of) {
            return color == kColorBgr24 ? meanOf(of, 0, 2, 0, 20) / meanOf(of, 0, 0, 0, 20) - 1
                                        : 128 - meanOf(of, 1, 0, 0, 20);
        };
        EXPECT_GT(light(fixed), 1.3 * light(picture)) << std::hex << color;
        EXPECT_LT(yellow(fixed), 0.9 * yellow(picture)) << std::hex << color;
    }
}

// Photos that use the range from black to white, with everything switched on.
TEST(AutoFixAnalysis, LeavesGoodPhotosAlone) {
    using Color = std::array<int, 3>;
    struct Case {
        const char* why;
        Color dark, bright;
        int bend;  // how many of the pixels are dark
    };
    constexpr Case kCases[] = {
        {"greys", {5, 5, 5}, {250, 250, 250}, 1},
        {"a dark room with a lamp", {0, 0, 0}, {250, 250, 250}, 4},
        {"a blue sky", {5, 20, 40}, {70, 150, 250}, 1},
        {"red cloth", {10, 0, 0}, {240, 20, 40}, 2},
    };
    for (const Case& c : kCases) {
        // With 201 columns x / 200.0 runs from exactly 0 to 1, so both end colours occur. With a
        // bend of 4, column 100 of the dark room gets 250 / 16, cut to 15.
        const PaddedBitmap picture(kColorRgb24, 201, 64);
        for (int x = 0; x <= 200; ++x)
            for (int y = 0; y < 64; ++y)
                for (size_t k = 0; k < 3; ++k)
                    planesAt(picture, x, y).plane[0][k] =
                        static_cast<uint8_t>(c.dark[k] + (c.bright[k] - c.dark[k]) * std::pow(x / 200.0, c.bend));
        MIPAutoFixParam request = requestOf(63);
        MIPAutoFixResult result = {};
        ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
        const PaddedBitmap fixed = changedBy(sample(kEffectAutoFix, result), picture);
        for (const int32_t x : {0, 50, 100, 150, 200})
            for (int k = 0; k < 3; ++k)
                EXPECT_NEAR(planesAt(fixed, x, 9).plane[0][k], planesAt(picture, x, 9).plane[0][k], 12)
                    << c.why << ' ' << x << ' ' << k;
    }
}

// In the record the levels of red come first, in pictures that of red or blue.
TEST(AutoFixAnalysis, StretchesTheChannelThatNeedsIt) {
    for (const uint32_t color : {kColorRgb24, kColorBgr24}) {
        const int red = color == kColorRgb24 ? 0 : 2;
        const PaddedBitmap picture(color, 81, 80);
        for (int32_t y = 0; y < 80; ++y)
            for (int32_t x = 0; x < 81; ++x) {
                uint8_t* const at = planesAt(picture, x, y).plane[0];
                // Byte 2 - red is blue. Green and blue run to 255, red only to 210: at x = 40 they
                // are 127 and 105. The levels have to bring red up to the others.
                at[1] = at[2 - red] = static_cast<uint8_t>(x * 255 / 80);
                at[red] = static_cast<uint8_t>(x * 210 / 80);
            }
        MIPAutoFixParam request = requestOf(1);
        // Cleared, as the caller's values are applied even without their flags and would hide what
        // the levels do.
        request.red = request.saturation = request.brightness = request.whiteLevel = request.blackLevel = 0;
        MIPAutoFixResult result = {};
        ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
        const PaddedBitmap fixed = changedBy(sample(kEffectAutoFix, result), picture);
        for (const int32_t x : {0, 20, 40, 60, 80})
            for (int k = 0; k < 3; ++k) EXPECT_NEAR(planesAt(fixed, x, 9).plane[0][k], x * 255 / 80, 4) << k;
    }
}

TEST(AutoFixAnalysis, TreatsBothYuvLayoutsAlike) {
    const PaddedBitmap planar = photo(kColorYuvPlanar22), nv21 = photo(kColorNv21 | kYuvBt601Full);
    MIPAutoFixParam request = requestOf(0x7F), same = request;
    MIPAutoFixResult result = {}, sameResult = {};
    ASSERT_EQ(MIP_GetAutoFixPara(&planar.bitmap, &request, &result), kOk);
    ASSERT_EQ(MIP_GetAutoFixPara(&nv21.bitmap, &same, &sameResult), kOk);
    EXPECT_TRUE(areEqual(request, same));
    EXPECT_TRUE(areEqual(result, sameResult));
    EXPECT_GT(result.blue, result.red);
    EXPECT_GT(result.brightness, 0);
    const PaddedBitmap fixed = changedBy(sample(kEffectAutoFix, result), planar),
                       fixedPairs = changedBy(sample(kEffectAutoFix, result), nv21);
    // planesAt hides whether U and V are apart or in pairs, so the same pixel can be compared
    // plane by plane.
    for (int p = 0; p < 3; ++p)
        for (int32_t y = 0; y < 66; ++y)
            for (int32_t x = 0; x < 71; ++x)
                ASSERT_EQ(*planesAt(fixed, x, y).plane[p], *planesAt(fixedPairs, x, y).plane[p]) << p;
    // Levels are for packed RGB only.
    EXPECT_EQ(result.levelsFlag, 1);
    // The flag is passed through, but YuvPhoto measures no levels, so the gain keeps the zero it
    // started with.
    EXPECT_EQ(result.redGain, 0);
}

TEST(AutoFixAnalysis, LimitsTheResultOnly) {
    const PaddedBitmap picture = photo(kColorBgr24);
    MIPAutoFixParam request = {};
    // Without flags nothing is measured, so each of these values goes straight to its limit in the
    // result: 300 ends at 100 and 600 at 511.
    request.red = 300;
    request.blue = -300;
    request.brightness = -1000;
    request.whiteLevel = 600;
    request.blackLevel = -300;
    request.sharpness = 101;
    const MIPAutoFixParam before = request;
    MIPAutoFixResult result = {};
    ASSERT_EQ(MIP_GetAutoFixPara(&picture.bitmap, &request, &result), kOk);
    EXPECT_TRUE(areEqual(request, before));
    const int32_t found[] = {result.red,        result.blue,       result.brightness,
                             result.whiteLevel, result.blackLevel, result.sharpness};
    const int32_t expected[] = {100, -100, -100, 511, -256, 100};
    for (int i = 0; i < 6; ++i) EXPECT_EQ(found[i], expected[i]) << i;
}

TEST(AutoFixAnalysis, RefusesOthers) {
    const PaddedBitmap halved(kColorYuvPlanar21, 8, 8), gray(kColorGray8, 8, 8);
    // A supported format without rows or planes, so it fails for its pixels and not for its
    // format.
    const MBITMAP empty = {kColorBgr24, 8, 0, {24, 0, 0}, {}};
    MIPAutoFixParam request = requestOf(0x7F);
    const MIPAutoFixParam before = request;
    MIPAutoFixResult result = {}, untouched = {};
    EXPECT_EQ(MIP_GetAutoFixPara(&halved.bitmap, &request, &result), kUnsupported);
    EXPECT_EQ(MIP_GetAutoFixPara(&gray.bitmap, &request, &result), kUnsupported);
    EXPECT_EQ(MIP_GetAutoFixPara(&empty, &request, &result), kBadArgument);
    EXPECT_EQ(MIP_GetAutoFixPara(nullptr, &request, &result), kBadArgument);
    // The checks come before the first write, so a refused call leaves both records alone.
    EXPECT_TRUE(areEqual(request, before));
    EXPECT_TRUE(areEqual(result, untouched));
}

/*
 * Sends single pixels through the partial colour and HSL effects and compares them with worked-out
 * results. Each case names its reason and gives the record, the pixel before and after, and a
 * colour format where it is YUV. Many cases sit on a limit: saturation 256, hue 300, extreme
 * tolerances and range numbers that do not exist.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(PartialColour, KeepsWhatIsNearTheChosenOnes) {
    // The record holds only a pointer to these bytes, so they are static and outlive the lambda's
    // call. The dark red has saturation 256, and the magenta has hue 300, since blue wins a tie
    // with red.
    static constexpr uint8_t kRed[] = {255, 0, 0}, kTwo[] = {0, 0, 255, 255, 0, 0}, kDark[] = {128, 0, 0},
                             kMagenta[] = {128, 0, 128};
    const auto keep = [](const uint8_t* colors, int32_t count, int32_t tolerance) {
        return sample(kEffectPartialColor, MIPPartialColorParam{colors, count, tolerance});
    };
    // Without tolerance, saturation may differ by 255 * 11 / 60 = 46. The pale red has about half
    // the saturation of the chosen one and becomes grey. The largest tolerance puts even the inner
    // limit beyond all hues.
    expectChanges({
        {"the chosen one", keep(kRed, 1, 0), {255, 0, 0}, {255, 0, 0}},
        {"another hue", keep(kRed, 1, 0), {0, 255, 0}, {149, 149, 149}},
        {"too pale", keep(kRed, 1, 0), {255, 128, 128}, {165, 165, 165}},
        {"grey", keep(kRed, 1, 0), {77, 77, 77}, {77, 77, 77}},
        {"one of two", keep(kTwo, 2, 0), {255, 0, 0}, {255, 0, 0}},
        {"nothing chosen", keep(nullptr, 0, 0), {255, 0, 0}, {76, 76, 76}},
        {"a saturation of 256", keep(kDark, 1, 0), {128, 0, 0}, {128, 0, 0}},
        {"a hue of 300", keep(kMagenta, 1, 0), {64, 0, 64}, {64, 0, 64}},
        // Hue 19 lies 4 degrees beyond the inner 15, and fades by 4 x 68 of 1024 towards 126.
        {"fading", keep(kRed, 1, 40), {255, 85, 0}, {221, 96, 34}},
        {"less than no tolerance", keep(kRed, 1, -999), {255, 0, 0}, {255, 0, 0}},
        {"any tolerance", keep(kRed, 1, INT32_MAX), {3, 200, 9}, {3, 200, 9}},
        {"YUV stays as it was", keep(kRed, 1, 0), {76, 85, 255}, {76, 85, 255}, kColorNv21},
        {"YUV becomes grey", keep(kRed, 1, 0), {149, 43, 21}, {149, 128, 128}, kColorNv21},
    });
}

TEST(PartialColour, RefusesColoursThatAreNotThere) {
    // Null with a count of 0 is allowed, as the case with nothing chosen shows.
    for (const int32_t count : {-1, 1})
        EXPECT_EQ(answerTo(sample(kEffectPartialColor, MIPPartialColorParam{nullptr, count, 0})), kBadArgument)
            << count;
}

TEST(HslColour, ChangesOneRange) {
    const auto given = [](uint32_t range, int32_t hue, int32_t saturation, int32_t lightness) {
        return sample(kEffectHslColor, MIPHslColorParam{range, hue, saturation, lightness});
    };
    // With all amounts at 0 a pixel in the range still goes to HSV and back, which explains the
    // grey that loses 1. For the blue, hue 230 is place 70 of a range that starts at 160: it bends
    // to 41, and -29 * 60 / 70 = -24 leaves place 46, or hue 206.
    expectChanges({
        {"another range", given(kHueGreens, 100, 100, 100), {255, 0, 0}, {255, 0, 0}},
        {"no range", given(kHueMagentas + 1, 100, 100, 100), {255, 0, 0}, {255, 0, 0}},
        {"none below 0 either", given(UINT32_MAX, 100, 100, 100), {255, 0, 0}, {255, 0, 0}},
        {"rounded greys", given(kHueReds, 0, 0, 0), {200, 200, 200}, {200, 199, 199}},
        // Hue 355 becomes 9.
        {"red turns towards yellow", given(kHueReds, 30, 0, 0), {255, 0, 21}, {255, 37, 0}},
        // Hue 230 becomes 206.
        {"blue turns towards cyan", given(kHueBlues, -50, 0, 0), {0, 42, 255}, {0, 144, 255}},
        // Saturation 64 becomes 64 + 1020 x 46 / 1024.
        {"a stronger green", given(kHueGreens, 0, 60, 0), {207, 255, 191}, {173, 255, 145}},
        // 200 goes by 875 x 977 / 1024 / 1024 towards 157.
        {"a darker red", given(kHueReds, 0, 0, -40), {200, 0, 0}, {164, 0, 0}},
    });
}

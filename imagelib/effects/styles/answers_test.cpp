/*
 * Lists for each style the layouts it is expected to take, together with four yes-or-no answers,
 * and has expectAnswers check them all.
 */
#include "imagelib/effects/test_answers.h"

TEST(Styles, TakeTheirLayouts) {
    using enum Answers::Layouts;
    // Rows that look alike can differ by one flag: kEffectNostalgic lacks the kJpeg420 that
    // kEffectVintage has. The toy camera is the only row with a true answer, and the reversal film
    // the only one that names k32.
    constexpr Answers kCases[] = {
        {kEffectNostalgic, k24 | k420 | kNv21, false, false, false, false},
        {kEffectVintage, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectDeepBlackAndWhite, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectVintageBlackAndWhite, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectColdBlue, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectGothic, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectPurple, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectCurveBrightness, k24 | kNv21, false, false, false, false},
        {kEffectToyCamera, kRgb | kYuv, true, false, false, false},
        {kEffectInstantPhoto, k24 | k565 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectPop, k24 | k420 | kNv21, false, false, false, false},
        {kEffectSunset, k24 | k420 | kNv21, false, false, false, false},
        {kEffectSunny, k24 | k420 | kNv21, false, false, false, false},
        {kEffectReversalFilm, k24 | k32, false, false, false, false},
    };
    expectAnswers(kCases);
}

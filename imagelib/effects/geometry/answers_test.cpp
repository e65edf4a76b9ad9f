/*
 * Lists for each geometry effect the layouts that it takes and four yes-or-no answers, and leaves
 * the checking to expectAnswers. The first five take all layouts; the others take named sets
 * joined by `|`, and only the block mosaic adds kJpeg420.
 */
#include "imagelib/effects/test_answers.h"

TEST(GeometryEffects, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {kEffectWarping, kAll, true, true, true, false},
        {kEffectMirror, kAll, true, true, true, true},
        {kEffectMosaic, kAll, true, true, true, false},
        {kEffectStraighten, kAll, true, true, true, false},
        {kEffectJitter, kAll, false, false, false, false},
        {kEffectKaleidoscope, k24 | k420 | kNv21, false, false, false, false},
        {kEffectFisheye, k24 | k420 | kNv21, false, false, false, false},
        {kEffectMagnifier, k24 | k420 | kNv21, false, false, false, false},
        {kEffectFourColorPoster, k24 | k420 | kNv21, false, false, false, false},
        {kEffectBlockMosaic, k24 | k420 | kJpeg420 | kNv21, true, true, true, false},
    };
    expectAnswers(kCases);
}

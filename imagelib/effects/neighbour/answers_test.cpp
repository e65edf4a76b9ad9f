#include "imagelib/effects/test_answers.h"

TEST(Neighbours, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {kEffectSharpen, kAll, true, true, true, false},
        {kEffectBlur, kAll, true, true, true, false},
        {kEffectFocus, kAll, true, true, true, false},
        {kEffectPencilSketch, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectDefinition, k24 | k32, false, false, false, false},
        {kEffectInk, kAll, true, true, true, false},
        {kEffectCartoon, kAll, true, true, true, false},
        {kEffectNewCartoon, k420 | kJpeg420 | k422 | kNv21, false, false, false, false},
        {kEffectMiniature, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectDespeckle, kRgb | kGray, true, false, true, false},
        {kEffectEmboss, kAll, true, true, true, false},
        {kEffectEdgeSketch, kAll, true, true, true, false},
        {kEffectOilPaint, kRgb, true, false, true, false},
        {kEffectWatercolor, kAll, true, false, false, false},
        {kEffectHighlightGlow, kRgb, false, false, false, false},
        {kEffectNewEmboss, k24 | k420 | kNv21, false, false, false, false},
    };
    expectAnswers(kCases);
}

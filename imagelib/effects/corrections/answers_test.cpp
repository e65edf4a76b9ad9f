/*
 * Lists which pixel layouts each correction effect takes, as flags joined together, along with
 * four yes-or-no answers per effect, and leaves the checking of the whole table to expectAnswers.
 */
#include "imagelib/effects/test_answers.h"

TEST(AutoEffects, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {kEffectStretchChannels, kRgb | kGray, true, false, true, true},
        {kEffectStretch, kRgb | kGray, true, false, true, true},
        {kEffectAutoColor, kRgb | kGray, true, false, true, true},
        {kEffectAutoExposure, kRgb, true, false, false, true},
        {kEffectWhiteBalance, kRgb, true, false, false, true},
        {kEffectDynamicLighting, kRgb, true, false, false, true},
        {kEffectAutoFix, kRgb | k420 | kJpeg420 | kNv21, false, false, false, false},
        {kEffectDenoise, k24 | k32 | k565 | kBgr565 | k444, false, false, false, false},
    };
    expectAnswers(kCases);
}

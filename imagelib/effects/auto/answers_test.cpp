/*
 * Hands a table of expected answers to the shared check expectAnswers; each row holds an effect's
 * number, the layouts it should take, joined by |, and four yes-or-no answers.
 */
#include "imagelib/effects/test_answers.h"

TEST(AutoEffects, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x1600, kRgb | kGray, true, false, true, true},
        {0x4500, kRgb | kGray, true, false, true, true},
        {0x4600, kRgb | kGray, true, false, true, true},
        {0x4700, kRgb, true, false, false, true},
        {0x4B00, kRgb, true, false, false, true},
        {0x4D00, kRgb, true, false, false, true},
        {0x5400, kAll, false, false, false, false},
        {0x5700, k24 | k32 | k565 | kBgr565 | k444, false, false, false, false},
    };
    expectAnswers(kCases);
}

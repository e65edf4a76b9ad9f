/*
 * Lists what the colour effects should answer about the layouts they take, and hands the whole
 * table to the shared check expectAnswers. A row pairs an effect's number with a set of layouts,
 * joined by |, and four flags, so a change to what an effect takes needs the same change in its
 * row.
 */
#include "imagelib/effects/test_answers.h"

TEST(ColourEffects, TakeTheirLayouts) {
    using enum Answers::Layouts;
    // Rows rise by number. The flags go by position alone, so two swapped ones still compile and
    // show up only when the check fails. The last flag is true up to 0x4A00 and false from 0x4E00
    // on.
    constexpr Answers kCases[] = {
        {0x1300, kRgb | kGray | kNv21, true, false, true, true},
        {0x1400, kRgb, true, false, false, true},
        {0x1700, kAll, true, true, true, true},
        {0x1800, kAll, true, true, true, true},
        {0x1900, kAll, false, false, false, true},
        {0x1F00, kRgb, true, false, false, true},
        {0x2100, kRgb | kGray, true, false, true, true},
        {0x2700, kRgb | kYuv, true, true, false, true},
        {0x2800, kAll, true, true, true, true},
        {0x2D00, kRgb, true, false, false, true},
        {0x2E00, kRgb, true, false, false, true},
        {0x2F00, kAll, true, true, true, true},
        {0x3000, kRgb | kGray, true, false, true, true},
        {0x3300, kRgb, true, false, false, true},
        {0x3C00, kRgb, true, false, false, true},
        {0x3D00, kRgb, true, false, false, true},
        {0x4800, kRgb, true, false, false, true},
        {0x4900, kRgb, true, false, false, true},
        {0x4A00, kAll, true, true, true, true},
        {0x4E00, kRgb, true, true, true, false},
        {0x5000, k24 | k420 | kNv21, true, false, false, false},
        {0x5800, k24 | k565 | k420 | kNv21, false, false, false, false},
        {0x6F00, k24 | k32, false, false, false, false},
        {0x7000, k24 | k32, false, false, false, false},
        {0x7100, k24 | k32, false, false, false, false},
        {0x7200, k24 | k32, false, false, false, false},
        {0x7300, k24 | k32 | kNv21, false, false, false, false},
        {0x7500, k24 | k32, false, false, false, false},
        {0x7600, k24 | k32, false, false, false, false},
        {0x7800, k24 | k32, false, false, false, false},
        {0x7900, k24 | k32, false, false, false, false},
    };
    expectAnswers(kCases);
}

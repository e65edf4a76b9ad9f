#include "imagelib/effects/test_answers.h"

TEST(Neighbours, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x1A00, kAll, true, true, true, false},
        {0x1B00, kAll, true, true, true, false},
        {0x3100, kAll, true, true, true, false},
        {0x6B00, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x7400, k24 | k32, false, false, false, false},
        {0x2C00, kAll, true, true, true, false},
        {0x3500, kAll, true, true, true, false},
        {0x7A00, k420 | kJpeg420 | k422 | kNv21, false, false, false, false},
        {0x5C00, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x1C00, kRgb | kGray, true, false, true, false},
        {0x1D00, kAll, true, true, true, false},
        {0x1E00, kAll, true, true, true, false},
        {0x2200, kRgb, true, false, true, false},
        {0x3F00, kAll, true, false, false, false},
        {0x5300, kRgb, false, false, false, false},
        {0x6D00, k24 | k420 | kNv21, false, false, false, false},
    };
    expectAnswers(kCases);
}

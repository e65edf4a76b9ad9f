#include "imagelib/effects/test_answers.h"

TEST(GeometryEffects, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x2500, kAll, true, true, true, false},
        {0x2A00, kAll, true, true, true, true},
        {0x4200, kAll, true, true, true, false},
        {0x4400, kAll, true, true, true, false},
        {0x5200, kAll, false, false, false, false},
        {0x5900, k24 | k420 | kNv21, false, false, false, false},
        {0x5A00, k24 | k420 | kNv21, false, false, false, false},
        {0x6500, k24 | k420 | kNv21, false, false, false, false},
        {0x6600, k24 | k420 | kNv21, false, false, false, false},
        {0x7B00, k24 | k420 | kJpeg420 | kNv21, true, true, true, false},
    };
    expectAnswers(kCases);
}

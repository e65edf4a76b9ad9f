#include "imagelib/effects/test_answers.h"

TEST(Styles, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x5E00, k24 | k420 | kNv21, false, false, false, false},
        {0x5F00, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6000, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6400, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6100, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6200, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6300, k24 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6A00, k24 | kNv21, false, false, false, false},
        {0x5100, kAll, true, false, false, false},
        {0x5B00, k24 | k565 | k420 | kJpeg420 | kNv21, false, false, false, false},
        {0x6800, k24 | k420 | kNv21, false, false, false, false},
        {0x6C00, k24 | k420 | kNv21, false, false, false, false},
        {0x6900, k24 | k420 | kNv21, false, false, false, false},
        {0x6E00, k24 | k32, false, false, false, false},
    };
    expectAnswers(kCases);
}

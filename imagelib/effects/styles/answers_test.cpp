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
    };
    expectAnswers(kCases);
}

#include "imagelib/effects/test_answers.h"

TEST(Neighbours, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x1A00, kAll, true, true, true, false},
        {0x1B00, kAll, true, true, true, false},
        {0x3100, kAll, true, true, true, false},
    };
    expectAnswers(kCases);
}

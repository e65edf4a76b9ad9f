#include "imagelib/effects/test_answers.h"

TEST(Neighbours, TakeTheirLayouts) {
    using enum Answers::Layouts;
    constexpr Answers kCases[] = {
        {0x1A00, kAll, true, true, true, false},
    };
    expectAnswers(kCases);
}

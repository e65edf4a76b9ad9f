/*
 * Checks the scale and the whole-pixel size of CalcFitInL in its integer form.
 */
#include "document/util/rects.h"

#include <gtest/gtest.h>

namespace ProjectEngine {
namespace {

TEST(Rects, FitInTakesTheSmallerRatio) {
    const struct {
        const char* why;
        __tag_size box, size, expected;
        double ratio;
    } cases[] = {{"the height decides", {100, 50}, {200, 200}, {50, 50}, 0.25},
                 {"the width decides, and sides are cut", {100, 500}, {400, 7}, {100, 1}, 0.25},
                 {"a line stays one pixel wide", {1, 1}, {1, 1000}, {1, 1}, 0.001},
                 {"nothing to fit", {100, 50}, {0, 10}, {0, 0}, 0}};
    for (const auto& c : cases) {
        // Starting from -1 shows that both outputs are written, even when nothing fits. In the
        // second case 7 * 0.25 = 1.75 is cut to 1.
        __tag_size out{-1, -1};
        double ratio = -1;
        CalcFitInL(c.box, c.size, out, &ratio);
        EXPECT_EQ(out, c.expected) << c.why;
        EXPECT_DOUBLE_EQ(ratio, c.ratio) << c.why;
    }
}

}  // namespace
}  // namespace ProjectEngine

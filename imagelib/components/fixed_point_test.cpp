/*
 * Compares multiplication with a second way of computing it on random pairs from a fixed seed,
 * then tries the other functions at chosen values and limits.
 */
#include "imagelib/components/fixed_point.h"

#include <gtest/gtest.h>

#include <random>

TEST(FixedPoint, MatchPlainArithmetic) {
    std::mt19937 random(5);
    for (int i = 0; i < 100000; ++i) {
        // Shifting by 0 to 31 bits mixes small operands with large ones, of either sign.
        const auto a = int32_t(random()) >> random() % 32, b = int32_t(random()) >> random() % 32;
        // The same in halves of 15 bits, as the editor's matrices were always computed.
        const auto highA = uint32_t(a >> 15), highB = uint32_t(b >> 15), lowA = a & 0x7FFFu, lowB = b & 0x7FFFu;
        // Unsigned terms may wrap, just as the narrowed product does.
        EXPECT_EQ(uint32_t(ZDK_Multiply(a, b)),
                  highA * lowB + lowA * highB + (highA * highB << 15) + (lowA * lowB >> 15));
    }
    EXPECT_EQ(ZDK_Divide(-32768, 65536), -16384);
    EXPECT_EQ(ZDK_Divide(-32768, 0), 0x7fffffff);
    EXPECT_EQ(ZDK_Divide(1, -3), -10922);
    EXPECT_EQ(ZDK_SQRT(0, 10000), 50);
    EXPECT_EQ(ZDK_SQRT(0x40000000, 0), 0x7fffffff);
    EXPECT_EQ(ZDK_LENTH(-30000, 40000), 50000);
    EXPECT_EQ(ZDK_LENTH(3, 4), 4);  // always even
}

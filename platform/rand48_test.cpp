/*
 * Checks the generator number by number against fixed values and the C library's own lrand48.
 */
#include "platform/rand48.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(Rand48, IsTheSequenceOfLibc) {
    Rand48 known(1);
    for (const int32_t expected : {89400484, 976015093, 1792756325}) EXPECT_EQ(known.next(), expected);

    for (const uint32_t seed : {0u, 12345u, 0x80000001u, 0xFFFFFFFFu}) {
        srand48(static_cast<int32_t>(seed));
        Rand48 ours(seed);
        for (int i = 0; i < 1000; ++i) ASSERT_EQ(ours.next(), lrand48()) << seed;
    }
}

TEST(Rand48, TestsReplaceTheClock) {
    Rand48::setSeedSource([] { return 1u; });
    EXPECT_EQ(Rand48().next(), 89400484);
    // The seed source is shared by the whole process: left at 1, it would seed later tests too.
    Rand48::setSeedSource(nullptr);
    EXPECT_NE(Rand48::seedSource()(), 1u);
}

/*
 * Checks jitter on tiny pictures worked out by hand, and on a tall one against a plain second
 * version of its pattern.
 */
#include "imagelib/effects/test_grays.h"

// With one row each distance is 0, so each line is a copy of the one above it, and the first line
// stays.
TEST(Jitter, MovesRowsOnly) {
    EXPECT_EQ(changedBy(sample(kEffectJitter, MIPJitterParam{1}), {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}, kColorBgr24),
              (Grays{{1, 2, 3}, {1, 2, 3}, {4, 5, 6}}));
    EXPECT_EQ(changedBy(sample(kEffectJitter, MIPJitterParam{1}), {{1}, {4}}), (Grays{{1}, {1}}));
}

TEST(Jitter, ShowsNoSeams) {
    constexpr int32_t kWidth = 40, kHeight = 150, kRows = 7;
    const PaddedBitmap source(kColorNv21, kWidth, kHeight);
    const Grays photo = graysOf(source);
    Grays expected = photo;
    uint32_t across = 50, down = 2596;
    const auto next = [](uint32_t& number) {
        number = number * 1664525 + 1;
        return static_cast<int32_t>(number >> 26) % kRows;
    };
    // Both sequences run through all 150 lines without a restart, so an effect that began its
    // pattern anew at an inner band would differ from there on. Rows above the picture count as
    // its first row.
    for (int32_t y = 0; y < kHeight; ++y)
        for (int32_t x = 0; x < kWidth; ++x) {
            const int32_t column = x + next(across) < kRows ? 0 : x, row = std::max(y - kRows + next(down), 0);
            expected[static_cast<size_t>(y)][static_cast<size_t>(x)] =
                photo[static_cast<size_t>(row)][static_cast<size_t>(column)];
        }
    EXPECT_EQ(graysOf(changedBy(sample(kEffectJitter, MIPJitterParam{kRows}), source)), expected);
}

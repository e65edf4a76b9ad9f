/*
 * Checks the glow on flat greys, on two colours and on a random photo that is worked out a second
 * time in plain code. The flat pictures pin down the curve and its threshold, the colours the way
 * to luma and back, and the photo the neighbours at the edges.
 */
#include <cmath>

#include "imagelib/effects/test_grays.h"

TEST(HighlightGlow, LightensSoftenedLights) {
    EXPECT_EQ(changedBy({kEffectHighlightGlow}, Grays{{192, 192}}, kColorRgb24), (Grays{{255, 255}}));
    // The least light that glows: 129 + 13 * 1. The 192 above would reach 192 + 13 * 8 = 296 and
    // is cut to 255.
    EXPECT_EQ(changedBy({kEffectHighlightGlow}, Grays{{129, 129}}, kColorRgb24), (Grays{{142, 142}}));
    EXPECT_EQ(changedBy({kEffectHighlightGlow}, Grays{{128}}, kColorRgb24), Grays{{128}});
    EXPECT_EQ(changedBy({kEffectHighlightGlow}, Grays{{129, 129}}, kColorRgba32), (Grays{{142, 142}}));
}

TEST(HighlightGlow, KeepsColours) {
    const auto glowing = [](const Color& color) {
        return colorAt(changedBy({kEffectHighlightGlow}, flatPicture(kColorBgr24, color)), 1, 1);
    };
    // Truncated on the way to luma and back.
    EXPECT_EQ(glowing({50, 100, 200}), (Color{48, 100, 199}));
    // Luma 191 becomes 255, U is -35 and V is 42.
    EXPECT_EQ(glowing({120, 180, 240}), (Color{183, 244, 255}));
}

TEST(HighlightGlow, ShowsNoSeams) {
    constexpr size_t kWidth = 40, kHeight = 150;
    // A fixed seed gives the same photo in each run.
    std::mt19937 random(1);
    Grays photo(kHeight, std::vector<int32_t>(kWidth)), expected = photo;
    for (auto& row : photo)
        for (int32_t& value : row) value = static_cast<int32_t>(random() % 256);
    for (size_t y = 0; y < kHeight; ++y)
        for (size_t x = 0; x < kWidth; ++x) {
            const int32_t own = photo[y][x], above = y ? photo[y - 1][x] : own,
                          below = y + 1 < kHeight ? photo[y + 1][x] : own;
            // Columns are mirrored at the sides, so left of column 0 lies column 1. Rows aren't:
            // above the first and below the last one the pixel itself counts again.
            const int32_t left = photo[y][x ? x - 1 : 1], right = photo[y][x + 1 < kWidth ? x + 1 : x - 1];
            const int32_t soft = (above + below + 2 * own + left + right) / 6;
            expected[y][x] = soft > 128 ? std::min(soft + static_cast<int32_t>(13 * std::sqrt(soft - 128)), 255) : own;
        }
    EXPECT_EQ(changedBy({kEffectHighlightGlow}, photo, kColorRgb24), expected);
}

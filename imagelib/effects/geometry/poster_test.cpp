/*
 * Checks the four-colour poster on a small gray photo with one light pixel that counts, in RGB and
 * YUV layouts, and then that parts of a photo give no output. The expected colours are those of
 * scheme 1.
 */
#include "imagelib/effects/test_grays.h"

TEST(Poster, ShowsLightPixelsInFourColours) {
    Grays photo(4, std::vector<int32_t>(8, 100));
    // Just above the threshold of 100, while its neighbours lie exactly on it and must stay black.
    // Column 4 of row 2 shrinks to column 2 of row 1, and the other copies lie 4 columns or 2 rows
    // further.
    photo[2][4] = 101;
    photo[3][5] = 255;  // every second row and column is seen
    for (const uint32_t color : {kColorRgb24, kColorBgr24, kColorYuvPlanar22, kColorNv21}) {
        const PaddedBitmap poster =
            changedBy(sample(kEffectFourColorPoster, MIPPosterParam{1, 100}), pictureOf(photo, color));
        const bool isRgb = poster.layout.planes == 1;
        const auto pixelAt = [&](int32_t x, int32_t y) {
            const MIPPlanes at = planesAt(poster, x, y);
            if (!isRgb) return std::vector<int>{*at.plane[0], *at.plane[1], *at.plane[2]};
            std::vector<int> pixel(at.plane[0], at.plane[0] + 3);
            if (color == kColorBgr24) std::reverse(pixel.begin(), pixel.end());
            return pixel;
        };
        using P = std::vector<int>;
        EXPECT_EQ(pixelAt(2, 1), isRgb ? P({214, 0, 110}) : P({76, 147, 226}));
        EXPECT_EQ(pixelAt(6, 1), isRgb ? P({23, 227, 245}) : P({168, 172, 24}));
        EXPECT_EQ(pixelAt(2, 3), isRgb ? P({255, 222, 131}) : P({221, 77, 151}));
        EXPECT_EQ(pixelAt(6, 3), isRgb ? P({182, 250, 53}) : P({207, 41, 109}));
        EXPECT_EQ(pixelAt(0, 0), isRgb ? P({0, 0, 0}) : P({0, 128, 128}));
        EXPECT_EQ(pixelAt(4, 2), isRgb ? P({0, 0, 0}) : P({0, 128, 128}));
    }
}

TEST(Poster, NeedsTheWholePhoto) {
    const PaddedBitmap photo(kColorRgb24, 8, 6);
    MIPHandle handle = nullptr;
    // Scheme 9 doesn't exist, but creating the effect still succeeds, because setup replaces it by
    // scheme 0.
    ASSERT_EQ(create(sample(kEffectFourColorPoster, MIPPosterParam{9, 0}), kColorRgb24, {8, 6}, &handle), kOk);
    const MIPPlanes planes = planesAt(photo, 0, 0);
    for (const effects::Rect part : {effects::Rect{0, 0, 8, 5}, {0, 0, 7, 6}, {1, 0, 8, 6}, {0, 1, 8, 6}}) {
        effects::Rect given = part;
        EXPECT_EQ(MIPProcess(handle, &planes, &planes, &given), kOk);
        // Too small a part isn't an error: the call succeeds and hands back an empty rectangle.
        EXPECT_TRUE(given.left == given.right || given.top == given.bottom) << part.left << ", " << part.right;
    }
    MIPDestroy(handle);
}

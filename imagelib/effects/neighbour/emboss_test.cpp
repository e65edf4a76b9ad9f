/*
 * Checks both emboss effects on slopes, flat colours and a slope with bright spots. The slope
 * makes the difference to any partner easy to foretell, flat pictures show the tone of no relief,
 * and the spots show which diagonals are repeated at the edges.
 */
#include "imagelib/effects/test_grays.h"

namespace {

// Light that grows by 10 for each column, and by 1 for each row.
Grays slope(int32_t width, int32_t height) {
    Grays rows(static_cast<size_t>(height));
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) rows[static_cast<size_t>(y)].push_back(10 * x + y);
    return rows;
}

}  // namespace

TEST(Emboss, ComparesWithThePixelBelowAndRight) {
    for (const uint32_t color : {kColorGray8, kColorNv21, kColorYuvPlanar11, kColorRgba32}) {
        const Grays relief = changedBy(sample(kEffectEmboss, MIPEmbossParam{2, 1}), slope(6, 5), color);
        // Two pixels right and two down the slope has grown by 2 * 10 + 2 = 22.
        EXPECT_NEAR(relief[1][1], 128 - 22, 1);
        // Column 6 doesn't exist, so column 5 serves as the partner: 10 for the column and 2 for
        // the rows make 12. In the last corner the pixel is its own partner and 128 remains.
        EXPECT_NEAR(relief[1][4], 128 - 12, 1) << "the last column goes on";
        EXPECT_NEAR(relief[4][5], 128, 1);
    }
}

TEST(Emboss, ColoursMoveWithTheirLight) {
    // The luma of this one is 124.
    const PaddedBitmap relief =
        changedBy(sample(kEffectEmboss, MIPEmbossParam{1, 0}), flatPicture(kColorBgra32, {50, 100, 200}));
    EXPECT_EQ(colorAt(relief, 1, 1), (Color{54, 104, 204}));
}

TEST(NewEmboss, GivesFlatPicturesItsMiddleTone) {
    // 128 is 91 on the first curve, and that is 112, 126 and 82 on the others.
    const SampleRecord record = sample(kEffectNewEmboss, MIPNewEmbossParam{2});
    // At a depth of 2 the mean is a single pixel and the reciprocal exactly 1024, so flat light
    // gives 128 without loss.
    EXPECT_EQ(colorAt(changedBy(record, flatPicture(kColorRgb24, {9, 9, 9})), 2, 2), (Color{112, 126, 82}));
    const PaddedBitmap relief = changedBy(record, flatPicture(kColorNv21, {9, 9, 9}));
    const MIPPlanes pixel = planesAt(relief, 2, 2);
    EXPECT_EQ((Color{*pixel.plane[0], *pixel.plane[1], *pixel.plane[2]}), (Color{116, 108, 124}));
}

TEST(NewEmboss, RepeatsItsLastWholeDiagonals) {
    // Twelve columns and nine rows at a depth of 4 put the last whole diagonal at column 7 and row
    // 4, which is where one of the bright spots lies.
    Grays photo = slope(12, 9);
    photo[2][3] = photo[4][7] = photo[5][8] = 255;
    for (const uint32_t color : {kColorRgb24, kColorNv21, kColorYuvPlanar22}) {
        const Grays relief = changedBy(sample(kEffectNewEmboss, MIPNewEmbossParam{4}), photo, color);
        EXPECT_NE(relief[4], relief[3]);
        for (size_t y = 5; y < 9; ++y) EXPECT_EQ(relief[y], relief[4]);
        for (const auto& row : relief)
            for (size_t x = 8; x < 12; ++x) EXPECT_EQ(row[x], row[7]);
        // A depth of 9 equals the height, which is already too much.
        EXPECT_EQ(changedBy(sample(kEffectNewEmboss, MIPNewEmbossParam{9}), photo, color), photo) << "no diagonal fits";
    }
}

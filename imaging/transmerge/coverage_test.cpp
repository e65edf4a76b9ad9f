/*
 * Checks the 8-bit coverage masks that RasterPoly4 draws for a transformed rectangle. Small cases
 * compare bytes worked out by hand, and random affine matrices are checked by properties: the
 * values add up to the transformed area, pixels wholly inside are full, and a clipped drawing
 * equals the unclipped one. MatrixInvert and TransformDPoint give an independent way back from a
 * pixel to the rectangle.
 */
#include <gtest/gtest.h>

#include "imaging/transmerge/test_layers.h"

using namespace TRANSMERGE;

TEST(Coverage, OfAnUprightRectangle) {
    GuardedLayer mask(8, {-1, -1, 5, 4});
    mask.fill(9);
    const __tag_rect rect = {0, 0, 3, 2}, clip = {0, 0, 5, 4};
    // The rectangle now covers 0.25 to 3.25 across and 0.5 to 2.5 down, so its first column is
    // covered by 0.75, its last by 0.25, and its upper and lower rows by half. Values are
    // truncated: 0.75 * 0.5 * 255 = 95.6 gives 95.
    const TMATRIX matrix = shifted(0.25, 0.5);
    ASSERT_EQ(RasterPoly4(&mask, &rect, &matrix, &clip), &mask);
    // The table starts at (-1, -1): its first row and column lie outside the clip and keep the 9,
    // while uncovered pixels within the clip become 0.
    const uint8_t expected[5][6] = {{9, 9, 9, 9, 9, 9},
                                    {9, 95, 127, 127, 31, 0},
                                    {9, 191, 255, 255, 63, 0},
                                    {9, 95, 127, 127, 31, 0},
                                    {9, 0, 0, 0, 0, 0}};
    for (int y = 0; y < 5; ++y)
        for (int x = 0; x < 6; ++x) EXPECT_EQ(*mask.at(x - 1, y - 1), expected[y][x]) << x << ", " << y;
}

// The triangle's pieces of a column are truncated each by itself.
TEST(Coverage, OfASlantedSide) {
    const __tag_rect rect = {0, 0, 10, 4}, row = {0, 1, 12, 2};
    // Sides that move two columns to the right in each row. In this one the left side runs from 2.5 to 4.5.
    const TMATRIX matrix = {1, 0, 0, 2, 1, 0, 0.5, 0, 1};
    GuardedLayer mask(8, row);
    ASSERT_TRUE(RasterPoly4(&mask, &rect, &matrix, &row));
    // Columns 2 to 4 are covered by 0.0625, 0.5 and 0.9375. The last consists of 0.4375 and 0.5,
    // truncated to 111 and 127, which makes 238 and not 239.
    const std::vector<uint8_t> expected = {0, 0, 15, 127, 111 + 127, 255, 255, 255, 255, 255, 255, 255};
    EXPECT_EQ(std::vector<uint8_t>(mask.bytes().begin(), mask.bytes().end()), expected);
}

TEST(Coverage, AddsUpToTheArea) {
    std::mt19937 random(5);
    std::uniform_real_distribution<double> unit(-1, 1);
    int turnedOnes = 0;
    for (int round = 0; round < 200; ++round) {
        const __tag_rect rect = {-int32_t(random() % 30), -int32_t(random() % 30), 1 + int32_t(random() % 40),
                                 1 + int32_t(random() % 40)};
        const TMATRIX matrix = {2 * unit(random),  2 * unit(random),  0, 2 * unit(random), 2 * unit(random), 0,
                                20 * unit(random), 20 * unit(random), 1};
        LAYER* const mask = RasterPoly4(nullptr, &rect, &matrix, nullptr);
        ASSERT_TRUE(mask);
        // An affine matrix scales areas by the size of its determinant, which is negative for
        // mirroring ones.
        const double expected =
            std::fabs(MatrixDeterminant(&matrix)) * (rect.right - rect.left) * (rect.bottom - rect.top);
        TMATRIX inverse;
        MatrixInvert(&inverse, &matrix);
        double sum = 0;
        int border = 0;
        for (int32_t y = mask->rect.top; y < mask->rect.bottom; ++y)
            for (int32_t x = mask->rect.left; x < mask->rect.right; ++x) {
                const uint8_t coverage = *pixelAt(*mask, x, y);
                sum += coverage;
                border += coverage > 0 && coverage < 255;
                int inside = 0;
                // The shape is convex, so a pixel whose four corners all lead back into the
                // rectangle lies wholly inside and must be exactly 255.
                for (int corner = 0; corner < 4; ++corner) {
                    const DPOINT point = {x + corner % 2 + 0.0, y + corner / 2 + 0.0};
                    DPOINT origin;
                    TransformDPoint(&point, &inverse, &origin);
                    inside += origin.x >= rect.left && origin.x <= rect.right && origin.y >= rect.top &&
                              origin.y <= rect.bottom;
                }
                ASSERT_TRUE(inside < 4 || coverage == 255) << "round " << round;
            }
        // Rounding matters only for partly covered pixels, so the allowance grows with their
        // number.
        EXPECT_NEAR(sum / 255, expected, 3.0 / 255 * (border + 1)) << "round " << round;
        turnedOnes += border > 20;

        // A clip shows the same pixels, and what lies beside it stays.
        const __tag_rect clip = {mask->rect.left + 3, mask->rect.top + 2, mask->rect.right - 4, mask->rect.bottom + 3};
        GuardedLayer part(8, {mask->rect.left - 5, mask->rect.top - 5, mask->rect.right, mask->rect.bottom});
        part.fill(77);
        if (!isEmpty(clip)) {
            ASSERT_TRUE(RasterPoly4(&part, &rect, &matrix, &clip));
            for (int32_t y = part.rect.top; y < part.rect.bottom; ++y)
                for (int32_t x = part.rect.left; x < part.rect.right; ++x) {
                    const bool drawn = x >= clip.left && x < clip.right && y >= clip.top && y < clip.bottom;
                    // The mask is read only for drawn pixels, because part begins to the left of
                    // it and above it, where pixelAt would leave its data.
                    ASSERT_EQ(*part.at(x, y), drawn ? *pixelAt(*mask, x, y) : 77) << x << ", " << y;
                }
        }
        DestroyLayer(mask);
    }
    // Guards the test itself: more than half of the rounds must have had over 20 partly covered
    // pixels.
    EXPECT_GT(turnedOnes, 100);
}

TEST(Coverage, SaysWhenNothingIsThere) {
    GuardedLayer mask(8, {0, 0, 4, 4});
    const __tag_rect rect = {0, 0, 3, 2}, empty = {2, 0, 2, 2}, beside = {4, 0, 9, 4};
    EXPECT_FALSE(RasterPoly4(&mask, &empty, nullptr, nullptr));
    EXPECT_FALSE(RasterPoly4(&mask, &rect, nullptr, &beside));
}

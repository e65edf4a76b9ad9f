/*
 * Checks the matrix functions against values worked out by hand: the order of operations, exact
 * right angles, refusals, fixed point limits and the bounds of turned shapes. Most tests start
 * from identity() and compare all six entries with expectMatrix().
 */
#include "imagelib/bitmap/matrix.h"

#include <gtest/gtest.h>

#include "imagelib/pixels/color_id.h"

namespace {

DMatrix identity() {
    DMatrix matrix;
    DMatrix_Identify(&matrix);
    return matrix;
}

// With the default tolerance of 0 the entries must be equal; 0 and -0 count as equal.
void expectMatrix(const DMatrix& matrix, const DMatrix& expected, double tolerance = 0) {
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(matrix.m[i], expected.m[i], tolerance) << i;
}

}  // namespace

TEST(Matrix, AppliesOperationsInTheirOrder) {
    DMatrix matrix = identity();
    EXPECT_EQ(DMatrix_Scale(&matrix, 2, 3), kOk);
    EXPECT_EQ(DMatrix_Rotate(&matrix, 90), kOk);
    // Turning before scaling would give {0, -2, 0, 3, 0, 0} instead, so this pins the order.
    expectMatrix(matrix, {{0, -3, 0, 2, 0, 0}});
    EXPECT_EQ(DMatrix_Flip(&matrix, kFlipHorizontal), kOk);
    expectMatrix(matrix, {{0, 3, 0, 2, 0, 0}});
    const DMatrix move = {{1, 0, 10, 0, 1, 20}}, scale = {{2, 0, 0, 0, 2, 0}};
    DMatrix_MultiplyDirect(&matrix, &move);
    DMatrix_MultiplyDirect(&matrix, &scale);
    // The move comes before the scale, so its 10 and 20 are doubled as well.
    expectMatrix(matrix, {{0, 6, 20, 4, 0, 40}});
}

TEST(Matrix, RightAnglesAreExact) {
    for (const int32_t degrees : {90, 180, 270, -90, 360}) {
        DMatrix matrix = identity(), general = identity();
        DMatrix_Rotate(&matrix, degrees);
        // Ten turns by a tenth, such as 9 or 36 degrees, never meet the exact cases, so this
        // compares them with the sines and cosines. The tolerance covers the shortened pi.
        for (int i = 0; i < 10; ++i) DMatrix_Rotate(&general, degrees / 10);
        expectMatrix(matrix, general, 1e-6);
    }
    DMatrix full = identity();
    DMatrix_Rotate(&full, 360);
    EXPECT_NE(full.m[1], 0) << "placements that were stored depend on it";
}

TEST(Matrix, RefusesWhatItCannotDo) {
    DMatrix matrix = identity();
    EXPECT_EQ(DMatrix_Scale(&matrix, 0, 1), kBadArgument);
    EXPECT_EQ(DMatrix_Scale(&matrix, 1, -1), kBadArgument);
    EXPECT_EQ(DMatrix_Flip(&matrix, kFlipBoth), kBadArgument);
    EXPECT_EQ(DMatrix_Rotate(nullptr, 90), kBadArgument);
    // A refused operation must leave the matrix as it was.
    expectMatrix(matrix, identity());
}

TEST(Matrix, BecomesFixedPoint) {
    const DMatrix matrix = {{1.5, 70000, -0.00001, -70000, -1e300, 0.5}};
    MFixedMatrix fixed;
    MDMatrix2Matrix(&matrix, &fixed);
    // 1.5 * 32768 = 49152. 70000 is capped at 65535, while -70000 and -1e300 end at the lowest
    // integer. -0.00001 * 32768 is about -0.33 and is cut to 0, not rounded down to -1.
    const int32_t expected[6] = {49152, 0x7FFF8000, 0, INT32_MIN, INT32_MIN, 16384};
    for (int i = 0; i < 6; ++i) EXPECT_EQ(fixed.m[i], expected[i]) << i;
    DMatrix back;
    MMatrix2DMatrix(&fixed, &back);
    // The way back shows what the limits cost: the range is lopsided, from -65536 to 65535.
    expectMatrix(back, {{1.5, 65535, 0, -65536, -65536, 0.5}});
}

TEST(Matrix, TellsTheSizeOfTurnedPictures) {
    const struct {
        int32_t degrees;
        __tag_size size;
    } kCases[] = {{0, {100, 50}},   {90, {50, 100}}, {180, {100, 50}}, {270, {50, 100}},
                  {-90, {50, 100}}, {30, {112, 93}}, {45, {106, 106}}};
    for (const auto& c : kCases) {
        const __tag_size size = {100, 50};
        __tag_size turned;
        MGetImgSizeRotated(&size, c.degrees, &turned);
        EXPECT_EQ(turned, c.size) << c.degrees;
    }
}

TEST(Matrix, BoundsAnyQuad) {
    const DMatrix matrix = identity();
    // The corners are in no order, and the extremes come from different points: left from the
    // second, top from the fourth. Source and result are the same quad on purpose.
    MQuadRect quad = {{{3, 9}, {-2, 4}, {8, 1}, {0, 0}}};
    MCalcQuadWithDMatrix(&matrix, &quad, &quad);
    const MDPoint expected[4] = {{-2, 0}, {8, 0}, {-2, 9}, {8, 9}};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(quad.point[i].x, expected[i].x) << i;
        EXPECT_EQ(quad.point[i].y, expected[i].y) << i;
    }
    double distance = 0;
    MCalcDistance(&expected[0], &expected[3], &distance);
    // The diagonal of 10 by 9 is the root of 181.
    EXPECT_NEAR(distance, 13.4536, 0.0001);
}

/*
 * Checks rectangle arithmetic, matrix inversion and the identity test with numbers worked out by
 * hand, then how layers are created and copied. The cases dwell on the limits: values beyond 32
 * bits, rectangles that merely touch, singular matrices, and layers that are parts of wider
 * bitmaps.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstring>

#include "imaging/transmerge/test_layers.h"

using namespace TRANSMERGE;

TEST(Rectangles, RoundOutward) {
    struct Case {
        DRECT from;
        __tag_rect to;
    };
    // 2.0 stays where it is, while 3.2 goes up to 4. Values too large for an int32_t stop at its
    // limits instead of wrapping.
    for (const Case& c : {Case{{0.5, -0.5, 2.0, 3.2}, {0, -1, 2, 4}}, Case{{-1, -1, 1, 1}, {-1, -1, 1, 1}},
                          Case{{-1e300, -1e300, 1e300, 1e300}, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}}}) {
        __tag_rect rounded;
        DRect2Rect(&c.from, &rounded);
        EXPECT_EQ(rounded, c.to);
    }
}

TEST(Rectangles, SubtractOnlyWhatLeavesARectangle) {
    struct Case {
        const char* why;
        __tag_rect taken, rest;
        bool isEmpty;
    };
    const __tag_rect all = {0, 0, 10, 10};
    // Only the first two take a strip that spans all from side to side and reaches its edge.
    // Without a hole or a corner no rectangle would be left, so all stays whole.
    for (const Case& c : {Case{"the upper part", {0, 0, 10, 4}, {0, 4, 10, 10}, false},
                          Case{"the right part, and more", {7, -5, 20, 20}, {0, 0, 7, 10}, false},
                          Case{"a hole", {3, 3, 5, 5}, all, false}, Case{"a corner", {0, 0, 5, 5}, all, false},
                          Case{"beside it", {10, 0, 12, 10}, all, false}}) {
        __tag_rect rest = all;
        // rest is input and output at once, which RectSubtract has to bear.
        EXPECT_EQ(RectSubtract(&rest, &rest, &c.taken), c.isEmpty) << c.why;
        EXPECT_EQ(rest, c.rest) << c.why;
    }
    __tag_rect rest;
    EXPECT_TRUE(RectSubtract(&rest, &all, &all));
}

TEST(Rectangles, IntersectAndUnite) {
    __tag_rect out;
    const __tag_rect a = {0, 0, 4, 4}, beside = {4, 0, 8, 4}, point = {5, 5, 5, 5};
    EXPECT_FALSE(RectIntersect(&out, &a, &beside));
    // Rectangles that touch share no pixel, but the intersection is written all the same, without
    // width at x = 4.
    EXPECT_EQ(out, (__tag_rect{4, 0, 4, 4}));
    EXPECT_TRUE(RectUnion(&out, &a, &point));
    EXPECT_EQ(out, (__tag_rect{0, 0, 5, 5}));
}

TEST(Matrices, InverseLeadsBack) {
    const TMATRIX matrix = turned(37, 2.5, 0.3, 120, -45);
    TMATRIX inverse;
    MatrixInvert(&inverse, &matrix);
    const DPOINT point = {12.25, -7.5};
    DPOINT there, back;
    TransformDPoint(&point, &matrix, &there);
    TransformDPoint(&there, &inverse, &back);
    // The way there and back rounds at several steps, so the points need not be equal to the last
    // bit.
    EXPECT_NEAR(back.x, point.x, 1e-9);
    EXPECT_NEAR(back.y, point.y, 1e-9);
}

TEST(Matrices, SingularOnesStillHaveAnInverse) {
    // The determinant of these matrices is m4 itself, and m4 of the inverse is the bare factor
    // that MatrixInvert scales with.
    const auto scaleOfInverse = [](double m4) {
        const TMATRIX matrix = {1, 0, 0, 0, m4, 0, 0, 0, 1};
        TMATRIX inverse;
        MatrixInvert(&inverse, &matrix);
        return inverse.m4;
    };
    EXPECT_EQ(scaleOfInverse(0), 1e6);
    EXPECT_EQ(scaleOfInverse(-5e-7), -1e6);
    EXPECT_EQ(scaleOfInverse(0.25), 4);
}

TEST(Matrices, TinyDifferencesCountAsIdentity) {
    TMATRIX matrix = kIdentity;
    // Off by 5e-7, within the 1e-6 allowed; the 2e-6 in m6 below is not.
    matrix.m8 = 1.0000005;
    EXPECT_TRUE(IsMatrixIdentity(&matrix));
    matrix.m6 = 0.000002;
    EXPECT_FALSE(IsMatrixIdentity(&matrix));
}

TEST(Layers, RowsAreAsWideAsNeeded) {
    const __tag_rect rect = {0, 0, 10, 2};
    // Ten pixels of three bytes take 30, rounded up to 32 when no pitch is asked for. A pitch of
    // 40 holds the row and is kept.
    for (const auto& [requested, pitch] : {std::pair{0, 32}, {40, 40}}) {
        LAYER* const layer = CreateLayer(kColourLayer, 24, &rect, requested);
        ASSERT_TRUE(layer);
        EXPECT_EQ(layer->pitch, pitch);
        DestroyLayer(layer);
    }
}

TEST(Layers, RefuseWhatCannotBe) {
    const __tag_rect rect = {0, 0, 10, 2}, empty = {3, 0, 3, 2}, huge = {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
    // In turn: 12 bits are no whole bytes, a rectangle has no width, a size passes the limit, and
    // a negative pitch, read as unsigned, becomes too large.
    EXPECT_FALSE(CreateLayer(kColourLayer, 12, &rect, 0));
    EXPECT_FALSE(CreateLayer(kColourLayer, 24, &empty, 0));
    EXPECT_FALSE(CreateLayer(kColourLayer, 24, &huge, 0));
    EXPECT_FALSE(CreateLayer(kColourLayer, 24, &rect, -4));
}

// A view of a part of a bitmap ends before the bitmap's last row does.
TEST(Layers, CopyOnlyTheirOwnPixels) {
    std::mt19937 random(1);
    GuardedLayer part(24, {5, 5, 12, 9}, 30);
    part.fillRandomly(random);
    LAYER* const copy = CopyLayer(&part, nullptr);
    ASSERT_TRUE(copy);
    for (int32_t y = 5; y < 9; ++y) EXPECT_EQ(std::memcmp(pixelAt(*copy, 5, y), part.at(5, y), 21), 0);
    DestroyLayer(copy);

    GuardedLayer to(24, {8, 0, 20, 7});
    // Together with both layers this leaves columns 8 and 9 of row 6, although the clip reaches
    // far beyond them.
    const __tag_rect clip = {0, 6, 10, 30};
    CopyLayerData(&to, &part, &clip);
    int copied = 0;
    for (int32_t y = 0; y < 7; ++y)
        for (int32_t x = 8; x < 20; ++x) {
            const bool expected = y == 6 && x < 10;
            copied += expected;
            EXPECT_EQ(std::memcmp(to.at(x, y), expected ? part.at(x, y) : std::array<uint8_t, 3>().data(), 3), 0);
        }
    // Makes sure that the loop above did expect copied pixels and not just zeros.
    EXPECT_EQ(copied, 2);
}

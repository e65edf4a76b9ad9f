/*
 * Checks the placement matrices against fixed results and against each other. Random placements
 * are built, split and built again, and the two ways to invert must agree. Fixed cases pin the
 * direction of a turn, the rounding of boxes and what happens without an inverse. The last test
 * loads a photo inside nested, turned objects and compares the document's chain of matrices with
 * the renderer's.
 */
#include "document/matrix.h"

#include <numbers>
#include <random>

#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

constexpr double kPi = std::numbers::pi;

// The largest difference between two entries, so that one bound holds for all nine.
double distance(const Matrix& a, const Matrix& b) {
    double most = 0;
    for (int i = 0; i < 9; ++i) most = std::max(most, std::abs(a[i / 3][i % 3] - b[i / 3][i % 3]));
    return most;
}

}  // namespace

TEST(Matrix, IsSplitRebuiltAndInverted) {
    std::mt19937 random(1);
    const auto between = [&](double low, double high) { return low + (high - low) * (random() / 4294967296.0); };
    for (int i = 0; i < 1000; ++i) {
        // The fixed seed gives the same cases in each run. Every fifth one has an exact quarter
        // turn or none: i = 0 gives -pi/2, 5 gives 0 and 10 gives pi/2. Both scales stay clear of
        // 0, where there would be no inverse.
        const tagTransInfo parts{.dx = between(-100, 100),
                                 .dy = between(-100, 100),
                                 .rx = between(0.1, 100),
                                 .ry = between(0.1, 100),
                                 .rot = i % 5 ? between(-kPi, kPi) : (i / 5 % 3 - 1) * kPi / 2,
                                 .skew = i % 3 ? between(-1, 1) : 0,
                                 .flip = i % 2};
        const Matrix m = matrixOf(parts);
        const tagTransInfo split = partsOf(m);
        ASSERT_LT(distance(matrixOf(split), m), 1e-9) << i;
        ASSERT_EQ(split.flip, parts.flip) << i;
        ASSERT_NEAR(split.rx, parts.rx, 1e-9) << i;
        ASSERT_NEAR(split.rot, parts.rot, 1e-9) << i;
        ASSERT_NEAR(split.skew, parts.skew, 1e-9) << i;

        ASSERT_LT(distance(m * *inverseOf(m), defTMap), 1e-9) << i;
        double eliminated[9];
        for (int k = 0; k < 9; ++k) eliminated[k] = m[k / 3][k % 3];
        ASSERT_TRUE(InverseMatrix(eliminated, 3));
        for (int k = 0; k < 9; ++k) ASSERT_NEAR(eliminated[k], (*inverseOf(m))[k / 3][k % 3], 1e-9) << i;
    }
}

TEST(Matrix, TurnsCounterClockwiseAndQuartersAreExact) {
    const tagDPOINT right{1, 0};
    EXPECT_EQ((right * turning(90)).x, 0);
    EXPECT_EQ((right * turning(90)).y, -1);
    EXPECT_EQ(turning(-90), turning(270));
    EXPECT_EQ(Radian2Degree(-kPi / 2), 270);

    __tag_rect box;
    CalcRectBounds(&box, defTMap);
    EXPECT_EQ(box, (__tag_rect{-1, -1, 1, 1}));
    const __tag_rect leftHalf{0, 0, 50, 40};
    // The left half is x from -0.5 to 0 of the unit square. Scaled, it spans x -100 to 0 and y -40
    // to 40; turned, x -40 to 40 and y 0 to 100; the offset of 10, 20 then gives the box below.
    TransformRect(100, 40, &leftHalf, &box, scaling(200, 80) * turning(90) * translation(10, 20));
    EXPECT_EQ(box, (__tag_rect{-30, 20, 50, 120}));
}

TEST(Matrix, OneThatFlattensThePlaneChangesNothing) {
    const Matrix flat = scaling(0, 3) * translation(5, 6);
    const tagTransInfo parts = partsOf(flat);
    EXPECT_EQ(std::tuple(parts.dx, parts.dy, parts.rx, parts.ry, parts.rot, parts.skew), std::tuple(5, 6, 0, 0, 0, 0));
    Matrix m = translation(1, 2);
    EXPECT_FALSE(LeftDivide(m, flat));
    EXPECT_FALSE(RightDivide(m, flat));
    EXPECT_EQ(m, translation(1, 2));
    double x = 7, y = 8, zeros[4] = {};
    CalcOrigin(x, y, flat);
    EXPECT_EQ(std::pair(x, y), std::pair(7.0, 8.0));
    EXPECT_FALSE(InverseMatrix(zeros, 2));
}

// GetInfoToContext is the twin's matrix; the other side is the document's own.
TEST_F(Scene, DocumentAndTwinAgreeThroughATurnedGroup) {
    writePhotoHead("a.jpg", 400, 300);
    loadPage(R"(objt{ tran{@m(1/2400, 1/2400, 0.1, -0.05, 30)} subs{
                  objt{ tran{@m(-0.5, 0.75, 200, 100, 15)} subs{
                    imgi{ file{@p("a.jpg")} zoom{#2} tran{@m(800, 600, 40, -30, -70)} } } } } })");
    m_page->SetDisplaySize(600, 300);
    const auto child = adopt(object(0)->RetainSubObject(0));
    const auto photo = adopt(child->RetainLayer());
    tagTransInfo toDisplay, byTwin;
    ASSERT_TRUE(child->GetRTTransInfo(&toDisplay, true));
    ASSERT_TRUE(transformOf(photo)->GetInfoToContext(&byTwin));

    // Both are the same spot of the photo: pixel 300 of 400 is 300 / 400 - 0.5 = 0.25, and row 0
    // is -0.5. A spot off the centre also shows a wrong turn or scale.
    const tagDPOINT ours = tagDPOINT{0.25, -0.5} * matrixOf(infoOf(photo)) * matrixOf(toDisplay);
    const tagDPOINT theirs = tagDPOINT{300, 0} * matrixOf(byTwin);
    EXPECT_NEAR(ours.x, theirs.x, 1e-9);
    EXPECT_NEAR(ours.y, theirs.y, 1e-9);
}

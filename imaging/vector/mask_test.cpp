/*
 * Draws shapes into one-byte masks and compares them with what geometry says: areas, corners, a
 * count of sample points, and masks of other shapes. The helpers return functions that draw on a
 * layer; drawMask places them, with centre, degrees, border width and the picture's corner in that
 * order. The last tests check that a clipped drawing equals its crop and that two threads drawing
 * at once get what one gets alone.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "imaging/vector/test_shapes.h"

namespace {

std::function<void(_GURENDER*)> ellipse(double rx, double ry) {
    return [=](_GURENDER* layer) { ygluEllipse(layer, 0, 0, q15(rx), q15(ry)); };
}
std::function<void(_GURENDER*)> box(double width, double height, double radius = 0) {
    return [=](_GURENDER* layer) {
        ygluRectangle(layer, q15(-width / 2), q15(-height / 2), q15(width / 2), q15(height / 2), q15(radius),
                      q15(radius));
    };
}

std::vector<_GPOINT> randomPolygon(uint32_t seed, int width, int height) {
    // 3 to 10 points in Q15, inside width by height.
    std::vector<_GPOINT> points(3 + hashAt(0, 0, seed) % 8);
    for (int i = 0; i < static_cast<int>(points.size()); ++i)
        points[i] = {static_cast<int32_t>(hashAt(i, 1, seed) % (width << 15)),
                     static_cast<int32_t>(hashAt(i, 2, seed) % (height << 15))};
    return points;
}
// Keeps a reference: the points must outlive the function returned, so a temporary won't do.
std::function<void(_GURENDER*)> polygon(const std::vector<_GPOINT>& points) {
    return [&points](_GURENDER* layer) { ygluPolygon(layer, points.data(), static_cast<int32_t>(points.size()), 1); };
}

// Adds up the edges that cross the row to the left of the point, +1 downwards and -1 upwards.
int windingAt(const std::vector<_GPOINT>& points, double x, double y) {
    int winding = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const _GPOINT a = points[i], b = points[(i + 1) % points.size()];
        // Counting y itself to one side makes a corner shared by two edges count once and skips
        // level edges, whose height would be a division by zero.
        if ((a.y <= y) == (b.y <= y)) continue;
        if (a.x + (b.x - double{1} * a.x) * (y - a.y) / (b.y - double{1} * a.y) < x) winding += a.y < b.y ? 1 : -1;
    }
    return winding;
}

}  // namespace

TEST(Mask, AFilledCircleHasItsAreaAndLeavesTheRest) {
    Picture mask(220, 220, 1);
    // A ground of 7 shows whether pixels outside the circle are touched; coverage needs it
    // cleared.
    std::fill(mask.samples.begin(), mask.samples.end(), 7);
    drawMask(mask, {110, 110}, ellipse(100, 100));
    EXPECT_EQ(*mask.at(110, 110), 255);
    EXPECT_EQ(*mask.at(30, 30), 7);
    std::fill(mask.samples.begin(), mask.samples.end(), 0);
    drawMask(mask, {110, 110}, ellipse(100, 100));
    // Curves stand in for the circle: a little wider than it.
    EXPECT_NEAR(coverage(mask), 31510, 0.003 * 31510);
}

TEST(Mask, AFrameCoversItsBorderAndKeepsItsCorners) {
    Picture upright(60, 60, 1), turned(60, 60, 1);
    drawMask(upright, {30, 30, 0, 6}, box(34, 34));
    // The border lies half on each side of the outline: 34 + 6 and 34 - 6 give squares of 40 and
    // 28, with 816 pixels between them.
    EXPECT_EQ(std::count(upright.samples.begin(), upright.samples.end(), 255), 40 * 40 - 28 * 28);
    EXPECT_EQ(std::count(upright.samples.begin(), upright.samples.end(), 0), 60 * 60 - 40 * 40 + 28 * 28);

    drawMask(turned, {30, 30, 30, 6}, box(34, 34));
    EXPECT_NEAR(coverage(turned), 816, 0.015 * 816);
    // 27 of 28.3 pixels from the middle to the corners: cut corners would end at 24.
    for (int corner = 0; corner < 4; ++corner) {
        const double angle = (75 + 90 * corner) * 3.14159265358979 / 180;
        const int x = static_cast<int>(std::floor(30 + 27 * std::cos(angle)));
        const int y = static_cast<int>(std::floor(30 + 27 * std::sin(angle)));
        EXPECT_GT(*turned.at(x, y), 150) << "corner " << corner;
    }
}

TEST(Mask, ABorderWiderThanItsFrameLeavesNoHole) {
    for (const double degrees : {0, 10, 45}) {
        Picture square(100, 100, 1), disc(100, 100, 1);
        // Half the border is 29, so a square of 60 and a disc of radius 30 remain: 3600 and 2827
        // pixels.
        drawMask(square, {50, 50, degrees, 58}, box(2, 2));
        drawMask(disc, {50, 50, degrees, 58}, ellipse(1, 1));
        EXPECT_NEAR(coverage(square), 3600, 0.01 * 3600) << degrees;
        EXPECT_NEAR(coverage(disc), 2827, 0.025 * 2827) << degrees;  // in few pieces
    }
}

TEST(Mask, RoundedFramesHaveNoGaps) {
    for (const double degrees : {0, 17, 45, 90, 200}) {
        Picture outer(120, 100, 1), inner(120, 100, 1), frame(120, 100, 1);
        drawMask(outer, {60, 50, degrees}, box(70, 50, 15));
        drawMask(inner, {60, 50, degrees}, box(62, 42, 11));
        // 66 by 46 with a border of 4 reaches 2 either way: out to 70 by 50 with radius 15, in to
        // 62 by 42 with radius 11.
        drawMask(frame, {60, 50, degrees, 4}, box(66, 46, 13));
        EXPECT_NEAR(coverage(frame), coverage(outer) - coverage(inner), 0.01 * coverage(frame));
        for (size_t i = 0; i < frame.samples.size(); ++i)
            ASSERT_NEAR(frame.samples[i], outer.samples[i] - inner.samples[i], 96)
                << degrees << " degrees, pixel " << i;
    }
}

TEST(Mask, PolygonsMatchPointSampling) {
    constexpr int kWidth = 44, kHeight = 30;
    for (uint32_t seed = 0; seed < 300; ++seed) {
        const auto points = randomPolygon(seed, kWidth, kHeight);
        Picture mask(kWidth, kHeight, 1);
        drawMask(mask, {}, polygon(points));
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x) {
                int inside = 0;
                for (int i = 0; i < 16; ++i)
                    inside += windingAt(points, (x + (i % 4 + 0.5) / 4) * 32768, (y + (i / 4 + 0.5) / 4) * 32768) != 0;
                // A mask value becomes sixteenths by (value + 1) / 16, 255 to 16 and 127 to 8;
                // half a pixel of difference is let through.
                ASSERT_LE(std::abs(inside - (*mask.at(x, y) + 1) / 16), 8)
                    << "polygon " << seed << " at " << x << ", " << y;
            }
    }
}

// What lies beyond the left side of a mask still counts for the pixels inside.
TEST(Mask, AClippedDrawingIsACropOfTheWhole) {
    for (uint32_t seed = 0; seed < 300; ++seed) {
        const auto points = randomPolygon(seed, 90, 80);
        for (const double border : {0, 5}) {
            // The part leaves 24 and 29 columns beside it and 26 and 23 rows above and below, so
            // polygons can cross out on its four sides.
            Picture whole(90, 80, 1), part(37, 31, 1);
            drawMask(whole, {0, 0, 0, border}, polygon(points));
            drawMask(part, {0, 0, 0, border, 24, 26}, polygon(points));
            for (int y = 0; y < part.height; ++y)
                ASSERT_TRUE(std::equal(part.row(y), part.row(y) + part.width, whole.at(24, 26 + y)))
                    << "polygon " << seed << ", row " << y << ", border " << border;
        }
    }
}

TEST(Mask, ThreadsDoNotDisturbEachOther) {
    const auto draw = [](Picture& mask) {
        for (int i = 0; i < 20; ++i) drawMask(mask, {40. + i, 40, 7. * i, i % 2 * 3.}, ellipse(30, 20 + i));
    };
    Picture alone(100, 80, 1), one(100, 80, 1), two(100, 80, 1);
    draw(alone);
    std::thread other([&] { draw(one); });
    draw(two);
    // The other thread's mask may be read only after the join.
    other.join();
    EXPECT_EQ(one, alone);
    EXPECT_EQ(two, alone);
}

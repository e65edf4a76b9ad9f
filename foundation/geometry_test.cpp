/*
 * Checks the geometry functions with tables of cases and with single calls whose results can be
 * worked out by hand. Several calls pass the same variable as input and output, which the
 * functions must allow. Within a test, variables often carry over from one call to the next, so
 * the order of the calls matters, while the tests themselves share no data.
 */
#include "foundation/geometry.h"

#include <gtest/gtest.h>

#include <limits>
#include <ostream>

using ProjectEngine::tagDPOINT;
using ProjectEngine::tagDRECT;
using ProjectEngine::tagDSIZE;

namespace {

// Compares with a tolerance because scaled and turned edges carry small floating-point errors. The
// text in why tells which case failed.
void expectRect(const tagDRECT& rect, const tagDRECT& expected, const char* why) {
    EXPECT_NEAR(rect.left, expected.left, 1e-9) << why;
    EXPECT_NEAR(rect.top, expected.top, 1e-9) << why;
    EXPECT_NEAR(rect.right, expected.right, 1e-9) << why;
    EXPECT_NEAR(rect.bottom, expected.bottom, 1e-9) << why;
}

using Size = std::pair<int32_t, int32_t>;

}  // namespace

TEST(Geometry, FitsSizes) {
    struct Case {
        const char* why;
        Size box, source, inside, cover;
    };
    // In the third row covering 3 x 3 with 1000 x 1 needs 3 * 1000 / 1 = 3000 pixels of width. The
    // last two rows expect zeros from GetFitInSize but untouched outputs from GetAutoCropSize.
    constexpr Case kCases[] = {
        {"wider than the box", {100, 100}, {200, 100}, {100, 50}, {200, 100}},
        {"higher than the box", {100, 100}, {100, 200}, {50, 100}, {100, 200}},
        {"a line stays one pixel high", {3, 3}, {1000, 1}, {3, 1}, {3000, 3}},
        {"products pass 32 bits", {100000, 60000}, {80000, 48000}, {100000, 60000}, {100000, 60000}},
        {"nothing fits into nothing", {0, 100}, {10, 10}, {0, 0}, {-7, -7}},
        {"a photo without height", {100, 100}, {10, 0}, {0, 0}, {-7, -7}},
    };
    for (const Case& c : kCases) {
        // Neither function can calculate -7, so finding it afterwards proves that the outputs were
        // not written.
        Size inside = {-7, -7}, cover = {-7, -7};
        RT::GetFitInSize(c.box.first, c.box.second, c.source.first, c.source.second, inside.first, inside.second);
        RT::GetAutoCropSize(c.box.first, c.box.second, c.source.first, c.source.second, cover.first, cover.second);
        EXPECT_EQ(inside, c.inside) << c.why;
        EXPECT_EQ(cover, c.cover) << c.why;
    }
    double cx = 200, cy = 100;
    // The source variables are also the outputs: 200 x 100 becomes 100 x 50 here, and the next
    // call turns that into 200 x 100 again.
    RT::GetFitInSize(100.0, 100.0, cx, cy, cx, cy);
    EXPECT_EQ(cx, 100);
    EXPECT_EQ(cy, 50);
    RT::GetFitOutSize(100.0, 100.0, cx, cy, cx, cy);
    EXPECT_EQ(cx, 200);
    EXPECT_EQ(cy, 100);
    // A box without width must leave the 200 from the call before.
    RT::GetFitOutSize(0, 100.0, 1, 1, cx, cy);
    EXPECT_EQ(cx, 200);
}

TEST(Geometry, CombinesRectangles) {
    // The rectangle odd has its left edge beyond its right one, flat is 3 wide but has no height,
    // and left and right touch at x = 2.
    const __tag_rect odd = {5, 5, 2, 8}, one = {0, 0, 1, 1}, flat = {9, 9, 12, 9}, left = {0, 0, 2, 2},
                     right = {2, 0, 4, 2};
    __tag_rect out = one;
    Zel_UnionRect(&out, &odd, &out);
    EXPECT_EQ(out, (__tag_rect{0, 0, 2, 8})) << "turned inside out is not empty here";
    Zel_UnionRect(&out, &flat, &one);
    EXPECT_EQ(out, one);
    // The touching edge is no common part, and out, which held one, must be cleared.
    EXPECT_FALSE(Zel_IntersectRect(&out, &left, &right));
    EXPECT_EQ(out, (__tag_rect{}));
    EXPECT_TRUE(Zel_IntersectRect(nullptr, &left, &left));
    EXPECT_FALSE(Zel_IntersectRect(nullptr, nullptr, &left));
    constexpr int32_t kFar = std::numeric_limits<int32_t>::max();
    // The assignment inside the argument refills out and yields it, so its address can be passed
    // at once. Here -kFar - 5 lies below the smallest 32-bit number, -kFar - 1, and must stop
    // there.
    Zel_InflateRect(&(out = {-kFar, 0, kFar, 10}), 5, 5);
    EXPECT_EQ(out, (__tag_rect{-kFar - 1, -5, kFar, 15})) << "an object far outside";
    // Only the left edge can move by 5; the right one is already at the limit, so the rectangle
    // becomes narrower.
    Zel_OffsetRect(&(out = {0, 0, kFar, 10}), 5, -5);
    EXPECT_EQ(out, (__tag_rect{5, -5, kFar, 5}));
    Zel_InsetRect(&(out = {0, 0, 10, 10}), 2, 3);
    EXPECT_EQ(out, (__tag_rect{2, 3, 8, 7}));
    EXPECT_FALSE(Zel_PtInRect(&left, {2, 1}));
    EXPECT_TRUE(RT::IsPointInRect({2, 1}, left));

    tagDRECT a = {0, 0, 2, 2}, b = {1, 1, 4, 3};
    // The rectangle none is 4 high but has no width, which is enough to make it empty.
    const tagDRECT none = {5, 5, 5, 9}, far = {8, 8, 9, 9};
    EXPECT_TRUE(RT::UnionRect(&a, &a, &b));
    expectRect(a, {0, 0, 4, 3}, "into an input");
    EXPECT_TRUE(RT::UnionRect(&a, &none, &b));
    expectRect(a, b, "an empty one adds nothing");
    EXPECT_FALSE(RT::UnionRect(&a, &none, &none));
    // From here on a is only an output; b still is {1, 1, 4, 3}, and far begins beyond it in both
    // directions.
    RT::InterDRect(b, far, a);
    expectRect(a, {8, 8, 4, 3}, "inside out");
    RT::GetDrectInDrect(b, far, a);
    expectRect(a, {}, "nothing in common");
    EXPECT_TRUE(RT::IsRectInRect({0, 0, 9, 9}, far));
    EXPECT_FALSE(RT::IsRectInRect(far, b));
}

TEST(Geometry, MapsRectanglesBetweenSizes) {
    struct Case {
        const char* why;
        tagDSIZE source;
        tagDRECT rect;
        tagDSIZE target;
        tagDRECT expected;
    };
    // The first row doubles the width and halves the height, so mixing up the directions would
    // show. In the third, 998 maps to 99.8 and the widened span is pushed back to start at 99.
    const Case cases[] = {
        {"scaled", {100, 200}, {10, 20, 50, 100}, {200, 100}, {20, 10, 100, 50}},
        {"the whole stays the whole", {3, 7}, {0, 0, 3, 7}, {0.1, 0.7}, {0, 0, 0.1, 0.7}},
        {"at least one unit, inside", {1000, 1000}, {998, 0, 999, 1}, {100, 100}, {99, 0, 100, 1}},
        {"flush at the far edge", {1000, 1000}, {999, 999, 1000, 1000}, {100, 100}, {99, 99, 100, 100}},
        {"outside stays outside", {100, 100}, {-10, 0, 50, 50}, {200, 200}, {-20, 0, 100, 100}},
    };
    for (const Case& c : cases) {
        // The expected values hold for both ways of calculating the extent.
        for (const bool scaleExtent : {false, true}) {
            tagDRECT out = c.rect;
            EXPECT_TRUE(RT::GetZoomRect(c.source, out, c.target, out, scaleExtent));
            expectRect(out, c.expected, c.why);
        }
    }
    tagDRECT out = {1, 2, 3, 4};
    EXPECT_FALSE(RT::GetZoomRect({0, 5}, out, {1, 1}, out, false));
    EXPECT_FALSE(RT::GetZoomRect({5, 0}, out, {1, 1}, out, false));
    expectRect(out, {1, 2, 3, 4}, "untouched");

    __tag_rect whole = {1, 1, 4, 4};
    // The left edge 0.5 rounds to 1 and the width 1.5 to 2, so the right edge is 3, although 4 *
    // 0.5 is 2.
    RT::ZoomRect(whole, 0.5);
    EXPECT_EQ(whole, (__tag_rect{1, 1, 3, 3}));
}

TEST(Geometry, Turns) {
    tagDRECT rect = {0, 0, 4, 2};
    // The angle rounds to 360 degrees, so the rectangle is still unchanged for the next call.
    RT::GetRotateRect(rect, 359.6, {0, 0});
    expectRect(rect, {0, 0, 4, 2}, "nearly a whole turn");
    // The corner {4, 2} goes to {2, -4}, which sets the right and top edges of the result.
    RT::GetRotateRect(rect, 90, {0, 0});
    expectRect(rect, {0, -4, 2, 0}, "a quarter");
    __tag_rect whole = {0, 0, 4, 2};
    // Turning by -270 equals a quarter turn by 90. About its own middle, the 4 x 2 rectangle
    // becomes 2 x 4 around the same point.
    RT::GetRotateRect(whole, -270, {2, 1});
    EXPECT_EQ(whole, (__tag_rect{1, -1, 3, 3}));

    tagDPOINT point = {1, 0};
    RT::RotatePoint(point, 90);
    EXPECT_NEAR(point.y, 1, 1e-9);
    tagPOINT centre = {10, 10}, corner = {20, 10};
    // Less than one degree must leave the corner where it is.
    RT::RotatePoint(centre, corner, 0.9);
    EXPECT_EQ(corner, (tagPOINT{20, 10}));
    // The offset {10, 0} becomes {0, -10}, whereas RotatePoint without a centre took {1, 0} to {0,
    // 1}.
    RT::RotatePoint(centre, corner, 90);
    EXPECT_EQ(corner, (tagPOINT{10, 0})) << "the other way";
    std::vector<tagPOINT> corners;
    RT::Rect2Points({1, 2, 3, 4}, corners);
    EXPECT_EQ(corners, (std::vector<tagPOINT>{{1, 2}, {3, 2}, {3, 4}, {1, 4}}));
}

TEST(Geometry, KeepsThingsInside) {
    tagDPOINT shift = {7, 7};
    // The right edge at -5 must reach 10, hence 15. Vertically the rectangle already overlaps
    // enough, so the 7 stays.
    EXPECT_TRUE(RT::LimitRectInRect({0, 0, 100, 100}, {-50, 40, -5, 60}, 10, shift));
    EXPECT_EQ(shift.x, 15);
    EXPECT_EQ(shift.y, 7) << "no need, no change";
    EXPECT_TRUE(RT::LimitRectInRect({0, 0, 100, 100}, {0, 95, 50, 150}, 10, shift));
    EXPECT_EQ(shift.y, -5);
    EXPECT_FALSE(RT::LimitRectInRect({}, {0, 0, 1, 1}, 10, shift));

    tagPOINT point = {1, 99};
    RT::LimitPtSizeInRect({0, 0, 100, 100}, point, __tag_size{20, 11});
    // Half of 20 is 10, so x rises from 1 to 10; half of 11 counts as 5, so y falls from 99 to 95.
    EXPECT_EQ(point, (tagPOINT{10, 95}));
}

TEST(Geometry, ComparesProportions) {
    struct Case {
        __tag_size a, b;
        bool isSame;
    };
    // The second pair matches only through rounding, and the squares only through the comparison
    // of ratios. In the last pair, 1500 * 3000 / 4000 is 1125, not 1000.
    for (const Case& c : {Case{{1920, 1080}, {1280, 720}, true},
                          {{1280, 720}, {1921, 1080}, true},
                          {{1000, 1000}, {2000, 2000}, true},
                          {{1000, 600}, {600, 1000}, false},
                          {{600, 1000}, {60, 100}, true},
                          {{4000, 3000}, {1500, 1000}, false}})
        EXPECT_EQ(RT::IsSameSizeRatio(c.a, c.b), c.isSame) << c.a.cx << " and " << c.b.cx;

    double min = 5, max = 5;
    EXPECT_FALSE(RT::CalMinMaxRatio({}, min, max));
    EXPECT_EQ(min, 5);
    // Unlike the empty list, a list with only a size without height does replace the outputs with
    // the start values.
    EXPECT_FALSE(RT::CalMinMaxRatio({{4, 0}}, min, max));
    EXPECT_EQ(min, 2147483647.0);
    EXPECT_EQ(max, 1e-11);
    // The ratios are 2 and 0.5; {9, 0} is skipped, otherwise the division by zero would make the
    // maximum infinite.
    EXPECT_TRUE(RT::CalMinMaxRatio({{4, 2}, {1, 2}, {9, 0}}, min, max));
    EXPECT_EQ(min, 0.5);
    EXPECT_EQ(max, 2);
}

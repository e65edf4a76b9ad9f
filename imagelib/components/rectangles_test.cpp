/*
 * Checks fitting against a container of 100 by 100 and the combination of two rectangles that
 * merely touch.
 */
#include "imagelib/components/rectangles.h"

#include <gtest/gtest.h>

TEST(Rectangles, FitInsideAContainer) {
    // One case fits as it is, one is limited by its width and one by its height; both of the
    // latter shrink to a quarter, 250 thousandths.
    const struct {
        __tag_rect rect, fitted;
        int32_t scale;
    } kCases[] = {{{0, 0, 50, 20}, {25, 40, 75, 60}, 1000},
                  {{0, 0, 400, 200}, {0, 25, 100, 75}, 250},
                  {{0, 0, 200, 400}, {25, 0, 75, 100}, 250}};
    for (const auto& c : kCases) {
        const __tag_rect container = {0, 0, 100, 100};
        __tag_rect rect = c.rect;
        int32_t scale = 0;
        EXPECT_EQ(ZDK_GetFitinSize(&container, &rect, &scale), kOk);
        EXPECT_EQ(rect, c.fitted);
        EXPECT_EQ(scale, c.scale);
    }
    // They share the edge x = 4, which belongs to b alone, so the intersection is empty while the
    // union has an area.
    const __tag_rect a = {0, 0, 4, 4}, b = {4, 0, 8, 4};
    __tag_rect both = a;
    EXPECT_EQ(ZDK_IntersectRect(&both, &a, &b), 0);
    EXPECT_EQ(both, __tag_rect{});
    EXPECT_EQ(ZDK_UnionRect(&both, &a, &b), 1);
    EXPECT_EQ(both, (__tag_rect{0, 0, 8, 4}));
    // Even a rectangle compared with itself answers 0.
    EXPECT_EQ(ZDK_EqualRect(&a, &a), 0);
}

/*
 * Runs despeckling and edge sketching over grey pictures four columns wide and compares single
 * pixels with exact values. The same picture goes through several pixel layouts, and the sketch is
 * expected to differ between RGB and the layouts that hold luma.
 */
#include "imagelib/effects/test_grays.h"

TEST(Edges, SpecksGoAndEdgesStay) {
    const Grays speck = {{80, 80, 80, 80}, {80, 120, 80, 80}, {80, 80, 80, 80}},
                edge = {{0, 0, 0, 90}, {0, 0, 90, 90}, {0, 90, 90, 90}};
    for (const uint32_t color : {kColorGray8, kColorBgr24, kColorRgba32}) {
        const Grays clean = changedBy({kEffectDespeckle}, speck, color);
        EXPECT_EQ(clean[1][1], 80);
        // 85 is (7 * 80 + 120) / 8: the speck is one neighbour of eight, so a corner counts as
        // many neighbours as an inner pixel.
        EXPECT_EQ(clean[0][0], 85) << "the mean of its neighbours, with the speck";
        EXPECT_EQ(clean[1][3], 80);
        EXPECT_EQ(changedBy({kEffectDespeckle}, edge, color)[1], edge[1]);
    }
}

// Beside a step of n the light changes by 4 n.
TEST(Edges, AreDrawnByTheirStrength) {
    const struct {
        const char* why;
        MIPSketchParam param;
        uint32_t color;
        int32_t step, expected;
    } cases[] = {
        {"nothing to draw", {0, 1}, kColorRgba32, 0, 255},
        {"a weak edge", {0, 1}, kColorRgba32, 10, 215},
        {"the strongest", {0, 1}, kColorRgba32, 100, 0},
        {"below the threshold", {50, 1}, kColorRgba32, 10, 255},
        {"light strokes leave the photo alone", {0, 0}, kColorRgba32, 10, 200},
        {"dark ones don't", {0, 0}, kColorRgba32, 20, 175},
        {"and from 129 on they are black", {0, 0}, kColorRgba32, 33, 0},
        // 40 / 0.924^2 is 46: the gain has grown forty times.
        {"luma has a curve of its own", {0, 1}, kColorYuvPlanar22, 10, 209},
        {"grey as well", {0, 1}, kColorGray8, 10, 209},
    };
    for (const auto& c : cases) {
        // The pixel checked, [1][1], is the last one before the step. A step of 10 changes the
        // light by 40 and leaves 255 - 40 = 215; a step of 100 would fall below zero and ends at
        // 0.
        const Grays photo(4, {200, 200, 200 - c.step, 200 - c.step});
        EXPECT_EQ(changedBy(sample(kEffectEdgeSketch, c.param), photo, c.color)[1][1], c.expected) << c.why;
    }
}

/*
 * Checks the film on single colours at full contrast, with tone and shadows at 0.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(ReversalFilm, ChangesPixels) {
    const auto changed = [](Color pixel, int32_t saturation, int32_t warmth) {
        return changedBy({sample(kEffectReversalFilm, MIPReversalFilmParam{100, 0, 0, saturation, warmth})}, pixel);
    };
    EXPECT_EQ(changed({0, 0, 0}, 0, 0), (Color{0, 0, 0}));
    EXPECT_EQ(changed({255, 255, 255}, 0, 0), (Color{255, 255, 255}));

    // 146 goes to column 141 and on to 150, 112 to 115 and on to 100.
    EXPECT_EQ(changed({146, 112, 112}, 0, 0), (Color{150, 100, 100}));
    EXPECT_EQ(changed({146, 112, 112}, 100, 0), (Color{170, 100, 100})) << "only what lies above the lightness rises";
    // Clamped to 100.
    EXPECT_EQ(changed({146, 112, 112}, 999, 0), (Color{170, 100, 100}));
    // Clamped to 0, which leaves out both steps.
    EXPECT_EQ(changed({146, 112, 112}, -1, -1), (Color{150, 100, 100}));

    // The middle of the warm colours: 401 and 499 parts of 1024 of the distance to green go.
    const Color red = changed({161, 100, 37}, 0, 0), warm = changed({161, 100, 37}, 0, 100);
    EXPECT_EQ(warm[0], red[0] - (401 * (red[0] - red[1]) >> 10));
    EXPECT_EQ(warm[1], red[1]);
    EXPECT_EQ(warm[2], red[2] + (499 * (red[1] - red[2]) >> 10));
    // Without a clear difference to green, the checks above could pass with no pull at all.
    EXPECT_GT(red[0], red[1] + 20);
    EXPECT_EQ(changed({0, 0, 255}, 50, 100), changed({0, 0, 255}, 50, 0)) << "far from them";
}

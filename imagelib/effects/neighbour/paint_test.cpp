/*
 * Checks the oil paint and watercolour effects on photos of a few pixels, with results worked out
 * by hand. Each case builds a small picture, sends it through changedBy and compares pixels or
 * bytes. The same numbers must come out in several colour layouts, so these tests also cover the
 * way each layout is read and written.
 */
#include "imagelib/effects/test_grays.h"

TEST(OilPaint, TakesTheMostFrequentBrightness) {
    const struct {
        // At column 1 of the second case 0, 80 and 160 are equally frequent, and 160 wins. In the
        // third, row -1 is read as row 1, so the first pixel sees 80, 0, 80 and becomes 80.
        const char* why;
        int32_t brush;
        Grays photo, expected;
    } cases[] = {
        {"a brush of one pixel", 1, {{0, 80, 160}, {240, 7, 9}}, {{0, 80, 160}, {240, 7, 9}}},
        {"the last of equals", 3, {{0, 80, 160, 240, 240}}, {{0, 160, 240, 240, 240}}},
        {"rows come again in reverse", 3, {{0}, {80}, {160}}, {{80}, {160}, {80}}},
        {"a speck", 3, Grays{{9, 9, 9}, {9, 99, 9}, {9, 9, 9}}, Grays(3, {9, 9, 9})},
    };
    for (const auto& c : cases)
        for (const uint32_t color : {kColorRgb24, kColorBgr24, kColorBgra32})
            EXPECT_EQ(changedBy(sample(kEffectOilPaint, MIPOilPaintParam{c.brush}), c.photo, color), c.expected)
                << c.why;
}

TEST(Watercolour, PaintsEdgesDark) {
    // A pixel becomes 235 less what it stands above its surroundings: 40 among 10s gives 235 - 30
    // = 205, and 250 would give -5, which is limited to 0. The 10s beside them stay at 235, so an
    // edge is dark on its bright side only.
    const Grays photo = {{10, 10, 10, 10}, {10, 10, 10, 40}, {10, 10, 10, 10}, {10, 250, 10, 10}};
    const Grays expected = {{235, 235, 235, 235}, {235, 235, 235, 205}, {235, 235, 235, 235}, {235, 0, 235, 235}};
    for (const uint32_t color : {kColorGray8, kColorNv21, kColorYuvPlanar21, kColorRgb24})
        EXPECT_EQ(changedBy({kEffectWatercolor}, photo, color), expected) << std::hex << color;
}

TEST(Watercolour, KeepsColours) {
    for (const uint32_t color : {kColorBgr24, kColorBgra32}) {
        const PaddedBitmap painted = changedBy({kEffectWatercolor}, flatPicture(color, {50, 100, 200}));
        // U is -37 and V is 66, on a light of 235.
        for (int32_t x = 0; x < 3; ++x) EXPECT_EQ(colorAt(painted, x, 1), (Color{159, 211, 255}));
    }
}

TEST(Watercolour, RoundsTheFirstColumnInItsOwnWay) {
    const PaddedBitmap photo(kColorBgr24, 3, 1);
    // Both end pixels have the same bytes and the same neighbour, so a difference in the result
    // can come from the column alone.
    std::memcpy(planesAt(photo, 0, 0).plane[0], "\0\x28\x73\0\0\0\0\x28\x73", 9);
    const PaddedBitmap painted = changedBy({kEffectWatercolor}, photo);
    // Red is 178 + 1.14 x 50, but a little less in 32768ths.
    EXPECT_EQ(planesAt(painted, 0, 0).plane[0][2], 235);
    EXPECT_EQ(planesAt(painted, 2, 0).plane[0][2], 234);
}

/*
 * Checks the pattern effects by giving a pixel a place in a large picture and comparing the result
 * with numbers worked out from a small tile. One further test takes a screen to the last column of
 * an enlarged tile, and another lists tiles that set-up must accept or refuse. Relief and screen
 * share the same tile bytes, so each expected value can be traced back to one of six heights or
 * thresholds.
 */
#include "imagelib/effects/colour/test_pixel.h"

using namespace effects;

TEST(Patterns, ChangePixelsByTheirPlace) {
    // Two rows of three: 128, 255, 0 and 28, 228, 128. As a relief the second column is high in
    // both rows, by 127 and by 100.
    uint8_t tile[] = {128, 255, 0, 28, 228, 128};
    const auto surface = [&](int32_t softness) {
        return sample(kEffectSurface, MIPSurfaceParam{{kColorGray8, 3, 2, {3}, {tile}}, softness});
    };
    const auto screen = [&](int32_t size) {
        return sample(kEffectThresholdScreen, MIPThresholdParam{{kColorGray8, 3, 2, {3}, {tile}}, size});
    };
    const auto grid = [](int32_t cell) { return sample(kEffectGrid, MIPGridParam{cell}); };
    const SampleRecord dither = {kEffectDither};
    // The picture is wide enough for column 9370, which in cells of 9 is column 1, a bright edge.
    const auto at = [](int32_t x, int32_t y) { return PixelPlace{x, y, 10000, 20}; };
    // Places wrap before they are looked up. For the relief, (7, 2) is column 1 of row 0, and 127
    // >> 1 adds 63 to 100. For the screen at twice its size, (7, 2) is column 1 and row 2 of a 6 x
    // 4 pattern, which halves to column 0 of row 1, the threshold 28 that 29 just exceeds.
    expectChanges({
        {"a shade or 16 more", dither, {100, 250, 16}, {116, 255, 32}, kColorRgb24, at(0, 0)},
        {"the next threshold", dither, {100, 250, 16}, {144, 224, 32}, kColorRgb24, at(5, 4)},

        {"flat", surface(0), {200, 100, 50}, {200, 100, 50}, kColorRgb24, at(0, 0)},
        {"the highest place", surface(0), {100, 20, 200}, {227, 20, 200}, kColorNv21, at(1, 0)},
        {"a tile further", surface(1), {100, 20, 200}, {163, 20, 200}, kColorNv21, at(7, 2)},
        // Luma 124 goes up by 50.
        {"colours stay", surface(1), {200, 100, 50}, {250, 150, 100}, kColorRgb24, at(1, 1)},
        {"softest", surface(-1), {200, 100, 50}, {225, 125, 75}, kColorRgb24, at(1, 1)},

        {"a bright edge", grid(10), {100, 200, 0}, {192, 255, 92}, kColorRgb24, at(1, 5)},
        {"a dark edge", grid(10), {100, 20, 200}, {8, 20, 200}, kColorNv21, at(5, 1)},
        {"between cells", grid(10), {100, 200, 0}, {100, 200, 0}, kColorRgb24, at(0, 1)},
        {"inside a cell", grid(10), {100, 200, 0}, {100, 200, 0}, kColorRgb24, at(5, 5)},
        {"far to the right", grid(9), {100, 200, 0}, {192, 255, 92}, kColorRgb24, at(9370, 5)},
        {"the smallest cells", grid(-7), {100, 200, 0}, {8, 108, 0}, kColorRgb24, at(3, 3)},

        {"not brighter", screen(0), {128, 128, 128}, {0, 0, 0}, kColorRgb24, at(3, 2)},
        {"brighter", screen(0), {129, 129, 129}, {255, 255, 255}, kColorRgb24, at(3, 2)},
        {"twice as large", screen(2), {29, 29, 29}, {255, 255, 255}, kColorRgb24, at(7, 2)},
        // The first byte weighs 117 of 1024.
        {"bytes are weighed, not colours", screen(0), {250, 0, 0}, {0, 0, 0}, kColorRgb24, at(0, 1)},
        {"so blue counts more", screen(0), {0, 0, 250}, {255, 255, 255}, kColorRgb24, at(0, 1)},
    });
}

// At nine times its size, the steps through a tile add up to more than its width.
TEST(Patterns, ScreensStayInsideTheirTile) {
    std::vector<uint8_t> tile(58, 0);
    // The tile is 57 wide with a pitch of 58, so this byte is padding. Were it read as a
    // threshold, a pixel of 9 would turn black instead of white.
    tile[57] = 255;
    const SampleRecord screen =
        sample(kEffectThresholdScreen, MIPThresholdParam{{kColorGray8, 57, 1, {58}, {tile.data()}}, 9});
    // Column 512 is the last of the 513 that 57 x 9 makes, where the rounded steps have drifted
    // furthest.
    EXPECT_EQ(changedBy({screen}, {9, 9, 9}, kColorRgb24, {512, 0, 600, 1}), (Color{255, 255, 255}));
}

TEST(Patterns, RefuseWhatIsNoTile) {
    uint8_t pixels[100] = {};
    // Each refused tile below differs from this one in a single field, so a refusal has one
    // possible cause.
    const MBITMAP good = {kColorGray8, 9, 9, {10}, {pixels}};
    const auto with = [&](auto change) {
        MBITMAP tile = good;
        change(tile);
        return tile;
    };
    // The size goes to the relief as its softness and to the screen as its scale. That is why -10
    // is accepted by the first, which limits it, and refused by the second, whose scaled tile has
    // no columns left.
    const struct {
        const char* why;
        MBITMAP tile;
        int32_t size;
        Result surface, screen;
    } cases[] = {
        {"good", good, 0, kOk, kOk},
        {"full range", with([](MBITMAP& tile) { tile.colorId = kColorGray8 | kYuvBt601Full; }), 0, kOk, kOk},
        {"colours", with([](MBITMAP& tile) { tile.colorId = kColorRgb24; }), 0, kBadArgument, kBadArgument},
        {"no pixels", with([](MBITMAP& tile) { tile.plane[0] = nullptr; }), 0, kBadArgument, kBadArgument},
        {"no columns", with([](MBITMAP& tile) { tile.width = 0; }), 0, kBadArgument, kBadArgument},
        {"no rows", with([](MBITMAP& tile) { tile.height = -1; }), 0, kBadArgument, kBadArgument},
        {"rows overlap", with([](MBITMAP& tile) { tile.pitch[0] = 8; }), 0, kBadArgument, kBadArgument},
        {"a tenth of 9 pixels", good, -10, kOk, kBadArgument},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(answerTo(sample(kEffectSurface, MIPSurfaceParam{c.tile, c.size})), c.surface) << c.why;
        EXPECT_EQ(answerTo(sample(kEffectThresholdScreen, MIPThresholdParam{c.tile, c.size})), c.screen) << c.why;
    }
}

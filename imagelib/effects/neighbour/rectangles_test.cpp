/*
 * Checks what effects do when they are given a part of a picture and not all of it. The first test
 * expects the same bytes as in the whole picture, the second those of a separate picture cut out
 * beforehand. Both hand MIPProcess pointers to the part's first pixel and a rectangle in picture
 * coordinates, then compare the first plane row by row.
 */
#include "imagelib/effects/test_runs.h"

using namespace effects;

// A part of the picture comes out as it does in the whole, as far as the window lets it. Effects that take the part's
// first column for the picture's edge are not here.
TEST(Neighbours, RectanglesEqualTheWhole) {
    constexpr uint32_t kEffects[] = {kEffectBlur,      kEffectInk,          kEffectFocus,     kEffectCartoon,
                                     kEffectMiniature, kEffectPencilSketch, kEffectDefinition};
    constexpr Size kSize = {150, 170};
    int compared = 0;
    // The three parts touch the picture's left and bottom edges, its top and right edges, and
    // none, so a window is cut off at each side in turn.
    for (const SampleRecord& record : neighbourSamples(kSize))
        for (const uint32_t color : {kColorRgb24, kColorBgra32, kColorNv21})
            for (const Rect& part : {Rect{0, 30, 120, 170}, Rect{9, 0, 150, 161}, Rect{3, 5, 149, 169}}) {
                MIPHandle handle = nullptr;
                // An effect that cannot be created for a colour is passed over, which is why the
                // rows are counted.
                if (!std::ranges::count(kEffects, record.effect) || create(record, color, kSize, &handle)) continue;
                SCOPED_TRACE(testing::Message() << std::hex << record.effect << ", colour " << color << std::dec
                                                << ", column " << part.left);
                const PaddedBitmap source(color, kSize.width, kSize.height), whole = changedBy(record, source),
                                                                             result(color, kSize.width, kSize.height);
                const MIPPlanes to = planesAt(result, 0, 0), from = planesAt(source, part.left, part.top);
                // The call gets a copy because it may shrink the rectangle to what the window
                // allows. The comparison goes by the rectangle that comes back, whose first pixel
                // lies at the start of the result.
                __tag_rect given = part;
                EXPECT_EQ(MIPProcess(handle, &to, &from, &given), kOk);
                // This comes before the comparison, since a failing ASSERT leaves the test at once
                // and would leak the handle.
                MIPDestroy(handle);
                for (int32_t y = given.top; y < given.bottom; ++y, ++compared)
                    ASSERT_EQ(std::memcmp(planesAt(result, 0, y - given.top).plane[0],
                                          planesAt(whole, given.left, y).plane[0],
                                          static_cast<size_t>(source.layout.lineBytes(0, given.right - given.left))),
                              0)
                        << "row " << y;
            }
    // One colour gives at most 10 records x 465 rows = 4650, so this fails if two of the three
    // colours are passed over.
    EXPECT_GT(compared, 5000);
}

// These see the part as a picture of its own, but for the rows around it.
TEST(Neighbours, SomeEndWithTheRectangle) {
    constexpr int32_t kWidth = 50, kHeight = 20, kFirst = 5, kCount = 30;
    const SampleRecord sharpen = sample(kEffectSharpen, MIPSharpenParam{60}),
                       sketch = sample(kEffectEdgeSketch, MIPSketchParam{20, 1}), watercolor = {kEffectWatercolor},
                       glow = {kEffectHighlightGlow};
    // Sharpening of 565 pictures repeats the columns at the picture's edges instead, so that
    // layout has no place here.
    const struct {
        const SampleRecord& record;
        uint32_t color;
    } cases[] = {{sharpen, kColorRgb24},    {sharpen, kColorNv21},    {sketch, kColorNv21},
                 {watercolor, kColorRgb24}, {watercolor, kColorNv21}, {glow, kColorRgb24}};
    for (const auto& [record, color] : cases) {
        const PaddedBitmap source(color, kWidth, kHeight), part(color, kCount, kHeight), result(color, kWidth, kHeight);
        const auto bytes = static_cast<size_t>(part.layout.lineBytes(0, kCount));
        // Luma or packed colours are enough: the other planes are neither copied nor compared.
        for (int32_t y = 0; y < kHeight; ++y)
            std::memcpy(planesAt(part, 0, y).plane[0], planesAt(source, kFirst, y).plane[0], bytes);
        const PaddedBitmap expected = changedBy(record, part);

        MIPHandle handle = nullptr;
        ASSERT_EQ(create(record, color, {kWidth, kHeight}, &handle), kOk);
        // One column more on each side, for the window to take: columns 4 to 35 go in and 5 to 34
        // come out, from column 0 of the result. An effect that looked at column 4 or 35 would
        // differ from the cut-out picture at its ends.
        __tag_rect rect = {kFirst - 1, 0, kFirst + kCount + 1, kHeight};
        const MIPPlanes to = planesAt(result, 0, 0), from = planesAt(source, kFirst - 1, 0);
        EXPECT_EQ(MIPProcess(handle, &to, &from, &rect), kOk);
        MIPDestroy(handle);
        for (int32_t y = 0; y < kHeight; ++y)
            ASSERT_EQ(std::memcmp(planesAt(result, 0, y).plane[0], planesAt(expected, 0, y).plane[0], bytes), 0)
                << std::hex << record.effect << ", colour " << color << std::dec << ", row " << y;
    }
}

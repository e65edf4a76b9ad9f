/*
 * Checks the mirror effect on whole bitmaps in eight colour layouts and on parts of an NV21
 * picture. The first test compares a row of the result with the source columns it should repeat,
 * for an even and an odd width. The second calls MIPProcess() directly to see which parts are
 * refused.
 */
#include "imagelib/effects/test_runs.h"

using namespace effects;

TEST(Mirror, ShowsTheLeftHalfTwice) {
    constexpr int32_t kEven[] = {0, 1, 2, 2, 1, 0}, kOdd[] = {0, 1, 2, 3, 2, 1, 0};
    for (const std::span<const int32_t> columns : {std::span<const int32_t>(kEven), std::span<const int32_t>(kOdd)})
        for (const uint32_t color : {kColorRgb24, kColorBgra32, kColorRgb565, kColorGray8, kColorYuvPlanar11,
                                     kColorYuvPlanar21, kColorYuvPlanar22, kColorNv21}) {
            const auto width = static_cast<int32_t>(columns.size());
            const PaddedBitmap source(color, width, 3);
            const PaddedBitmap result = changedBy({kEffectMirror}, source);
            // In odd widths the shared chroma has no mirror image.
            const int planes = source.layout.planes == 1 || (width % 2 && source.layout.horizontal == 2) ? 1 : 3;
            for (int p = 0; p < planes; ++p)
                for (int32_t x = 0; x < width; ++x)
                    EXPECT_EQ(*planesAt(result, x, 1).plane[p],
                              *planesAt(source, columns[static_cast<size_t>(x)], 1).plane[p])
                        << std::hex << color << ", plane " << p << ", column " << x;
        }
}

// In eight columns, column x of the right half repeats column 7 - x. The part from 2 to 6 passes,
// since its columns 4 and 5 need 3 and 2, which it holds. The part from 2 to 8 fails, since column
// 7 needs column 0.
TEST(Mirror, PartsMustHaveWhatTheyMirror) {
    const PaddedBitmap picture(kColorNv21, 8, 4);
    const struct {
        Rect part;
        Result expected;
    } cases[] = {
        {{0, 0, 4, 4}, kOk},          {{0, 0, 6, 4}, kOk},          {{2, 0, 6, 4}, kOk},
        {{4, 0, 8, 4}, kBadArgument}, {{2, 0, 8, 4}, kBadArgument},
    };
    for (const auto& c : cases) {
        MIPHandle handle = nullptr;
        ASSERT_EQ(create({kEffectMirror}, kColorNv21, {8, 4}, &handle), kOk);
        const MIPPlanes planes = planesAt(picture, c.part.left, c.part.top);
        Rect part = c.part;
        EXPECT_EQ(MIPProcess(handle, &planes, &planes, &part), c.expected) << c.part.left << " to " << c.part.right;
        MIPDestroy(handle);
    }
}

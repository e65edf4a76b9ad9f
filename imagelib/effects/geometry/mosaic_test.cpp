/*
 * Compares both mosaic effects with slow reference results. meanOf() works out a block's mean one
 * sample at a time, with the same edge and chroma rules as the effect, and the first test compares
 * it with the result for several layouts, picture sizes and block sizes. The other tests cover
 * extreme sizes and the effect that repeats first pixels.
 */
#include "imagelib/effects/test_runs.h"

using namespace effects;

namespace {

// The mean of a block, pixel by pixel. Chroma rows are counted from the block's own first one.
int32_t meanOf(const PaddedBitmap& source, int plane, int32_t left, int32_t top, int32_t size, int32_t step) {
    // Step 2 takes every second pixel both ways, and count then holds the samples really taken: 16
    // for a block of 8.
    const int32_t down = plane ? source.layout.vertical : 1, lastX = source.bitmap.width - 1,
                  lastRow = (source.bitmap.height - 1) / down;
    int64_t sum = 0, count = 0;
    for (int32_t i = 0; i < size; i += step)
        for (int32_t j = 0; j < size; j += step, ++count) {
            // Dividing top and i separately matters for odd blocks. With top 3, size 3 and two
            // rows to a sample, this gives rows 1, 1 and 2, while (top + i) / down would give 1, 2
            // and 2.
            const int32_t row = std::min(top / down + i / down, lastRow);
            sum += *planesAt(source, std::min(left + j, lastX), row * down).plane[plane];
        }
    return static_cast<int32_t>(sum / count);
}

}  // namespace

TEST(Mosaic, IsTheMeanOfEachBlock) {
    for (const uint32_t color : {kColorRgb24, kColorYuvPlanar22, kColorNv21, kColorYuvPlanar11, kColorGray8})
        for (const Size size : {Size{23, 17}, {40, 150}})
            for (const int32_t block : {1, 3, 8, 40, 64, 300}) {
                SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", blocks of " << block);
                const PaddedBitmap source(color, size.width, size.height);
                const PaddedBitmap result = changedBy(sample(kEffectMosaic, MIPMosaicParam{block}), source);
                // Some layouts have always had every second pixel only, where that is quick.
                const bool isCoarse =
                    (color == kColorYuvPlanar11 || color == kColorGray8) && (block == 8 || block == 64);
                for (int p = 0; p < (source.layout.planes == 1 ? 1 : 3); ++p) {
                    const int32_t across = p ? source.layout.horizontal : 1, down = p ? source.layout.vertical : 1;
                    for (int32_t top = 0; top < size.height; top += block)
                        for (int32_t left = 0; left < size.width; left += block) {
                            const int32_t mean = meanOf(source, p, left, top, block, isCoarse ? 2 : 1);
                            for (int32_t y = top; y < std::min(top + block, size.height); ++y)
                                for (int32_t x = left; x < std::min(left + block, size.width); ++x) {
                                    // The last pixel decides about the chroma that it shares.
                                    if ((x % across != across - 1 && x != size.width - 1) ||
                                        (y % down != down - 1 && y != size.height - 1))
                                        continue;
                                    ASSERT_EQ(*planesAt(result, x, y).plane[p], mean) << p << ": " << x << ", " << y;
                                }
                        }
                }
            }
}

TEST(Mosaic, TakesAnySize) {
    // With blocks of one pixel both effects must return the source unchanged, and RGB565 takes the
    // mean effect through its pixel-by-pixel path as well.
    const PaddedBitmap source(kColorRgb24, 9, 7), other(kColorRgb565, 9, 7);
    for (const uint32_t effect : {kEffectMosaic, kEffectBlockMosaic})
        EXPECT_TRUE(changedBy(sample(effect, MIPMosaicParam{1}), source) == source);
    EXPECT_TRUE(changedBy(sample(kEffectMosaic, MIPMosaicParam{1}), other) == other);

    // In a flat picture, the mean shows whether a sum overflowed. INT32_MAX is cut to 2^24, and
    // 200 times that is 3355443200, which fits in an unsigned 32-bit sum but not in a signed one.
    PaddedBitmap flat(kColorNv21, 9, 7);
    for (int p = 0; p < 3; ++p) flat.fill(p, 200);
    for (const int32_t size : {10, 5000, INT32_MAX})
        EXPECT_TRUE(changedBy(sample(kEffectMosaic, MIPMosaicParam{size}), flat) == flat) << size;

    EXPECT_EQ(answerTo(sample(kEffectMosaic, MIPMosaicParam{0})), kBadArgument);
}

// Blocks of 6 are even, so pixels that share chroma lie in the same block, and it doesn't matter
// here which of them decides.
TEST(BlockMosaic, RepeatsTheFirstPixelOfEachBlock) {
    for (const uint32_t color : {kColorBgr24, kColorNv21, kColorYuvPlanar22}) {
        const PaddedBitmap source(color, 23, 17);
        const PaddedBitmap result = changedBy(sample(kEffectBlockMosaic, MIPMosaicParam{6}), source);
        for (int32_t y = 0; y < 17; ++y)
            for (int32_t x = 0; x < 23; ++x)
                for (int p = 0; p < (color == kColorBgr24 ? 1 : 3); ++p)
                    ASSERT_EQ(*planesAt(result, x, y).plane[p], *planesAt(source, x / 6 * 6, y / 6 * 6).plane[p]);
    }
}

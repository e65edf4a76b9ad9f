/*
 * Checks the three ink effects against a slow second calculation. compare() runs an effect over
 * several layouts, sizes and radii and asks a function for the expected value of each counted
 * pixel, which adds up the whole square again instead of keeping running sums. The thresholds and
 * weights are written out anew here, so a change to them in the effects has to be repeated in
 * these tests. The last test covers packed YUV by comparing it with a planar picture of the same
 * luma.
 */
#include "imagelib/effects/neighbour/test_boxes.h"
#include "imagelib/effects/yuv_colors.h"

using namespace effects;

namespace {

constexpr int32_t kMargin = 3;  // as the record has it
// The margin that set-up makes of the record's: 3 becomes 9.
constexpr int32_t kLevels = kMargin + 6;

// The largest square that cartoons have is a little smaller than that of the blurs.
constexpr int32_t kReaches[] = {2, 3, 40};

// `expected` gets the unchanged source, a position and the radius. It answers a Pixel, of which
// only c[0] counts for gray and for layouts with several planes.
template <class Expected>
void compare(uint32_t effect, std::initializer_list<uint32_t> colors, const Expected& expected) {
    for (const uint32_t color : colors)
        for (const Size size : kBoxSizes)
            for (const int32_t reach : kReaches) {
                // Names the layout and the radius of a failure, as the assertion itself tells only
                // the position.
                SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", radius " << reach);
                const PaddedBitmap source(color, size.width, size.height);
                const PaddedBitmap result = changedBy(sample(effect, MIPCartoonParam{reach, kMargin}), source);
                for (int32_t y = 0; y < size.height; ++y)
                    for (int32_t x = 0; x < size.width; ++x)
                        if (isCounted(x, y, reach)) {
                            const Pixel after = expected(source, x, y, reach);
                            for (int k = 0; k < (source.layout.planes == 1 && color != kColorGray8 ? 3 : 1); ++k)
                                ASSERT_EQ(planesAt(result, x, y).plane[0][k], after.c[k]) << x << ", " << y;
                        }
            }
}

// Positions outside the picture take the nearest pixel inside, the same repeated edge that BoxSums
// uses.
int32_t lumaAt(const PaddedBitmap& picture, int32_t x, int32_t y) {
    return *planesAt(picture, std::clamp(x, 0, picture.bitmap.width - 1), std::clamp(y, 0, picture.bitmap.height - 1))
                .plane[0];
}

// A radius of 2 and a luma of 100 give the limit 25 * 109 = 2725. A sum that equals the limit is
// not bright.
bool isBright(const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
    const int64_t sum =
        sumAround(source, x, y, reach, [&](int32_t column, int32_t row) { return lumaAt(source, column, row); });
    return sum < int64_t{2 * reach + 1} * (2 * reach + 1) * (lumaAt(source, x, y) + kLevels);
}

// Colours of a 24- or 32-bit picture and their sums.
struct Around {
    // Three bytes of the pixel in the order in which they are stored, each with the sum of its own
    // channel.
    int64_t pixel[3], sum[3];
    Around(const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
        for (int k = 0; k < 3; ++k) {
            pixel[k] = planesAt(source, x, y).plane[0][k];
            sum[k] = sumAround(source, x, y, reach,
                               [&](int32_t column, int32_t row) { return planesAt(source, column, row).plane[0][k]; });
        }
    }
};

}  // namespace

TEST(Cartoon, InksLumaThatIsDarkerThanAround) {
    const auto drawn = [](int32_t black) {
        // `black` is captured by value, because this inner function is still used after the outer
        // call has returned.
        return [black](const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
            const int32_t luma = lumaAt(source, x, y);
            return Pixel{{luma > 55 && isBright(source, x, y, reach) ? luma : toByte(2 * (luma - black))}};
        };
    };
    // Layouts with halved chroma have the black point 127, gray and full chroma 117.
    compare(kEffectCartoon, {kColorNv21, kColorYuvPlanar22, kColorYuvPlanar21}, drawn(127));
    compare(kEffectCartoon, {kColorGray8, kColorYuvPlanar11}, drawn(117));
}

TEST(Cartoon, InksColours) {
    compare(kEffectCartoon, {kColorRgba32}, [](const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
        const Around around(source, x, y, reach);
        // Integer weights with a shift by 15, as the effect has them for 32-bit layouts. Other
        // weights or rounding could tip a pixel that lies right at the limit.
        const auto weigh = [](const int64_t(&c)[3]) { return (9798 * c[0] + 19235 * c[1] + 3735 * c[2]) >> 15; };
        const int64_t luma = weigh(around.pixel), area = (2 * reach + 1) * (2 * reach + 1);
        Pixel pixel = {{static_cast<int32_t>(around.pixel[0]), static_cast<int32_t>(around.pixel[1]),
                        static_cast<int32_t>(around.pixel[2])}};
        // The exact opposite of being bright, so equality means ink. Then 2 * luma - 234 is the
        // target brightness, and each channel moves by its distance from the luma: at luma 150 the
        // target is 66 and the channels lose 84.
        if (luma <= 55 || area * (luma + kLevels) <= weigh(around.sum))
            for (int32_t& value : pixel.c)
                value = toByte(value + toByte(static_cast<int32_t>(2 * luma - 234)) - static_cast<int32_t>(luma));
        return pixel;
    });
}

TEST(Ink, IsBlackOrWhite) {
    compare(kEffectInk, {kColorNv21, kColorGray8}, [](const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
        return Pixel{{lumaAt(source, x, y) > 55 && isBright(source, x, y, reach) ? 255 : 0}};
    });
    compare(kEffectInk, {kColorRgb24}, [](const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
        const Around around(source, x, y, reach);
        // 24-bit colours are weighed in single precision. The sums convert exactly, since even
        // 6561 * 255 = 1673055 is below 2^24; only the products and their total can round.
        const auto weigh = [](const int64_t(&c)[3]) {
            return static_cast<int32_t>(0.299f * static_cast<float>(c[0]) + 0.587f * static_cast<float>(c[1]) +
                                        0.114f * static_cast<float>(c[2]));
        };
        const int32_t luma = weigh(around.pixel), area = (2 * reach + 1) * (2 * reach + 1);
        const int32_t value = luma > 55 && weigh(around.sum) < area * (luma + kLevels) ? 255 : 0;
        return Pixel{{value, value, value}};
    });
}

TEST(NewCartoon, FlattensBrightPairs) {
    compare(kEffectNewCartoon, {kColorNv21, kColorYuvPlanar22, kColorYuvPlanar21},
            [](const PaddedBitmap& source, int32_t x, int32_t y, int32_t reach) {
                // The same sixteen pixels that levelAt() takes, drawn as a mask whose centre is
                // row 2, column 2.
                constexpr int kShape[5][5] = {
                    {0, 1, 1, 1, 1}, {0, 1, 1, 1, 0}, {0, 0, 1, 1, 0}, {0, 1, 1, 1, 0}, {1, 1, 1, 1, 0}};
                const auto dark = [&](int32_t column) { return toByte(2 * (lumaAt(source, column, y) - 127)); };
                // The pixel's own ink goes first. Only a bright pixel looks at the first of its
                // pair, and it takes over that one's ink or level.
                if (!isBright(source, x, y, reach)) return Pixel{{dark(x)}};
                // Pairs start at even columns: 7 belongs to 6.
                const int32_t first = x / 2 * 2;
                if (!isBright(source, first, y, reach)) return Pixel{{dark(first)}};
                int32_t sum = 0;
                for (int row = 0; row < 5; ++row)
                    for (int column = 0; column < 5; ++column)
                        sum += kShape[row][column] * lumaAt(source, first + column - 2, y + row - 2);
                return Pixel{{toByte((sum >> 9) * 32 - 5)}};
            });
}

TEST(NewCartoon, KnowsEightLevels) {
    PaddedBitmap flat(kColorYuvPlanar22, 9, 9);
    flat.fill(0, 200);
    // An even area is bright, as 25 * 200 is below 25 * 210. Its sixteen pixels add up to 3200,
    // which is level 6, and 6 * 32 - 5 = 187.
    EXPECT_EQ(*planesAt(changedBy(sample(kEffectNewCartoon, MIPCartoonParam{2, 4}), flat), 4, 4).plane[0], 187);
}

// Chroma lies between the luma bytes and stays. No host can ask for the new cartoon on this layout.
TEST(Cartoon, DrawsPackedYuv) {
    constexpr Size kSize = {24, 9};
    const PaddedBitmap luma(kColorYuvPlanar22, kSize.width, kSize.height);
    std::vector<uint8_t> packed(size_t(kSize.width) * kSize.height * 2), drawn(packed.size());
    // Odd bytes take the luma of the planar picture and even ones a running number, so that chroma
    // which moved would show. Byte 51 belongs to pixel 25, which is column 1 of row 1.
    for (size_t i = 0; i < packed.size(); ++i)
        packed[i] =
            i % 2 ? *planesAt(luma, i / 2 % kSize.width, i / 2 / kSize.width).plane[0] : static_cast<uint8_t>(i);
    for (const uint32_t id : {kEffectCartoon, kEffectNewCartoon}) {
        const SampleRecord record = sample(id, MIPCartoonParam{3, 0});
        MIPHandle handle = nullptr;
        ASSERT_EQ(create({kEffectCartoon, record.bytes}, kColorYuv422Code4, kSize, &handle), kOk);
        // Puts the new cartoon in place of the cartoon that the handle was created for. The state
        // fits both, because they share setUpCartoon and the type of their record.
        handle->first.stage.effect = findEffect(allEffects(), id);
        const MIPPlanes from = {{packed.data()}, {2 * kSize.width}}, to = {{drawn.data()}, {2 * kSize.width}};
        EXPECT_EQ(MIPProcess(handle, &to, &from, nullptr), kOk);
        MIPDestroy(handle);
        // The planar layout has the same black point as packed YUV, so its luma has to come out
        // the same.
        const PaddedBitmap expected = changedBy(record, luma);
        for (size_t i = 0; i < packed.size(); ++i)
            ASSERT_EQ(drawn[i],
                      i % 2 ? *planesAt(expected, i / 2 % kSize.width, i / 2 / kSize.width).plane[0] : packed[i])
                << i;
    }
}

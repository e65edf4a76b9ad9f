/*
 * Recomputes both effects pixel by pixel with plain means and compares the results over many
 * sizes, radii and layouts. The template compare() runs the loops, and a test hands it a formula
 * for the expected value of one colour. Flat pictures with one odd pixel then pin down the
 * extremes that those formulas share with the code, and the last test covers refused radii.
 */
#include "imagelib/effects/neighbour/test_boxes.h"

using namespace effects;

namespace {

int32_t lumaAt(const PaddedBitmap& picture, int32_t x, int32_t y) {
    const uint8_t* const pixel = planesAt(picture, x, y).plane[0];
    // With more than one plane the luma is stored and needs no weighing. Packed pixels are weighed
    // with 77 for red and 29 for blue, wherever these lie.
    if (picture.layout.planes != 1) return *pixel;
    const bool isRedFirst = picture.bitmap.colorId == kColorRgb24 || picture.bitmap.colorId == kColorRgba32;
    return (77 * pixel[isRedFirst ? 0 : 2] + 150 * pixel[1] + 29 * pixel[isRedFirst ? 2 : 0] + 128) >> 8;
}

// Compares every colour of a picture with expected(source, x, y, k, reach).
template <class Record, class Expected>
void compare(uint32_t effect, std::initializer_list<uint32_t> colors, const Record& record, const Expected& expected) {
    for (const uint32_t color : colors)
        for (const Size size : kBoxSizes)
            for (const int32_t reach : kBoxReaches) {
                SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", radius " << reach);
                const PaddedBitmap source(color, size.width, size.height);
                Record changed = record;
                // The radius in the record passed in is replaced here, so callers may leave it at
                // 0.
                changed.radius = reach;
                const PaddedBitmap result = changedBy(sample(effect, changed), source);
                // Packed pictures are compared in three colours without alpha, others in luma
                // alone. Pixels that isCounted() turns down are skipped.
                for (int32_t y = 0; y < size.height; ++y)
                    for (int32_t x = 0; x < size.width; ++x)
                        for (int k = 0; isCounted(x, y, reach) && k < (source.layout.planes == 1 ? 3 : 1); ++k)
                            ASSERT_EQ(planesAt(result, x, y).plane[0][k], expected(source, x, y, k, reach))
                                << x << ", " << y;
            }
}

}  // namespace

TEST(PencilSketch, DividesByTheMeanAround) {
    compare(kEffectPencilSketch, {kColorRgb24, kColorBgr24, kColorYuvPlanar22, kColorNv21}, MIPPencilSketchParam{},
            [](const PaddedBitmap& source, int32_t x, int32_t y, int, int32_t reach) {
                const auto luma = [&](int32_t column, int32_t row) { return lumaAt(source, column, row); };
                // 261120 is 255 * 1024. Dividing by at least 1 matches the table, whose entry for
                // 0 is the one for 1.
                const int32_t white = 261120 / std::max(meanAround(source, x, y, reach, luma), 1);
                return std::min(luma(x, y) ? (white * luma(x, y)) >> 10 : (white * 255) >> 18, 255);
            });
}

TEST(Definition, BringsOutDetails) {
    // This is 179, cut down from 179.2 just as in the set-up.
    constexpr int32_t kWeight = 70 * 256 / 100;
    // 225 is 255 less the brightness of 30 in the record below.
    const auto curve = [](int32_t value) { return std::min(static_cast<int32_t>(value * (255.0 / 225) + 0.5), 255); };
    compare(kEffectDefinition, {kColorRgb24, kColorBgra32}, MIPDefinitionParam{0, 30, 70},
            [&](const PaddedBitmap& source, int32_t x, int32_t y, int k, int32_t reach) {
                const auto luma = [&](int32_t column, int32_t row) { return lumaAt(source, column, row); };
                const int32_t mean = curve(meanAround(source, x, y, reach, luma));
                // The mean goes through the curve before it divides, but the luma doesn't. Both
                // are taken from the source, never from the result.
                const int32_t part = std::min((261120 / std::max(mean, 1) * luma(x, y)) >> 10, 255);
                const int32_t value = planesAt(source, x, y).plane[0][k];
                return (kWeight * curve((value * part) >> 8) + (256 - kWeight) * value) >> 8;
            });
}

TEST(Definition, SoftensDetails) {
    // At -100 the weight is 256, so nothing is mixed in and the smaller of mean and value remains.
    // The brightness of 30 has no effect on this path.
    compare(kEffectDefinition, {kColorRgb24, kColorBgra32}, MIPDefinitionParam{0, 30, -100},
            [&](const PaddedBitmap& source, int32_t x, int32_t y, int k, int32_t reach) {
                // Means are taken for each colour by itself here, not of luma.
                const auto value = [&](int32_t column, int32_t row) -> int32_t {
                    return planesAt(source, column, row).plane[0][k];
                };
                return std::min(meanAround(source, x, y, reach, value), value(x, y));
            });
}

TEST(LocalContrast, GivesThesePixels) {
    const SampleRecord pencil = sample(kEffectPencilSketch, MIPPencilSketchParam{1});
    // The radius is 1, so the mean covers nine pixels. Eight of 144 and a black one make 1152 / 9
    // = 128, and black then gives (2040 * 255) >> 18 = 1.
    const struct {
        const char* why;
        SampleRecord record;
        uint8_t around, before, after;
    } cases[] = {
        {"white paper", pencil, 255, 255, 255},
        {"black on black", pencil, 0, 0, 254},
        {"black among 144, a mean of 128", pencil, 144, 0, 1},
        {"flat grey is defined by one less", sample(kEffectDefinition, MIPDefinitionParam{1, 0, 100}), 128, 128, 127},
        {"no strength", sample(kEffectDefinition, MIPDefinitionParam{1, 50, 0}), 10, 128, 128},
    };
    for (const auto& c : cases) {
        PaddedBitmap source(kColorRgb24, 5, 5);
        source.fill(0, c.around);
        // Changes the three bytes of the middle pixel, whose square lies wholly inside the
        // picture.
        std::fill_n(planesAt(source, 2, 2).plane[0], 3, c.before);
        EXPECT_EQ(planesAt(changedBy(c.record, source), 2, 2).plane[0][1], c.after) << c.why;
    }
}

TEST(LocalContrast, RefusesNegativeRadii) {
    // The radius is checked during set-up, before any pixel is changed.
    EXPECT_EQ(answerTo(sample(kEffectPencilSketch, MIPPencilSketchParam{-1})), kBadArgument);
    EXPECT_EQ(answerTo(sample(kEffectDefinition, MIPDefinitionParam{-1, 0, 0})), kBadArgument);
}

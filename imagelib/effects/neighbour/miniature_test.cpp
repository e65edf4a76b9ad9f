/*
 * Compares the miniature effect with a slow, direct model and with a few values worked out by
 * hand. The model, Expected, computes one sample at a time: it blurs around the pixel, with edge
 * samples repeated outside the picture, and mixes by the distance from the centre. It copies the
 * effect's rounding, because the results have to match exactly. The first test compares luma over
 * many sizes, the second adds the colour curve to the model, and the others check chroma,
 * rounding, the angle and refused parameters.
 */
#include "imagelib/effects/neighbour/test_boxes.h"
#include "imagelib/effects/yuv_colors.h"

using namespace effects;

namespace {

// What the effect must give, without running sums and kept rows. Bands lie level, so distances are whole rows.
class Expected {
public:
    // Keeps references, so the picture and the parameters must outlive it.
    Expected(const PaddedBitmap& source, const MIPMiniatureParam& param) : m_source(source), m_param(param) {}

    // Before the colours are strengthened.
    int32_t at(int32_t x, int32_t y, int k) const {
        const int32_t sharp = value(x, y, k);
        if (m_param.shape == 1) {
            const int32_t inner = m_param.size * m_param.size, outer = square(m_param.size + m_param.transition);
            const int32_t distance = square(x - m_param.x) + square(y - m_param.y);
            if (distance >= outer) return blurred(x, y, k);
            if (distance <= inner) return sharp;
            const int32_t ramp = (0x400000 + (distance - inner) * (0xC00000 / (outer - inner + 1))) >> 14;
            // The effect brings this ramp from 1024ths to 32768ths and shifts by 15 later. The
            // factor of 32 cancels out, so a shift by 10 rounds the same way.
            return sharp + ((ramp * (blurred(x, y, k) - sharp)) >> 10);
        }
        const int32_t inside = m_param.size - std::abs(y - m_param.y);
        if (inside <= -m_param.transition) return blurred(x, y, k);
        if (inside >= 0) return sharp;
        // inside is negative here and takes the place of minus the blur. With transition 3, one
        // row outside gives -8192, a quarter of the way to the blurred value.
        return sharp + ((inside * (0x8000 / (m_param.transition + 1)) * (sharp - blurred(x, y, k))) >> 15);
    }

private:
    static int32_t square(int32_t i) { return i * i; }
    int32_t value(int32_t x, int32_t y, int k) const {
        return planesAt(m_source, std::clamp(x, 0, m_source.bitmap.width - 1),
                        std::clamp(y, 0, m_source.bitmap.height - 1))
            .plane[0][k];
    }
    int32_t blurred(int32_t x, int32_t y, int k) const {
        const int32_t reach = m_param.radius, side = 2 * reach + 1;
        if (m_param.method == 0) {
            // The same single-precision factor as in the effect. Dividing the sum by the number of
            // samples instead would be one too high at times, as the first case of GivesTheseMeans
            // shows.
            const auto factor = static_cast<int64_t>(double{33554432.0f / static_cast<float>(side * side)} + 0.5);
            const int64_t sum =
                sumAround(m_source, x, y, reach, [&](int32_t column, int32_t row) { return value(column, row, k); });
            return static_cast<int32_t>(std::min<int64_t>((sum * factor) >> 25, 255));
        }
        // Blurs each row across, cuts the result to a whole number and then blurs down. Rows where
        // column x is sharp enter unblurred, and the cut in between makes the order of the two
        // directions matter.
        return weighted([&](int32_t dy) {
            const int32_t row = std::clamp(y + dy, 0, m_source.bitmap.height - 1);
            const bool isSharp = m_param.shape == 1
                                     ? square(x - m_param.x) + square(row - m_param.y) <= square(m_param.size)
                                     : std::abs(row - m_param.y) <= m_param.size;
            return isSharp ? value(x, row, k) : weighted([&](int32_t dx) { return value(x + dx, row, k); });
        });
    }
    template <class Value>
    int32_t weighted(const Value& value) const {
        const int32_t reach = m_param.radius, step = reach < 5 ? 2 : reach < 13 ? 3 : reach < 17 ? 4 : 5;
        uint64_t sum = 0, total = 0;
        for (int32_t i = -reach; i <= reach; ++i) {
            // The weights double every few samples from the ends to the middle. Reach 4 gives 1,
            // 1, 2, 2, 4, 2, 2, 1, 1, which add up to 16.
            const uint64_t weight = uint64_t{1} << (reach - std::abs(i)) / step;
            sum += weight * static_cast<uint64_t>(value(i));
            total += weight;
        }
        return static_cast<int32_t>(sum / total);
    }

    const PaddedBitmap& m_source;
    const MIPMiniatureParam& m_param;
};

// Contrast and vigor are 0, while size, transition and centre follow the picture: 24 by 18 gets
// size 3, transition 4 and the centre (12, 6).
MIPMiniatureParam around(int32_t shape, int32_t method, int32_t radius, const Size& size) {
    return {0, shape, method, 0, 0, size.height / 6, size.height / 4, radius, size.width / 2, size.height / 3};
}

}  // namespace

TEST(Miniature, BlursAroundItsCentre) {
    for (const uint32_t color : {kColorNv21, kColorYuvPlanar22})
        for (const Size size : kBoxSizes)
            for (const int32_t reach : {0, 1, 3, 40, 100})
                for (const int32_t shape : {0, 1})
                    for (const int32_t method : {0, 1}) {
                        if (reach == 100 && !method) continue;
                        SCOPED_TRACE(testing::Message() << std::hex << color << std::dec << ", shape " << shape
                                                        << ", method " << method << ", radius " << reach);
                        const MIPMiniatureParam param = around(shape, method, reach, size);
                        const PaddedBitmap source(color, size.width, size.height);
                        const PaddedBitmap result = changedBy(sample(kEffectMiniature, param), source);
                        const Expected expected(source, param);
                        for (int32_t y = 0; y < size.height; ++y)
                            for (int32_t x = 0; x < size.width; ++x)
                                if (isCounted(x, y, reach)) {
                                    // Only luma is compared. It does not pass through the colour
                                    // curve, so the model needs no curve in this test.
                                    ASSERT_EQ(*planesAt(result, x, y).plane[0], expected.at(x, y, 0)) << x << ", " << y;
                                }
                    }
}

TEST(Miniature, StrengthensColours) {
    constexpr Size kSize = {23, 17};
    for (const int32_t method : {0, 1}) {
        MIPMiniatureParam param = around(1, method, 3, kSize);
        param.contrast = 50;
        param.vigor = 100;
        // The line is twice as steep: 1048576 / 513 - 1024.
        const auto curve = [](int32_t i) {
            const int32_t bent = i + ((10485 * (i <= 128 ? i * (i - 128) : (i - 128) * (255 - i))) >> 20);
            return bent + ((1019 * (bent - 128)) >> 10);
        };
        const PaddedBitmap source(kColorRgb24, kSize.width, kSize.height);
        const PaddedBitmap result = changedBy(sample(kEffectMiniature, param), source);
        const Expected expected(source, param);
        for (int32_t y = 0; y < kSize.height; ++y)
            for (int32_t x = 0; x < kSize.width; ++x) {
                const Pixel mixed = {{expected.at(x, y, 0), expected.at(x, y, 1), expected.at(x, y, 2)}};
                const Pixel strong = {{curve(mixed.c[0]), curve(mixed.c[1]), curve(mixed.c[2])}};
                const Pixel after = toRgb(Yuv10::luma(mixed), Yuv10::terms(Yuv10::u(strong), Yuv10::v(strong)));
                for (int k = 0; k < 3; ++k) ASSERT_EQ(planesAt(result, x, y).plane[0][k], after.c[k]) << x << ", " << y;
            }
    }
}

// An even picture stays one, whatever its blur; then its chroma only follows the colours.
TEST(Miniature, ChromaFollowsTheColours) {
    for (const uint32_t color : {kColorNv21, kColorYuvPlanar22})
        for (const int32_t method : {0, 1}) {
            PaddedBitmap source(color, 24, 18);
            for (int32_t y = 0; y < 18; ++y)
                for (int32_t x = 0; x < 24; ++x) {
                    *planesAt(source, x, y).plane[0] = 120;
                    *planesAt(source, x, y).plane[1] = 100;
                    *planesAt(source, x, y).plane[2] = 150;
                }
            // Radius 20 leaves an even 120 as it is: 1681 * 120 * 19961 >> 25 is 120, while radius
            // 1 would cut it to 119.
            MIPMiniatureParam param = around(0, method, 20, {24, 18});
            param.contrast = 50;
            // Row 6 is the sharp centre, row 0 lies in the transition and row 17 is fully blurred,
            // so the three kinds of zone are all covered.
            const PaddedBitmap result = changedBy(sample(kEffectMiniature, param), source);
            // (150, 113, 70) becomes (171, 98, 12).
            for (const int32_t y : {0, 6, 17}) {
                EXPECT_NEAR(*planesAt(result, 9, y).plane[1], 72, 2);
                EXPECT_NEAR(*planesAt(result, 9, y).plane[2], 171, 2);
            }
        }
}

TEST(Miniature, GivesTheseMeans) {
    // The factor for reach 1 is rounded down, and 2295 * 3728270 >> 25 is 254; the one for reach
    // 20 is rounded up, so 255 stays. In the third case the middle weight is 4 of 16, and a
    // quarter of 255 is cut to 63.
    const struct {
        const char* why;
        int32_t method, radius;
        uint8_t around, line, after;
    } cases[] = {
        {"a ninth is cut", 0, 1, 255, 255, 254},
        {"a 1681st is not", 0, 20, 255, 255, 255},
        {"a quarter of the weights", 1, 4, 0, 255, 63},
    };
    for (const auto& c : cases) {
        PaddedBitmap source(kColorNv21, 21, 21);
        source.fill(0, c.around);
        for (int32_t y = 0; y < 21; ++y) *planesAt(source, 10, y).plane[0] = c.line;
        // The sharp disc lies outside.
        const MIPMiniatureParam param = {0, 1, c.method, 0, 0, 0, 0, c.radius, -9, -9};
        // Size and transition of 0 make both limits 0, so the pixel takes the plain mean.
        EXPECT_EQ(*planesAt(changedBy(sample(kEffectMiniature, param), source), 10, 10).plane[0], c.after) << c.why;
    }
}

TEST(Miniature, TurnsTheBand) {
    constexpr Size kSize = {41, 41};
    const PaddedBitmap source(kColorNv21, kSize.width, kSize.height);
    MIPMiniatureParam param = {0, 0, 0, 0, 0, 10, 0, 3, 20, 20};
    // A pixel counts as sharp when the effect leaves its value alone. The opposite checks
    // therefore rely on a source that varies around those pixels.
    const auto isSharp = [&](int32_t angle, int32_t x, int32_t y) {
        param.angle = angle;
        return *planesAt(changedBy(sample(kEffectMiniature, param), source), x, y).plane[0] ==
               *planesAt(source, x, y).plane[0];
    };
    EXPECT_TRUE(isSharp(0, 3, 11) && isSharp(0, 3, 29));
    // With no transition the edge rows 10 and 30, where the distance is 0, are already blurred.
    EXPECT_FALSE(isSharp(0, 3, 10) || isSharp(0, 3, 30));
    for (const int32_t angle : {90, 450, -270}) EXPECT_TRUE(isSharp(angle, 12, 3) && !isSharp(angle, 3, 12)) << angle;
    // Rows count downwards, so at 45 the band runs from the upper left to the lower right.
    EXPECT_TRUE(isSharp(45, 38, 38) && !isSharp(45, 38, 3)) << "clockwise";
}

TEST(Miniature, RefusesWhatItCannotDraw) {
    // Each case breaks a single rule, except the largest even radius, which must be accepted.
    // Radius 125 is too large for the weighted method but not for the even one.
    const struct {
        const char* why;
        MIPMiniatureParam param;
        Result expected;
    } cases[] = {
        {"shape", {0, 2, 0, 0, 0, 1, 1, 1, 0, 0}, kBadArgument},
        {"method", {0, 0, 2, 0, 0, 1, 1, 1, 0, 0}, kBadArgument},
        {"size", {0, 0, 0, 0, 0, -1, 1, 1, 0, 0}, kBadArgument},
        {"transition", {0, 0, 0, 0, 0, 1, -1, 1, 0, 0}, kBadArgument},
        {"radius", {0, 0, 0, 0, 0, 1, 1, -1, 0, 0}, kBadArgument},
        {"large radius", {0, 0, 0, 0, 0, 1, 1, 1451, 0, 0}, kBadArgument},
        {"largest radius", {0, 0, 0, 0, 0, 1, 1, 1450, 0, 0}, kOk},
        {"large radius, weighted", {0, 0, 1, 0, 0, 1, 1, 125, 0, 0}, kBadArgument},
        {"contrast", {0, 0, 0, -1, 0, 1, 1, 1, 0, 0}, kUnsupported},
    };
    for (const auto& c : cases) EXPECT_EQ(answerTo(sample(kEffectMiniature, c.param)), c.expected) << c.why;
}

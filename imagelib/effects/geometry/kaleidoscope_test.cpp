/*
 * Checks the kaleidoscope against a slow model that reflects single points with floating-point
 * numbers. The model yields both the source position of a pixel and the number of mirrors on its
 * way, which the first two tests compare with positions and tones. The last test covers the checks
 * made before any drawing. Pictures are 400 by 300 with the triangle in the middle, unless a
 * record says otherwise.
 */
#include "imagelib/effects/geometry/test_pictures.h"

using namespace effects;

namespace {

constexpr int32_t kWidth = 400, kHeight = 300, kCenterX = 200, kCenterY = 150, kRadius = 100;

SampleRecord kaleidoscope(int32_t angle, int32_t tone = 0) {
    return sample(kEffectKaleidoscope, MIPKaleidoscopeParam{angle, kRadius, tone, kCenterX, kCenterY});
}

// Where a point comes from, and in how many mirrors.
struct Mirrored {
    double x, y;
    int mirrors = 0;

    Mirrored(int32_t column, int32_t row, int32_t angle) : x(column - kCenterX), y(row - kCenterY) {
        // Reflects the point at any side that it lies beyond, until a whole round finds none. With
        // angle 0, column 100 of row 150 is 100 left of the centre and 50 beyond the side there,
        // so one mirror takes it to the centre.
        for (bool isInside = false; !isInside;) {
            isInside = true;
            for (int side = 0; side < 3; ++side) {
                const double towards = (angle + 60 + 120 * side) * M_PI / 180;
                const double beyond = x * std::cos(towards) + y * std::sin(towards) - kRadius / 2.0;
                // The tolerance keeps rounding from sending a point on a mirror back and forth.
                if (beyond <= 1e-9) continue;
                x -= 2 * beyond * std::cos(towards);
                y -= 2 * beyond * std::sin(towards);
                ++mirrors;
                isInside = false;
            }
        }
        x += kCenterX;
        y += kCenterY;
    }
};

}  // namespace

TEST(Kaleidoscope, ShowsWhatThreeMirrorsShow) {
    for (const uint32_t color : {kColorRgb24, kColorNv21})
        for (const int32_t angle : {0, 45, -75}) {
            const PaddedBitmap source = smoothPicture(color, kWidth, kHeight);
            const PaddedBitmap result = changedBy(kaleidoscope(angle), source);
            double sum = 0, worst = 0;
            for (int32_t y = 0; y < kHeight; ++y)
                for (int32_t x = 0; x < kWidth; ++x) {
                    const Mirrored from(x, y, angle);
                    const double difference = std::abs(*planesAt(result, x, y).plane[0] - smoothAt(from.x, from.y, 0));
                    sum += difference;
                    worst = std::max(worst, difference);
                }
            // The effect rounds positions and mixes samples twice, so it may differ a little from
            // the exact model.
            EXPECT_LE(sum / (kWidth * kHeight), 2) << angle;
            EXPECT_LE(worst, 12) << angle;
        }
}

TEST(Kaleidoscope, DarkensMirrorImagesOrAllButTheTriangle) {
    const struct {
        int32_t tone;
        // The first pair of each tone sits at its black point: 20 and 50 become 0. For 23 it is
        // 255 * 3 / 235 = 3.
        uint8_t bright, dark;
    } cases[] = {{1, 20, 0}, {1, 23, 3}, {1, 100, 86}, {1, 254, 253}, {2, 50, 0}, {2, 55, 6}, {2, 128, 97}};
    for (const auto& [tone, bright, dark] : cases) {
        PaddedBitmap source(kColorRgb24, kWidth, kHeight);
        // In a uniform picture the result depends on the tone alone, not on the source position.
        source.fill(0, bright);
        const PaddedBitmap result = changedBy(kaleidoscope(20, tone), source);
        int wrong = 0;
        for (int32_t y = 0; y < kHeight; ++y)
            for (int32_t x = 0; x < kWidth; ++x) {
                const int mirrors = Mirrored(x, y, 20).mirrors;
                // Tone 1 darkens after an odd number of mirrors, tone 2 after any.
                wrong += *planesAt(result, x, y).plane[0] != ((tone == 1 ? mirrors % 2 : mirrors) ? dark : bright);
            }
        // Only pixels on the mirrors themselves.
        EXPECT_LE(wrong, kWidth * kHeight / 30) << tone << ", " << int{bright};
    }
}

TEST(Kaleidoscope, RefusesTrianglesOutsideThePicture) {
    const struct {
        // In order: angle, radius, tone and centre. A radius of -5 is raised to 1 and fits. With
        // 200, the first corner falls on column 400, one past the last.
        MIPKaleidoscopeParam record;
        Result result;
    } cases[] = {
        {{0, 100, 0, 200, 150}, kOk},
        {{0, 9, 0, 0, 0}, kBadArgument},
        {{0, -5, 2, 9, 9}, kOk},
        {{0, 200, 0, 200, 150}, kBadArgument},
        {{0, 100, 0, 400, 150}, kBadArgument},
        {{0, 100, 3, 200, 150}, kUnsupported},
        {{0, 100, -1, 200, 150}, kUnsupported},
        {{INT32_MIN, INT32_MAX, 0, 200, 150}, kBadArgument},
    };
    for (const auto& c : cases)
        EXPECT_EQ(answerTo(sample(kEffectKaleidoscope, c.record), kColorRgb24, {kWidth, kHeight}), c.result)
            << c.record.radius << ", " << c.record.centerX;
}

/*
 * Turns pictures with the straighten effect and compares the bytes with three references. A smooth
 * picture is held against its own formula, taken at the place each inner pixel came from. The
 * other tests need no formula: one runs a record with and without a third argument of true, the
 * other turns planes one at a time as gray pictures.
 */
#include "imagelib/effects/geometry/test_pictures.h"

using namespace effects;

TEST(Straighten, TurnsAndEnlarges) {
    constexpr int32_t kWidth = 400, kHeight = 300;
    const PaddedBitmap source = smoothPicture(kColorRgb24, kWidth, kHeight);
    // Beyond a quarter turn the photo is mirrored, too: half a turn leaves left and right alone.
    for (const int32_t degrees : {5, -5, 45, 90, -90, 91, 180, -250}) {
        const PaddedBitmap result = changedBy(sample(kEffectStraighten, MIPStraightenParam{degrees, 1}), source);
        const double angle = degrees * M_PI / 180, cosine = std::cos(angle), sine = std::sin(angle);
        // A turned frame needs |cos| + 4/3 |sin| of room to keep its corners inside a photo of 400
        // by 300: 1 at 180 degrees, 4/3 at 90.
        const double zoom = std::abs(cosine) + 4 / 3.0 * std::abs(sine);
        long worst = 0;
        for (int32_t y = 1; y < kHeight - 1; ++y)
            for (int32_t x = 1; x < kWidth - 1; ++x) {
                // At 180 degrees the zoom is 1 and right is 200 - x, so fromX is x again, while
                // fromY becomes 300 - y.
                const double right = (std::abs(degrees) <= 90 ? 1 : -1) * (x - kWidth / 2) / zoom,
                             down = (y - kHeight / 2) / zoom;
                const double fromX = kWidth / 2 + right * cosine + down * sine,
                             fromY = kHeight / 2 + down * cosine - right * sine;
                for (int k = 0; k < 3; ++k)
                    worst = std::max(
                        worst, std::abs(planesAt(result, x, y).plane[0][k] - std::lround(smoothAt(fromX, fromY, k))));
            }
        EXPECT_LE(worst, 2) << degrees;
    }
}

TEST(Straighten, FastLoopGivesTheBytesOfThePlainOne) {
    for (const uint32_t color : {kColorBgr24, kColorGray8})
        for (const int32_t degrees : {-3, 80, 200}) {
            const PaddedBitmap source(color, 300, 47);
            const SampleRecord record = sample(kEffectStraighten, MIPStraightenParam{degrees, 1});
            EXPECT_TRUE(changedBy(record, source) == changedBy(record, source, true)) << color << ", " << degrees;
        }
}

TEST(Straighten, MixesTheChromaOfPlanes) {
    const PaddedBitmap source(kColorYuvPlanar11, 61, 47), luma(kColorGray8, 61, 47);
    const SampleRecord record = sample(kEffectStraighten, MIPStraightenParam{20, 1});
    const PaddedBitmap result = changedBy(record, source);
    for (int p = 0; p < 3; ++p) {
        // The three planes have the same 61 by 47 samples here, so one gray bitmap can hold them
        // in turn.
        for (int32_t y = 0; y < 47; ++y)
            std::memcpy(planesAt(luma, 0, y).plane[0], planesAt(source, 0, y).plane[p], 61);
        const PaddedBitmap expected = changedBy(record, luma);
        for (int32_t y = 0; y < 47; ++y)
            EXPECT_EQ(std::memcmp(planesAt(result, 0, y).plane[p], planesAt(expected, 0, y).plane[0], 61), 0) << p;
    }
}

/*
 * Checks the transformations in two ways. A plain drawing repeats the fixed-point arithmetic pixel
 * by pixel and must agree to the byte, while other tests work out positions in floating point and
 * allow for rounding. The remaining tests use simple matrices whose results can be worked out by
 * hand, and pin the edge of the source in each bilinear mode, the layers that are made or refused,
 * the identity and the handling of masks. Layers that a call has made are destroyed by the test.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstring>

#include "imaging/transmerge/test_layers.h"
#include "testing/picture.h"

using namespace TRANSMERGE;

namespace {

// The samples go in as one block, which fits because a layer without extra pitch has no gaps
// between its rows.
GuardedLayer layerOf(const Picture& picture, int32_t left = 0, int32_t top = 0) {
    GuardedLayer layer(8 * picture.channels, {left, top, left + picture.width, top + picture.height});
    std::copy(picture.samples.begin(), picture.samples.end(), layer.data);
    return layer;
}

bool holds(const __tag_rect& r, int64_t x, int64_t y) {
    return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
}

// One pixel after the other, as the modes are described.
void drawPlainly(GuardedLayer& to, const GuardedLayer& from, const __tag_rect& clip, const TMATRIX& matrix,
                 const uint8_t* background, INTER_MODE mode) {
    TMATRIX fixed, m;
    FixMatrix(&fixed, &matrix);
    MatrixInvert(&m, &fixed);
    const int channels = bytesPerPixel(from);
    const __tag_rect& rect = from.rect;
    for (int32_t y = clip.top; y < clip.bottom; ++y)
        for (int32_t x = clip.left; x < clip.right; ++x) {
            if (!holds(to.rect, x, y)) continue;
            const auto position = [&](double perColumn, double perRow, double origin) {
                // Positions carry 15 fraction bits. Half of each step is added to sample at the
                // pixel's centre, and the sum is unsigned so that positions out of range wrap
                // around instead of overflowing. With a shift of 1, column 1 gives 32768 + 16384 -
                // 32768 = 16384, half a pixel into column 0.
                const int32_t a = toI32(perColumn * 32768), b = toI32(perRow * 32768), c = toI32(origin * 32768);
                return int32_t(uint32_t(x) * a + uint32_t(a >> 1) + uint32_t(y) * b + uint32_t(b >> 1) + uint32_t(c));
            };
            const int32_t u = position(m.m0, m.m3, m.m6), v = position(m.m1, m.m4, m.m7);
            // The shift rounds down for negative positions too: -1 lies in column -1 with a
            // fraction of 255. Blending uses the upper 8 of the 15 fraction bits.
            const int32_t sx = u >> 15, sy = v >> 15, fx = (u & 0x7FFF) >> 7, fy = (v & 0x7FFF) >> 7;
            uint8_t* const out = to.at(x, y);
            const auto nearest = [&](int32_t px, int32_t py) {
                return from.at(std::clamp(px, rect.left, rect.right - 1), std::clamp(py, rect.top, rect.bottom - 1));
            };
            // Blending also reads the pixel to the right and the one below, so a position one
            // column before or one row above the source still touches it.
            const __tag_rect extended = {rect.left - 1, rect.top - 1, rect.right, rect.bottom};
            const bool isNearest = mode == kNearest || mode == kNearestFill;
            const bool fills = mode == kNearestFill || mode == kBilinearFill;
            if (!holds(isNearest ? rect : extended, sx, sy)) {
                const uint8_t* const pixel = fills ? nearest(sx, sy) : background;
                // A null pixel leaves the old one in place. kBilinearAlpha takes only colours from
                // the background and clears the alpha in either case.
                if (pixel) std::copy_n(pixel, mode == kBilinearAlpha ? 3 : channels, out);
                if (mode == kBilinearAlpha) out[3] = 0;
                continue;
            }
            for (int n = 0; n < channels; ++n) {
                const auto value = [&](int32_t px, int32_t py) -> int {
                    if (holds(rect, px, py)) return from.at(px, py)[n];
                    // Without a background the old pixel takes part, which works because each
                    // channel is read here before it is written below.
                    if (mode == kBilinearBackground) return background ? background[n] : out[n];
                    return mode == kBilinearAlpha && n == 3 ? 0 : nearest(px, py)[n];
                };
                const int a = value(sx, sy), b = value(sx + 1, sy), c = value(sx, sy + 1), d = value(sx + 1, sy + 1);
                // t and w are the upper and the lower row blended across, scaled by 256. With a, b
                // and c at 0, d at 255 and both fractions at 128, t is 0, w is 32640 and the
                // result is 16320 >> 8 = 63.
                const int t = a * 256 + fx * (b - a), w = c * 256 + fx * (d - c);
                out[n] = isNearest ? a : static_cast<uint8_t>((t + ((fy * (w - t)) >> 8)) >> 8);
            }
        }
}

// The channels differ, so that mixing them up would show.
const uint8_t kGrey[4] = {10, 100, 200, 50};

}  // namespace

TEST(Transform, EqualsOnePixelAtATime) {
    std::mt19937 random(3);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    std::uniform_real_distribution<double> unit(-1, 1);
    const uint32_t kBits[] = {8, 24, 32};
    for (int round = 0; round < 1500; ++round) {
        const auto side = below(2) ? GuardedBlock::Before : GuardedBlock::Behind;
        const uint32_t bits = kBits[below(3)];
        const int left = below(20) - 10, top = below(20) - 10;
        GuardedLayer from(bits, {left, top, left + 1 + below(60), top + 1 + below(30)}, below(4), side);
        GuardedLayer to(bits, {-20, -20, 60 + below(20), 20}, below(4), side);
        from.fillRandomly(random);
        to.fillRandomly(random);
        // kBilinearAlpha is kept to 32 bits, as Transform draws nothing in it for the other
        // formats.
        const INTER_MODE mode = static_cast<INTER_MODE>(below(bits == 32 ? 6 : 5));
        const uint8_t* const background = below(2) ? kGrey : nullptr;

        TMATRIX matrix = turned(360 * unit(random), 2 * unit(random), 2 * unit(random), 0, 0);
        // Quarter turns and mirrored sides with a scale of 1 reach the shortcuts for straight
        // runs, which random angles hardly meet.
        if (below(2)) matrix = turned(90 * below(4), below(2) ? 1 : 2 * unit(random), below(2) ? -1 : 1, 0, 0);
        // Flattens the matrix so that it has no inverse of its own. Both drawings call FixMatrix
        // and MatrixInvert alike, so they must still agree.
        if (below(10) == 0) matrix.m0 = matrix.m3 = 0;
        // So small that positions leave the range of fixed point within a row.
        if (below(10) == 0) matrix = turned(below(2) * 30, 1e-4 * unit(random), 1e-4, 0, 0);
        // Half steps put samples exactly on pixel borders and centres, where rounding decides.
        matrix.m6 = below(40) / 2.0 + (below(2) ? unit(random) : 0);
        matrix.m7 = below(20) / 2.0 + (below(2) ? unit(random) : 0);
        // An identity is copied without regard to mode or background, which the plain drawing
        // doesn't imitate.
        if (IsMatrixIdentity(&matrix)) continue;

        // Never empty, as it starts at 4 at the latest and ends at 20 across and 5 down at the
        // earliest, but it may stick out of the destination.
        const __tag_rect clip = {-25 + below(30), -25 + below(30), 20 + below(100), 5 + below(20)};
        GuardedLayer expected = to;
        drawPlainly(expected, from, clip, matrix, background, mode);
        ASSERT_EQ(TransformByTable(&to, &from, &clip, &matrix, background, mode, nullptr), &to);
        ASSERT_TRUE(to == expected) << "round " << round << ", mode " << int(mode) << ", bits " << bits;
    }
}

TEST(Transform, FindsTheNearestPixel) {
    const Picture picture = noisePicture(300, 200, 4);
    struct Case {
        const char* why;
        TMATRIX matrix;
        int32_t left, top;
    };
    for (const Case& c :
         {Case{"twice as large", turned(0, 2, 2, 0, 0), 0, 0}, Case{"turned", turned(30, 1, 1, 100.3, 0.7), 0, 0},
          Case{"from the left of the page", turned(30, 1.5, 1.5, 20, 10), -50, -70}}) {
        const GuardedLayer from = layerOf(picture, c.left, c.top);
        GuardedLayer to(24, {-200, -200, 600, 400});
        ASSERT_TRUE(Transform(&to, &from, &to.rect, &c.matrix, nullptr, kNearest));
        TMATRIX inverse;
        // Works from the matrix in double precision, so an error shared by the fixed-point drawing
        // and its plain twin would show here.
        MatrixInvert(&inverse, &c.matrix);
        int compared = 0;
        for (int y = -200; y < 400; ++y)
            for (int x = -200; x < 600; ++x) {
                const DPOINT centre = {x + 0.5, y + 0.5};
                DPOINT origin;
                TransformDPoint(&centre, &inverse, &origin);
                // The matrix has 15 fraction bits.
                const double drift = (std::abs(x) + std::abs(y) + 4) / 32768.0;
                const auto isNearEdge = [&](double v) { return std::fabs(v - std::round(v)) <= drift; };
                if (isNearEdge(origin.x) || isNearEdge(origin.y)) continue;
                const int sx = int(std::floor(origin.x)), sy = int(std::floor(origin.y));
                const std::array<uint8_t, 3> nothing = {};
                const uint8_t* const expected = holds(from.rect, sx, sy) ? from.at(sx, sy) : nothing.data();
                ASSERT_EQ(std::memcmp(to.at(x, y), expected, 3), 0) << c.why << ": " << x << ", " << y;
                compared += expected != nothing.data();
            }
        // Keeps the test from passing when nearly all samples were skipped or missed the source.
        EXPECT_GT(compared, 40000) << c.why;
    }
}

TEST(Transform, BlendsAsExactlyAsBytesCan) {
    const GuardedLayer from = layerOf(smoothPicture(300, 200));
    const TMATRIX matrices[] = {turned(30, 1, 1, 100, 10), turned(0, 0.8, 1.3, 2.3, 4.7), shifted(10.3, 7.6)};
    for (const TMATRIX& matrix : matrices) {
        GuardedLayer to(24, {0, 0, 320, 280});
        ASSERT_TRUE(Transform(&to, &from, &to.rect, &matrix, nullptr, kBilinearFill));
        TMATRIX inverse;
        MatrixInvert(&inverse, &matrix);
        int compared = 0;
        for (int y = 0; y < 280; ++y)
            for (int x = 0; x < 320; ++x) {
                const DPOINT centre = {x + 0.5, y + 0.5};
                DPOINT at;
                TransformDPoint(&centre, &inverse, &at);
                const int sx = int(std::floor(at.x)), sy = int(std::floor(at.y));
                // The blend needs a neighbour to the right and below, which columns 0 to 298 of
                // 300 and rows 0 to 198 of 200 have.
                if (sx < 0 || sy < 0 || sx > 298 || sy > 198) continue;
                const double fx = at.x - sx, fy = at.y - sy;
                for (int n = 0; n < 3; ++n) {
                    const double expected = (from.at(sx, sy)[n] * (1 - fx) + from.at(sx + 1, sy)[n] * fx) * (1 - fy) +
                                            (from.at(sx, sy + 1)[n] * (1 - fx) + from.at(sx + 1, sy + 1)[n] * fx) * fy;
                    // Fractions are cut to 256 steps and the shifts round down, hence the margin.
                    ASSERT_NEAR(to.at(x, y)[n], expected, 2) << x << ", " << y;
                }
                ++compared;
            }
        EXPECT_GT(compared, 30000);
    }
}

TEST(Transform, TreatsTheSourcesEdgeByMode) {
    GuardedLayer from(32, {2, 0, 6, 4});
    from.fill(200);
    for (int32_t y = 0; y < 4; ++y)
        for (int32_t x = 2; x < 6; ++x) from.at(x, y)[3] = 255;
    // Half a pixel down keeps the fractions of the rows at 0, a whole one across makes those of the columns a half.
    const TMATRIX matrix = shifted(1, 0.5);
    const uint8_t black[4] = {};
    struct Case {
        const char* why;
        INTER_MODE mode;
        const uint8_t* background;
        std::array<int, 3> colours;  // beyond the left edge, on it, inside
        std::array<int, 3> alphas;
    };
    // Destination columns 1, 2 and 3 blend source columns 0 with 1, 1 with 2 and 2 with 3, and the
    // source begins at 2. Blending into old pixels on the edge thus gives 40 + 160 / 2 = 120 for
    // colours and 40 + 215 / 2, cut to 147, for alpha.
    for (const Case& c : {
             Case{"the edge goes on", kBilinear, nullptr, {40, 200, 200}, {40, 255, 255}},
             Case{"the edge goes on, the background beyond", kBilinear, black, {0, 200, 200}, {0, 255, 255}},
             Case{"into the background", kBilinearBackground, black, {0, 100, 200}, {0, 127, 255}},
             Case{"into the old pixels", kBilinearBackground, nullptr, {40, 120, 200}, {40, 147, 255}},
             Case{"for ever", kBilinearFill, nullptr, {200, 200, 200}, {255, 255, 255}},
             Case{"alpha fades out", kBilinearAlpha, nullptr, {40, 200, 200}, {0, 127, 255}},
         }) {
        GuardedLayer to(32, {0, 0, 8, 4});
        to.fill(40);
        ASSERT_TRUE(Transform(&to, &from, &to.rect, &matrix, c.background, c.mode));
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(to.at(1 + i, 1)[0], c.colours[i]) << c.why << ", column " << 1 + i;
            EXPECT_EQ(to.at(1 + i, 1)[3], c.alphas[i]) << c.why << ", column " << 1 + i;
        }
    }
}

// Samples are taken at a pixel's centre, but pixels count from their corner.
TEST(Transform, HalfAPixelBringsTheSourceItself) {
    const GuardedLayer from = layerOf(noisePicture(40, 30, 1));
    // The centre of column 7 is 7.5, so a shift of 7.5 brings it exactly to position 0 and no
    // fraction remains. A shift of 1 leaves a half and averages two columns.
    const TMATRIX half = shifted(7.5, 3.5), whole = shifted(1, 0.5);
    GuardedLayer to(24, {7, 3, 46, 32}), average(24, {1, 0, 39, 29});
    ASSERT_TRUE(Transform(&to, &from, nullptr, &half, nullptr, kBilinearFill));
    ASSERT_TRUE(Transform(&average, &from, nullptr, &whole, nullptr, kBilinearFill));
    for (int y = 0; y < 29; ++y) {
        ASSERT_EQ(std::memcmp(to.at(7, y + 3), from.at(0, y), 39 * 3), 0);
        for (int x = 1; x < 39; ++x) ASSERT_EQ(average.at(x, y)[0], (from.at(x - 1, y)[0] + from.at(x, y)[0]) / 2);
    }
}

TEST(Transform, MakesClearedLayersAndRefusesOthers) {
    const GuardedLayer from = layerOf(noisePicture(10, 8, 1));
    const TMATRIX turn = turned(45, 1, 1, 0, 0);
    LAYER* const made = Transform(nullptr, &from, nullptr, &turn, nullptr, kNearest);
    ASSERT_TRUE(made);
    // Turned by 45 degrees, 10 by 8 pixels reach from -8 * 0.707 = -5.66 to 7.07 across and down
    // to 18 * 0.707 = 12.73; the rectangle is rounded outwards.
    EXPECT_EQ(made->rect, (__tag_rect{-6, 0, 8, 13}));
    // This corner lies outside the turned picture, so it shows what a new layer starts with.
    EXPECT_EQ(*pixelAt(*made, -6, 0), 0);
    EXPECT_EQ(Transform(made, &from, nullptr, &turn, nullptr, kBilinearAlpha), made) << "32 bits only; draws nothing";
    DestroyLayer(made);

    GuardedLayer other(32, {0, 0, 10, 8});
    const __tag_rect empty = {3, 3, 3, 5};
    EXPECT_FALSE(Transform(&other, &from, nullptr, &turn, nullptr, kNearest)) << "pixels of another size";
    EXPECT_FALSE(Transform(nullptr, &from, &empty, &turn, nullptr, kNearest));
    EXPECT_FALSE(Transform(nullptr, nullptr, nullptr, &turn, nullptr, kNearest));
}

TEST(Transform, IdentityCopies) {
    const GuardedLayer from = layerOf(noisePicture(10, 8, 1));
    const __tag_rect clip = {2, 3, 50, 50};
    // A shift this slight still counts as identity, so the mode and the background given below
    // play no part.
    const TMATRIX nearly = shifted(5e-7, 0);
    LAYER* const copy = Transform(nullptr, &from, &clip, &nearly, kGrey, kBilinearFill);
    ASSERT_TRUE(copy);
    // The clip is cut to the picture, which leaves 8 columns; the last row is compared as 8 * 3
    // bytes.
    EXPECT_EQ(copy->rect, (__tag_rect{2, 3, 10, 8}));
    EXPECT_EQ(std::memcmp(pixelAt(*copy, 2, 7), from.at(2, 7), 24), 0);
    DestroyLayer(copy);
}

TEST(TransformWithMask, FadesTheMaskOutOverTheEdge) {
    for (const uint32_t bits : {8, 24, 32})
        for (const INTER_MODE mode : {kBilinear, kBilinearBackground, kBilinearFill, kBilinearAlpha}) {
            GuardedLayer from(bits, {0, 0, 4, 4}), fromMask(8, {0, 0, 4, 4});
            from.fill(200);
            fromMask.fill(255);
            GuardedLayer to(bits, {-1, -1, 7, 7}), toMask(8, {-1, -1, 7, 7});
            to.fill(40);
            toMask.fill(40);
            LAYER *image = &to, *mask = &toMask;
            const TMATRIX matrix = shifted(1, 1);
            ASSERT_TRUE(TransformWithMask(&image, &mask, &from, &fromMask, &to.rect, &matrix, nullptr, mode));
            for (int x = 0; x < 5; ++x) {
                // At a corner one of four equally weighted samples is set, and 255 / 4 is cut to
                // 63; along an edge two are set, which gives 127.
                EXPECT_EQ(*toMask.at(x, 0), x == 0 || x == 4 ? 63 : 127);
                EXPECT_EQ(*toMask.at(x, 2), x == 0 || x == 4 ? 127 : 255);
                EXPECT_EQ(*to.at(x, 0), 200);
            }
            EXPECT_EQ(*toMask.at(5, 2), 0);
            EXPECT_EQ(*to.at(5, 2), 40) << "beyond the ring";
        }
}

TEST(TransformWithMask, CoversEveryKindOfMask) {
    const GuardedLayer from = layerOf(noisePicture(10, 8, 1));
    GuardedLayer sameMask(8, {0, 0, 10, 8}), otherMask(8, {2, 2, 6, 6});
    sameMask.fill(255);
    otherMask.fill(255);
    // Doubling leads (10, 10) back to source pixel (5, 5), which both masks cover, and (18, 14) to
    // (9, 7), beyond the smaller one.
    const TMATRIX matrix = turned(0, 2, 2, 0, 0);
    const __tag_rect page = {0, 0, 20, 16};
    struct Case {
        const char* why;
        const LAYER* mask;
        int inside, outside;  // the mask at (10, 10) and (18, 14)
    };
    for (const Case& c :
         {Case{"none: the picture's own coverage", nullptr, 255, 255},
          Case{"as large as the picture", &sameMask, 255, 255}, Case{"a smaller one", &otherMask, 255, 0}}) {
        LAYER *image = nullptr, *mask = nullptr;
        ASSERT_TRUE(TransformWithMask(&image, &mask, &from, c.mask, &page, &matrix, nullptr, kNearest));
        ASSERT_TRUE(image && mask) << c.why;
        EXPECT_EQ(std::memcmp(pixelAt(*image, 10, 10), from.at(5, 5), 3), 0) << c.why;
        EXPECT_EQ(*pixelAt(*mask, 10, 10), c.inside) << c.why;
        EXPECT_EQ(*pixelAt(*mask, 18, 14), c.outside) << c.why;
        DestroyLayer(image);
        DestroyLayer(mask);

        image = nullptr;
        // A null address for the mask asks for the picture alone, and without a clip the whole
        // transformed source is drawn.
        EXPECT_TRUE(TransformWithMask(&image, nullptr, &from, c.mask, nullptr, &matrix, nullptr, kBilinearFill))
            << c.why << ", but nobody wants it";
        DestroyLayer(image);
    }
    LAYER* image = nullptr;
    const __tag_rect empty = {};
    // An empty clip is refused before a layer is made, so there is nothing to destroy.
    EXPECT_FALSE(TransformWithMask(&image, nullptr, &from, &sameMask, &empty, &matrix, nullptr, kNearest));
}

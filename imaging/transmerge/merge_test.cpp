/*
 * Checks the merging of masks and layers against arithmetic done one pixel at a time. Small
 * helpers restate the byte formulas; each test opens its own engine, fills guarded layers, calls a
 * merge and compares the bytes. Some tests go through every pair of byte values, one rebuilds
 * merges of random areas, masks and opacities by hand, and the rest pin opacity zero, the pixel
 * formats and the area two masks share. A merge writes into its destination, so layers whose old
 * pixels are needed again are copied first.
 */
#include <gtest/gtest.h>

#include "imaging/transmerge/test_layers.h"

using namespace TRANSMERGE;

namespace {

// Lets unique_ptr end the engine even when an ASSERT leaves the test early.
struct EngineCloser {
    void operator()(MERGEENGINE* engine) const { UninitMergeEngine(engine); }
};
using Engine = std::unique_ptr<MERGEENGINE, EngineCloser>;

// Rounds a * b / 255 to the nearest whole number: 200 and 100 give 20127 / 255, cut to 78. No tie
// can arise because 255 is odd.
int product(int a, int b) { return (a * b + 127) / 255; }
int unionOf(int a, int b) { return a + b - product(a, b); }
// Both limits keep their own value: with 0 and 150, a 150 stays 150 and 200 becomes 255.
int snapped(int value, int low, int high) { return value < low ? 0 : value > high ? 255 : value; }

}  // namespace

TEST(MergeMask, MultipliesAndUnitesAllPairs) {
    const Engine engine(InitMergeEngine());
    const __tag_rect all = {0, 0, 256, 256};
    GuardedLayer a(8, all), b(8, all);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) *a.at(x, y) = static_cast<uint8_t>(y), *b.at(x, y) = static_cast<uint8_t>(x);
    GuardedLayer both = a, either = a, half = a;
    EXPECT_TRUE(MergeMask(engine.get(), 0, &both, &b, 255, nullptr));
    EXPECT_TRUE(MergeMask(engine.get(), 2, &either, &b, 255, nullptr));
    EXPECT_TRUE(MergeMask(engine.get(), 0, &half, &b, 128, nullptr));
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            ASSERT_EQ(*both.at(x, y), std::lround(x * y / 255.0));
            ASSERT_EQ(*either.at(x, y), x + y - std::lround(x * y / 255.0));
            // The opacity scales the second mask and is rounded there before the masks are
            // multiplied. For x = 3 and y = 200 that gives 2 and then 2; multiplying the masks
            // first would end at 1.
            ASSERT_EQ(*half.at(x, y), product(product(128, x), y));
        }
}

TEST(MergeMask, OpacityZeroClearsOrLeaves) {
    const Engine engine(InitMergeEngine());
    GuardedLayer mask(8, {0, 0, 20, 3}), other(8, {0, 0, 20, 3});
    mask.fill(200);
    other.fill(90);
    EXPECT_TRUE(MergeMask(engine.get(), 2, &mask, &other, 0, nullptr));
    EXPECT_EQ(*mask.at(5, 1), 200);
    // The clip runs past the layer's right edge and covers row 1 alone. The pixels checked below
    // lie just inside it, one column to its left and one row under it.
    const __tag_rect clip = {3, 1, 30, 2};
    EXPECT_TRUE(MergeMask(engine.get(), 0, &mask, &other, 0, &clip));
    EXPECT_EQ(*mask.at(3, 1), 0);
    EXPECT_EQ(*mask.at(2, 1), 200);
    EXPECT_EQ(*mask.at(3, 2), 200);
}

// What is lost in two rounded products stays within one level.
TEST(MergeLayer, BlendsAsExactlyAsBytesCan) {
    const Engine engine(InitMergeEngine());
    const __tag_rect all = {0, 0, 256, 256};
    GuardedLayer to(24, all), from(24, all), mask(8, all);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            std::fill_n(to.at(x, y), 3, static_cast<uint8_t>(y));
            std::fill_n(from.at(x, y), 3, static_cast<uint8_t>(x));
        }
    for (const int coverage : {0, 1, 2, 50, 127, 128, 129, 200, 253, 254, 255}) {
        mask.fill(static_cast<uint8_t>(coverage));
        GuardedLayer merged = to;
        ASSERT_TRUE(MergeLayer(engine.get(), &merged, nullptr, &from, &mask, 255, nullptr));
        // Each of the two products is off by at most half a level, so their sum is off by at most
        // one. At coverage 0 or 255 both products are exact.
        const double tolerance = coverage == 0 || coverage == 255 ? 0 : 1;
        for (int y = 0; y < 256; ++y)
            for (int x = 0; x < 256; ++x)
                ASSERT_NEAR(*merged.at(x, y), (x * coverage + y * (255 - coverage)) / 255.0, tolerance);
    }
}

// The blocks and shortcuts beside the plain arithmetic of one pixel.
TEST(MergeLayer, EqualsOnePixelAtATime) {
    const Engine engine(InitMergeEngine());
    std::mt19937 random(11);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 400; ++round) {
        const auto side = round % 2 ? GuardedBlock::Before : GuardedBlock::Behind;
        const auto area = [&] {
            // Areas end at column 81 and row 6 at the most, so the loops over 90 columns and 10
            // rows below reach all their pixels.
            const int x = below(12), y = below(3);
            return __tag_rect{x, y, x + 1 + below(70), y + 1 + below(4)};
        };
        GuardedLayer to(24, area(), below(5), side), from(24, area(), below(5), side);
        GuardedLayer toMask(8, area(), below(5), side), fromMask(8, area(), below(5), side);
        for (GuardedLayer* layer : {&to, &from}) layer->fillRandomly(random);
        for (GuardedLayer* layer : {&toMask, &fromMask}) layer->fillLikeMask(random);
        const bool hasToMask = below(2), hasFromMask = below(2), hasThresholds = below(2);
        const int opacity = below(2) ? 255 : below(256), low = below(60), high = 255 - below(60);
        const __tag_rect clip = area();

        GuardedLayer expected = to, expectedMask = toMask;
        bool any = false;
        for (int y = 0; y < 10; ++y)
            for (int x = 0; x < 90; ++x) {
                const auto holds = [&](const __tag_rect& r) {
                    return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
                };
                if (!holds(clip) || !holds(to.rect) || !holds(from.rect) || (hasToMask && !holds(toMask.rect)) ||
                    (hasFromMask && !holds(fromMask.rect)))
                    continue;
                // Set before the opacity is looked at: a merge with a common pixel must report
                // true even when opacity 0 changes nothing.
                any = true;
                if (opacity == 0) continue;
                // Thresholds count only with a source mask; without one the destination mask isn't
                // snapped either.
                const bool snaps = hasThresholds && hasFromMask;
                const int sm = hasFromMask ? *fromMask.at(x, y) : 255;
                const int coverage = product(opacity, snaps ? snapped(sm, low, high) : sm);
                int k = 0;
                if (hasToMask) {
                    uint8_t& dm = *expectedMask.at(x, y);
                    const int both = unionOf(snaps ? snapped(dm, low, high) : dm, coverage);
                    // The source's share of the joined coverage in 256ths, at most 256 because the
                    // union is never below the coverage. An empty destination mask gives 256 and
                    // takes the source whole; a mask of 255 with coverage 128 gives 128, which
                    // moves 100 towards 200 as far as 150. A union of 0 must not be divided by.
                    k = both ? coverage * 256 / both : 0;
                    dm = static_cast<uint8_t>(both);
                }
                for (int n = 0; n < 3; ++n) {
                    uint8_t& d = expected.at(x, y)[n];
                    const int s = from.at(x, y)[n];
                    d = static_cast<uint8_t>(hasToMask ? d + (((s - d) * k) >> 8)
                                                       : d - product(coverage, d) + product(coverage, s));
                }
            }

        LAYER* const toMaskOrNone = hasToMask ? &toMask : nullptr;
        LAYER* const fromMaskOrNone = hasFromMask ? &fromMask : nullptr;
        EXPECT_EQ(hasThresholds
                      ? MergeLayer_2(engine.get(), &to, toMaskOrNone, &from, fromMaskOrNone, opacity, &clip, low, high)
                      : MergeLayer(engine.get(), &to, toMaskOrNone, &from, fromMaskOrNone, opacity, &clip),
                  any);
        // Row padding is compared too, so a write past the end of a row shows up.
        ASSERT_TRUE(to == expected) << "round " << round;
        ASSERT_TRUE(toMask == expectedMask) << "round " << round;
    }
}

TEST(MergeLayer, TakesOnly24Bits) {
    const Engine engine(InitMergeEngine());
    GuardedLayer to(24, {0, 0, 4, 4}), from(32, {0, 0, 4, 4});
    EXPECT_FALSE(MergeLayer(engine.get(), &to, nullptr, &from, nullptr, 128, nullptr));
    EXPECT_TRUE(MergeLayer(engine.get(), &to, nullptr, &from, nullptr, 0, nullptr)) << "nothing to do is done";
}

TEST(MergeMask2, CombinesTheCommonPartAndCopiesTheRest) {
    const Engine engine(InitMergeEngine());
    GuardedLayer out(8, {0, 0, 12, 6}), a(8, {1, 1, 8, 5}), b(8, {4, 0, 11, 4});
    a.fill(200);
    b.fill(100);
    const __tag_rect clip = {2, 0, 12, 6};
    struct Case {
        int mode, opacityOfB, opacityOfA, common;
    };
    // The opacities weigh the common part alone. In the last case 100 at 30 gives 12, 200 at 60
    // gives 47, and their product is 2.
    for (const Case& c :
         {Case{0, 255, 255, product(200, 100)}, Case{2, 255, 255, unionOf(200, 100)}, Case{2, 0, 255, 200},
          Case{2, 255, 0, 100}, Case{0, 30, 60, product(product(30, 100), product(60, 200))}}) {
        out.fill(7);
        EXPECT_TRUE(MergeMask2(engine.get(), c.mode, &out, &a, &b, c.opacityOfB, c.opacityOfA, &clip));
        for (int y = 0; y < 6; ++y)
            for (int x = 0; x < 12; ++x) {
                const bool inA = x >= 1 && x < 8 && y >= 1 && y < 5, inB = x >= 4 && x < 11 && y < 4;
                const int expected = x < 2 ? 7 : inA && inB ? c.common : inA ? 200 : inB ? 100 : 7;
                ASSERT_EQ(*out.at(x, y), expected) << x << ", " << y;
            }
    }
    EXPECT_TRUE(MergeMask2_2(engine.get(), 0, &out, &a, &b, 255, 255, &clip, 0, 150));
    EXPECT_EQ(*out.at(5, 2), 100) << "200 counts as 255";
}

/*
 * Feeds random and extreme numbers to the transforming, covering and merging functions, round
 * after round, while guarded layers turn a stray access into a crash. Each round picks a common
 * place, puts layers and clips near it, and runs the calls on the same layers, so later calls work
 * on what earlier ones drew. Counters record how often something was really drawn, and the checks
 * at the end use them to show that the rounds did not just get refused.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>

#include "imaging/transmerge/test_layers.h"

using namespace TRANSMERGE;

// Matrices and rectangles come from stored projects, and those may hold anything. Guard pages lie around the layers.
TEST(BadInput, NeverLeavesTheLayers) {
    // Text that is no number makes atoi answer 0. No round runs then, and the test fails at the
    // end, since 0 is not greater than 0.
    const char* const wanted = std::getenv("ZEL_MUTATIONS");
    const int rounds = wanted ? std::atoi(wanted) : 4000;
    // The fixed seed repeats the same numbers in each run of a build, so a round named by
    // SCOPED_TRACE can be reached again.
    std::mt19937 random(9);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    const auto number = [&]() -> double {
        const double special[] = {0,   -0.0, 1e-7,  1,      -1,  1e6,      1e12, -1e300,
                                  3e9, -3e9, 1e300, 1e-300, 0.5, INFINITY, NAN,  -INFINITY};
        // Two of three numbers are modest, from -10 to 9.99; the rest come from the table.
        return below(3) ? below(2000) / 100.0 - 10 : special[below(16)];
    };
    const auto coordinate = [&] {
        const int32_t special[] = {INT32_MIN, INT32_MIN + 1, -65537, -65536, 65535, 65536, INT32_MAX - 1, INT32_MAX};
        return below(3) ? below(60) - 20 : below(2) ? special[below(8)] : static_cast<int32_t>(random());
    };
    // Most layers and clips of a round meet, wherever that is.
    int32_t placeX = 0, placeY = 0;
    const auto near = [&](int32_t place) {
        // The sum is made in 64 bits and stops 60 short of INT32_MAX, which leaves room for the
        // widths of up to 49 that callers add.
        return static_cast<int32_t>(std::clamp<int64_t>(int64_t{place} + below(30), INT32_MIN, INT32_MAX - 60));
    };
    const auto rect = [&] {
        // A third of the rectangles have unrelated corners and may be reversed. The others can
        // still be empty, as below(50) may give 0.
        if (below(3) == 0) return __tag_rect{coordinate(), coordinate(), coordinate(), coordinate()};
        const int32_t left = near(placeX), top = near(placeY);
        return __tag_rect{left, top, left + below(50), top + below(50)};
    };
    MERGEENGINE* const engine = InitMergeEngine();
    const uint32_t kBits[] = {8, 24, 32};

    int transformed = 0, covered = 0, merged = 0;
    for (int round = 0; round < rounds; ++round) {
        SCOPED_TRACE(round);
        placeX = coordinate(), placeY = coordinate();
        const auto side = below(2) ? GuardedBlock::Before : GuardedBlock::Behind;
        const uint32_t bits = kBits[below(3)];
        const auto layer = [&](uint32_t depth) {
            const int32_t left = near(placeX), top = near(placeY);
            return GuardedLayer(depth, {left, top, left + 1 + below(40), top + 1 + below(12)}, 0, side);
        };
        GuardedLayer to = layer(bits), toMask = layer(8), from = layer(bits), fromMask = layer(8);
        if (below(2)) fromMask = GuardedLayer(8, from.rect, 0, side);
        // A third column of 0, 0, 1 keeps the matrix affine. One round in four replaces it with
        // nine free numbers.
        TMATRIX matrix = {number(), number(), 0, number(), number(), 0, number(), number(), 1};
        if (below(4) == 0)
            matrix = {number(), number(), number(), number(), number(), number(), number(), number(), number()};
        const __tag_rect clip = rect(), shape = rect();
        const __tag_rect* const clipOrNone = below(4) ? &clip : nullptr;
        const INTER_MODE mode = static_cast<INTER_MODE>(below(8));

        LAYER* const drawn = TransformByTable(&to, &from, clipOrNone, &matrix, nullptr, mode, nullptr);
        EXPECT_TRUE(!drawn || drawn == &to);
        transformed += drawn != nullptr;
        // The addresses of these copies are passed on, so a changed pointer does not touch the
        // layers themselves.
        LAYER *image = &to, *mask = &toMask;
        TransformWithMask(&image, &mask, &from, below(2) ? &fromMask : nullptr, clipOrNone, &matrix, nullptr, mode);
        covered += RasterPoly4(&toMask, &shape, &matrix, clipOrNone) != nullptr;
        merged += MergeLayer(engine, &to, below(2) ? &toMask : nullptr, &from, below(2) ? &fromMask : nullptr,
                             below(600) - 200, clipOrNone);
        MergeMask(engine, below(3), &toMask, &fromMask, below(600) - 200, clipOrNone);
        MergeMask2(engine, below(3), &toMask, &fromMask, &toMask, below(600) - 200, below(600) - 200, clipOrNone);
        __tag_rect bounds;
        TransformRect(&shape, &matrix, &bounds, nullptr);
    }
    UninitMergeEngine(engine);
    // With 4000 rounds, more than 1000 must transform, more than 200 cover and more than 80 merge.
    EXPECT_GT(transformed, rounds / 4);
    EXPECT_GT(covered, rounds / 20);
    EXPECT_GT(merged, rounds / 50);
}

/*
 * Checks the fastest transforms against the plain ones on random blocks, and both the level and
 * the saturation of flat blocks at every scale. Both tests build a table for the scale in use,
 * since a table serves one scale only. The random numbers start from a fixed state, so a failing
 * round comes back in the next run.
 */
#include "imagelib/jpeg/dct/inverse.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "imagelib/jpeg/tables.h"
#include "testing/guard.h"

namespace jpeg {
namespace {

// The state wraps at 32 bits; the low 8 bits, which repeat soonest, are dropped. From state 1,
// below(4) is 4310654 % 4 = 2. `limit` must not be 0.
struct Random {
    int below(int limit) {
        state = state * 1103515245 + 12345;
        return static_cast<int>((state >> 8) % static_cast<uint32_t>(limit));
    }
    uint32_t state = 1;
};

TEST(InverseDct, FastestIsThePlainOneByteForByte) {
    Random random;
    uint16_t quant[64];
    alignas(32) int16_t block[64], twin[64];
    DequantTable table;
    for (int round = 0; round < 20000; ++round) {
        const int scale = round % 4, size = 8 >> scale;
        // Common quantisers, then the largest that files can hold; values of pictures, then all that fit 16 bits.
        const bool wildQuant = round % 7 == 0, wildValues = round % 5 == 0;
        for (uint16_t& q : quant) q = static_cast<uint16_t>(wildQuant ? random.below(65536) : 1 + random.below(60));
        setDequantTable(table, quant, scale);
        // Half of the blocks end within the first four indexes, or the shortcuts for 0 and up to 2
        // would hardly be met.
        const int last = random.below(2) ? random.below(64) : random.below(4);
        std::fill_n(block, 64, int16_t{0});
        for (int k = 0; k <= last; ++k)
            if (random.below(3) || k == last)
                block[kNaturalOrder[k]] =
                    static_cast<int16_t>(wildValues ? random.below(65536) - 32768 : random.below(200) - 100);
        // Each transform clears its block, so the second needs a copy. Both get the same `last`,
        // as the shortcuts round differently.
        std::copy_n(block, 64, twin);

        GuardedBlock fast(static_cast<size_t>(size) * size), plain(static_cast<size_t>(size) * size);
        inverseDcts().scale[scale](fast.data(), size, block, table, last);
        kPortableInverseDcts.scale[scale](plain.data(), size, twin, table, last);
        ASSERT_TRUE(std::equal(fast.data(), fast.data() + fast.size(), plain.data())) << "round " << round;
        ASSERT_EQ(std::count(block, block + 64, 0), 64) << "the block is ready for the next one";
        ASSERT_EQ(std::count(twin, twin + 64, 0), 64);
    }
}

TEST(InverseDct, KnowsItsLevels) {
    // The sample is 128 + dc * quantiser / 8: -1 times 4 is half a level down, and 127.5 becomes
    // 127.
    struct {
        const char* why;
        int dc, quantiser, sample;
    } constexpr kCases[] = {
        {"an empty block is grey", 0, 8, 128}, {"one step of 8 is one level", 1, 8, 129},
        {"down is rounded down", -1, 4, 127},  {"bright saturates", 2000, 255, 255},
        {"dark saturates", -2000, 255, 0},     {"the largest quantiser saturates", 1, 65535, 255},
    };
    for (const auto& c : kCases)
        for (int scale = 0; scale < 4; ++scale)
            for (const int last : {0, 1, 5, 63}) {
                uint16_t quant[64];
                std::fill_n(quant, 64, static_cast<uint16_t>(c.quantiser));
                DequantTable table;
                setDequantTable(table, quant, scale);
                alignas(32) int16_t block[64] = {static_cast<int16_t>(c.dc)};
                uint8_t samples[64];
                inverseDcts().scale[scale](samples, 8, block, table, last);
                for (int y = 0; y < 8 >> scale; ++y)
                    for (int x = 0; x < 8 >> scale; ++x)
                        ASSERT_EQ(samples[8 * y + x], c.sample) << c.why << ", scale " << scale << ", last " << last;
            }
}

}  // namespace
}  // namespace jpeg

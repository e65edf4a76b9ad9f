/*
 * Checks the forward transform in two ways. Random blocks go through both the version chosen for
 * this processor and the portable one, which must agree in each coefficient; flat blocks with
 * known results then pin down the level, the rounding and the sign.
 */
#include "imagelib/jpeg/dct/forward.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "testing/guard.h"

namespace jpeg {
namespace {

TEST(ForwardDct, FastestIsThePlainOneByteForByte) {
    // A fixed seed repeats the same rounds in each run, so the round number in a message is enough
    // to find a failure again.
    std::mt19937 random(1);
    const auto below = [&](uint32_t limit) { return random() % limit; };
    uint16_t quant[64];
    QuantScale scales[2];
    alignas(16) int16_t fast[2][64], plain[2][64];
    for (int round = 0; round < 20000; ++round) {
        // Common quantisers, ones, then the largest that files can hold; smooth samples, noise, then extremes.
        const uint32_t quantisers = round % 5 == 0 ? 1 : round % 7 == 0 ? 65535 : 60;
        // Each block gets a table of its own, so a version that mixes up the two tables is
        // noticed.
        for (QuantScale& scale : scales) {
            for (uint16_t& q : quant) q = static_cast<uint16_t>(1 + below(quantisers));
            setQuantScale(scale, quant, round % 2);
        }
        GuardedBlock samples(128);
        const uint32_t first = below(200);
        for (uint8_t& sample : samples.bytes())
            sample = static_cast<uint8_t>(round % 3 == 0   ? first + below(20)
                                          : round % 3 == 1 ? below(256)
                                                           : below(2) * 255);
        // The two blocks lie one after the other, 64 bytes each, with no gap between their rows.
        const SampleBlock from[] = {{samples.data(), 8, &scales[0]}, {samples.data() + 64, 8, &scales[1]}};
        forwardDct()(fast, from);
        portableForwardDct(plain, from);
        // The two arrays of 64 are contiguous, so 128 numbers from the first cover both blocks.
        ASSERT_TRUE(std::equal(fast[0], fast[0] + 128, plain[0])) << "round " << round;
    }
}

TEST(ForwardDct, KnowsItsLevels) {
    constexpr struct {
        const char* why;
        int sample, quantiser;
        bool rounded;
        int expected;
    } kCases[] = {
        {"grey is nothing", 128, 1, true, 0},
        {"truncated", 255, 16, false, 63},
        {"rounded", 255, 16, true, 64},
        {"the darkest", 0, 1, true, -1024},
        {"truncated towards 0", 1, 16, false, -63},
        {"a large quantiser", 255, 700, true, 1},
        {"a larger one", 255, 40000, false, 0},
    };
    // A flat block gives (sample - 128) x 8 before quantising. For 255 that is 1016, and 1016 / 16
    // = 63.5 separates truncating from rounding. For 0 it is -1024.
    for (const auto& c : kCases) {
        uint16_t quant[64];
        std::fill_n(quant, 64, static_cast<uint16_t>(c.quantiser));
        QuantScale scale;
        setQuantScale(scale, quant, c.rounded);
        uint8_t samples[64];
        std::fill_n(samples, 64, static_cast<uint8_t>(c.sample));
        alignas(16) int16_t blocks[2][64];
        const SampleBlock block = {samples, 8, &scale}, from[] = {block, block};
        forwardDct()(blocks, from);
        for (const auto& result : blocks) {
            EXPECT_EQ(result[0], c.expected) << c.why;
            // A flat block holds no other frequency, so the remaining 63 coefficients must be 0.
            EXPECT_EQ(std::count(result + 1, result + 64, 0), 63) << c.why;
        }
    }
}

}  // namespace
}  // namespace jpeg

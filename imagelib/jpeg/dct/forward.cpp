/*
 * Turns 8 x 8 samples into quantised coefficients with integer arithmetic. setQuantScale folds the
 * quantiser and the scale that the fast transform leaves into one factor per coefficient; the
 * transform then runs over columns and rows, and a multiplication with a shift replaces the
 * division. forwardDct picks the version for the processor.
 */
#include "imagelib/jpeg/dct/forward.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "imagelib/jpeg/dct/forward_vectors.h"

namespace jpeg {

namespace {

// What the transform leaves for the quantiser to divide by, in units of 1 / 4096.
struct TransformScale {
    // Index 0 gets 4096. The last one, with the smallest cosines, gets about 53800, which still
    // fits 16 bits.
    uint16_t value[64];

    TransformScale() {
        const auto basis = [](int k) { return k == 0 ? 1 : std::numbers::sqrt2 * std::cos(k * std::numbers::pi / 16); };
        for (int i = 0; i < 64; ++i)
            value[i] = static_cast<uint16_t>(std::lround(4096 / (basis(i / 8) * basis(i % 8))));
    }
};

// The factorisation by Arai, Agui and Nakajima, with constants in units of 1 / 256.
void transform(const int32_t in[8], int16_t* out, int step, int level) {
    // Each sum holds two samples, so a level of 256 takes 128 from both. In the differences it
    // cancels out.
    const int32_t sum0 = in[0] + in[7] - level, sum1 = in[1] + in[6] - level;
    const int32_t sum2 = in[2] + in[5] - level, sum3 = in[3] + in[4] - level;
    const int32_t even0 = sum0 + sum3, even3 = sum0 - sum3, even1 = sum1 + sum2, even2 = sum1 - sum2;
    const int32_t z1 = ((even2 + even3) * 181) >> 8;

    const int32_t difference0 = in[0] - in[7], difference1 = in[1] - in[6];
    const int32_t difference2 = in[2] - in[5], difference3 = in[3] - in[4];
    const int32_t odd0 = difference3 + difference2, odd1 = difference2 + difference1, odd2 = difference1 + difference0;
    const int32_t z2 = (237 * odd0 - 98 * odd2) >> 8, z4 = (98 * odd0 + 236 * odd2) >> 8, z3 = (odd1 * 181) >> 8;
    const int32_t z11 = difference0 + z3, z13 = difference0 - z3;

    const int32_t result[8] = {even0 + even1, z11 + z4, even3 + z1, z13 - z2,
                               even0 - even1, z13 + z2, even3 - z1, z11 - z4};
    for (int i = 0; i < 8; ++i) out[i * step] = static_cast<int16_t>(result[i]);
}

}  // namespace

void setQuantScale(QuantScale& scale, const uint16_t quant[64], bool rounded) {
    static const TransformScale transformScale;
    for (int i = 0; i < 64; ++i) {
        // A quantiser of 0 counts as 1, which avoids a division by zero.
        const uint32_t quantiser = std::max<uint32_t>(quant[i], 1);
        // The reciprocal is in units of 1 / 32768. For quantiser 16 it is 2048, and the first
        // factor becomes 4096 x 2048 >> 15 = 256. Very large quantisers can bring the factor down
        // to 0, and the coefficient with it.
        const uint32_t reciprocal = (32768 + quantiser / 2) / quantiser;
        const uint32_t whole = transformScale.value[i];
        scale.factor[i] = static_cast<uint16_t>((whole * reciprocal) >> 15);
        // Half a step is 16384, stored as 32767. For quantiser 1 it is half the factor instead, so
        // it differs by position: the first coefficient stores 4095.
        const uint32_t half = quantiser == 1 ? whole >> 1 : 16384;
        // The products are doubled, so that their high halves are the result, and 1 is added to all of them.
        scale.rounding[i] = static_cast<uint16_t>(rounded ? 2 * half - 1 : 0);
    }
}

void portableForwardDct(int16_t to[2][64], const SampleBlock from[2]) {
    int32_t line[8];
    for (int block = 0; block < 2; ++block) {
        const auto [samples, pitch, scale] = from[block];
        for (int x = 0; x < 8; ++x) {
            for (int y = 0; y < 8; ++y) line[y] = samples[y * pitch + x];
            transform(line, to[block] + x, 8, 256);
        }
        // The rows read what the column pass left in the output block. The level is gone by then,
        // hence the 0.
        for (int y = 0; y < 8; ++y) {
            int16_t* row = to[block] + y * 8;
            std::copy_n(row, 8, line);
            transform(line, row, 1, 0);
            for (int x = 0; x < 8; ++x) {
                const int i = y * 8 + x;
                // Working on the magnitude makes both signs round alike. A flat block of 255 gives
                // 127 x 64 = 8128, and with factor 256 the product is 63.5 x 65536: 63 truncated,
                // 64 rounded. The product is even, so when truncating the extra 1 never carries.
                const uint32_t product = 2 * static_cast<uint32_t>(std::abs(row[x])) * scale->factor[i];
                const auto size = static_cast<int16_t>((product + scale->rounding[i] + 1) >> 16);
                row[x] = row[x] < 0 ? static_cast<int16_t>(-size) : size;
            }
        }
    }
}

ForwardDct forwardDct() {
#ifdef ZEL_JPEG_AVX2
    // The processor is asked once, at the first call. The AVX2 code must not run without this
    // answer.
    static const bool avx2 = __builtin_cpu_supports("avx2");
    if (avx2) return forwardDctAvx2;
#endif
#ifdef ZEL_NEON
    return forwardDctNeon;
#else
    return portableForwardDct;
#endif
}

}  // namespace jpeg

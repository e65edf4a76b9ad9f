#include "imagelib/jpeg/dct/forward.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace jpeg {

namespace {

// What the transform leaves for the quantiser to divide by, in units of 1 / 4096.
struct TransformScale {
    uint16_t value[64];

    TransformScale() {
        const auto basis = [](int k) { return k == 0 ? 1 : std::numbers::sqrt2 * std::cos(k * std::numbers::pi / 16); };
        for (int i = 0; i < 64; ++i)
            value[i] = static_cast<uint16_t>(std::lround(4096 / (basis(i / 8) * basis(i % 8))));
    }
};

// The factorisation by Arai, Agui and Nakajima, with constants in units of 1 / 256.
void transform(const int32_t in[8], int16_t* out, int step, int level) {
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
        const uint32_t quantiser = std::max<uint32_t>(quant[i], 1);
        const uint32_t reciprocal = (32768 + quantiser / 2) / quantiser;
        const uint32_t whole = transformScale.value[i];
        scale.factor[i] = static_cast<uint16_t>((whole * reciprocal) >> 15);
        const uint32_t half = quantiser == 1 ? whole >> 1 : 16384;
        // The products are doubled, so that their high halves are the result, and 1 is added to all of them.
        scale.rounding[i] = static_cast<uint16_t>(rounded ? 2 * half - 1 : 0);
    }
}

void portableForwardDct(int16_t* block, const uint8_t* samples, ptrdiff_t pitch, const QuantScale& scale) {
    int32_t line[8];
    for (int x = 0; x < 8; ++x) {
        for (int y = 0; y < 8; ++y) line[y] = samples[y * pitch + x];
        transform(line, block + x, 8, 256);
    }
    for (int y = 0; y < 8; ++y) {
        int16_t* row = block + y * 8;
        std::copy_n(row, 8, line);
        transform(line, row, 1, 0);
        for (int x = 0; x < 8; ++x) {
            const int i = y * 8 + x;
            const uint32_t product = 2 * static_cast<uint32_t>(std::abs(row[x])) * scale.factor[i];
            const auto size = static_cast<int16_t>((product + scale.rounding[i] + 1) >> 16);
            row[x] = row[x] < 0 ? static_cast<int16_t>(-size) : size;
        }
    }
}

#if defined(__SSE2__)

namespace {

// Eight columns at once. No value leaves 16 bits: the largest is 12871.
using Lanes = int16_t __attribute__((vector_size(16)));

inline __m128i raw(Lanes a) { return reinterpret_cast<__m128i>(a); }
inline Lanes lanes(__m128i a) { return reinterpret_cast<Lanes>(a); }

// (a x 181) >> 8, as the high half of 2a x 23168.
inline Lanes times181(Lanes a) { return lanes(_mm_mulhi_epi16(raw(a + a), _mm_set1_epi16(23168))); }

inline void transform(Lanes x[8]) {
    const Lanes sum0 = x[0] + x[7], sum1 = x[1] + x[6], sum2 = x[2] + x[5], sum3 = x[3] + x[4];
    const Lanes difference0 = x[0] - x[7], difference1 = x[1] - x[6], difference2 = x[2] - x[5],
                difference3 = x[3] - x[4];
    const Lanes even0 = sum0 + sum3, even3 = sum0 - sum3, even1 = sum1 + sum2, even2 = sum1 - sum2;
    const Lanes z1 = times181(even2 + even3);

    const Lanes odd0 = difference3 + difference2, odd1 = difference2 + difference1, odd2 = difference1 + difference0;
    const __m128i low = _mm_unpacklo_epi16(raw(odd0), raw(odd2)), high = _mm_unpackhi_epi16(raw(odd0), raw(odd2));
    const auto combine = [&](int16_t a, int16_t b) {
        const __m128i factors = _mm_set_epi16(b, a, b, a, b, a, b, a);
        return lanes(_mm_packs_epi32(_mm_srai_epi32(_mm_madd_epi16(low, factors), 8),
                                     _mm_srai_epi32(_mm_madd_epi16(high, factors), 8)));
    };
    const Lanes z2 = combine(237, -98), z4 = combine(98, 236), z3 = times181(odd1);
    const Lanes z11 = difference0 + z3, z13 = difference0 - z3;

    x[0] = even0 + even1;
    x[1] = z11 + z4;
    x[2] = even3 + z1;
    x[3] = z13 - z2;
    x[4] = even0 - even1;
    x[5] = z13 + z2;
    x[6] = even3 - z1;
    x[7] = z11 - z4;
}

inline void transpose(Lanes x[8]) {
    __m128i a[8], b[8];
    for (int i = 0; i < 4; ++i) {
        a[2 * i] = _mm_unpacklo_epi16(raw(x[i]), raw(x[i + 4]));
        a[2 * i + 1] = _mm_unpackhi_epi16(raw(x[i]), raw(x[i + 4]));
    }
    for (int i = 0; i < 4; ++i) {
        b[2 * i] = _mm_unpacklo_epi16(a[i], a[i + 4]);
        b[2 * i + 1] = _mm_unpackhi_epi16(a[i], a[i + 4]);
    }
    for (int i = 0; i < 4; ++i) {
        x[2 * i] = lanes(_mm_unpacklo_epi16(b[i], b[i + 4]));
        x[2 * i + 1] = lanes(_mm_unpackhi_epi16(b[i], b[i + 4]));
    }
}

inline Lanes quantise(Lanes value, const uint16_t* factor, const uint16_t* rounding) {
    const Lanes sign = value >> 15;
    const Lanes size = (value ^ sign) - sign;
    const __m128i scale = _mm_load_si128(reinterpret_cast<const __m128i*>(factor));
    const __m128i doubled = raw(size + size);
    // The average of two numbers holds the carry of their sum.
    const __m128i carry = _mm_srli_epi16(
        _mm_avg_epu16(_mm_mullo_epi16(doubled, scale), _mm_load_si128(reinterpret_cast<const __m128i*>(rounding))), 15);
    const Lanes result = lanes(_mm_mulhi_epu16(doubled, scale)) + lanes(carry);
    return (result ^ sign) - sign;
}

}  // namespace

void forwardDct(int16_t* block, const uint8_t* samples, ptrdiff_t pitch, const QuantScale& scale) {
    Lanes x[8];
    for (int y = 0; y < 8; ++y) {
        const __m128i bytes = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(samples + y * pitch));
        x[y] = lanes(_mm_unpacklo_epi8(bytes, _mm_setzero_si128())) - 128;
    }
    transform(x);
    transpose(x);
    transform(x);
    transpose(x);
    for (int y = 0; y < 8; ++y)
        _mm_store_si128(reinterpret_cast<__m128i*>(block) + y,
                        raw(quantise(x[y], scale.factor + 8 * y, scale.rounding + 8 * y)));
}

#else

void forwardDct(int16_t* block, const uint8_t* samples, ptrdiff_t pitch, const QuantScale& scale) {
    portableForwardDct(block, samples, pitch, scale);
}

#endif

}  // namespace jpeg

/*
 * Computes the forward transform of two blocks at once with AVX2, the first block in the lower
 * half of each register and the second in the upper. Samples are widened and centred, transformed
 * by columns, transposed, transformed again, transposed back and quantised. The steps mirror the
 * portable version and must give the same numbers, so a change to the arithmetic belongs in both.
 */
#include "imagelib/jpeg/dct/forward_vectors.h"

#ifdef ZEL_JPEG_AVX2

#include <immintrin.h>

// Lets these functions use AVX2 while the rest of the program is built for older processors. The
// helpers need it too, or the intrinsics couldn't be inlined into them.
#define AVX2 __attribute__((target("avx2")))

namespace jpeg {

namespace {

// Eight columns of two blocks at once. No value leaves 16 bits: the largest is 12871.
using Lanes = int16_t __attribute__((vector_size(32)));

// The bits stay as they are. Lanes gives + and - on 16-bit numbers, whereas on a plain __m256i
// they would work on 64-bit ones.
AVX2 inline __m256i raw(Lanes a) { return reinterpret_cast<__m256i>(a); }
AVX2 inline Lanes lanes(__m256i a) { return reinterpret_cast<Lanes>(a); }

// (a x 181) >> 8, as the high half of 2a x 23168.
AVX2 inline Lanes times181(Lanes a) { return lanes(_mm256_mulhi_epi16(raw(a + a), _mm256_set1_epi16(23168))); }

// (a x factorA + b x factorB) >> 8 of pairs a, b.
AVX2 inline Lanes combine(__m256i low, __m256i high, int factorA, int factorB) {
    // Each 32-bit element holds factorA in its low half and factorB in its high half, matching the
    // interleaved a and b. The mask keeps the sign bits of a negative factorA out of factorB.
    const __m256i factors = _mm256_set1_epi32(factorB * 65536 + (factorA & 0xFFFF));
    // The sum and the shift happen in 32 bits, since the products don't fit 16. Packing undoes the
    // order of the unpacking, because both work within the 128-bit halves.
    return lanes(_mm256_packs_epi32(_mm256_srai_epi32(_mm256_madd_epi16(low, factors), 8),
                                    _mm256_srai_epi32(_mm256_madd_epi16(high, factors), 8)));
}

// Each register is one row, so one pass transforms the columns of both blocks. There is no level
// here, as the samples are centred on loading.
AVX2 inline void transform(Lanes x[8]) {
    const Lanes sum0 = x[0] + x[7], sum1 = x[1] + x[6], sum2 = x[2] + x[5], sum3 = x[3] + x[4];
    const Lanes difference0 = x[0] - x[7], difference1 = x[1] - x[6], difference2 = x[2] - x[5],
                difference3 = x[3] - x[4];
    const Lanes even0 = sum0 + sum3, even3 = sum0 - sum3, even1 = sum1 + sum2, even2 = sum1 - sum2;
    const Lanes z1 = times181(even2 + even3);

    const Lanes odd0 = difference3 + difference2, odd1 = difference2 + difference1, odd2 = difference1 + difference0;
    const __m256i low = _mm256_unpacklo_epi16(raw(odd0), raw(odd2)), high = _mm256_unpackhi_epi16(raw(odd0), raw(odd2));
    const Lanes z2 = combine(low, high, 237, -98), z4 = combine(low, high, 98, 236), z3 = times181(odd1);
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

// Three rounds of interleaving row i with row i + 4 turn rows into columns. The unpacking never
// crosses the 128-bit halves, so each block is transposed by itself.
AVX2 inline void transpose(Lanes x[8]) {
    __m256i a[8], b[8];
    for (int i = 0; i < 4; ++i) {
        a[2 * i] = _mm256_unpacklo_epi16(raw(x[i]), raw(x[i + 4]));
        a[2 * i + 1] = _mm256_unpackhi_epi16(raw(x[i]), raw(x[i + 4]));
    }
    for (int i = 0; i < 4; ++i) {
        b[2 * i] = _mm256_unpacklo_epi16(a[i], a[i + 4]);
        b[2 * i + 1] = _mm256_unpackhi_epi16(a[i], a[i + 4]);
    }
    for (int i = 0; i < 4; ++i) {
        x[2 * i] = lanes(_mm256_unpacklo_epi16(b[i], b[i + 4]));
        x[2 * i + 1] = lanes(_mm256_unpackhi_epi16(b[i], b[i + 4]));
    }
}

// The same eight numbers of two tables.
AVX2 inline __m256i load(const uint16_t* first, const uint16_t* second) {
    // These loads need 16-byte alignment. QuantScale has it, and each row of eight numbers is 16
    // bytes long.
    return _mm256_inserti128_si256(_mm256_castsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(first))),
                                   _mm_load_si128(reinterpret_cast<const __m128i*>(second)), 1);
}

AVX2 inline Lanes quantise(Lanes value, __m256i factor, __m256i rounding) {
    // Twice the largest value is 25742, which still fits a signed lane.
    const __m256i doubled = _mm256_abs_epi16(raw(value + value));
    // The average of two numbers holds the carry of their sum.
    const __m256i carry = _mm256_srli_epi16(_mm256_avg_epu16(_mm256_mullo_epi16(doubled, factor), rounding), 15);
    // The averaging adds a 1 of its own, the same 1 as in the portable code. With a low half of
    // 32768 and a rounding of 32767 the average is 32768, whose top bit is the carry.
    const __m256i size = _mm256_add_epi16(_mm256_mulhi_epu16(doubled, factor), carry);
    return lanes(_mm256_sign_epi16(size, raw(value)));
}

}  // namespace

AVX2 void forwardDctAvx2(int16_t to[2][64], const SampleBlock from[2]) {
    const auto [first, firstPitch, firstScale] = from[0];
    const auto [second, secondPitch, secondScale] = from[1];
    Lanes x[8];
    for (int y = 0; y < 8; ++y) {
        const __m128i a = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(first + y * firstPitch));
        const __m128i b = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(second + y * secondPitch));
        // Subtracting 128 from each sample here equals taking 256 from each sum of two in the
        // portable code.
        x[y] = lanes(_mm256_cvtepu8_epi16(_mm_unpacklo_epi64(a, b))) - 128;
    }
    transform(x);
    transpose(x);
    transform(x);
    // The second transpose brings back natural order, which the factors and the output use.
    transpose(x);
    for (int y = 0; y < 8; ++y) {
        const __m256i row = raw(quantise(x[y], load(firstScale->factor + 8 * y, secondScale->factor + 8 * y),
                                         load(firstScale->rounding + 8 * y, secondScale->rounding + 8 * y)));
        // An aligned store, so `to` must lie on a 16-byte boundary.
        _mm_store_si128(reinterpret_cast<__m128i*>(to[0]) + y, _mm256_castsi256_si128(row));
        _mm_store_si128(reinterpret_cast<__m128i*>(to[1]) + y, _mm256_extracti128_si256(row, 1));
    }
}

}  // namespace jpeg

#endif

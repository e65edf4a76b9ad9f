/*
 * Turns a block of coefficients into 8x8 or 4x4 samples with vector registers. Each register holds
 * one row of the block, so one pass transforms all columns together; a transpose then lets the
 * same pass do the rows, and the last step shifts, clamps and sorts the columns back into lines.
 * Values lose 6 bits before the first pass and 11 after the second. Where and how often a value is
 * rounded must stay as it is, since the samples have to equal those of the plain code.
 */
#include "imagelib/jpeg/dct/inverse_vectors.h"

#ifdef ZEL_JPEG_AVX2

#include <immintrin.h>

#include <algorithm>
#include <cstring>

// The arithmetic is that of inverse.cpp, with all columns, then all rows at once.
#define AVX2 __attribute__((target("avx2")))

namespace jpeg {

namespace {

// Unsigned, so that hostile coefficients wrap.
using Words = uint32_t __attribute__((vector_size(32)));
using Ints = int32_t __attribute__((vector_size(32)));

// The shift has to copy the sign, which unsigned lanes would not do: -1 must stay -1.
AVX2 inline Words shift(Words a, int n) { return reinterpret_cast<Words>(reinterpret_cast<Ints>(a) >> n); }
// Factors count 256ths and the result is rounded down: 3 times 362 is 1086, which gives 4.
AVX2 inline Words times(Words a, uint32_t factor) { return shift(a * factor, 8); }
AVX2 inline __m256i raw(Words a) { return reinterpret_cast<__m256i>(a); }
AVX2 inline Words words(__m256i a) { return reinterpret_cast<Words>(a); }

// Works in place, each lane being a column of its own. `evenDifference` is x[2] - x[6], handed in
// because the first pass knows it more finely than x does.
AVX2 inline void transform8(Words x[8], Words evenDifference) {
    const Words z11 = x[1] + x[7], z12 = x[1] - x[7], z13 = x[5] + x[3], z10 = x[5] - x[3];
    const Words o7 = z11 + z13;
    // One product serves both o6 and o4. Each subtracts before it shifts, and so is rounded once.
    const Words z = (z10 + z12) * 473;
    const Words o6 = shift(z - z10 * 669, 8) - o7;
    const Words o5 = times(z11 - z13, 362) - o6;
    const Words o4 = o5 - shift(z - z12 * 277, 8);
    const Words a = x[0] + x[4], b = x[0] - x[4], s = x[2] + x[6];
    const Words e = times(evenDifference, 362) - s;
    const Words e0 = a + s, e3 = a - s, e1 = b + e, e2 = b - e;
    x[0] = e0 + o7;
    x[1] = e1 + o6;
    x[2] = e2 + o5;
    x[3] = e3 - o4;
    x[4] = e3 + o4;
    x[5] = e2 - o5;
    x[6] = e1 - o6;
    x[7] = e0 - o7;
}

// This is transform8 with only x[0] and x[1] set and its factors merged: 217 = 473 - 256, 145 =
// 362 - 217, -51 = 145 - (473 - 277). Merging saves roundings, so results can differ: for b = 1,
// x[2] gets a + 0 here, but a + 1 there.
AVX2 inline void transform2to8(Words a, Words b, Words x[8]) {
    const Words t1 = times(b, 217), t2 = times(b, 145), t3 = times(b, static_cast<uint32_t>(-51));
    x[0] = a + b;
    x[1] = a + t1;
    x[2] = a + t2;
    x[3] = a - t3;
    x[4] = a + t3;
    x[5] = a - t2;
    x[6] = a - t1;
    x[7] = a - b;
}

AVX2 inline void transpose(Words x[8]) {
    __m256i a[8], b[8];
    // These instructions stay within 128-bit halves, so two rounds give only pieces of four: b[0]
    // has the upper parts of columns 0 and 4. The last round joins them with the lower parts from
    // b[i + 4].
    for (int i = 0; i < 8; i += 2) {
        a[i] = _mm256_unpacklo_epi32(raw(x[i]), raw(x[i + 1]));
        a[i + 1] = _mm256_unpackhi_epi32(raw(x[i]), raw(x[i + 1]));
    }
    for (int i = 0; i < 8; i += 4) {
        b[i] = _mm256_unpacklo_epi64(a[i], a[i + 2]);
        b[i + 1] = _mm256_unpackhi_epi64(a[i], a[i + 2]);
        b[i + 2] = _mm256_unpacklo_epi64(a[i + 1], a[i + 3]);
        b[i + 3] = _mm256_unpackhi_epi64(a[i + 1], a[i + 3]);
    }
    for (int i = 0; i < 4; ++i) {
        x[i] = words(_mm256_permute2x128_si256(b[i], b[i + 4], 0x20));
        x[i + 4] = words(_mm256_permute2x128_si256(b[i], b[i + 4], 0x31));
    }
}

// Column by column, as the row pass leaves them.
AVX2 inline void store(uint8_t* to, ptrdiff_t pitch, const Words x[8]) {
    __m256i pairs[4];
    for (int i = 0; i < 4; ++i) pairs[i] = _mm256_packs_epi32(raw(shift(x[2 * i], 11)), raw(shift(x[2 * i + 1], 11)));
    const __m256i order =
        _mm256_broadcastsi128_si256(_mm_setr_epi8(0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15));
    const __m256i left = _mm256_shuffle_epi8(_mm256_packus_epi16(pairs[0], pairs[1]), order);
    const __m256i right = _mm256_shuffle_epi8(_mm256_packus_epi16(pairs[2], pairs[3]), order);
    const __m256i even = _mm256_unpacklo_epi32(left, right), odd = _mm256_unpackhi_epi32(left, right);
    const __m128i rows[4] = {_mm256_castsi256_si128(even), _mm256_castsi256_si128(odd),
                             _mm256_extracti128_si256(even, 1), _mm256_extracti128_si256(odd, 1)};
    for (int i = 0; i < 4; ++i) {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(to + 2 * i * pitch), rows[i]);
        _mm_storeh_pi(reinterpret_cast<__m64*>(to + (2 * i + 1) * pitch), _mm_castsi128_ps(rows[i]));
    }
}

// The aligned loads rely on the alignment of the block and of the table, in which `limit` starts
// after 256 bytes.
AVX2 inline __m128i limited(const int16_t* block, const DequantTable& table, int row) {
    const __m128i value = _mm_load_si128(reinterpret_cast<const __m128i*>(block + row * 8));
    const __m128i limit = _mm_load_si128(reinterpret_cast<const __m128i*>(table.limit + row * 8));
    return _mm_max_epi16(_mm_min_epi16(value, limit), _mm_sub_epi16(_mm_setzero_si128(), limit));
}

AVX2 inline Words product(const int16_t* block, const DequantTable& table, int row) {
    const __m256i factor = _mm256_load_si256(reinterpret_cast<const __m256i*>(table.factor + row * 8));
    return words(_mm256_cvtepi16_epi32(limited(block, table, row))) * words(factor);
}

AVX2 inline void clear(int16_t* block) {
    for (int i = 0; i < 4; ++i) _mm256_store_si256(reinterpret_cast<__m256i*>(block) + i, _mm256_setzero_si256());
}

AVX2 void inverseTo8x8(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last) {
    const Words level = Words{} + (128u << 11);
    Words x[8];
    // With one coefficient all samples are equal. 1 << 24 is 128 << 17, and a single shift by 17
    // rounds just as 6 and then 11 bits do. The rest of the block is zero already.
    if (last == 0) {
        const int16_t limit = table.limit[0];
        const int32_t dc = std::clamp<int32_t>(block[0], -limit, limit);
        const int32_t value = std::clamp((table.factor[0] * dc + (1 << 24)) >> 17, 0, 255);
        const uint64_t row = static_cast<uint64_t>(value) * 0x0101010101010101;
        for (int u = 0; u < 8; ++u) std::memcpy(to + u * pitch, &row, 8);
        block[0] = 0;
        return;
    }
    // Zig-zag indexes 0 to 2 are places 0, 1 and 8: two rows, and after the transpose two
    // registers.
    if (last <= 2) {
        transform2to8(shift(product(block, table, 0), 6), shift(product(block, table, 1), 6), x);
        transpose(x);
        transform2to8(x[0] + level, x[1], x);
    } else {
        for (int u = 0; u < 8; ++u) x[u] = product(block, table, u);
        // Taken before x[6] loses its bits, this is twice that row with one bit more. For 96, x[6]
        // becomes 1 and sixth 3, so the difference is x[2] - 2 instead of x[2] - 1.
        const Words sixth = shift(x[6], 5);
        for (Words& row : x) row = shift(row, 6);
        transform8(x, x[2] + x[6] - sixth);
        transpose(x);
        // x[0] enters each sample exactly once, so this lifts them all by 128.
        x[0] += level;
        transform8(x, x[2] - x[6]);
    }
    store(to, pitch, x);
    clear(block);
}

using Words4 = uint32_t __attribute__((vector_size(16)));
using Ints4 = int32_t __attribute__((vector_size(16)));

AVX2 inline Words4 shift(Words4 a, int n) { return reinterpret_cast<Words4>(reinterpret_cast<Ints4>(a) >> n); }
AVX2 inline __m128i raw(Words4 a) { return reinterpret_cast<__m128i>(a); }
AVX2 inline Words4 words(__m128i a) { return reinterpret_cast<Words4>(a); }

AVX2 inline void transform4(Words4 x[4]) {
    const Words4 e0 = x[0] + x[2], e1 = x[0] - x[2], s = x[1] + x[3];
    const Words4 d = shift(x[1] * 106 - x[3] * 618, 8);
    x[0] = e0 + s;
    x[1] = e1 + d;
    x[2] = e1 - d;
    x[3] = e0 - s;
}

// Reads only the upper left four by four coefficients, but clears the whole block, since the
// others may be set too.
AVX2 void inverseTo4x4(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int) {
    Words4 x[4];
    for (int u = 0; u < 4; ++u) {
        const __m128i factor = _mm_load_si128(reinterpret_cast<const __m128i*>(table.factor + u * 8));
        x[u] = shift(words(_mm_cvtepi16_epi32(limited(block, table, u))) * words(factor), 6);
    }
    transform4(x);
    const __m128i a = _mm_unpacklo_epi32(raw(x[0]), raw(x[1])), b = _mm_unpackhi_epi32(raw(x[0]), raw(x[1]));
    const __m128i c = _mm_unpacklo_epi32(raw(x[2]), raw(x[3])), d = _mm_unpackhi_epi32(raw(x[2]), raw(x[3]));
    x[0] = words(_mm_unpacklo_epi64(a, c)) + (128u << 11);
    x[1] = words(_mm_unpackhi_epi64(a, c));
    x[2] = words(_mm_unpacklo_epi64(b, d));
    x[3] = words(_mm_unpackhi_epi64(b, d));
    transform4(x);
    const __m128i left = _mm_packs_epi32(raw(shift(x[0], 11)), raw(shift(x[1], 11)));
    const __m128i right = _mm_packs_epi32(raw(shift(x[2], 11)), raw(shift(x[3], 11)));
    const __m128i order = _mm_setr_epi8(0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15);
    alignas(16) uint32_t rows[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(rows), _mm_shuffle_epi8(_mm_packus_epi16(left, right), order));
    for (int u = 0; u < 4; ++u) std::memcpy(to + u * pitch, rows + u, 4);
    clear(block);
}

}  // namespace

// Indexed by scale; the two smallest squares use the functions declared in inverse_vectors.h.
const InverseDcts kAvx2InverseDcts{{inverseTo8x8, inverseTo4x4, inverseTo2x2, inverseTo1x1}};

}  // namespace jpeg

#endif

#include "imagelib/effects/blend.h"

#include <cstring>

#include "imagelib/pixels/wide_registers.h"

#ifdef __x86_64__
#include <immintrin.h>
#endif
#ifdef ZEL_NEON
#include <arm_neon.h>
#endif

namespace effects {

namespace {

// Twice the difference times half the weight is a product of two signed 16-bit numbers, and its high half is the
// answer: that is what vector units do best.
int16_t highProduct(int16_t a, int16_t b) { return static_cast<int16_t>((a * b) >> 16); }

#ifdef __x86_64__
#define AVX2 __attribute__((target("avx2")))

AVX2 inline __m256i load(const uint8_t* from) { return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from)); }

// The distance of the samples times 255 - mask fits 16 bits, and the highest quarter of its product with the weight is
// the change. That product is never a whole number of steps unless it is 0, so rounding a negative one down gives the
// complement. Answers how many bytes are done.
AVX2 size_t blendWithMask(uint8_t* row, const uint8_t* partner, const uint8_t* mask, size_t bytes, int32_t opacity) {
    const __m256i weight = _mm256_set1_epi16(static_cast<int16_t>(648 * opacity));
    const __m256i zero = _mm256_setzero_si256(), ones = _mm256_set1_epi8(-1);
    const auto changes = [&](__m256i distances, __m256i weights) AVX2 {
        return _mm256_srli_epi16(_mm256_mulhi_epu16(_mm256_mullo_epi16(distances, weights), weight), 8);
    };
    size_t i = 0;
    for (; i + 32 <= bytes; i += 32) {
        const __m256i samples = load(row + i), partners = load(partner + i), masks = load(mask + i);
        const __m256i above = _mm256_subs_epu8(samples, partners);
        const __m256i distances = _mm256_or_si256(above, _mm256_subs_epu8(partners, samples));
        const __m256i k = _mm256_xor_si256(masks, ones);
        const __m256i change =
            _mm256_packus_epi16(changes(_mm256_unpacklo_epi8(distances, zero), _mm256_unpacklo_epi8(k, zero)),
                                changes(_mm256_unpackhi_epi8(distances, zero), _mm256_unpackhi_epi8(k, zero)));
        const __m256i grows = _mm256_or_si256(_mm256_cmpeq_epi8(above, zero), _mm256_cmpeq_epi8(masks, ones));
        const __m256i signedChange = _mm256_xor_si256(change, _mm256_andnot_si256(grows, ones));
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(row + i), _mm256_add_epi8(samples, signedChange));
    }
    return i;
}
#endif

}  // namespace

ZEL_WIDE void blendRow(uint8_t* row, const uint8_t* partner, size_t bytes, int32_t opacity) {
    const auto halfWeight = static_cast<int16_t>(324 * opacity);
    size_t i = 0;
#ifdef ZEL_NEON
    // One instruction doubles, multiplies and takes the high half.
    const auto changes = [&](uint8x8_t samples, uint8x8_t partners) {
        const int16x8_t differences = vreinterpretq_s16_u16(vsubl_u8(partners, samples));
        return vmovn_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(differences, halfWeight)));
    };
    for (; i + 16 <= bytes; i += 16) {
        const uint8x16_t samples = vld1q_u8(row + i), partners = vld1q_u8(partner + i);
        const uint8x16_t change = vcombine_u8(changes(vget_low_u8(samples), vget_low_u8(partners)),
                                              changes(vget_high_u8(samples), vget_high_u8(partners)));
        vst1q_u8(row + i, vaddq_u8(samples, change));
    }
#endif
    for (; i < bytes; ++i) {
        const auto twice = static_cast<int16_t>(2 * (partner[i] - row[i]));
        row[i] = static_cast<uint8_t>(row[i] + highProduct(twice, halfWeight));
    }
}

void blendRow(uint8_t* row, const uint8_t* partner, const uint8_t* mask, size_t bytes, int32_t opacity) {
    size_t i = 0;
#ifdef __x86_64__
    static const bool hasAvx2 = __builtin_cpu_supports("avx2");
    if (hasAvx2) i = blendWithMask(row, partner, mask, bytes, opacity);
#endif
    for (; i < bytes; ++i) row[i] = static_cast<uint8_t>(blended(row[i], partner[i], opacity, mask[i]));
}

ZEL_WIDE void splitFields(uint8_t* to, const uint8_t* pixels, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        uint16_t word;
        std::memcpy(&word, pixels + 2 * i, 2);
        to[i] = static_cast<uint8_t>(word >> 11);
        to[i + count] = word >> 5 & 63;
        to[i + 2 * count] = word & 31;
    }
}

ZEL_WIDE void joinFields(uint8_t* pixels, const uint8_t* from, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        const auto word = static_cast<uint16_t>(from[i] << 11 | from[i + count] << 5 | from[i + 2 * count]);
        std::memcpy(pixels + 2 * i, &word, 2);
    }
}

ZEL_WIDE void copyColors(uint8_t* to, const uint8_t* colorsFrom, const uint8_t* othersFrom, size_t pixels,
                         uint32_t colors) {
    for (size_t i = 0; i < pixels; ++i) {
        uint32_t color, other;
        std::memcpy(&color, colorsFrom + 4 * i, 4);
        std::memcpy(&other, othersFrom + 4 * i, 4);
        color = (color & colors) | (other & ~colors);
        std::memcpy(to + 4 * i, &color, 4);
    }
}

// Vector code has to know how often and how far, so the common cases stand on their own.
ZEL_WIDE void spread(uint8_t* to, const uint8_t* from, size_t step, size_t count, int32_t times) {
    if (step == 1 && times == 3) {
        for (size_t i = 0; i < count; ++i) to[3 * i] = to[3 * i + 1] = to[3 * i + 2] = from[i];
    } else if (step == 1 && times == 4) {
        for (size_t i = 0; i < count; ++i) {
            const uint32_t four = from[i] * 0x01010101u;
            std::memcpy(to + 4 * i, &four, 4);
        }
    } else if (step == 2 && times == 2) {
        for (size_t i = 0; i < count; ++i) to[2 * i] = to[2 * i + 1] = from[2 * i];
    } else {
        for (size_t i = 0; i < count; ++i)
            for (int32_t k = 0; k < times; ++k) *to++ = from[i * step];
    }
}

}  // namespace effects

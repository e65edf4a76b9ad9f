#include <cstring>

#include "imagelib/png/filter.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

// Each sample waits for the one to its left. So a step is one whole pixel, and what counts is how many operations stand
// between a pixel and the next.

namespace png {

#ifdef __SSE2__
namespace {

template <size_t kPixel>
__m128i loadPixel(const uint8_t* from) {
    int pixel;
    std::memcpy(&pixel, from, 4);
    return _mm_cvtsi32_si128(pixel);
}

// A pixel of three bytes also writes the first byte of the next, which comes right after.
void storePixel(uint8_t* to, __m128i pixel) {
    const int bytes = _mm_cvtsi128_si32(pixel);
    std::memcpy(to, &bytes, 4);
}

template <size_t kPixel>
void undoSub(uint8_t* row, const uint8_t* filtered, size_t bytes) {
    __m128i left = _mm_setzero_si128();
    for (size_t i = 0; i < bytes; i += kPixel) {
        left = _mm_add_epi8(left, loadPixel<kPixel>(filtered + i));
        storePixel(row + i, left);
    }
}

// The vector mean rounds up and the filter's rounds down. On inverted samples both agree:
// ~(x + (left + above) / 2) = mean(~left, ~above) - x.
template <size_t kPixel>
void undoAverage(uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes) {
    const __m128i ones = _mm_set1_epi8(-1);
    __m128i left = ones;
    for (size_t i = 0; i < bytes; i += kPixel) {
        const __m128i above = _mm_xor_si128(loadPixel<kPixel>(previous + i), ones);
        left = _mm_sub_epi8(_mm_avg_epu8(left, above), loadPixel<kPixel>(filtered + i));
        storePixel(row + i, _mm_xor_si128(left, ones));
    }
}

// Bytes from `at` on that are 0, in whole words.
size_t zeroRun(const uint8_t* at, size_t bytes) {
    size_t run = 0;
    for (uint64_t word; run + sizeof word <= bytes; run += sizeof word) {
        std::memcpy(&word, at + run, sizeof word);
        if (word) break;
    }
    return run;
}

// Two pixels of eight bytes or less, one sample in each lane.
__m128i widenPixels(const uint8_t* from) {
    return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)), _mm_setzero_si128());
}

// With `above` and `corner` known, the predictor is a function of `left` alone, and it has four ranges: up to `low` and
// from `high` on it is `left` itself; between them it is the lower of the other two up to `middle`, then the higher.
// All of that is found before `left` is there, for two pixels at once.
template <size_t kPixel>
void undoPaeth(uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes) {
    constexpr int kShift = kPixel * 2;
    const __m128i firstPixel = _mm_srli_si128(_mm_set1_epi8(-1), 16 - kShift);
    for (size_t i = 0; i < kPixel && i < bytes; ++i) row[i] = static_cast<uint8_t>(filtered[i] + previous[i]);
    __m128i left = widenPixels(row);
    for (size_t i = kPixel; i < bytes;) {
        // Flat areas: once the row equals the one above, it stays equal until the next difference.
        uint64_t next;
        std::memcpy(&next, filtered + i, sizeof next);
        if (next == 0 && std::memcmp(row + i - kPixel, previous + i - kPixel, kPixel) == 0) {
            const size_t run = zeroRun(filtered + i, bytes - i) / kPixel * kPixel;
            if (run) {
                std::memcpy(row + i, previous + i, run);
                i += run;
                left = widenPixels(row + i - kPixel);
                continue;
            }
        }

        const __m128i above = widenPixels(previous + i), corner = widenPixels(previous + i - kPixel);
        const __m128i twice = _mm_sub_epi16(_mm_add_epi16(_mm_add_epi16(corner, corner), corner), above);
        const __m128i middle = _mm_srai_epi16(_mm_add_epi16(twice, _mm_cmpgt_epi16(above, corner)), 1);
        const __m128i end = _mm_sub_epi16(twice, above);
        const __m128i low = _mm_min_epi16(above, end), high = _mm_max_epi16(above, end);
        const __m128i difference = widenPixels(filtered + i);
        const __m128i lower = _mm_add_epi8(difference, _mm_min_epi16(above, corner));
        const __m128i change = _mm_xor_si128(lower, _mm_add_epi8(difference, _mm_max_epi16(above, corner)));

        const auto undoOne = [&](__m128i at) {
            const __m128i other = _mm_xor_si128(lower, _mm_and_si128(change, _mm_cmpgt_epi16(at, middle)));
            const __m128i between = _mm_and_si128(_mm_cmpgt_epi16(at, low), _mm_cmpgt_epi16(high, at));
            return _mm_or_si128(_mm_and_si128(between, other), _mm_andnot_si128(between, _mm_add_epi8(difference, at)));
        };
        const __m128i first = undoOne(left);
        const __m128i second = undoOne(_mm_slli_si128(first, kShift));
        const __m128i both = _mm_or_si128(_mm_and_si128(firstPixel, first), _mm_andnot_si128(firstPixel, second));
        _mm_storel_epi64(reinterpret_cast<__m128i*>(row + i), _mm_packus_epi16(both, both));
        left = _mm_srli_si128(second, kShift);
        i += 2 * kPixel;
    }
}

template <size_t kPixel>
bool undoPixels(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes) {
    switch (filter) {
        case kSub:
            undoSub<kPixel>(row, filtered, bytes);
            return true;
        case kAverage:
            undoAverage<kPixel>(row, filtered, previous, bytes);
            return true;
        case kPaeth:
            undoPaeth<kPixel>(row, filtered, previous, bytes);
            return true;
        default:
            return false;
    }
}

}  // namespace
#endif

void filterRowFast(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                   size_t pixelBytes) {
#ifdef __SSE2__
    if (pixelBytes == 3 && undoPixels<3>(filter, row, filtered, previous, bytes)) return;
    if (pixelBytes == 4 && undoPixels<4>(filter, row, filtered, previous, bytes)) return;
#endif
    if (filter == kUp) {
        for (size_t i = 0; i < bytes; ++i) row[i] = static_cast<uint8_t>(filtered[i] + previous[i]);
        return;
    }
    Zm_Png_Filter_Row(filter, row, filtered, previous, bytes, pixelBytes);
}

}  // namespace png

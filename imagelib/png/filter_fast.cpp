#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "imagelib/png/filter.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

// Each sample waits for the one to its left. So a step is one whole pixel, and what counts is how many operations stand
// between a pixel and the next.

namespace png {
namespace {

struct Rows {
    uint8_t* row;
    const uint8_t* filtered;
    const uint8_t* previous;
    size_t bytes;
};

// Flat areas: once the row equals the one above, it stays equal until the next difference. Copies that part and answers
// its length, which is often 0.
template <size_t kPixel>
size_t copyFlatPart(const Rows& r, size_t begin) {
    const auto isFlat = [&](size_t at) {
        uint64_t differences;
        if (at + sizeof differences > r.bytes) return false;
        std::memcpy(&differences, r.filtered + at, sizeof differences);
        return differences == 0;
    };
    if (!isFlat(begin) || std::memcmp(r.row + begin - kPixel, r.previous + begin - kPixel, kPixel) != 0) return 0;
    size_t end = begin + sizeof(uint64_t);
    while (isFlat(end)) end += sizeof(uint64_t);
    const size_t flat = (end - begin) / kPixel * kPixel;
    std::memcpy(r.row + begin, r.previous + begin, flat);
    return flat;
}

// Nothing stands to the left of the first pixel, so the one above is the nearest.
template <size_t kPixel>
void undoFirstPaeth(const Rows& r) {
    for (size_t i = 0; i < kPixel; ++i) r.row[i] = static_cast<uint8_t>(r.filtered[i] + r.previous[i]);
}

// --- For every processor: the pixel to the left stays in registers.

template <size_t kPixel>
void undoSub(const Rows& r) {
    uint8_t left[kPixel] = {};
    for (size_t i = 0; i < r.bytes; i += kPixel)
        for (size_t c = 0; c < kPixel; ++c) r.row[i + c] = left[c] = static_cast<uint8_t>(left[c] + r.filtered[i + c]);
}

template <size_t kPixel>
void undoAverage(const Rows& r) {
    uint8_t left[kPixel] = {};
    for (size_t i = 0; i < r.bytes; i += kPixel)
        for (size_t c = 0; c < kPixel; ++c)
            r.row[i + c] = left[c] = static_cast<uint8_t>((left[c] + r.previous[i + c]) / 2 + r.filtered[i + c]);
}

template <size_t kPixel>
void undoPaeth(const Rows& r) {
    undoFirstPaeth<kPixel>(r);
    for (size_t i = kPixel; i < r.bytes;) {
        if (const size_t flat = copyFlatPart<kPixel>(r, i)) {
            i += flat;
            continue;
        }
        int left[kPixel], corner[kPixel];
        for (size_t c = 0; c < kPixel; ++c) {
            left[c] = r.row[i - kPixel + c];
            corner[c] = r.previous[i - kPixel + c];
        }
        for (const size_t end = std::min(r.bytes, i + 16 * kPixel); i < end; i += kPixel)
            for (size_t c = 0; c < kPixel; ++c) {
                const int above = r.previous[i + c];
                const int toLeft = std::abs(above - corner[c]), toAbove = std::abs(left[c] - corner[c]);
                const int toCorner = std::abs(left[c] + above - 2 * corner[c]);
                int predicted = toAbove <= toCorner ? above : corner[c];
                if (toLeft <= std::min(toAbove, toCorner)) predicted = left[c];
                r.row[i + c] = static_cast<uint8_t>(left[c] = (predicted + r.filtered[i + c]) & 255);
                corner[c] = above;
            }
    }
}

#ifdef __SSE2__
// --- Pixels of three and four bytes in one vector.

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
void undoSubWithVectors(const Rows& r) {
    __m128i left = _mm_setzero_si128();
    for (size_t i = 0; i < r.bytes; i += kPixel) {
        left = _mm_add_epi8(left, loadPixel(r.filtered + i));
        storePixel(r.row + i, left);
    }
}

// The vector mean rounds up and the filter's rounds down. On inverted samples both agree:
// ~(x + (left + above) / 2) = mean(~left, ~above) - x.
template <size_t kPixel>
void undoAverageWithVectors(const Rows& r) {
    const __m128i ones = _mm_set1_epi8(-1);
    __m128i left = ones;
    for (size_t i = 0; i < r.bytes; i += kPixel) {
        const __m128i above = _mm_xor_si128(loadPixel(r.previous + i), ones);
        left = _mm_sub_epi8(_mm_avg_epu8(left, above), loadPixel(r.filtered + i));
        storePixel(r.row + i, _mm_xor_si128(left, ones));
    }
}

// Two pixels of eight bytes or less, one sample in each lane.
__m128i widenPixels(const uint8_t* from) {
    return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)), _mm_setzero_si128());
}

// With `above` and `corner` known, the predictor is a function of `left` alone, and it has four ranges: up to `low` and
// from `high` on it is `left` itself; between them it is the lower of the other two up to `middle`, then the higher.
// All of that is found before `left` is there, for two pixels at once.
template <size_t kPixel>
void undoPaethWithVectors(const Rows& r) {
    constexpr int kShift = kPixel * 2;
    const __m128i firstPixel = _mm_srli_si128(_mm_set1_epi8(-1), 16 - kShift);
    undoFirstPaeth<kPixel>(r);
    __m128i left = widenPixels(r.row);
    for (size_t i = kPixel; i < r.bytes; i += 2 * kPixel) {
        if (const size_t flat = copyFlatPart<kPixel>(r, i)) {
            i += flat;
            if (i == r.bytes) break;
            left = widenPixels(r.row + i - kPixel);
        }
        const __m128i above = widenPixels(r.previous + i), corner = widenPixels(r.previous + i - kPixel);
        const __m128i twice = _mm_sub_epi16(_mm_add_epi16(_mm_add_epi16(corner, corner), corner), above);
        const __m128i middle = _mm_srai_epi16(_mm_add_epi16(twice, _mm_cmpgt_epi16(above, corner)), 1);
        const __m128i border = _mm_sub_epi16(twice, above);
        const __m128i low = _mm_min_epi16(above, border), high = _mm_max_epi16(above, border);
        const __m128i difference = widenPixels(r.filtered + i);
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
        _mm_storel_epi64(reinterpret_cast<__m128i*>(r.row + i), _mm_packus_epi16(both, both));
        left = _mm_srli_si128(second, kShift);
    }
}
#endif

template <size_t kPixel>
void undo(unsigned filter, const Rows& r) {
#ifdef __SSE2__
    if constexpr (kPixel == 3 || kPixel == 4) {
        if (filter == kSub) return undoSubWithVectors<kPixel>(r);
        if (filter == kAverage) return undoAverageWithVectors<kPixel>(r);
        return undoPaethWithVectors<kPixel>(r);
    }
#endif
    if (filter == kSub) return undoSub<kPixel>(r);
    if (filter == kAverage) return undoAverage<kPixel>(r);
    return undoPaeth<kPixel>(r);
}

}  // namespace

void filterRowFast(unsigned filter, uint8_t* row, const uint8_t* filtered, const uint8_t* previous, size_t bytes,
                   size_t pixelBytes) {
    if (filter == kUp) {
        for (size_t i = 0; i < bytes; ++i) row[i] = static_cast<uint8_t>(filtered[i] + previous[i]);
        return;
    }
    if (filter == kNone || filter > kPaeth) {
        std::memcpy(row, filtered, bytes);
        return;
    }
    const Rows rows = {row, filtered, previous, bytes};
    switch (pixelBytes) {
        case 1:
            return undo<1>(filter, rows);
        case 2:
            return undo<2>(filter, rows);
        case 3:
            return undo<3>(filter, rows);
        case 4:
            return undo<4>(filter, rows);
        case 6:
            return undo<6>(filter, rows);
        case 8:
            return undo<8>(filter, rows);
    }
}

}  // namespace png

/*
 * Turns quantised coefficients back into samples, as 8 x 8, 4 x 4, 2 x 2 or a single one.
 * setDequantTable merges the quantiser with the scale that the chosen size needs, so a table fits
 * only the function of its own size. The larger sizes transform columns into a work array, then
 * rows into samples. Each function leaves the block cleared, ready for the coefficients of the
 * next one.
 */
#include "imagelib/jpeg/dct/inverse.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

#include "imagelib/jpeg/dct/inverse_vectors.h"
#include "imagelib/jpeg/tables.h"

namespace jpeg {

namespace {

// Hostile coefficients overflow: this wraps, as vector lanes do.
struct Word {
    // Unsigned, because overflow of signed integers is undefined in C++ while unsigned ones wrap.
    uint32_t bits = 0;

    Word() = default;
    explicit Word(int32_t value) : bits(static_cast<uint32_t>(value)) {}
    friend Word operator+(Word a, Word b) { return wrap(a.bits + b.bits); }
    friend Word operator-(Word a, Word b) { return wrap(a.bits - b.bits); }
    friend Word operator*(Word a, int32_t b) { return wrap(a.bits * static_cast<uint32_t>(b)); }
    // The shift goes through a signed number, so negative values keep their sign and round down.
    friend Word operator>>(Word a, int n) { return Word(static_cast<int32_t>(a.bits) >> n); }
    static Word wrap(uint32_t bits) {
        Word word;
        word.bits = bits;
        return word;
    }
};

uint8_t sample(Word value, int shift) {
    return static_cast<uint8_t>(std::clamp(static_cast<int32_t>((value >> shift).bits), 0, 255));
}

// Fixed point with 8 fractional bits.
Word times(Word a, int32_t factor) { return (a * factor) >> 8; }

// The middle grey of 128 with 11 fractional bits. The factors bring 14 bits, at() drops 6 of them,
// and the transform's own scale of 8 adds 3.
constexpr int32_t kLevelShift = 128 << 11;

struct Input {
    const int16_t* block;
    const DequantTable& table;

    Word product(int i) const {
        // Keeps the coefficient times its quantiser within 2047, whatever the file holds.
        const int32_t limit = table.limit[i];
        return Word(table.factor[i]) * std::clamp<int32_t>(block[i], -limit, limit);
    }
    Word at(int row, int column) const { return product(row * 8 + column) >> 6; }
};

// The factorisation by Arai, Agui and Nakajima. `evenDifference` is x2 - x6.
void transform8(const Word x[8], Word evenDifference, Word* out, int step) {
    // The odd frequencies come first, then the even ones, and each result is a sum or difference
    // of the two halves. The factors are in units of 1 / 256: 362 stands for the square root of 2,
    // 473 for about 1.848.
    const Word z11 = x[1] + x[7], z12 = x[1] - x[7], z13 = x[5] + x[3], z10 = x[5] - x[3];
    const Word o7 = z11 + z13;
    const Word z = (z10 + z12) * 473;
    const Word o6 = ((z - z10 * 669) >> 8) - o7;
    const Word o5 = times(z11 - z13, 362) - o6;
    const Word o4 = o5 - ((z - z12 * 277) >> 8);
    const Word a = x[0] + x[4], b = x[0] - x[4], s = x[2] + x[6];
    const Word e = times(evenDifference, 362) - s;
    const Word e0 = a + s, e3 = a - s, e1 = b + e, e2 = b - e;
    const Word result[8] = {e0 + o7, e1 + o6, e2 + o5, e3 - o4, e3 + o4, e2 - o5, e1 - o6, e0 - o7};
    for (int i = 0; i < 8; ++i) out[i * step] = result[i];
}

// Two frequencies on eight samples. It rounds in its own way, and pictures with many smooth blocks show it.
void transform2to8(Word a, Word b, Word* out, int step) {
    // b already includes the cosine of the first sample, so the others need only ratios to it,
    // such as 217 / 256 = 0.848. The negative factor matters, as shifts round down: for b = 1, t3
    // is -1, whereas a factor of 51 would give 0.
    const Word t1 = times(b, 217), t2 = times(b, 145), t3 = times(b, -51);
    const Word result[8] = {a + b, a + t1, a + t2, a - t3, a + t3, a - t2, a - t1, a - b};
    for (int i = 0; i < 8; ++i) out[i * step] = result[i];
}

// So many columns, and rows, can hold something up to a zig-zag index.
constexpr std::array<uint8_t, 64> kReach = [] {
    std::array<uint8_t, 64> reach{};
    // Row plus column is the diagonal of the zig-zag. Index 3 is natural position 16, row 2 and
    // column 0, so nothing up to it lies beyond the third column.
    for (int k = 0; k < 64; ++k) reach[k] = std::min(8, kNaturalOrder[k] / 8 + kNaturalOrder[k] % 8 + 1);
    return reach;
}();

void inverseTo8x8(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last) {
    const Input in{block, table};
    if (last == 0) {
        // Without the shift in at(), 17 fractional bits remain, so the level moves up by 6 too. A
        // product of coefficient and quantiser of 8 gives 8 x 16384 = 1 << 17, one step above 128.
        const uint8_t value = sample(in.product(0) + Word(kLevelShift << 6), 17);
        for (int u = 0; u < 8; ++u, to += pitch) std::memset(to, value, 8);
        // With `last` at 0 no other coefficient is set, so clearing this one clears the block.
        block[0] = 0;
        return;
    }
    // Up to index 2 there are just the first coefficient and its neighbours to the right and
    // below.
    const bool smooth = last <= 2;
    const int columns = smooth ? 2 : kReach[std::min(last, 63)];
    // Words start at 0, so the columns that the loop skips count as empty in the row pass.
    Word work[64], row[8];
    for (int v = 0; v < columns; ++v) {
        if (smooth) {
            transform2to8(in.at(0, v), in.at(1, v), work + v, 8);
            continue;
        }
        Word x[8];
        for (int u = 0; u < 8; ++u) x[u] = in.at(u, v);
        // This is x2 - x6 with x6 doubled before its low bits go. For a product of 96, x6 is 1 but
        // the shift by 5 gives 3, so the difference is x2 - 2 rather than x2 - 1. Replacing it by
        // a plain subtraction would change samples.
        transform8(x, x[2] + x[6] - (in.product(6 * 8 + v) >> 5), work + v, 8);
    }
    for (int u = 0; u < 8; ++u, to += pitch) {
        Word* x = work + u * 8;
        // The first input reaches all eight results of the row with factor 1, so adding the level
        // here once is enough.
        x[0] = x[0] + Word(kLevelShift);
        if (smooth)
            transform2to8(x[0], x[1], row, 1);
        else
            transform8(x, x[2] - x[6], row, 1);
        for (int i = 0; i < 8; ++i) to[i] = sample(row[i], 11);
    }
    std::memset(block, 0, 64 * sizeof *block);
}

// The box average of the eight-point transform over pairs of samples.
void transform4(const Word x[4], Word* out, int step) {
    // Only the four lowest frequencies take part. The table for this size already holds their
    // averaged cosines, and the factors in the odd part correct them for the second and third
    // sample.
    const Word e0 = x[0] + x[2], e1 = x[0] - x[2], s = x[1] + x[3];
    const Word d = (x[1] * 106 - x[3] * 618) >> 8;
    out[0] = e0 + s;
    out[step] = e1 + d;
    out[2 * step] = e1 - d;
    out[3 * step] = e0 - s;
}

void inverseTo4x4(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int) {
    const Input in{block, table};
    Word work[16], row[4];
    // Coefficients beyond the upper left 4 x 4 are ignored, so `last` has nothing to speed up
    // here.
    for (int v = 0; v < 4; ++v) {
        const Word x[4] = {in.at(0, v), in.at(1, v), in.at(2, v), in.at(3, v)};
        transform4(x, work + v, 4);
    }
    for (int u = 0; u < 4; ++u, to += pitch) {
        Word* x = work + u * 4;
        x[0] = x[0] + Word(kLevelShift);
        transform4(x, row, 1);
        for (int i = 0; i < 4; ++i) to[i] = sample(row[i], 11);
    }
    std::memset(block, 0, 64 * sizeof *block);
}

// A cosine of frequency k, averaged over the first 1 << scale samples.
double basis(int k, int scale) {
    // Frequency 0 is constant, so its average is 1 at each scale.
    if (k == 0) return 1;
    if (scale == 0) return std::numbers::sqrt2 * std::cos(k * std::numbers::pi / 16);
    double sum = 0;
    for (int x = 0; x < 1 << scale; ++x) sum += std::cos((2 * x + 1) * k * std::numbers::pi / 16);
    return std::numbers::sqrt2 * sum / (1 << scale);
}

struct Scales {
    int32_t factor[4][64];

    Scales() {
        for (int scale = 0; scale < 4; ++scale)
            for (int i = 0; i < 64; ++i) {
                const double product = basis(i / 8, scale) * basis(i % 8, scale);
                // At scale 3 a single sample is left and only the first coefficient is read, so it
                // gets a plain 64, which the shift by 9 in inverseTo1x1 expects.
                factor[scale][i] = scale == 3 ? 64 : static_cast<int32_t>(std::lround(16384 * product));
            }
    }
};

}  // namespace

void inverseTo2x2(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int) {
    const Input in{block, table};
    // a and b are the two lowest vertical frequencies, e and f the same with one horizontal step.
    // Both passes fit in a few sums, so the full 17 fractional bits are kept until the end.
    const Word a = in.product(0) + Word(kLevelShift << 6), b = in.product(8);
    const Word e = in.product(1), f = in.product(9);
    const Word p = a + b, q = a - b, r = e + f, s = e - f;
    to[0] = sample(p + r, 17);
    to[1] = sample(p - r, 17);
    to[pitch] = sample(q + s, 17);
    to[pitch + 1] = sample(q - s, 17);
    std::memset(block, 0, 64 * sizeof *block);
}

// The factor of 64 and the transform's scale of 8 make the shift by 9: a product of coefficient
// and quantiser of 8 gives 512 >> 9 = 1, so the sample is 129.
void inverseTo1x1(uint8_t* to, ptrdiff_t, int16_t* block, const DequantTable& table, int) {
    *to = sample((Input{block, table}.product(0) >> 9) + Word(128), 0);
    std::memset(block, 0, 64 * sizeof *block);
}

void setDequantTable(DequantTable& table, const uint16_t quant[64], int scale) {
    // Built at the first call and shared by all later ones.
    static const Scales scales;
    constexpr int kLargest = 2047;  // of a coefficient times its quantiser; pictures stay below 1160
    for (int i = 0; i < 64; ++i) {
        // A quantiser of 16 allows coefficients up to 2047 / 16 = 127. A larger one than 2047
        // counts as 2047 and allows 1. A quantiser of 0 makes the factor 0, and the limit then
        // avoids dividing by it.
        const int quantiser = std::min<int>(quant[i], kLargest);
        table.factor[i] = quantiser * scales.factor[scale][i];
        table.limit[i] = static_cast<int16_t>(quantiser ? std::max(1, kLargest / quantiser) : kLargest);
    }
}

// Ordered by scale, from 0 for 8 x 8 to 3 for one sample, like the scales of setDequantTable.
const InverseDcts kPortableInverseDcts{{inverseTo8x8, inverseTo4x4, inverseTo2x2, inverseTo1x1}};

const InverseDcts& inverseDcts() {
#ifdef ZEL_JPEG_AVX2
    // Asked once and remembered. Processors without AVX2 go on to the portable functions.
    static const bool avx2 = __builtin_cpu_supports("avx2");
    if (avx2) return kAvx2InverseDcts;
#endif
#ifdef ZEL_NEON
    return kNeonInverseDcts;
#else
    return kPortableInverseDcts;
#endif
}

}  // namespace jpeg

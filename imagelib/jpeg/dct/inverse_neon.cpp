/*
 * Turns coefficients into squares of 8, 4, 2 or 1 samples with registers of four words. A full
 * block goes through as a left and a right half for the columns, then as an upper and a lower half
 * for the rows, with 4x4 transposes between. For 8x8, `last` chooses among a flat fill, a shortcut
 * for three coefficients and the transform over four or eight rows. Each path clears whatever
 * `last` allows to be set, so the block comes out all zero.
 */
#include "imagelib/jpeg/dct/inverse_vectors.h"

#ifdef ZEL_NEON

#include <arm_neon.h>

#include <algorithm>
#include <cstring>
#include <utility>

// The arithmetic is that of inverse.cpp, with four columns, then four rows at once.

namespace jpeg {

namespace {

// Unsigned, so that hostile coefficients wrap.
using Words = uint32x4_t;

// Goes through signed lanes so that negative words keep their sign.
[[gnu::always_inline]] inline Words shift(Words a, int n) {
    return reinterpret_cast<Words>(reinterpret_cast<int32x4_t>(a) >> n);
}
[[gnu::always_inline]] inline Words times(Words a, uint32_t factor) { return shift(a * factor, 8); }

// One register holds them all.
constexpr uint32x2_t kOdd = {473, 669}, kOthers = {277, 362};

[[gnu::always_inline]] inline void transform8(Words x[8], Words evenDifference) {
    const Words z11 = x[1] + x[7], z12 = x[1] - x[7], z13 = x[5] + x[3], z10 = x[5] - x[3];
    const Words o7 = z11 + z13;
    const Words z = vmulq_lane_u32(z10 + z12, kOdd, 0);
    // The lane forms multiply by a constant and subtract in one step; the shift comes after both,
    // so o6 and o4 are each rounded once.
    const Words o6 = shift(vmlsq_lane_u32(z, z10, kOdd, 1), 8) - o7;
    const Words o5 = shift(vmulq_lane_u32(z11 - z13, kOthers, 1), 8) - o6;
    const Words o4 = o5 - shift(vmlsq_lane_u32(z, z12, kOthers, 0), 8);
    const Words a = x[0] + x[4], b = x[0] - x[4], s = x[2] + x[6];
    const Words e = shift(vmulq_lane_u32(evenDifference, kOthers, 1), 8) - s;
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

// For inputs of which only the first two are set. The merged factors round less often than
// transform8: for b = 3, t2 is 435 >> 8 = 1, while the long way adds 4 - 2 = 2.
[[gnu::always_inline]] inline void transform2to8(Words a, Words b, Words x[8]) {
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

[[gnu::always_inline]] inline void transpose(Words x[4]) {
    // Zipping rows 0 with 2 and 1 with 3, then the results with each other, brings the first lanes
    // of all four rows into x[0].
    const uint32x4x2_t even = vzipq_u32(x[0], x[2]), odd = vzipq_u32(x[1], x[3]);
    const uint32x4x2_t left = vzipq_u32(even.val[0], odd.val[0]), right = vzipq_u32(even.val[1], odd.val[1]);
    x[0] = left.val[0];
    x[1] = left.val[1];
    x[2] = right.val[0];
    x[3] = right.val[1];
}

// Four coefficients of a row.
[[gnu::always_inline]] inline Words product(const int16_t* block, const DequantTable& table, int at) {
    // `at` counts coefficients, not rows: 8 is the start of the second row. The clamp comes before
    // the multiplication, which keeps only the low 32 bits.
    const int16x4_t limit = vld1_s16(table.limit + at);
    const int16x4_t value = vmax_s16(vmin_s16(vld1_s16(block + at), limit), vneg_s16(limit));
    return reinterpret_cast<Words>(vmulq_s32(vmovl_s16(value), vld1q_s32(table.factor + at)));
}

// Shifts and cuts negatives to 0 at once; the second narrowing, done by the callers, cuts at 255.
[[gnu::always_inline]] inline uint16x4_t narrow(Words a) { return vqshrun_n_s32(reinterpret_cast<int32x4_t>(a), 11); }

// Column by column, as the row pass leaves them: `upper` has the first four rows.
[[gnu::always_inline]] inline void store(uint8_t* to, ptrdiff_t pitch, const Words upper[8], const Words lower[8]) {
    uint8x8_t columns[8];
    for (int i = 0; i < 8; ++i) columns[i] = vqmovn_u16(vcombine_u16(narrow(upper[i]), narrow(lower[i])));
    // Columns i and i + 4 share a register, so the left and right halves of the lines go through
    // the same swaps.
    const auto pair = [&](int i) { return vcombine_u8(columns[i], columns[i + 4]); };
    const uint8x16x2_t a = vtrnq_u8(pair(0), pair(1)), b = vtrnq_u8(pair(2), pair(3));
    const uint16x8x2_t even = vtrnq_u16(vreinterpretq_u16_u8(a.val[0]), vreinterpretq_u16_u8(b.val[0]));
    const uint16x8x2_t odd = vtrnq_u16(vreinterpretq_u16_u8(a.val[1]), vreinterpretq_u16_u8(b.val[1]));
    const uint16x8_t halves[4] = {even.val[0], odd.val[0], even.val[1], odd.val[1]};
    uint32x2_t rows[8];
    for (int i = 0; i < 4; ++i) {
        // The low half has the left samples of lines i and i + 4, the high half their right
        // samples; this swap joins them.
        const uint32x4_t both = vreinterpretq_u32_u16(halves[i]);
        const uint32x2x2_t turned = vtrn_u32(vget_low_u32(both), vget_high_u32(both));
        rows[i] = turned.val[0];
        rows[i + 4] = turned.val[1];
    }
    for (int i = 0; i < 8; ++i, to += pitch) vst1_u8(to, vreinterpret_u8_u32(rows[i]));
}

inline void clearRow(int16_t* row) { vst1q_s16(row, vdupq_n_s16(0)); }
// Written out, since of a loop the compiler makes a call of memset.
template <size_t... kRow>
void clear(int16_t* block, std::index_sequence<kRow...>) {
    (clearRow(block + 8 * kRow), ...);
}

// In zig-zag order the first ten make a triangle.
void clearUpTo(int last, int16_t* block) {
    // Index 9 is the start of row 3 and index 10 that of row 4, so below 10 four rows are enough.
    if (last < 10)
        clear(block, std::make_index_sequence<4>());
    else
        clear(block, std::make_index_sequence<8>());
}

// For blocks with nothing but the first coefficient. One shift by 17 rounds as the separate 6 and
// 11 bits of the other paths do, so a flat block looks the same whichever path it takes.
void fill(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table) {
    const int16_t limit = table.limit[0];
    const int32_t dc = std::clamp<int32_t>(block[0], -limit, limit);
    const int32_t value = std::clamp((table.factor[0] * dc + (1 << 24)) >> 17, 0, 255);
    const uint8x8_t row = vdup_n_u8(static_cast<uint8_t>(value));
    for (int u = 0; u < 8; ++u, to += pitch) vst1_u8(to, row);
    block[0] = 0;
}

// The level 128 for words that still have 11 bits to lose.
constexpr uint32_t kLevelShift = 128 << 11;

// Only places 0, 1 and 8 can be set, so columns 4 to 7 are left out. The eight rows are transposed
// in two groups of four, which is why `lower` starts from x[4] and x[5].
void smooth(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table) {
    Words x[8], upper[8], lower[8];
    transform2to8(shift(product(block, table, 0), 6), shift(product(block, table, 8), 6), x);
    transpose(x);
    transpose(x + 4);
    transform2to8(x[0] + kLevelShift, x[1], upper);
    transform2to8(x[4] + kLevelShift, x[5], lower);
    store(to, pitch, upper, lower);
    clear(block, std::make_index_sequence<2>());
}

// Four columns, of which the first kReach rows hold something.
template <int kReach>
[[gnu::always_inline]] inline void transformColumns(const int16_t* block, const DequantTable& table, int first,
                                                    Words x[8]) {
    // Twice row 6, with one bit more than x[6] keeps. For -32 both shifts give -1, so x[6] - sixth
    // is 0, where -x[6] would be 1. With kReach 4 it stays zero, as row 6 does.
    Words sixth = {};
    for (int u = 0; u < kReach; ++u) {
        const Words all = product(block, table, u * 8 + first);
        x[u] = shift(all, 6);
        if (u == 6) sixth = shift(all, 5);
    }
    transform8(x, x[2] + x[6] - sixth);
}

// All coefficients lie within the first kReach rows and columns, 4 or 8.
template <int kReach>
void transform(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table) {
    // The zeros matter for kReach 4: transform8 reads rows 4 to 7 of `left`, and the row pass
    // reads `right`, though nothing has written them.
    Words left[8] = {}, right[8] = {};
    transformColumns<kReach>(block, table, 0, left);
    if (kReach == 8) transformColumns<kReach>(block, table, 4, right);
    transpose(left);
    transpose(left + 4);
    transpose(right);
    transpose(right + 4);
    // Each now lists columns 0 to 7, with four rows as its lanes.
    Words upper[8] = {left[0], left[1], left[2], left[3], right[0], right[1], right[2], right[3]};
    Words lower[8] = {left[4], left[5], left[6], left[7], right[4], right[5], right[6], right[7]};
    upper[0] += kLevelShift;
    lower[0] += kLevelShift;
    transform8(upper, upper[2] - upper[6]);
    transform8(lower, lower[2] - lower[6]);
    store(to, pitch, upper, lower);
    clear(block, std::make_index_sequence<kReach>());
}

void inverseTo8x8(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last) {
    // The order of the tests matters, since each shorter path also meets the conditions after it.
    if (last == 0) return fill(to, pitch, block, table);
    if (last <= 2) return smooth(to, pitch, block, table);
    (last < 10 ? transform<4> : transform<8>)(to, pitch, block, table);
}

void inverseTo4x4(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last) {
    const auto transform4 = [](Words x[4]) {
        const Words e0 = x[0] + x[2], e1 = x[0] - x[2], s = x[1] + x[3];
        const Words d = shift(x[1] * 106 - x[3] * 618, 8);
        x[0] = e0 + s;
        x[1] = e1 + d;
        x[2] = e1 - d;
        x[3] = e0 - s;
    };
    Words x[4];
    for (int u = 0; u < 4; ++u) x[u] = shift(product(block, table, u * 8), 6);
    transform4(x);
    transpose(x);
    x[0] += kLevelShift;
    transform4(x);
    // The row pass leaves columns, so a second transpose is needed to get lines.
    transpose(x);
    for (int u = 0; u < 4; u += 2) {
        const uint8x8_t rows = vqmovn_u16(vcombine_u16(narrow(x[u]), narrow(x[u + 1])));
        std::memcpy(to + u * pitch, &rows, 4);
        const uint32_t second = vget_lane_u32(vreinterpret_u32_u8(rows), 1);
        std::memcpy(to + (u + 1) * pitch, &second, 4);
    }
    clearUpTo(last, block);
}

void reduceTo2x2(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last) {
    const Words upper = product(block, table, 0), lower = product(block, table, 8);
    // Nothing has been shifted yet, so the level needs 6 bits more. It goes to column 0 alone,
    // which enters all four samples.
    constexpr uint32x2_t kLevel = {kLevelShift << 6, 0};
    const uint32x2_t sum = vget_low_u32(upper + lower) + kLevel, difference = vget_low_u32(upper - lower) + kLevel;
    // Puts sum and difference of one column side by side; adding and subtracting the two columns
    // then gives the left and right samples, and the second swap sorts them by line.
    const uint32x2x2_t columns = vtrn_u32(sum, difference);
    const uint32x2x2_t samples = vtrn_u32(columns.val[0] + columns.val[1], columns.val[0] - columns.val[1]);
    const int32x4_t all = reinterpret_cast<int32x4_t>(vcombine_u32(samples.val[0], samples.val[1])) >> 17;
    const uint16x4_t narrowed = vqmovun_s32(all);
    const uint16x4_t rows = vreinterpret_u16_u8(vqmovn_u16(vcombine_u16(narrowed, narrowed)));
    const uint16_t upperRow = vget_lane_u16(rows, 0), lowerRow = vget_lane_u16(rows, 1);
    std::memcpy(to, &upperRow, 2);
    std::memcpy(to + pitch, &lowerRow, 2);
    clearUpTo(last, block);
}

void reduceTo1x1(uint8_t* to, ptrdiff_t, int16_t* block, const DequantTable& table, int last) {
    // The shift below is 9 instead of 17, so the table must have been set for this very scale.
    const int32_t limit = table.limit[0], value = std::clamp<int32_t>(block[0], -limit, limit);
    *to = static_cast<uint8_t>(std::clamp((table.factor[0] * value >> 9) + 128, 0, 255));
    block[0] = 0;
    if (last > 0) clear(block, std::make_index_sequence<8>());
}

}  // namespace

const InverseDcts kNeonInverseDcts{{inverseTo8x8, inverseTo4x4, reduceTo2x2, reduceTo1x1}};

}  // namespace jpeg

#endif

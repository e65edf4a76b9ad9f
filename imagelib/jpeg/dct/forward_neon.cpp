/*
 * Computes the forward transform with NEON on 32-bit ARM, one block after the other, with a row of
 * eight 16-bit numbers per register. Samples are centred, transformed by columns, transposed,
 * transformed again, transposed back and quantised. The results have to equal those of the
 * portable version bit for bit, so the shifts and the rounding follow it exactly.
 */
#include "imagelib/jpeg/dct/forward_vectors.h"

#ifdef ZEL_NEON

#include <arm_neon.h>

namespace jpeg {

namespace {

// Eight columns at once. No value leaves 16 bits: the largest is 12871.
using Lanes = int16x8_t;

// One register holds them all.
constexpr int16x4_t kFactors = {237, -98, 98, 236};

// (a x 181) >> 8, as the high half of 2a x 23168.
inline Lanes times181(Lanes a) { return vqdmulhq_s16(a, vdupq_n_s16(23168)); }

// (a x factor + b x next factor) >> 8.
template <int kFactor>
[[gnu::always_inline]] inline Lanes combine(Lanes a, Lanes b) {
    // Products are summed in 32 bits and shifted only then, as shifting each one first could
    // change the result. The lane number must be a constant, which is why it is a template
    // argument.
    const auto half = [](int16x4_t x, int16x4_t y) {
        return vshrn_n_s32(vmlal_lane_s16(vmull_lane_s16(x, kFactors, kFactor), y, kFactors, kFactor + 1), 8);
    };
    return vcombine_s16(half(vget_low_s16(a), vget_low_s16(b)), half(vget_high_s16(a), vget_high_s16(b)));
}

// The columns of the block are transformed side by side, in the same steps as the portable code
// but without a level, since the samples are centred already.
[[gnu::always_inline]] inline void transform(Lanes x[8]) {
    const Lanes sum0 = x[0] + x[7], sum1 = x[1] + x[6], sum2 = x[2] + x[5], sum3 = x[3] + x[4];
    const Lanes difference0 = x[0] - x[7], difference1 = x[1] - x[6], difference2 = x[2] - x[5],
                difference3 = x[3] - x[4];
    const Lanes even0 = sum0 + sum3, even3 = sum0 - sum3, even1 = sum1 + sum2, even2 = sum1 - sum2;
    const Lanes z1 = times181(even2 + even3);

    const Lanes odd0 = difference3 + difference2, odd1 = difference2 + difference1, odd2 = difference1 + difference0;
    // The first pair of factors gives 237 x odd0 - 98 x odd2, the second 98 x odd0 + 236 x odd2.
    const Lanes z2 = combine<0>(odd0, odd2), z4 = combine<2>(odd0, odd2), z3 = times181(odd1);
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

// The right half of a with the left half of b. The compiler would copy all four.
inline void swapHalves(Lanes& a, Lanes& b) { asm("vswp %f0, %e1" : "+w"(a), "+w"(b)); }

// Exchanges the odd numbers of a with the even ones of b: a becomes a0 b0 a2 b2 and so on, b
// becomes a1 b1 a3 b3.
inline void swapOdd16(Lanes& a, Lanes& b) {
    const int16x8x2_t both = vtrnq_s16(a, b);
    a = both.val[0];
    b = both.val[1];
}
// The same exchange with pairs of 16-bit numbers moved as one.
inline void swapOdd32(Lanes& a, Lanes& b) {
    const int32x4x2_t both = vtrnq_s32(vreinterpretq_s32_s16(a), vreinterpretq_s32_s16(b));
    a = vreinterpretq_s16_s32(both.val[0]);
    b = vreinterpretq_s16_s32(both.val[1]);
}

// Transposes in growing squares: first within 2 x 2 numbers, then 2 x 2 groups of those, and at
// last the 4 x 4 quarters.
[[gnu::always_inline]] inline void transpose(Lanes x[8]) {
    for (int i = 0; i < 8; i += 2) swapOdd16(x[i], x[i + 1]);
    for (int i = 0; i < 8; i += 4) {
        swapOdd32(x[i], x[i + 2]);
        swapOdd32(x[i + 1], x[i + 3]);
    }
    for (int i = 0; i < 4; ++i) swapHalves(x[i], x[i + 4]);
}

inline Lanes quantise(Lanes value, const uint16_t* factor, const uint16_t* rounding) {
    const uint16x8_t doubled = vreinterpretq_u16_s16(vabsq_s16(value + value));
    const uint16x8_t factors = vld1q_u16(factor), more = vld1q_u16(rounding);
    // The rounding is added to the full 32-bit product, then 1 more, and only the high half is
    // kept. The sum can't overflow, since the doubled value stays below 32768.
    const auto half = [](uint16x4_t a, uint16x4_t b, uint16x4_t c) {
        return vaddhn_u32(vaddw_u16(vmull_u16(a, b), c), vdupq_n_u32(1));
    };
    const Lanes size =
        vreinterpretq_s16_u16(vcombine_u16(half(vget_low_u16(doubled), vget_low_u16(factors), vget_low_u16(more)),
                                           half(vget_high_u16(doubled), vget_high_u16(factors), vget_high_u16(more))));
    // The shift gives 0 or -1. With -1, a size of 63 becomes -64 by the exclusive or, and -63
    // after the subtraction.
    const Lanes sign = value >> 15;
    return (size ^ sign) - sign;
}

}  // namespace

void forwardDctNeon(int16_t to[2][64], const SampleBlock from[2]) {
    for (int block = 0; block < 2; ++block) {
        const auto [samples, pitch, scale] = from[block];
        Lanes x[8];
        // The unsigned difference wraps and is then read as signed: 0 - 128 is stored as 65408,
        // which is -128.
        for (int y = 0; y < 8; ++y)
            x[y] = vreinterpretq_s16_u16(vsubl_u8(vld1_u8(samples + y * pitch), vdup_n_u8(128)));
        transform(x);
        transpose(x);
        transform(x);
        transpose(x);
        for (int y = 0; y < 8; ++y)
            vst1q_s16(to[block] + y * 8, quantise(x[y], scale->factor + y * 8, scale->rounding + y * 8));
    }
}

}  // namespace jpeg

#endif

/*
 * Converts YUV to RGB sixteen pixels at a time with NEON, provided that luma has a gain of exactly
 * 1 and the chroma gains fit into 16 bits. ChromaOffsets checks this and turns chroma into signed
 * 16-bit offsets, to which luma is added with saturation. Results replace chroma in the same
 * memory, so a line is worked through from its end to its start. A refusal leaves the line
 * untouched for the plain loops.
 */
#include "imagelib/postprocess/portable/colour_rows.h"

#ifdef ZEL_NEON

#include <arm_neon.h>

#include <cstring>

namespace postprocess::portable {
namespace {

// What chroma adds to luma, as the plain loops compute it. Gains of red and blue are 1 and a fraction, those of green
// are negative fractions: 16 bits hold them, and products of 16 bits take half the time.
class ChromaOffsets {
public:
    // The cast drops the whole 1 from the gains of red and blue, which leaves 26345 of 91881; of()
    // adds it back as the sample itself. Green's gains are negated to fit unsigned lanes. This
    // holds only for tables that suit() accepts.
    explicit ChromaOffsets(const RgbTables& tables)
        : m_gains{static_cast<uint16_t>(tables.gainRed), static_cast<uint16_t>(tables.gainBlue),
                  static_cast<uint16_t>(-tables.gainGreenCb), static_cast<uint16_t>(-tables.gainGreenCr)},
          m_red(start(tables.offsetRed, tables.bias[0])),
          m_green(start(tables.offsetGreen, tables.bias[1])),
          m_blue(start(tables.offsetBlue, tables.bias[2])) {}

    static bool suit(const RgbTables& tables) {
        const auto isFraction = [](int32_t gain) { return gain >= 0 && gain <= 65535; };
        return tables.gainY == 65536 && isFraction(tables.gainRed - 65536) && isFraction(tables.gainBlue - 65536) &&
               isFraction(-tables.gainGreenCb) && isFraction(-tables.gainGreenCr);
    }

    void of(uint8x8_t cb, uint8x8_t cr, uint16x8_t to[3]) const {
        const uint16x8_t u = vmovl_u8(cb), v = vmovl_u8(cr);
        const uint16x4_t u0 = vget_low_u16(u), u1 = vget_high_u16(u), v0 = vget_low_u16(v), v1 = vget_high_u16(v);
        // Adds the start value and keeps the upper 16 bits, which rounds down as the shift by 16
        // does. Adding v afterwards changes no rounding, since it is whole.
        to[0] = vaddq_u16(v, vcombine_u16(vaddhn_u32(vmull_lane_u16(v0, m_gains, 0), m_red),
                                          vaddhn_u32(vmull_lane_u16(v1, m_gains, 0), m_red)));
        to[1] = vreinterpretq_u16_s16(vshrq_n_s16(vcombine_s16(green(u0, v0), green(u1, v1)), 4));
        to[2] = vaddq_u16(u, vcombine_u16(vaddhn_u32(vmull_lane_u16(u0, m_gains, 1), m_blue),
                                          vaddhn_u32(vmull_lane_u16(u1, m_gains, 1), m_blue)));
    }

private:
    static uint32x4_t start(int32_t offset, int32_t bias) {
        // Offset and bias become one constant. The bias is a whole number, so taking it off before
        // the shifts gives the same result as after them; a negative difference wraps and comes
        // out right in 16 bits.
        return vdupq_n_u32(static_cast<uint32_t>(offset - bias * 65536));
    }
    // Each part is rounded on its own.
    int16x4_t green(uint16x4_t u, uint16x4_t v) const {
        // Subtracts the product from 0 because the gain was negated. The narrowing shift keeps 4
        // fraction bits, which of() drops after the sum.
        const uint32x4_t ofU = vmlsl_lane_u16(vdupq_n_u32(0), u, m_gains, 2);
        const uint32x4_t ofV = vmlsl_lane_u16(m_green, v, m_gains, 3);
        return vadd_s16(vshrn_n_s32(vreinterpretq_s32_u32(ofU), 12), vshrn_n_s32(vreinterpretq_s32_u32(ofV), 12));
    }

    const uint16x4_t m_gains;
    const uint32x4_t m_red, m_green, m_blue;
};

// The sum is read as signed and saturated to a byte: -12 becomes 0 and 300 becomes 255.
uint8x8_t add(uint8x8_t luma, uint16x8_t chroma) { return vqmovun_s16(vreinterpretq_s16_u16(vaddw_u8(chroma, luma))); }

// Sixteen pixels, whose samples may lie where their results go.
template <bool kPaired>
void convert(uint8_t* const to[3], const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
             const ChromaOffsets& offsets) {
    uint16x8_t chroma[3];
    if (kPaired) {
        offsets.of(vld1_u8(cb), vld1_u8(cr), chroma);
        // Splits luma into even and odd pixels, so that both halves meet the same eight offsets;
        // vst2 weaves the results together again.
        const uint8x8x2_t pairs = vld2_u8(luma);
        for (int c = 0; c < 3; ++c) {
            const uint8x8x2_t both = {{add(pairs.val[0], chroma[c]), add(pairs.val[1], chroma[c])}};
            vst2_u8(to[c], both);
        }
        return;
    }
    for (int half = 0; half < 16; half += 8) {
        // Everything for these eight pixels is loaded before their first store, which may hit the
        // same bytes.
        const uint8x8_t own = vld1_u8(luma + half);
        offsets.of(vld1_u8(cb + half), vld1_u8(cr + half), chroma);
        for (int c = 0; c < 3; ++c) vst1_u8(to[c] + half, add(own, chroma[c]));
    }
}

// The last sixteen write into the padding.
template <bool kPaired>
void convertRun(Line& line, int count, const RgbTables& tables) {
    const ChromaOffsets offsets(tables);
    const auto convertFrom = [&](int i, const uint8_t* luma) {
        const int sample = kPaired ? i / 2 : i;
        uint8_t* const to[3] = {line.component[0] + i, line.component[1] + i, line.component[2] + i};
        convert<kPaired>(to, luma, line.component[1] + sample, line.component[2] + sample, offsets);
    };
    // From the end, since the results take the place of chroma samples further right.
    const int whole = count & ~15;
    if (whole < count) {
        // A borrowed luma row may end at count, so its last pixels are copied out instead of being
        // read sixteen at a time. For 37 pixels these are the 5 from 32 on.
        uint8_t rest[16] = {};
        std::memcpy(rest, line.luma + whole, count - whole);
        convertFrom(whole, rest);
    }
    // In pairs, block 16 reads samples 8 to 15 and writes 16 to 31. Block 0, which writes 0 to 15,
    // would destroy those samples if it went first.
    for (int i = whole - 16; i >= 0; i -= 16) convertFrom(i, line.luma + i);
}

}  // namespace

bool yuvToRgbNeon(Line& line, int count, const RgbTables& tables) {
    if (!ChromaOffsets::suit(tables)) return false;
    (line.pairedChroma ? convertRun<true> : convertRun<false>)(line, count, tables);
    line.pairedChroma = false;
    return true;
}

}  // namespace postprocess::portable

#endif

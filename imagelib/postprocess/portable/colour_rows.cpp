/*
 * Turns runs of YUV into RGB in place, maps YUV to YUV, and weighs RGB into single YUV components.
 * yuvToRgb takes the quickest way that the tables allow: NEON, 16-bit offsets for a luma gain of
 * 1, 32-bit words, or lookups for each pixel if the tables are not computable. Chroma shares its
 * memory with the results, so the wide loops work out its part for all three colours before they
 * write any. A second form converts one pixel and hands on what short components lose.
 */
#include "imagelib/postprocess/portable/colour_rows.h"

#include <algorithm>
#include <cstring>

#include "imagelib/pixels/wide_registers.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {
namespace {

// --- YUV to RGB by the tables, one pixel at a time. This is the rule; the loops below it are shortcuts.

struct Sums {
    uint32_t component[3];
};

Sums sumsOf(const RgbTables& tables, uint8_t y, uint8_t cb, uint8_t cr) {
    const uint32_t luma = tables.y[y], blue = tables.cb[cb], red = tables.cr[cr];
    // The words of Cb and Cr hold blue or red in the upper half and a share of green in the lower.
    // The shift lifts the sum of both green shares to the top and pushes the rest out.
    return {{luma + red, luma + ((blue + red) << 16), luma + blue}};
}

// Shorter results go to the top of the byte, where packing takes them from.
uint8_t clipped(const RgbTables& tables, int c, uint32_t sum) {
    // A 5-bit result of 31 becomes 31 << 3 = 248; with 8 bits nothing moves.
    return static_cast<uint8_t>(tables.clip[tables.clipStart[c] + (sum >> tables.clipShift[c])]
                                << (8 - tables.clipBits[c]));
}

void yuvToRgbByTables(Line& line, int count, const RgbTables& tables) {
    for (int i = 0; i < count; ++i) {
        // The sums are complete before component 0 is stored, so luma may lie there. Chroma must
        // have one sample for each pixel.
        const Sums sums = sumsOf(tables, line.luma[i], line.component[1][i], line.component[2][i]);
        for (int c = 0; c < 3; ++c) line.component[c][i] = clipped(tables, c, sums.component[c]);
    }
}

// --- The same sums computed in wide registers. The 12.4 numbers of green lie in the lower halves of the words.

ZEL_WIDE void chromaWords(const uint8_t* __restrict cb, const uint8_t* __restrict cr, int count,
                          const RgbTables& tables, uint32_t* __restrict red, uint32_t* __restrict green,
                          uint32_t* __restrict blue) {
    const int32_t gainRed = tables.gainRed, gainBlue = tables.gainBlue;
    const int32_t gainCb = tables.gainGreenCb, gainCr = tables.gainGreenCr;
    const int32_t offsetRed = tables.offsetRed, offsetGreen = tables.offsetGreen, offsetBlue = tables.offsetBlue;
    for (int i = 0; i < count; ++i) {
        // Cuts the product to 16 bits, 4 of them fraction, with negative values wrapping: cb 100
        // at a gain of -16384 is -1638400, shifted -400 or 0xfe70, which stands for -25.
        const uint32_t greenCb = static_cast<uint32_t>(cb[i] * gainCb) >> 12 & 0xffff;
        const uint32_t greenCr = static_cast<uint32_t>(cr[i] * gainCr + offsetGreen) >> 12 & 0xffff;
        // The low half takes green's share along, as in the table words, so that carries from it
        // come out the same. For red it weighs less than 1/16.
        red[i] = (static_cast<uint32_t>(cr[i] * gainRed + offsetRed) << 4 & 0xffff0000) | greenCr;
        blue[i] = (static_cast<uint32_t>(cb[i] * gainBlue + offsetBlue) << 4 & 0xffff0000) | greenCb;
        green[i] = (greenCb + greenCr) << 16;
    }
}

uint8_t clampSum(uint32_t sum, int bias) {
    // The bias comes off after the unsigned shift: with a bias of 200, a whole part of 150 gives
    // -50 and so 0, and 500 gives 300 and so 255.
    return static_cast<uint8_t>(std::clamp(static_cast<int>(sum >> 20) - bias, 0, 255));
}

ZEL_WIDE void addLuma(uint8_t* __restrict to, const uint8_t* __restrict luma, const uint32_t* __restrict chroma,
                      int count, uint32_t gain, int bias) {
    for (int i = 0; i < count; ++i) to[i] = clampSum(luma[i] * gain + chroma[i], bias);
}

ZEL_WIDE void addLumaPairs(uint8_t* __restrict to, const uint8_t* __restrict luma, const uint32_t* __restrict chroma,
                           int pairs, uint32_t gain, int bias) {
    for (int i = 0; i < pairs; ++i) {
        to[2 * i] = clampSum(luma[2 * i] * gain + chroma[i], bias);
        to[2 * i + 1] = clampSum(luma[2 * i + 1] * gain + chroma[i], bias);
    }
}

// With a luma gain of exactly 1, as every full-range photo has, the lower 20 bits of the luma word are 0 and carry
// nothing: then luma is simply added to the whole part of the chroma word.
ZEL_WIDE void chromaOffsets(const uint8_t* __restrict cb, const uint8_t* __restrict cr, int count,
                            const RgbTables& tables, int16_t* __restrict red, int16_t* __restrict green,
                            int16_t* __restrict blue) {
    const int32_t gainRed = tables.gainRed, gainBlue = tables.gainBlue;
    const int32_t gainCb = tables.gainGreenCb, gainCr = tables.gainGreenCr;
    const int32_t offsetRed = tables.offsetRed, offsetGreen = tables.offsetGreen, offsetBlue = tables.offsetBlue;
    const int biasRed = tables.bias[0], biasGreen = tables.bias[1], biasBlue = tables.bias[2];
    for (int i = 0; i < count; ++i) {
        // Both products are cut to 4 fraction bits before they are added, and the sum is cut again
        // below. Adding them first could round differently from the words.
        const int32_t sum = (cb[i] * gainCb >> 12) + ((cr[i] * gainCr + offsetGreen) >> 12);
        red[i] = static_cast<int16_t>(((cr[i] * gainRed + offsetRed) >> 16) - biasRed);
        green[i] = static_cast<int16_t>((sum >> 4) - biasGreen);
        blue[i] = static_cast<int16_t>(((cb[i] * gainBlue + offsetBlue) >> 16) - biasBlue);
    }
}

uint8_t clampOffset(int sum) {
    // The sum is narrowed to 16 bits before it is clamped, so an offset plus 255 must still fit.
    return static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(static_cast<int16_t>(sum), 0), 255));
}

ZEL_WIDE void addOffsets(uint8_t* __restrict to, const uint8_t* __restrict luma, const int16_t* __restrict chroma,
                         int count) {
    for (int i = 0; i < count; ++i) to[i] = clampOffset(luma[i] + chroma[i]);
}

ZEL_WIDE void doubleOffsets(int16_t* __restrict to, const int16_t* __restrict from, int pairs) {
    for (int i = 0; i < pairs; ++i) to[2 * i] = to[2 * i + 1] = from[i];
}

// Runs of at most kShortRun pixels. The single pixel behind the last pair has a chroma sample of its own.
void yuvToRgbByOffsets(uint8_t* const component[3], const uint8_t* luma, int count, bool paired,
                       const RgbTables& tables) {
    alignas(64) int16_t chroma[3][kShortRun], spread[kShortRun];
    // Seven pixels in pairs have 4 samples, and doubling writes 8 entries, one more than is used.
    // The buffer has room for it as long as kShortRun is even.
    const int samples = paired ? (count + 1) / 2 : count;
    chromaOffsets(component[1], component[2], samples, tables, chroma[0], chroma[1], chroma[2]);
    for (int c = 0; c < 3; ++c) {
        if (paired) doubleOffsets(spread, chroma[c], samples);
        addOffsets(component[c], luma, paired ? spread : chroma[c], count);
    }
}

void yuvToRgbByWords(uint8_t* const component[3], const uint8_t* luma, int count, bool paired,
                     const RgbTables& tables) {
    alignas(64) uint32_t chroma[3][kShortRun];
    // Seven pixels in pairs make 3 pairs from 4 samples; the tail below then takes pixel 6 with
    // chroma word 3. Without pairs, the tail is the whole run.
    const int pairs = paired ? count / 2 : 0;
    chromaWords(component[1], component[2], paired ? (count + 1) / 2 : count, tables, chroma[0], chroma[1], chroma[2]);
    // Lifts the gain from 16 to 20 fraction bits, the scale of the chroma words.
    const uint32_t gain = static_cast<uint32_t>(tables.gainY) << 4;
    for (int c = 0; c < 3; ++c) {
        if (paired) addLumaPairs(component[c], luma, chroma[c], pairs, gain, tables.bias[c]);
        addLuma(component[c] + 2 * pairs, luma + 2 * pairs, chroma[c] + pairs, count - 2 * pairs, gain, tables.bias[c]);
    }
}

}  // namespace

void yuvToRgb(Line& line, int count, const RgbTables& tables) {
    if (tables.computable && yuvToRgbNeon(line, count, tables)) return;
    // The loop below moves chroma on by as many samples as pixels, which is right only for spread
    // chroma, and the tables read it in the same way. A short paired line needs one pass only and
    // can stay paired.
    if (count > kShortRun || !tables.computable) spreadChroma(line, count);
    if (!tables.computable) return yuvToRgbByTables(line, count, tables);
    for (int done = 0; done < count; done += kShortRun) {
        const int run = std::min(count - done, kShortRun);
        uint8_t* const component[3] = {line.component[0] + done, line.component[1] + done, line.component[2] + done};
        const uint8_t* luma = line.luma + done;
        alignas(64) uint8_t copy[kShortRun];
        // Red would overwrite the luma that green and blue still need, and the loops are compiled
        // on the promise that the two do not overlap.
        if (luma == component[0]) luma = static_cast<uint8_t*>(std::memcpy(copy, luma, run));
        if (tables.gainY == 65536)
            yuvToRgbByOffsets(component, luma, run, line.pairedChroma, tables);
        else
            yuvToRgbByWords(component, luma, run, line.pairedChroma, tables);
    }
    // The components now hold colours for each pixel and must not be taken for pairs later.
    line.pairedChroma = false;
}

void ErrorCarry::restart(const RgbTables& tables) {
    // Starts with half of what a component can lose, rounded down: 5 bits lose up to 7 and start
    // at 3, 6 bits start at 1, and 8 bits at 0.
    for (int c = 0; c < 3; ++c) carry[c] = ((1u << (8 - tables.clipBits[c])) - 1) >> 1 << 20;
}

void yuvToRgb(Line& line, int pixel, const RgbTables& tables, ErrorCarry& error) {
    // Luma comes from component 0 here, not from line.luma, so the caller must have put it there.
    Sums sums = sumsOf(tables, line.component[0][pixel], line.component[1][pixel], line.component[2][pixel]);
    for (int c = 0; c < 3; ++c) {
        const uint32_t sum = sums.component[c] + error.carry[c];
        line.component[c][pixel] = clipped(tables, c, sum);
        // Keeps the whole bits that the component has no room for: with 5 bits, a whole part of 45
        // leaves 45 & 7 = 5. The fraction below bit 20 is dropped.
        error.carry[c] = sum & ((1u << (8 - tables.clipBits[c])) - 1) << 20;
    }
}

void mapYuv(Line& line, int count, const YuvMap& map) {
    // An odd count has one sample more than it has full pairs: 7 pixels use 4.
    const int samples = line.pairedChroma ? (count + 1) / 2 : count;
    // The results go into the line's own memory, and line.luma follows them, because the samples
    // it pointed at may belong to the source.
    for (int i = 0; i < count; ++i) line.component[0][i] = map.luma[line.luma[i]];
    line.luma = line.component[0];
    for (int i = 0; i < samples; ++i) {
        line.component[1][i] = map.chroma[line.component[1][i]];
        line.component[2][i] = map.chroma[line.component[2][i]];
    }
}

namespace {

ZEL_WIDE void weigh(uint8_t* __restrict to, const uint8_t* __restrict red, const uint8_t* __restrict green,
                    const uint8_t* __restrict blue, int count, const YuvFormula& formula) {
    // Negative weights wrap, and the 16-bit sum brings them back: -38 is held as 65498, times 100
    // leaves 61736, which is -3800 in 16 bits. The full sum must end between 0 and 65535.
    const auto r = static_cast<uint16_t>(formula.r), g = static_cast<uint16_t>(formula.g);
    const auto b = static_cast<uint16_t>(formula.b);
    const uint16_t round = formula.round, max = formula.max;
    const int shift = formula.shift;
    for (int i = 0; i < count; ++i) {
        const auto sum = static_cast<uint16_t>(r * red[i] + g * green[i] + b * blue[i] + round);
        to[i] = static_cast<uint8_t>(std::min(sum, max) >> shift);
    }
}

}  // namespace

void rgbToYuv(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count,
              const YuvFormula& formula) {
    weigh(to, red, green, blue, count, formula);
}

void rgbToYuv(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count,
              const YuvProduct& product) {
    // There is no clamp: weights and bias must keep the result within 0 to 255, since the cast
    // drops higher bits.
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>((product.r * red[i] + product.g * green[i] + product.b * blue[i] + product.bias) >>
                                     14);
}

}  // namespace postprocess::portable

#include "imagelib/postprocess/portable/colour_rows.h"

#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/portable/pixels.h"
#include "imagelib/postprocess/portable/vector.h"

namespace postprocess::portable {
namespace {

// --- YUV to RGB by the tables, one pixel at a time. This is the rule; the loops below it are shortcuts.

struct Sums {
    uint32_t component[3];
};

Sums sumsOf(const RgbTables& tables, uint8_t y, uint8_t cb, uint8_t cr) {
    const uint32_t luma = tables.y[y], blue = tables.cb[cb], red = tables.cr[cr];
    return {{luma + red, luma + ((blue + red) << 16), luma + blue}};
}

// Shorter results go to the top of the byte, where packing takes them from.
uint8_t clipped(const RgbTables& tables, int c, uint32_t sum) {
    return static_cast<uint8_t>(tables.clip[tables.clipStart[c] + (sum >> tables.clipShift[c])]
                                << (8 - tables.clipBits[c]));
}

void yuvToRgbByTables(Line& line, int count, const RgbTables& tables) {
    uint8_t* __restrict y = line.component[0], * __restrict cb = line.component[1], * __restrict cr = line.component[2];
    for (int i = 0; i < count; ++i) {
        const Sums sums = sumsOf(tables, y[i], cb[i], cr[i]);
        y[i] = clipped(tables, 0, sums.component[0]);
        cb[i] = clipped(tables, 1, sums.component[1]);
        cr[i] = clipped(tables, 2, sums.component[2]);
    }
}

// --- The same sums computed in wide registers. The 12.4 numbers of green lie in the lower halves of the words.

struct Words {
    alignas(64) uint32_t component[3][kShortRun];
};

ZEL_WIDE void chromaWords(const uint8_t* __restrict cb, const uint8_t* __restrict cr, int count,
                          const RgbTables& tables, uint32_t* __restrict red, uint32_t* __restrict green,
                          uint32_t* __restrict blue) {
    const int32_t gainRed = tables.gainRed, gainBlue = tables.gainBlue;
    const int32_t gainCb = tables.gainGreenCb, gainCr = tables.gainGreenCr;
    const int32_t offsetRed = tables.offsetRed, offsetGreen = tables.offsetGreen, offsetBlue = tables.offsetBlue;
    for (int i = 0; i < count; ++i) {
        const uint32_t greenCb = static_cast<uint32_t>(cb[i] * gainCb) >> 12 & 0xffff;
        const uint32_t greenCr = static_cast<uint32_t>(cr[i] * gainCr + offsetGreen) >> 12 & 0xffff;
        red[i] = (static_cast<uint32_t>(cr[i] * gainRed + offsetRed) << 4 & 0xffff0000) | greenCr;
        blue[i] = (static_cast<uint32_t>(cb[i] * gainBlue + offsetBlue) << 4 & 0xffff0000) | greenCb;
        green[i] = (greenCb + greenCr) << 16;
    }
}

uint8_t clampSum(uint32_t sum) { return static_cast<uint8_t>(std::clamp(static_cast<int>(sum >> 20) - 512, 0, 255)); }

ZEL_WIDE void addLuma(uint8_t* __restrict to, const uint8_t* __restrict luma, const uint32_t* __restrict chroma,
                      int count, uint32_t gain) {
    for (int i = 0; i < count; ++i) to[i] = clampSum(luma[i] * gain + chroma[i]);
}

ZEL_WIDE void addLumaPairs(uint8_t* __restrict to, const uint8_t* __restrict luma, const uint32_t* __restrict chroma,
                           int pairs, uint32_t gain) {
    for (int i = 0; i < pairs; ++i) {
        to[2 * i] = clampSum(luma[2 * i] * gain + chroma[i]);
        to[2 * i + 1] = clampSum(luma[2 * i + 1] * gain + chroma[i]);
    }
}

// With a luma gain of exactly 1, as every full-range photo has, the lower 20 bits of the luma word are 0 and carry
// nothing: then luma is simply added to the whole part of the chroma word.
ZEL_WIDE void wholeParts(int16_t* __restrict to, const uint32_t* __restrict chroma, int count) {
    for (int i = 0; i < count; ++i) to[i] = static_cast<int16_t>(static_cast<int>(chroma[i] >> 20) - 512);
}

uint8_t clampWhole(int16_t sum) { return static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(sum, 0), 255)); }

ZEL_WIDE void addWhole(uint8_t* __restrict to, const uint8_t* __restrict luma, const int16_t* __restrict chroma,
                       int count) {
    for (int i = 0; i < count; ++i) to[i] = clampWhole(static_cast<int16_t>(luma[i] + chroma[i]));
}

ZEL_WIDE void addWholePairs(uint8_t* __restrict to, const uint8_t* __restrict luma, const int16_t* __restrict chroma,
                            int pairs) {
    for (int i = 0; i < pairs; ++i) {
        to[2 * i] = clampWhole(static_cast<int16_t>(luma[2 * i] + chroma[i]));
        to[2 * i + 1] = clampWhole(static_cast<int16_t>(luma[2 * i + 1] + chroma[i]));
    }
}

// At most kShortRun pixels.
void yuvToRgbByWords(uint8_t* const component[3], int count, bool pairedChroma, const RgbTables& tables) {
    const int samples = pairedChroma ? (count + 1) / 2 : count;
    Words chroma;
    chromaWords(component[1], component[2], samples, tables, chroma.component[0], chroma.component[1],
                chroma.component[2]);
    // With pairs the last one is always whole: lines have room for it.
    alignas(64) uint8_t luma[kShortRun];
    std::memcpy(luma, component[0], pairedChroma ? samples * 2 : count);
    for (int c = 0; c < 3; ++c) {
        uint8_t* const to = component[c];
        if (tables.gainY == 65536) {
            alignas(64) int16_t whole[kShortRun];
            wholeParts(whole, chroma.component[c], samples);
            pairedChroma ? addWholePairs(to, luma, whole, samples) : addWhole(to, luma, whole, count);
        } else {
            const uint32_t gain = static_cast<uint32_t>(tables.gainY) << 4;
            pairedChroma ? addLumaPairs(to, luma, chroma.component[c], samples, gain)
                         : addLuma(to, luma, chroma.component[c], count, gain);
        }
    }
}

}  // namespace

void yuvToRgb(Line& line, int count, const RgbTables& tables) {
    if (count > kShortRun || !tables.computable) spreadChroma(line, count);
    if (!tables.computable) return yuvToRgbByTables(line, count, tables);
    for (int done = 0; done < count; done += kShortRun) {
        uint8_t* const component[3] = {line.component[0] + done, line.component[1] + done, line.component[2] + done};
        yuvToRgbByWords(component, std::min(count - done, kShortRun), line.pairedChroma, tables);
    }
    line.pairedChroma = false;
}

void ErrorCarry::restart(const RgbTables& tables) {
    for (int c = 0; c < 3; ++c) carry[c] = ((1u << (8 - tables.clipBits[c])) - 1) >> 1 << 20;
}

void yuvToRgb(Line& line, int pixel, const RgbTables& tables, ErrorCarry& error) {
    Sums sums = sumsOf(tables, line.component[0][pixel], line.component[1][pixel], line.component[2][pixel]);
    for (int c = 0; c < 3; ++c) {
        const uint32_t sum = sums.component[c] + error.carry[c];
        line.component[c][pixel] = clipped(tables, c, sum);
        error.carry[c] = sum & ((1u << (8 - tables.clipBits[c])) - 1) << 20;
    }
}

void mapYuv(Line& line, int count, const YuvMap& map) {
    const int samples = line.pairedChroma ? (count + 1) / 2 : count;
    for (int i = 0; i < count; ++i) line.component[0][i] = map.luma[line.component[0][i]];
    for (int i = 0; i < samples; ++i) {
        line.component[1][i] = map.chroma[line.component[1][i]];
        line.component[2][i] = map.chroma[line.component[2][i]];
    }
}

namespace {

ZEL_WIDE void weigh(uint8_t* __restrict to, const uint8_t* __restrict red, const uint8_t* __restrict green,
                    const uint8_t* __restrict blue, int count, const YuvFormula& formula) {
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
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>((product.r * red[i] + product.g * green[i] + product.b * blue[i] + product.bias) >>
                                     14);
}

}  // namespace postprocess::portable

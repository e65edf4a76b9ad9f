#include "imagelib/postprocess/portable/colour_rows.h"

#include <algorithm>

namespace postprocess::portable {
namespace {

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

}  // namespace

void yuvToRgb(Line& line, int count, const RgbTables& tables) {
    uint8_t* __restrict y = line.component[0], * __restrict cb = line.component[1], * __restrict cr = line.component[2];
    for (int i = 0; i < count; ++i) {
        const Sums sums = sumsOf(tables, y[i], cb[i], cr[i]);
        y[i] = clipped(tables, 0, sums.component[0]);
        cb[i] = clipped(tables, 1, sums.component[1]);
        cr[i] = clipped(tables, 2, sums.component[2]);
    }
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
    for (int i = 0; i < count; ++i) {
        line.component[0][i] = map.luma[line.component[0][i]];
        line.component[1][i] = map.chroma[line.component[1][i]];
        line.component[2][i] = map.chroma[line.component[2][i]];
    }
}

void rgbToYuv(uint8_t* __restrict to, const uint8_t* __restrict red, const uint8_t* __restrict green,
              const uint8_t* __restrict blue, int count, const YuvFormula& formula) {
    const uint16_t r = static_cast<uint16_t>(formula.r), g = static_cast<uint16_t>(formula.g);
    const uint16_t b = static_cast<uint16_t>(formula.b), round = formula.round, max = formula.max;
    const int shift = formula.shift;
    for (int i = 0; i < count; ++i) {
        const auto sum = static_cast<uint16_t>(r * red[i] + g * green[i] + b * blue[i] + round);
        to[i] = static_cast<uint8_t>(std::min(sum, max) >> shift);
    }
}

void rgbToYuv(uint8_t* __restrict to, const uint8_t* __restrict red, const uint8_t* __restrict green,
              const uint8_t* __restrict blue, int count, const YuvProduct& product) {
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>((product.r * red[i] + product.g * green[i] + product.b * blue[i] + product.bias) >>
                                     14);
}

}  // namespace postprocess::portable

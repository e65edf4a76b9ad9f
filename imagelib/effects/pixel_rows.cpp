/*
 * Takes packed or YUV pixels apart into separate rows of red, green and blue bytes, and puts them
 * together again. A PixelRow is filled by readColors(), splitPixels() or splitYuv(), can be
 * changed in place by lookUp(), and goes back through joinPixels() or joinLuma(). The layout is
 * examined once per row, outside the inner loops for whole-byte and 5-6-5 pixels. Its count has to
 * be set beforehand, since it bounds each loop.
 */
#include "imagelib/effects/pixel_rows.h"

#include <cstring>

#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

using Byte = uint8_t;

// __restrict promises that the source and the three rows do not overlap, so pixels cannot be split
// into the memory they come from.
ZEL_WIDE_3 void split3(const Byte* __restrict from, Byte* __restrict a, Byte* __restrict b, Byte* __restrict c,
                       int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        a[i] = from[3 * i];
        b[i] = from[3 * i + 1];
        c[i] = from[3 * i + 2];
    }
}

ZEL_WIDE_3 void join3(Byte* __restrict to, const Byte* __restrict a, const Byte* __restrict b, const Byte* __restrict c,
                      int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        to[3 * i] = a[i];
        to[3 * i + 1] = b[i];
        to[3 * i + 2] = c[i];
    }
}

ZEL_WIDE void split4(const Byte* __restrict from, Byte* __restrict a, Byte* __restrict b, Byte* __restrict c,
                     Byte* __restrict d, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        a[i] = from[4 * i];
        b[i] = from[4 * i + 1];
        c[i] = from[4 * i + 2];
        d[i] = from[4 * i + 3];
    }
}

ZEL_WIDE void join4(Byte* __restrict to, const Byte* __restrict a, const Byte* __restrict b, const Byte* __restrict c,
                    const Byte* __restrict d, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        to[4 * i] = a[i];
        to[4 * i + 1] = b[i];
        to[4 * i + 2] = c[i];
        to[4 * i + 3] = d[i];
    }
}

ZEL_WIDE void split565(const Byte* __restrict from, Byte* __restrict high, Byte* __restrict middle,
                       Byte* __restrict low, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        uint16_t word;
        // memcpy, because a pixel's address need not be a multiple of two.
        std::memcpy(&word, from + 2 * i, 2);
        // The masks clear the bits of the neighbouring field, and the low bits stay 0: a word of
        // 0xFFFF becomes 248, 252, 248 and not 255.
        high[i] = static_cast<Byte>(word >> 8 & 0xF8);
        middle[i] = static_cast<Byte>(word >> 3 & 0xFC);
        low[i] = static_cast<Byte>(word << 3 & 0xF8);
    }
}

ZEL_WIDE void join565(Byte* __restrict to, const Byte* __restrict high, const Byte* __restrict middle,
                      const Byte* __restrict low, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        // Low bits are cut off, not rounded. 200, 100, 50 gives 51200 + 800 + 6 = 52006, which
        // split565() turns into 200, 100, 48. Values that came from split565() return unchanged.
        const auto word = static_cast<uint16_t>((high[i] & 0xF8) << 8 | (middle[i] & 0xFC) << 3 | low[i] >> 3);
        std::memcpy(to + 2 * i, &word, 2);
    }
}

// The rows in the order of the pixel's bytes.
template <class Row, class Lane>
void orderLanes(const PixelLayout& layout, Row& row, Lane* (&lanes)[4]) {
    // All four lanes start as row.other, and the colours then replace three of them. Shifts of 16,
    // 8 and 0 put blue, green and red in lanes 0 to 2 and leave lane 3 for the fourth byte; shifts
    // of 8, 16 and 24 leave lane 0. This takes components of whole bytes.
    for (Lane*& lane : lanes) lane = row.other;
    for (int k = 0; k < 3; ++k) lanes[layout.componentShift[k] / 8] = row.c[k];
}

// Reads one u and one v for each pixel, so chroma that several pixels share has to be spread out
// to row.count samples first.
template <class Yuv>
[[gnu::always_inline]] inline void toColors(PixelRow& row, const Byte* __restrict luma, const Byte* __restrict u,
                                            const Byte* __restrict v) {
    for (int32_t i = 0; i < row.count; ++i) {
        const Pixel rgb = toRgb(luma[i], Yuv::terms(u[i], v[i]));
        // The cast keeps just the low eight bits and does not clamp, so it counts on toRgb() for
        // values from 0 to 255.
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<Byte>(rgb.c[k]);
    }
}

// Writes luma alone; the chroma of changed colours is left to the caller.
template <class Yuv>
[[gnu::always_inline]] inline void toLuma(const PixelRow& row, Byte* __restrict luma) {
    for (int32_t i = 0; i < row.count; ++i) luma[i] = static_cast<Byte>(Yuv::luma(row.at(i)));
}

// All channels in one loop: the processor looks up three bytes at a time.
void lookUpEach(const Table& red, const Table& green, const Table& blue, PixelRow& row) {
    const int32_t count = row.count;
    for (int32_t i = 0; i < count; ++i) {
        row.c[0][i] = red[row.c[0][i]];
        row.c[1][i] = green[row.c[1][i]];
        row.c[2][i] = blue[row.c[2][i]];
    }
}

}  // namespace

void splitPixels(const PixelLayout& layout, PixelRow& row, const uint8_t* from) {
    if (layout.sampleBytes[0] == 2) {
        // Red lies at bit 11 or at bit 0. In the second case rows 0 and 2 change places, and one
        // loop serves both orders. The fourth row is not touched for 16-bit pixels.
        const bool isRedHigh = layout.componentShift[0] > 0;
        return split565(from, row.c[isRedHigh ? 0 : 2], row.c[1], row.c[isRedHigh ? 2 : 0], row.count);
    }
    Byte* lanes[4];
    orderLanes(layout, row, lanes);
    if (layout.sampleBytes[0] == 3) return split3(from, lanes[0], lanes[1], lanes[2], row.count);
    split4(from, lanes[0], lanes[1], lanes[2], lanes[3], row.count);
}

// With 4-byte pixels the fourth byte is taken from row.other, so splitPixels() has to have filled
// it, or the caller must.
void joinPixels(const PixelLayout& layout, const PixelRow& row, uint8_t* to) {
    if (layout.sampleBytes[0] == 2) {
        const bool isRedHigh = layout.componentShift[0] > 0;
        return join565(to, row.c[isRedHigh ? 0 : 2], row.c[1], row.c[isRedHigh ? 2 : 0], row.count);
    }
    const Byte* lanes[4];
    orderLanes(layout, row, lanes);
    if (layout.sampleBytes[0] == 3) return join3(to, lanes[0], lanes[1], lanes[2], row.count);
    join4(to, lanes[0], lanes[1], lanes[2], lanes[3], row.count);
}

// `line` is the start of the whole picture row; row.x picks the first pixel.
void readColors(const PixelLayout& layout, PixelRow& row, const uint8_t* line) {
    const auto bytes = static_cast<size_t>(layout.sampleBytes[0]);
    const uint8_t* from = line + static_cast<size_t>(row.x) * bytes;
    if (hasColorRows(layout)) return splitPixels(layout, row, from);
    // Used only for unpack(), which does not depend on the 4. load() would read four bytes even
    // from a smaller pixel, and so past the end of a row.
    const PackedPixels<4> pixels(layout);
    for (int32_t i = 0; i < row.count; ++i, from += bytes) {
        // Bytes that a short pixel does not fill have to be 0 for unpack().
        uint32_t word = 0;
        std::memcpy(&word, from, bytes);
        const Pixel pixel = pixels.unpack(word);
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(pixel.c[k]);
    }
}

void lookUp(const ChannelTables& tables, PixelRow& row) { lookUpEach(tables[0], tables[1], tables[2], row); }
void lookUp(const Table& table, PixelRow& row) { lookUpEach(table, table, table, row); }

// The first argument carries no value; its type alone picks the arithmetic. Each overload gets its
// own copy of the inlined loop.
ZEL_WIDE void splitYuv(Yuv10, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v) {
    toColors<Yuv10>(row, luma, u, v);
}
ZEL_WIDE void splitYuv(Yuv10Floor, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v) {
    toColors<Yuv10Floor>(row, luma, u, v);
}
ZEL_WIDE void splitYuv(Yuv8Floor, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v) {
    toColors<Yuv8Floor>(row, luma, u, v);
}
ZEL_WIDE void splitYuv(Yuv8, PixelRow& row, const uint8_t* luma, const uint8_t* u, const uint8_t* v) {
    toColors<Yuv8>(row, luma, u, v);
}
// The type should be the one the row was split with, so that both directions follow the same
// arithmetic.
ZEL_WIDE void joinLuma(Yuv10, const PixelRow& row, uint8_t* luma) { toLuma<Yuv10>(row, luma); }
ZEL_WIDE void joinLuma(Yuv8Floor, const PixelRow& row, uint8_t* luma) { toLuma<Yuv8Floor>(row, luma); }
ZEL_WIDE void joinLuma(Yuv8, const PixelRow& row, uint8_t* luma) { toLuma<Yuv8>(row, luma); }

}  // namespace effects

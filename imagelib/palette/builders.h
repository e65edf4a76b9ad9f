#pragma once

#include "imagelib/palette/palette.h"

// What stands behind the doors: any pitch, and an answer.

struct Pixels {
    const uint8_t* first;
    int32_t pitch, width, height;

    const uint8_t* row(int32_t y) const { return first + ptrdiff_t{y} * pitch; }
};

struct Indices {
    uint8_t* first;
    int32_t pitch;

    uint8_t* row(int32_t y) const { return first + ptrdiff_t{y} * pitch; }
};

constexpr int32_t paddedTo4(int32_t bytes) { return (bytes + 3) & ~3; }
inline Pixels paddedPixels(const uint8_t* source, int32_t width, int32_t height) {
    return {source, paddedTo4(3 * width), width, height};
}

// Where the cell of a colour lies in a quick table of 5-6-5 bits.
constexpr int32_t quickIndex(int32_t blue, int32_t green, int32_t red) {
    return (blue >> 3) << 11 | (green >> 2) << 5 | red >> 3;
}
// The same for 5-5-5 bits, also the cell of the median cut's histogram.
constexpr int32_t quickIndex15(int32_t blue, int32_t green, int32_t red) {
    return (blue >> 3) << 10 | (green >> 3) << 5 | red >> 3;
}

// Where the cell of a colour lies in Wu's tables: the sum of three entries, for red, green and blue.
struct WuOffsets {
    int32_t entry[768];
    constexpr WuOffsets() : entry() {
        for (int32_t v = 0; v < 256; ++v) {
            entry[v] = ((v >> 2) + 1) * kWuSide * kWuSide;
            entry[256 + v] = ((v >> 2) + 1) * kWuSide;
            entry[512 + v] = (v >> 2) + 1;
        }
    }
};
inline constexpr WuOffsets rgbtable;
inline int32_t wuCell(int32_t blue, int32_t green, int32_t red) {
    return rgbtable.entry[red] + rgbtable.entry[256 + green] + rgbtable.entry[512 + blue];
}

Result buildQuickTable(uint8_t* palette, int32_t colors, uint8_t* quickTable);
Result buildQuickTable15(uint8_t* palette, int32_t colors, uint8_t* quickTable);
// The colours alone, not sorted yet. 2 for fewer than 16 or more than 256.
Result cutMedians(const Pixels& source, int32_t colors, uint8_t* palette);
Result buildMedianCut(const Pixels& source, int32_t colors, uint8_t* palette, uint8_t* quickTable);
Result buildNeural(const Pixels& source, uint8_t* palette, uint8_t* quickTable);

// Spreads the error in rows of its own.
Result ditherByQuickTable(const Pixels& source, const Indices& to, const uint8_t* quickTable, const uint8_t* palette);

struct WuLookup {
    const uint8_t* cells;
    const uint8_t* clampTable;
    const uint8_t* palette;
};
// Without a mask every pixel is drawn.
Result ditherByCells(const Pixels& source, const uint8_t* mask, int32_t maskPitch, const Indices& to,
                     const WuLookup& lookup);

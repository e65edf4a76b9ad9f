/*
 * Turns pictures of 24 bits into palette indices. The median cut supplies a palette and a quick
 * table of 5-5-5 bits; each pixel, corrected by errors of earlier ones, is then looked up in that
 * table. One row of errors passes from each row to the next, so the rows must run in order, from
 * the top.
 */
#include <algorithm>

#include "imagelib/components/block.h"
#include "imagelib/palette/builders.h"

namespace {

constexpr size_t kQuickTableBytes = 1 << 15;

// What the pixels of a row leave for the next one. The places on both sides of it stay 0.
using Errors = int32_t[3];

void convertRow(const uint8_t* pixel, uint8_t* indices, int32_t width, const uint8_t* quickTable,
                const uint8_t* palette, Errors* above) {
    Errors e = {};
    for (int32_t x = 0; x < width; ++x, pixel += 3) {
        int32_t wanted[3];
        for (int k = 0; k < 3; ++k) {
            // The weights add up to 16, hence the shift by 4. An error of 8 in `e` alone gives 56
            // >> 4 = 3.
            const int32_t share = (3 * above[x + 2][k] + 5 * above[x + 1][k] + above[x][k] + 7 * e[k]) >> 4;
            // Without the clamp quickIndex15 could leave the table. The new error is taken from
            // the clamped value, so it stays within 255 either way.
            wanted[k] = std::clamp(pixel[k] + share, 0, 255);
        }
        indices[x] = quickTable[quickIndex15(wanted[0], wanted[1], wanted[2])];
        for (int k = 0; k < 3; ++k) {
            above[x + 1][k] = e[k];
            e[k] = wanted[k] - palette[4 * indices[x] + k];
        }
    }
}

}  // namespace

int32_t GetPictureQkTab(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width, int32_t height,
                        int32_t colors) {
    return cutMedians(paddedPixels(source, width, height), colors, palette) == kOk &&
           buildQuickTable15(palette, colors, quickTable) == kOk;
}

Result convert256Frompalette(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height, int32_t,
                             const uint8_t* palette, const uint8_t* quickTable) {
    if (width < 1 || height < 1) return kOk;
    Block errors;
    // Two more places than pixels, because the last pixel still reads place width + 1.
    if (!errors.reserve((size_t(width) + 2) * sizeof(Errors))) return kNoMemory;
    const Pixels pixels = paddedPixels(source, width, height);
    for (int32_t y = 0; y < height; ++y, indices += paddedTo4(width))
        convertRow(pixels.row(y), indices, width, quickTable, palette, reinterpret_cast<Errors*>(errors.data()));
    return kOk;
}

Result convert_RGB24_to_palette(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height, int32_t colors,
                                uint8_t* palette) {
    Block quickTable;
    if (!quickTable.reserve(kQuickTableBytes)) return kNoMemory;
    // The cut also fails for a null source or a bad number of colours, so these end here as
    // kFailed.
    if (!GetPictureQkTab(source, palette, quickTable.data(), width, height, colors)) return kFailed;
    return convert256Frompalette(source, indices, width, height, 0, palette, quickTable.data());
}

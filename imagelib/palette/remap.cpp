/*
 * Turns pictures into palette indices, or into palette colours, by looking up each pixel's cell in
 * a table made beforehand. The plain versions take each pixel by itself. The dithering ones carry
 * the error of a choice to the next pixel and the row below, and damp it first. One dithering
 * scheme serves the quick tables and changes the rows it reads, so it works on copies or on the
 * caller's source. The other serves Wu's cells and keeps its errors in a separate row.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/components/block.h"
#include "imagelib/palette/builders.h"

namespace {

using Error = int32_t[3];

int32_t square(const Error& e) { return e[0] * e[0] + e[1] * e[1] + e[2] * e[2]; }

// Halves the error until no channel and not the whole of it is over its limit. Else it would smear over edges.
void damp(Error& e, int32_t mostChannel, int32_t mostWhole) {
    // The limit is a square: 100 allows a channel from -10 to 10.
    const auto isOver = [&](int32_t channel) { return channel * channel > mostChannel; };
    // All channels are halved together, which roughly keeps their proportions. Division rounds
    // toward zero, so the loop ends even with a limit of 0.
    while (isOver(e[0]) || isOver(e[1]) || isOver(e[2]) || square(e) > mostWhole)
        for (int32_t& channel : e) channel /= 2;
}

void push(uint8_t* pixel, const Error& e, int32_t sixteenths) {
    // The error is chosen minus wanted, so it is subtracted. An error of 10 at five sixteenths
    // takes 50 / 16 = 3 off, and clamping keeps the pixel within a byte.
    for (int k = 0; k < 3; ++k) pixel[k] = uint8_t(std::clamp(pixel[k] - sixteenths * e[k] / 16, 0, 255));
}

// The row below takes its share at once. Below the last row lies the row itself.
template <class Find, class Write>
void ditherRow(uint8_t* row, uint8_t* below, int32_t width, const uint8_t* palette, int32_t mostChannel,
               const Find& find, const Write& write) {
    // Carried from pixel to pixel, and starting at zero in each row.
    Error e = {};
    for (int32_t x = 0; x < width; ++x, row += 3, below += 3) {
        int32_t wanted[3];
        for (int k = 0; k < 3; ++k) wanted[k] = std::clamp(row[k] - e[k], 0, 255);
        const uint8_t index = find(wanted[0], wanted[1], wanted[2]);
        write(x, index);
        Error own;
        // With the old error added, this is the chosen colour minus the wanted one before
        // clamping. The pixel's own share is kept apart for the limit below.
        for (int k = 0; k < 3; ++k) e[k] += own[k] = palette[4 * index + k] - row[k];
        // Where the palette hits the pixel exactly, the limit is 0 and the carried error is
        // dropped, so flat areas of a palette colour stay clean. An own error of 3 in one channel
        // allows a whole of 18.
        damp(e, mostChannel, std::min(2 * square(own), 2 * mostChannel));
        // The first and last columns have no neighbour on one side, and without these checks the
        // shares would land outside the row.
        if (x > 0) push(below - 3, e, 3);
        if (x + 1 < width) push(below + 3, e, 1);
        push(below, e, 5);
    }
}

uint8_t cellOf(const uint8_t* cells, const uint8_t* pixel) { return cells[wuCell(pixel[0], pixel[1], pixel[2])]; }

// What a pixel far from every colour gets: its own cell's colour, or that of its surroundings.
uint8_t indexWithoutError(const Pixels& source, int32_t x, int32_t y, uint8_t index, const uint8_t* cells) {
    const uint8_t* pixel = source.row(y) + 3 * ptrdiff_t{x};
    const uint8_t own = cellOf(cells, pixel);
    // If the cell without error gives another index, that one is the answer. The same index would
    // be just as far off, so the surroundings decide, but only where the neighbours read below
    // exist.
    if (own != index || x < 2 || x > source.width - 2 || y < 2 || y > source.height - 2) return own;
    const uint8_t *above = pixel - source.pitch, *below = pixel + source.pitch;
    uint8_t mean[3];
    for (int k = 0; k < 3; ++k)
        mean[k] = uint8_t((pixel[k - 3] + pixel[k + 3] + below[k] + below[k + 3] + above[k - 3]) / 5);
    return cellOf(cells, mean);
}

}  // namespace

// Leaves the source untouched by dithering in copies of two rows, which take turns as current and
// next.
Result ditherByQuickTable(const Pixels& source, const Indices& to, const uint8_t* quickTable, const uint8_t* palette) {
    if (source.width < 1 || source.height < 1) return kOk;
    const size_t bytes = 3 * size_t(source.width);
    Block rows;
    if (!rows.reserve(2 * bytes)) return kNoMemory;
    uint8_t *row = rows.data(), *below = row + bytes;
    std::memcpy(row, source.row(0), bytes);
    // The swap makes the next row, with the errors already pushed into it, the current one.
    for (int32_t y = 0; y < source.height; ++y, std::swap(row, below)) {
        const bool isLast = y + 1 == source.height;
        // Has to come before the row is dithered, or the copy would wipe out the errors pushed
        // down.
        if (!isLast) std::memcpy(below, source.row(y + 1), bytes);
        uint8_t* const indices = to.row(y);
        ditherRow(
            row, isLast ? row : below, source.width, palette, 100,
            [&](int32_t blue, int32_t green, int32_t red) { return quickTable[quickIndex(blue, green, red)]; },
            [&](int32_t x, uint8_t index) { indices[x] = index; });
    }
    return kOk;
}

// Dithers like ditherByQuickTable but directly in the source, which is changed, so no memory is
// needed and nothing can fail. Rows of pixels and indices are padded.
void RemapFloyd(uint8_t* source, uint8_t* indices, int32_t width, int32_t height, const uint8_t* quickTable,
                const uint8_t* palette) {
    const ptrdiff_t pitch = paddedTo4(3 * width), indexPitch = paddedTo4(width);
    for (int32_t y = 0; y < height; ++y, source += pitch, indices += indexPitch)
        ditherRow(
            source, y + 1 < height ? source + pitch : source, width, palette, 100,
            [&](int32_t blue, int32_t green, int32_t red) { return quickTable[quickIndex(blue, green, red)]; },
            [&](int32_t x, uint8_t index) { indices[x] = index; });
}

// Differs from RemapFloyd in three ways: the table has five bits for green too, a channel may
// carry up to 14 instead of 10, as 14 * 14 is within 200, and colours are written instead of
// indices. The source is changed here as well.
void mediacut_RemapFloyd(uint8_t* source, uint8_t* colors, int32_t width, int32_t height, const uint8_t* quickTable,
                         const uint8_t* palette) {
    const ptrdiff_t pitch = paddedTo4(3 * width);
    for (int32_t y = 0; y < height; ++y, source += pitch, colors += pitch)
        ditherRow(
            source, y + 1 < height ? source + pitch : source, width, palette, 200,
            [&](int32_t blue, int32_t green, int32_t red) { return quickTable[quickIndex15(blue, green, red)]; },
            [&](int32_t x, uint8_t index) { std::memcpy(colors + 3 * ptrdiff_t{x}, palette + 4 * index, 3); });
}

// No error is carried, so equal pixels get equal indices wherever they lie.
void RemapSimple(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height, const uint8_t* quickTable) {
    const Pixels pixels = paddedPixels(source, width, height);
    for (int32_t y = 0; y < height; ++y, indices += paddedTo4(width)) {
        const uint8_t* pixel = pixels.row(y);
        for (int32_t x = 0; x < width; ++x, pixel += 3)
            indices[x] = quickTable[quickIndex(pixel[0], pixel[1], pixel[2])];
    }
}

Result ditherByCells(const Pixels& source, const uint8_t* mask, int32_t maskPitch, const Indices& to,
                     const WuLookup& lookup) {
    if (source.width < 1 || source.height < 1) return kOk;
    Block block;
    if (!block.reserve(size_t(source.width) * sizeof(Error))) return kNoMemory;
    // What each pixel hands to the one below it.
    auto* const handed = reinterpret_cast<Error*>(block.data());
    // Both pointers stand at the entry for zero, so negative values can be used as indices
    // directly.
    const uint8_t *const clamped = lookup.clampTable + 256, *const isFar = lookup.clampTable + 1024;
    Error e = {};
    for (int32_t y = 0; y < source.height; ++y) {
        // With a mask the error goes on from row to row.
        if (!mask) std::fill_n(e, 3, 0);
        const uint8_t* const drawn = mask ? mask + ptrdiff_t{y} * maskPitch : nullptr;
        const uint8_t* pixel = source.row(y);
        uint8_t* const indices = to.row(y);
        for (int32_t x = 0; x < source.width; ++x, pixel += 3) {
            Error& below = handed[x];
            // A masked pixel gets index 0 and hands nothing down, but the error e passes over it
            // to the next drawn pixel.
            if (drawn && !drawn[x]) {
                indices[x] = 0;
                std::fill_n(below, 3, 0);
                continue;
            }
            uint8_t wanted[3];
            // Damping keeps e within 10 and what is handed down within 2, so the sum lies between
            // -12 and 267, well inside the clamp table.
            for (int k = 0; k < 3; ++k) wanted[k] = clamped[pixel[k] + below[k] - e[k]];
            const uint8_t index = cellOf(lookup.cells, wanted);
            bool isClose = true;
            for (int k = 0; k < 3; ++k) {
                // Measured from the original pixel, so it lies between -255 and 255 and fits the
                // table of flags.
                const int32_t difference = lookup.palette[4 * index + k] - pixel[k];
                e[k] += difference;
                isClose &= !isFar[difference];
            }
            // An error of 10, 10, 0 just passes with a whole of 200, while 10, 10, 1 is halved to
            // 5, 5, 0.
            damp(e, 100, 200);
            // Stored with its sign turned because it is added later, whereas e is subtracted. An
            // error of 10 hands down -2, and e itself goes on undivided to the right.
            for (int k = 0; k < 3; ++k) below[k] = -(e[k] / 4);
            // A far pixel may get another index here, yet the error carried on remains that of the
            // first choice.
            indices[x] = isClose ? index : indexWithoutError(source, x, y, index, lookup.cells);
        }
    }
    return kOk;
}

void wu_RemapFloyd(const uint8_t* source, uint8_t* indices, int32_t pitch, int32_t indexPitch, int32_t width,
                   int32_t height, const uint8_t* cells, const uint8_t* clampTable, const uint8_t* palette) {
    // Without a mask the error starts anew in each row.
    ditherByCells({source, pitch, width, height}, nullptr, 0, {indices, indexPitch}, {cells, clampTable, palette});
}

void wu_RemapFloydMask(const uint8_t* source, uint8_t* indices, const uint8_t* mask, int32_t pitch, int32_t indexPitch,
                       int32_t maskPitch, int32_t width, int32_t height, const uint8_t* cells,
                       const uint8_t* clampTable, const uint8_t* palette) {
    ditherByCells({source, pitch, width, height}, mask, maskPitch, {indices, indexPitch}, {cells, clampTable, palette});
}

// The counterpart of RemapSimple for Wu's cells, with the same padded rows.
void wu_RemapSimple(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height, const uint8_t* cells) {
    const Pixels pixels = paddedPixels(source, width, height);
    for (int32_t y = 0; y < height; ++y, indices += paddedTo4(width)) {
        const uint8_t* pixel = pixels.row(y);
        for (int32_t x = 0; x < width; ++x, pixel += 3) indices[x] = cellOf(cells, pixel);
    }
}

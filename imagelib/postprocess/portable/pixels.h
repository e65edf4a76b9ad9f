#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Runs of pixels between memory and lines of components. `bytes` is the size of a pixel or sample, from 1 to 4.

// Asks memory for rows that lie far apart, where the processor does not see the next one coming. They need not exist.
void expectRows(const uint8_t* first, int64_t pitch, int rows, int64_t bytes);

// Pixels at `offsets` from `first`, which never fall; put down one after the other.
void gatherPixels(uint8_t* to, const uint8_t* first, const int32_t* offsets, int count, int bytes);
// The same for 24 bits, each with a spare byte behind it.
void gatherPixels24(uint8_t* to, const uint8_t* first, const int32_t* offsets, int count);
// Single samples, each with its neighbour from `next`. Where the two differ, that is the following one.
void gatherPairs(uint8_t* pairs, const uint8_t* first, const int32_t* offsets, const int32_t* next, int count);
void scatterPixels(uint8_t* first, ptrdiff_t step, const uint8_t* from, int count, int bytes);
// Bytes at a fixed distance, put down one after the other.
void copySamples(uint8_t* to, const uint8_t* first, ptrdiff_t step, int count);
// Each byte once for every pixel that it covers; the first one covers `firstPixels` of them.
void spreadSamples(uint8_t* to, const uint8_t* from, int sub, int firstPixels, int count);
// Gives each pixel of a line chroma of its own.
void spreadChroma(Line& line, int count);

// From a at fraction 0 towards b: a + ((b - a) * fraction >> 16). With a fraction for each sample, or one for all.
void interpolate(uint8_t* to, const uint8_t* a, const uint8_t* b, const uint16_t* fractions, int count);
void interpolate(uint8_t* to, const uint8_t* a, const uint8_t* b, uint16_t fraction, int count);
// Between the two of each pair. At fraction 0 the second one doesn't count.
void interpolate(uint8_t* to, const uint8_t* pairs, const uint16_t* fractions, int count);

// A turn of a block: the pixel in column u and row v goes to first + u * right + v * down. One of the two steps is the
// size of a pixel, or its negative. Nothing is touched behind the last byte of a row, on both sides.
void turnPixels(uint8_t* first, ptrdiff_t right, ptrdiff_t down, const uint8_t* from, ptrdiff_t pitch, int columns,
                int rows, int bytes);

// RGB of 16, 24 and 32 bits. Narrow fields fill their component from the top and leave its lowest bits 0. With 32 bits
// the fourth component is the byte that the colours leave free. `bytes` is the distance of the source's pixels.
void unpackPixels(Line& to, const uint8_t* from, int count, const PixelLayout& layout, int bytes);
void packPixels(uint8_t* to, const Line& from, int count, const PixelLayout& layout);

// `columns` count from the first pixel of `row`; the leftmost pixel of a byte is its highest.
void unpackPalette(Line& to, const uint8_t* row, const int32_t* columns, int count, int bits, const uint32_t* palette);

}  // namespace postprocess::portable

#pragma once

#include "imagelib/postprocess/portable/line.h"
#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// Runs of pixels between memory and lines of components.

// Collects pixels of 1 to 4 bytes that lie at `offsets` from `first`, and puts them down at a fixed distance.
void gatherPixels(uint8_t* to, const uint8_t* first, const ptrdiff_t* offsets, int count, int bytes);
void scatterPixels(uint8_t* first, ptrdiff_t step, const uint8_t* from, int count, int bytes);

// RGB of 16, 24 and 32 bits. Narrow fields fill their component from the top and leave its lowest bits 0. With 32 bits
// the fourth component is the byte that the colours leave free.
void unpackPixels(Line& to, const uint8_t* from, int count, const PixelLayout& layout);
void packPixels(uint8_t* to, const Line& from, int count, const PixelLayout& layout);

// `columns` count from the first pixel of `row`; the leftmost pixel of a byte is its highest.
void unpackPalette(Line& to, const uint8_t* row, const ptrdiff_t* columns, int count, int bits,
                   const uint32_t* palette);

}  // namespace postprocess::portable

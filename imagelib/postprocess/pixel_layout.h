#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// Says how the pixels of a colour id lie in memory; false for ids that post-processing does not know.
bool describePixels(uint32_t colorId, PixelLayout& layout);

// Coordinates may be negative, and the sample that covers -1 is not the one that covers 0.
constexpr int64_t floorDiv(int64_t value, int64_t by) {
    if (by <= 2) return value >> (by - 1);  // nearly always
    return (value >= 0 ? value : value - by + 1) / by;
}

// Bytes from component c of pixel (0, 0) to its sample for column x.
constexpr int64_t columnOffset(const PixelLayout& layout, int c, int64_t x) {
    if (c == 0 && layout.pairedLuma) return (x >> 1) * 4 + layout.lumaAt[x & 1] - layout.offset[0];
    return floorDiv(x, layout.subX[c]) * layout.step[c];
}

// Callers move their planes back to pixel (0, 0) of a picture of which they hold only a part, so such an address may
// lie outside all memory and even wrap. Only where a sample is touched does it become a pointer that means something.
template <class Byte>
Byte* moved(Byte* address, int64_t bytes) {
    return reinterpret_cast<Byte*>(reinterpret_cast<uintptr_t>(address) + static_cast<uintptr_t>(bytes));
}

}  // namespace postprocess

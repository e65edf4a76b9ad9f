#pragma once

#include "render/pixels/patch.h"

// A picture at a half, a quarter, an eighth ... of its size. An odd last row or column makes one of its own.

namespace DozezUveraEngine {

constexpr __tag_size halved(__tag_size size, int times) {
    const auto half = [times](int32_t side) { return ((side - 1) >> times) + 1; };
    return {half(size.cx), half(size.cy)};
}

// How often a picture can be halved before a side gets shorter than wanted.
int halvingsWithin(__tag_size size, double leastWidth, double leastHeight);

// The means of 2 x 2 pixels. `from` begins at an even place; 32-bit colours come out premultiplied.
Result halve(OwnedPatch& to, const Patch& from);

}  // namespace DozezUveraEngine

#pragma once

#include <cstddef>
#include <cstdint>

namespace postprocess::portable {

// Conversions go through runs of pixels on the stack, one byte for each component and pixel: short enough for the
// first cache, long enough to forget the cost of starting a loop.
inline constexpr int kRun = 512;

struct Line {
    alignas(64) uint8_t component[4][kRun];  // R, G, B and alpha, or Y, Cb and Cr
};

}  // namespace postprocess::portable

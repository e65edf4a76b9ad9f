/*
 * Sizes components from the frame's sampling factors, rounding up so that a partial sample still
 * counts.
 */
#pragma once

#include "imagelib/jpeg/decoder/frame.h"

namespace jpeg {

constexpr int32_t ceilDivide(int32_t a, int32_t b) { return (a + b - 1) / b; }

// JPEG, A.1.1.
inline JpgSize componentSize(const Frame& frame, int index) {
    // At 4:2:0, 481 lines give (481 * 1 + 1) / 2 = 241 of chroma.
    const FrameComponent& component = frame.components[index];
    return {ceilDivide(frame.width * component.h, frame.hMax), ceilDivide(frame.height * component.v, frame.vMax)};
}

}  // namespace jpeg

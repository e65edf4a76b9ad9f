#pragma once

#include "textengine/coverage.h"

namespace TextEngine {

// The caller's bitmaps, whose first pixel is the region's corner.
struct Canvas {
    const MBITMAP& image;
    const MBITMAP* mask;
    __tag_rect region;
};

// 2 or 3 for what cannot be painted.
Result check(const Canvas& canvas);

struct Ink {
    Coverage coverage;
    uint32_t color = 0;  // 0xAARRGGBB
};

void paint(const Canvas& canvas, const Ink& text, const Ink& shadow);

}  // namespace TextEngine

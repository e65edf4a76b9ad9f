#pragma once

#include <vector>

#include "imagelib/text/context.h"

// Where the words stand. Only numbers; widths are summed up in 1/1024 pixel.

// Of a document's sides.
inline constexpr int64_t kLargestPicture = 65535;

struct TextLayout {
    std::vector<int64_t> scales;      // of each font: pixels for one of its units, 16.16
    std::vector<int64_t> lineWidths;  // in pixels, as everything below
    int64_t lineHeight = 0;
    int64_t width = 0;
    int64_t height = 0;
};

// A font size that leaves no width to a letter is refused.
Result measureText(const Ttf2SvgContext& context, int32_t fontSize, TextLayout& layout);

// Lines start at `left`, or end as far from `edge` as their width says.
struct TextPlace {
    int64_t left = 0;
    int64_t top = 0;
    int64_t edge = 0;
};

// Neighbours in one line that come from one font.
struct TextRun {
    uint32_t font;
    int64_t x, y;  // of the baseline
    size_t first, last;
};

std::vector<TextRun> placeRuns(const Ttf2SvgContext& context, const TextLayout& layout, const TextPlace& place,
                               bool alignRight);

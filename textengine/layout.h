#pragma once

#include <deque>
#include <optional>

#include "platform/result.h"
#include "platform/types.h"
#include "textengine/fonts.h"

namespace TextEngine {

struct Shadow {
    double blur = 0, offsetX = 0, offsetY = 0;
    uint32_t color = 0;

    uint32_t opacity() const { return color >> 24; }
    bool operator==(const Shadow&) const = default;
};

// All that the places of the letters depend on.
struct Settings {
    std::u16string text;
    Style style;
    int32_t size = 36;
    int32_t smallestSize = 0;    // for a text that doesn't fit its box; 0: the same
    int32_t lastResortSize = 0;  // for one that would lose words even so; 0: it loses them
    bool underline = false;
    Shadow shadow;
    std::optional<__tag_size> box;
};

// An outline at its place in a line.
struct Mark {
    const Outline* outline;
    Point at;  // x from the line's start, y from the top of the first line
};

struct Line {
    double width = 0;
    std::vector<Mark> marks;
};

// A text ready to be drawn, in text pixels. It holds its own outlines, so drawing needs no font and no lock.
struct Layout {
    Layout() = default;
    Layout(const Layout&) = delete;

    std::vector<Line> lines;
    std::deque<Outline> outlines;
    double widestLine = 0;
    Box extent;  // around the lines, whose corner is (0, 0)
};

Result layOut(const Settings& settings, Fonts& fonts, Layout& layout);

}  // namespace TextEngine

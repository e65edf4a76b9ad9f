#pragma once

#include <cstdint>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace TextEngine {

struct Point {
    double x = 0, y = 0;
};

// Has no extent until something is added.
struct Box {
    double left = 1e300, top = 1e300, right = -1e300, bottom = -1e300;

    bool isEmpty() const { return left > right; }
    void add(Point point);
    void add(const Box& box, Point shift = {});
};

// A shape in text pixels, y down, in the form that FreeType fills.
struct Outline {
    std::vector<Point> points;
    std::vector<char> tags;
    std::vector<int16_t> contourEnds;
    Box ink;

    static Outline of(FT_Outline& source, double scale);
    static Outline rectangle(const Box& box);
};

}  // namespace TextEngine

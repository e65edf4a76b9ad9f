/*
 * Converts FreeType's outlines to text pixels and keeps the boxes around them. A shape without
 * points, or one that FreeType cannot measure, becomes an empty outline, which layout gives no
 * mark.
 */
#include "textengine/outline.h"

#include <algorithm>

#include FT_BBOX_H

namespace TextEngine {

void Box::add(Point point) { add(Box{point.x, point.y, point.x, point.y}); }

void Box::add(const Box& box, Point shift) {
    if (box.isEmpty()) return;
    left = std::min(left, box.left + shift.x);
    top = std::min(top, box.top + shift.y);
    right = std::max(right, box.right + shift.x);
    bottom = std::max(bottom, box.bottom + shift.y);
}

Outline Outline::of(FT_Outline& source, double scale) {
    FT_BBox ink;
    if (source.n_points < 1 || FT_Outline_Get_BBox(&source, &ink) != 0) return {};
    // FreeType's y points up, so it is negated: at a scale of 1/64, 640 becomes -10. The lowest
    // corner thus turns into the bottom, and Box::add sorts the two corners out.
    const auto place = [scale](FT_Pos x, FT_Pos y) { return Point{double(x) * scale, double(y) * -scale}; };
    Outline outline;
    for (int i = 0; i < source.n_points; ++i) outline.points.push_back(place(source.points[i].x, source.points[i].y));
    outline.tags.assign(source.tags, source.tags + source.n_points);
    outline.contourEnds.assign(source.contours, source.contours + source.n_contours);
    outline.ink.add(place(ink.xMin, ink.yMin));
    outline.ink.add(place(ink.xMax, ink.yMax));
    return outline;
}

Outline Outline::rectangle(const Box& box) {
    // One closed contour of four corners, the last at index 3.
    return {{{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}},
            std::vector<char>(4, FT_CURVE_TAG_ON),
            {3},
            box};
}

}  // namespace TextEngine

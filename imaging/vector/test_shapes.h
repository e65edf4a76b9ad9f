/*
 * Draws one filled or stroked shape into an 8-bit test picture and adds up how much of it is
 * covered. The caller gives the path as a function, which runs between the start and the end of
 * the shape.
 */
#pragma once

#include <cmath>
#include <functional>
#include <numeric>

#include "imaging/vector/math.h"
#include "testing/picture.h"

// Masks as the page renderer draws them: the same calls in the same order.

constexpr int32_t q15(double value) { return static_cast<int32_t>(value * 32768); }

// Position and border are in pixels and may be fractions; drawMask turns them into Q15.
struct MaskPlace {
    double x = 0, y = 0, degrees = 0;  // of the shape's origin
    double border = 0;                 // 0: filled
    int left = 0, top = 0;             // of the mask's first pixel
};

inline void drawMask(Picture& mask, const MaskPlace& place, const std::function<void(_GURENDER*)>& path) {
    // One byte a pixel and no gap between rows, so the pitch equals the width.
    const _GOFFSCR offscreen = {place.left, place.top, mask.width, mask.height, 8, mask.width, mask.samples.data()};
    GRender* render = yglCreate(&offscreen);
    yglSetQualityLevel(render, 1);
    yglBeginCanvas(render, 1);
    yglBeginShape(render, 1, kFillMono, nullptr);
    void* tool;
    if (place.border > 0) {
        // Round caps, mitred joins and no dashes. With the brush null, only the outline is drawn.
        _GPEN pen = {q15(place.border), {255, 255, 255, 255}, 0, 1, q15(place.border / 2), 0, 0, nullptr};
        tool = yglCreatePen(&pen);
        yglSetPen(render, static_cast<_GPEN*>(tool));
        yglSetBrush(render, nullptr);
    } else {
        tool = yglCreateSolidBrush({255, 255, 255, 255});
        yglSetPen(render, nullptr);
        yglSetBrush(render, tool);
    }
    yglSetClipFlag(render, 1);
    yglSetClipBox(render, place.left, place.top, place.left + mask.width, place.top + mask.height);
    // The shape is turned about its origin and then moved. At 90 degrees the point (1, 0) lands
    // one pixel below place.x, place.y, as y points down.
    const double angle = place.degrees * 3.14159265358979 / 180, s = std::sin(angle), c = std::cos(angle);
    const _GMATRIX matrix = {q15(c), q15(-s), q15(place.x), q15(s), q15(c), q15(place.y)};
    yglSetTransform(render, &matrix);
    _GURENDER* layer = ygluCreate(render);
    path(layer);
    yglEndShape(render);
    yglEndCanvas(render, 1);
    // The pen or brush must last until the shape has been filled, which happens in yglEndShape.
    yglDeleteObject(tool);
    ygluDestroy(layer);
    yglDestroy(render);
}

inline double coverage(const Picture& mask) {
    // The result is in whole pixels: samples of 255, 255 and 51 give 2.2. Starting from 0.0 keeps
    // the sum a double.
    return std::accumulate(mask.samples.begin(), mask.samples.end(), 0.0) / 255;
}

/*
 * Draws polygons, rectangles, ellipses and curves by breaking them into the move, line and curve
 * calls of a render handle. The layer holds a matrix and a flag that decides who applies it:
 * either the handle gets the matrix, or the points are moved here and the handle gets none. Both
 * setters pass that choice on at once, so the path calls need no further setup. Calls that take a
 * layer do nothing, or return null, when it is null.
 */
#include <new>

#include "imaging/vector/math.h"

// The handle is borrowed: deleting the layer leaves it alive.
struct _GURENDER {
    GRender* render;
    bool scalesPens = true;
    GMatrix matrix = {};

    // Where the matrix isn't the handle's own, points are moved here.
    _GPOINT place(_GPOINT p) const { return scalesPens ? p : matrix.apply(p); }
    // Must follow each change of the flag or the matrix, or the matrix would be applied twice or
    // not at all.
    void applyMatrix() const { yglSetTransform(render, scalesPens ? &matrix : nullptr); }
    void moveTo(_GPOINT p) const {
        p = place(p);
        yglMoveTo(render, p.x, p.y);
    }
    void lineTo(_GPOINT p) const {
        p = place(p);
        yglLineTo(render, p.x, p.y);
    }
    void curveTo(_GPOINT control, _GPOINT end) const {
        control = place(control), end = place(end);
        yglCurveTo(render, control.x, control.y, end.x, end.y);
    }
    // A quarter of an ellipse around the corner, in two curves.
    void cornerTo(_GPOINT from, _GPOINT corner, _GPOINT to) const {
        const auto towards = [&](_GPOINT p) {
            constexpr GFixed kWay = 19195;  // 2 - sqrt(2)
            return _GPOINT{wrapped(int64_t{corner.x} - product(wrapped(int64_t{corner.x} - p.x), kWay)),
                           wrapped(int64_t{corner.y} - product(wrapped(int64_t{corner.y} - p.y), kWay))};
        };
        // With the corner at (0, 0) and the ends at (0, 100) and (100, 0), the controls are about
        // (0, 58.6) and (58.6, 0). The curves meet at (29.3, 29.3), which is 100 from the centre
        // (100, 100).
        const _GPOINT a = towards(from), b = towards(to);
        curveTo(a, {wrapped((int64_t{a.x} + b.x) >> 1), wrapped((int64_t{a.y} + b.y) >> 1)});
        curveTo(b, to);
    }
};

// Null when there is no memory.
_GURENDER* ygluCreate(GRender* render) { return new (std::nothrow) _GURENDER{render}; }
void ygluDestroy(_GURENDER* layer) { delete layer; }
GRender* ygluGetYGLHandle(_GURENDER* layer) { return layer ? layer->render : nullptr; }

void ygluSetPenScaleFlag(_GURENDER* layer, int32_t flag) {
    if (!layer) return;
    layer->scalesPens = flag != 0;
    layer->applyMatrix();
}
void ygluSetTransform(_GURENDER* layer, const _GMATRIX* matrix) {
    if (!layer) return;
    layer->matrix = matrix ? GMatrix(*matrix) : GMatrix();
    layer->applyMatrix();
}

void ygluMoveTo(_GURENDER* layer, _GPOINT point) {
    if (layer) layer->moveTo(point);
}
void ygluLineTo(_GURENDER* layer, _GPOINT point) {
    if (layer) layer->lineTo(point);
}
void ygluCurveTo(_GURENDER* layer, _GPOINT control, _GPOINT end) {
    if (layer) layer->curveTo(control, end);
}
void ygluCubicBezier(_GURENDER* layer, int32_t c1x, int32_t c1y, int32_t c2x, int32_t c2y, int32_t x, int32_t y) {
    if (!layer) return;
    const _GPOINT c1 = layer->place({c1x, c1y}), c2 = layer->place({c2x, c2y}), end = layer->place({x, y});
    yglCubicCurveTo(layer->render, c1.x, c1.y, c2.x, c2.y, end.x, end.y);
}

void ygluPolygon(_GURENDER* layer, const _GPOINT* points, int32_t count, int32_t strokeClosing) {
    if (!layer || !points || count < 1) return;
    layer->moveTo(points[0]);
    for (int32_t i = 1; i < count; ++i) layer->lineTo(points[i]);
    // SetPen leaves pen 0 null, so the closing line only bounds the fill. The former pen isn't
    // selected again here.
    if (!strokeClosing) yglUsePen(layer->render, 0);
    if (points[count - 1] != points[0]) layer->lineTo(points[0]);
}
void ygluPolylineTo(_GURENDER* layer, const _GPOINT* points, int32_t count, int32_t strokeClosing) {
    ygluPolygon(layer, points, count, strokeClosing);
}

void ygluRectangle(_GURENDER* layer, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t rx, int32_t ry) {
    if (!layer) return;
    // A reversed side collapses to zero length instead of being swapped.
    right = std::max(left, right), bottom = std::max(top, bottom);
    const int64_t width = int64_t{right} - left, height = int64_t{bottom} - top;
    if (width == 0 && height == 0) return;
    // A radius stops at half the side, so neighbouring corners can't overlap: a width of 10 turns
    // an rx of 8 into 5.
    rx = static_cast<int32_t>(std::min<int64_t>(rx, width / 2)),
    ry = static_cast<int32_t>(std::min<int64_t>(ry, height / 2));
    // Either radius at zero or below gives square corners.
    if (rx <= 0 || ry <= 0) {
        const _GPOINT corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
        return ygluPolygon(layer, corners, 4, 1);
    }
    layer->moveTo({left, top + ry});
    layer->cornerTo({left, top + ry}, {left, top}, {left + rx, top});
    layer->lineTo({right - rx, top});
    layer->cornerTo({right - rx, top}, {right, top}, {right, top + ry});
    layer->lineTo({right, bottom - ry});
    layer->cornerTo({right, bottom - ry}, {right, bottom}, {right - rx, bottom});
    layer->lineTo({left + rx, bottom});
    layer->cornerTo({left + rx, bottom}, {left, bottom}, {left, bottom - ry});
    layer->lineTo({left, top + ry});
}

void ygluEllipse(_GURENDER* layer, int32_t cx, int32_t cy, int32_t rx, int32_t ry) {
    // One radius may be zero, which leaves a line; two leave nothing to draw.
    if (!layer || (rx < 1 && ry <= 0)) return;
    rx = std::max(rx, 0), ry = std::max(ry, 0);
    const int32_t left = saturated(int64_t{cx} - rx), right = saturated(int64_t{cx} + rx);
    const int32_t top = saturated(int64_t{cy} - ry), bottom = saturated(int64_t{cy} + ry);
    if (rx == 0 || ry == 0) {
        // No area, but a line that can be stroked.
        layer->moveTo({left, top});
        layer->lineTo({right, bottom});
        return layer->lineTo({left, top});
    }
    // Each quarter starts where the last one ended, since cornerTo draws from the current point
    // and uses `from` only to find a control.
    layer->moveTo({cx, top});
    layer->cornerTo({cx, top}, {right, top}, {right, cy});
    layer->cornerTo({right, cy}, {right, bottom}, {cx, bottom});
    layer->cornerTo({cx, bottom}, {left, bottom}, {left, cy});
    layer->cornerTo({left, cy}, {left, top}, {cx, top});
}

void ygluCircle(_GURENDER* layer, int32_t cx, int32_t cy, int32_t radius) {
    if (radius > 0) ygluEllipse(layer, cx, cy, radius, radius);
}

/*
 * Turns the plain functions of the interface into calls on a GRender, after testing the handle.
 * Path calls collect edges in the render's mesh, which yglBeginShape prepares and yglEndShape
 * fills into the offscreen and empties. Whatever draws is also skipped while canDraw is false, but
 * transform, clip box, pens and brushes are still accepted then, so they are in place when drawing
 * is possible again.
 */
#include "imaging/vector/ygl.h"

#include <new>
#include <utility>

#include "imaging/vector/render.h"

GRender* yglCreate(const _GOFFSCR* offscreen) {
    if (!offscreen) return nullptr;
    auto* render = new (std::nothrow) GRender(*offscreen);
    // Construction can succeed and Create still fail; the half-made render is deleted then.
    // Deleting null, after a failed allocation, does nothing.
    if (render && render->Create(*offscreen)) return render;
    delete render;
    return nullptr;
}

void yglDestroy(GRender* render) { delete render; }

int32_t yglGetLastError(GRender* render) {
    // Reading and clearing are one step, so a second call answers 0 unless something new went
    // wrong.
    return render ? static_cast<int32_t>(std::exchange(render->mesh.error, 0)) : -1;
}

void yglSetQualityLevel(GRender* render, uint32_t quality) {
    if (render && quality >= 1 && quality <= 3) render->SetQualityLevel(static_cast<int>(quality));
}

int32_t yglBeginCanvas(GRender* render, uint32_t mode) { return render && render->BeginCanvas(mode); }
void yglEndCanvas(GRender* render, uint32_t mode) {
    // The mode has to be the one that the canvas was begun with: for kColours nothing is ended
    // here.
    if (render && mode != kColours) render->EndCanvas();
}
void yglDestroyMask(GRender* render) {
    if (render) render->DestroyMask();
}
void yglMoveMask(GRender* render, int32_t x, int32_t y) {
    if (render) render->MoveMask(x, y);
}
void yglClear(GRender* render, const _GRGBA* colour) {
    if (!render || !render->canDraw) return;
    // The colour is copied because the caller's must stay as it is when red and blue change places
    // for a swapped offscreen.
    _GRGBA stored = colour ? *colour : _GRGBA{255, 255, 255, 255};
    if (render->mesh.swapRedBlue) std::swap(stored.red, stored.blue);
    render->offscreen.Clear(stored);
}

int32_t yglBeginShape(GRender* render, uint32_t rule, _EFillLayer layer, const _RENDERPARAM* param) {
    if (!render || !render->canDraw) return 0;
    // A test needs both the kind and a point. With either missing, the shape is drawn as usual.
    const bool tests = param && param->kind == kTestPoint && param->data;
    render->mesh.BeginDraw(rule, layer, tests ? static_cast<const _GPOINT*>(param->data) : nullptr);
    return 1;
}

int32_t yglEndShape(GRender* render) {
    if (!render || !render->canDraw) return 0;
    // The edges are released whatever the fill answers, so the next shape starts without them.
    const int32_t result = render->mesh.DoShapeFill(render->offscreen);
    render->mesh.releaseEdges();
    return result;
}

void yglMoveTo(GRender* render, int32_t x, int32_t y) {
    if (render && render->canDraw) render->mesh.YglMoveTo({x, y});
}
void yglLineTo(GRender* render, int32_t x, int32_t y) {
    if (render && render->canDraw) render->mesh.YglLineTo({x, y});
}
void yglCurveTo(GRender* render, int32_t cx, int32_t cy, int32_t x, int32_t y) {
    if (render && render->canDraw) render->mesh.YglCurveTo({cx, cy}, {x, y});
}
void yglCubicCurveTo(GRender* render, int32_t c1x, int32_t c1y, int32_t c2x, int32_t c2y, int32_t x, int32_t y) {
    if (render && render->canDraw) render->mesh.YglCubicCurveTo({c1x, c1y}, {c2x, c2y}, {x, y});
}
void yglArcTo(GRender* render, int32_t rx, int32_t ry, int32_t degrees, int32_t largeArc, int32_t sweep, int32_t x,
              int32_t y) {
    if (render && render->canDraw) render->mesh.yglArcTo(rx, ry, degrees, largeArc != 0, sweep != 0, {x, y});
}

void yglSetTransform(GRender* render, const _GMATRIX* matrix) {
    if (render) render->SetTransform(matrix ? GMatrix(*matrix) : GMatrix());
}
void yglSetClipBox(GRender* render, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    if (render) render->SetClipBox({left, top, right, bottom});
}
void yglSetClipFlag(GRender*, int32_t) {}

void yglSetBrush(GRender* render, const void* brush) {
    if (!render) return;
    // Index 0 stands for no brush and 1 for the given one. UseBrush(0, 1) therefore puts paint on
    // one side of each line and nothing on the other. With a null brush both sides get index 0,
    // and the mesh's list is left alone.
    const void* const brushes[] = {nullptr, brush};
    if (brush) render->mesh.SetBrushes(brushes, 2);
    render->mesh.UseBrush(0, brush ? 1 : 0);
}
void yglSetBrushes(GRender* render, const void* const* brushes, int32_t count) {
    if (render) render->mesh.SetBrushes(brushes, count);
}
void yglUseBrush(GRender* render, int32_t a, int32_t b) {
    if (render) render->mesh.UseBrush(a, b);
}
void yglSetPen(GRender* render, const _GPEN* pen) {
    if (render) render->SetPen(pen);
}
void yglSetPens(GRender* render, const _GPEN* const* pens, int32_t count) {
    if (render) render->mesh.SetPens(pens, count);
}
void yglUsePen(GRender* render, int32_t index) {
    if (render) render->mesh.UsePen(index);
}

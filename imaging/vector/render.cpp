/*
 * Manages a handle's drawing state and its stack of canvases. BeginCanvas pushes a mask that
 * receives the drawing, EndCanvas turns the newest open one into a mask over later drawing, and
 * DestroyMask pops the top. After each change chooseMask and chooseTarget work out their roles
 * afresh from the whole stack.
 */
#include "imaging/vector/render.h"

#include <new>

GRender::~GRender() {
    for (Canvas& canvas : m_canvases) delete canvas.mask;
}

bool GRender::Create(const _GOFFSCR& description) {
    // Painters trust the clip box, so it never reaches beyond the rows that are there.
    const int32_t width = std::min(description.width, offscreen.width());
    if (!mesh.Create(description.x, description.y, width, description.height)) return false;
    // A negative format, such as -24, stores red before blue.
    mesh.swapRedBlue = description.format < 0;
    SetTransform({});
    SetClipBox({description.x, description.y, saturated(int64_t{description.x} + description.width),
                saturated(int64_t{description.y} + description.height)});
    return true;
}

void GRender::SetQualityLevel(int level) {
    // Level 1 means scale 0. The clip box and the matrix are kept, so both can be set again once
    // the scale has changed.
    mesh.setScale(level - 1);
    SetClipBox(m_clipBox);
    SetTransform(m_matrix);
}

void GRender::SetClipBox(const __tag_rect& box) {
    m_clipBox = box;
    const __tag_rect inside = mesh.SetClipBox(box);
    offscreen.setClip(inside.left, inside.top, inside.right, inside.bottom);
}

void GRender::SetTransform(const GMatrix& matrix) {
    m_matrix = matrix;
    mesh.SetTransform(matrix);
}

void GRender::SetPen(const _GPEN* pen) {
    // Slot 0 stays null: it is the pen for lines without a stroke.
    m_pens[1] = pen;
    mesh.SetPens(m_pens, 2);
    mesh.UsePen(1);
}

void GRender::chooseMask() {
    offscreen.mask = nullptr;
    for (const Canvas& canvas : m_canvases)
        if (canvas.mask && canvas.ended) offscreen.mask = canvas.mask;
}

void GRender::chooseTarget() {
    offscreen.target = nullptr;
    mesh.canvasMode = kColours;
    // A failed BeginCanvas turned drawing off; ending or destroying a canvas turns it on again.
    canDraw = true;
    for (const Canvas& canvas : m_canvases)
        if (canvas.mask && !canvas.ended) offscreen.target = canvas.mask, mesh.canvasMode = canvas.mode;
}

bool GRender::BeginCanvas(uint32_t mode) {
    canDraw = true;
    if (mode != kCoverage && mode != kLuminance) return true;

    auto* mask = m_canvasCount < kCanvases ? new (std::nothrow) GMaskCanvas : nullptr;
    const size_t width = std::max(offscreen.width(), 0), height = std::max(offscreen.height(), 0);
    // An empty offscreen counts as a failure too, as does a full stack.
    if (!mask || width * height == 0 || !mask->bytes.create(width * height)) {
        delete mask;
        mesh.error |= 1;
        canDraw = false;
        return false;
    }
    mask->width = offscreen.width(), mask->height = offscreen.height();
    m_canvases[m_canvasCount++] = {mask, static_cast<GCanvasMode>(mode), false};
    chooseTarget();
    return true;
}

void GRender::EndCanvas() {
    for (int i = m_canvasCount - 1; i >= 0; --i)
        if (!m_canvases[i].ended) {
            m_canvases[i].ended = true;
            break;
        }
    chooseMask();
    chooseTarget();
}

void GRender::DestroyMask() {
    if (m_canvasCount == 0) return;
    Canvas& top = m_canvases[--m_canvasCount];
    delete top.mask;
    // Clearing the slot keeps the destructor from deleting the mask twice.
    top = {};
    chooseMask();
    chooseTarget();
}

void GRender::MoveMask(int32_t x, int32_t y) {
    if (offscreen.mask) offscreen.mask->x = x, offscreen.mask->y = y;
}

#pragma once

#include "imaging/vector/mesh.h"

// What a caller's handle stands for: the offscreen, the masks over it, and what shapes are drawn with.
struct GRender {
    explicit GRender(const _GOFFSCR& description) : offscreen(description) {}
    ~GRender();
    GRender(const GRender&) = delete;
    GRender& operator=(const GRender&) = delete;
    bool Create(const _GOFFSCR& description);

    bool BeginCanvas(uint32_t mode);
    void EndCanvas();
    void DestroyMask();
    void MoveMask(int32_t x, int32_t y);

    void SetQualityLevel(int level);
    void SetClipBox(const __tag_rect& box);
    void SetTransform(const GMatrix& matrix);
    void SetPen(const _GPEN* pen);

    // Drawing is off after a canvas that could not be made.
    bool canDraw = true;
    GOffscreen offscreen;
    GMeshAa mesh;

private:
    static constexpr int kCanvases = 30;
    struct Canvas {
        GMaskCanvas* mask = nullptr;
        GCanvasMode mode = kColours;
        bool ended = false;
    };
    // The highest canvas that has ended masks the drawing; the highest that has not receives it.
    void chooseMask();
    void chooseTarget();

    Canvas m_canvases[kCanvases];
    int m_canvasCount = 0;
    GMatrix m_matrix;
    __tag_rect m_clipBox = {};
    const _GPEN* m_pens[2] = {};
};

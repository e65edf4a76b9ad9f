#pragma once

#include "imaging/vector/math.h"
#include "imaging/vector/offscreen.h"

// What a canvas takes from a fill.
enum GCanvasMode : uint32_t {
    kColours = 1,
    kCoverage = 2,   // a mask: 255 wherever something is drawn
    kLuminance = 3,  // a mask: how bright the colour is
};

// Every brush begins with this.
struct GBrush {
    int32_t type;                     // a GBrushType
    const GMatrix* matrix = nullptr;  // brush to user space; null: identity
    const GCxform* cxform = nullptr;
};
struct GSolidBrush : GBrush {
    _GRGBA colour;
};
struct GGradientBrush : GBrush {
    int32_t count, spread;
    _GPOINT focalPoint;
    const _GGRADIENT* stops;
    GMatrix ownMatrix;
    GCxform ownCxform;
};
struct GBmpBrush : GBrush {
    const uint8_t* alpha;
    int32_t alphaPitch;
    _GBITMAP bitmap;
    GMatrix ownMatrix;
    GCxform ownCxform;
};

// A brush made ready for one canvas. Pixels are those of the offscreen.
class GFillStyle {
public:
    virtual ~GFillStyle() = default;
    // From x to last, both drawn. As it stands it asks for each pixel.
    virtual void DrawLine(GOffscreen& offscreen, int x, int y, int last);
    // In masks, red is the value to draw and alpha its weight.
    virtual _GRGBA GetPixel(int x, int y) = 0;
    virtual bool isOneColour() const { return false; }

    struct Setup {
        const GMatrix& matrix;  // user space to pixels
        GCanvasMode mode;
        bool swapRedBlue;
    };
    // Null: no memory, or a brush that cannot be drawn with.
    static GFillStyle* create(const GBrush& brush, const Setup& setup);
    // 255 everywhere, for masks.
    static GFillStyle* createClip();

protected:
    explicit GFillStyle(GCanvasMode mode) : m_mode(mode) {}
    void drawPixel(GOffscreen& offscreen, int x, int y, _GRGBA colour) const;
    const GCanvasMode m_mode;
};

// The brushes with more to them.
GFillStyle* createGradientFill(const GGradientBrush& brush, const GFillStyle::Setup& setup);
GFillStyle* createBitmapFill(const GBmpBrush& brush, const GFillStyle::Setup& setup);

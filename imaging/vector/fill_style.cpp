/*
 * Makes a brush ready for one canvas: create picks the fill by the canvas mode first and the brush
 * type second. In colour mode fills write colours; in the mask modes red carries the value and
 * alpha its weight, and the drawing goes to the mask instead. Solid and clip fills are defined
 * here, the other brushes are handed on.
 */
#include "imaging/vector/fill_style.h"

#include <new>
#include <utility>

namespace {

class GFillStyleSolid final : public GFillStyle {
public:
    GFillStyleSolid(const GSolidBrush& brush, const Setup& setup) : GFillStyle(setup.mode), m_colour(brush.colour) {
        // The order matters: the luminance is that of the transformed colour, and has to be taken
        // before red and blue change places.
        if (brush.cxform) m_colour = brush.cxform->Transform(m_colour);
        m_maskValue = luminance(m_colour);
        if (setup.swapRedBlue) std::swap(m_colour.red, m_colour.blue);
    }

    void DrawLine(GOffscreen& offscreen, int x, int y, int last) override {
        if (m_mode == kColours)
            offscreen.DrawLine(x, y, last, m_colour);
        else
            offscreen.SetLineClipMask(x, y, last, m_maskValue, m_colour.alpha);
    }

    _GRGBA GetPixel(int, int) override {
        _GRGBA colour = m_colour;
        if (m_mode != kColours) colour.red = m_maskValue;
        return colour;
    }
    bool isOneColour() const override { return true; }

private:
    _GRGBA m_colour;
    uint8_t m_maskValue;
};

class GFillStyleClip final : public GFillStyle {
public:
    GFillStyleClip() : GFillStyle(kCoverage) {}
    void DrawLine(GOffscreen& offscreen, int x, int y, int last) override {
        offscreen.SetLineClipMask(x, y, last, 255, 255);
    }
    _GRGBA GetPixel(int, int) override { return {255, 255, 255, 255}; }
};

}  // namespace

void GFillStyle::drawPixel(GOffscreen& offscreen, int x, int y, _GRGBA colour) const {
    if (m_mode == kColours)
        offscreen.ValSet(x, y, colour);
    else
        offscreen.BlendMask(x, y, colour.red, colour.alpha);
}

void GFillStyle::DrawLine(GOffscreen& offscreen, int x, int y, int last) {
    for (; x <= last; ++x) drawPixel(offscreen, x, y, GetPixel(x, y));
}

GFillStyle* GFillStyle::createClip() { return new (std::nothrow) GFillStyleClip; }

GFillStyle* GFillStyle::create(const GBrush& brush, const Setup& setup) {
    // Coverage doesn't look at the brush, so even one of unknown type gets a fill here and not
    // null.
    if (setup.mode == kCoverage) return createClip();
    // The type decides the cast, so it has to match the struct the brush was made as.
    switch (brush.type) {
        case kSolidBrush:
            return new (std::nothrow) GFillStyleSolid(static_cast<const GSolidBrush&>(brush), setup);
        case kLinearBrush:
        case kRadialBrush:
            return createGradientFill(static_cast<const GGradientBrush&>(brush), setup);
        case kTiledBrush:
        case kStretchedBrush:
            return createBitmapFill(static_cast<const GBmpBrush&>(brush), setup);
        default:
            return nullptr;
    }
}

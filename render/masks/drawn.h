/*
 * Provides masks that are drawn from a shape instead of decoded from a file. DrawnMask hands its
 * DrawnCoverage to Leaf through provider(), and the coverage reads border and matrices back from
 * the mask. The two concrete masks differ in the shape they set.
 */
#pragma once

#include "render/masks/mask.h"

namespace DozezUveraEngine {

// The coverage of an ellipse or a rectangle, drawn in one step for just the region that is asked for.
class DrawnCoverage final : public PixelProvider {
public:
    struct Shape {
        bool isEllipse = false;
        double radiusX = 0, radiusY = 0;  // of a rectangle's corners
        friend bool operator==(const Shape&, const Shape&) = default;
    };

    DrawnCoverage(CMask& owner, const Shape& shape) : shape(shape), m_owner(owner) {}

    bool IsSupported(uint32_t colorId) const override { return colorId == kColorCoverage; }
    // The region must lie wholly inside what was drawn. Quality is ignored, as there is only one.
    bool IsReady(const __tag_rect& region, DataQuality, uint32_t colorId) const override {
        return m_coverage && IsSupported(colorId) && contains(m_coverage.place, region);
    }
    Result RequestData(const PixelRequest& request) override;
    // Only stops further steps: request and drawing stay, and the next RequestData lifts the flag.
    void CancelRequest() override { m_cancelled = true; }
    Result PrepareDoStep() override;
    Result Get(const Patch& target, DataQuality quality) const override;
    Prepared prepared() const override { return {{}, m_coverage}; }
    // The request stays: the next step draws again.
    void OnOutputChanged() override { m_coverage.reset(); }
    void Release() override;

    // Open to the owning masks, which change it and read it when they are copied.
    Shape shape;

private:
    Result draw();

    CMask& m_owner;
    PixelRequest m_request;
    OwnedPatch m_coverage;
    bool m_reported = false, m_cancelled = false;
};

class DrawnMask : public CMask {
public:
    MaskType GetMaskType() final { return kDrawnMask; }

protected:
    DrawnMask(CGlobalContext& context, bool isEllipse) : CMask(context), m_coverage(*this, {isEllipse}) {}
    // Only the shape is copied. The new coverage is bound to this mask and starts without request
    // or pixels.
    DrawnMask(const DrawnMask& other) : CMask(other), m_coverage(*this, other.m_coverage.shape) {}
    PixelProvider& provider() final { return m_coverage; }

    DrawnCoverage m_coverage;
};

class COvalMask final : public DrawnMask, public virtual IOvalMask {
public:
    explicit COvalMask(CGlobalContext& context) : DrawnMask(context, true) {}
};

class CRectangleMask final : public DrawnMask, public virtual IRectangleMask {
public:
    explicit CRectangleMask(CGlobalContext& context) : DrawnMask(context, false) {}
    Result SetCornerRadius(double radiusX, double radiusY) override {
        // The first value must stay false, or the rectangle would be drawn as an ellipse.
        return change(m_coverage.shape, {false, radiusX, radiusY});
    }
};

}  // namespace DozezUveraEngine

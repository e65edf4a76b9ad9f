#pragma once

#include "document/content/mask.h"

namespace ProjectEngine {

// What is stored of a rectangle.
struct RectangleValues {
    double radiusX = 0, radiusY = 0;
    // Never drawn.
    bool background = false;
    int32_t gradientAngle = 0;
};

// Its corners may be round. Radii that do not fit are drawn smaller, and stay stored as they are.
class CPERectangleMask final : public CPEMaskLF {
public:
    explicit CPERectangleMask(CPEContext* context);

    PEType GetPEType() const override { return kTypeRectangleMask; }
    CPERectangleMask* clone() const override { return new CPERectangleMask(*this); }
    RectangleValues& rectangleValues() { return m_values; }
    const RectangleValues& rectangleValues() const { return m_values; }
    PAE::IRectangleMask* renderTwin() const override { return m_twin.get(); }
    bool SupportTransExt() const override { return true; }
    bool GetFrameSize(__tag_size* size) override { return frameAround(size); }

    bool GetRoundRectDx(double* radius) const override;
    bool GetRoundRectDy(double* radius) const override;
    // A negative radius is ignored, and answers true.
    bool SetRoundRectDx(double radius) override { return setRadius(m_values.radiusX, radius); }
    bool SetRoundRectDy(double radius) override { return setRadius(m_values.radiusY, radius); }

private:
    CPERectangleMask(const CPERectangleMask& other);

    bool setRadius(double& stored, double radius);
    void updateTwin() override;

    RectangleValues m_values;
    Twin<PAE::IRectangleMask> m_twin;
};

}  // namespace ProjectEngine

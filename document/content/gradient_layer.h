#pragma once

#include "document/content/layer.h"

namespace ProjectEngine {

// What is stored of a gradient.
struct GradientValues {
    tagGrandientParam gradient{.bottomColor = 0xFFFFFF, .extra = 1};
};

// Two colours at an angle. It is kept and saved, and never drawn.
class CPEGradientLayer final : public CPELayer {
public:
    explicit CPEGradientLayer(CPEContext* context) : CPELayer(context) {}

    PEType GetPEType() const override { return kTypeGradientLayer; }
    CPEGradientLayer* clone() const override { return new CPEGradientLayer(*this); }
    GradientValues& gradientValues() { return m_values; }
    const GradientValues& gradientValues() const { return m_values; }
    PAE::ILayer* renderTwin() const override { return nullptr; }

private:
    CPEGradientLayer(const CPEGradientLayer&) = default;

    GradientValues m_values;
};

}  // namespace ProjectEngine

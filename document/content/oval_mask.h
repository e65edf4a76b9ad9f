/*
 * Cuts a layer to an oval, leaving placement, border and hit testing to the base class and the
 * drawing to its twin.
 */
#pragma once

#include "document/content/mask.h"

namespace ProjectEngine {

class CPEOvalMask final : public CPEMaskLF {
public:
    explicit CPEOvalMask(CPEContext* context)
        : CPEMaskLF(context), m_twin(makeTwin(PAE::PA_OvalMaskCreate, renderContext())) {}

    PEType GetPEType() const override { return kTypeOvalMask; }
    CPEOvalMask* clone() const override { return new CPEOvalMask(*this); }
    PAE::IOvalMask* renderTwin() const override { return m_twin.get(); }
    bool SupportTransExt() const override { return true; }

private:
    // The new twin is made from the other's twin, so each mask owns one.
    CPEOvalMask(const CPEOvalMask& other)
        : CPEMaskLF(other), m_twin(makeTwin(PAE::PA_OvalMaskCopy, other.m_twin.get())) {}

    Twin<PAE::IOvalMask> m_twin;
};

}  // namespace ProjectEngine

/*
 * Declares a mask that takes its shape from a file and is drawn by a render twin.
 */
#pragma once

#include "document/content/mask.h"

namespace ProjectEngine {

// The grey of a picture; without one, a rectangle.
class CPERasterMask final : public CPEMaskLF {
public:
    explicit CPERasterMask(CPEContext* context);

    PEType GetPEType() const override { return kTypeRasterMask; }
    CPERasterMask* clone() const override { return new CPERasterMask(*this); }
    PAE::IFileMask* renderTwin() const override { return m_twin.get(); }
    bool UseFile() const override { return true; }
    bool GetOriginSize(__tag_size* size) override;
    bool GetFrameSize(__tag_size* size) override { return frameAround(size); }

private:
    // Private, so that outside code copies through clone(), and the copy asks for its own twin,
    // made from the other's.
    CPERasterMask(const CPERasterMask& other);

    void UpdatePAEFile() override;

    Twin<PAE::IFileMask> m_twin;
};

}  // namespace ProjectEngine

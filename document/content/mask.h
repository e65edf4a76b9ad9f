#pragma once

#include "document/content/content.h"

namespace ProjectEngine {

// What is stored of every mask.
struct MaskValues {
    double border = 0;
    uint32_t feather = 0;       // never drawn
    bool notLocalized = false;  // read, and never written
    bool useAlpha = false;      // of the kinds that show a file; never drawn
};

// The shape that cuts an object's layer. Its scales are its size in the object's units. Every change of its placement
// is reported to the object at once, so that the layer can follow.
class CPEMaskLF : public CPEContent {
public:
    static constexpr ZoomLevels kZoomLevels{2.0, 0.1};

    CPEMaskLF* clone() const override = 0;
    MaskValues& maskValues() { return m_values; }
    const MaskValues& maskValues() const { return m_values; }
    PAE::IMask* renderTwin() const override = 0;

    // --- Border and feather: 0 for the kinds that have none

    virtual bool SupportTransExt() const { return false; }
    double GetBorder() const { return SupportTransExt() ? m_values.border : 0; }
    uint32_t GetFeather() const { return SupportTransExt() ? m_values.feather : 0; }
    bool IsBorder() const { return m_values.border > kNextToNothing; }
    bool SetBorder(double width);
    // The placement, grown by both.
    bool GetExtInfo(tagTransInfo* info);

    virtual bool GetRoundRectDx(double*) const { return false; }
    virtual bool GetRoundRectDy(double*) const { return false; }
    virtual bool SetRoundRectDx(double) { return false; }
    virtual bool SetRoundRectDy(double) { return false; }

    // --- Bounds

    bool BeSupportSkew() const override { return true; }
    // The matrix, grown by the border.
    std::optional<Matrix> outerMatrix();
    // With the border: in the object's space, on the paper, on the display.
    std::optional<tagDRECT> CalcSelfDBounds();
    bool GetMaskDBounds(tagDRECT* bounds);
    bool GetDspBounds(__tag_rect* bounds);
    // Without it.
    bool GetDspCoreBounds(__tag_rect* bounds);
    std::optional<tagDRECT> GetMaskDBoundsBySize(const tagPELayoutInfo& at);
    // By the box, whatever the shape is.
    bool IsContainPt(tagPOINT point);

protected:
    explicit CPEMaskLF(CPEContext* context) : CPEContent(context, kZoomLevels) {}
    CPEMaskLF(const CPEMaskLF&) = default;

    void updateTwin() override;
    // Also after a change of the shape.
    void TransformUpdated() override;
    void PostSetFSRef() final;
    // The size in whole units, with border and feather.
    bool frameAround(__tag_size* size);

    bool MoveByPri(tagPOINT offset) override { return SetTransformPri(movedBy(offset)); }
    bool CanZoomByPri(double) override { return true; }
    bool ZoomByPri(double factor) override;
    bool RotatePri(int32_t degrees) override;

private:
    MaskValues m_values;
};

}  // namespace ProjectEngine

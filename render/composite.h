/*
 * Answers for a layer and a mask that hold no pixels. The template fixes the size, matrix, box and
 * drawing calls as final over either base, so the two classes at the end add only their type and
 * the calls for their own lists. What the base asks of its pixel provider goes to NoPixels, which
 * turns a request down at once and so has none pending.
 */
#pragma once

#include "render/layers/layer.h"
#include "render/masks/mask.h"

// The composite layer and mask can be made, copied and put into a container, but have neither a shape nor pixels.

namespace DozezUveraEngine {

// Has no state: copying its owner needs no work here, and cancelling or releasing has nothing to
// undo.
class NoPixels final : public PixelProvider {
public:
    bool IsSupported(uint32_t colorId) const override { return isImageColor(colorId) || colorId == kColorCoverage; }
    bool IsReady(const __tag_rect&, DataQuality, uint32_t) const override { return false; }
    // A mask colour in the request gives kUnsupported, any other request kNotImplemented; neither
    // is kept for a later step.
    Result RequestData(const PixelRequest& request) override {
        return request.maskColorId ? kUnsupported : kNotImplemented;
    }
    void CancelRequest() override {}
    Result PrepareDoStep() override { return kNotImplemented; }
    Result Get(const Patch&, DataQuality) const override { return kNotImplemented; }
    Prepared prepared() const override { return {}; }
    void OnOutputChanged() override {}
    void Release() override {}
};

template <class Base>
class Composite : public Base {
public:
    explicit Composite(CGlobalContext& context) : Base(context) {}

    int32_t IsReady(const _tagDATA_REGION*, DataQuality, uint32_t) final { return kNotImplemented; }
    Result CancelRequest() final { return kNotImplemented; }
    Result Get(const _tagDATA_REGION*, MBITMAP*, DataQuality) final { return kNotImplemented; }
    Result SetSize(double, double) final { return kNotImplemented; }
    Result GetSize(double*, double*) final { return kNotImplemented; }
    Result SetMatrix(const _tagMATRIX*) final { return kNotImplemented; }
    Result GetMatrix(_tagMATRIX*) final { return kNotImplemented; }
    Result GetMatrixToContext(_tagMATRIX*) final { return kNotImplemented; }
    Result GetBoundingBox(__tag_rect*) final { return kNotImplemented; }
    Result GetExactBoundingBox(__tag_rect*) final { return kNotImplemented; }
    Result GetBoundingBoxNoLimitation(__tag_rect*) final { return kNotImplemented; }
    Result GetExactBoundingBoxNoLimitation(__tag_rect*) final { return kNotImplemented; }

    // All zeros, an empty box: the object takes up no room.
    __tag_rect boundingBox(CRenderObj::Extent) final { return {}; }
    __tag_rect freeBox(CRenderObj::Extent) final { return {}; }

private:
    // Lent from the member, so it lives exactly as long as the object.
    PixelProvider& provider() final { return m_pixels; }
    NoPixels m_pixels;
};

class CCompositeLayer final : public Composite<CLayer>, public virtual ICompositeLayer {
public:
    using Composite::Composite;
    LayerType GetLayerType() override { return kCompositeLayer; }
    Result AddLayer(ILayer*) override { return kNotImplemented; }
    Result RemoveLayer(ILayer*) override { return kNotImplemented; }
};

class CCompositeMask final : public Composite<CMask>, public virtual ICompositeMask {
public:
    using Composite::Composite;
    MaskType GetMaskType() override { return kCompositeMask; }
    Result SetBorder(double) override { return kNotImplemented; }
    Result AddMask(IMask*) override { return kNotImplemented; }
    Result RemoveMask(IMask*) override { return kNotImplemented; }
};

}  // namespace DozezUveraEngine

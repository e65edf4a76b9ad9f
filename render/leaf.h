#pragma once

#include "render/render_object.h"

namespace DozezUveraEngine {

// Prepared pixels, lent until the next call that changes their owner. Beyond the patches there is nothing to see.
struct Prepared {
    Patch colors;  // masks have none
    Patch coverage;
};

// How a layer or a mask makes, keeps and hands out its pixels. It reports through its owner.
class PixelProvider {
public:
    virtual ~PixelProvider() = default;

    virtual bool IsSupported(uint32_t colorId) const = 0;
    virtual bool IsReady(const __tag_rect& region, DataQuality quality, uint32_t colorId) const = 0;
    virtual Result RequestData(const PixelRequest& request) = 0;
    virtual void CancelRequest() = 0;
    virtual Result PrepareDoStep() = 0;
    virtual Result Get(const Patch& target, DataQuality quality) const = 0;
    // The best that is ready, without a copy.
    virtual Prepared prepared() const = 0;
    virtual void OnOutputChanged() = 0;
    virtual void Release() = 0;
};

// A layer or a mask: it has no children, and leaves its pixels to a provider.
class Leaf : public CRenderObj {
public:
    bool IsSupported(uint32_t colorId) override { return provider().IsSupported(colorId); }
    int32_t IsReady(const _tagDATA_REGION* region, DataQuality quality, uint32_t colorId) override {
        return region && IsSupported(colorId) && provider().IsReady(*region, quality, colorId);
    }
    Result PrepareDoStep() override { return provider().PrepareDoStep(); }
    Result Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) override {
        const Patch target = region ? Patch::of(bitmap, *region) : Patch{};
        return target ? provider().Get(target, quality) : kBadArgument;
    }

    Result RequestInternally(const PixelRequest& request) override { return provider().RequestData(request); }
    void CancelInternally() override { provider().CancelRequest(); }
    void Release() override { provider().Release(); }
    void OnObjOutputChanged(bool self, bool children) override {
        provider().OnOutputChanged();
        CRenderObj::OnObjOutputChanged(self, children);
    }
    Prepared prepared() { return provider().prepared(); }

protected:
    using CRenderObj::CRenderObj;
    virtual PixelProvider& provider() = 0;
};

}  // namespace DozezUveraEngine

#pragma once

#include <optional>

#include "render/composer.h"
#include "render/leaf.h"
#include "render/shadow.h"

namespace DozezUveraEngine {

// One frame of a page. From the back: drop shadow, padding and layer under the mask, inner shadow, children.
// Without its layer or a shadow the rest is drawn; without its mask only the children.
class CContainer final : public Composer, public virtual IContainer {
public:
    explicit CContainer(CGlobalContext& context) : Composer(context) {}
    CContainer(const CContainer& other) : Composer(other), m_padding(other.m_padding) {}
    ~CContainer() override;

    bool IsSupported(uint32_t colorId) override { return is24Bit(colorId); }
    using Composer::Request;
    Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) override;
    Result Get(const _tagDATA_REGION* region, MBITMAP* bitmap, DataQuality quality) override;
    ObjectType GetType() override { return kContainerObject; }

    Result SetPadding(bool enable, uint32_t color) override;
    Result AddContainer(IContainer* child) override { return addContainer(child); }
    Result RemoveContainer(IContainer* child) override;
    Result InsertContainer(IContainer* child, int32_t index) override;
    Result SetMask(IMask* mask) override { return hold(m_mask, mask); }
    Result SetLayer(ILayer* layer) override { return hold(m_layer, layer); }
    Result SetPage(IPage* page) override { return hold(m_page, page); }
    IMask* GetMask() override { return dynamic_cast<IMask*>(m_mask); }
    ILayer* GetLayer() override { return dynamic_cast<ILayer*>(m_layer); }
    IPage* GetPage() override { return dynamic_cast<IPage*>(m_page); }
    Result GetShadowBoundingBox(ShadowType type, __tag_rect* box) override;
    Result GetShadowMask(ShadowType type, MBITMAP* mask) override;

    Result RequestInternally(const PixelRequest& request) override;
    void Release() override;
    void OnObjOutputChanged(bool self, bool children) override;
    std::optional<Outline> maskOutline() override;
    __tag_rect boundingBox(Extent extent = Extent::kWithShadow) override;
    __tag_rect freeBox(Extent extent = Extent::kWithShadow) override;

private:
    // What the request needs of the container's own content, and where.
    struct Regions {
        bool visible = false;
        __tag_rect display = {};
        Leaf* layer = nullptr;  // these two only when they are shown
        Leaf* mask = nullptr;
        __tag_rect layerRegion = {}, maskRegion = {};  // with what the shadows are made of
        Shadow shadows[2];
        __tag_rect shadowRegions[2] = {};  // empty: not drawn

        Leaf* shadowSource() const { return mask ? mask : layer; }
        friend bool operator==(const Regions&, const Regions&) = default;
    };

    Result hold(CRenderObj*& slot, IRenderObj* item);
    void forget(CRenderObj& item) override;
    std::vector<CRenderObj*> items() const override;
    void dropShadows();

    __tag_rect ownBox(Extent extent);
    Leaf* shadowSource();
    // Nothing when it is off, or there is nothing to cast it.
    std::optional<Shadow> unplacedShadow(ShadowType type);
    std::optional<Shadow> shadow(ShadowType type);
    __tag_rect shadowBox(const Shadow& shadow);

    Regions regionsOfRequest();
    std::vector<Job> plan() override;
    bool isPlanCurrent() override { return regionsOfRequest() == m_regions; }
    Result prepareShadow(ShadowType type);

    Result paintOwnContent(const Patch& canvas);
    Result paintShadow(const Patch& canvas, ShadowType type);

    std::optional<uint32_t> m_padding;
    CRenderObj* m_mask = nullptr;
    CRenderObj* m_layer = nullptr;
    CRenderObj* m_page = nullptr;
    Regions m_regions;
    ShadowCache m_shadows[2];
};

}  // namespace DozezUveraEngine

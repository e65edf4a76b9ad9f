#pragma once

#include "document/node/element.h"

namespace ProjectEngine {

class CPEContent;
class CPELayer;
class CPEMaskLF;

// What is stored of an object.
struct ObjectValues {
    bool canChangePadding = true;
    bool usePadding = false;
    uint32_t padding = 0xFFFFFFFF;
    PEObjSelectType selectType = kSelectByBounds;
    PEObjectType type = kOrdinaryObject;

    // The rest belongs to PL objects.
    bool isPL = false;
    int32_t plType = 0;  // with any other, the object takes no new page
    PE_PLOBJ_SELECTTYPE plSelectType = kSelectInsidePL;
    PE_PLOBJ_CLIPTYPE plClipType = kPLClipped;
    __tag_size frameSize{};
    CPELNFSize frameSizes;
};

// A frame: one layer cut by one mask, with padding, shadows and children. A PL object shows a page instead, always
// upright. The object holds all three, and they point back to it until it lets them go.
class CPEObject final : public CPEElement {
public:
    explicit CPEObject(CPEContext* context);

    PEType GetPEType() const override { return m_values.isPL ? kTypePLObject : kTypeObject; }
    // The copy has no parent, so its matrices are those in the space of the page.
    CPEObject* clone() const override;
    ObjectValues& objectValues() { return m_values; }
    const ObjectValues& objectValues() const { return m_values; }
    void ZUIParseEnd() override;
    CPEObject* asObject() override { return this; }
    void forEachElement(const std::function<void(CPEElement&)>& visit) override;

    // --- Layer and mask

    CPELayer* GetImage() const { return m_layer; }
    CPEMaskLF* GetMask() const { return m_mask; }
    // False for one that has an owner. They take a reference of their own, and ask no lock.
    bool SetImage(CPELayer* layer);
    bool SetMask(CPEMaskLF* mask);
    // For the file's reader and for copies: the layer is not told of the mask.
    void ParseSetImage(Ref<CPELayer> layer);
    void ParseSetMask(Ref<CPEMaskLF> mask);
    bool HasUserImage() const;

    // What the two report. A change of the mask's placement or shape makes the layer follow.
    void maskChanged();
    void layerPlacementChanged();
    // After one of them has replaced its twin.
    void hookContentTwins();

    // --- Appearance

    bool SetPadding(uint32_t color);
    bool UsePadding(bool on);
    bool SetCanChgPadding(bool on) { return setUnlessLocked(m_values.canChangePadding, on); }
    bool SetDropShadow(const tagShadowParam* shadow);
    bool SetInnerShadow(const tagShadowParam* shadow);
    void UseInnerShadow(bool on);
    // The offset is in display pixels, the feather as it is stored. All 0 for a shadow that is off.
    void GetShadowFeatherOffset(uint32_t& feather, tagPOINT& offset, PAE::ShadowType type);
    bool getShadowMask(PAE::ShadowType type, MBITMAP* mask);

    void SetObjectType(PEObjectType type);
    bool BePlaceholder() const { return m_values.type == kPlaceholderObject; }
    void SetPlaceholder(bool on);
    bool SetSelType(PEObjSelectType type) { return setUnlessLocked(m_values.selectType, type); }
    bool CanAttach() const { return !m_values.isPL && elementValues().canAttach; }

    // --- Bounds and hit tests

    bool GetDspBounds(__tag_rect* bounds);
    bool GetExactDspBounds(__tag_rect* bounds);
    bool GetDspCoreBounds(__tag_rect* bounds);
    bool getShadowBounds(PAE::ShadowType type, __tag_rect* bounds);
    bool GetDBoundRect(tagDRECT* bounds);
    bool IsContainPt(tagPOINT point);
    // This object or one below it.
    CPEObject* FindEleByPt(tagPOINT point);

    // --- Placement

    std::optional<Matrix> GetRTTransform(bool toDisplay) override;
    std::optional<Matrix> GetEleTransformBySize(const tagPELayoutInfo& at) override;
    tagDPOINT ConvertOFPoint(tagDPOINT point) override;
    // Between the space of its page and that of a group, for the matrix and for every layout.
    void rebaseInto(CPEElement& group);
    void rebaseOutOf(CPEElement& group);

    void InsertDesignSize(const tagPELayoutInfo& at) override;
    void RemoveDesignSize(const tagPELayoutInfo& at) override;
    void SetLayoutSize(const tagPELayoutInfo& at) override;
    void InsertLytInfo() override;
    void keepPresentLayout() override;

    // --- PL objects

    bool BePLObject() const { return m_values.isPL; }
    CPEPage* GetPLPage() const { return m_plPage; }
    // Takes a reference of its own. A page is shown once, and never inside itself.
    bool SetPLPage(CPEPage* page);
    // For the file's reader, which has made sure of that, and for copies.
    void ParseSetPLPage(Ref<CPEPage> page);
    bool GetPLLayoutSize(__tag_size* size);
    bool SetPLLayoutSize(const __tag_size* size);
    bool SetPLObjSelType(PE_PLOBJ_SELECTTYPE type);
    bool SetPLObjClipType(PE_PLOBJ_CLIPTYPE type);
    // The PL page takes the frame as its paper, and follows design sizes when the object's page does.
    void SyncPLInfo();

    CPEObject* GetCurObjPri() const override;
    void clearCurrentPath() override;

    // --- Pixels

    PAE::IContainer* renderTwin() const override { return m_twin.get(); }
    void PrepareRequestData() override;
    bool CreateHeroImage(const tagHeroImageInfo* info);
    // The first only fills in the shape and the placement.
    bool ExportUserImageInfo(tagUserImageInfo* info);
    bool ExportUserImage(tagUserImageInfo* info);

private:
    friend class CPEElement;

    CPEObject(const CPEObject& other);
    ~CPEObject() override;

    void updateTwin() override;
    Matrix twinMatrix() override;
    void TransformUpdated() override;
    void updatePadding();
    // Null for one that is off.
    const tagShadowParam* drawnShadow(PAE::ShadowType type) const;
    void updateShadows();
    void updateTwinSize();
    bool VisibleForObjectType() const override;
    void appendToTwin(PAE::IContainer* child) override;
    void removeFromTwin(PAE::IContainer* child) override;
    Result stepOwnFaces() override;

    // Mask, layer and children.
    void forEachPart(const std::function<void(CPETransform&)>& visit);
    // What gives the object its shape: the mask, or else the layer.
    CPEContent* shapePart() const;
    // Of that, or of a PL object's frame.
    std::optional<Matrix> frameMatrix();
    std::optional<tagDRECT> GetDBoundRectBySize(const tagPELayoutInfo& at);
    std::optional<Matrix> parentBySize(const tagPELayoutInfo& at) const;
    bool MoveByPri(tagPOINT offset) override;
    bool CanZoomByPri(double factor) override;
    bool ZoomByPri(double factor) override;
    bool RotatePri(int32_t degrees) override;

    __tag_size frameSizeAt(const tagPELayoutInfo& at) const;
    void followDesignSizesOf(const CPEPage& page);

    bool getTwinBounds(Result (PAE::IRenderObj::*ask)(__tag_rect*), __tag_rect* bounds);
    CPEObject* FindPLSubObject(tagPOINT point);
    CPELayer* photo() const;

    ObjectValues m_values;
    Twin<PAE::IContainer> m_twin;
    Ref<CPELayer> m_layer;
    Ref<CPEMaskLF> m_mask;
    Ref<CPEPage> m_plPage;
};

}  // namespace ProjectEngine

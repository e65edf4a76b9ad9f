/*
 * Puts the object node behind its interface, on top of what ElementHandle gives. Setters go to the
 * node, while many getters read the stored values directly through element() and object(). Handles
 * that come in are turned into nodes, and handles that go out carry a reference that the caller
 * must release. SetLayer and SetMask differ from the other methods that take a handle: on success
 * they use up the caller's reference.
 */
#include "document/handles/handle.h"

namespace ProjectEngine {
namespace {

// The object has taken a reference of its own, so the caller's ends here.
bool takenOver(bool accepted, IPEBase* handle) {
    // Runs after the node has counted the content: from 1 held by the caller to 2, and here back
    // to 1. Released first, the content could end before it was stored. When the node refuses, the
    // caller keeps its reference and must still release it.
    if (accepted) handle->Release();
    return accepted;
}

class CPEIObject final : public ElementHandle<IObject, CPEObject> {
public:
    using ElementHandle::ElementHandle;

    ITransform* RetainITransform() override { return transformHandleOf(node(), node()); }
    IPage* RetainPage() override { return handleOf(node().GetRootPage()); }
    IPage* RetainFirstPage() override { return handleOf(node().GetFirstPage()); }
    // Null without a parent, and also when asObject gives null for the parent.
    IObject* RetainParentObj() override { return node().parent() ? handleOf(node().parent()->asObject()) : nullptr; }
    IMask* RetainMask() override { return handleOf(node().GetMask()); }
    ILayer* RetainLayer() override { return handleOf(node().GetImage()); }
    // Arguments are evaluated before the call, so SetImage has finished when takenOver releases
    // anything.
    bool SetLayer(ILayer* layer) override { return takenOver(node().SetImage(nodeOf(layer)), layer); }
    bool SetMask(IMask* mask) override { return takenOver(node().SetMask(nodeOf(mask)), mask); }

    bool IsVisible() override { return node().IsVisible(); }
    bool Show(bool on) override { return node().Show(on); }
    bool CanShowHide() override { return element().canShowHide; }
    bool SetCanShowHide(bool on) override { return node().SetCanShowHide(on); }
    bool IsEnable() override { return node().IsEnable(); }
    bool Enable(bool on) override { return node().Enable(on); }
    uint8_t GetOpacity() override { return element().opacity; }
    bool SetOpacity(uint8_t opacity) override { return node().SetOpacity(opacity); }
    // A permission that the handle only reports: SetOpacity calls the node without looking at it
    // here. The same goes for CanChgPadding and CanChgZorder.
    bool CanChgOpacity() override { return element().canChangeOpacity; }
    bool SetCanChgOpacity(bool on) override { return node().SetCanChgOpacity(on); }

    // Padding is a colour here, not a width, as the setter's argument shows.
    uint32_t GetPadding() override { return object().padding; }
    bool SetPadding(uint32_t color) override { return node().SetPadding(color); }
    bool CanChgPadding() override { return object().canChangePadding; }
    bool SetCanChgPadding(bool on) override { return node().SetCanChgPadding(on); }
    bool IsUsePadding() override { return object().usePadding; }
    bool UsePadding(bool on) override { return node().UsePadding(on); }

    bool BringToFront() override { return node().BringToFront(); }
    bool SendToBack() override { return node().SendToBack(); }
    bool BringForward() override { return node().BringForward(); }
    bool SendBackward() override { return node().SendBackward(); }
    bool CanChgZorder() override { return element().canChangeZOrder; }
    bool SetCanChgZorder(bool on) override { return node().SetCanChgZorder(on); }

    // There is no takenOver here: the caller's own reference stays and must still be released
    // after the child is attached.
    bool Attach(IObject* child) override { return node().AttachElement(nodeOf(child)); }
    bool Detach(IObject* child) override { return node().DetachElement(nodeOf(child)); }
    bool CanAttach() override { return node().CanAttach(); }
    bool SetCanAttach(bool on) override { return node().SetCanAttach(on); }

    bool GetDspBounds(__tag_rect* bounds) override { return node().GetDspBounds(bounds); }
    bool GetExactDspBounds(__tag_rect* bounds) override { return node().GetExactDspBounds(bounds); }
    bool GetDspCoreBounds(__tag_rect* bounds) override { return node().GetDspCoreBounds(bounds); }
    bool GetDBoundRect(tagDRECT* bounds) override { return node().GetDBoundRect(bounds); }
    bool GetRTTransInfo(tagTransInfo* info, bool toDisplay) override { return node().GetRTTransInfo(info, toDisplay); }

    bool GetDropShadow(tagShadowParam* shadow) override {
        // The test comes first because reading an empty optional is undefined; without a shadow
        // the caller's struct stays as it was.
        return BeDropShadow() && handOut(shadow, *element().dropShadow);
    }
    bool SetDropShadow(const tagShadowParam* shadow) override { return node().SetDropShadow(shadow); }
    bool BeDropShadow() override { return element().dropShadow.has_value(); }
    bool GetDropShadowDspBounds(__tag_rect* bounds) override {
        // Drop and inner shadow share getShadowBounds and getShadowMask; the constant alone picks
        // which one is meant.
        return node().getShadowBounds(PAE::kDropShadow, bounds);
    }
    bool GetDropShadowMask(MBITMAP* mask) override { return node().getShadowMask(PAE::kDropShadow, mask); }
    // Answers with the stored values even while the inner shadow is off, since the switch is a
    // flag of its own. A drop shadow has no such flag: being present is being on.
    bool GetInnerShadow(tagShadowParam* shadow) override { return handOut(shadow, element().innerShadow); }
    bool SetInnerShadow(const tagShadowParam* shadow) override { return node().SetInnerShadow(shadow); }
    bool BeInnerShadow() override { return element().innerShadowOn; }
    bool UseInnerShadow(bool on) override {
        // No result is taken from the node, so switching answers true in every case.
        node().UseInnerShadow(on);
        return true;
    }
    bool GetInnerShadowDspBounds(__tag_rect* bounds) override {
        return node().getShadowBounds(PAE::kInnerShadow, bounds);
    }
    bool GetInnerShadowMask(MBITMAP* mask) override { return node().getShadowMask(PAE::kInnerShadow, mask); }

    bool BePLObject() override { return node().BePLObject(); }
    bool GetPLSize(__tag_size* size) override { return node().GetPLLayoutSize(size); }
    bool SetPLSize(const __tag_size* size) override { return node().SetPLLayoutSize(size); }
    IPage* RetainPLPage() override { return handleOf(node().GetPLPage()); }
    // A null page goes on to the node as null. A foreign handle would also turn into null and be
    // taken for that, so it is refused first.
    bool SetPLPage(IPage* page) override { return (!page || nodeOf(page)) && node().SetPLPage(nodeOf(page)); }
    PE_PLOBJ_SELECTTYPE GetPLObjSelType() override { return object().plSelectType; }
    bool SetPLObjSelType(PE_PLOBJ_SELECTTYPE type) override { return node().SetPLObjSelType(type); }
    PE_PLOBJ_CLIPTYPE GetPLObjClipType() override { return object().plClipType; }
    bool SetPLObjClipType(PE_PLOBJ_CLIPTYPE type) override { return node().SetPLObjClipType(type); }

    PEObjSelectType GetSelType() override { return object().selectType; }
    bool SetSelType(PEObjSelectType type) override { return node().SetSelType(type); }
    PEObjectType GetObjectType() override { return object().type; }
    void SetObjectType(PEObjectType type) override { node().SetObjectType(type); }
    bool BePlaceholder() override { return node().BePlaceholder(); }
    void SetPlaceholder(bool on) override { node().SetPlaceholder(on); }

    bool CreateHeroImage(const tagHeroImageInfo* info) override { return node().CreateHeroImage(info); }
    bool ExportUserImage(tagUserImageInfo* info) override { return node().ExportUserImage(info); }

private:
    // Both give references into the node, fetched anew on each call, so a getter reads the present
    // values and no copy can go stale.
    const ElementValues& element() const { return node().elementValues(); }
    const ObjectValues& object() const { return node().objectValues(); }
};

}  // namespace

// RetainSubObject and RetainParentObj end here, so the same object gives the same pointer each
// time and its handles can be compared by address.
IObject* handleOf(CPEObject* object) { return CPEInterMan::TryCreateInter<CPEIObject>(HandleSlot::kMain, object); }
CPEObject* nodeOf(IObject* object) { return CPEInterMan::FindNode<CPEIObject>(object); }

}  // namespace ProjectEngine

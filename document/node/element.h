#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "document/node/identifier.h"
#include "document/node/pixel_source.h"
#include "document/placement/transform.h"

namespace ProjectEngine {

class CPEObject;
class CPEProject;

// What is stored of a page or an object.
struct ElementValues {
    bool visible = true;
    bool enabled = true;
    bool locked = false;
    bool canShowHide = true;
    bool canChangeOpacity = true;
    bool canChangeZOrder = true;
    bool canAttach = true;
    uint8_t opacity = 255;
    bool innerShadowOn = false;
    tagShadowParam innerShadow;
    std::optional<tagShadowParam> dropShadow;
};

// What has ever changed in an element.
enum DirtyBit : uint32_t {
    kDirtyOpacity = 0x1,
    kDirtyLayerOpacity = 0x8,
    kDirtyPadding = 0x40,
    kDirtyFrameSize = 0x100000,
    kDirtyMaskContent = 0x200000,
    kDirtyMaskPlacement = 0x400000,
    kDirtyLayerContent = 0x800000,
    kDirtyLayerPlacement = 0x1000000,
    kDirtyPlacement = 0x2000000,
    kDirtyClipType = 0x4000000,
};

// A node of the drawn tree: a page or an object. It holds its children, back to front, and keeps them in its twin in
// the same order. The way up leads through PL pages: above one stands the object that shows it.
class CPEElement : public CPEIdentifier, public CPETransform, public PixelSource {
public:
    static constexpr ZoomLevels kZoomLevels{1.2, 0.001};
    static constexpr int32_t kNoIndex = -1;  // also: behind the last

    ElementValues& elementValues() { return m_values; }
    const ElementValues& elementValues() const { return m_values; }
    void ZUIParseEnd() override;

    // --- The way up

    CPEElement* parent() const { return m_parent; }
    virtual CPEElement* GetParentFRoot() const { return m_parent; }
    CPEPage* GetFirstPage() override { return m_parent ? m_parent->GetFirstPage() : nullptr; }
    CPEPage* GetRootPage() override;
    virtual CPEProject* GetProject() const;
    // Whether the other is this element, or stands anywhere below it.
    bool holds(const CPEElement& other) const;

    // --- State

    bool IsVisible() const;
    bool IsEnable() const;
    bool PEIsEnable() const { return IsVisible() && IsEnable(); }
    bool IsLocked() const override;
    bool IsIdLocked() const override { return IsLocked(); }
    void Lock(bool on) { m_values.locked = on; }

    bool Show(bool on);
    bool Enable(bool on);
    bool SetOpacity(uint8_t opacity);
    bool SetCanShowHide(bool on) { return setUnlessLocked(m_values.canShowHide, on); }
    bool SetCanChgOpacity(bool on) { return setUnlessLocked(m_values.canChangeOpacity, on); }
    bool SetCanChgZorder(bool on) { return setUnlessLocked(m_values.canChangeZOrder, on); }
    bool SetCanAttach(bool on) { return setUnlessLocked(m_values.canAttach, on); }

    void Dirty(uint32_t bits) { m_dirty |= bits; }
    // The placements of layer and mask also depend on those of all elements above.
    bool IsDirty(uint32_t bits) const;
    FILTER_TYPE GetPRJFilter() const;

    // --- Children

    const std::vector<Ref<CPEObject>>& children() const { return m_children; }
    int32_t GetElementCount() const { return static_cast<int32_t>(m_children.size()); }
    CPEObject* GetElement(int32_t index) const;
    int32_t FindElement(const CPEElement* child) const;
    CPEObject* FindEleByID(const char* name, bool recursive) const;

    // A child stands in one list only, and never above itself. It is laid out for the size of its new page.
    bool InsertElement(CPEObject* child, int32_t index);
    Ref<CPEObject> RemoveElement(int32_t index);
    // The same for a child that keeps its place on the page.
    bool AttachElement(CPEObject* child);
    bool DetachElement(CPEObject* child);
    // For the file's reader and for copies: appends, and nothing else.
    void ParseInsertElement(Ref<CPEObject> child);

    // For an element that has come to another place: all below it learn what holds there.
    void settle();

    bool ChangeSubElementZOrder(int32_t from, int32_t to);
    // Among its siblings.
    bool SendToBack();
    bool BringToFront();
    bool BringForward();
    bool SendBackward();

    // This element and all below it, PL pages too, parents first. The visitor must not change the tree.
    virtual void forEachElement(const std::function<void(CPEElement&)>& visit);
    virtual CPEObject* asObject() { return nullptr; }

    // --- Selection: a path of current children leads from the root page to the active object

    // The end of that path; null when it does not go on below this element.
    virtual CPEObject* GetCurObjPri() const;
    virtual void clearCurrentPath();

    // --- Hit tests, in display pixels

    // The foremost and deepest object below this element.
    CPEObject* findObjectAt(tagPOINT point);
    CPEObject* FindEleByPtNonRecursively(tagPOINT point);

    // --- The element's matrix times all above it. Nothing when none of them has one.

    // Up to the paper of the root page, and up to its display.
    std::optional<Matrix> GetEleTransform() { return GetRTTransform(false); }
    std::optional<Matrix> GetRunTransform() { return GetRTTransform(true); }
    virtual std::optional<Matrix> GetRTTransform(bool toDisplay) = 0;
    bool GetRTTransInfo(tagTransInfo* info, bool toDisplay);
    // Up to the pixels of the nearest page at a design size; those of a PL page count from its centre.
    virtual std::optional<Matrix> GetEleTransformBySize(const tagPELayoutInfo& at) = 0;

    // --- Pixels

    void PrepareRequestData() override;
    void followFiles() override;
    // Also ends the placing of photos around their faces, which then begins with the first one again.
    bool CancelRequestData() override;
    Result AdjustLayoutBasedonFacesDoStep();
    void ResetFaceLayoutStatue() { m_faceStep = kNoIndex; }

protected:
    explicit CPEElement(CPEContext* context);
    // Without the children: copyChildren() follows when the twin is there.
    CPEElement(const CPEElement& other);
    ~CPEElement() override;

    void copyChildren(const CPEElement& other);

    // All stored values go to the twin.
    virtual void updateTwin();
    virtual Matrix twinMatrix() { return GetTransform().value_or(defTMap); }
    // For the PL objects below, after something above them has turned.
    void straightenPLObjects();
    // Shows or hides the placeholders below.
    void updateVisibilities();
    void TransformUpdated() override;
    virtual bool showsPlaceholders() const { return !m_parent || m_parent->showsPlaceholders(); }
    virtual bool VisibleForObjectType() const { return true; }
    void updateVisibility();

    virtual void appendToTwin(PAE::IContainer* child) = 0;
    virtual void removeFromTwin(PAE::IContainer* child) = 0;

    // The element's own part of placing photos around faces, before its children's.
    virtual Result stepOwnFaces() { return kFinished; }

    // Makes this the end of the path of current children.
    void SetCurObjSelf();
    void setActive(bool on) { m_active = on; }
    // Clears the root page's selection when it is this element or lies below it.
    void leaveSelection();

private:
    // A page reaches through its PL object and its selected object, which are other elements.
    friend class CPEPage;

    bool accepts(const CPEObject* child) const;
    void insertChild(Ref<CPEObject> child, int32_t index);
    void moveChild(int32_t from, int32_t to);
    bool moveAmongSiblings(int32_t to);
    bool passVisibleSibling(int32_t direction);

    ElementValues m_values;
    CPEElement* m_parent = nullptr;
    std::vector<Ref<CPEObject>> m_children;
    int32_t m_current = kNoIndex;
    bool m_active = false;
    uint32_t m_dirty = 0;
    int32_t m_faceStep = kNoIndex;  // the child whose turn it is; before them comes the element itself
};

}  // namespace ProjectEngine

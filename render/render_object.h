#pragma once

#include <optional>

#include "render/context.h"
#include "render/object_list.h"
#include "render/pixels/transform.h"

namespace DozezUveraEngine {

inline constexpr Result kNotImplemented = kNotOpen;

// What somebody wants of an object.
struct PixelRequest {
    __tag_rect region = {};
    DataRequestMode mode = {};
    uint32_t colorId = 0;  // 0: nothing
    uint32_t maskColorId = 0;

    bool wantsFast() const { return mode == DRM_FAST_ONLY || mode == DRM_FAST_THEN_HQ; }
    bool wantsHigh() const { return mode == DRM_HQ_ONLY || mode == DRM_FAST_THEN_HQ; }
    friend bool operator==(const PixelRequest&, const PixelRequest&) = default;
};

// A node of the tree: its settings, its place, its observers. Matrices to the context and boxes are worked out when
// somebody asks, and never kept: a box also depends on a sibling, the mask, and they cost next to nothing.
//
// A parent holds an object's lock around its calls into it; setters take none.
class CRenderObj : public virtual IRenderObj {
public:
    explicit CRenderObj(CGlobalContext& context) : m_context(context) {}
    CRenderObj(const CRenderObj& other) : m_context(other.m_context), m_settings(other.m_settings) {}
    CRenderObj& operator=(const CRenderObj&) = delete;
    virtual ~CRenderObj();

    Result AddObserver(IDataObserver* observer) final;
    Result RemoveObserver(IDataObserver* observer) final;
    Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId) override;
    Result Request(const _tagDATA_REGION* region, DataRequestMode mode, uint32_t colorId, uint32_t maskColorId) final;
    Result CancelRequest() override;

    Result SetSize(double width, double height) override;
    Result GetSize(double* width, double* height) override;
    Result SetMatrix(const _tagMATRIX* matrix) override;
    Result GetMatrix(_tagMATRIX* matrix) override;
    Result GetMatrixToContext(_tagMATRIX* matrix) override;
    bool IsValid() override { return true; }
    Result SetVisible(bool visible) final { return change(m_settings.visible, visible); }
    bool IsVisible() final { return m_settings.visible && (!m_parent || m_parent->IsVisible()); }
    Result SetOpacity(int32_t opacity) final { return change(m_settings.opacity, opacity); }
    int32_t GetOpacity() final { return m_settings.opacity; }
    Result ChangeChildZOrder(IRenderObj* child, int32_t delta) final;
    Result EnableShadow(ShadowType type, bool enable) final;
    Result SetShadowParam(ShadowType type, const _tagSHADOW_PARAM* shadow) final;
    Result GetBoundingBox(__tag_rect* box) override { return give(box, boundingBox(Extent::kWithShadow)); }
    Result GetExactBoundingBox(__tag_rect* box) override { return give(box, boundingBox(Extent::kExact)); }
    Result GetBoundingBoxNoLimitation(__tag_rect* box) override { return give(box, freeBox(Extent::kWithShadow)); }
    Result GetExactBoundingBoxNoLimitation(__tag_rect* box) override { return give(box, freeBox(Extent::kExact)); }
    int32_t GetChildrenCount() final { return m_children.Count(); }
    IRenderObj* GetFirstChild() final { return m_children.Head(); }
    IRenderObj* GetLastChild() final { return m_children.Tail(); }
    IRenderObj* GetNextSibling() final { return m_parent ? m_parent->m_children.Beside(this, 1) : nullptr; }
    IRenderObj* GetPreviousSibling() final { return m_parent ? m_parent->m_children.Beside(this, -1) : nullptr; }
    IRenderObj* GetParent() final { return m_parent; }

    // --- Inside the renderer

    // As a parent asks and cancels: without a task, and without telling those above.
    virtual Result RequestInternally(const PixelRequest& request) = 0;
    virtual void CancelInternally() = 0;
    // Frees all that requests have built, open files too.
    virtual void Release() = 0;
    // Drops what is prepared. With `self` so do all above the object, with `children` all below it.
    virtual void OnObjOutputChanged(bool self, bool children);
    // Whether something of the present request was left out for lack of memory.
    virtual bool lackedMemory() const { return false; }
    // False for a copy that did not get its original's source.
    virtual bool isWhole() const { return true; }

    enum class Extent { kWithShadow, kExact };
    virtual __tag_rect boundingBox(Extent extent = Extent::kWithShadow);
    // Not limited to the parent.
    virtual __tag_rect freeBox(Extent extent = Extent::kWithShadow);
    void SetLimitWithinParent(bool limit) { change(m_settings.limitedToParent, limit); }
    _tagMATRIX toContext() const;
    Outline outline() const { return {m_settings.width, m_settings.height, toContext()}; }
    bool isShown() { return IsValid() && IsVisible(); }
    // What cuts the layer, when something does.
    virtual std::optional<Outline> maskOutline() { return std::nullopt; }
    int32_t opacity() const { return std::clamp(m_settings.opacity, 0, 255); }

    CGlobalContext& context() const { return m_context; }
    CRenderObj* parent() const { return m_parent; }
    const Mutex& lock() const { return m_lock; }
    // Tells the observers that data are ready. They may do anything but destroy this object, so it comes last.
    void report();
    // By this a parent knows that its item has reported.
    uint32_t reportCount() const { return m_reportCount; }

    // A setter's work: an equal value tells nobody.
    template <class Value>
    Result change(Value& stored, const Value& value) {
        if (stored == value) return kOk;
        stored = value;
        OnObjOutputChanged(true, false);
        return kOk;
    }

protected:
    struct ShadowSetting {
        bool enabled = false;
        _tagSHADOW_PARAM param = {};
    };
    static bool isShadowType(ShadowType type) { return type == kDropShadow || type == kInnerShadow; }
    const ShadowSetting& shadowSetting(ShadowType type) const { return m_settings.shadows[type]; }
    bool isLimitedToParent() const { return m_settings.limitedToParent; }

    // Becomes the parent, after the old one has let go. False, and nothing happens, for this object or one above it.
    bool adopt(CRenderObj& item);
    Result InsertChild(CRenderObj* child, int32_t index);
    // A stranger is ignored.
    void RemoveChild(CRenderObj* item);
    // Lets go of an item for good: with children deletion on, that is its end.
    void dismiss(CRenderObj* item);
    // Takes the item out of whatever holds it here. It may be dying.
    virtual void forget(CRenderObj& item);

    // Somebody else has taken over an item that this object's request stands on.
    virtual void restart() {}
    void restartAncestors();

    const CObjList<CRenderObj>& children() const { return m_children; }
    const Mutex& childrenLock() const { return m_childrenLock; }

    template <class Value>
    static Result give(Value* out, const Value& value) {
        if (!out) return kBadArgument;
        *out = value;
        return kOk;
    }

private:
    struct Settings {
        double width = 1, height = 1;
        _tagMATRIX matrix = {};
        bool visible = true;
        int32_t opacity = 255;
        bool limitedToParent = true;
        ShadowSetting shadows[2];
    };

    Result requestFromOutside(const _tagDATA_REGION* region, PixelRequest request);
    void leaveParent();

    CGlobalContext& m_context;
    Settings m_settings;
    CRenderObj* m_parent = nullptr;
    CObjList<CRenderObj> m_children;
    std::vector<IDataObserver*> m_observers;
    uint32_t m_reportCount = 0;
    Mutex m_lock, m_childrenLock, m_observerLock;
};

// Null for null, and for an object that somebody else has made.
inline CRenderObj* objectOf(IRenderObj* object) { return dynamic_cast<CRenderObj*>(object); }

}  // namespace DozezUveraEngine

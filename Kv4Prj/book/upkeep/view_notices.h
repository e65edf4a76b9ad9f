/*
 * Carries change notices from editing code to the observers of a design view. A caller wraps the
 * view in a CNotifyObserverHelp and calls the method for its kind of change. Where observers have
 * a matching operation, the helper fetches the view's list and calls that operation on the entries
 * in turn, before it returns. The scope guard at the end uses the same helper from its destructor.
 */
#pragma once

// How a design view's observers hear of changes. The framework has no view, so today nobody hears anything.

#include <cstdint>
#include <vector>

#include "Kv4Prj/book/names.h"
#include "Kv4Prj/book/paper.h"
#include "foundation/quv_string.h"

// An observer overrides what he cares for.
struct IProjectViewObserver {
    // No enumerators are named, but the fixed underlying type lets a cast carry every int32_t
    // value through.
    enum TEMP_CHG_TYPE : int32_t {};
    using Objects = std::vector<ProjectEngine::IObject*>;

    virtual void PrjView_KvPrjChanged() {}
    virtual void PrjView_BeforeDisplayChange(int32_t) {}
    virtual void PrjView_DisplayChanged() {}
    virtual void PrjView_BeforePaperChange() {}
    virtual void PrjView_PaperChanged(const KV4_PAPER* /*before*/, const KV4_PAPER* /*now*/) {}
    virtual void PrjView_SelectedPeObjsChanged(const Objects&) {}
    virtual void PrjView_ActivePageChanged() {}
    virtual void PrjView_PageEdited(IKv4PrjPage*) {}
    virtual void PrjView_PrjPagesChanged(int32_t) {}
    virtual void PrjView_PrjPagesReAutoCreated(int32_t) {}
    virtual void PrjView_PageObjsChanged(IKv4PrjPage*) {}
    virtual void PrjView_PeObjZoomed(const Objects&) {}
    virtual void PrjView_PrePageMerge(IKv4PrjPage*, double, int32_t) {}
    virtual void PrjView_EditModeChanged(uint32_t, uint32_t) {}
    virtual void PrjView_ViweModeChanged(uint32_t, uint32_t) {}
    virtual void PrjView_PostUndo() {}
    virtual void PrjView_PostRedo() {}
    virtual void PrjView_PostSnapshot() {}
    virtual void PrjView_DragTrackBegin(uint32_t) {}
    virtual void PrjView_DragTrackMoving(uint32_t) {}
    virtual void PrjView_DragTrackEnd() {}
    virtual void PrjView_PhotoLayoutChanged(IKv4PrjPage*, IKvPrjObjSmartPhotoLayout*) {}
    virtual void PrjView_TemplateChanged(TEMP_CHG_TYPE) {}
    virtual void PrjView_PreviewDspPageChanged(int32_t, int32_t) {}
    virtual void PrjView_PagePreview() {}
    virtual void PrjView_PrjTitleChanged(const CQuvStringW&) {}
    // The int32_t operations answer 0 unless overridden.
    virtual int32_t PrjView_CommonMsgNotify(uint32_t, uint32_t, uint32_t, int32_t) { return 0; }
    virtual int32_t PrjView_IsCursorChanged() { return 0; }
    virtual void PrjView_SwitchPageType() {}

protected:
    // Protected and not virtual, so nobody can delete an observer through this interface. Its
    // lifetime stays with whoever made it.
    ~IProjectViewObserver() = default;
};

struct IDesignPrjView {
    // The helper passes an empty list and flag 0, and then calls whatever is in the list without a
    // null check, so an implementation must put in valid pointers only.
    virtual void GetObservers(std::vector<IProjectViewObserver*>& observers, int32_t flag) = 0;

protected:
    ~IDesignPrjView() = default;
};

// Tells those who observe the view at the start of the call. The view may be null.
class CNotifyObserverHelp {
public:
    using Observer = IProjectViewObserver;

    explicit CNotifyObserverHelp(IDesignPrjView* view) : m_view(view) {}

    // A null page is dropped here, whereas PageObjsChanged and PhotoLayoutObjChanged hand a null
    // on to the observers.
    void PageEdited(IKv4PrjPage* page) {
        if (page) tell(&Observer::PrjView_PageEdited, page);
    }
    void PageObjsChanged(IKv4PrjPage* page) { tell(&Observer::PrjView_PageObjsChanged, page); }
    void PhotoLayoutObjChanged(IKv4PrjPage* page, IKvPrjObjSmartPhotoLayout* area) {
        tell(&Observer::PrjView_PhotoLayoutChanged, page, area);
    }
    void SelectedObjChanged(const Observer::Objects& objects) {
        tell(&Observer::PrjView_SelectedPeObjsChanged, objects);
    }
    void PeObjsZoomChanged(const Observer::Objects& objects) { tell(&Observer::PrjView_PeObjZoomed, objects); }
    // Wraps the one object in a list, so observers see the same operation as for many. Null sends
    // nothing, rather than a list with a null in it.
    void PeObjsZoomChanged(ProjectEngine::IObject* object) {
        if (object) PeObjsZoomChanged(Observer::Objects{object});
    }
    void TemplateChanged(Observer::TEMP_CHG_TYPE type) { tell(&Observer::PrjView_TemplateChanged, type); }
    void PreviewDspPageChanged(int32_t a, int32_t b) { tell(&Observer::PrjView_PreviewDspPageChanged, a, b); }
    void DragTrackBegin(uint32_t kind) { tell(&Observer::PrjView_DragTrackBegin, kind); }
    void DragTrackMoving(uint32_t kind) { tell(&Observer::PrjView_DragTrackMoving, kind); }
    void DragTrackEnd() { tell(&Observer::PrjView_DragTrackEnd); }
    void PostUndo() { tell(&Observer::PrjView_PostUndo); }
    void PostRedo() { tell(&Observer::PrjView_PostRedo); }
    void PostSnapshot() { tell(&Observer::PrjView_PostSnapshot); }

    // Observers have no operation for these.
    void ObjectClicked(ProjectEngine::IObject*, uint32_t, int32_t) {}
    void ActiveObjChanged(ProjectEngine::IObject*) {}
    void FrameObjEditModeChanged(ProjectEngine::IObject*) {}
    void Kv4PrjObjEditModeChanged(ProjectEngine::IObject*) {}
    void PeObjsZoomChanged(IKvPrjObjBase*) {}

private:
    // Takes a pointer to one of the observer's virtual operations. Calling through it still
    // reaches the override, so one loop serves every kind of notice. The arguments go by
    // reference, and all observers get the same ones.
    template <class Operation, class... Arguments>
    void tell(Operation operation, const Arguments&... arguments) {
        // The list is local, so an observer may register or leave during a notice without
        // upsetting the loop. One that leaves is still called if its turn is yet to come, and so
        // must stay alive until the loop ends.
        std::vector<Observer*> observers;
        if (m_view) m_view->GetObservers(observers, 0);
        for (Observer* observer : observers) (observer->*operation)(arguments...);
    }

    IDesignPrjView* m_view;
};

// Reports, when the scope ends, that the page has another current object.
class CAutoNotifyActObjChanged {
public:
    // View and page are kept as plain pointers and used again in the destructor, so both must
    // outlive the scope.
    CAutoNotifyActObjChanged(IDesignPrjView* view, ProjectEngine::IPage* page);
    ~CAutoNotifyActObjChanged();
    // A copy would make the same report a second time when it ends.
    CAutoNotifyActObjChanged(const CAutoNotifyActObjChanged&) = delete;
    CAutoNotifyActObjChanged& operator=(const CAutoNotifyActObjChanged&) = delete;

private:
    IDesignPrjView* m_view;
    ProjectEngine::IPage* m_page;
    ProjectEngine::IObject* m_before;
};

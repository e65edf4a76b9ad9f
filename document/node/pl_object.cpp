// What only a PL object does: it shows a page in a frame.

#include "document/node/object.h"
#include "document/node/page.h"

namespace ProjectEngine {

// Does the bare exchange, without checks and without handing down the frame; SetPLPage adds both.
// The old page is detached while m_plPage still holds it, since the assignment may release it. The
// new page learns its object before its twin is attached, so its padding is already off.
void CPEObject::ParseSetPLPage(Ref<CPEPage> page) {
    if (m_plPage) {
        if (m_twin) m_twin->SetPage(nullptr);
        m_plPage->SetPLObject(nullptr);
    }
    m_plPage = std::move(page);
    if (m_plPage) {
        m_plPage->SetPLObject(this);
        if (m_twin) m_twin->SetPage(m_plPage->renderTwin());
    }
}

bool CPEObject::SetPLPage(CPEPage* page) {
    if (!BePLObject() || m_values.plType != 0) return false;
    if (page == m_plPage) return true;
    // A page is shown by one object at a time. A page that holds this object would close a circle,
    // in which GetRootPage would climb without end.
    if (page && (page->GetPLObject() || page->holds(*this))) return false;

    // Both selections go before the exchange: the one on the outgoing page, while it can still be
    // reached from here, and that of the incoming page, which stops being a root page.
    if (m_plPage && m_plPage->GetCurObjPri()) leaveSelection();
    if (page) page->SetCurObject(nullptr);
    // Keeps the old page alive until it has settled, as the object gives up its own reference in
    // the next step.
    const Ref<CPEPage> old = m_plPage;
    ParseSetPLPage(share(page));
    if (old) old->settle();
    if (page) page->settle();
    SyncPLInfo();
    return true;
}

void CPEObject::SyncPLInfo() {
    if (!BePLObject()) return;
    updateTwinSize();
    if (!m_plPage) return;
    // An object that stands nowhere has no mode to pass on.
    const CPEPage* above = GetFirstPage();
    // The mode comes from the page on which the object stands. Without one, the shown page gets
    // its own mode back.
    m_plPage->SetPLInfo({m_values.frameSize, (above ? above : m_plPage.get())->pageValues().mode});
}

// --- The frame

// An object without frames for the page's design sizes has the same frame at every size.
__tag_size CPEObject::frameSizeAt(const tagPELayoutInfo& at) const {
    return hasDesignSizes(at.mode) ? m_values.frameSizes.valueFor(at).value_or(m_values.frameSize) : m_values.frameSize;
}

bool CPEObject::GetPLLayoutSize(__tag_size* size) {
    if (!size || !BePLObject()) return false;
    *size = frameSizeAt(GetLayoutInfo());
    return true;
}

bool CPEObject::SetPLLayoutSize(const __tag_size* size) {
    if (!size || !hasArea(*size) || !BePLObject()) return false;
    if (std::exchange(m_values.frameSize, *size) == *size) return true;
    // In a mode with design sizes the frame is also stored for the present layout, else
    // frameSizeAt would go on answering with the former one.
    if (const tagPELayoutInfo now = GetLayoutInfo(); hasDesignSizes(now.mode)) m_values.frameSizes.merge(now, *size);
    SyncPLInfo();
    Dirty(kDirtyFrameSize);
    return true;
}

void CPEObject::followDesignSizesOf(const CPEPage& page) {
    CPELNFSize& frames = m_values.frameSizes;
    if (hasDesignSizes(page.pageValues().mode)) {
        frames.rebuild(page.pageValues().designSizes, m_values.frameSize);
    } else if (const auto* first = frames.first()) {
        // When the page has no design sizes any more, the first frame becomes the only one. It is
        // read before clear() removes it.
        m_values.frameSize = first->value;
        frames.clear();
    }
    SyncPLInfo();
}

// --- Selection

bool CPEObject::SetPLObjSelType(PE_PLOBJ_SELECTTYPE type) {
    return BePLObject() && setUnlessLocked(m_values.plSelectType, type);
}

bool CPEObject::SetPLObjClipType(PE_PLOBJ_CLIPTYPE type) {
    if (!BePLObject() || IsLocked()) return false;
    if (std::exchange(m_values.plClipType, type) != type) Dirty(kDirtyClipType);
    return true;
}

CPEObject* CPEObject::GetCurObjPri() const {
    // The selection inside the shown page goes before the object's own, so the innermost object is
    // found.
    CPEObject* onPage = m_plPage ? m_plPage->GetCurObjPri() : nullptr;
    return onPage ? onPage : CPEElement::GetCurObjPri();
}

void CPEObject::clearCurrentPath() {
    if (m_plPage) m_plPage->clearCurrentPath();
    CPEElement::clearCurrentPath();
}

}  // namespace ProjectEngine

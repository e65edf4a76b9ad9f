#include "Kv4Prj/helpers/guards.h"

#include "Kv4Prj/helpers/words.h"

using namespace ProjectEngine;

CTmpRemovePageFromObj::CTmpRemovePageFromObj(IPage* page) : m_page(share(page)) {
    auto owner = adopt(page ? page->RetainPLObject() : nullptr);
    if (owner && !owner->IsLocked() && owner->SetPLPage(nullptr)) m_owner = std::move(owner);
}

CTmpRemovePageFromObj::~CTmpRemovePageFromObj() {
    if (m_owner) m_owner->SetPLPage(m_page);
}

CTmpRemovePePageFromPrj::CTmpRemovePePageFromPrj(IPage* page)
    : m_project(share(PH::GetPrj(page))), m_page(share(page)), m_index(PH::GetPePageIndex(m_project, page)) {
    if (m_index >= 0 && (m_project->IsLocked() || !m_project->RemovePage(page))) m_index = -1;
}

CTmpRemovePePageFromPrj::~CTmpRemovePePageFromPrj() {
    if (m_index < 0) return;
    BOOK_LOG("~CTmpRemovePePageFromPrj InsertPage m_lPageIndex = %d", m_index);
    m_project->InsertPage(m_index, m_page);
}

CTmpRemovePeObjFromParent::CTmpRemovePeObjFromParent(IObject* object)
    : m_parent(share(PH::GetParent(object))), m_object(share(object)) {
    if (!m_parent || m_parent->IsLocked()) return;
    // Only the outermost page takes a selection.
    if (IPage* page = PH::GetPage(object); PH::GetCur(page) == object) m_pageWhereCurrent = page;
    m_index = m_parent->GetSubObjectIndex(object);
    m_parent->RemoveObject(object);
}

CTmpRemovePeObjFromParent::~CTmpRemovePeObjFromParent() {
    if (m_index < 0) return;
    m_parent->InsertObject(m_index, m_object);
    if (m_pageWhereCurrent) m_pageWhereCurrent->SetCurObject(m_object);
}

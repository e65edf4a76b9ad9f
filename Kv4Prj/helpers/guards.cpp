/*
 * Each guard changes the tree in its constructor, remembers what it really changed, and puts just
 * that back in its destructor. LocksLifted walks down from its node and then up to the project,
 * and keeps references to what it unlocked. The three removing guards leave a mark, an owner or an
 * index, only when there is something to put back, so a refused removal is not followed by an
 * insertion.
 */
#include "Kv4Prj/helpers/guards.h"

#include "Kv4Prj/helpers/words.h"

using namespace ProjectEngine;

LocksLifted::LocksLifted(IPage* page) {
    PH::Objects below;
    PH::EnumPageObjsRecursive(page, below);
    liftAll(below);
    liftUpFrom(page);
}

LocksLifted::LocksLifted(IObject* object) {
    PH::Objects below;
    PH::EnumSubObjsRecursive(object, below);
    liftAll(below);
    liftUpFrom(object);
}

LocksLifted::~LocksLifted() {
    for (const auto& element : m_locked) element->Lock(true);
    if (m_lockedProject) m_lockedProject->Lock(true);
}

// A lifted flag is off, so an element met again on the way up is not recorded twice.
void LocksLifted::lift(IElement* element) {
    if (!element || !element->IsLockFlagOn()) return;
    element->Lock(false);
    m_locked.push_back(share(element));
}

void LocksLifted::liftAll(const PH::Objects& objects) {
    for (IObject* object : objects) {
        lift(object);
        lift(PH::GetPlPage(object));
    }
}

void LocksLifted::liftUpFrom(IObject* object) {
    if (!object) return;
    liftAll({object});
    IObject* owner = PH::GetOwner(object);
    // The climb goes from object to owner, then to the nearest page, then to the object that shows
    // this page, until a page has no such object.
    owner ? liftUpFrom(owner) : liftUpFrom(PH::GetFPage(object));
}

void LocksLifted::liftUpFrom(IPage* page) {
    if (!page) return;
    lift(page);
    liftUpFrom(lend(page->RetainPLObject()));
    IProject* project = PH::GetPrj(page);
    if (!project || !project->IsLockFlagOn()) return;
    project->Lock(false);
    m_lockedProject = project;
}

CTmpRemovePageFromObj::CTmpRemovePageFromObj(IPage* page) : m_page(share(page)) {
    auto owner = adopt(page ? page->RetainPLObject() : nullptr);
    if (owner && !owner->IsLocked() && owner->SetPLPage(nullptr)) m_owner = std::move(owner);
}

CTmpRemovePageFromObj::~CTmpRemovePageFromObj() {
    if (m_owner) m_owner->SetPLPage(m_page);
}

CTmpRemovePePageFromPrj::CTmpRemovePePageFromPrj(IPage* page)
    : m_project(share(PH::GetPrj(page))), m_page(share(page)), m_index(PH::GetPePageIndex(m_project, page)) {
    // The index is tested first because it is -1 when there is no project to ask.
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
    // The index, like the selection above, must be read while the object still has its parent.
    m_index = m_parent->GetSubObjectIndex(object);
    m_parent->RemoveObject(object);
}

CTmpRemovePeObjFromParent::~CTmpRemovePeObjFromParent() {
    if (m_index < 0) return;
    // The object has to be back on its page before it can be selected there.
    m_parent->InsertObject(m_index, m_object);
    if (m_pageWhereCurrent) m_pageWhereCurrent->SetCurObject(m_object);
}

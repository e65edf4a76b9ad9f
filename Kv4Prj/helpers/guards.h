#pragma once

// What is changed about a node until the scope ends.

#include "Kv4Prj/helpers/nodes.h"

class ScopeGuard {
protected:
    ScopeGuard() = default;
    ~ScopeGuard() = default;
    ScopeGuard(const ScopeGuard&) = delete;
    ScopeGuard& operator=(const ScopeGuard&) = delete;
};

// A lock keeps fingers off what a designer or the user has placed. The engine's own work, such as giving names and
// fitting to another paper, is not stopped by it: this lifts the locks of a page or an object, of all above and all
// below.
class LocksLifted : ScopeGuard {
public:
    explicit LocksLifted(ProjectEngine::IPage* page);
    explicit LocksLifted(ProjectEngine::IObject* object);
    ~LocksLifted();

private:
    void lift(ProjectEngine::IElement* element);
    void liftAll(const PH::Objects& objects);
    void liftUpFrom(ProjectEngine::IObject* object);
    void liftUpFrom(ProjectEngine::IPage* page);

    std::vector<CKVAutoPtr<ProjectEngine::IElement>> m_locked;
    CKVAutoPtr<ProjectEngine::IProject> m_lockedProject;
};

// These three take a node out of its parent. A locked parent would not take it back, so there it stays.

// A picture-layout page out of the object that shows it.
class CTmpRemovePageFromObj : ScopeGuard {
public:
    explicit CTmpRemovePageFromObj(ProjectEngine::IPage* page);
    ~CTmpRemovePageFromObj();

private:
    CKVAutoPtr<ProjectEngine::IPage> m_page;
    CKVAutoPtr<ProjectEngine::IObject> m_owner;
};

class CTmpRemovePePageFromPrj : ScopeGuard {
public:
    explicit CTmpRemovePePageFromPrj(ProjectEngine::IPage* page);
    ~CTmpRemovePePageFromPrj();

private:
    CKVAutoPtr<ProjectEngine::IProject> m_project;
    CKVAutoPtr<ProjectEngine::IPage> m_page;
    int32_t m_index = -1;
};

class CTmpRemovePeObjFromParent : ScopeGuard {
public:
    explicit CTmpRemovePeObjFromParent(ProjectEngine::IObject* object);
    ~CTmpRemovePeObjFromParent();

private:
    CKVAutoPtr<ProjectEngine::IElement> m_parent;
    CKVAutoPtr<ProjectEngine::IObject> m_object;
    ProjectEngine::IPage* m_pageWhereCurrent = nullptr;
    int32_t m_index = -1;
};

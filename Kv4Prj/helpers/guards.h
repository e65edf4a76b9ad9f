#pragma once

// Each takes a node out of its parent until the scope ends. A locked parent would not take it back, so there it stays.

#include "Kv4Prj/helpers/nodes.h"

class ScopeGuard {
protected:
    ScopeGuard() = default;
    ~ScopeGuard() = default;
    ScopeGuard(const ScopeGuard&) = delete;
    ScopeGuard& operator=(const ScopeGuard&) = delete;
};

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

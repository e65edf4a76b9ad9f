#pragma once

#include "Kv4Prj/framework/access.h"

// From a template and a product to a book on that product's paper, with its cover.
//
// The book comes with one reference, and is the framework's current project. After a failure that is what it was.
class CKvProjectFactory {
public:
    IKv4Prj* CreatePrj(Rovenqua::IOrderProduct* product, const TTplNodeInfo& node);
    IKv4Prj* CreatePrjForStyleItem(Rovenqua::IOrderProduct* product, const TTplNodeInfo& node,
                                   const char16_t* styleFile);
    IKv4Prj* CreatePrjFromPe(Rovenqua::IOrderProduct* product, const TTplNodeInfo& node, const char16_t* templateFile,
                             const char16_t* savedFile);

    int32_t DoAutoFill(IKv4Prj* project, std::vector<CQuvStringW> photos, uint32_t flags);

    // Gives the target, a clone of `fresh`, one page for each of the old book's, with its photos. A page for which
    // `fresh` has none with as many cells stays as it was. False when the covers do not match.
    bool SwitchTemplate(IKv4Prj* target, IKv4Prj* old, IKv4Prj* fresh, int32_t mode);
};

// Makes a project the current one, and the one before it again at the end of the scope unless told to keep it.
class CurrentProject {
public:
    CurrentProject(IKv4FrameWork& framework, IKv4Prj* project)
        : m_framework(framework), m_after(framework.GetCurPrj()) {
        framework.SetCurPrj(project);
    }
    ~CurrentProject() { m_framework.SetCurPrj(m_after); }
    CurrentProject(const CurrentProject&) = delete;
    CurrentProject& operator=(const CurrentProject&) = delete;

    void keep() { m_after = m_framework.GetCurPrj(); }

private:
    IKv4FrameWork& m_framework;
    IKv4Prj* m_after;
};

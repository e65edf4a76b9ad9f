// New wrappers of projects and pages: the active module's kind, or the plain ones.

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/framework.h"
#include "Kv4Prj/framework/log.h"

namespace {

// Empty without a library or when the active module does not offer the interface; callers then use
// the plain kinds.
CKVAutoPtr<IModulePrjCreate> activeHooks() {
    IKv4PrjLib* library = GetPrjLibImp();
    return KvQuery<IModulePrjCreate>(library ? library->GetActiveModule() : nullptr, IID_Kv4ModulePrjCreate);
}

}  // namespace

IKv4Prj* CreateKv4BasePrj() {
    logStep("CreateKv4BasePrj");
    return NewPlainProject();
}

IKv4PrjPage* CreateKv4BasePrjPage() { return NewPlainPage(); }

// A module may also answer null, and the plain project takes its place, as for pages below.
IKv4Prj* CreateKv4Prj() {
    const auto hooks = activeHooks();
    IKv4Prj* project = hooks ? hooks->CreateKv4Prj(0, 0) : nullptr;
    return project ? project : CreateKv4BasePrj();
}

IKv4Prj* CreateKv4Prj(ProjectEngine::IProject* document) {
    IKv4Prj* project = CreateKv4Prj();
    project->Attach(document);
    return project;
}

IKv4PrjPage* CreateKv4Page(ProjectEngine::IPage* page) {
    // Pages may be wrapped before there is a framework; the library is not asked then.
    const auto hooks = GetAppFrameWork() ? activeHooks() : CKVAutoPtr<IModulePrjCreate>();
    IKv4PrjPage* wrapper = hooks ? hooks->CreateKv4PrjPage() : nullptr;
    // The fallback comes before Attach, which needs a wrapper.
    if (!wrapper) wrapper = CreateKv4BasePrjPage();
    wrapper->Attach(page);
    return wrapper;
}

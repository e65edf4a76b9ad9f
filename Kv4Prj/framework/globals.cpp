// The three objects that the book's code finds without being handed them. They stand apart from their classes, so that
// asking for one links no more than the question.

#include "Kv4Prj/framework/globals.h"

#include <atomic>

namespace {

std::atomic<IKv4FrameWork*> g_framework;
std::atomic<IKv4PrjLib*> g_library;
std::atomic<IKvBookModuleInternal*> g_module;

template <class T>
void clearIf(std::atomic<T*>& global, T* own) {
    global.compare_exchange_strong(own, nullptr);
}

}  // namespace

IKv4FrameWork* GetAppFrameWork() { return g_framework; }
void SetAppFrameWork(IKv4FrameWork* framework) { g_framework = framework; }
void withdraw(IKv4FrameWork* framework) { clearIf(g_framework, framework); }

IKv4PrjLib* GetPrjLibImp() { return g_library; }
void SetPrjLibImp(IKv4PrjLib* library) { g_library = library; }
void withdraw(IKv4PrjLib* library) { clearIf(g_library, library); }

IKvBookModuleInternal* GetModInternal() { return g_module; }
void SetModInternal(IKvBookModuleInternal* module) { g_module = module; }
void withdraw(IKvBookModuleInternal* module) { clearIf(g_module, module); }

IDesignPrjView* IKvBookModuleInternal::GetPrjView() {
    IKv4FrameWork* framework = GetFrameWork();
    return framework ? framework->GetPrjView() : nullptr;
}

bool IKvBookModuleInternal::GetLogoPageOption(Rovenqua::_LogoDetail&) {
    IKv4FrameWork* framework = GetFrameWork();
    return framework && framework->GetPrintService();
}

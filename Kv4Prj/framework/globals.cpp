// The three objects that the book's code finds without being handed them. They stand apart from their classes, so that
// asking for one links no more than the question.

#include "Kv4Prj/framework/globals.h"

#include "foundation/albums.h"

IKv4FrameWork* GetAppFrameWork() { return PerAlbum<IKv4FrameWork>::find(); }
void SetAppFrameWork(IKv4FrameWork* framework) { PerAlbum<IKv4FrameWork>::add(framework); }
void withdraw(IKv4FrameWork* framework) { PerAlbum<IKv4FrameWork>::remove(framework); }

IKv4PrjLib* GetPrjLibImp() { return PerAlbum<IKv4PrjLib>::find(); }
void SetPrjLibImp(IKv4PrjLib* library) { PerAlbum<IKv4PrjLib>::add(library); }
void withdraw(IKv4PrjLib* library) { PerAlbum<IKv4PrjLib>::remove(library); }

IKvBookModuleInternal* GetModInternal() { return PerAlbum<IKvBookModuleInternal>::find(); }
void SetModInternal(IKvBookModuleInternal* module) { PerAlbum<IKvBookModuleInternal>::add(module); }
void withdraw(IKvBookModuleInternal* module) { PerAlbum<IKvBookModuleInternal>::remove(module); }

IDesignPrjView* IKvBookModuleInternal::GetPrjView() {
    IKv4FrameWork* framework = GetFrameWork();
    return framework ? framework->GetPrjView() : nullptr;
}

bool IKvBookModuleInternal::GetLogoPageOption(Rovenqua::_LogoDetail&) {
    IKv4FrameWork* framework = GetFrameWork();
    return framework && framework->GetPrintService();
}

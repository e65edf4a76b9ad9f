#include "Kv4Prj/book/inside.h"

#include "Kv4Prj/framework/framework.h"

using namespace ProjectEngine;

Backgrounds backgroundsOf(IKv4PrjPage& page) {
    IKvPrjObjBase* right = nullptr;
    auto left = adopt(page.QueryBgSpreadObjEx(&right));
    return {std::move(left), adopt(right)};
}

CQuvStringW edgesAsText(const tagDRECT& edges) {
    CQuvStringW text;
    CKV4StrTool::DRect2Str(text, edges);
    return text;
}

CQuvStringW projectText(IKv4Prj& project, const char16_t* key) {
    CPEPropertyWrapper* properties = project.GetPEPropWrapper();
    return properties ? properties->GetPropertyText(key) : CQuvStringW();
}

IKv4FrameWork* moduleFramework() {
    IKvBookModuleInternal* module = GetModInternal();
    return module ? module->GetFrameWork() : nullptr;
}

CKVAutoPtr<IKv4BookPrj> currentBook() {
    IKv4FrameWork* framework = moduleFramework();
    return KvQuery<IKv4BookPrj>(framework ? framework->GetCurPrj() : nullptr, IID_Kv4BookProject);
}

uint32_t logoPageOption() {
    Rovenqua::_LogoDetail detail;
    if (IKvBookModuleInternal* module = GetModInternal()) module->GetLogoPageOption(detail);
    return detail.option;
}

#include "Kv4Prj/book/inside.h"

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

uint32_t logoPageOption() {
    Rovenqua::_LogoDetail detail;
    if (IKvBookModuleInternal* module = GetModInternal()) module->GetLogoPageOption(detail);
    return detail.option;
}

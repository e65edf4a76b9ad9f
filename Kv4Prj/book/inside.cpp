/*
 * Sorts a page's one or two backgrounds into left and right and works out how they cover the
 * sheet. A stored BgSpreadMode other than 0 comes before what the pair itself shows.
 */
#include "Kv4Prj/book/inside.h"

using namespace ProjectEngine;

Backgrounds backgroundsOf(IKv4PrjPage& page) {
    IKvPrjObjBase* held = nullptr;
    auto first = adopt(page.QueryBgSpreadObjEx(&held));
    auto second = adopt(held);
    // This also moves a lone right one: left becomes empty, and spreadModeOf can answer
    // kBgRightHalf.
    if (first && isInRightHalf(*first)) std::swap(first, second);
    return {std::move(first), std::move(second)};
}

BgSpreadMode spreadModeOf(IKv4PrjPage& page, const Backgrounds& backgrounds) {
    if (page.GetSupportBgSpreadCount() < 2) return kBgWholeSpread;
    if (const int32_t stored = page.GetPropInt(u"BgSpreadMode", 0)) return static_cast<BgSpreadMode>(stored);
    if (!backgrounds.right || !isInRightHalf(*backgrounds.right)) return kBgWholeSpread;
    return backgrounds.left ? kBgBothHalves : kBgRightHalf;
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

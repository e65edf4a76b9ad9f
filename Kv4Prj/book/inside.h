#pragma once

// What the files of this room share. Nobody outside includes this.

#include <cstdint>

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/wide_string.h"

// A single one is the left one, unless it is marked for the right half.
struct Backgrounds {
    CKVAutoPtr<IKvPrjObjBase> left, right;
    IKvPrjObjBase* first() const { return left ? left : right; }
};
Backgrounds backgroundsOf(IKv4PrjPage& page);
// How they cover the sheet, also where no page property says it: those for two halves share a spread.
BgSpreadMode spreadModeOf(IKv4PrjPage& page, const Backgrounds& backgrounds);
inline int32_t logoFlagOf(IKv4PrjPage& page) { return page.GetPropInt(u"LogoPageFlag", kOrdinaryPage); }
CQuvStringW edgesAsText(const ProjectEngine::tagDRECT& edges);

template <class Visit>
void forEachPage(IKv4Prj& project, Visit visit) {
    for (int32_t i = 0; i < project.GetKvPageCount(); ++i) visit(*adopt(project.QueryKvPage(i)));
}

// As the active module has it.
uint32_t logoPageOption();

// What follows for every project and every book from the operations of its interface.

#include "Kv4Prj/book/inside.h"

using namespace ProjectEngine;

namespace {

__tag_size designSizeOf(IPage& page) {
    // Starts at zero, so that a page which reports no size has equal sides and does not count as
    // portrait.
    __tag_size size{};
    page.GetDesignSize(&size);
    return size;
}

}  // namespace

int32_t IKv4Prj::IsPortrait() {
    IPage* first = PH::GetSubPage(GetPePrj(), 0);
    if (!first) return 0;
    // A page that scales in one direction is judged by that direction alone; its design size
    // matters only when it is fixed.
    if (const ScalMode mode = first->GetScalableMode(); mode != kScaleFixed) return mode == kScaleVertical;
    const __tag_size size = designSizeOf(*first);
    // A square page is not portrait.
    return size.cx < size.cy;
}

int32_t IKv4Prj::IsArrangementVertical() {
    // The default of -1 marks a missing property, so a stored 0 means vertical and any greater
    // value does not.
    if (const int32_t orientation = GetPropInt(u"orientation", -1); orientation >= 0) return orientation == 0;
    IPage* first = PH::GetSubPage(GetPePrj(), 0);
    if (!first) return 0;
    const ScalMode mode = first->GetScalableMode();
    // Fixed pages are arranged across their longer side: an 800 by 600 page is not portrait, so
    // the arrangement is vertical.
    return mode == kScaleFixed ? !IsPortrait() : mode == kScaleHorizontal;
}

int32_t IKv4Prj::IsSmartEnumLayout() { return CKV4StrTool::EqualI(propertyOf(*this, u"BK_SPLID"), u"Enum"); }

int32_t IKv4Prj::GetPropInt(const char16_t* key, int32_t defaultValue) {
    CPEPropertyWrapper* properties = GetPEPropWrapper();
    // The default stands in for a missing property only. Without a key or a property wrapper the
    // answer is 0, whatever the default.
    return key && properties ? properties->GetPropertyInt(key, defaultValue) : 0;
}

void IKv4Prj::SetPropInt(const char16_t* key, int32_t value) {
    CPEPropertyWrapper* properties = GetPEPropWrapper();
    if (key && properties) properties->SetPropertyInt(key, value);
}

int32_t IKv4Prj::GetEnableOrder() { return GetPropInt(u"enableorder", 0); }
void IKv4Prj::SetEnableOrder(int32_t enable) { SetPropInt(u"enableorder", enable); }
uint32_t IKv4Prj::GetPageProductID() { return static_cast<uint32_t>(GetPropInt(u"orderprintpaperid", 0)); }
// Properties hold signed numbers, and the casts here and in the getter cancel out: 4000000000 is
// stored as -294967296 and read back as 4000000000.
void IKv4Prj::SetPageProductID(uint32_t id) { SetPropInt(u"orderprintpaperid", static_cast<int32_t>(id)); }
uint32_t IKv4Prj::GetProductID() { return static_cast<uint32_t>(GetPropInt(u"orderprintprodid", 0)); }
void IKv4Prj::SetProductID(uint32_t id) { SetPropInt(u"orderprintprodid", static_cast<int32_t>(id)); }

int32_t IKv4Prj::GetUserImgObjCount() {
    int32_t count = 0;
    forEachPage(*this, [&](IKv4PrjPage& page) {
        HeldObjects cells;
        count += page.QueryUserImgObjs(cells);
    });
    return count;
}

int32_t IKv4Prj::GetKvPageIndex(IKv4PrjPage* page) {
    // Compares the document's pages, not the wrappers, so any wrapper of the same page gives the
    // same index.
    return page ? PH::GetPePageIndex(GetPePrj(), page->GetPePage()) : -1;
}

int32_t IKv4Prj::GetProjectVersion() {
    // Either sign is enough: the file ending, or the property in a project whose file has another
    // name or none.
    return GetProjectFile().View().ends_with(u".zqrv") || GetPropInt(u"isoldversion", 0) ? 1 : 2;
}

int32_t IKv4BookPrj::IsButterflyBinding() { return GetPropInt(u"SubType", 0) == kButterflySubType; }

int32_t IKv4BookPrj::CalMinMaxPages(int32_t& min, int32_t& max) {
    if (!IsButterflyBinding()) return 0;
    // Whole division: limits of 20 and 40 printed pages become 11 and 21 spreads, and 21 pages
    // also give 11.
    min = min / 2 + 1;
    max = max / 2 + 1;
    return 1;
}

// Counts back from the last inner page and stops at the first that is no logo page. With eight
// pages of which 7 and 6 are logo pages, page 5 ends the count at 2; a logo page further forward
// is not counted.
int32_t IKv4BookPrj::GetLogoPageCount() {
    const int32_t pages = GetInnerPagesCount();
    int32_t count = 0;
    while (count < pages && adopt(QueryInnerPage(pages - 1 - count))->IsLogoPage(1)) ++count;
    return count;
}

int32_t IKv4BookPrj::CanInsertInnerPageBefore(int32_t index) {
    const auto page = adopt(QueryBookPage(index));
    return page ? page->IsCanInsertBefore() : 0;
}

int32_t IKv4BookPrj::IsCoverPrintable() {
    const auto cover = adopt(QueryCoverPage(0));
    // A book without a cover answers 0, as does one whose first cover is of another type.
    return cover && cover->GetPageType() == kPageTypeSpreadCover;
}

int32_t IKv4BookPrj::RemoveAllCoverPage() {
    bool removed = false;
    // Runs backwards, because a removal shifts only the pages behind it and those have been
    // visited. A cover that cannot be removed does not stop the loop.
    for (int32_t i = GetBookPagesCount() - 1; i >= 0; --i)
        if (!IsBookInnerPage(PH::GetSubPage(GetPePrj(), i)) && RemovePage(i)) removed = true;
    return removed;
}

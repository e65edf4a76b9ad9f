/*
 * Answers the questions that depend on the binding and joins two single pages into one spread. The
 * join works on a clone of the left page, or of the right one if there is no left, so the given
 * pages stay as they are. It sorts the backgrounds into halves, empties the foreground, fills the
 * two photo areas and then brings the background rectangles and opacity up to date.
 */
#include "Kv4Prj/book/project/butterfly_book.h"

#include "Kv4Prj/book/page/photo_areas.h"
#include "Kv4Prj/framework/book_tools.h"

using namespace ProjectEngine;

namespace {

// The page property "MergeMode".
enum MergeMode : int32_t { kMergedBoth = 0, kMergedLeftOnly = 1, kMergedRightOnly = 2 };

// Copies how an area is laid out, not its photos, so that a half without a page matches the filled
// one.
void _SyncProp(IKvPrjObjSmartPhotoLayout* from, IKvPrjObjSmartPhotoLayout* to) {
    if (!from || !to) return;
    to->SetThemeLayout(from->IsThemeLayout());
    to->SetImgFrameID(from->GetImgFrameID());
    to->SetLayoutAlgorithm(from->GetLayoutAlgorithm());
}

void takePhotos(IKv4BookPage* from, IKvPrjObjSmartPhotoLayout* to) {
    if (!from || !to) return;
    const auto area = adopt(from->QuerySmartPhotoLayoutObj(nullptr, 0, nullptr));
    // The page pointer is used while area still holds its object, so area must outlive
    // ReplaceContent.
    if (IPage* photos = area ? area->GetPhotoLayoutPePage() : nullptr) to->ReplaceContent(photos, nullptr, nullptr, 1);
}

void mergeBackgrounds(IKv4BookPage& spread, IKv4BookPage* left, IKv4BookPage* right) {
    spread.SetPropInt(u"MergeMode", !right ? kMergedLeftOnly : !left ? kMergedRightOnly : kMergedBoth);
    spread.SetPropInt(u"BgSpreadMode", !right ? kBgLeftHalf : !left ? kBgRightHalf : kBgBothHalves);
    // At this point the spread holds only the backgrounds of the page it was cloned from. Run
    // after the copies below are added, this loop would move those to the left half as well.
    for (int32_t i = 0; i < spread.GetBgObjsCount(); ++i)
        adopt(spread.QueryBgObj(i))->SetPropInt(u"FitMode", left ? kFitLeftHalf : kFitRightHalf);
    if (!left || !right) return;
    for (int32_t i = 0; i < right->GetBgObjsCount(); ++i) {
        // Inserts copies, so the right page keeps its own backgrounds.
        const auto copy = wrapOuter(adopt(PH::CopyObj(objectOf(adopt(right->QueryBgObj(i))))));
        if (spread.InsertObjInBg(-1, copy)) copy->SetPropInt(u"FitMode", kFitRightHalf);
    }
}

}  // namespace

// Only the two inner covers depend on the binding. Other page types are supported in both.
int32_t CKv4BookPrj::IsSupportCover(uint32_t pageType) {
    const bool inside = pageType == kPageTypeInnerFrontCover || pageType == kPageTypeInnerBackCover;
    return !inside || binding() == BookBinding::Ordinary;
}

int32_t CKv4BookPrj::IsButterflyInnerPage(int32_t innerIndex) {
    return innerIndex >= 0 && binding() == BookBinding::Butterfly;
}

// Only a lay-flat theme book refreshes its backgrounds when pages change. The result is 1 for any
// notice.
int32_t CKv4BookPrj::ProcessNotify(uint32_t notice, int32_t) {
    if (notice == kBookPagesChanged && binding() == BookBinding::Butterfly && IsThemeBook())
        for (int32_t i = 0; i < GetInnerPagesCount(); ++i) adopt(QueryInnerPage(i))->UpdateKvBkgObjs();
    return 1;
}

int32_t CKv4BookPrj::PreSavePrj(uint32_t) {
    // Stores the printed count, in which a spread is two pages, not the number of sheets.
    if (binding() == BookBinding::Butterfly) SetPropInt(u"orderprintInnerPages", GetInnerPagesCount(1));
    return 1;
}

int32_t CKv4ButterflyBookPrj::_IsButterflyThemeTemplate() {
    return BKT(GetModInternal()).IsButterflyThemeTemplate(propertyOf(*this, u"templateID"));
}

// merged is set only on success and then carries a reference that the caller must release.
int32_t CKv4ButterflyBookPrj::_Merge2ButterflyPages(IKv4BookPage* left, IKv4BookPage* right, IKv4BookPage*& merged) {
    BOOK_LOG("CKv4ButterflyBookPrj::_Merge2ButterflyPages");
    if (!left && !right) return 0;
    auto spread = cloneOf(left ? *left : *right);
    if (!spread || !spread->GetPePage()) return 0;

    mergeBackgrounds(*spread, left, right);
    // The clone brought its page's foreground along. It has to go before the areas are queried,
    // which are then filled from left and right.
    PH::RemovePePageObjs(spread->AutoGetFgPage());
    const PhotoAreas areas = queryPhotoAreas(*spread, true, true);
    takePhotos(left, areas.first);
    takePhotos(right, areas.second);
    if (!left) _SyncProp(areas.second, areas.first);
    if (!right) _SyncProp(areas.first, areas.second);
    spread->UpdateKvBkgObjRect();
    KVPRJ::UpdateKvUserBkgObjOpacity(spread);
    merged = spread.Detach();
    BOOK_LOG("CKv4ButterflyBookPrj::_Merge2ButterflyPages end");
    return 1;
}

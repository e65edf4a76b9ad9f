/*
 * Treats an inner page as a spread of two pages: it gets two numbers, one background for the whole
 * or one per half, and a photo area on each side of the middle. The property BgSpreadMode and the
 * mark on right-half objects are the shared state. Inserting a background writes them first and
 * then refits, because the refit chooses the areas to cover from them. Calls that concern a single
 * page or a single photo area go back to the ordinary book page.
 */
#include "Kv4Prj/book/page/butterfly_page.h"

#include "Kv4Prj/book/page/photo_areas.h"

using namespace ProjectEngine;

namespace {

// A tiled object gets half its frame width in whole units, so 301 becomes 150. Anything else, or a
// tiled object whose frame size cannot be read, has the rx of its content halved.
void halveWidth(IObject* object) {
    if (__tag_size size{}; tilesOf(object) && tilesOf(object)->GetFrameSize(&size)) {
        SetObjTileSize(object, {size.cx / 2, size.cy});
        return;
    }
    tagTransInfo shape = placementOf(contentOf(object));
    shape.rx /= 2;
    place(contentOf(object), shape);
    // The shape has just become narrower, so a masked picture has to be fitted to it again.
    if (PH::GetMask(object) && PH::GetLayer(object)) PH::GetLayer(object)->FitOut();
}

}  // namespace

int32_t CKv4PrjButterflyPage::GetName(CQuvStringW& name) {
    if (!IsButterflyInnerPage()) return CKv4PrjBookPage::GetName(name);
    const int32_t index = book()->GetInnerPageIndex(this);
    // Each spread uses up two numbers. Index 3 gives "6 + 7" when the book supports an inner front
    // cover and "7 + 8" when it does not.
    const int32_t left = 2 * index + (book()->IsSupportCover(kPageTypeInnerFrontCover) ? 0 : 1);
    name = MWFormat(u"%d + %d", left, left + 1);
    return 1;
}

__tag_rect CKv4PrjButterflyPage::GetRectWithoutBinding() {
    BOOK_LOG("CKv4PrjButterflyPage::GetRectWithoutBinding");
    // Worked out from the sheet for the actual number of pages across, where the base would ask
    // the inner page.
    const __tag_rect rect = sheet::withoutBinding(*this, pagesAcross(), sheet::Top::RoundedDown);
    BOOK_LOG("left = %d, right = %d, top = %d, bottom = %d", rect.left, rect.right, rect.top, rect.bottom);
    return rect;
}

// Either argument may be null: a right one alone becomes first, and second is set only when both
// are given. The answer is 0, with nothing changed, if the background page is missing or locked or
// first is not a background.
int32_t CKv4PrjButterflyPage::InsertBgSpreadObjEx(IKvPrjObjBase* left, IKvPrjObjBase* right, int32_t enable) {
    IKvPrjObjBase* first = left ? left : right;
    IKvPrjObjBase* second = left && objectOf(right) ? right : nullptr;
    IPage* target = AutoGetBgPage();
    if (!target || target->IsLocked() || !isKind(first, kKindBackground)) return 0;

    if (enable) {
        // Without a book, or with fewer than 2 in "usebknum", one background serves the whole
        // spread. The mode is stored before it is read back below, so this case takes the
        // InsertBgSpreadObj path.
        const bool oneForAll = !book() || book()->GetPropInt(u"usebknum", 0) < 2;
        if (oneForAll) SetPropInt(u"BgSpreadMode", kBgWholeSpread);
        if (GetPropInt(u"BgSpreadMode", kBgBothHalves) == kBgWholeSpread) return InsertBgSpreadObj(first, enable);
        replaceOneBackground(*target, *first, !left);
        SetPropInt(u"BgSpreadMode", kBgBothHalves);
    } else {
        replaceBothBackgrounds(*target, *first, second);
    }
    // Has to follow the insertion and the stored mode, since both decide which background covers
    // which part.
    UpdateKvBkgObjRect();
    KVPRJ::UpdateKvUserBkgObjOpacity(this);
    first->GetPeObj()->Enable(enable != 0);
    if (second) second->GetPeObj()->Enable(enable != 0);
    return 1;
}

void CKv4PrjButterflyPage::replaceBothBackgrounds(IPage& target, IKvPrjObjBase& first, IKvPrjObjBase* second) {
    const Backgrounds old = backgroundsOf(*this);
    // Read before the removals, so that the new background takes the old left one's depth. The max
    // turns a negative result into position 0.
    const int32_t index = std::max(PH::GetPeObjIndex(&target, objectOf(old.left)), 0);
    if (old.right) target.RemoveObject(objectOf(old.right));
    if (old.left) target.RemoveObject(objectOf(old.left));
    target.InsertObject(index, first.GetPeObj());
    // The page receives a copy of second, directly behind first. The copy starts disabled and is
    // marked as the right half, by which later calls can tell the two apart.
    if (const auto copy = adopt(PH::CopyObj(objectOf(second)))) {
        target.InsertObject(index + 1, copy);
        copy->Enable(false);
        markAsRightHalf(*wrapOuter(copy));
    }
    // The refit goes by it.
    SetPropInt(u"BgSpreadMode", second ? kBgBothHalves : kBgWholeSpread);
}

void CKv4PrjButterflyPage::replaceOneBackground(IPage& target, IKvPrjObjBase& background, bool right) {
    const Backgrounds old = backgroundsOf(*this);
    IObject* replaced = objectOf(right ? old.right : old.left);
    // A replaced background hands its position on. With none to replace, the new one goes just
    // behind the left background: left at 2 puts it at 3.
    const int32_t index =
        replaced ? PH::GetPeObjIndex(&target, replaced) : PH::GetPeObjIndex(&target, objectOf(old.left)) + 1;
    if (replaced) target.RemoveObject(replaced);
    // The list may have lost an object just above, so the position is capped at the present count.
    target.InsertObject(std::min(index, target.GetObjectCount()), background.GetPeObj());
    if (right) markAsRightHalf(background);
}

int32_t CKv4PrjButterflyPage::UpdateKvBkgObjRect() {
    const Backgrounds backgrounds = backgroundsOf(*this);
    if (!backgrounds.first()) return 0;
    // Skips a missing background, so the two-halves case also works when one side has none.
    const auto cover = [](IKvPrjObjBase* background, FitMode part) {
        if (background) CPETransInfoHelper::FitoutObjInPage(background->GetPeObj(), part, nullptr);
    };
    switch (spreadModeOf(*this, backgrounds)) {
        case kBgWholeSpread:
            cover(backgrounds.first(), kFitWholePage);
            break;
        case kBgRightHalf:
            cover(backgrounds.first(), kFitRightHalf);
            break;
        default:
            cover(backgrounds.left, kFitLeftHalf);
            cover(backgrounds.right, kFitRightHalf);
    }
    return 1;
}

// Refits the other background objects that belong to one half. The width is halved from its
// present value, so a second call narrows the same object again.
int32_t CKv4PrjButterflyPage::UpdateKvBkgObjs() {
    IPage* holder = AutoGetBgPage();
    if (!holder) return 0;
    tagDSIZE whole{};
    CPETransInfoHelper::GetPePage1Size(holder, whole);
    for (int32_t i = 0; i < holder->GetObjectCount(); ++i) {
        const auto object = adopt(QueryBgObj(i));
        const uint32_t mode = object->GetPropInt(u"FitMode", kFitWholePage);
        // Real backgrounds are fitted by UpdateKvBkgObjRect. An object without "FitMode" counts as
        // covering the whole page and stays as it is.
        if (isKind(object, kKindBackground) || mode == kFitWholePage) continue;
        // Must live until the moves below are done, since the locks are lifted for its scope.
        const LocksLifted free(object->GetPeObj());
        halveWidth(object->GetPeObj());
        // A quarter of the width leads from the middle of the spread to the middle of a half. On a
        // width of 4000 the object moves 1000 to the left, or 1000 to the right for the other
        // half.
        if (mode == kFitLeftHalf) CPETransInfoHelper::OffsetPEObjPageOneSize(*object, {-whole.cx / 4, 0});
        if (mode == kFitRightHalf) CPETransInfoHelper::OffsetPEObjPageOneSize(*object, {whole.cx / 4, 0});
    }
    return 1;
}

IKvPrjObjSmartPhotoLayout* CKv4PrjButterflyPage::QuerySmartPhotoLayoutObj(IKv4PrjFactory* factory, int32_t create,
                                                                          IKvPrjObjSmartPhotoLayout** second) {
    BOOK_LOG("CKv4PrjButterflyPage::QuerySmartPhotoLayoutObj");
    // A caller that passes no second can receive one area only, so the single-page rules apply.
    if (!second) return CKv4PrjBookPage::QuerySmartPhotoLayoutObj(factory, create, nullptr);
    PhotoAreas areas = topPhotoAreas(AutoGetFgPage());
    if (!areas.first && create && factory) {
        areas.first = addPhotoArea(*factory);
        // Only a page of the inner type gets a second area. Both are inserted before placing,
        // because their rectangles depend on whether there are two.
        if (GetPageType() == kPageTypeInner) areas.second = addPhotoArea(*factory);
        if (areas.second) markAsRightHalf(*areas.second);
        InitSmartPhotoLayoutRect(areas.first, areas.second);
    }
    BOOK_LOG("CKv4PrjButterflyPage::QuerySmartPhotoLayoutObj return %s", areas.first ? "pKvSmartPhoto" : "NULL");
    *second = areas.second.Detach();
    return areas.first.Detach();
}

void CKv4PrjButterflyPage::InitSmartPhotoLayoutRect(IKvPrjObjSmartPhotoLayout* first,
                                                    IKvPrjObjSmartPhotoLayout* second) {
    if (!objectOf(first)) return;
    // The height adjustment for theme layouts happens on this single-area path, not for a pair.
    if (!second) return CKv4PrjBookPage::InitSmartPhotoLayoutRect(first, nullptr);
    const tagDRECT whole = sheet::foregroundFromCentre(*this);
    const double middle = (whole.left + whole.right) / 2;
    // The right margin serves as half the gap. With a foreground from -1000 to 1000 and a margin
    // of 30, the areas run from -1000 to -30 and from 30 to 1000.
    const double halfGap =
        sheet::margins(*this, GetRectWithoutBinding(), pagesAcross(), sheet::Percent::OfTheWidth).right;
    CPETransInfoHelper::SetImgObjRect(objectOf(first), {whole.left, whole.top, middle - halfGap, whole.bottom});
    CPETransInfoHelper::SetImgObjRect(objectOf(second), {middle + halfGap, whole.top, whole.right, whole.bottom});
}

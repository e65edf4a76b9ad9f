// Fits a page's holders and photo areas to its paper.

#include <algorithm>

#include "Kv4Prj/book/inside.h"
#include "Kv4Prj/book/page/photo_areas.h"
#include "Kv4Prj/book/page/sheet.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

// Gives a holder the size and place of a rectangle on the sheet, and returns whether anything
// changed. Something that is no holder, or an empty rectangle, is left alone with false.
bool refit(IKv4PrjPage& page, IObject* holder, const __tag_rect& rect, double shareOfWidth = 1) {
    if (!PH::GetPlPage(holder) || isEmpty(rect)) return false;
    const LocksLifted free(holder);
    // Only the size is narrowed. The position below uses the whole rectangle, so a spine with a
    // tenth of a 2400 wide sheet is 240 wide and still centred.
    const __tag_size wanted{toI32(widthOf(rect) * shareOfWidth), heightOf(rect)};
    __tag_size size{};
    holder->GetPLSize(&size);
    const bool resized = size != wanted && holder->SetPLSize(&wanted);

    const double one = CPETransInfoHelper::GetPageOnesize(page.GetPePage());
    // Offsets count from the middle of the sheet, and the halves are taken as fractions: on a
    // width of 2401 the middle is 1200.5, and a full-width holder gets exactly 0.
    const __tag_size full = page.GetFullSize();
    tagTransInfo placement;
    placement.rx = placement.ry = 1 / one;
    // Sheets may have an odd number of pixels, and their middle is a cover's fold.
    placement.dx = ((rect.left + rect.right) * 0.5 - full.cx * 0.5) / one;
    placement.dy = ((rect.top + rect.bottom) * 0.5 - full.cy * 0.5) / one;
    // An unchanged placement is not set again, so a second call with the same paper returns false.
    const bool moved = !PH::operator==(placementOf(holder), placement) && place(holder, placement);
    return resized || moved;
}

__tag_rect wholeSheet(IKv4PrjPage& page) {
    const __tag_size full = page.GetFullSize();
    return {0, 0, full.cx, full.cy};
}

// Their distances from the height that stays where it is.
void zoomObjects(IPage& background, __tag_size sheet, double factor, double shareAbove) {
    const LocksLifted free(&background);
    // A share of 0 keeps the top edge in place, 0.5 the middle and 1 the bottom edge.
    const double fixed = (shareAbove - 0.5) * sheet.cy / CPETransInfoHelper::GetPageOnesize(&background);
    for (int32_t index = 0; index < background.GetObjectCount(); ++index) {
        const auto object = adopt(background.RetainSubObject(index));
        // Grounds are not zoomed along with the other objects.
        if (sheet::isGround(*object, sheet)) continue;
        tagTransInfo placement = placementOf(object);
        placement.dx *= factor;
        // With the fixed height at -600, an object at -200 and a factor of 2, the distance of 400
        // becomes 800 and the object moves to 200.
        placement.dy = fixed + (placement.dy - fixed) * factor;
        place(object, placement, kOffsets);
        zoom(object, factor);
    }
}

}  // namespace

// Fits the background holder to the sheet, then zooms what lies on it if the share of the height
// has changed. Returns nonzero if either step did something.
int32_t KVPRJ::AdjustKvPageBgRect(IKv4PrjPage* page) {
    IObject* holder = page ? page->GetBackgroundPlObj() : nullptr;
    IPage* background = PH::GetPlPage(holder);
    if (!background) return 0;
    const __tag_size sheet = page->GetFullSize();
    __tag_size before{};
    // Read before the refit, which overwrites it. A holder that already had the sheet's size needs
    // no zoom.
    holder->GetPLSize(&before);
    const bool changed = refit(*page, holder, wholeSheet(*page));
    if (before == sheet) return changed;

    constexpr char16_t kShareKey[] = u"ShareOfHeight";
    // The page remembers the share its objects were last zoomed to, 1 at first. Going from 0.8
    // back to 1 zooms by 1.25, so changing the paper back and forth does not add up.
    const double present = page->GetPropDouble(kShareKey, 1), share = sheet::shareOfHeight(background, sheet);
    if (share == present) return changed;
    zoomObjects(*background, sheet, share / present, sheet::shareAbove(*page));
    return page->SetPropDouble(kShareKey, share);
}

int32_t KVPRJ::AdjustKvPageFgRect(IKv4PrjPage* page) {
    if (!page) return 0;
    IObject* holder = page->GetForegroundObj();
    __tag_rect rect = page->GetForegroundRect();
    // On inner pages the design lies in a photo area of its own, and users put things beside it.
    if (holder && page->GetPageType() != kPageTypeInner) {
        const double spare = sheet::spareHeight(*page, *holder, {widthOf(rect), heightOf(rect)});
        const double above = sheet::shareAbove(*page);
        // The spare height is split by the share above: of 100 units at 0.3, the top moves down by
        // 30 and the bottom up by 70.
        rect.top += toI32(spare * above);
        rect.bottom -= toI32(spare * (1 - above));
    }
    return refit(*page, holder, rect);
}

int32_t KVPRJ::AdjustKvPageSpineRect(IKv4PrjPage* page, double shareOfWidth) {
    return page && refit(*page, page->GetSpinePlObj(), wholeSheet(*page), shareOfWidth);
}

void KVPRJ::AdjustKvPagePhotoAreas(IKv4BookPage* page) {
    if (!page) return;
    PhotoAreas areas = queryPhotoAreas(*page, false, true);
    // A page without any area found here falls back on its layout object, and may still end up
    // with none.
    if (!areas.first) areas.first = adopt(page->QueryPhotoLayoutObj());
    // Both rectangles are settled before either area is told of its new size.
    page->InitSmartPhotoLayoutRect(areas.first, areas.second);
    for (IKvPrjObjSmartPhotoLayout* area : {areas.first.get(), areas.second.get()})
        if (area) area->PostSizeChanged();
}

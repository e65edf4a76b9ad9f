// Fits a page's holders to its paper.

#include "Kv4Prj/book/inside.h"
#include "platform/rect.h"

using namespace ProjectEngine;

namespace {

bool refit(IKv4PrjPage& page, IObject* holder, const __tag_rect& rect, double shareOfWidth = 1) {
    if (!PH::GetPlPage(holder) || isEmpty(rect)) return false;
    const LocksLifted free(holder);
    const __tag_size wanted{toI32(widthOf(rect) * shareOfWidth), heightOf(rect)};
    __tag_size size{};
    holder->GetPLSize(&size);
    const bool resized = size != wanted && holder->SetPLSize(&wanted);

    const double one = CPETransInfoHelper::GetPageOnesize(page.GetPePage());
    const __tag_size full = page.GetFullSize();
    tagTransInfo placement;
    placement.rx = placement.ry = 1 / one;
    // Sheets may have an odd number of pixels, and their middle is a cover's fold.
    placement.dx = ((rect.left + rect.right) * 0.5 - full.cx * 0.5) / one;
    placement.dy = ((rect.top + rect.bottom) * 0.5 - full.cy * 0.5) / one;
    const bool moved = !PH::operator==(placementOf(holder), placement) && place(holder, placement);
    return resized || moved;
}

__tag_rect wholeSheet(IKv4PrjPage& page) {
    const __tag_size full = page.GetFullSize();
    return {0, 0, full.cx, full.cy};
}

}  // namespace

int32_t KVPRJ::AdjustKvPageBgRect(IKv4PrjPage* page) {
    return page && refit(*page, page->GetBackgroundPlObj(), wholeSheet(*page));
}

int32_t KVPRJ::AdjustKvPageFgRect(IKv4PrjPage* page) {
    return page && refit(*page, page->GetForegroundObj(), page->GetForegroundRect());
}

int32_t KVPRJ::AdjustKvPageSpineRect(IKv4PrjPage* page, double shareOfWidth) {
    return page && refit(*page, page->GetSpinePlObj(), wholeSheet(*page), shareOfWidth);
}

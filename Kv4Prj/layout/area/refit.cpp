// Fitting the cells to an area that has changed its size.

#include <algorithm>

#include "Kv4Prj/layout/area/area.h"

using namespace ProjectEngine;

namespace {

// Cuts the list at the first hidden cell, and visible ones behind it go too. Both lists of the
// refit are cut this way, so that the same index means the same cell.
PH::Objects cellsUpToAHiddenOne(IPage* page) {
    PH::Objects cells;
    PH::EnumPageObjs(page, cells);
    cells.erase(std::ranges::find_if_not(cells, &IObject::IsVisible), cells.end());
    return cells;
}

struct Arrangement {
    tagDRECT bounds{};
    std::vector<CellPlace> cells;
};

// On the paper that the cells were made for.
Arrangement designedArrangement(IPage* page) {
    // The old paper is restored on a copy, so the page itself keeps its present size.
    const auto copy = adopt(PH::CopyPePage(page));
    RestorePagePaper(*wrapPage(copy));
    Arrangement designed;
    for (IObject* cell : cellsUpToAHiddenOne(copy)) {
        tagDRECT bounds{};
        // The bounds go by the cell alone, while the places noted below include its decoration.
        cell->GetDBoundRect(&bounds);
        RT::UnionRect(&designed.bounds, &designed.bounds, &bounds);
        designed.cells.push_back(s_GetFrameObjDrect(*cell));
    }
    return designed;
}

}  // namespace

void CKvPrjSmartPhotoLayoutObj::_FitInObjsIfNeed() {
    if (GetSubObjCount() == 0) return;
    IPage* page = GetPhotoLayoutPePage();
    // A size that is known already needs no refit: the page keeps the places that its cells had there.
    if (!page || !isPrepared() || IsThemeLayout() || !PH::SetCurPaperAsDesign(page)) return;

    const Arrangement designed = designedArrangement(page);
    const __tag_size size = GetSize();
    __tag_rect margin{};
    GetMargin(margin);
    const tagDRECT area{double(margin.left), double(margin.top), double(size.cx) - margin.right,
                        double(size.cy) - margin.bottom};
    const tagDSIZE from = sizeOf(designed.bounds), room = sizeOf(area);
    tagDSIZE to{};
    RT::GetFitInSize(room.cx, room.cy, from.cx, from.cy, to.cx, to.cy);
    if (to.cx <= 0 || to.cy <= 0) return;

    // Bounds of 1000 x 500 in an area of 600 x 600 become 600 x 300, so zoom is 0.6. The frames do
    // not follow it: they get _CalFrZoom, which goes by the sheet.
    const double zoom = to.cx / from.cx, frameZoom = _CalFrZoom();
    const tagDPOINT oldCenter = centerOf(designed.bounds), newCenter = centerOf(area);
    // The places hold for a page that hangs in no object, so this must last through the loop.
    const CTmpRemovePageFromObj alone(page);
    const PH::Objects cells = cellsUpToAHiddenOne(page);
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto wrapper = wrapOuter(cells[i]);
        auto* frame = as<IKvPrjObjFrame>(wrapper);
        if (!frame) continue;
        tagDRECT rect = designed.cells[i].rect;
        RT::ZoomRect(rect, zoom);
        // Zooming moves the centre as well, at 0.6 from x = 500 to 300, so the offset starts from
        // the zoomed centre.
        RT::OffsetRect(rect, newCenter.x - oldCenter.x * zoom, newCenter.y - oldCenter.y * zoom);
        frame->SetRect(rect, designed.cells[i].degrees, frameZoom);
        if (ILayer* photo = PH::GetLayer(frame->GetUserImgObj())) photo->FitOut();
    }
}

/*
 * Swaps the photo cells of a page for copies of one frame and lays these where the old cells were.
 * s_ApplyFrame takes the frame from the present page, or makes it by its id, and has replaceCells
 * do the swap, which notes the old places. The design sizes are dealt with between the swap and
 * placeCells. The paper is put back before the cells are placed, for the noted places are in
 * pixels of that paper.
 */
#include "Kv4Prj/layout/area/frames.h"

#include <algorithm>

#include "Kv4Prj/layout/area/area.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

bool isThemePage(IPage* page) { return wrapPage(page)->GetPropInt(u"themepage", 0) != 0; }

// Without its photo: the new cells are empty as a rule, and then need not open a file each.
CKVAutoPtr<IObject> frameOf(IPage* page) {
    // A null page starts at -1, so the loop is skipped and s_ApplyFrame goes on to the frame id.
    for (int32_t i = page ? page->GetObjectCount() - 1 : -1; i >= 0; --i) {
        if (!wrapOuter(PH::GetSub(page, i))->IsUserImg()) continue;
        auto frame = adopt(PH::CopyObj(PH::GetSub(page, i)));
        wrapOuter(frame)->SetLayerFileName(CKvPath::GetDemoPicFile());
        return frame;
    }
    return {};
}

}  // namespace

CellPlace s_GetFrameObjDrect(IObject& cell) {
    CellPlace place{.degrees = CPETransInfoHelper::GetObjRotate(&cell)};
    cell.GetDBoundRect(&place.rect);
    tagDRECT decoration{};
    if (IObject* child = PH::GetSub(&cell, 0); child && child->GetDBoundRect(&decoration))
        RT::UnionRect(&place.rect, &place.rect, &decoration);
    return place;
}

std::vector<NewCell> replaceCells(IPage& page, bool visibleOnly, const MakeCell& make) {
    std::vector<NewCell> cells;
    for (int32_t i = 0; i < page.GetObjectCount(); ++i) {
        const auto old = share(PH::GetSub(&page, i));
        const auto oldCell = wrapOuter(old);
        // What is skipped stays on the page and gets no entry, so an index in the result is not an
        // index on the page.
        if ((visibleOnly && !old->IsVisible()) || !oldCell->IsUserImg()) continue;
        // Place and photo are read while the old cell is still on the page.
        const CellPlace place = s_GetFrameObjDrect(*old);
        const CQuvStringW photo = photoToCopy(*oldCell);
        const auto object = adopt(make(*oldCell));
        if (!object) return {};
        takeGesturesOf(object, old);
        auto cell = wrapOuter(object);
        if (!shows(*cell, photo)) cell->SetLayerFileName(photo);
        if (ILayer* layer = PH::GetLayer(object)) layer->FitOut();
        // Asked again, since setting the file may not have worked.
        const bool showsItsPhoto = shows(*cell, photo);
        if (!PH::DoReplaceObj(&page, old, object)) return {};
        cells.push_back({std::move(cell), place, showsItsPhoto});
    }
    return cells;
}

void placeCells(const std::vector<NewCell>& cells, double zoom) {
    for (const NewCell& cell : cells)
        if (auto* frame = as<IKvPrjObjFrame>(cell.cell)) frame->SetRect(cell.place.rect, cell.place.degrees, zoom);
}

std::vector<__tag_size> allDesignSizes(IPage* page) {
    std::vector<__tag_size> sizes;
    PH::GetPageDesignSize(page, kScaleHorizontal, sizes);
    PH::GetPageDesignSize(page, kScaleVertical, sizes);
    return sizes;
}

void s_SetFrObjsTransInAllPaperInfo(IPage& page, const std::vector<__tag_size>& sizes) {
    for (const __tag_size size : sizes) {
        tagPaperInfo_v2 paper;
        PH::InitPaperInfo(size, paper);
        // SetCurPaperAsDesign works on the paper that is set, so this has to come first.
        page.SetPaperInfo(&paper);
        PH::SetCurPaperAsDesign(&page);
    }
}

void s_ApplyFrame(IPage* page, IPage* present, const CQuvStringW& frameId, double zoom) {
    if (!page || isThemePage(page) || isThemePage(present)) return;
    auto frame = frameOf(present);
    if (!frame) frame = adopt(CKv4PrjFactory::GetInst()->CreatePeObjByContentID(frameId));
    PH::CopyPePagePaperSize(present, page);
    if (!frame) return;

    // Goes by the layout of the present page, not by that of the new one.
    const bool computed = s_IsSmartPhotoLayout(wrapPage(present)->GetPropString(u"LayoutID"));
    // First, for then the copies forget the places that the frame had at the sizes of its old page.
    if (computed) PH::RemoveAllDesignSize(page);
    const std::vector<NewCell> cells = replaceCells(*page, false, copiesOf(frame));
    const tagPaperInfo_v2 paper = paperInfoOf(*page);
    if (!computed) {
        std::vector<__tag_size> sizes = allDesignSizes(page);
        sizes.push_back({1200, 2400});
        s_SetFrObjsTransInAllPaperInfo(*page, sizes);
    }
    PH::InsertDesignSize(page, {paper.width, paper.height}, page->GetScalableMode());
    // The loop over the sizes has left the page at the last of them, 1200 x 2400.
    page->SetPaperInfo(&paper);
    placeCells(cells, zoom);
}

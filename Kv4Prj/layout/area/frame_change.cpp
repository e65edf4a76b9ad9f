// Another frame for all cells at once.

#include <algorithm>
#include <cmath>

#include "Kv4Prj/layout/area/area.h"
#include "Kv4Prj/layout/cells/repack.h"

using namespace ProjectEngine;

namespace {

// The photo lies in the middle of its new frame again.
void centrePhoto(IKvPrjObjBase& cell) {
    // A nine block frame, or one whose image is the frame object itself, has no separate photo to
    // be moved.
    auto* frame = as<IKvPrjObjFrame>(&cell);
    if (frame && !frame->IsNineBlockFr() && frame->GetImgObj() != frame->GetFrameObj())
        place(frame->GetImgObj(), {}, kOffsets);
}

// A locked frame would bring its own.
bool showTheirPhotos(const std::vector<NewCell>& cells) {
    // all_of is true for an empty list, so that case is tested first: a page on which no cell was
    // replaced is refused.
    return !cells.empty() && std::ranges::all_of(cells, &NewCell::showsItsPhoto);
}

// Sizes that differ only by rounding count as the same frame, so they do not lead to new places.
bool isSame(const tagDSIZE& a, const tagDSIZE& b) {
    constexpr double kTolerance = 1e-5;
    return std::abs(a.cx - b.cx) < kTolerance && std::abs(a.cy - b.cy) < kTolerance;
}

}  // namespace

int32_t CKvPrjSmartPhotoLayoutObj::SetImgFrame(IObject* frame, IKVUndoRedoNode** undo) {
    // The change is made on a copy, so each early return leaves the area as it was.
    const auto page = adopt(frame && _IsChangeAllFrame() ? PH::CopyPePage(GetPhotoLayoutPePage()) : nullptr);
    if (!page) return 0;
    // Design sizes, paper info and places are read before replaceCells, as they describe the cells
    // with their old frames and are needed again below.
    const std::vector<__tag_size> designSizes = allDesignSizes(page);
    const tagPaperInfo_v2 paper = paperInfoOf(*page);
    const std::vector<CellPlace> places =
        _CalFrNewRectsForNewFrame(*page, wrapOuter(frame)->GetPropString(u"ObjCBGUID"));
    std::vector<NewCell> cells = replaceCells(*page, true, copiesOf(frame));
    if (!showTheirPhotos(cells)) return 0;
    // Places are matched to cells by index, so they are used only if there is one for each. With
    // four places for five cells, or none at all, no cell is given a new place.
    for (size_t i = 0; i < cells.size() && places.size() == cells.size(); ++i) cells[i].place = places[i];

    // In a smart photo layout the places for other sizes are dropped. Other layouts get them set
    // for the new frames from the sizes noted above.
    if (s_IsSmartPhotoLayout(GetLayoutAlgorithm()))
        PH::RemoveAllDesignSize(page);
    else
        s_SetFrObjsTransInAllPaperInfo(*page, designSizes);
    page->SetPaperInfo(&paper);
    placeCells(cells, _CalFrZoom());
    // Comes after placeCells, so each photo is centred in a frame that already has its final size.
    for (const NewCell& cell : cells) centrePhoto(*cell.cell);
    return _ReplaceContent(page, undo, true);
}

int32_t CKvPrjSmartPhotoLayoutObj::SetImgFrameUsePaper(IObject* paper, IKVUndoRedoNode** undo) {
    const auto page = adopt(paper && _IsChangeAllFrame() ? PH::CopyPePage(GetPhotoLayoutPePage()) : nullptr);
    if (!page) return 0;
    if (s_IsSmartPhotoLayout(GetLayoutAlgorithm())) PH::RemoveAllDesignSize(page);
    const auto wrapper = wrapOuter(paper);
    // Each new frame is made from the paper for the cell it replaces, whereas SetImgFrame gives
    // copies of one frame to all.
    const std::vector<NewCell> cells =
        replaceCells(*page, true, [&](IKvPrjObjBase& old) { return KVPRJ::InitNewFrObjFromPaper(&old, wrapper); });
    if (!showTheirPhotos(cells)) return 0;
    placeCells(cells, _CalFrZoom());
    return _ReplaceContent(page, undo, true);
}

// The picture is turned into a frame first. If that gives none, SetImgFrame gets null and returns
// 0.
int32_t CKvPrjSmartPhotoLayoutObj::SetImgCutter(const CQuvStringW& picture, IKVUndoRedoNode** undo) {
    return SetImgFrame(adopt(CKv4PrjFactory::GetInst()->CreateKvFrameObjFromImgFile(picture)), undo);
}

// An empty result tells SetImgFrame to leave the cells where they are. That is so for a frame
// without an id, for the frame in use, and for themes, background mode and manual mode.
std::vector<CellPlace> CKvPrjSmartPhotoLayoutObj::_CalFrNewRectsForNewFrame(IPage& page, const CQuvStringW& frameId) {
    if (frameId.IsEmpty() || CKV4StrTool::EqualI(frameId, _GetFrameIdEx()) || IsThemeLayout() || IsBkgMode() ||
        IsSmartManualMode())
        return {};
    return placesForFrame(page, _CalFrSize(nullptr), _CalFrSize(frameId));
}

std::vector<CellPlace> CKvPrjSmartPhotoLayoutObj::placesForFrame(IPage& page, const tagDSIZE& oldFrame,
                                                                 const tagDSIZE& newFrame) {
    const CQuvStringW id = GetLayoutAlgorithm();
    if (isSame(oldFrame, newFrame) || !s_IsSmartPhotoLayout(id)) return {};
    const CQuvStringW algorithm = s_GetDsgCntMgr()->GetActualLayoutIDByName(id);

    std::vector<tagDSIZE> photos;
    std::vector<tagDRECT> rects;
    std::vector<double> degrees;
    for (int32_t i = 0; i < page.GetObjectCount(); ++i) {
        const auto cell = wrapOuter(PH::GetSub(&page, i));
        tagDRECT photo{};
        // The three lists grow together, so the same index means the same cell in each. Skipped
        // cells make the result shorter than the page's count, and SetImgFrame then does not use
        // it.
        if (!cell->GetVisible() || !cell->IsUserImg() || !isKind(cell, kKindFrame)) continue;
        cell->GetUserImgObj()->GetDBoundRect(&photo);
        photos.push_back(sizeOf(photo));
        const CellPlace place = s_GetFrameObjDrect(*cell->GetPeObj());
        rects.push_back(place.rect);
        degrees.push_back(place.degrees);
    }
    if (photos.empty()) return {};

    std::vector<CellPlace> places;
    // On success the adjusted places are in rects and degrees themselves. Otherwise a sample page
    // is laid out for the same photo sizes with the new frame, and its places are taken. If that
    // fails too, the result is empty.
    if (s_AdJustKelvanRandLayoutForFrChange(rects, degrees, photos, GetSize(), oldFrame, newFrame, {}, algorithm)) {
        for (size_t i = 0; i < rects.size(); ++i) places.push_back({rects[i], degrees[i]});
    } else if (const auto sample = pageOfLayout(id, photos, newFrame)) {
        for (int32_t i = 0; i < sample->GetObjectCount(); ++i)
            places.push_back(s_GetFrameObjDrect(*PH::GetSub(sample, i)));
    }
    return places;
}

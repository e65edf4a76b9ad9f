// Exchanging the page of cells.

#include <algorithm>

#include "Kv4Prj/layout/area/one_step.h"

using namespace ProjectEngine;

namespace {

// A locked cell keeps its own photo.
bool showsInOrder(IKv4PrjPage& page, const std::vector<CQuvStringW>& photos) {
    // Compares pairs until either side runs out: with three cells and two photos the third cell is
    // not looked at. An empty list of photos passes.
    HeldObjects cells;
    if (!photos.empty()) page.QueryUserImgObjs(cells);
    return std::equal(cells.begin(), cells.begin() + std::min(cells.size(), photos.size()), photos.begin(),
                      [](IKvPrjObjBase* cell, const CQuvStringW& photo) { return shows(*cell, photo); });
}

}  // namespace

int32_t CKvPrjSmartPhotoLayoutObj::ReplaceContent(IPage* page, IKVUndoRedoNode** undo, const Photos* given,
                                                  int32_t notify) {
    Paths photos;
    if (given)
        for (const SUBFRAME_FILE_NODE& photo : *given) photos.push_back(photo.path);
    else
        GetImageFiles(photos);

    IPage* present = GetPhotoLayoutPePage();
    // The caller's page stays untouched; the copy is what gets the frames and photos.
    const auto cells = adopt(PH::CopyPePage(page ? page : present));
    if (!cells) return 0;
    // Without a page the result is the present one, emptied.
    if (!page) PH::RemovePePageObjs(cells);
    // Comes before the filling, since the new cells take over what the old ones showed.
    s_ApplyFrame(cells, present, GetImgFrameID(), _CalFrZoom());
    KVPRJ::FillKvPageImgs(wrapPage(cells), photos);
    return showsInOrder(*wrapPage(cells), photos) && _ReplaceContent(cells, undo, notify);
}

int32_t CKvPrjSmartPhotoLayoutObj::_ReplaceContent(IPage* page, IKVUndoRedoNode** undo, bool notify) {
    return asOneStep(*this, undo, notify, [&] { return install(page); });
}

bool CKvPrjSmartPhotoLayoutObj::install(IPage* page, bool prepared) {
    if (!GetPeObj()->SetPLPage(page)) return false;
    // Must come before the next call, which does nothing while the cells are not prepared.
    setPrepared(prepared);
    _InnerPagePapersize2DesignSize();
    return true;
}

// Remembers the paper that the cells were made for.
void CKvPrjSmartPhotoLayoutObj::_InnerPagePapersize2DesignSize() {
    if (!isPrepared() || !GetPhotoLayoutPePage()) return;
    PH::SetCurPaperAsDesign(GetPhotoLayoutPePage());
    StorePagePaper(*cellPage());
}

void CKvPrjSmartPhotoLayoutObj::PostSizeChanged() {
    const LocksLifted free(GetPeObj());
    // The refit needs the paper that was stored for the old size; the next call overwrites it.
    _FitInObjsIfNeed();
    _InnerPagePapersize2DesignSize();
}

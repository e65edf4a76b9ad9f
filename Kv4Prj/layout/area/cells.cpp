// The cells of a photo area and their photos. Whoever looks at them sees the photos that were given last, so every way
// in first makes a layout that quick mode has put off.

#include <algorithm>

#include "Kv4Prj/layout/area/area.h"
#include "Kv4Prj/tools/undo.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

// The placeholder's picture counts too.
CQuvStringW photoIn(IKvPrjObjBase& cell) { return cell.IsUserImg() ? photoToCopy(cell) : CQuvStringW(); }

// Whether the cell stays when its photo goes.
bool outlivesItsPhoto(IKvPrjObjBase& cell, bool onThemePage) {
    // A cell without a photo, or with only the placeholder in it, has nothing left to keep, so it
    // goes as a whole.
    if (!cell.IsUserImg() || cell.IsUserImgDemo()) return false;
    auto* frame = as<IKvPrjObjFrame>(&cell);
    // A photo cell that is no frame stays. A frame stays only on a theme page, and only while its
    // GetEditImg is set.
    return !frame || (onThemePage && frame->GetEditImg());
}

// The undo node is handed over only on success, and the caller then owns it. When the cell refuses
// the file name, undo is left untouched.
int32_t showPlaceholder(IKvPrjObjBase& cell, IKVUndoRedoNode** undo) {
    constexpr auto kPathOfPlaceholder = static_cast<PEPathType>(3);
    // Made before the file name changes, because it has to be given the old one.
    auto change = adopt(new CKV4ObjSetLayerFileUndoRedo(&cell, layerFileOf(cell)));
    if (!cell.SetLayerFileName(CKvPath::GetDemoPicFile())) return 0;
    if (ILayer* layer = PH::GetLayer(cell.GetUserImgObj())) layer->SetPathType(kPathOfPlaceholder);
    change->End();
    if (undo) *undo = change.Detach();
    return 1;
}

int32_t removeFrom(IPage& page, IObject* object, IKVUndoRedoNode** undo) {
    auto change = adopt(new CKvSubObjsChangeUndoRedo(&page));
    change->Begin();
    if (!page.RemoveObject(object)) return 0;
    change->End();
    if (undo) *undo = change.Detach();
    return 1;
}

}  // namespace

// A cell with the placeholder counts as showing any path that isPlaceholder accepts, even if the
// two file names differ.
bool shows(IKvPrjObjBase& cell, const CQuvStringW& photo) {
    return CKV4StrTool::EqualI(layerFileOf(cell), photo) || (cell.IsUserImgDemo() && isPlaceholder(photo));
}

// Gives false for a null cell and for one without a photo. The path in photo may be overwritten by
// then, so use it only after true.
bool s_GetKvPrjObjsFileCell(IKvPrjObjBase* cell, SUBFRAME_FILE_NODE& photo) {
    if (cell) photo.path = photoIn(*cell);
    if (!cell || photo.path.IsEmpty()) return false;
    // The cell knows its photo's pixels as they are stored, and a phone's upright photo lies on its side there.
    __tag_size size = uprightSizeOf(photo.path);
    // Without a file info cache uprightSizeOf gives an empty size, and the cell's own size is then
    // better than none.
    if (size.cx < 1 || size.cy < 1) cell->GetImgOrgSize(size);
    photo.cx = size.cx;
    photo.cy = size.cy;
    return true;
}

// Cells lie on the layout page if there is one, otherwise in the object itself. A PL object
// without a page has no container, which GetSubObjCount turns into a count of 0.
IElement* CKvPrjSmartPhotoLayoutObj::container() {
    if (IPage* page = GetPhotoLayoutPePage()) return page;
    return GetPeObj()->BePLObject() ? nullptr : GetPeObj();
}

int32_t CKvPrjSmartPhotoLayoutObj::GetSubObjCount() {
    // Must come before container(), because making the layout may install another page.
    PrepareForOut();
    IElement* cells = container();
    return cells ? cells->GetObjectCount() : 0;
}

IKvPrjObjBase* CKvPrjSmartPhotoLayoutObj::QuerySubObj(int32_t index) {
    // The count also makes a layout that was put off, so container() below is already the final
    // page.
    if (index < 0 || index >= GetSubObjCount()) return nullptr;
    return CreateKv4PrjObj(PH::GetSub(container(), index), false);
}

std::vector<CKVAutoPtr<IKvPrjObjBase>> CKvPrjSmartPhotoLayoutObj::allCells() {
    std::vector<CKVAutoPtr<IKvPrjObjBase>> cells(GetSubObjCount());
    for (int32_t i = 0; i < countOf(cells); ++i) cells[i].Attach(CreateKv4PrjObj(PH::GetSub(container(), i), false));
    return cells;
}

// Adds to the list without clearing it and returns how many were added. Cells without a photo are
// skipped, so this can be fewer than GetSubObjCount.
int32_t CKvPrjSmartPhotoLayoutObj::GetImageFiles(Paths& paths) {
    const int32_t before = countOf(paths);
    for (const auto& cell : allCells())
        if (const CQuvStringW path = photoIn(*cell); !path.IsEmpty()) paths.push_back(path);
    return countOf(paths) - before;
}

int32_t CKvPrjSmartPhotoLayoutObj::GetImageFiles(Photos& photos) {
    const int32_t before = countOf(photos);
    for (const auto& cell : allCells())
        if (SUBFRAME_FILE_NODE photo; s_GetKvPrjObjsFileCell(cell, photo)) photos.push_back(photo);
    return countOf(photos) - before;
}

// Empty cells count in the first comparison but not in the lists: a, empty, b equals empty, a, b,
// while a, b alone does not.
int32_t CKvPrjSmartPhotoLayoutObj::EqualConent(IKvPrjObjSmartPhotoLayout* other) {
    if (!objectOf(other) || GetSubObjCount() != other->GetSubObjCount()) return 0;
    Paths own, others;
    GetImageFiles(own);
    other->GetImageFiles(others);
    return std::ranges::equal(own, others, [](const auto& a, const auto& b) { return CKV4StrTool::Equal(a, b); });
}

int32_t CKvPrjSmartPhotoLayoutObj::RemoveSubObj(IKvPrjObjBase* cell, IKVUndoRedoNode** undo) {
    IObject* object = objectOf(cell);
    // Wrappers are made anew for each query, so the objects behind them are compared to see
    // whether the cell is one of this area's.
    if (!object || objectOf(adopt(cell->QueryParent())) != GetPeObj()) return 0;
    const bool onThemePage = IsThemeLayout();
    // Here the remaining photos get a new arrangement. On theme pages and in manual mode the other
    // cells stay where they are.
    if (cell->IsUserImg() && !onThemePage && !IsSmartManualMode()) return layOutWithout(object, undo);

    IPage* page = GetPhotoLayoutPePage();
    if (!page || PH::GetFPage(object) != page) return 0;
    return outlivesItsPhoto(*cell, onThemePage) ? showPlaceholder(*cell, undo) : removeFrom(*page, object, undo);
}

int32_t CKvPrjSmartPhotoLayoutObj::layOutWithout(IObject* removed, IKVUndoRedoNode** undo) {
    Photos others;
    for (const auto& cell : allCells())
        if (SUBFRAME_FILE_NODE photo; cell->GetPeObj() != removed && s_GetKvPrjObjsFileCell(cell, photo))
            others.push_back(photo);
    // When the last photo goes the list is empty. The overload for Photos accepts that and clears
    // the area, whereas the one for Paths tells it apart from unreadable files.
    return AddImageFiles(others, undo, 0xFFFF);
}

// Laying out photos: a new page of cells, one photo for each, and both installed as one step.

#include <algorithm>

#include "Kv4Prj/framework/framework.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/layout/area/one_step.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

// Null as long as there is no framework. uprightSizeOf then gives an empty size, so paths are left
// out as unreadable.
IKVFileInfoCache* fileInfo() { return GetAppFrameWork() ? GetAppFrameWork()->GetKvFileInfoCache() : nullptr; }

// Keeps the order and drops what has no size: of three paths with an unreadable second one, the
// first and third remain. Callers have to expect an empty result.
IKvPrjObjSmartPhotoLayout::Photos s_VecFile2VecFileCell(const std::vector<CQuvStringW>& paths) {
    IKvPrjObjSmartPhotoLayout::Photos photos;
    for (const CQuvStringW& path : paths) {
        if (const __tag_size size = uprightSizeOf(path); size.cx > 0 && size.cy > 0)
            photos.push_back({path, size.cx, size.cy});
        else
            logLeftOut(path, "unreadable");
    }
    return photos;
}

void reportProgress(const char16_t* step, const CQuvStringW& photo) {
    constexpr uint32_t kFillingPhotos = 4;
    if (IKv4FrameWork* framework = GetAppFrameWork())
        framework->SetFillProgressInfo(kFillingPhotos, -1, step, PathFindFileName(photo));
}

}  // namespace

// Width and height as the photo is seen: one stored as 3000 by 2000 with a quarter turn in its
// Exif data gives 2000 by 3000.
__tag_size uprightSizeOf(const CQuvStringW& path) {
    return fileInfo() ? fileInfo()->GetImgFileDimensionAfterExifRotate(path) : __tag_size{};
}

int32_t CKvPrjSmartPhotoLayoutObj::AddImageFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) {
    const Photos photos = s_VecFile2VecFileCell(paths);
    // An empty list would clear the area.
    return photos.empty() && !paths.empty() ? 0 : AddImageFiles(photos, undo, flags);
}

int32_t CKvPrjSmartPhotoLayoutObj::AppendFiles(const Paths& paths, IKVUndoRedoNode** undo, uint32_t flags) {
    return AppendFiles(s_VecFile2VecFileCell(paths), undo, flags);
}

int32_t CKvPrjSmartPhotoLayoutObj::AppendFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t flags) {
    // Also reached when none of the given paths could be read. The photos that are there then stay
    // as they are.
    if (photos.empty()) return 0;
    Photos all;
    // Makes a layout that was put off first, so photos that were only noted are in the list too.
    // Three photos and two new ones become one layout of five.
    GetImageFiles(all);
    all.insert(all.end(), photos.begin(), photos.end());
    return AddImageFiles(all, undo, flags);
}

// The flags would ask for a face service, and there is none.
int32_t CKvPrjSmartPhotoLayoutObj::AddImageFiles(const Photos& photos, IKVUndoRedoNode** undo, uint32_t) {
    BOOK_LOG("CKvPrjSmartPhotoLayoutObj::AddImageFiles");
    const int32_t done = asOneStep(*this, undo, true, [&] { return _AddImageFilesEx(photos); });
    BOOK_LOG("CKvPrjSmartPhotoLayoutObj::AddImageFiles end");
    return done;
}

bool CKvPrjSmartPhotoLayoutObj::_AddImageFilesEx(const Photos& photos) {
    if (!GetPeObj()->BePLObject()) return false;
    // Decided before quick mode, so a background is never put off. Only the second photo is used
    // here, and the cells are copied with what they show.
    if (photos.size() >= 2 && IsBkgMode() && IsLayoutNeedUserImgBkg()) return showBehindCells(photos[1].path);
    return GetQuickMode() ? noteForLater(photos) : _AddImageFiles(photos);
}

bool CKvPrjSmartPhotoLayoutObj::showBehindCells(const CQuvStringW& photo) {
    // Held here because install puts another page in its place, and the old one must still exist
    // if the background fails and it has to go back.
    const auto old = share(GetPhotoLayoutPePage());
    const auto page = adopt(PH::CopyPePage(old));
    if (!page || !install(page)) return false;
    if (KVPRJ::SetBackground4KVPage(wrapPage(page), nullptr, photo, nullptr)) return true;
    GetPeObj()->SetPLPage(old);
    return false;
}

bool CKvPrjSmartPhotoLayoutObj::_AddImageFiles(const Photos& photos) {
    // The page is filled before it is installed, so each return of false up to then leaves the
    // area with its old page and photos.
    const auto page = _QueryLayoutPePageForImgs(photos);
    if (!page) {
        BOOK_LOG("CKvPrjSmartPhotoLayoutObj::_AddImageFiles pePage = NULL");
        return false;
    }
    // Reads the frames of the page that is still installed, so it has to run before install. A
    // template layout is left with the frames it brings.
    if (!CKV4StrTool::EqualI(GetLayoutAlgorithm(), kTemplateLayoutId))
        s_ApplyFrame(page, GetPhotoLayoutPePage(), GetImgFrameID(), _CalFrZoom());

    HeldObjects cells;
    wrapPage(page)->QueryUserImgObjs(cells);
    const uint32_t alignment = alignmentFor(photos);
    // Paired from the end: of too many photos, the first ones stay out.
    const size_t pairs = std::min(photos.size(), cells.size());
    // With five photos and three cells, photo 4 goes into cell 2, photo 3 into cell 1 and photo 2
    // into cell 0, while photos 0 and 1 stay out.
    for (size_t i = 1; i <= pairs; ++i) {
        IKvPrjObjBase& cell = *cells[cells.size() - i];
        const CQuvStringW& photo = photos[photos.size() - i].path;
        reportProgress(u"IDD_FILL_USERPHOTO_FILENAME", photo);
        cell.SetLayerFileName(photo, 1);
        // A locked frame was copied with its lock and its own photo.
        if (!shows(cell, photo)) return false;
        reportProgress(u"IDD_FILLPHOTO_FACEDETECT", photo);
        if (alignment) PH::AlignLayer2Mask(cell.GetUserImgObj(), alignment);
    }
    if (!install(page)) return false;
    // Logged only once the page is in place, since a refused layout has left nothing out.
    for (size_t i = 0; i < photos.size() - pairs; ++i) logLeftOut(photos[i].path, "the layout has no cell for it");
    return true;
}

// Only a single photo in a cell of another shape has an edge to be aligned to.
uint32_t CKvPrjSmartPhotoLayoutObj::alignmentFor(const Photos& photos) {
    const bool computed = s_IsSmartPhotoLayout(GetLayoutAlgorithm()) && !IsThemeLayout() && !IsSmartManualMode();
    return computed && !IsBkgMode() && wantsOneFullCell(photos) ? GetPropInt(u"AutoAlign", 0) : 0;
}

// Quick mode notes the photos on an empty page. Whoever looks at the cells first has them laid out.

#include "Kv4Prj/layout/area/area.h"
#include "foundation/locks.h"
#include "foundation/wide_string.h"

using namespace ProjectEngine;

bool CKvPrjSmartPhotoLayoutObj::noteForLater(const Photos& photos) {
    // Works on a copy, so the present page stays as it is until the notes are complete.
    const auto page = adopt(PH::CopyPePage(GetPhotoLayoutPePage()));
    if (!page) return false;
    PH::RemovePePageObjs(page);
    const auto notes = wrapPage(page);
    notes->SetPropInt(u"fcount", countOf(photos));
    for (int32_t i = 0; i < countOf(photos); ++i) {
        notes->SetPropString(MWFormat(u"fn%d", i), photos[i].path);
        // A first photo of 150 x 100 becomes fs0 = "150,100", which notedPhotos reads back as left
        // and top.
        notes->SetPropString(MWFormat(u"fs%d", i), MWFormat(u"%d,%d", photos[i].cx, photos[i].cy));
    }
    return install(page, false);
}

IKvPrjObjSmartPhotoLayout::Photos CKvPrjSmartPhotoLayoutObj::notedPhotos() {
    const auto notes = cellPage();
    Photos photos;
    // The count comes from the file.
    for (int32_t i = 0, count = notes->GetPropInt(u"fcount", 0); i < count; ++i) {
        const CQuvStringW path = notes->GetPropString(MWFormat(u"fn%d", i));
        // A count larger than the notes ends at the first missing path.
        if (path.IsEmpty()) break;
        __tag_rect size{};
        CKV4StrTool::Str2Rect(notes->GetPropString(MWFormat(u"fs%d", i)), size);
        photos.push_back({path, size.left, size.top});
    }
    return photos;
}

int32_t CKvPrjSmartPhotoLayoutObj::PrepareForOut() {
    const CLockCri lock(CPeOperateCri::GetCri());
    // Asked under the lock, so that two threads do not lay out the same notes at once. Zero also
    // means that there was nothing left to do.
    if (isPrepared() || !_AddImageFiles(notedPhotos())) return 0;
    SetQuickMode(0);
    return 1;
}

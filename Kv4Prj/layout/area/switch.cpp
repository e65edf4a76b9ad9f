// Switching to another layout. Some layouts show the first photo behind the cells, as the page's background: it moves
// there, and back among the photos when a layout without a background follows.

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/layout/area/area.h"

using namespace ProjectEngine;

namespace {

CKVAutoPtr<IKvPrjObjBase> backgroundOf(IKv4PrjPage& page, bool right) {
    IKvPrjObjBase* second = nullptr;
    auto first = adopt(page.QueryBgSpreadObjEx(&second));
    auto last = adopt(second);
    return right ? last : first;
}

int32_t cellsOn(IPage* page) {
    HeldObjects cells;
    return wrapPage(page)->QueryUserImgObjs(cells);
}

// Shows the photo behind the page, or takes the one away that is there. The old background stays whole for undo nodes.
bool changeBackground(IKv4PrjPage& page, const CQuvStringW& photo, bool right) {
    IObject* holder = page.GetBackgroundPlObj();
    if (!holder) return false;
    const auto old = share(PH::GetPlPage(holder));
    if (!holder->SetPLPage(adopt(PH::CopyPePage(old)))) return false;
    if (!KVPRJ::SetBackground4KVPageEx(&page, nullptr, photo.IsEmpty() ? nullptr : photo, nullptr, right)) {
        holder->SetPLPage(old);
        return false;
    }
    if (IObject* background = objectOf(backgroundOf(page, right))) background->Enable(true);
    return true;
}

}  // namespace

int32_t CKvPrjSmartPhotoLayoutObj::ApplLayoutAlgorithm(const CQuvStringW& id, int32_t) {
    return switchTo(id, CKV4StrTool::EqualI(id, GetLayoutAlgorithm()), [&](const Photos& photos) {
        if (IsBkgMode()) return _QueryLayoutPePageForImgs(photos);
        return photos.empty() ? CKVAutoPtr<IPage>() : pageOfLayout(id, shapesOf(photos), GetFrSize());
    });
}

int32_t CKvPrjSmartPhotoLayoutObj::ApplPLLayoutPage(IPage* page) {
    const CQuvStringW id = GetLayoutAlgorithm();
    return switchTo(id, !id.IsEmpty(), [&](const Photos&) { return share(page); });
}

template <class NewPage>
int32_t CKvPrjSmartPhotoLayoutObj::switchTo(const CQuvStringW& id, bool isCurrent, NewPage newPage) {
    IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr();
    IPage* outermost = PH::GetPage(GetPeObj());
    if (!layouts || !outermost) return 0;
    Photos photos;
    GetImageFiles(photos);

    const auto page = adopt(CreateKv4Page(outermost));
    const bool right = isInRightHalf(*this);
    const auto background = backgroundOf(*page, right);
    const bool wantsPhoto = layouts->GetLayoutAttribute(id, kLayoutPhotoAsBackground);
    const bool hasPhoto = background && background->IsUserImg() && !background->IsUserImgDemo();
    if (wantsPhoto == hasPhoto && isCurrent) return 1;

    bool changesBackground = hasPhoto && !wantsPhoto;
    SUBFRAME_FILE_NODE moved;
    if (changesBackground && (!IsBkgMode() || photos.empty()) && s_GetKvPrjObjsFileCell(background, moved))
        photos.push_back(std::exchange(moved, {}));
    if (wantsPhoto && !hasPhoto && photos.size() > (IsBkgMode() ? 1 : 0)) {
        changesBackground = true;
        moved = photos.front();
        photos.erase(photos.begin());
    }

    const auto cells = newPage(photos);
    // Nobody could take the photos back that found no cell.
    if (cellsOn(cells) < countOf(photos)) return 0;
    wrapPage(cells)->SetPropString(u"LayoutID", id);

    const auto old = share(GetPhotoLayoutPePage());
    const CQuvStringW oldId = GetLayoutAlgorithm();
    // The frames of the new cells go by it.
    SetLayoutAlgorithm(id);
    const bool replaced = ReplaceContent(cells, nullptr, &photos, !changesBackground);
    wrapPage(old)->SetPropString(u"LayoutID", oldId);
    if (!replaced) return 0;
    SetLayoutAlgorithm(id);
    SetSmartManualMode(0);
    if (!changesBackground || changeBackground(*page, moved.path, right)) return 1;
    GetPeObj()->SetPLPage(old);
    return 0;
}

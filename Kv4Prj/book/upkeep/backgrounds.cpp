// The picture behind a page, or behind each half of a spread.

#include <algorithm>

#include "Kv4Prj/book/page/photo_areas.h"

using namespace ProjectEngine;

namespace {

constexpr uint8_t kOpaque = 255;
// About half of full opacity: 129 of 255.
constexpr uint8_t kFaded = 129;

// The order matters, as each test relies on the one before it. The lock asked for is that of the
// page the background goes into, which need not be the page itself.
bool takesBackground(IKv4PrjPage* page) {
    return page && page->GetPePage() && !page->AutoGetBgPage()->IsLocked() && logoFlagOf(*page) == kOrdinaryPage;
}

CKVAutoPtr<IKvPrjObjBase> newBackground() { return wrapOuter(adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj())); }

// The rectangle comes first, then the opacity. The result is 1 whatever the two steps return.
int32_t refresh(IKv4PrjPage* page) {
    page->UpdateKvBkgObjRect();
    KVPRJ::UpdateKvUserBkgObjOpacity(page);
    return 1;
}

// Having no background, or only one for the right half, counts as success, since there is nothing
// on the left to take away.
int32_t removeLeftBackground(IKv4PrjPage& page) {
    const auto old = adopt(page.QueryBgSpreadObj());
    return !old || isInRightHalf(*old) || page.RemoveObj(old);
}

// The page's own id wins. Only if it is empty does the application's current project supply one,
// and without an application or a project the result stays empty.
CQuvStringW storedId(IKv4PrjPage& page, bool right) {
    const CQuvStringW own = page.GetPropString(right ? u"Page_BKG_ID2" : u"Page_BKG_ID");
    IKv4Prj* project = GetAppFrameWork() ? GetAppFrameWork()->GetCurPrj() : nullptr;
    return own.IsEmpty() && project ? propertyOf(*project, right ? u"BK_BKGID2" : u"BK_BKGID") : own;
}

bool hasPhotos(IKvPrjObjSmartPhotoLayout* area) { return area && area->GetSubObjCount() > 0; }

// As the only area of a spread does.
bool crossesFold(IKv4PrjPage& page, IKvPrjObjSmartPhotoLayout* area) {
    constexpr double kRounding = 3;
    const double fold = page.GetFullSize().cx / 2.0;
    tagDRECT bounds{};
    // Both sides of the fold need more than 3 units. With the fold at 2400, an area from 100 to
    // 4700 crosses it, while one from 100 to 2402 reaches over by 2 and does not.
    return area && area->GetPeObj()->GetDBoundRect(&bounds) &&
           std::min(fold - bounds.left, bounds.right - fold) > kRounding;
}

// Only a user's own photo is faded; a designer's background keeps its opacity.
void fadeUserPhoto(IKvPrjObjBase* background, bool faded) {
    if (background && background->IsUserImg()) KVPRJ::_UpdateKvUserBkgObjOpacity(background, faded);
}

}  // namespace

// Takes the first source that works: an existing photo file, then the given object, then the id.
// With none of them the left background is removed. The reference to the given object is taken
// over at once, so it is released on an early return too.
int32_t KVPRJ::SetBackground4KVPage(IKv4PrjPage* page, IKvPrjObjBase* given, const char16_t* photo,
                                    const char16_t* id) {
    auto background = adopt(given);
    if (!takesBackground(page)) return 0;
    if (photo && filetool::IsFileExist(photo)) {
        background = newBackground();
        if (!page->InsertBgSpreadObj(background, 1)) return 0;
        // The photo is shown only once the object has been accepted on the page.
        showUserPhoto(*background, photo);
        return refresh(page);
    }
    if (!background) {
        // Runs before the id is stored, because an empty id is looked up in the very property that
        // the next line overwrites.
        background = adopt(CreateBkgFromGUID(page, id, 0));
        page->SetPropString(u"Page_BKG_ID", id);
    }
    if (!background) return removeLeftBackground(*page);
    return page->InsertBgSpreadObj(background, 0) && refresh(page);
}

// Chooses its source in the same order as the left side, but puts the object into the background
// page itself. If no source gives an object, the old right background is still removed.
int32_t KVPRJ::SetRBackground4KVPage(IKv4PrjPage* page, IKvPrjObjBase* given, const char16_t* photo,
                                     const char16_t* id) {
    auto background = adopt(given);
    if (!takesBackground(page) || !page->CanAddObjs()) return 0;
    const bool fromPhoto = photo && filetool::IsFileExist(photo);
    if (fromPhoto) {
        background = newBackground();
        if (!background) return 0;
    } else if (!background) {
        // Only a real id is stored, so a call without one leaves the remembered id for the lookup
        // below.
        if (id && *id) page->SetPropString(u"Page_BKG_ID2", id);
        background = adopt(CreateBkgFromGUID(page, id, 1));
    }

    IPage* target = page->AutoGetBgPage();
    const Backgrounds old = backgroundsOf(*page);
    // Has to go before the index of the left one is read below, since its removal can shift that
    // index.
    if (old.right) target->RemoveObject(old.right->GetPeObj());
    if (IObject* object = objectOf(background)) {
        target->InsertObject(PH::GetPeObjIndex(target, objectOf(old.left)) + 1, object);
        if (fromPhoto) showUserPhoto(*background, photo);
        markAsRightHalf(*background);
        // Only where the page can hold more than one background does the mode change to one for
        // each half.
        if (page->GetSupportBgSpreadCount() > 1) page->SetPropInt(u"BgSpreadMode", kBgBothHalves);
        // Users can pick their own photo or its demo, but no other background.
        object->Enable(background->IsUserImg() || background->IsUserImgDemo());
    }
    return refresh(page);
}

// The right half is chosen only while the spread isn't covered by one background; otherwise the
// photo replaces that one. The object and the id passed in are not used.
int32_t KVPRJ::SetBackground4KVPageEx(IKv4PrjPage* page, IKvPrjObjBase*, const char16_t* photo, const char16_t*,
                                      int32_t right) {
    if (page && right && spreadModeOf(*page, backgroundsOf(*page)) != kBgWholeSpread)
        return SetRBackground4KVPage(page, nullptr, photo, nullptr);
    return SetBackground4KVPage(page, nullptr, photo, nullptr);
}

// The caller owns the returned reference, as Detach gives it up here and both callers adopt it.
// The result is null when neither the given nor the stored id leads to an object.
IKvPrjObjBase* KVPRJ::CreateBkgFromGUID(IKv4PrjPage* page, const char16_t* givenId, int32_t right) {
    CQuvStringW id = givenId;
    if (id.IsEmpty() && page) id = storedId(*page, right);
    const auto object = adopt(id.IsEmpty() ? nullptr : CKv4PrjFactory::GetInst()->CreatePeObjByContentID(id));
    if (!object) return nullptr;
    object->SetIdentifier("bgSpread");
    return wrapOuter(object).Detach();
}

int32_t KVPRJ::UpdateKvBkgObjRect(IKvPrjObjBase* background) {
    return background && CPETransInfoHelper::FitoutObjInPage(background->GetPeObj(), kFitWholePage, nullptr);
}

// Fades a user's background where photos lie over it. Returns 0 only if there is no page or no
// background, and 1 even when no opacity had to change.
int32_t KVPRJ::UpdateKvUserBkgObjOpacity(IKv4PrjPage* page, IKvPrjObjSmartPhotoLayout*) {
    const Backgrounds backgrounds = page ? backgroundsOf(*page) : Backgrounds{};
    if (!backgrounds.first()) return 0;
    const PhotoAreas areas = photoAreasOf(*page);
    // A single area across the fold stands for the right half as well, so its photos fade both
    // backgrounds.
    const auto& overRight = !areas.second && crossesFold(*page, areas.first) ? areas.first : areas.second;
    // This property of the first area asks for fading even while the areas are empty, and it holds
    // for both halves.
    const bool always = areas.first && areas.first->GetPropInt(u"PLBkgOpacity", 0);
    const bool left = always || hasPhotos(areas.first), right = always || hasPhotos(overRight);
    if (spreadModeOf(*page, backgrounds) == kBgWholeSpread) {
        // One background lies behind both halves, so photos on either are enough.
        fadeUserPhoto(backgrounds.first(), left || right);
    } else {
        fadeUserPhoto(backgrounds.left, left);
        fadeUserPhoto(backgrounds.right, right);
    }
    return 1;
}

// Returns 0 when nothing is done: without an object, with BGOpaModify set, or when the opacity is
// right already. This keeps repeated updates from touching the object.
int32_t KVPRJ::_UpdateKvUserBkgObjOpacity(IKvPrjObjBase* background, int32_t faded) {
    IObject* object = objectOf(background);
    const uint8_t opacity = faded ? kFaded : kOpaque;
    if (!object || background->GetPropInt(u"BGOpaModify", 0) || object->GetOpacity() == opacity) return 0;
    const LocksLifted free(object);
    // Both guards last until SetOpacity has returned, and they end in reverse order, so the one
    // for the parent goes before the one for the locks.
    const CTmpRemovePeObjFromParent outside(object);
    object->SetCanChgOpacity(true);
    return object->SetOpacity(opacity);
}

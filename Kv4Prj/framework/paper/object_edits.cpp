#include "Kv4Prj/framework/paper/object_edits.h"

#include <algorithm>
#include <span>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

// Empty cells, and all texts: the words are each book's own. Only a designer's copyright line would be emptied, since
// each new cover gets the user's name there.
bool waitsForUser(IKvPrjObjBase& object) {
    if (isKind(&object, kKindText)) return !isNamed(*object.GetPeObj(), "Copyright");
    return whosePicture(object) == PictureOf::Nobody;
}

// Groups and photo areas lock each object in them instead, so that one of these can be free.
void unlockAround(IObject* object) {
    if (IObject* group = PH::GetOwner(object)) {
        unlockAround(group);
        return moveLockInside(*group);
    }
    IPage* page = PH::GetFPage(object);
    IObject* area = lend(page->RetainPLObject());
    if (!area) return;
    unlockAround(area);
    if (area->IsLockFlagOn()) page->Lock(true);
    area->Lock(false);
    moveLockInside(*page);
}

void unlock(IKvPrjObjBase& wrapper) {
    IObject* object = wrapper.GetPeObj();
    PH::Objects parts = {object};
    PH::EnumSubObjs(object, parts, true);
    unlockAround(object);
    for (IObject* part : parts) part->Lock(false);
}

using PagePtr = CKVAutoPtr<IKv4PrjPage>;

std::vector<PagePtr> innerPagesOf(IKv4Prj& design) {
    std::vector<PagePtr> pages;
    for (int32_t index = 0; index < design.GetKvPageCount(); ++index)
        if (PagePtr page = adopt(design.QueryKvPage(index)); IsBookInnerPage(page->GetPePage())) pages.push_back(page);
    return pages;
}

// Where none of the pages takes a photo, the designer has locked them as a whole, and not one of them for a reason.
void openIfAllAreLocked(std::span<const PagePtr> pages) {
    const auto takeNoPhoto = [&pages] {
        return std::ranges::all_of(pages, [](const auto& page) { return openCellsOf(*page).empty(); });
    };
    // One page may be locked by itself, among others whose cells are.
    int32_t moreLockedThanNot = 0;
    for (const auto& page : pages)
        if (!cellsOf(*page).empty()) moreLockedThanNot += page->IsLocked() ? 1 : -1;
    if (moreLockedThanNot > 0 && takeNoPhoto())
        for (const auto& page : pages) page->Lock(0);
    if (takeNoPhoto())
        for (const auto& page : pages)
            for (const auto& cell : cellsOf(*page)) unlock(*cell);
}

}  // namespace

CKVAutoPtr<IObject> addImageObject(IKv4PrjPage& page) {
    IKv4PrjFactory* factory = objectFactory();
    auto object = adopt(factory ? factory->CreateImgObj() : nullptr);
    if (object && !page.GetPePage()->InsertObject(-1, object)) object.release();
    return object;
}

void showOnlyColour(IObject& object, uint32_t colour) {
    object.UsePadding(true);
    object.Enable(false);
    object.SetPadding(colour);
    PH::SetPeLayerFileName(&object, u"", true);
}

void markThemePage(IPage* page, bool designed) {
    if (!page) return;
    const auto wrapper = adopt(CreateKv4BasePrjPage());
    wrapper->Attach(page);
    wrapper->SetPropInt(u"themepage", designed);
}

void moveLockInside(IElement& parent) {
    for (int32_t index = 0; parent.IsLockFlagOn() && index < parent.GetObjectCount(); ++index)
        adopt(parent.RetainSubObject(index))->Lock(true);
    parent.Lock(false);
}

void unlockForUser(IKv4PrjPage& page) {
    KvObjectList objects;
    page.QueryImgTxtObjs(objects);
    for (const auto& wrapper : adoptAll(objects)) {
        if (!waitsForUser(*wrapper)) continue;
        const bool hasDesignersWords = wrapper->GetLocked() && !wrapper->GetPeObj()->BePlaceholder();
        unlock(*wrapper);
        if (hasDesignersWords && isKind(wrapper, kKindText)) wrapper->SetPropInt(kDesignersWordsKey, 1);
    }
}

void unlockForUser(IKv4Prj& design) {
    const std::vector<PagePtr> pages = innerPagesOf(design);
    for (const PagePtr& page : pages) unlockForUser(*page);
    openIfAllAreLocked(pages);
}

void openBetweenEnds(IKv4Prj& design) {
    const std::vector<PagePtr> pages = innerPagesOf(design);
    if (pages.size() > 2) openIfAllAreLocked(std::span(pages).subspan(1, pages.size() - 2));
}

/*
 * Turns flat pages into pages whose objects lie in a background and a foreground holder, each a
 * picture-layout object that shows a page of its own. The template entry points send pages through
 * prepare, which renames photo areas and marks the enabled objects, and then splits the page with
 * SperateFgAndBg unless it has a hard cover's texture. The renaming has to come before the split,
 * which sorts objects by name. PreProcessDesign stands apart: it settles locks and page names and
 * splits nothing.
 */
#include "Kv4Prj/book/upkeep/template_pages.h"

#include "Kv4Prj/book/page/plain_page.h"
#include "Kv4Prj/book/upkeep/ratio_range.h"

using namespace ProjectEngine;

namespace {

constexpr std::string_view kBackgroundSuffix = "--bg";

struct Preparation {
    bool freesFrames;
    bool unclipsPhotoAreas;
};

// Keeps the "--bg" suffix, by which the split recognises a background object: "picturelayout--bg"
// becomes "photoslayout--bg" here, and "photoslayout" once takeIntoBackground has sorted it.
void nameAsPhotoArea(IObject& object, bool unclips) {
    const bool behind = isNamed(object, "picturelayout--bg");
    if (!object.BePLObject() || !(behind || isNamed(object, "picturelayout"))) return;
    const LocksLifted free(&object);
    object.SetIdentifier(behind ? "photoslayout--bg" : "photoslayout");
    if (unclips) object.SetPLObjClipType(kPLNotClipped);
}

// Frames that have an owner or sub-objects keep the gestures they came with.
void freeFrame(IObject* object) {
    if (isNamed(*object, "fr") && !PH::GetOwner(object) && object->GetObjectCount() == 0) allowGestures(object, true);
}

void prepare(IPage* page, Preparation how) {
    std::vector<IObject*> objects;
    PH::EnumSubObjsEx(page, objects, PH::kEnumRecursive | PH::kEnumEnabled);
    double narrowest = 0, widest = 0;
    const bool hasDesignSizes = PH::CalPageMinMaxRatio(page, narrowest, widest);
    for (IObject* object : objects) {
        nameAsPhotoArea(*object, how.unclipsPhotoAreas);
        if (how.freesFrames) freeFrame(object);
        const auto wrapper = wrapPlainly(object);
        wrapper->SetPropInt(u"tplObj", 1);
        // The two ratios count only when the page has design sizes. Locked objects get no range.
        if (hasDesignSizes && !wrapper->GetLocked()) widenRatioRange(*wrapper, narrowest, widest);
    }
    // The texture of a hard cover lies on the sheet itself, where each new paper fits it anew.
    if (!PH::FindObjByID(page, "objCover")) KPIG::SperateFgAndBg(page);
}

bool keepsFramesFixed(IProject* document) {
    constexpr MODULE_ID kModuleWithFixedFrames = 93;
    // Framework and module may both be missing; then the document's property decides alone.
    IKv4Module* module = GetAppFrameWork() ? GetAppFrameWork()->GetCurModule() : nullptr;
    return CPEPropertyWrapper(document).GetPropertyInt(u"EnableFrame", 0) != 0 ||
           (module && module->GetID() == kModuleWithFixedFrames);
}

// Two grounds side by side share a spread. The left one comes first, and the mark tells the right one also when it is
// alone or lies on other paper.
void settleHalves(IPage& page) {
    std::vector<IObject*> grounds;
    PH::EnumPageObjs(&page, grounds);
    std::erase_if(grounds, [](IObject* object) { return !isNamed(*object, "bg"); });
    if (grounds.size() != 2) return;
    IObject *left = grounds[0], *right = grounds[1];
    const bool inOrder = contentRect(left).left <= contentRect(right).left;
    if (!inOrder) std::swap(left, right);
    // Grounds from 0 to 100 and 100 to 200 are halves, as 100 lies before the right one's centre
    // at 150. Two that both cover 0 to 200 are stacked, and stay untouched.
    if (contentRect(left).right >= centerOf(contentRect(right)).x) return;
    if (!inOrder) page.ChangeSubObjectZOrder(page.GetSubObjectIndex(left), page.GetSubObjectIndex(right));
    markAsRightHalf(*wrapPlainly(right));
}

// Gives an object of the background its name there. False for any other.
bool takeIntoBackground(IObject& object, int32_t index) {
    if (isNamed(object, "bg")) {
        // Only the page's lowest object becomes the spread. A second ground, such as the right
        // half, goes to the background too but remains "bg".
        if (index == 0) object.SetIdentifier("bgSpread");
        return true;
    }
    std::string name = object.GetIdentifier();
    if (!CKV4StrTool::IsStrHasSuffix(name.c_str(), kBackgroundSuffix.data())) return false;
    name.resize(name.size() - kBackgroundSuffix.size());
    object.SetIdentifier(name.c_str());
    return true;
}

// Blank pages of a cover come with a background holder that shows nothing. Left there, it would gain a twin each time
// that the book is opened.
void removeBareBackgroundHolder(IPage& page) {
    IObject* holder = PH::FindObjByID(&page, "background");
    if (holder && holder->BePLObject() && !PH::GetPlPage(holder)) page.RemoveObject(holder);
}

bool addBackgroundHolder(IPage& page, IObject* spread) {
    const auto holder = adopt(KPIG::s_CreatePlObjFromPage(&page));
    if (!holder) return false;
    holder->SetIdentifier("background");
    IPage* background = PH::GetPlPage(holder);
    // The holder shows a full copy of the page, so the copy is emptied before the spread goes in.
    PH::RemovePePageObjs(background);
    background->InsertObject(0, spread);
    // The bare holder has the same name as the new one, so it goes before the new one is inserted;
    // later the search could find the wrong one.
    removeBareBackgroundHolder(page);
    return page.InsertObject(0, holder);
}

CKVAutoPtr<IObject> newHolder(const char* name) {
    auto holder = adopt(CKv4PrjFactory::GetInst()->CreatePictureLayoutObj());
    if (holder) holder->SetIdentifier(name);
    return holder;
}

bool addBothHolders(IPage& page) {
    // Both holders are made before an object leaves the page, so that a failure here leaves it
    // unchanged.
    const auto backgroundHolder = newHolder("background"), foregroundHolder = newHolder("foreground");
    if (!backgroundHolder || !foregroundHolder) {
        BOOK_LOG("SperateFgAndBg pBgPlObj == NULL");
        return false;
    }
    // Works with indexes in the page, so it must run while the objects are still there.
    settleHalves(page);
    std::vector<CKVAutoPtr<IObject>> objects;
    while (auto lowest = adopt(page.RemoveObjectRetain(0))) objects.push_back(std::move(lowest));
    // Copied while the page is empty, so neither copy starts with objects.
    const auto background = adopt(PH::CopyPePage(&page)), foreground = adopt(PH::CopyPePage(&page));
    // The objects were taken from the bottom up and are appended in that order, which keeps the
    // stacking within each part.
    for (int32_t i = 0; i < countOf(objects); ++i)
        (takeIntoBackground(*objects[i], i) ? background : foreground)->InsertObject(-1, objects[i]);
    backgroundHolder->SetPLPage(background);
    foregroundHolder->SetPLPage(foreground);
    page.InsertObject(0, backgroundHolder);
    page.InsertObject(-1, foregroundHolder);
    BOOK_LOG("SperateFgAndBg end");
    return true;
}

// An empty range has first behind last, and then has() is false for its own first.
struct PageRange {
    int32_t first, last;
    bool has(int32_t index) const { return first <= index && index <= last; }
};

// From the first page that is an inner one by its name to the last. Without any, they are all that are no covers.
PageRange rangeOfInnerPages(IProject& design) {
    // Only the two ends are tested. If pages 1 and 3 of five are inner ones, the range is 1 to 3,
    // and page 2 belongs to it whatever its name. If none of three is, first runs to 3 while last
    // stays 2.
    const auto rangeOf = [&design](auto isInner) {
        PageRange range = {0, design.GetPageCount() - 1};
        while (range.has(range.first) && !isInner(PH::GetSubPage(&design, range.first))) ++range.first;
        while (range.has(range.last) && !isInner(PH::GetSubPage(&design, range.last))) --range.last;
        return range;
    };
    const PageRange named = rangeOf(IsBookInnerPage);
    return named.has(named.first) ? named : rangeOf([](IPage* page) {
        return BookPageTypeOf(page) == kPageTypeInner && !nameBegins(page, "Cover");
    });
}

void nameAsInnerPage(IPage& page) {
    const LocksLifted free(&page);
    page.SetIdentifier(("Page" + std::string(page.GetIdentifier())).c_str());
}

}  // namespace

void KPIG::PreProcessDesign(IProject* document) {
    // Found before the loop renames pages, as the names decide the range.
    const PageRange inner = rangeOfInnerPages(*document);
    const bool wasLocked = document->IsLockFlagOn();
    document->Lock(false);
    for (int32_t i = 0; i < document->GetPageCount(); ++i) {
        IPage* page = PH::GetSubPage(document, i);
        // The project's lock is lifted as a whole and handed to the pages outside the range.
        if (wasLocked && !inner.has(i)) page->Lock(true);
        if (IsBookInnerPage(page) || BookPageTypeOf(page) != kPageTypeInner) continue;
        // What gets here is an inner page by type but not by name. Within the range "May" becomes
        // "PageMay"; outside it the page keeps its name and is logged.
        if (inner.has(i))
            nameAsInnerPage(*page);
        else
            ZEL_LOG(LogPriority::Error, "template_mgr", "\"%s\" is no page of the book: such names begin with \"Page\"",
                    page->GetIdentifier());
    }
}

void KPIG::PreProcessTemplatePrj(IProject* document) {
    BOOK_LOG("PreProcessTemplatePrj");
    if (!document) return;
    // A whole document leaves the photo areas' clipping alone and may keep its frames fixed; a
    // single page has both released.
    const Preparation how{.freesFrames = !keepsFramesFixed(document), .unclipsPhotoAreas = false};
    for (int32_t i = 0; i < document->GetPageCount(); ++i) prepare(PH::GetSubPage(document, i), how);
    BOOK_LOG("PreProcessTemplatePrj end");
}

void KPIG::PreProcessTemplatePage(IPage* page) {
    if (page) prepare(page, {.freesFrames = true, .unclipsPhotoAreas = true});
}

int32_t KPIG::SperateFgAndBg(IPage* page) {
    BOOK_LOG("SperateFgAndBg ");
    CKv4PrjPage wrapper(nullptr, page);
    // A page that already has a background holder is left alone, so a second run does not split it
    // again.
    if (!page || wrapper.GetBackgroundPage()) return 0;
    const LocksLifted free(page);
    if (!wrapper.GetForegroundPage()) return addBothHolders(*page);
    // The temporary reference to the spread lasts until the whole statement is done, and so covers
    // the call.
    return addBackgroundHolder(*page, objectOf(adopt(wrapper.QueryBgSpreadObj())));
}

IObject* KPIG::s_CreatePlObjFromPage(IPage* page) {
    BOOK_LOG("s_CreatePlObjFromPage");
    auto holder = adopt(page ? CKv4PrjFactory::GetInst()->CreatePictureLayoutObj() : nullptr);
    const auto copy = adopt(holder ? PH::CopyPePage(page) : nullptr);
    // Detach hands the one reference to the caller. On a failure the local pointers release what
    // was made, and the log tells a missing page (1) from a failed step (2).
    if (copy && holder->SetPLPage(copy)) return holder.Detach();
    BOOK_LOG("s_CreatePlObjFromPage end return NULL %d", page ? 2 : 1);
    return nullptr;
}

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

bool renamePhotoArea(IObject& object) {
    if (!object.BePLObject()) return false;
    if (isNamed(object, "picturelayout")) return object.SetIdentifier("photoslayout");
    return isNamed(object, "picturelayout--bg") && object.SetIdentifier("photoslayout--bg");
}

void freeFrame(IObject* object) {
    if (!isNamed(*object, "fr") || PH::GetOwner(object) || object->GetObjectCount() > 0) return;
    ITransform* placement = CPETransInfoHelper::GetPeTrans(object);
    placement->SetCanMove(true);
    placement->SetCanResize(true);
    placement->SetCanRotate(true);
}

void prepare(IPage* page, Preparation how) {
    std::vector<IObject*> objects;
    PH::EnumSubObjsEx(page, objects, PH::kEnumRecursive | PH::kEnumEnabled);
    double narrowest = 0, widest = 0;
    const bool hasDesignSizes = PH::CalPageMinMaxRatio(page, narrowest, widest);
    for (IObject* object : objects) {
        if (renamePhotoArea(*object) && how.unclipsPhotoAreas) object->SetPLObjClipType(kPLNotClipped);
        if (how.freesFrames) freeFrame(object);
        const auto wrapper = wrapPlainly(object);
        wrapper->SetPropInt(u"tplObj", 1);
        if (hasDesignSizes && !wrapper->GetLocked()) widenRatioRange(*wrapper, narrowest, widest);
    }
    KPIG::SperateFgAndBg(page);
}

bool keepsFramesFixed(IProject* document) {
    constexpr MODULE_ID kModuleWithFixedFrames = 93;
    IKv4Module* module = GetAppFrameWork() ? GetAppFrameWork()->GetCurModule() : nullptr;
    return CPEPropertyWrapper(document).GetPropertyInt(u"EnableFrame", 0) != 0 ||
           (module && module->GetID() == kModuleWithFixedFrames);
}

CKVAutoPtr<IObject> holderWithCopy(IPage* page, const char* name) {
    auto holder = adopt(KPIG::s_CreatePlObjFromPage(page));
    if (holder) holder->SetIdentifier(name);
    return holder;
}

void removeAt(IPage& page, int32_t index) { adopt(page.RemoveObjectRetain(index)); }

// Gives an object of the background its name there. False for any other.
bool takeIntoBackground(IObject& object, int32_t index) {
    if (isNamed(object, "bg")) {
        if (index == 0) object.SetIdentifier("bgSpread");
        return true;
    }
    std::string name = object.GetIdentifier();
    if (!CKV4StrTool::IsStrHasSuffix(name.c_str(), kBackgroundSuffix.data())) return false;
    name.resize(name.size() - kBackgroundSuffix.size());
    object.SetIdentifier(name.c_str());
    return true;
}

bool addBackgroundHolder(IPage& page, IObject* spread) {
    const int32_t spreadIndex = PH::GetPeObjIndex(&page, spread);
    const auto holder = holderWithCopy(&page, "background");
    if (!holder) return false;
    IPage& background = *PH::GetPlPage(holder);
    for (int32_t i = background.GetObjectCount() - 1; i >= 0; --i)
        if (i != spreadIndex) removeAt(background, i);
    if (spreadIndex >= 0) removeAt(page, spreadIndex);
    return page.InsertObject(0, holder);
}

bool addBothHolders(IPage& page) {
    const auto backgroundHolder = holderWithCopy(&page, "background");
    const auto foregroundHolder = holderWithCopy(&page, "foreground");
    if (!backgroundHolder || !foregroundHolder) {
        BOOK_LOG("SperateFgAndBg pBgPlObj == NULL");
        return false;
    }
    IPage& background = *PH::GetPlPage(backgroundHolder);
    IPage& foreground = *PH::GetPlPage(foregroundHolder);
    for (int32_t i = background.GetObjectCount() - 1; i >= 0; --i)
        removeAt(takeIntoBackground(*PH::GetSub(&background, i), i) ? foreground : background, i);
    PH::RemoveSubObjs(&page);
    page.InsertObject(0, backgroundHolder);
    page.InsertObject(-1, foregroundHolder);
    BOOK_LOG("SperateFgAndBg end");
    return true;
}

}  // namespace

void KPIG::PreProcessTemplatePrj(IProject* document) {
    BOOK_LOG("PreProcessTemplatePrj");
    if (!document) return;
    const Preparation how{.freesFrames = !keepsFramesFixed(document), .unclipsPhotoAreas = false};
    for (int32_t i = 0; i < document->GetPageCount(); ++i) prepare(PH::GetSubPage(document, i), how);
    BOOK_LOG("PreProcessTemplatePrj end");
}

void KPIG::PreProcessTemplatePage(IPage* page) {
    if (page) prepare(page, {.freesFrames = true, .unclipsPhotoAreas = true});
}

int32_t KPIG::SperateFgAndBg(IPage* page) {
    BOOK_LOG("SperateFgAndBg ");
    // A locked page would let its objects go, and take no holder.
    if (!page || page->IsLocked()) return 0;
    CKv4PrjPage wrapper(nullptr, page);
    if (wrapper.GetBackgroundPage()) return 0;
    if (!wrapper.GetForegroundPage()) return addBothHolders(*page);
    return addBackgroundHolder(*page, objectOf(adopt(wrapper.QueryBgSpreadObj())));
}

IObject* KPIG::s_CreatePlObjFromPage(IPage* page) {
    BOOK_LOG("s_CreatePlObjFromPage");
    auto holder = adopt(page ? CKv4PrjFactory::GetInst()->CreatePictureLayoutObj() : nullptr);
    const auto copy = adopt(holder ? PH::CopyPePage(page) : nullptr);
    if (copy && holder->SetPLPage(copy)) return holder.Detach();
    BOOK_LOG("s_CreatePlObjFromPage end return NULL %d", page ? 2 : 1);
    return nullptr;
}

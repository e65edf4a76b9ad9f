// The settings of a photo area.

#include "Kv4Prj/layout/area/area.h"

#include "Kv4Prj/framework/module.h"

using namespace ProjectEngine;

IKvPrjObjSmartPhotoLayout* NewPhotoAreaWrapper(IObject* object) {
    return object ? new CKvPrjSmartPhotoLayoutObj(object) : nullptr;
}

IKVDesignLayoutMgr* s_GetDsgCntMgr() {
    IKv4PrjLib* library = GetPrjLibImp();
    return library ? library->GetLayoutMgr() : nullptr;
}

// Also false for an empty id or without a layout manager; IsEnumPhotoLayout therefore takes a
// nonempty id for an enumerated layout when there is no manager.
bool s_IsSmartPhotoLayout(const CQuvStringW& id) {
    IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr();
    return layouts && !id.IsEmpty() && layouts->GetLayoutAttribute(id, kLayoutSmart);
}

CKVAutoPtr<IKv4PrjPage> wrapPage(IPage* page) {
    auto wrapper = adopt(CreateKv4BasePrjPage());
    wrapper->Attach(page);
    return wrapper;
}

// The object must not be null, which NewPhotoAreaWrapper checks. Wrapping is not a mere look: it
// sets the object's selection type.
CKvPrjSmartPhotoLayoutObj::CKvPrjSmartPhotoLayoutObj(IObject* object) : CKvObjWithoutFiles(object) {
    object->SetPLObjSelType(kSelectInsidePL);
}

CKVAutoPtr<IKv4PrjPage> CKvPrjSmartPhotoLayoutObj::cellPage() { return wrapPage(GetPhotoLayoutPePage()); }

// Answers the page once: the flag is cleared here, so a second call gives null until SetEditSubObj
// turns it on again.
IPage* CKvPrjSmartPhotoLayoutObj::Actived() {
    if (!GetEditSubObj()) return nullptr;
    SetEditSubObj(0);
    return PH::GetPage(GetPeObj());
}

__tag_size CKvPrjSmartPhotoLayoutObj::GetSize() {
    __tag_size size{};
    GetPeObj()->GetPLSize(&size);
    return size;
}

// Without a page of cells it answers 0 and leaves the margin as it was.
int32_t CKvPrjSmartPhotoLayoutObj::GetMargin(__tag_rect& margin) {
    if (!GetPhotoLayoutPePage()) return 0;
    CKV4StrTool::Str2Rect(cellPage()->GetPropString(u"LayoutMargin"), margin);
    return 1;
}

int32_t CKvPrjSmartPhotoLayoutObj::SetMargin(const __tag_rect& margin) {
    CQuvStringW text;
    CKV4StrTool::Rect2Str(text, margin);
    return cellPage()->SetPropString(u"LayoutMargin", text);
}

CQuvStringW CKvPrjSmartPhotoLayoutObj::GetLayoutAlgorithm() {
    BOOK_LOG("CKvPrjSmartPhotoLayoutObj::GetLayoutAlgorithm");
    return cellPage()->GetPropString(u"LayoutID");
}

int32_t CKvPrjSmartPhotoLayoutObj::IsLayoutNeedUserImgBkg() {
    IKVDesignLayoutMgr* layouts = s_GetDsgCntMgr();
    const CQuvStringW id = GetLayoutAlgorithm();
    return layouts && !id.IsEmpty() ? layouts->GetLayoutAttribute(id, kLayoutPhotoAsBackground) : 0;
}

int32_t CKvPrjSmartPhotoLayoutObj::IsEnumPhotoLayout() {
    const CQuvStringW id = GetLayoutAlgorithm();
    return !id.IsEmpty() && !s_IsSmartPhotoLayout(id);
}

void CKvPrjSmartPhotoLayoutObj::setPrepared(bool prepared) {
    // A missing "dp" reads as prepared, so setting true on an object that never had it writes
    // nothing; only a real change touches the object's properties.
    if (prepared != isPrepared()) SetPropInt(u"dp", prepared);
}

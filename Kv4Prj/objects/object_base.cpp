// What all kinds of object have in common.

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/undo.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

constexpr char16_t kOwnPhotoKey[] = u"bUserDefineImg";

// The page's own holders do not count.
IObject* hostOf(IObject* object) {
    // For an object on the page inside a photo area this is the photo area. For one on an ordinary
    // page it is null.
    IPage* page = PH::GetFPage(object);
    IObject* host = page ? lend(page->RetainPLObject()) : nullptr;
    return host && !isNamed(*host, "foreground") && !isNamed(*host, "background") ? host : nullptr;
}

// Taking the question as a member pointer lets the three gestures share one null check. An object
// without a transform allows none of them.
bool allows(IObject* object, bool (ITransform::*gesture)()) {
    ITransform* transform = CPETransInfoHelper::GetPeTrans(object);
    return transform && (transform->*gesture)();
}

}  // namespace

// The result tells whether there is an object, not whether a file name was found.
int32_t IKvPrjObjBase::GetLayerFileName(CQuvStringW& path) {
    if (GetPeObj()) PH::GetPeLayerFileName(GetPeObj(), path);
    return GetPeObj() != nullptr;
}

int32_t IKvPrjObjBase::SetLayerFileName(const char16_t* path, int32_t) {
    const bool changed = PH::SetPeLayerFileName(GetPeObj(), path, true);
    // The mark is also brought up to date when nothing changed but the cell already shows this
    // file. If the file was not taken, the old mark stays, as it still describes the old picture.
    if (changed || CKV4StrTool::EqualI(layerFileOf(*this), path)) markOwnPhoto(GetPeObj(), path);
    return changed;
}

// The default of -1 keeps a missing mark apart from a stored 0.
int32_t ownPhotoMark(IObject* cell) { return CObjUserData(cell).GetPropertyInt(kPropertySection, kOwnPhotoKey, -1); }

void setOwnPhotoMark(IObject* cell, int32_t mark) {
    CObjUserData properties(cell);
    // Deleting on a negative value makes this the inverse of ownPhotoMark: a mark read as -1 and
    // set again leaves the cell without one.
    if (mark < 0)
        properties.Delete(kPropertySection, kOwnPhotoKey);
    else
        properties.SetPropertyInt(kPropertySection, kOwnPhotoKey, mark);
}

void markOwnPhoto(IObject* cell, const char16_t* file) {
    // The first test goes by the file's name, the second by its path. "trip/demo.jpg" passes both
    // and is marked, the placeholder itself fails the second, and "other.jpg" fails the first.
    const bool own = CKvPath::IsUserImgDemo(file) && !isPlaceholder(file);
    // Written only when the answer changes, so a cell that never needed a mark gets none. A mark
    // of 1 that no longer holds becomes 0 and is not deleted.
    if (own != hasOwnPhoto(cell)) setOwnPhotoMark(cell, own);
}

CQuvStringW photoToCopy(IKvPrjObjBase& cell) {
    const CQuvStringW file = layerFileOf(cell);
    // An empty cell yields an empty name, not the placeholder.
    return !file.IsEmpty() && whosePicture(cell) != PictureOf::User ? CKvPath::GetDemoPicFile() : file;
}

bool isPlaceholder(const char16_t* file) {
    CQuvStringW placeholder = CKvPath::GetDemoPicFile();
    // Either spelling of the path counts, as given or as completed by BuildExePath, and case does
    // not matter.
    return CKV4StrTool::EqualI(file, placeholder) || CKV4StrTool::EqualI(file, CKvPath::BuildExePath(placeholder));
}

void showUserPhoto(IKvPrjObjBase& cell, const char16_t* photo) {
    // The file goes in first, because the layer to be marked and fitted is looked up from the cell
    // afterwards.
    cell.SetLayerFileName(photo);
    ILayer* layer = PH::GetLayer(cell.GetUserImgObj());
    PH::MarkAsUserPhoto(layer);
    if (layer) layer->FitOut();
}

int32_t IKvPrjObjBase::GetMaskFileName(CQuvStringW& path) {
    if (GetPeObj()) PH::GetPEObjMaskFileName(GetPeObj(), path);
    return GetPeObj() != nullptr;
}

int32_t IKvPrjObjBase::SetMaskFileName(const char16_t* path) { return PH::SetPEObjMaskFileName(GetPeObj(), path); }
void IKvPrjObjBase::GetLayerOriFileName(CQuvStringW& path) { path = GetPropString(u"LayerOriFile"); }
void IKvPrjObjBase::SetLayerOriFileName(const char16_t* path) { SetPropString(u"LayerOriFile", path); }

int32_t IKvPrjObjBase::RemoveSubObj(IKvPrjObjBase* wrapper, IKVUndoRedoNode** undo) {
    IObject* parent = GetPeObj();
    IObject* child = objectOf(wrapper);
    // Only a direct child can be removed; a grandchild or the object itself gives 0.
    if (!parent || PH::GetOwner(child) != parent) return 0;
    auto change = adopt(undo ? new CKvSubObjsChangeUndoRedo(parent) : nullptr);
    // Begin and End have to enclose the detaching, so that the node knows the children before and
    // after it. If Detach fails, the node is dropped and the caller's pointer is left untouched.
    if (change) change->Begin();
    if (!parent->Detach(child)) return 0;
    if (change) change->End();
    // Hands the node's reference to the caller, who has to release it.
    if (undo) *undo = change.Detach();
    return 1;
}

IKvPrjObjBase* IKvPrjObjBase::QueryParent() {
    IObject* owner = PH::GetOwner(GetPeObj());
    // The owner comes first; only an object at the top of its page turns to the host of that page.
    // Without `outer` the answer is this very parent and not a group further out.
    return CreateKv4PrjObj(owner ? owner : hostOf(GetPeObj()), false);
}

IKv4PrjPage* IKvPrjObjBase::QueryParentPage() {
    IPage* page = PH::GetPage(GetPeObj());
    return page ? CreateKv4Page(page) : nullptr;
}

int32_t IKvPrjObjBase::GetLocked() { return GetPeObj() && GetPeObj()->IsLocked(); }
int32_t IKvPrjObjBase::GetVisible() { return GetPeObj() && GetPeObj()->IsVisible(); }
int32_t IKvPrjObjBase::GetEnable() { return GetPeObj() && GetPeObj()->IsEnable(); }
int32_t IKvPrjObjBase::SetVisible(int32_t visible) { return GetPeObj() && GetPeObj()->Show(visible != 0); }
int32_t IKvPrjObjBase::SetEnable(int32_t enabled) { return GetPeObj() && GetPeObj()->Enable(enabled != 0); }

int32_t IKvPrjObjBase::SetLocked(int32_t locked) {
    // Lock's own answer is not passed on; the result only says that there was an object to lock.
    if (GetPeObj()) GetPeObj()->Lock(locked != 0);
    return GetPeObj() != nullptr;
}

int32_t IKvPrjObjBase::CanMove() { return !isFixed() && allows(GetPeObj(), &ITransform::CanMove); }
int32_t IKvPrjObjBase::CanResize() { return !isFixed() && allows(GetPeObj(), &ITransform::CanResize); }
int32_t IKvPrjObjBase::CanRotate() { return !isFixed() && allows(GetPeObj(), &ITransform::CanRotate); }
// Objects on the page inside another object, such as the cells of a photo area, cannot stand out.
int32_t IKvPrjObjBase::CanStandout() { return !hostOf(GetPeObj()); }
// The stored flag counts only while the layer can be moved, so one left over from an earlier state
// reads as 0.
int32_t IKvPrjObjBase::GetEditLayer() { return CanTransLayer() ? GetPropInt(u"editlayer", 0) : 0; }
int32_t IKvPrjObjBase::SetEditLayer(int32_t on) { return CanTransLayer() && SetPropInt(u"editlayer", on); }

void IKvPrjObjBase::GetObjRectLimit(__tag_rect& rect, int32_t) {
    if (GetPeObj()) GetPeObj()->GetDspBounds(&rect);
}

IPage* IKvPrjObjBase::Actived() {
    // Activating the object ends layer editing. The flag is written only if it was on, and this
    // base version has no page to offer.
    if (GetEditLayer()) SetEditLayer(0);
    return nullptr;
}

// This and the accessors below open the user data anew for each call and share one section, so a
// key must be unique among all properties of the object, the photo mark included.
int32_t IKvPrjObjBase::GetPropInt(const char16_t* key, int32_t defaultValue) {
    return CObjUserData(GetPeObj()).GetPropertyInt(kPropertySection, key, defaultValue);
}

double IKvPrjObjBase::GetPropDouble(const char16_t* key, double defaultValue) {
    return CObjUserData(GetPeObj()).GetPropertyDouble(kPropertySection, key, defaultValue);
}

CQuvStringW IKvPrjObjBase::GetPropString(const char16_t* key, const char16_t* defaultText) {
    return CObjUserData(GetPeObj()).GetPropertyText(kPropertySection, key, defaultText);
}

int32_t IKvPrjObjBase::GetPropStruct(const char16_t* key, void* record, uint32_t size) {
    return CObjUserData(GetPeObj()).GetPropertyStruct(kPropertySection, key, record, size);
}

int32_t IKvPrjObjBase::SetPropInt(const char16_t* key, int32_t value) {
    return CObjUserData(GetPeObj()).SetPropertyInt(kPropertySection, key, value);
}

int32_t IKvPrjObjBase::SetPropDouble(const char16_t* key, double value) {
    return CObjUserData(GetPeObj()).SetPropertyDouble(kPropertySection, key, value);
}

int32_t IKvPrjObjBase::SetPropString(const char16_t* key, const CQuvStringW& value) {
    return CObjUserData(GetPeObj()).SetPropertyString(kPropertySection, key, value);
}

int32_t IKvPrjObjBase::SetPropStruct(const char16_t* key, const void* record, uint32_t size) {
    return CObjUserData(GetPeObj()).SetPropertyStruct(kPropertySection, key, record, size);
}

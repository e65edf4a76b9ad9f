#pragma once

// The objects of a page by their kind: photo cells, frames, texts, backgrounds, groups, photo areas. And the factory
// that makes new ones.
//
// A wrapper holds one document object and nothing else. It is made anew by every query, and its properties live in the
// object's user data, so two wrappers of one object see each other's writes at once. Get... lends; Query... and
// Create... hand out one reference. 1 is yes or done. One thread at a time.

#include <vector>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/controls.h"
#include "Kv4Prj/objects/factory.h"
#include "Kv4Prj/objects/interfaces.h"
#include "Kv4Prj/objects/photo_area.h"
#include "Kv4Prj/objects/user_data.h"

// The kind follows from the object's identifier and content. With `outer` it is the object as the user meets it: the
// group around it, or the frame whose part it is. Null for null.
IKvPrjObjBase* CreateKv4PrjObj(ProjectEngine::IObject* object, bool outer);
// Of kKindPlain, whatever the object is.
IKvPrjObjBase* CreateKv4PrjObjNoLogic(ProjectEngine::IObject* object);
// Whether only temporary objects lie below it on its nearest page.
bool IsPePageBottomObj(ProjectEngine::IObject* object);

inline CKVAutoPtr<IKvPrjObjBase> wrapOuter(ProjectEngine::IObject* object) {
    return adopt(CreateKv4PrjObj(object, true));
}
inline CKVAutoPtr<IKvPrjObjBase> wrapPlainly(ProjectEngine::IObject* object) {
    return adopt(CreateKv4PrjObjNoLogic(object));
}
inline ProjectEngine::IObject* objectOf(IKvPrjObjBase* wrapper) { return wrapper ? wrapper->GetPeObj() : nullptr; }
inline bool isKind(IKvPrjObjBase* wrapper, ObjectKind kind) { return wrapper && wrapper->GetType() == kind; }
inline bool isTemplateObject(IKvPrjObjBase& object) { return object.GetPropInt(u"tplObj", 0) != 0; }
inline bool isInRightHalf(IKvPrjObjBase& object) { return object.GetPropInt(u"InRight", 0) != 0; }
inline void markAsRightHalf(IKvPrjObjBase& object) { object.SetPropInt(u"InRight", 1); }
inline CQuvStringW layerFileOf(IKvPrjObjBase& object) {
    CQuvStringW file;
    object.GetLayerFileName(file);
    return file;
}

// Fills a cell or a background with a photo of the user's, upright as the camera was held.
void showUserPhoto(IKvPrjObjBase& cell, const char16_t* photo);

// The placeholder of an empty cell is known by its name alone, because a saved book names the content folder of its
// day. So a cell that shows a photo of the user's with that name is marked with 1. Below 0 there is no mark.
int32_t ownPhotoMark(ProjectEngine::IObject* cell);
void setOwnPhotoMark(ProjectEngine::IObject* cell, int32_t mark);
// For whoever gives a cell its file without SetLayerFileName.
void markOwnPhoto(ProjectEngine::IObject* cell, const char16_t* file);
inline bool hasOwnPhoto(ProjectEngine::IObject* cell) { return ownPhotoMark(cell) > 0; }
// What another cell shall show in this one's place: for anything but a photo of the user's, today's placeholder.
CQuvStringW photoToCopy(IKvPrjObjBase& cell);
// Whether that file is today's placeholder.
bool isPlaceholder(const char16_t* file);

// The wrapper as what its kind says it is, or null:  as<IKvPrjObjFrame>(wrapper).
template <class Interface>
Interface* as(IKvPrjObjBase* wrapper) {
    return isKind(wrapper, Interface::kKind) ? static_cast<Interface*>(wrapper) : nullptr;
}

// A list for queries to fill, which gives their references back.
struct HeldObjects : std::vector<IKvPrjObjBase*> {
    HeldObjects() = default;
    HeldObjects(const HeldObjects&) = delete;
    HeldObjects& operator=(const HeldObjects&) = delete;
    ~HeldObjects() { SAFE_KV_RELEASE_VEC(*this); }
};

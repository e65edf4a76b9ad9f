#pragma once

// The shape of the document's tree.

#include <cstdint>
#include <vector>

#include "document/document.h"
#include "foundation/quv_string.h"

struct IKvPrjObjBase;

namespace PH {

using ProjectEngine::IElement;
using ProjectEngine::ILayer;
using ProjectEngine::IMask;
using ProjectEngine::IObject;
using ProjectEngine::IPage;
using ProjectEngine::IProject;
using ProjectEngine::IText;
using Objects = std::vector<IObject*>;

ILayer* GetLayer(IObject* object);
IMask* GetMask(IObject* object);
// The outermost page above an object, and the nearest. They differ for all that lies in a holder or a photo area.
IPage* GetPage(IObject* object);
IPage* GetFPage(IObject* object);
// Null when the parent is a page.
IObject* GetOwner(IObject* object);
// That object, or else the nearest page.
IElement* GetParent(IObject* object);
IObject* GetCur(IPage* page);
IObject* GetSub(IElement* parent, int32_t index);
IPage* GetSubPage(IProject* project, int32_t index);
IProject* GetPrj(IPage* page);
IPage* GetPlPage(IObject* object);
IText* GetText(IObject* object);
IText* GetText(IKvPrjObjBase* wrapper);

// `count` receives the number of the parent's children.
int32_t GetPeSubObjIndex(IElement* parent, IObject* object, int32_t* count = nullptr);
inline int32_t GetPeObjIndex(IPage* page, IObject* object, int32_t* count = nullptr) {
    return GetPeSubObjIndex(page, object, count);
}
inline int32_t GetSubObjIndex(IObject* parent, IObject* object, int32_t* count = nullptr) {
    return GetPeSubObjIndex(parent, object, count);
}
int32_t GetPePageIndex(IProject* project, IPage* page);
// Of the object's outermost page.
int32_t GetPEPageIndex(IObject* object);

// Parents come before their children. Only the three ...Recursive enter the pages of picture-layout objects.
// `enabledOnly` looks at the first level alone.
int32_t EnumSubObjs(IElement* parent, Objects& objects, bool recursive = false, bool enabledOnly = false);
inline int32_t EnumPageObjs(IPage* page, Objects& objects, bool recursive = false, bool enabledOnly = false) {
    return EnumSubObjs(page, objects, recursive, enabledOnly);
}
int32_t EnumPrjObjs(IProject* project, Objects& objects, bool recursive = false, bool enabledOnly = false);
enum EnumFlag : uint32_t {
    kEnumRecursive = 0x1,
    kEnumEnabled = 0x10,
    kEnumChangeable = 0x100,  // may be moved, resized or turned
    kEnumUnlocked = 0x1000,   // counts only without kEnumChangeable
    kEnumNotIntoControls = 0x10000,
};
// What is left out takes its children along.
int32_t EnumSubObjsEx(IElement* parent, Objects& objects, uint32_t flags);
int32_t EnumPrjObjsEx(IProject* project, Objects& objects, uint32_t flags);
int32_t EnumSubObjsRecursive(IObject* object, Objects& objects);
int32_t EnumPageObjsRecursive(IPage* page, Objects& objects);
int32_t EnumPrjObjsRecursive(IProject* project, Objects& objects);

// The object itself, or the first below it. These two do not enter picture-layout pages.
IObject* FindChildObjByID(IObject* object, const char* name);
IObject* FindObjByID(IPage* page, const char* name);
// These two do, in place of that object's own children.
IObject* FindSubObjInElementByID(IElement* parent, const char* name);
IObject* FindObjInProject(IProject* project, int32_t pageIndex, const char* name);

IObject* CopyObj(IObject* object);
// Each copy comes with a reference.
void CopyPeObjs2Vec(IPage* page, Objects& copies);
// With its paper, which a page's own Copy leaves behind.
IPage* CopyPePage(IPage* page);
void CopyPePagePaperSize(IPage* from, IPage* to);
// An empty page with this one's paper and a fixed size.
IPage* CreateEmpyPePageNoScale(IPage* page);
// Takes the placements for other design sizes from an object that is on no page.
bool RemoveObjPaperInfo(IPage* page, IObject* object);
// The first object of that project, without its picture. Nobody names one.
extern CQuvStringW s_strContentsCreateTempPrj;
IObject* CreateNewRectObj();

// A negative index removes all.
void RemovePageFromProject(IProject* project, int32_t index);
// True also when no page has that name.
bool RemovePageByID(IProject* project, const char* name);
void RemoveSubObjs(IElement* parent);
inline void RemovePePageObjs(IPage* page) { RemoveSubObjs(page); }
bool SafeRemoveSubObj(IElement* parent, IElement* child);
bool RemoveObjFromParent(IObject* object);
// A locked parent would let the old ones go and take no new one: these refuse it.
bool ReplaceSubObjs(IElement* parent, const Objects& objects);
inline bool ReplacePePageObjs(IPage* page, const Objects& objects) { return ReplaceSubObjs(page, objects); }
bool DoReplaceObj(IPage* page, IObject* old, IObject* replacement);
// The children keep their places on the page. Each one listed comes with a reference.
void DetachPeObjs(IObject* object, Objects* detached);

__tag_rect GetObjRectLimit(IObject* object);
// Whether its centre lies right of the middle of the sheet.
bool IsObjInRight(IObject* object);

}  // namespace PH

// The object itself when its parent is a page.
ProjectEngine::IObject* GetRootParentObj(ProjectEngine::IObject* object);

// Gives back the reference that came with a handle, and lends it.
template <class Handle>
Handle* lend(Handle* retained) {
    if (retained) retained->Release();
    return retained;
}
inline ProjectEngine::IPage* PEPage_NOREF(ProjectEngine::IPage* page) { return lend(page); }

// Finding nodes.

#include "Kv4Prj/helpers/nodes.h"

#include "Kv4Prj/helpers/words.h"
#include "Kv4Prj/objects/objects.h"
#include "platform/rect.h"

using namespace ProjectEngine;

// In these getters the reference goes back at once, so the pointer is good only while the tree or
// someone else holds the node.
ILayer* PH::GetLayer(IObject* object) { return object ? lend(object->RetainLayer()) : nullptr; }
IMask* PH::GetMask(IObject* object) { return object ? lend(object->RetainMask()) : nullptr; }
IPage* PH::GetPage(IObject* object) { return object ? lend(object->RetainPage()) : nullptr; }
IPage* PH::GetFPage(IObject* object) { return object ? lend(object->RetainFirstPage()) : nullptr; }
IObject* PH::GetOwner(IObject* object) { return object ? lend(object->RetainParentObj()) : nullptr; }
IObject* PH::GetCur(IPage* page) { return page ? lend(page->RetainCurObject()) : nullptr; }
IObject* PH::GetSub(IElement* parent, int32_t index) { return parent ? lend(parent->RetainSubObject(index)) : nullptr; }
IPage* PH::GetSubPage(IProject* project, int32_t index) { return project ? lend(project->RetainPage(index)) : nullptr; }
IProject* PH::GetPrj(IPage* page) { return page ? lend(page->RetainProject()) : nullptr; }

IElement* PH::GetParent(IObject* object) {
    if (IObject* owner = GetOwner(object)) return owner;
    return GetFPage(object);
}

IPage* PH::GetPlPage(IObject* object) {
    return object && object->BePLObject() ? lend(object->RetainPLPage()) : nullptr;
}

IText* PH::GetText(IObject* object) {
    ILayer* layer = GetLayer(object);
    return layer ? lend(layer->RetainIText()) : nullptr;
}

IText* PH::GetText(IKvPrjObjBase* wrapper) { return GetText(objectOf(wrapper)); }

// The climb does not leave the nearest page: for an object inside a holder the answer lies in the
// holder's page and is not the holder.
IObject* GetRootParentObj(IObject* object) {
    while (IObject* owner = PH::GetOwner(object)) object = owner;
    return object;
}

// With either argument null, `count` becomes 0 and the index -1.
int32_t PH::GetPeSubObjIndex(IElement* parent, IObject* object, int32_t* count) {
    if (count) *count = parent && object ? parent->GetObjectCount() : 0;
    return parent && object ? parent->GetSubObjectIndex(object) : -1;
}

int32_t PH::GetPePageIndex(IProject* project, IPage* page) {
    // A null argument makes the count 0, so the loop is skipped and the answer is -1.
    const int32_t count = project && page ? project->GetPageCount() : 0;
    for (int32_t i = 0; i < count; ++i)
        if (GetSubPage(project, i) == page) return i;
    return -1;
}

int32_t PH::GetPEPageIndex(IObject* object) {
    IPage* page = GetPage(object);
    return GetPePageIndex(GetPrj(page), page);
}

// Depth first: an object is tested before its children, and a whole branch before the next
// sibling. A null object comes back as null from the first line.
IObject* PH::FindChildObjByID(IObject* object, const char* name) {
    if (!object || isNamed(*object, name)) return object;
    for (int32_t i = 0; i < object->GetObjectCount(); ++i)
        if (IObject* found = FindChildObjByID(GetSub(object, i), name)) return found;
    return nullptr;
}

IObject* PH::FindObjByID(IPage* page, const char* name) {
    for (int32_t i = 0; page && i < page->GetObjectCount(); ++i)
        if (IObject* found = FindChildObjByID(GetSub(page, i), name)) return found;
    return nullptr;
}

IObject* PH::FindSubObjInElementByID(IElement* parent, const char* name) {
    for (int32_t i = 0; parent && name && i < parent->GetObjectCount(); ++i) {
        IObject* object = GetSub(parent, i);
        if (isNamed(*object, name)) return object;
        // A picture-layout object is searched through the page it shows. If it shows none,
        // `inside` is null and the recursion ends at the loop's condition.
        IElement* inside = object->BePLObject() ? static_cast<IElement*>(GetPlPage(object)) : object;
        if (IObject* found = FindSubObjInElementByID(inside, name)) return found;
    }
    return nullptr;
}

IObject* PH::FindObjInProject(IProject* project, int32_t pageIndex, const char* name) {
    return FindSubObjInElementByID(GetSubPage(project, pageIndex), name);
}

// An object for which no wrapper can be made gives the zeroed rectangle.
__tag_rect PH::GetObjRectLimit(IObject* object) {
    __tag_rect rect{};
    if (const auto wrapper = wrapOuter(object)) wrapper->GetObjRectLimit(rect, 1);
    return rect;
}

bool PH::IsObjInRight(IObject* object) {
    IPage* page = GetPage(object);
    tagDRECT bounds{};
    if (!page || !object->GetDBoundRect(&bounds)) return false;
    const tagPaperInfo_v2 paper = paperInfoOf(*page);
    // Left plus right is twice the middle: a layout from 100 to 500 gives 600, and the middle is
    // 300. The sum is made in 64 bits because two 32-bit edges could overflow. The halving below
    // is in whole numbers, so 601 also gives 300.
    const int64_t edges = isEmpty(paper.layout) ? paper.width : int64_t{paper.layout.left} + paper.layout.right;
    // A centre exactly on the middle does not count as right.
    return (bounds.left + bounds.right) / 2 > static_cast<double>(edges / 2);
}

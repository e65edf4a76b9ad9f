// Listing objects.

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

// Answers by how much the list grew, so whatever the visitor adds from deeper levels is counted
// too. The list is added to and not emptied, and a null parent adds nothing. The number of
// children is read once, so a visitor must not add or remove any.
template <class Visit>
int32_t forEachChild(IElement* parent, const PH::Objects& objects, Visit visit) {
    const int32_t before = countOf(objects);
    const int32_t children = parent ? parent->GetObjectCount() : 0;
    for (int32_t i = 0; i < children; ++i) visit(PH::GetSub(parent, i));
    return countOf(objects) - before;
}

// A null project gives 0.
template <class List>
int32_t sumOverPages(IProject* project, List list) {
    int32_t added = 0;
    for (int32_t i = 0; project && i < project->GetPageCount(); ++i) added += list(PH::GetSubPage(project, i));
    return added;
}

// The flag for changeable objects replaces the one for unlocked ones: with both set, the lock is
// not looked at. An object without a transform passes as changeable.
bool passes(IObject* object, uint32_t flags) {
    if ((flags & PH::kEnumEnabled) && !object->IsEnable()) return false;
    if (!(flags & PH::kEnumChangeable)) return !(flags & PH::kEnumUnlocked) || !object->IsLocked();
    ITransform* transform = CPETransInfoHelper::GetPeTrans(object);
    return !transform || transform->CanMove() || transform->CanResize() || transform->CanRotate();
}

// Calls itself by way of EnumSubObjsRecursive, which also enters the page an object holds. An
// object comes before its contents.
int32_t listThroughPages(IElement* parent, PH::Objects& objects) {
    return forEachChild(parent, objects, [&](IObject* child) {
        objects.push_back(child);
        PH::EnumSubObjsRecursive(child, objects);
    });
}

}  // namespace

int32_t PH::EnumSubObjs(IElement* parent, Objects& objects, bool recursive, bool enabledOnly) {
    return forEachChild(parent, objects, [&](IObject* child) {
        // A disabled child takes its whole subtree with it, but below an enabled one everything is
        // listed, as the nested call does not ask again.
        if (enabledOnly && !child->IsEnable()) return;
        objects.push_back(child);
        if (recursive) EnumSubObjs(child, objects, true, false);
    });
}

int32_t PH::EnumSubObjsEx(IElement* parent, Objects& objects, uint32_t flags) {
    return forEachChild(parent, objects, [&](IObject* child) {
        // Here the flags hold on every level, and an object that fails hides what is inside it.
        if (!passes(child, flags)) return;
        objects.push_back(child);
        OPR_GUID control{};
        // The control itself is listed already; its parts are left out.
        if ((flags & kEnumNotIntoControls) && GetKVControlMgr()->IsControl(child, control)) return;
        if (flags & kEnumRecursive) EnumSubObjsEx(child, objects, flags);
    });
}

int32_t PH::EnumSubObjsRecursive(IObject* object, Objects& objects) {
    // A statement of its own, because the operands of + have no fixed order and the object's
    // children must come before those of its page. The object itself is not listed.
    const int32_t own = listThroughPages(object, objects);
    return own + listThroughPages(GetPlPage(object), objects);
}

int32_t PH::EnumPageObjsRecursive(IPage* page, Objects& objects) { return listThroughPages(page, objects); }

int32_t PH::EnumPrjObjs(IProject* project, Objects& objects, bool recursive, bool enabledOnly) {
    return sumOverPages(project, [&](IPage* page) { return EnumSubObjs(page, objects, recursive, enabledOnly); });
}

int32_t PH::EnumPrjObjsEx(IProject* project, Objects& objects, uint32_t flags) {
    return sumOverPages(project, [&](IPage* page) { return EnumSubObjsEx(page, objects, flags); });
}

// Unlike EnumPrjObjs, this also goes into the pages that objects hold, and takes disabled and
// locked objects too.
int32_t PH::EnumPrjObjsRecursive(IProject* project, Objects& objects) {
    return sumOverPages(project, [&](IPage* page) { return listThroughPages(page, objects); });
}

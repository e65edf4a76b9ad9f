// Copying, removing and replacing nodes.

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

CQuvStringW PH::s_strContentsCreateTempPrj;

IObject* PH::CopyObj(IObject* object) { return object ? object->Copy() : nullptr; }

// Objects that give no copy are skipped, so positions in the list need not match those on the
// page.
void PH::CopyPeObjs2Vec(IPage* page, Objects& copies) {
    for (int32_t i = 0; page && i < page->GetObjectCount(); ++i)
        if (IObject* copy = CopyObj(GetSub(page, i))) copies.push_back(copy);
}

IPage* PH::CopyPePage(IPage* page) {
    IPage* copy = page ? page->Copy() : nullptr;
    if (copy) CopyPePagePaperSize(page, copy);
    return copy;
}

void PH::CopyPePagePaperSize(IPage* from, IPage* to) {
    if (!from || !to) {
        BOOK_LOG("CopyPePagePaperSize one page is NULL");
        return;
    }
    const tagPaperInfo_v2 paper = paperInfoOf(*from);
    to->SetPaperInfo(&paper);
    BOOK_LOG("CopyPePagePaperSize paper.cx = %d, paper.cy = %d", paper.width, paper.height);
}

IPage* PH::CreateEmpyPePageNoScale(IPage* page) {
    IPage* empty = CopyPePage(page);
    if (!empty) return nullptr;
    empty->SetScalableMode(kScaleFixed);
    RemoveSubObjs(empty);
    // Set once more after the mode change and the removal, so that the result ends with the paper
    // of the source whatever those steps did to it.
    CopyPePagePaperSize(page, empty);
    return empty;
}

bool PH::RemoveObjPaperInfo(IPage* page, IObject* object) {
    if (!object || GetPage(object)) return false;
    // The temporary page is released on return; inserting the object into it is the whole work. An
    // object that already has a page is refused above.
    const auto fixedPage = adopt(CreateEmpyPePageNoScale(page));
    return fixedPage && fixedPage->InsertObject(-1, object);
}

IObject* PH::CreateNewRectObj() {
    const auto project = adopt(LoadPeTempatePrj(s_strContentsCreateTempPrj));
    // The object belongs to the template project, which goes when this method returns. The added
    // reference keeps it alive, and Detach hands that reference to the caller.
    auto object = share(GetSub(GetSubPage(project, 0), 0));
    if (object) object->UsePadding(false);
    ClearPeLayerFile(GetLayer(object));
    return object.Detach();
}

// A negative index removes all pages. Counting down keeps the remaining indices valid: of three
// pages, 2 goes first, then 1, then 0.
void PH::RemovePageFromProject(IProject* project, int32_t index) {
    if (!project) return;
    for (int32_t i = project->GetPageCount() - 1; i >= 0; --i)
        if (index < 0 || i == index) adopt(project->RemovePageRetain(i));
}

// Removes only the first page of that name. True means that project and name were usable, not that
// a page was found.
bool PH::RemovePageByID(IProject* project, const char* name) {
    if (!project || !name || !*name) return false;
    for (int32_t i = 0; i < project->GetPageCount(); ++i) {
        if (!isNamed(*GetSubPage(project, i), name)) continue;
        RemovePageFromProject(project, i);
        break;
    }
    return true;
}

void PH::RemoveSubObjs(IElement* parent) {
    for (int32_t i = parent ? parent->GetObjectCount() - 1 : -1; i >= 0; --i) adopt(parent->RemoveObjectRetain(i));
}

// The child is only compared, never dereferenced, so a pointer that is not among the parent's
// objects simply answers false. RemoveObjFromParent, by contrast, asks the object itself for its
// parent and needs a live one.
bool PH::SafeRemoveSubObj(IElement* parent, IElement* child) {
    for (int32_t i = 0; parent && i < parent->GetObjectCount(); ++i)
        if (GetSub(parent, i) == child) return parent->RemoveObject(GetSub(parent, i));
    return false;
}

bool PH::RemoveObjFromParent(IObject* object) {
    IElement* parent = GetParent(object);
    return parent && parent->RemoveObject(object);
}

bool PH::ReplaceSubObjs(IElement* parent, const Objects& objects) {
    if (!parent || parent->IsLocked()) return false;
    // Some of them may live only through this parent.
    std::vector<CKVAutoPtr<IObject>> held;
    for (IObject* object : objects) held.push_back(share(object));
    RemoveSubObjs(parent);
    for (IObject* object : objects) parent->InsertObject(-1, object);
    return true;
}

bool PH::DoReplaceObj(IPage* page, IObject* old, IObject* replacement) {
    const int32_t index = GetPeObjIndex(page, old);
    if (index < 0 || !replacement || old == replacement) return false;
    // Only the outermost page takes a selection.
    IPage* outermost = GetPage(old);
    const bool wasCurrent = GetCur(outermost) == old;
    // Inserting comes first, so a refusal leaves the old object in place. With the old one at 2,
    // the replacement takes 2 and pushes it to 3; removing it then leaves the replacement at 2.
    // Whether it was selected had to be asked before that.
    if (!page->InsertObject(index, replacement)) return false;
    page->RemoveObject(old);
    if (wasCurrent) outermost->SetCurObject(replacement);
    return true;
}

void PH::DetachPeObjs(IObject* object, Objects* detached) {
    Objects children;
    EnumSubObjs(object, children);
    // The children were listed beforehand, so detaching does not disturb the walk. Each reference
    // passes to the caller's list, if there is one, and must be released there; otherwise it ends
    // with this turn of the loop.
    for (IObject* child : children) {
        auto held = share(child);
        if (object->Detach(child) && detached) detached->push_back(held.Detach());
    }
}

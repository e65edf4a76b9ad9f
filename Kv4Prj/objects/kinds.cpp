// Which kind an object is.

#include "Kv4Prj/objects/kinds.h"

#include <cstring>

#include "Kv4Prj/book/book.h"

using namespace ProjectEngine;

namespace {

// Tried last and by whole name: "bg2" matches no entry and ends as a plain object, while "BG" is a
// paper because case does not count.
constexpr struct {
    const char* name;
    IKvPrjObjBase* (*make)(IObject*);
} kNamedKinds[] = {
    {"bgSpread", newBackground}, {"bg", newPaper}, {"cl", newClipArt}, {"ri", newRibbon}, {"st", newStamp},
};

// The top object of the foreground, or of the outermost page, that holds this one.
IObject* outermostAround(IObject* object) {
    // Each pass climbs to the top object of a page, then steps out to the layout object holding
    // that page, until there is none or it is the foreground.
    for (;;) {
        IObject* top = GetRootParentObj(object);
        IPage* page = PH::GetFPage(top);
        object = page ? lend(page->RetainPLObject()) : nullptr;
        if (!object || isNamed(*object, "foreground")) return top;
    }
}

// With several bare shapes as children it is a set of cells.
bool isFrame(IObject* object) {
    if (!nameBegins(object, "fr") && !nameBegins(object, "ab2fr")) return false;
    int32_t shapes = 0;
    // "Oval" and "Raster" count as two and make it no frame. "oval" is not counted, since this
    // search minds case.
    for (int32_t i = 0; i < object->GetObjectCount(); ++i)
        if (std::strstr("Rectangle,Oval,Raster", PH::GetSub(object, i)->GetIdentifier())) ++shapes;
    return shapes < 2;
}

}  // namespace

IKvPrjObjBase* CreateKv4PrjObj(IObject* object, bool outer) {
    if (!object) return nullptr;
    if (isNamed(*object, "photoslayout")) return NewPhotoAreaWrapper(object);
    IObject* group = outer ? outermostAround(object) : object;
    // Comes before the text and frame checks, so with `outer` a text in a group answers as the
    // group. A group of one child falls through.
    if (group->GetObjectCount() > 1 && isNamed(*group, "group")) return newGroup(group);
    if (PH::IsPeObjText(object)) return newText(object);
    IObject* owner = outer ? PH::GetOwner(object) : nullptr;
    if (IObject* frame = owner ? owner : object; isFrame(frame)) return newFrame(frame);
    for (const auto& kind : kNamedKinds)
        if (isNamed(*object, kind.name)) return kind.make(object);
    return new CKvPrjObj(object);
}

IKvPrjObjBase* CreateKv4PrjObjNoLogic(IObject* object) { return object ? new CKvPrjObj(object) : nullptr; }

bool IsPePageBottomObj(IObject* object) {
    IPage* page = PH::GetFPage(object);
    // With temporary objects at 0 and 1, an object at 2 is walked down to 0 and counts as the
    // bottom one.
    int32_t index = PH::GetPeObjIndex(page, object);
    while (index > 0 && KVPRJ::IsTmpPeObj(PH::GetSub(page, index - 1))) --index;
    return index == 0;
}

// Walks through all objects of a page: to list them, to compare them, to fill them.

#include <algorithm>

#include "Kv4Prj/book/inside.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

constexpr char kTemporaryPrefix[] = "tmp-";

// A disabled object takes its whole subtree with it when enabledOnly is set, even children that
// are enabled themselves.
void appendWithChildren(IKvPrjObjBase* object, KvObjectList& objects, bool enabledOnly) {
    if (!object || (enabledOnly && !object->GetEnable())) return;
    // The list gets a reference of its own, which its owner has to release.
    objects.push_back(share(object).Detach());
    KVPRJ::QueryObjsRecursive(object, objects, enabledOnly);
}

// Types are compared first, so asking only a for its kind is enough. A frame must also agree in
// the number and the first of its sub-objects.
bool looksTheSame(IKvPrjObjBase* a, IKvPrjObjBase* b) {
    if (a->GetType() != b->GetType()) return false;
    IObject* first = a->GetPeObj();
    IObject* second = b->GetPeObj();
    if (isKind(a, kKindFrame) && (first->GetObjectCount() != second->GetObjectCount() ||
                                  !PH::EqualPeObj(PH::GetSub(first, 0), PH::GetSub(second, 0))))
        return false;
    // This compares the layers' files too.
    return PH::EqualPeObj(first, second);
}

}  // namespace

int32_t KVPRJ::QueryObjsRecursive(IKvPrjObjBase* object, KvObjectList& objects, int32_t enabledOnly) {
    const int32_t before = countOf(objects);
    const int32_t children = object ? object->GetSubObjCount() : 0;
    for (int32_t i = 0; i < children; ++i) appendWithChildren(adopt(object->QuerySubObj(i)), objects, enabledOnly);
    // The list may come in filled, so the answer is the growth, without the object itself.
    return countOf(objects) - before;
}

int32_t KVPRJ::QueryObjsRecursive(IKv4PrjPage* page, KvObjectList& objects, int32_t enabledOnly) {
    BOOK_LOG("QueryObjsRecursive page");
    const int32_t before = countOf(objects);
    HeldObjects top;
    if (page) page->QueryAllObjs(top);
    BOOK_LOG("QueryObjsRecursive page vecObjs1Level size = %d", countOf(top));
    for (IKvPrjObjBase* object : top) appendWithChildren(object, objects, enabledOnly);
    return countOf(objects) - before;
}

int32_t KVPRJ::EqualKvPrjPage(IKv4PrjPage* a, IKv4PrjPage* b) {
    if (!a || !b) return a == b;
    // Two wrappers of one document page are equal without a walk.
    if (a->GetPePage() == b->GetPePage()) return 1;
    HeldObjects first, second;
    QueryObjsRecursive(a, first, false);
    QueryObjsRecursive(b, second, false);
    // Position counts: the walks are compared pair by pair, and lists of different length are
    // unequal.
    return std::ranges::equal(first, second, looksTheSame);
}

int32_t KVPRJ::IsTmpPeObj(IObject* object) { return nameBegins(object, kTemporaryPrefix); }

void KVPRJ::Change2TmpPeObj(IObject* object) {
    // The check keeps the prefix from piling up: "photo" becomes "tmp-photo" and stays so on a
    // second call.
    if (object && !IsTmpPeObj(object))
        object->SetIdentifier((kTemporaryPrefix + std::string(object->GetIdentifier())).c_str());
}

int32_t KVPRJ::FillKvPageImgs(IKv4PrjPage* page, const std::vector<CQuvStringW>& photos) {
    HeldObjects cells;
    if (page) page->QueryUserImgObjs(cells);
    // With three cells and two photos, the third cell keeps its file, or gets the placeholder if
    // it has none. Surplus photos are ignored.
    for (size_t i = 0; i < cells.size(); ++i) {
        if (i < photos.size())
            cells[i]->SetLayerFileName(photos[i]);
        else if (layerFileOf(*cells[i]).IsEmpty())
            cells[i]->SetLayerFileName(CKvPath::GetDemoPicFile());
    }
    // Without photos the placeholders are still set, but the answer is 0.
    return !cells.empty() && !photos.empty();
}

int32_t KVPRJ::FillKvPageImgs(IKv4PrjPage* page, const std::vector<SUBFRAME_FILE_NODE>& photos) {
    std::vector<CQuvStringW> paths;
    for (const SUBFRAME_FILE_NODE& photo : photos) paths.push_back(photo.path);
    return FillKvPageImgs(page, paths);
}

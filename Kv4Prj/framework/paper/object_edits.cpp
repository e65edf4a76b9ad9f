#include "Kv4Prj/framework/paper/object_edits.h"

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

// Empty cells, and all texts: the words are each book's own.
bool waitsForUser(IKvPrjObjBase& object) {
    return isKind(&object, kKindText) || whosePicture(object) == PictureOf::Nobody;
}

// Instead of the group itself and those around it, so that one of them can be free.
void lockEachIn(IObject* group) {
    if (!group) return;
    lockEachIn(PH::GetOwner(group));
    moveLockInside(*group);
}

}  // namespace

CKVAutoPtr<IObject> addImageObject(IKv4PrjPage& page) {
    IKv4PrjFactory* factory = objectFactory();
    auto object = adopt(factory ? factory->CreateImgObj() : nullptr);
    if (object && !page.GetPePage()->InsertObject(-1, object)) object.release();
    return object;
}

void showOnlyColour(IObject& object, uint32_t colour) {
    object.UsePadding(true);
    object.Enable(false);
    object.SetPadding(colour);
    PH::SetPeLayerFileName(&object, u"", true);
}

void markThemePage(IPage* page, bool designed) {
    if (!page) return;
    const auto wrapper = adopt(CreateKv4BasePrjPage());
    wrapper->Attach(page);
    wrapper->SetPropInt(u"themepage", designed);
}

void moveLockInside(IElement& parent) {
    for (int32_t index = 0; parent.IsLockFlagOn() && index < parent.GetObjectCount(); ++index)
        adopt(parent.RetainSubObject(index))->Lock(true);
    parent.Lock(false);
}

void unlockForUser(IKv4PrjPage& page) {
    KvObjectList objects;
    page.QueryImgTxtObjs(objects);
    for (const auto& wrapper : adoptAll(objects)) {
        if (!waitsForUser(*wrapper)) continue;
        IObject* object = wrapper->GetPeObj();
        PH::Objects parts = {object};
        PH::EnumSubObjs(object, parts, true);
        lockEachIn(PH::GetOwner(object));
        for (IObject* part : parts) part->Lock(false);
    }
}

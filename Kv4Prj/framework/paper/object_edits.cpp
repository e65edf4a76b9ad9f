#include "Kv4Prj/framework/paper/object_edits.h"

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

// Cells without a picture, texts with a sample, and the title: each book has its own.
bool waitsForUser(IKvPrjObjBase& object) {
    IObject* text = isKind(&object, kKindText) ? object.GetPeObj() : nullptr;
    if (text) return text->BePlaceholder() || isNamed(*text, "title");
    return whosePicture(object) == PictureOf::Nobody;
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

void unlockForUser(IKv4PrjPage& page) {
    KvObjectList objects;
    page.QueryImgTxtObjs(objects);
    for (const auto& wrapper : adoptAll(objects)) {
        if (!waitsForUser(*wrapper)) continue;
        IObject* object = wrapper->GetPeObj();
        PH::Objects parts = {object};
        PH::EnumSubObjs(object, parts, true);
        for (IObject* part : parts) part->Lock(false);
        // The others in a locked group stay locked.
        for (IObject* group = PH::GetOwner(object); group; object = group, group = PH::GetOwner(group)) {
            for (int32_t index = 0; group->IsLockFlagOn() && index < group->GetObjectCount(); ++index)
                if (IObject* other = PH::GetSub(group, index); other != object) other->Lock(true);
            group->Lock(false);
        }
    }
}

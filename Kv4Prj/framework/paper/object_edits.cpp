#include "Kv4Prj/framework/paper/object_edits.h"

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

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

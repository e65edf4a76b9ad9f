/*
 * Opens a material project and picks out the nodes that serve as models for new objects. Objects
 * are sorted by their exact names and made ready while their page is still in the project; then
 * the page is taken out, emptied and given two holders copied from the picture layout.
 * Seeds::completeFrom runs all this for one file and keeps what earlier files have supplied.
 */
#include "Kv4Prj/objects/seeds.h"

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/objects/kinds.h"

using namespace ProjectEngine;

namespace {

void prepareImage(IObject* image) {
    makeFree(image);
    PH::SetPEObjMaskFileName(image, nullptr);
    CPETransInfoHelper::GetPeTrans(image)->SetZoomInLevel(8);
    wrapPlainly(image)->SetPropInt(u"addedobj", 1);
}

void takeObject(Seeds& seeds, IObject* object) {
    CPETransInfoHelper::GetPeTrans(object)->SetZoomInLevel(5);
    const std::string_view name = object->GetIdentifier();
    if (name == "Rectangle") {
        // Copied before prepareImage changes the rectangle, so the line seed has neither its zoom
        // level of 8 nor its "addedobj" mark.
        seeds.line = adopt(PH::CopyObj(object));
        seeds.image = object;
        prepareImage(object);
    } else if (name == "picturelayout") {
        seeds.pictureLayout = object;
        object->SetPLObjClipType(kPLNotClipped);
    } else if (name == "Text") {
        seeds.text = object;
    }
}

void addHolder(IPage& page, int32_t index, IObject* model, const char* name, const char* pageName) {
    const auto holder = adopt(PH::CopyObj(model));
    holder->SetIdentifier(name);
    if (IPage* own = PH::GetPlPage(holder)) own->SetIdentifier(pageName);
    page.InsertObject(index, holder);
}

void preparePage(IPage& page, IObject* pictureLayout) {
    PH::RemovePePageObjs(&page);
    if (page.GetScalableMode() == kScaleFixed) {
        page.SetScalableMode(kScaleHorizontal);
        PH::InsertDesignSize(&page, {1, 3000}, kScaleHorizontal);
    }
    if (!pictureLayout) return;
    // The layout takes its copy of the page after the clean-up and before the holders go in.
    // Later, the copy would contain the holders too.
    pictureLayout->SetPLPage(adopt(PH::CopyPePage(&page)));
    addHolder(page, -1, pictureLayout, "foreground", "foregroundpage");
    addHolder(page, 0, pictureLayout, "background", "backgroundpage");
}

Seeds seedsIn(const char16_t* file) {
    Seeds seeds;
    seeds.project = adopt(OpenPeprj(file));
    PH::Objects objects;
    PH::EnumPrjObjs(seeds.project, objects);
    for (IObject* object : objects) takeObject(seeds, object);
    // Fetched before the project loses its pages.
    seeds.page = PH::GetSubPage(seeds.project, 0);
    PH::RemovePageFromProject(seeds.project, -1);
    if (seeds.page) preparePage(*seeds.page, seeds.pictureLayout);
    return seeds;
}

}  // namespace

void makeFree(IObject* object) {
    object->Enable(true);
    object->Show(true);
    allowGestures(object, true);
}

void Seeds::completeFrom(const char16_t* materialFile) {
    const Seeds found = seedsIn(materialFile);
    // The page's holders are made from the picture layout, so these two come together.
    if (!page || (!pictureLayout && found.pictureLayout)) page = found.page;
    if (!project) project = found.project;
    for (const auto seed : {&Seeds::line, &Seeds::image, &Seeds::text, &Seeds::pictureLayout})
        if (!(this->*seed)) this->*seed = found.*seed;
}

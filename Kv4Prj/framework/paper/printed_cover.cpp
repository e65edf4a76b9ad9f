// A designer's cover file holds the backgrounds and what lies before them as pages of their own. Here they become the
// pages of a book.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

constexpr char kSpreadCover[] = "spreadedCoverPage";

// A sample picture in the background is a photo cell too, and one that is missing shows the empty cell's picture.
void modifyDemoPictures(IPage& background, IPage& foreground) {
    for (int32_t index = 0; index < background.GetObjectCount(); ++index) {
        const auto object = adopt(background.RetainSubObject(index));
        CQuvStringW file;
        PH::GetPeLayerFileName(object, file);
        CKV4StrTool::MakeLower(file);
        if (file.Find(u"demo.jpg") >= 0) object->SetIdentifier("fr");
    }
    for (const auto& cell : cellsOf(*adopt(CreateKv4Page(&foreground)))) {
        CQuvStringW file = layerFileOf(*cell);
        if (file.IsEmpty()) continue;
        if (!PathFileExists(file)) file = CKvPath::GetDemoPicFile();
        if (PathFileExists(file)) cell->SetLayerFileName(file);
    }
}

void addAsPageLayout(IPage& target, IPage& content, const char* name) {
    IKv4PrjFactory* factory = objectFactory();
    const auto holder = adopt(factory ? factory->CreatePictureLayoutObj() : nullptr);
    if (!holder) return logStep("BKT::_AddPepage2CoverAsPageLayout end return FALSE 2");
    allowGestures(holder, false);
    target.InsertObject(-1, holder);
    holder->SetIdentifier(name);
    holder->SetPLObjSelType(kSelectInsidePL);
    holder->SetPLPage(&content);
}

// The page is emptied, and shows the two others instead.
void layer(IPage& page, IPage& background, IPage& foreground) {
    PH::RemovePePageObjs(&page);
    modifyDemoPictures(background, foreground);
    addAsPageLayout(page, background, "background");
    addAsPageLayout(page, foreground, "foreground");
}

void keepOnly(IPage& page, bool backgrounds) {
    removeObjectsIf(page, [&](IObject& object) {
        return CKV4StrTool::IsStrHasSuffix(object.GetIdentifier(), "bg") != backgrounds;
    });
}

// For products whose front and back are printed apart. Without a design of its own, a side is a copy of the spread.
void makeSingleCover(IProject& document, const char* designName, const char* name, IPage& spread) {
    const auto design = adopt(document.FindPageByIDRetain(designName));
    if (!design) {
        const auto copy = adopt(spread.Copy());
        if (copy && copy->SetIdentifier(name)) document.InsertPage(-1, copy);
        return;
    }
    const auto background = adopt(design->Copy()), foreground = adopt(design->Copy());
    if (!background || !foreground) return;
    design->SetIdentifier(name);
    keepOnly(*background, true);
    keepOnly(*foreground, false);
    layer(*design, *background, *foreground);
}

void addBlankPageUnlessThere(IProject& document, const char* name) {
    IKv4PrjFactory* factory = objectFactory();
    if (!factory || adopt(document.FindPageByIDRetain(name))) return;
    const auto page = adopt(factory->CreatePage());
    if (!page) return;
    if (IObject* background = PH::FindObjByID(page.get(), "background")) background->SetPLPage(nullptr);
    page->SetIdentifier(name);
    document.InsertPage(-1, page);
}

}  // namespace

bool BKT::PreProcessCustomCover(IKv4Prj* coverProject, int32_t) {
    IProject* document = coverProject ? coverProject->GetPePrj() : nullptr;
    if (!document) return false;
    const auto spread = adopt(document->FindPageByIDRetain("CoverPage-background"));
    if (!spread) return false;
    spread->SetIdentifier(kSpreadCover);
    const auto background = adopt(spread->Copy());
    const auto foreground = adopt(document->FindPageByIDRetain("CoverPage-ground"));
    if (!background || !foreground) return false;

    layer(*spread, *background, *foreground);
    document->RemovePage(foreground);
    makeSingleCover(*document, "CoverPage-outfront", "outFrontCover", *spread);
    makeSingleCover(*document, "CoverPage-outback", "outBackCover", *spread);
    return true;
}

IKv4Prj* BKT::CreateCustomCover(const CQuvStringW& coverGuid, Rovenqua::IOrderProduct*) {
    logStep("BKT::CreateCustomCover");
    const auto refuse = [](int reason) {
        ZEL_LOG(LogPriority::Information, kBookTag, "BKT::CreateCustomCover return NULL %d", reason);
        return nullptr;
    };
    if (!frameworkOf(m_module)) return refuse(1);
    if (!coverGuid.IsEmpty()) return refuse(2);
    IKv4Prj* cover = m_module->GetThemeTemplateCover(nullptr);
    if (!cover) return refuse(3);

    addBlankPageUnlessThere(*cover->GetPePrj(), "innerFrontCover");
    addBlankPageUnlessThere(*cover->GetPePrj(), "innerBackCover");
    cover->GetPEPropWrapper()->SetPropertyString(u"CoverGuid", coverGuid);
    cover->KvAddRef();
    return cover;
}

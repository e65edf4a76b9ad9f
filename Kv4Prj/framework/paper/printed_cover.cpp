// A designer's cover file holds the backgrounds and what lies before them as pages of their own. Here they become the
// pages of a book.

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

// Turns a cover project's background and foreground into a spread page, a front and a back, each
// showing two content pages through layout objects. Locks are first moved from the project and its
// pages down to the objects, then the pages are split and layered, and last the user's cells and
// texts are opened. The single covers come from the designer's own pages, or else from halves cut
// out of the spread. Creating a cover only fetches the template and adds blank inside covers, and
// does no splitting.
constexpr char kSpreadCover[] = "spreadedCoverPage";

// A sample picture in the background is a photo cell too, and one that is missing shows the empty cell's picture.
void modifyDemoPictures(IPage& background, IPage& foreground) {
    for (int32_t index = 0; index < background.GetObjectCount(); ++index) {
        const auto object = adopt(background.RetainSubObject(index));
        CQuvStringW file;
        PH::GetPeLayerFileName(object, file);
        // Lets Demo.JPG match as well.
        CKV4StrTool::MakeLower(file);
        if (file.Find(u"demo.jpg") < 0) continue;
        const LocksLifted free(object.get());
        object->SetIdentifier("fr");
    }
    for (const auto& cell : cellsOf(*adopt(CreateKv4Page(&foreground)))) {
        const CQuvStringW file = layerFileOf(*cell);
        // A cell that names no file is left as it is.
        if (!file.IsEmpty() && !PathFileExists(file)) cell->SetLayerFileName(CKvPath::GetDemoPicFile());
    }
}

// Each layout is added on top, so the order of the calls is the order of the layers: the
// background first, the foreground over it.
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
    // The page loses all its objects here, so both contents must be pages of their own by now, not
    // the page itself.
    PH::RemovePePageObjs(&page);
    modifyDemoPictures(background, foreground);
    addAsPageLayout(page, background, "background");
    addAsPageLayout(page, foreground, "foreground");
}

// Called with true for one copy of a page and with false for the other, so each object ends up in
// exactly one of them. A name such as "skybg" stays with the backgrounds.
void keepOnly(IPage& page, bool backgrounds) {
    removeObjectsIf(page, [&](IObject& object) {
        return CKV4StrTool::IsStrHasSuffix(object.GetIdentifier(), "bg") != backgrounds;
    });
}

enum class Side { Back, Front };  // the left and the right half of a spread

// What lies in the other half goes. What reaches over the fold is cut there.
CKVAutoPtr<IPage> halfOf(IPage& spread, Side side) {
    auto half = adopt(PH::CopyPePage(&spread));
    if (!half) return half;
    const LocksLifted free(half);
    half->SetScalableMode(kScaleFixed);
    removeObjectsIf(*half, [side](IObject& object) {
        constexpr double kShare = 0.1;
        const tagDRECT box = contentRect(&object);  // from the fold
        // An object from -5 to 95 has 95 of its 100 in the front half and stays there. In the back
        // half it has 5, less than a tenth, and goes. One that lies wholly in the other half gives
        // zero or less and goes too.
        const double inside =
            side == Side::Front ? box.right - std::max(box.left, 0.0) : std::min(box.right, 0.0) - box.left;
        return inside < kShare * sizeOf(box).cx;
    });
    const __tag_size whole = paperSizeOf(*half), size = {whole.cx / 2, whole.cy};
    PH::Objects objects;
    PH::EnumPageObjs(half, objects);
    // The page's centre moves from the fold to the middle of the half. In a spread 2000 wide a
    // half is 1000, so front objects move by -500, and what stood at 500 is now at 0.
    for (IObject* object : objects)
        CPETransInfoHelper::OffsetPEObj(object, {(side == Side::Front ? -size.cx : size.cx) / 2.0, 0});
    tagPaperInfo_v2 paper;
    PH::InitPaperInfo(size, paper);
    half->SetPaperInfo(&paper);
    half->SetDesignSize(&size);
    return half;
}

// For products whose front and back are printed apart.
void makeSingleCover(IProject& document, const char* designName, const char* name, IPage& background, IPage& foreground,
                     Side side) {
    // Prefers the page that the designer made for this side, and cuts a half only when there is
    // none.
    const auto design = adopt(document.FindPageByIDRetain(designName));
    if (design) {
        // The design page itself becomes the new cover and is emptied, so its content is copied
        // first.
        const auto behind = adopt(design->Copy()), before = adopt(design->Copy());
        if (!behind || !before) return;
        design->SetIdentifier(name);
        keepOnly(*behind, true);
        keepOnly(*before, false);
        return layer(*design, *behind, *before);
    }
    const auto behind = halfOf(background, side), before = halfOf(foreground, side);
    // Copied from the half for its size. Its objects go when it is layered.
    const auto page = adopt(behind ? PH::CopyPePage(behind) : nullptr);
    if (!page || !before) return;
    page->SetIdentifier(name);
    document.InsertPage(-1, page);
    layer(*page, *behind, *before);
}

// A locked page would not be taken apart. What is locked on it stays as it is. The copyright line is a sample for the
// user's, unless it is locked by itself.
void moveLocksOntoObjects(IProject& document) {
    for (int32_t index = 0; index < document.GetPageCount(); ++index) {
        IPage* page = PH::GetSubPage(&document, index);
        IObject* line = PH::FindObjByID(page, "Copyright");
        // Must be read before the locks move down, since afterwards the page's lock can't be told
        // from the line's own.
        const bool isSample = line && !line->IsLockFlagOn();
        if (document.IsLockFlagOn()) page->Lock(true);
        moveLockInside(*page);
        if (isSample) line->Lock(false);
    }
    // Released last, because each page above still asks for it.
    document.Lock(false);
}

// A page that already has this name is kept, so a designer's inside cover is not replaced.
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

// A false return may come after the locks have moved and the spread has its new name, so the
// project is not always as it was.
bool BKT::PreProcessCustomCover(IKv4Prj* coverProject, int32_t) {
    IProject* document = coverProject ? coverProject->GetPePrj() : nullptr;
    if (!document) return false;
    moveLocksOntoObjects(*document);
    const auto spread = adopt(document->FindPageByIDRetain("CoverPage-background"));
    if (!spread) return false;
    spread->SetIdentifier(kSpreadCover);
    // The spread is emptied later, so the copy carries its background.
    const auto background = adopt(spread->Copy());
    const auto foreground = adopt(document->FindPageByIDRetain("CoverPage-ground"));
    if (!background || !foreground) return false;

    // The page leaves the document, but the local reference keeps it alive for the steps below.
    document->RemovePage(foreground);
    makeSingleCover(*document, "CoverPage-outfront", "outFrontCover", *background, *foreground, Side::Front);
    makeSingleCover(*document, "CoverPage-outback", "outBackCover", *background, *foreground, Side::Back);
    // Comes after both single covers, since their halves are copied from these two pages.
    layer(*spread, *background, *foreground);
    // Goes before the unlocking, which opens only those picture cells whose picture is nobody's.
    noteDesignersPictures(*coverProject);
    for (int32_t index = 0; index < coverProject->GetKvPageCount(); ++index)
        unlockForUser(*adopt(coverProject->QueryKvPage(index)));
    return true;
}

IKv4Prj* BKT::CreateCustomCover(const CQuvStringW& coverGuid, Rovenqua::IOrderProduct*) {
    logStep("BKT::CreateCustomCover");
    // The number in the log tells the cause: 1 for no framework, 2 for a given cover id, 3 for no
    // template cover.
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
    // The caller gets a reference of his own and must release it.
    cover->KvAddRef();
    return cover;
}

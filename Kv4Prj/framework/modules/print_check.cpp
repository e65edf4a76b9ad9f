// Before a book goes to the printer: what is wrong with its pages, and what the printer must know.

#include "Kv4Prj/framework/modules/create_hooks.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

constexpr double kSafeMargin = 0.125;  // inches

// Gathers the sheet's direct objects and the results of two page queries. One object may turn up
// more than once, which does no harm, because checkPage only sets flags from it.
Cells objectsToCheck(IKv4BookPage& page) {
    KvObjectList objects;
    IPage* sheet = page.GetPePage();
    for (int32_t index = 0; index < sheet->GetObjectCount(); ++index)
        objects.push_back(CreateKv4PrjObj(adopt(sheet->RetainSubObject(index)), true));
    page.QueryAllObjs(objects);
    page.QueryUserImgObjs(objects);
    return adoptAll(objects);
}

// The flags are collected over all objects first, so a page adds at most one finding of each kind,
// however many objects are concerned.
void checkPage(IKv4BookPrj& book, int32_t index, std::vector<CheckNode>& findings) {
    const BookPagePtr page = adopt(book.QueryBookPage(index));
    if (!page) return;
    // An inner page without cells counts as unfilled, except in a theme book. A demo picture
    // further down makes any page unfilled.
    bool unfilled = page->IsInner() && !book.IsThemeBook() && cellsOf(*page).empty();
    bool coarse = false, photoUnsafe = false, textUnsafe = false;
    for (const auto& object : objectsToCheck(*page)) {
        const bool text = object->GetType() == kKindText, photo = object->IsUserImg();
        // Objects that are neither text nor photo may lie in the margin without a finding.
        if ((text || photo) && !KVPRJ::IsObjRectSafeForOderInPage(page, object, kSafeMargin))
            (text ? textUnsafe : photoUnsafe) = true;
        unfilled = unfilled || (photo && object->IsUserImgDemo());
        coarse = coarse || (photo && KVPRJ::IsObjLowQualityImgInPage(page, object));
    }

    CQuvStringW label;
    // Counts from 1: inner index 4 gives "5", and a page whose index is negative gives "1". Covers
    // keep an empty label.
    if (!page->IsCover()) CKV4StrTool::Long2Str(label, std::max(book.GetInnerPageIndex(page), 0) + 1);
    if (unfilled) findings.push_back({CheckNode::kUnfilled, index, label});
    if (coarse) findings.push_back({CheckNode::kLowResolution, index, label});
    if (photoUnsafe) findings.push_back({CheckNode::kPhotoUnsafe, index, label});
    if (textUnsafe) findings.push_back({CheckNode::kTextUnsafe, index, label});
}

// Takes at most one object of each name from a page. It changes the document itself, not a copy
// for the printer.
void removeCorners(IProject& document) {
    for (int32_t index = 0; index < document.GetPageCount(); ++index) {
        const auto page = adopt(document.RetainPage(index));
        for (const char* name : {"topcorner", "bottomcorner"})
            if (IObject* corner = PH::FindObjByID(page.get(), name)) page->RemoveObject(corner);
    }
}

void describeProduct(IKv4Prj& project, Rovenqua::IOrderProduct& product) {
    const auto write = [&](const char16_t* key, double inches, bool precise) {
        CQuvStringW text;
        project.GetPEPropWrapper()->SetPropertyString(key, CKV4StrTool::Double2Str(text, inches, precise));
    };
    project.SetPropInt(u"IsProdPortrait", product.IsPortrait());
    project.SetPropInt(u"DPI", product.GetDPI());
    tagDSIZE size = {};
    product.GetBodySize(size);
    // Has to be written before the cover calls below, which fill the same variable again.
    write(u"paperw2", size.cx, false);
    write(u"paperh2", size.cy, false);

    const auto first = adopt(project.GetPePrj()->RetainPage(0));
    if (first && CKV4StrTool::IsStrHasPreFix(first->GetIdentifier(), "spreadedCoverPage")) {
        // The whole cover is asked for with the number of inner pages, so these values are only
        // right for the page count at the time of saving.
        product.GetWholeCoverSize(size, project.GetInnerPagesCount(1));
        write(u"spreadedCoverWidth", size.cx, true);
        write(u"spreadedCoverHeight", size.cy, true);
    }

    project.SetPropInt(u"BookType", product.GetBookType());
    if (!hasPrintedSides(&product)) return;
    tagDRECT bleed = {};
    product.GetCoverSize(size);
    product.GetCoverBleedRect(bleed);
    // The bleed rectangle holds four margins, not corners, so opposite sides are added: a cover 8
    // wide with 0.25 on the left and right gives 8.5.
    write(u"LUXURYBOOKCoverWidth", size.cx + bleed.left + bleed.right, true);
    write(u"LUXURYBOOKCoverHeight", size.cy + bleed.top + bleed.bottom, true);
}

}  // namespace

// Adds to the findings without clearing them. The result only tells whether there is a current
// book, so it is true for a book with findings as well.
bool CKvBookPrjCreateImp::GetSafeChecked(std::vector<CheckNode>& findings) {
    const BookPtr book = currentBook(m_module);
    for (int32_t index = 0; book && index < book->GetKvPageCount(); ++index) checkPage(*book, index, findings);
    return book;
}

bool CKvBookPrjCreateImp::PreSaveKv4Prj(IKv4Prj* project) {
    if (!project || !project->GetPePrj() || !frameworkOf(m_module)) return false;
    removeCorners(*project->GetPePrj());
    project->SetPropInt(u"orderprintInnerPages", project->GetInnerPagesCount());
    // An unknown product is no error: the save goes on with just the page count written.
    if (const ProductPtr product = productOf(m_module, project->GetProductID())) describeProduct(*project, *product);
    return true;
}

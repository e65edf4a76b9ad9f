// Brings a book's cover pages to those that its product has.

#include <algorithm>
#include <cmath>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/cover_plan.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "foundation/paths.h"

using namespace ProjectEngine;
using Rovenqua::IOrderProduct;

namespace {

// Such a product has printed pages and unprinted boards in one cover, so it needs two passes when
// the cover is put on. Without a product the answer is no.
bool hasBoardsBehindPrint(IOrderProduct* product) { return product && product->GetBookType() == BOOK_CUSTOM_HARD_E; }

// A cover may be designed at just the size that it gets, and still knows nothing of its bleed.
bool liesOn(IKv4BookPage& page, const KV4_PAPER& paper) {
    KV4_PAPER own;
    page.GetPaper(own);
    // The sheet in pixels counts the bleed: 11 inches without bleed and 9 inches with 1 on either
    // side look the same. The width without bleed tells them apart, and less than a pixel of
    // difference passes as rounding.
    return page.GetFullSize() == pixelsOf(paper) && pixelsOf(own) == pixelsOf(paper) &&
           std::abs(own.width - paper.width) * kPixelsAnInch < 1;
}

}  // namespace

void BKT::NoteProduct(IKv4BookPrj& book, IOrderProduct& product) {
    CPEPropertyWrapper& properties = *book.GetPEPropWrapper();
    // Zeroed, so that a product that fills in nothing leaves an empty text.
    char16_t material[kPathUnits] = {};
    uint32_t capacity = kPathUnits;
    product.GetProp(u"pagematerial", material, &capacity);
    properties.SetPropertyString(u"pagematerial", material);

    constexpr char16_t kLuxuryKey[] = u"luxurybooktype";
    const int32_t type = product.GetBookType();
    const char16_t* luxury = type == BOOK_CUSTOM_HARD_E   ? u"crystalbook"
                             : type == BOOK_CUSTOM_HARD_F ? u"canvasbook"
                                                          : u"";
    // Of another product than the book had before.
    if (*luxury || !propertyOf(book, kLuxuryKey).IsEmpty()) properties.SetPropertyString(kLuxuryKey, luxury);
}

// Back pages go to place -1, the end, and all others to place 0. The inner sides of the cover are
// placed among the inner pages, the rest among all pages.
void BKT::InsertCoverPage(IKv4BookPrj& book, IKv4BookPage& page) {
    const uint32_t type = page.GetPageType();
    const int32_t place = type == kPageTypeInnerBackCover || type == kPageTypeOuterBackCover ? -1 : 0;
    if (type == kPageTypeInnerFrontCover || type == kPageTypeInnerBackCover)
        book.InsertInnerPage(place, &page);
    else
        book.InsertPage(place, &page);
}

// Replaces the cover pages by copies of those in coverProject that the product has. With keepCover
// the old pages stay and the unprinted ones are added to them. The sheets keep the size of their
// design until FitCover brings them to the product's.
void BKT::CopyCoverPages(IKv4Prj* coverProject, IKv4BookPrj* book, bool keepCover, const int32_t* holeFlag) {
    logStep("BKT::CopyCoverPages");
    if (!frameworkOf(m_module)) return logStep("BKT::CopyCoverPages return 1");
    if (!coverProject || !book) return logStep("BKT::CopyCoverPages return 2");
    const BookPtr covers = asBook(coverProject);
    if (!covers) return logStep("BKT::CopyCoverPages return 3");
    if (!frameworkOf(m_module)->GetPrintService()) return logStep("BKT::CopyCoverPages return 4");
    const ProductPtr product = productOf(m_module, book->GetProductID());
    if (!product) {
        ZEL_LOG(LogPriority::Information, kBookTag, "BKT::CopyCoverPages return 5 product id = %d",
                static_cast<int32_t>(book->GetProductID()));
        return;
    }

    // Zero pages will do, because only the types and the printed flags of the plan are used here,
    // not its sizes.
    const CoverPages wanted = coverOf(coverMeasuresOf(*product, 0));
    const bool printed = product->IsPrintedCover() && !keepCover;
    const int32_t current = book->GetCurPageIndex();
    // Here the old cover is not cleared as a whole; its first page is taken out below, just before
    // the new front goes in.
    const bool onlyFrontGoes = holeFlag && *holeFlag && hasBoardsBehindPrint(product);
    if (!onlyFrontGoes && !keepCover) book->RemoveAllCoverPage();
    for (const BookPagePtr& page : coverPagesOf(*covers)) {
        const uint32_t type = page->GetPageType();
        const auto isWanted = [&](const CoverPage& one) { return one.type == type && one.printed == printed; };
        // A design may hold more than the product has, such as inner sides for a lay-flat book;
        // those are passed over.
        if (std::ranges::none_of(wanted, isWanted)) continue;
        // A copy, because the page itself belongs to the design.
        const BookPagePtr copy = cloneOf(*page);
        if (!copy) continue;
        if (onlyFrontGoes && type == kPageTypeOuterFrontCover) book->RemovePage(0);
        InsertCoverPage(*book, *copy);
    }
    // Removing and inserting may have moved the current page. The old index is restored, or the
    // last page is taken when the book has become shorter.
    if (book->GetCurPageIndex() != current) book->SetCurPageIndex(std::min(current, book->GetKvPageCount() - 1));

    const CQuvStringW name = propertyOf(*covers, u"CoverGuid");
    if (!name.IsEmpty()) book->GetPEPropWrapper()->SetPropertyString(u"CoverGuid", name);
    logStep("BKT::CopyCoverPages return end");
}

// Answers whether the file could be opened, not whether any page of it was used.
bool BKT::CopyCoverPagesOfFile(CQuvStringW resource, IKv4BookPrj* book, bool keepCover) {
    const auto document = adopt(OpenPeprj(CKvPath::BuildExePath(resource)));
    if (document) CopyCoverPages(adopt(CreateKv4Prj(document)), book, keepCover, nullptr);
    return document;
}

// The order matters: the first pass clears the old cover, so the boards can only be added after
// it. The second pass keeps what is there and brings the unprinted pages.
void BKT::PutOnPrintedCover(IKv4Prj* design, IKv4BookPrj* book) {
    CopyCoverPages(design, book, false, nullptr);
    if (hasBoardsBehindPrint(productOf(m_module, book->GetProductID())))
        CopyCoverPagesOfFile(kHardCoverFile, book, true);
}

// Brings each cover page to the sheet planned for its type and says whether any had to change. A
// page that lies right is left untouched, so calling this again does nothing more.
bool BKT::InitCustomCoverPaperInfo(IKv4BookPrj* book, IOrderProduct* product) {
    if (!book || !product) return false;
    // The page count decides the thickness of the spine and with it the width of a spread cover.
    const CoverMeasures measures = coverMeasuresOf(*product, book->GetInnerPagesCount(1));
    const CoverPages planned = coverOf(measures);
    bool changed = false;
    for (const BookPagePtr& page : coverPagesOf(*book)) {
        // Looks by type alone. Where a type occurs twice, printed and unprinted, both have the
        // same sheet, so the first will do.
        const auto plan = std::ranges::find(planned, page->GetPageType(), &CoverPage::type);
        // A cover page that the plan does not know gets the sheet of an inner page.
        const KV4_PAPER& paper = plan != planned.end() ? plan->paper : measures.body;
        if (liesOn(*page, paper)) continue;
        setDesignSheet(*page, paper);
        // The foreground goes by where the background reaches an edge of this sheet.
        KVPRJ::AdjustKvPageBgRect(page);
        KVPRJ::AdjustKvPageFgRect(page);
        coverSheetWithGround(*page);
        // The spine is passed as a share of the whole width: 0.5 inches of 20 are 0.025.
        if (measures.spine > 0) KVPRJ::AdjustKvPageSpineRect(page, measures.spine / measures.whole.cx);
        changed = true;
    }
    return changed;
}

// The sheets come first, then the texture of an unprinted cover, and last the outside of the
// boards behind a printed one.
void BKT::FitCover(IKv4BookPrj* book, IOrderProduct* product) {
    if (!book || !product) return;
    InitCustomCoverPaperInfo(book, product);
    if (!product->IsPrintedCover()) DressHardCover(book, product);
    if (hasBoardsBehindPrint(product)) SetHardNotPrintedCoverOutTexture(book, GetDefaultTexture(true));
}

// To be called after the number of pages has changed. Covers that are not printable are left
// alone.
void BKT::FitSpine(IKv4BookPrj* book) {
    if (book && book->IsCoverPrintable()) InitCustomCoverPaperInfo(book, productOf(m_module, book->GetProductID()));
}

// Which cover pages a book gets, and the size of those that are printed.

#include <cmath>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

bool takesCoverPage(int32_t bookType, uint32_t pageType, bool keepCover) {
    const bool printedInOne = bookType >= BOOK_FIRST_PRINTED && bookType <= BOOK_LAST_PRINTED;
    // This type has a printed front, and gets the hard cover's back added afterwards.
    const bool mixed = bookType == BOOK_CUSTOM_HARD_E;
    switch (pageType) {
        case kPageTypeSpreadCover:
            return printedInOne;
        case kPageTypeOuterFrontCover:
            return !printedInOne && !(mixed && keepCover);
        case kPageTypeOuterBackCover:
            return !printedInOne && !(mixed && !keepCover);
        default:
            return pageType == kPageTypeInnerFrontCover || pageType == kPageTypeInnerBackCover;
    }
}

// A cover may be designed at just the size that it gets, and still knows nothing of its bleed.
bool liesOn(IKv4BookPage& page, const KV4_PAPER& paper) {
    KV4_PAPER own;
    page.GetPaper(own);
    return page.GetFullSize() == pixelsOf(paper) && pixelsOf(own) == pixelsOf(paper) &&
           std::abs(own.width - paper.width) * kPixelsAnInch < 1;
}

void insertCoverPage(IKv4BookPrj& book, IKv4BookPage& page) {
    const uint32_t type = page.GetPageType();
    const int32_t place = type == kPageTypeInnerBackCover || type == kPageTypeOuterBackCover ? -1 : 0;
    if (type == kPageTypeInnerFrontCover || type == kPageTypeInnerBackCover)
        book.InsertInnerPage(place, &page);
    else
        book.InsertPage(place, &page);
}

}  // namespace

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

    const int32_t bookType = product->GetBookType(), current = book->GetCurPageIndex();
    const bool onlyFrontGoes = holeFlag && *holeFlag && bookType == BOOK_CUSTOM_HARD_E;
    if (!onlyFrontGoes && !keepCover) book->RemoveAllCoverPage();
    for (const BookPagePtr& page : coverPagesOf(*covers)) {
        const uint32_t type = page->GetPageType();
        if (!book->IsSupportCover(type) || !takesCoverPage(bookType, type, keepCover)) continue;
        const BookPagePtr copy = cloneOf(*page);
        if (!copy) continue;
        if (onlyFrontGoes && type == kPageTypeOuterFrontCover) book->RemovePage(0);
        insertCoverPage(*book, *copy);
    }
    if (book->GetCurPageIndex() != current) book->SetCurPageIndex(std::min(current, book->GetKvPageCount() - 1));

    const CQuvStringW name = propertyOf(*covers, u"CoverGuid");
    if (!name.IsEmpty()) book->GetPEPropWrapper()->SetPropertyString(u"CoverGuid", name);
    logStep("BKT::CopyCoverPages return end");
}

bool BKT::CopyCoverPagesOfFile(CQuvStringW resource, IKv4BookPrj* book, bool keepCover) {
    const auto document = adopt(OpenPeprj(CKvPath::BuildExePath(resource)));
    if (document) CopyCoverPages(adopt(CreateKv4Prj(document)), book, keepCover, nullptr);
    return document;
}

bool BKT::InitCustomCoverPaperInfo(IKv4BookPrj* book, Rovenqua::IOrderProduct* product) {
    const ProductPtr own = book && product ? productOf(m_module, book->GetProductID()) : ProductPtr();
    if (!own) return false;
    const bool singleSides = hasPrintedSides(own);
    const int32_t pages = book->GetInnerPagesCount();
    const double spine = product->GetSpineWidth(pages);
    tagDSIZE side = {}, whole = {};
    product->GetCoverSize(side);
    product->GetWholeCoverSize(whole, pages);

    KV4_PAPER body;
    body.specId = book->GetProductID();
    takePaperFrom(*product, body);
    KV4_PAPER cover = body;
    cover.width = singleSides ? side.cx : 2 * side.cx + (m_module->IsCurProdSaddleStitchBook(0) ? 0 : spine);
    cover.height = side.cy;
    cover.bindingWidth = 0;
    product->GetCoverBleedRect(cover.bleed);

    bool changed = false;
    for (const BookPagePtr& page : coverPagesOf(*book)) {
        if (liesOn(*page, cover)) continue;
        if (singleSides || page->GetPageType() == kPageTypeSpreadCover) {
            setDesignSheet(*page, cover);
            KVPRJ::AdjustKvPageFgRect(page);
            KVPRJ::AdjustKvPageBgRect(page);
            coverSheetWithGround(*page);
            if (whole.cx > 0.1) KVPRJ::AdjustKvPageSpineRect(page, spine / whole.cx);
            changed = true;
        } else if (!isOldFormat(*book)) {
            setDesignSheet(*page, body);
            changed = true;
        }
    }
    return changed;
}

void BKT::FitSpine(IKv4BookPrj* book) {
    if (book && book->IsCoverPrintable()) InitCustomCoverPaperInfo(book, productOf(m_module, book->GetProductID()));
}

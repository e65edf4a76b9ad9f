// The set-paper tool: its entries, and what becomes of the cover and the number of pages.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/kept_photos.h"

using Rovenqua::IOrderProduct;

namespace {

// Copied in when a book that is not lay-flat has no cover page left. The book's product ID then
// becomes 0.
constexpr char16_t kDefaultCoverFile[] = u"Modules\\RodadEvur\\DefCover.prj";

// Whether what is outside is there already, and printed where the product's is. A hard cover is made anew each time:
// nothing on it is the user's.
bool hasPrintedCoverOf(IKv4BookPrj& book, IOrderProduct& product) {
    // The zero stands for the number of inner pages. It does no harm here, since the type and the
    // printed flag are compared and the width of the spine is not.
    for (const CoverPage& wanted : coverOf(coverMeasuresOf(product, 0))) {
        if (wanted.type == kPageTypeInnerFrontCover || wanted.type == kPageTypeInnerBackCover) continue;
        const BookPagePtr page = coverPageOfType(book, wanted.type);
        // An object named "objCover" marks a page that is not printed. Finding it on a page that
        // should be printed, or missing it on one that should not, asks for a new cover.
        if (!page || wanted.printed == (PH::FindObjByID(page->GetPePage(), "objCover") != nullptr)) return false;
    }
    return product.IsPrintedCover();
}

// Only that may cost a book pages. One with more than its own product allows is older than the limit.
bool changesProduct(IKv4BookPrj& book, IOrderProduct* product) {
    // An unknown product is no change, so a null product cannot cost the book pages. Ask before
    // _ApplyCoverToBook, which writes the new ID into the book and would make this false.
    return product && product->GetID() != book.GetProductID();
}

// Whoever fits the book anew starts from it.
void noteOwnPaper(IKv4BookPrj& book, KV4_PAPER paper) {
    if (isOldFormat(book)) paper.bindingWidth = 0;
    book.SetPaper(paper);
}

}  // namespace

// The undo argument is left untouched. The result is 1 once the work has run and 0 when run()
// turned the request down.
int32_t CKvBookDoSetPaperImp::Do(uintptr_t paper, intptr_t book, IKVUndoRedoNode**) {
    logStep("CKvBookDoSetPaperImp::Do");
    const int32_t done = run(paper, book, Work::All);
    ZEL_LOG(LogPriority::Information, kBookTag, "CKvBookDoSetPaperImp::Do end bRet = %d", done);
    return done;
}

int32_t CKvBookDoSetPaperImp::DoForCoverFirst(uintptr_t paper, intptr_t book) {
    return run(paper, book, Work::CoverFirst);
}

int32_t CKvBookDoSetPaperImp::DoForNoCover(uintptr_t paper, intptr_t book) { return run(paper, book, Work::NoCover); }

int32_t CKvBookDoSetPaperImp::run(uintptr_t paperAddress, intptr_t which, Work work) {
    auto* paper = reinterpret_cast<KV4_PAPER*>(paperAddress);
    if (!paper || !m_module) return 0;
    const ProductPtr product = productOf(m_module, paper->specId);
    // With an unknown product the size that the caller put into the record stays in force.
    if (product) takePaperFrom(*product, *paper);
    // These two values are marks for the current book, not addresses, so they must not be cast to
    // a project pointer.
    const bool current = which == kCurrentBook || which == kCurrentBookSwitched;
    const BookPtr book = givenOrCurrentBook(current ? nullptr : reinterpret_cast<IKv4Prj*>(which), m_module);
    if (!book || !book->GetPePrj() || !hasBindingOf(*book, product)) return 0;

    const bool mayLosePages = changesProduct(*book, product);
    // Gathered before the cover and the pages are changed, because keepPhotos needs to know what
    // was there to find a place for what has gone.
    const std::vector<CQuvStringW> photos = userPhotosIn(*book);
    setInnerPapers(*book, *paper);
    if (work != Work::NoCover) {
        _ApplyCoverToBook(*paper, *book, work);
        BKT(m_module).UpdateBookTitleAndCopyright(currentBook(m_module), true);
    }
    // Work::CoverFirst leaves the number of pages alone, even above the product's limit.
    if (work != Work::CoverFirst) _LimitInnerPageCount(*book, *paper, mayLosePages);
    noteOwnPaper(*book, *paper);
    // Comes after the limit on pages, so that photos from removed pages and from the old cover are
    // looked after in one go.
    keepPhotos(*m_module, *book, photos);
    // The spine depends on the number of inner pages, so it is fitted once that number is settled.
    BKT(m_module).FitSpine(book);
    BKT(m_module).SetLogoPage(book);
    return 1;
}

// Here 1 means that the number of pages was changed. A book whose cover was renewed but whose
// pages already fit gives 0, as a refused one does.
int32_t CKvBookDoSetPaperImp::DoForV3(uintptr_t paperAddress, intptr_t project) {
    const auto* paper = reinterpret_cast<const KV4_PAPER*>(paperAddress);
    const BookPtr book = asBook(reinterpret_cast<IKv4Prj*>(project));
    if (!paper || !book || !book->GetPePrj() || !m_module) return 0;
    const ProductPtr product = productOf(m_module, paper->specId);
    if (!hasBindingOf(*book, product)) return 0;
    const bool mayLosePages = changesProduct(*book, product);
    setInnerPapers(*book, *paper);
    _ApplyCoverToBook(*paper, *book, Work::All);
    if (!BKT(m_module).UpdateBookTitleAndCopyright(book, false)) return 0;

    const auto [least, most] = pageLimitsOf(*m_module);
    const int32_t pages = book->GetInnerPagesCount();
    // Unlike _LimitInnerPageCount, this also fills up a short book: with limits of 4 and 10, 2
    // pages become 4. 14 pages become 10 if the product changes, and stay 14 otherwise.
    if (pages >= least && (pages <= most || !mayLosePages)) return 0;
    CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(book, pages > most ? most : least, false);
    return 1;
}

void CKvBookDoSetPaperImp::ReSetSpreadCoverHalfShow() {
    if (const BookPtr book = currentBook(m_module)) m_module->SetSpreadCoverHalfShow(book->IsSpreadedBook());
}

void CKvBookDoSetPaperImp::_ApplyCoverToBook(const KV4_PAPER& paper, IKv4BookPrj& book, Work work) {
    logStep("CKvBookDoSetPaperImp::_ApplyCoverToBook");
    IKv4FrameWork* framework = frameworkOf(m_module);
    // With a print service but no usable catalog, the old cover and product ID stay as they are.
    if (framework && framework->GetPrintService() && !isCatalogUsable(m_module)) return;
    BKT tools(m_module);
    const ProductPtr product = productOf(m_module, paper.specId);
    const bool layFlat = book.IsButterflyBinding();
    // Photos and texts are read from the old cover here, since replaceCover may take its pages
    // away.
    const std::vector<CQuvStringW> photos = userPhotosOn(coverPagesOf(book));
    const std::vector<EditedText> texts = editedTextsOnCover(book);

    // Work::CoverFirst counts as renewed from the start: replaceCover is skipped, but photos and
    // edited texts are still put on the cover that is there.
    bool renewed = work == Work::CoverFirst;
    if (product) {
        book.SetProductID(paper.specId);
        BKT::NoteProduct(book, *product);
        if (!renewed && !layFlat && !hasPrintedCoverOf(book, *product)) renewed = replaceCover(book, *product);
        book.SetPageProductID(product->GetPageID());
    }
    if (book.GetCoverPagesCount() == 0 && !layFlat && tools.CopyCoverPagesOfFile(kDefaultCoverFile, &book, false))
        book.SetProductID(0);
    m_module->SetSpreadCoverHalfShow(book.IsSpreadedBook());

    // Fitting precedes the filling, so photos and texts land on a cover that already has its new
    // size.
    tools.FitCover(&book, product);
    if (renewed && product && product->IsPrintedCover()) {
        tools.InitCustomCoverCopyRightText(currentBook(m_module));
        CBookDoAutoFillCover(m_module, &book).After(photos);
    }
    if (renewed) carryTextsToCover(texts, book);
    logStep("CKvBookDoSetPaperImp _ApplyCoverToBook end");
}

// A printed cover can only be the template's own. Without one the book keeps what it has.
bool CKvBookDoSetPaperImp::replaceCover(IKv4BookPrj& book, IOrderProduct& product) {
    BKT tools(m_module);
    if (!product.IsPrintedCover()) return tools.CopyCoverPagesOfFile(BKT::kHardCoverFile, &book, false);
    // The name comes from the book's own property, or else is the default one. A theme template
    // with a cover of its own overrides both.
    CQuvStringW name = propertyOf(book, u"CoverGuid");
    if (name.IsEmpty()) name = BKT::kDefaultCoverGuid;
    if (m_module->GetThemeTemplateCover(&book)) name = u"";
    const auto design = adopt(tools.CreateCustomCover(name, &product));
    if (!design) ZEL_LOG(LogPriority::Error, kBookTag, "The template has no cover beside it, or a damaged one");
    // Without a design, the call is still made for a book with no cover pages at all. A book that
    // has some keeps them, and the false result tells the caller that nothing was renewed.
    if (design || book.GetCoverPagesCount() == 0) tools.PutOnPrintedCover(design, &book);
    return design;
}

// A book below the product's minimum stays as it is, unless it has no page at all.
void CKvBookDoSetPaperImp::_LimitInnerPageCount(IKv4BookPrj& book, const KV4_PAPER& paper, bool mayLosePages) {
    const auto [least, most] = pageLimitsOf(*m_module);
    // Nothing is removed above the limit unless the product changes: with at most 10 pages, 14
    // become 10 under another product and stay 14 under the same one.
    const int32_t pages = book.GetInnerPagesCount(1);
    if (pages > most && mayLosePages) {
        CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(&book, most, false);
    } else if (pages <= 0 && CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(&book, least, false)) {
        // There was no page whose paper the new ones could take.
        setInnerPapers(book, paper);
    }
}

// The set-paper tool: its entries, and what becomes of the cover and the number of pages.

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/sheets.h"

using Rovenqua::IOrderProduct;

namespace {

constexpr char16_t kDefaultCoverFile[] = u"Modules\\RodadEvur\\DefCover.prj";

using Photos = std::vector<CQuvStringW>;

Photos photosOnCover(IKv4BookPrj& book) {
    Photos photos;
    for (const BookPagePtr& page : coverPagesOf(book)) page->GetUserImgFiles(photos);
    return photos;
}

// A book opened with the template of another product still has the cover that it was saved with.
bool hasTexturedFront(IKv4BookPrj& book) {
    const BookPagePtr front = adopt(book.QueryCoverPage(0));
    return front && PH::FindObjByID(front->GetPePage(), "objCover");
}

void logLost(IKv4BookPrj& book, const Photos& before) {
    Photos present;
    if (!before.empty()) book.GetUserImgFiles(present, kShownPhotos);
    for (const CQuvStringW& photo : before)
        if (std::ranges::count(present, photo) == 0) logLeftOut(photo, "no place on the new cover");
}

}  // namespace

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
    if (const ProductPtr product = productOf(m_module, paper->specId)) takePaperFrom(*product, *paper);
    const bool current = which == kCurrentBook || which == kCurrentBookSwitched;
    const BookPtr book = givenOrCurrentBook(current ? nullptr : reinterpret_cast<IKv4Prj*>(which), m_module);
    if (!book || !book->GetPePrj()) return 0;
    const bool force = which == kCurrentBookSwitched && hooksOf(m_module)->SwitchToCurrentProduct();

    setInnerPapers(*book, *paper);
    if (work != Work::NoCover) {
        _ApplyCoverToBook(*paper, *book, force, work);
        BKT(m_module).UpdateBookTitleAndCopyright(currentBook(m_module), true);
    }
    if (work != Work::CoverFirst) _LimitInnerPageCount(*book, *paper);
    BKT(m_module).SetLogoPage(book);
    return 1;
}

int32_t CKvBookDoSetPaperImp::DoForV3(uintptr_t paperAddress, intptr_t project) {
    const auto* paper = reinterpret_cast<const KV4_PAPER*>(paperAddress);
    const BookPtr book = asBook(reinterpret_cast<IKv4Prj*>(project));
    if (!paper || !book || !book->GetPePrj() || !m_module) return 0;
    setInnerPapers(*book, *paper);
    _ApplyCoverToBook(*paper, *book, false, Work::All);
    if (!BKT(m_module).UpdateBookTitleAndCopyright(book, false)) return 0;

    const auto [least, most] = pageLimitsOf(*m_module);
    const int32_t pages = book->GetInnerPagesCount();
    if (pages >= least && pages <= most) return 0;
    CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(book, pages > most ? most : least, false);
    return 1;
}

void CKvBookDoSetPaperImp::ReSetSpreadCoverHalfShow() {
    if (const BookPtr book = currentBook(m_module)) m_module->SetSpreadCoverHalfShow(book->IsSpreadedBook());
}

void CKvBookDoSetPaperImp::_ApplyCoverToBook(const KV4_PAPER& paper, IKv4BookPrj& book, bool force, Work work) {
    logStep("CKvBookDoSetPaperImp::_ApplyCoverToBook");
    IKv4FrameWork* framework = frameworkOf(m_module);
    if (framework && framework->GetPrintService() && !isCatalogUsable(m_module)) return;
    BKT tools(m_module);
    const ProductPtr product = productOf(m_module, paper.specId), old = productOf(m_module, book.GetProductID());
    const bool printed = product && product->IsPrintedCover();
    const bool mixed = product && product->GetBookType() == BOOK_CUSTOM_HARD_E;
    const bool bare = book.GetCoverPagesCount() == 0;
    const bool keepsPrinted = printed && old && old->IsPrintedCover() && !force && !bare && !hasTexturedFront(book);
    const Photos photos = photosOnCover(book);

    if (product) {
        book.SetProductID(paper.specId);
        const bool replaced = work != Work::CoverFirst && !keepsPrinted && replaceCover(book, *product);
        // Only once for each cover: a reloaded book has these pages already.
        if (mixed && (bare || replaced)) tools.CopyCoverPagesOfFile(BKT::kHardCoverFile, &book, true);
        book.SetPageProductID(product->GetPageID());
    }
    if (book.GetCoverPagesCount() == 0 && tools.CopyCoverPagesOfFile(kDefaultCoverFile, &book, false))
        book.SetProductID(0);
    m_module->SetSpreadCoverHalfShow(book.IsSpreadedBook());

    if (printed) {
        tools.InitCustomCoverPaperInfo(&book, product);
        if (!keepsPrinted || work == Work::CoverFirst) {
            tools.InitCustomCoverCopyRightText(currentBook(m_module));
            CBookDoAutoFillCover(m_module, &book).After();
        }
    } else {
        _SetCoverPagePaperInfo(paper, book);
        _InitNotPrintedHardCoverObjs();
    }
    if (mixed) tools.SetHardNotPrintedCoverOutTexture(&book, BKT::GetDefaultTexture(true));
    logLost(book, photos);
    logStep("CKvBookDoSetPaperImp _ApplyCoverToBook end");
}

// A printed cover can only be the template's own. Without one the book keeps what it has.
bool CKvBookDoSetPaperImp::replaceCover(IKv4BookPrj& book, IOrderProduct& product) {
    BKT tools(m_module);
    if (!product.IsPrintedCover()) return tools.CopyCoverPagesOfFile(BKT::kHardCoverFile, &book, false);
    CQuvStringW name = propertyOf(book, u"CoverGuid");
    if (name.IsEmpty()) name = BKT::kDefaultCoverGuid;
    if (m_module->GetThemeTemplateCover(&book)) name = u"";
    const auto cover = adopt(tools.CreateCustomCover(name, &product));
    if (cover) tools.CopyCoverPages(cover, &book, false, nullptr);
    return cover;
}

void CKvBookDoSetPaperImp::_InitNotPrintedHardCoverObjs() {
    const BookPtr book = currentBook(m_module);
    const ProductPtr product = book ? productOf(m_module, book->GetProductID()) : ProductPtr();
    if (!product) return;
    BKT tools(m_module);
    // Also a calendar or a card gets this cover. With its window left in, their first page would lose its design.
    tools.InitHardNotPrinteFrontOutCoverObjs(book, product);
    const int32_t type = product->GetBookType();
    if (type != BOOK_CLASSIC_HARD && type != BOOK_CLASSIC_WINDOW && type != BOOK_THUMB_COPIES)
        return tools.FitHardCoverTexture(book);
    uint32_t colour = 0;
    product->GetInnerCoverColor(colour);

    tools.SetHardNotPrintedCoverOutTexture(book, BKT::GetDefaultTexture(false));
    tools.SetHardNotPrintedCoverInnerColor(book, colour);
    tools.InitHardNotPrinteFrontInnerCoverObjs(book, product);
    tools.PrepareOutCoverHolePicData(book, product);
}

// A book below the product's minimum stays as it is, unless it has no page at all.
void CKvBookDoSetPaperImp::_LimitInnerPageCount(IKv4BookPrj& book, const KV4_PAPER& paper) {
    const auto [least, most] = pageLimitsOf(*m_module);
    const int32_t pages = book.GetInnerPagesCount(1);
    if (pages > most) {
        CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(&book, most, false);
    } else if (pages <= 0 && CDoChangeBookInnerPagesNum(m_module).SetBookNewInnerNum(&book, least, false)) {
        // There was no page whose paper the new ones could take.
        setInnerPapers(book, paper);
    }
}

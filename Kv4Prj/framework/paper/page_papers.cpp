// The set-paper tool's work page by page.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

// Books of the old format know no binding, and are designed for whatever paper they get.
void setOldFormatSheet(IKv4PrjPage& page, KV4_PAPER paper) {
    // The parameter is a copy, so the caller keeps his binding. It must be zero before the sheet
    // and the pixel size are worked out from it.
    paper.bindingWidth = 0;
    setSheet(page, paper);
    const __tag_size size = pixelsOf(paper);
    page.GetPePage()->SetDesignSize(&size);
    PH::SetCurPaperAsDesign(page.GetPePage());
}

// A lay-flat spread is two sheets wide: sheets of 8 x 8 are noted as 16 x 8. Other books get
// zeros, so that no size from an earlier paper remains.
void noteSpreadSize(IKv4BookPrj& book, const KV4_PAPER& paper) {
    const bool layFlat = book.IsButterflyBinding();
    CPEPropertyWrapper* properties = book.GetPEPropWrapper();
    properties->SetPropertyDouble(u"realpaperw", layFlat ? 2 * sheetOf(paper).cx : 0.0);
    properties->SetPropertyDouble(u"realpaperh", layFlat ? sheetOf(paper).cy : 0.0);
    properties->SetPropertyInt(u"isButterfly", layFlat);
}

// The photo areas of a page; a spread may have two.
struct Layouts {
    // Both pointers come with a reference, which Attach takes over without adding one. On a page
    // with a single photo area, right stays null and second is empty.
    explicit Layouts(IKv4BookPage& page) {
        IKvPrjObjSmartPhotoLayout* right = nullptr;
        first.Attach(page.QuerySmartPhotoLayoutObj(objectFactory(), 0, &right));
        second.Attach(right);
    }
    CKVAutoPtr<IKvPrjObjSmartPhotoLayout> first, second;
};

// Resets only the offsets, so the frame keeps its size and rotation. A first object of another
// kind is left alone.
void centreFirstFrame(IKvPrjObjSmartPhotoLayout& layout) {
    const auto frame = adopt(layout.QuerySubObj(0));
    if (!frame || frame->GetType() != kKindFrame) return;
    place(frame->GetPeObj(), {}, kOffsets);
    if (ILayer* photo = PH::GetLayer(frame->GetUserImgObj())) photo->FitOut();
}

}  // namespace

// Gives each page its new sheet and then lays its photo areas anew. Books of the old format get
// only the sheet and the backgrounds.
void CKvBookDoSetPaperImp::DoSetInnerPagePaperInfo(IKv4BookPrj* book, const KV4_PAPER& paper) {
    logStep("CKvBookDoSetPaperImp::DoSetInnerPagePaperInfo");
    if (!book || !book->GetPePrj()) return;
    noteSpreadSize(*book, paper);
    const ProductPtr product = productOf(m_module, paper.specId);
    const bool window = hasWindow(product), oldFormat = isOldFormat(*book), layFlat = book->IsButterflyBinding();

    // The count and the query in the loop must follow the same choice. The old format counts all
    // book pages, so index 0 need not be an inner page there.
    const int32_t count = oldFormat ? book->GetKvPageCount() : book->GetInnerPagesCount();
    for (int32_t index = 0; index < count; ++index) {
        const BookPagePtr page = adopt(oldFormat ? book->QueryBookPage(index) : book->QueryInnerPage(index));
        // A printed cover has a sheet of its own. On a small one, its background would shrink for good.
        if (!page || page->GetPageType() == kPageTypeSpreadCover) continue;
        // Begin must come before the sheet changes. The photo areas are fetched before End, and
        // laid anew only after it.
        PH::CPrePostSetPaper keeper(page);
        keeper.Begin();
        if (oldFormat)
            setOldFormatSheet(*page, paper);
        else
            setSheet(*page, paper, layFlat && book->IsButterflyInnerPage(index));
        const Layouts layouts(*page);
        keeper.End();
        page->UpdateKvBkgObjs();

        const bool first = index == 0;
        if (first && window) page->SetPropInt(u"PageLayoutType", 1);
        if (!layouts.first || oldFormat) continue;
        if (first) {
            // Written for both cases, so a page that loses its window loses the mark too. In the
            // same way its cells get their gestures back below.
            layouts.first->SetPropInt(kBehindWindowKey, window);
            layouts.first->SetThemeLayout(!window && book->IsThemeBook());
            for (const auto& cell : cellsOf(*page)) allowGestures(cell->GetPeObj(), !window);
        }
        // The window decides where the first page's photo lies. All other pages compute their
        // photo areas from the new sheet.
        if (first && window) {
            BKT(m_module).PlaceLayoutBehindWindow(page, product);
            BKT(m_module).InitFirstInnerPageCopyRightText(book, product);
        } else {
            page->InitSmartPhotoLayoutRect(layouts.first, layouts.second);
        }
        // Comes last, when the areas have their final rectangles.
        layouts.first->PostSizeChanged();
        if (layouts.second) layouts.second->PostSizeChanged();
    }
    logStep("CKvBookDoSetPaperImp::DoSetInnerPagePaperInfo end");
}

void CKvBookDoSetPaperImp::setInnerPapers(IKv4BookPrj& book, const KV4_PAPER& paper) {
    const BookPagePtr first = adopt(book.QueryInnerPage(0));
    const auto layout = adopt(first ? first->QueryPhotoLayoutObj() : nullptr);
    // Must be read before the pages are set, since that overwrites the mark with the new product's
    // state.
    const bool wasBehindWindow = layout && layout->GetPropInt(kBehindWindowKey, 0) == 1;
    DoSetInnerPagePaperInfo(&book, paper);
    _UpdateFirstInnerPageForCover(book, paper, wasBehindWindow);
}

// Finishes the first inner page once all sheets are set. The book's product id can still be the
// former one here, and comparing it with the paper's product shows whether the product changes.
void CKvBookDoSetPaperImp::_UpdateFirstInnerPageForCover(IKv4BookPrj& book, const KV4_PAPER& paper,
                                                         bool wasBehindWindow) {
    const ProductPtr product = productOf(m_module, paper.specId);
    const BookPagePtr page = adopt(book.QueryInnerPage(0));
    if (!product || !page) return;
    BKT(m_module).InitFirstInnerPageCopyRightText(&book, product);
    const auto layout = adopt(page->QueryPhotoLayoutObj());
    if (!layout) return;

    if (!hasWindow(product)) {
        // Only a change from a window to a printed cover moves the frame, which had been placed
        // for the window.
        if (product->IsPrintedCover() && hasWindow(productOf(m_module, book.GetProductID()))) centreFirstFrame(*layout);
        return;
    }
    const std::vector<CQuvStringW> photos = photosOf(*page);
    // Laying the photo again would undo how the user has cropped it. And a page that has several under this product
    // was made when the cover's file, and so its window, was missing.
    if (wasBehindWindow || (photos.size() > 1 && book.GetProductID() == paper.specId)) return;
    // The others find a place further inside.
    std::vector<SUBFRAME_FILE_NODE> kept;
    // Of three photos on the page only the first goes behind the window. Without photos the list
    // stays empty, and the page is still laid out.
    if (!photos.empty()) kept.push_back({photos.front(), 0, 0});
    if (book.IsThemeBook())
        BKT(m_module).UpdateNotPrintedCoverFirstInnerPageForThemeBook(page, kept);
    else
        layout->AddImageFiles(kept, nullptr, 0xFFFF);
}

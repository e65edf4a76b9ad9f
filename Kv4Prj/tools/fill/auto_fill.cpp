// From a book fresh from its template to the user's book: photos onto the cover, then new inner pages for the others.

#include <algorithm>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/tools/fill/cover_fill.h"
#include "Kv4Prj/tools/fill/fillers.h"
#include "Kv4Prj/tools/fill/theme_plan.h"
#include "Kv4Prj/tools/inner_pages.h"

namespace {

using Photos = std::vector<CQuvStringW>;

// Keeps nothing but the module between calls. What ties the steps of one run together is the photo
// list in the request: the cover step shortens it in place, and the rest becomes the order for one
// of the two fillers. These answer detached pages, so the book's inner pages stay untouched until
// _UpdateProject exchanges them in one go.
class CBookDoAutoFillImg : public KvObject<IDoToolBase> {
public:
    explicit CBookDoAutoFillImg(IKvBookModuleInternal* module) : m_module(module) {}

    // `record` carries the address of a tagAutoFillParam, and its size field must match before
    // anything else in it is read. 0 means that nothing was started.
    int32_t Do(uintptr_t project, intptr_t record, IKVUndoRedoNode**) override {
        auto* request = reinterpret_cast<tagAutoFillParam*>(record);
        if (!request || request->size != tagAutoFillParam::kSize || !frameworkOf(m_module)) return 0;
        const BookPtr book = givenOrCurrentBook(reinterpret_cast<IKv4Prj*>(project), m_module);
        if (!book || !book->GetPePrj()) return 0;
        DoFillImp(*book, *request);
        // DoFillImp reports nothing back, so this also runs after a cancelled fill or one without
        // new pages, and the answer is 1 all the same.
        BKT(m_module).FitSpine(book);
        return 1;
    }

    int32_t GetBookMaxNeededPicNum(int32_t pages, const Photos& photos, uint32_t productId, uint32_t templateId,
                                   const CQuvStringW& templateFile, int32_t cap) override {
        IKv4FrameWork* framework = frameworkOf(m_module);
        if (!framework) return 0;
        // A file path wins over the id, which is only looked up when the path is empty.
        const bool byId = templateFile.IsEmpty() && templateId != 0;
        return countPhotosNeeded(*m_module, pages, photos, productId,
                                 byId ? framework->GetTempalteFileByID(templateId, 0, 0).templateFile : templateFile,
                                 cap);
    }

private:
    void DoFillImp(IKv4BookPrj& book, tagAutoFillParam& request) {
        IKv4FrameWork& framework = *m_module->GetFrameWork();
        // Has to come before the photos are read below, since it takes those that the cover shows
        // off the request's list.
        _PreProcessBookCover(book, request);
        framework.SetFillProgressInfo(2, 1, u"IDD_SORT_USERPIC", nullptr);
        const PhotoRecords photos = s_FileVec2CellVec(*framework.GetKvFileInfoCache(), request.photos);
        // The cover keeps its new photos at this point; the inner pages are still the old ones.
        if (framework.IsFillProgressCanceled()) return;

        const auto [least, most] = pageLimitsOf(*m_module, request.pagesBefore);
        // With limits of 20 and 40, a book of 12 pages counts as 20 and one of 60 as 40. The upper
        // limit is applied last, so it wins if the two ever contradict each other.
        const int32_t present = std::min(std::max(book.GetInnerPagesCount(1), least), most);
        const FillOrder order = {.module = *m_module,
                                 .book = book,
                                 .photos = photos,
                                 .pages = request.flags & kFillCountByPhotos ? kPagesByPhotos : present,
                                 .mostPages = most,
                                 .photosAway = request.photosAway,
                                 .backgrounds = (request.flags & kFillBackgrounds) != 0};
        const BookPages pages = book.IsThemeBook() ? _FillThemeBook(order) : _FillSmartBook(order);
        // A filler that fails has logged its photos itself and answers no pages, so only a refused
        // exchange is logged here.
        if (!pages.empty() && !_UpdateProject(book, pages)) logUnplaced(photos, {}, "the book is locked");
    }

    // Afterwards the request lists only what still needs a page.
    void _PreProcessBookCover(IKv4BookPrj& book, tagAutoFillParam& request) {
        // Here cells count as free by their LayerEdited property, even with a user's photo in
        // them; the way below only gives away cells for which showsSample holds.
        if (request.flags & kFillCover && !book.IsButterflyBinding())
            return CBookDoAutoFillCover(m_module, &book).FillCover(request.photos);
        // Copied first because fillCover erases from the list, and one product gets the full list
        // back.
        const Photos all = request.photos;
        fillCover(*m_module, book, request.photos, showsSample);
        // This cover repeats photos from inside.
        if (isOfType(productOf(m_module, book.GetProductID()), u"customhardBF")) request.photos = all;
    }

    bool _UpdateProject(IKv4BookPrj& book, const BookPages& pages) {
        CKv4LogoPageTool logoPages;
        // The same tool object has to span the exchange: it reserves while the old pages are there
        // and processes once the new ones are in.
        logoPages.ReserveLogoPage(&book);
        if (!replaceInnerPages(book, pages)) return false;
        logoPages.ProcessLogoPage(&book, 0, CKv4LogoPageTool::kKeepEmptyPages);
        if (book.IsCoverHasHole()) _ProcessFirstInnerPageForHoleCover(book);
        // Sent after the logo and window steps, so that whoever is told finds the pages as they
        // will stay.
        book.ProcessNotify(kBookPagesChanged, 0);
        return true;
    }

    // Without a first page or a layout on it there is nothing to arrange, and the update still
    // counts as done.
    void _ProcessFirstInnerPageForHoleCover(IKv4BookPrj& book) {
        const BookPagePtr page = adopt(book.QueryInnerPage(0));
        const auto layout = adopt(page ? page->QueryPhotoLayoutObj() : nullptr);
        if (!layout) return;
        const ProductPtr product = productOf(m_module, book.GetProductID());
        BKT tools(m_module);
        tools.PlaceLayoutBehindWindow(page, product);
        tools.InitFirstInnerPageCopyRightText(&book, product);
        layout->PostSizeChanged();
        tools.PrepareOutCoverHolePicData(&book, product);
    }

    IKvBookModuleInternal* m_module;
};

}  // namespace

// Nothing here keeps the pointer, so letting go of the object is up to the caller.
IDoToolBase* createAutoFillTool(IKvBookModuleInternal* module) { return new CBookDoAutoFillImg(module); }

// Another template for the current book: a new book is built beside it, and takes its place inside its document.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/fill/cover_fill.h"
#include "Kv4Prj/tools/fill/fillers.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/kept_photos.h"

namespace {

// The variant of the template that has the book's orientation, as far as one exists.
CQuvStringW inOrientationOf(IKv4BookPrj& book, const CQuvStringW& file) {
    CQuvStringW brother;
    if (!BKT::IsTemplateHasBrother(file) || !BKT::GetBrotherTemplate(file, brother)) return file;
    KV4_PAPER paper;
    book.GetPaper(paper);
    const double width = paper.width * printedSidesOfAPage(book);
    const bool mismatch =
        (BKT::IsLandscapFlag(file) && width < paper.height) || (BKT::IsPortaitFlag(file) && width > paper.height);
    return mismatch || !PathFileExists(file) ? brother : file;
}

void copyProperty(const char16_t* key, IKv4Prj& from, IKv4Prj& to) {
    to.GetPEPropWrapper()->SetPropertyString(key, propertyOf(from, key));
}

void copyIdentity(IKv4BookPrj& old, IKv4BookPrj& fresh) {
    CQuvStringW name;
    old.GetProjectName(name);
    fresh.SetProjectName(name, 0);
    fresh.SetEnableOrder(old.GetEnableOrder());
    copyProperty(u"Guid", old, fresh);
}

void copyStyle(IKv4BookPrj& old, IKv4BookPrj& fresh) {
    CQuvStringW frame, background, algorithm;
    old.GetFrameObjID(frame);
    old.GetBkgObjID(background, 0);
    old.GetPhotoLayoutAlgorithmID(algorithm);
    fresh.SetFrameObjID(frame);
    fresh.SetBkgObjID(background);
    fresh.SetPhotoLayoutAlgorithmID(algorithm);
    fresh.SetPropInt(u"usebknum", old.GetPropInt(u"usebknum", 0));
    copyProperty(u"themeid", old, fresh);
    copyProperty(u"usebkguid", old, fresh);
}

// All of it. A lay-flat template may bring a cover of its own, which then stays.
void takeOverCover(IKv4BookPrj& old, IKv4BookPrj& fresh) {
    const BookPages pages = coverPagesOf(old);
    if (pages.empty()) return;
    int32_t firstInside = 0, lastInside = -1, front = 0;
    old.GetInnerPagesIndex(firstInside, lastInside);
    fresh.RemoveAllCoverPage();
    for (const BookPagePtr& page : pages) {
        const BookPagePtr copy = cloneOf(*page);
        if (!copy) continue;
        // Designers call their covers as they like, so only its side tells what a page is.
        if (lastInside < 0)
            BKT::InsertCoverPage(fresh, *copy);
        else
            fresh.InsertPage(old.GetPageIndex(page) < firstInside ? front++ : -1, copy);
    }
}

// Those inside change places until they stand in the order of the list.
void putInOrder(IKv4BookPrj& book, const std::vector<CQuvStringW>& photos) {
    Cells cells;
    std::vector<CQuvStringW> others = photos;
    for (const BookPagePtr& page : innerPagesOf(book))
        for (const auto& cell : openCellsOf(*page))
            if (takeOnce(others, layerFileOf(*cell))) cells.push_back(cell);
    auto next = cells.begin();
    for (const CQuvStringW& photo : photos)
        if (!takeOnce(others, photo)) showUserPhoto(**next++, photo);
}

class CBookDoChangeTemplate : public KvObject<IDoToolBase> {
public:
    explicit CBookDoChangeTemplate(IKvBookModuleInternal* module) : m_module(module) {}

    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override {
        if (!out || !(id == IID_Kv4DoChangeTemplate)) return 1;
        KvAddRef();
        *out = static_cast<IDoToolBase*>(this);
        return 0;
    }

    int32_t Do(uintptr_t onSelectedProduct, intptr_t node, IKVUndoRedoNode**) override {
        return node && DoChangeTemplate(onSelectedProduct != 0, *reinterpret_cast<const TTplNodeInfo*>(node));
    }

private:
    bool DoChangeTemplate(bool onSelectedProduct, const TTplNodeInfo& node) {
        const BookPtr old = currentBook(m_module);
        if (!old || !old->GetPePrj() || old->GetPePrj()->IsLocked() || !isBoundAs(*old, node)) return false;
        const BookPtr fresh = load(*old, node);
        if (!fresh) return false;

        // From here on nothing is refused.
        hooksOf(m_module)->PostCreateKv4Prj(fresh);
        KV4_PAPER paper = givePaper(*old, *fresh, onSelectedProduct);
        if (onSelectedProduct) copyStyle(*old, *fresh);
        copyIdentity(*old, *fresh);
        takeOverCover(*old, *fresh);

        const bool printed = old->IsCoverPrintable(), oldFormat = isOldFormat(*old);
        // A fill passes over what cannot be read, which may only be away. Then the cover keeps its photos, too.
        const std::vector<CQuvStringW> photos = photosToPlace(*old);
        tagAutoFillParam fill = {.photos = photos, .flags = kFillCountByPhotos | kFillCover};
        const size_t readable = moveReadableFirst(*m_module, fill.photos);
        std::vector<CQuvStringW> away(fill.photos.begin() + readable, fill.photos.end());
        fill.photos.resize(readable);
        const bool areSomeAway = !away.empty();
        if (areSomeAway) fill.flags = kFillCountByPhotos;
        const std::vector<WrittenPage> written = writtenPagesIn(*old);
        if (old->GetProductID() == fresh->GetProductID()) fill.pagesBefore = old->GetInnerPagesCount(1);
        fresh->CopyProject(old, onSelectedProduct ? kProjectPaths | kProjectThemeLists : uint32_t{kProjectPaths});

        CQuvStringW cover = oldFormat && node.coverGuid.IsEmpty() ? BKT::kDefaultCoverGuid : node.coverGuid;
        const bool ownCover = !staysBare(*fresh) && !BKT::FindCoverFile(fresh->GetTemplateFile()).IsEmpty();
        if ((printed && !node.coverGuid.IsEmpty()) || ownCover || oldFormat)
            adopt(createCoverChangeTool(m_module))->ChangeCustomCover(cover, false);
        // What is left of the old cover that the product doesn't have is exchanged here.
        CKvBookDoSetPaperImp(m_module).Do(reinterpret_cast<uintptr_t>(&paper),
                                          reinterpret_cast<intptr_t>(static_cast<IKv4Prj*>(fresh)), nullptr);
        for (const CQuvStringW& photo : userPhotosOn(coverPagesOf(*fresh))) takeOnce(away, photo);
        fill.photosAway = static_cast<int32_t>(away.size());
        adopt(createAutoFillTool(m_module))
            ->Do(reinterpret_cast<uintptr_t>(static_cast<IKv4Prj*>(fresh)), reinterpret_cast<intptr_t>(&fill), nullptr);
        if (areSomeAway) {
            keepPhotos(*m_module, *old, photos, fill.pagesBefore);
            putInOrder(*old, photos);
            BKT(m_module).FitSpine(old);
        }
        carryTextsInside(written, *old);
        keepCurrentPageInside(*old);
        // The old wrapper stays the current book.
        old->SetDirty(1);
        return true;
    }

    // A lay-flat book, a card or a calendar may have no cover, and gets none with a new design.
    bool staysBare(IKv4BookPrj& book) const {
        const ProductPtr product = productOf(m_module, book.GetProductID());
        return book.GetCoverPagesCount() == 0 && (book.IsButterflyBinding() || (product && !product->IsPrintedCover()));
    }

    // A template doesn't say how its product is bound. One that the catalogue doesn't list may suit any.
    bool isBoundAs(IKv4BookPrj& book, const TTplNodeInfo& node) const {
        const uint32_t product = GetPrjLibImp()->GetProductOfTemplate(node.templateFile);
        return hasBindingOf(book, givenOrSelectedProduct(m_module, 0)) &&
               (product == 0 || hasBindingOf(book, productOf(m_module, product)));
    }

    // Null unless the photos can be filled into it.
    BookPtr load(IKv4BookPrj& old, const TTplNodeInfo& node) {
        CQuvStringW file = node.templateFile;
        BKT(m_module).RedirectTemplateByPageNum(0, file);
        const BookPtr fresh = asBook(adopt(CreateKv4Prj()));
        if (!fresh) return {};
        fresh->CreateFromTemplate(inOrientationOf(old, file));
        if (!fresh->GetPePrj() || fresh->GetPePrj()->IsLocked()) return {};
        const std::vector<int32_t> cells = CBookInnerPagesMgrTool(m_module, fresh).CountCells();
        if (std::ssize(cells) < kSmallestTheme &&
            !takesWholeTheme(themeOrderFor(*m_module, cells, fresh->IsButterflyBinding())))
            return {};

        fresh->GetPEPropWrapper()->SetPropertyString(u"templateID", node.templateKey);
        CQuvStringW frame;
        old.GetFrameObjID(frame);
        if (!frame.IsEmpty() && fresh->IsThemeBook()) fresh->SetFrameObjID(frame);
        fresh->SetProjectFlag(1, kProjectTemplateChanged);
        return fresh;
    }

    // The selected product's when that is asked for and can be had, else the old book's.
    KV4_PAPER givePaper(IKv4BookPrj& old, IKv4BookPrj& fresh, bool onSelectedProduct) {
        KV4_PAPER paper;
        uint32_t productId = 0;
        if (onSelectedProduct && GetPrjLibImp()->GetOrderSelPaper(paper, productId)) {
            const ProductPtr product = productOf(m_module, productId);
            fresh.SetPageProductID(product ? product->GetPageID() : old.GetPageProductID());
        } else {
            KV4_MARGIN margin;
            old.GetPaper(paper);
            old.GetMargin(margin);
            fresh.SetMargin(margin);
            fresh.SetPageProductID(old.GetPageProductID());
            productId = old.GetProductID();
        }
        fresh.SetPaper(paper);
        fresh.SetProductID(productId);
        return paper;
    }

    IKvBookModuleInternal* m_module;
};

}  // namespace

IDoToolBase* createTemplateChangeTool(IKvBookModuleInternal* module) { return new CBookDoChangeTemplate(module); }

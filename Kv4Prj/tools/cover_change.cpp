// Another cover for the current book. What the user put on the old one goes along.

#include <algorithm>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/fill/cover_fill.h"
#include "Kv4Prj/tools/kept_photos.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"

using namespace ProjectEngine;

namespace {

using Photos = std::vector<CQuvStringW>;

// Of a printed cover the cells, then the frames that lie outside its holders; of a canvas book the cells in front and
// on the back. No other cover shows photos that the user chose.
Cells photoPlacesOf(IKv4BookPrj& book) {
    if (!book.IsCoverPrintable()) return isCanvasBook(book) ? coverCellsOf(book) : Cells();
    const BookPagePtr cover = adopt(book.QueryCoverPage(0));
    Cells places = openCellsOf(*cover);
    IPage* sheet = cover->GetPePage();
    // Goes through the sheet's own objects only. Frames come after the cells, and carryPhotos
    // deals out photos in this order, so another order would put them in other places.
    for (int32_t index = 0; index < sheet->GetObjectCount(); ++index) {
        const auto object = wrapOuter(adopt(sheet->RetainSubObject(index)));
        if (isKind(object, kKindFrame) && isOpen(*object)) places.push_back(object);
    }
    return places;
}

Photos photosOnCoverOf(IKv4BookPrj& book) {
    Photos photos;
    const auto add = [&](const CQuvStringW& photo) {
        // A photo that shows in two places is kept once: A, B, A becomes A, B. The list follows
        // the order of the places, which lets the first photo go to the first place again.
        if (!photo.IsEmpty() && std::ranges::count(photos, photo) == 0) photos.push_back(photo);
    };
    for (const auto& place : photoPlacesOf(book))
        if (whosePicture(*place) == PictureOf::User) add(layerFileOf(*place));
    // On any other cover, users may have put some themselves.
    std::ranges::for_each(userPhotosOn(coverPagesOf(book)), add);
    return photos;
}

void topUpFromInnerPages(Photos& photos, IKv4BookPrj& book, size_t wanted) {
    for (const BookPagePtr& page : innerPagesOf(book)) {
        if (photos.size() >= wanted) return;
        for (const CQuvStringW& photo : photosOf(*page)) {
            // Case makes no difference here, so one file spelled in two ways isn't taken twice.
            const auto same = [&](const CQuvStringW& held) { return CKV4StrTool::EqualI(held, photo); };
            if (photos.size() < wanted && std::ranges::none_of(photos, same)) photos.push_back(photo);
        }
    }
}

void topUpFromTheEnd(Photos& photos, IKv4BookPrj& book, size_t wanted) {
    Photos all;
    // Not asked for when there are enough already; the loop below then has nothing to go through.
    // Otherwise it takes the book's last photos first.
    if (photos.size() < wanted) book.GetUserImgFiles(all, kShownPhotos);
    for (auto photo = all.rbegin(); photo != all.rend() && photos.size() < wanted; ++photo)
        if (std::ranges::count(photos, *photo) == 0) photos.push_back(*photo);
}

// The old cover's photos first; cells of a printed cover that are left show photos from inside. Answers those without a
// place.
Photos carryPhotos(Photos photos, IKv4BookPrj& book) {
    const Cells places = photoPlacesOf(book);
    // Cut off before the topping up, so it holds only photos of the old cover: three photos for
    // two places leave the third, one photo for two places leaves none. The min keeps the iterator
    // inside the list.
    const Photos left(photos.begin() + std::min(places.size(), photos.size()), photos.end());
    if (book.IsCoverPrintable()) {
        // The inner pages, from the first on, supply the cells; what is still wanted for the
        // frames, which come last, is taken from the end of the book.
        topUpFromInnerPages(photos, book, openCellsOf(*adopt(book.QueryCoverPage(0))).size());
        topUpFromTheEnd(photos, book, places.size());
    }
    for (size_t index = 0; index < places.size(); ++index) {
        if (index < photos.size())
            showUserPhoto(*places[index], photos[index]);
        else if (whosePicture(*places[index]) == PictureOf::Nobody)
            places[index]->SetLayerFileName(CKvPath::GetDemoPicFile());
    }
    return left;
}

class CKv4ModuleChangeCoverImp : public KvObject<IKv4ChangeCover> {
public:
    explicit CKv4ModuleChangeCoverImp(IKvBookModuleInternal* module) : m_module(module) {}

    CQuvStringW FindThemeCover() override {
        CQuvStringW file;
        BKT(m_module).GetTemplateCover(currentBook(m_module), file);
        return file;
    }

    bool ChangeHardCover(uint32_t productId, bool) override {
        const BookPtr book = currentBook(m_module);
        if (!book || book->GetProductID() == productId) return false;
        const ProductPtr product = productOf(m_module, productId);
        if (!isCatalogUsable(m_module) || !product || !hasBindingOf(*book, product)) return false;
        // Starts from the book's present paper, so that only the product in it changes. The
        // refusals are all above, before the book is touched.
        KV4_PAPER paper;
        book->GetPaper(paper);
        paper.specId = productId;
        book->SetProductID(productId);
        book->SetPaper(paper);
        BKT(m_module).SetHardNotPrintedCoverOutTexture(book, BKT::GetDefaultTexture(false));
        book->SetDirty(1);
        return true;
    }

    bool ChangeCustomCover(CQuvStringW& name, bool) override {
        const BookPtr book = currentBook(m_module);
        const ProductPtr product = book ? productOf(m_module, book->GetProductID()) : ProductPtr();
        if (!product || product->GetBookType() == BOOK_CLASSIC_HARD || hasWindow(product)) return false;
        if (!name.IsEmpty() && CKV4StrTool::EqualI(propertyOf(*book, u"CoverGuid"), name)) return false;
        // Made before the book is touched, so the old cover stays on when there is no design to be
        // had.
        const auto design = adopt(BKT(m_module).CreateCustomCover(name, product));
        if (!design) return false;

        // Photos and texts have to be read while the old cover is still on; after
        // PutOnPrintedCover the book answers for the new one.
        const Photos photos = photosOnCoverOf(*book);
        const std::vector<EditedText> texts = editedTextsOnCover(*book);
        BKT tools(m_module);
        tools.PutOnPrintedCover(design, book);
        tools.FitCover(book, product);
        tools.InitCustomCoverCopyRightText(book);
        // carryPhotos asks the book for its places and so has to run with the new cover on. The
        // photos that it can't place go to keepPhotos instead of being dropped.
        keepPhotos(*m_module, *book, carryPhotos(photos, *book));
        carryTextsToCover(texts, *book);
        tools.FitSpine(book);
        tools.SetLogoPage(book);
        book->SetDirty(1);
        return true;
    }

private:
    IKvBookModuleInternal* m_module;
};

}  // namespace

IKv4ChangeCover* createCoverChangeTool(IKvBookModuleInternal* module) { return new CKv4ModuleChangeCoverImp(module); }

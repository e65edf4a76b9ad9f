// Books whose pages are computed instead of copied from a theme.

#include <set>

#include "Kv4Prj/book/project/butterfly_book.h"
#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/layout/manager.h"

namespace {

// Every template of today makes a theme book.
struct SmartInside : CKv4BookPrj {
    using CKv4BookPrj::CKv4BookPrj;
    // Answering 0 sends the tools down their way for books without a theme, where makePages, for
    // example, clones one seed page.
    int32_t IsThemeBook() override { return 0; }
};

// The shop's book is wrapped twice: SmartInside denies the theme, and the printed or lay-flat book
// around it is the one that gets filled.
void expectEveryPhotoOnce(BookKind kind, int photos, uint32_t flags, int32_t backgroundsInUse) {
    // The book starts without photos, so the photos found at the end come from the fill.
    BookShop shop({.kind = kind, .photos = 0});
    ASSERT_TRUE(shop.create());
    IKv4Prj* smart = new SmartInside(share(static_cast<IKv4Prj*>(shop.book())).Detach());
    CKVAutoPtr<IKv4BookPrj> book;
    book.Attach(kind == BookKind::LayFlat ? new CKv4ButterflyBookPrj(smart) : new CKv4BookPrj(smart));
    book->SetPropInt(u"usebknum", backgroundsInUse);
    book->SetPhotoLayoutAlgorithmID(kGridLayoutId);

    tagAutoFillParam order;
    order.flags = flags;
    // Multisets leave the order free but count repeats, so a photo that is lost or shown twice
    // makes them differ.
    std::multiset<std::string> wanted, shown;
    for (int number = 0; number < photos; ++number) {
        order.photos.push_back(shop.addPhoto(std::to_string(number) + ".jpg", number));
        wanted.insert(toUtf8(order.photos.back()));
    }
    const auto tool = shop.tool<IDoToolBase>(IID_KV4DoAutoFillImg);
    ASSERT_TRUE(tool->Do(reinterpret_cast<uintptr_t>(static_cast<IKv4Prj*>(book.get())),
                         reinterpret_cast<intptr_t>(&order), nullptr));
    for (const CQuvStringW& photo : photosOf(*book)) shown.insert(toUtf8(photo));
    EXPECT_EQ(shown, wanted) << outlineOf(*book);
}

TEST(SmartFill, ShowsEveryPhotoOnce) {
    // Three kinds, three numbers of photos and three ways to fill make 27 books, each built anew.
    for (const BookKind kind : {BookKind::Printed, BookKind::Window, BookKind::LayFlat})
        for (const int photos : {1, 7, 12}) {
            SCOPED_TRACE("kind " + std::to_string(uint32_t(kind)) + ", " + std::to_string(photos) + " photos");
            expectEveryPhotoOnce(kind, photos, kFillCountByPhotos, 0);
            expectEveryPhotoOnce(kind, photos, kFillCountByPhotos | kFillBackgrounds, 0);
            expectEveryPhotoOnce(kind, photos, kFillCountByPhotos | kFillBackgrounds, 2);
        }
}

}  // namespace

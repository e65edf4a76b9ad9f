// A book from before its shop lowered the number of pages that the product may have.

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/test_changes.h"

namespace {

struct LongBook : BookShop {
    explicit LongBook(BookKind kind) : BookShop({.kind = kind, .photos = 16}) {
        EXPECT_TRUE(create());
        std::string catalog = readFile(catalogFile());
        constexpr std::string_view kLimit = "pagemax='40'";
        for (size_t at = 0; (at = catalog.find(kLimit, at)) != catalog.npos;)
            catalog.replace(at, kLimit.size(), "pagemax='10'");
        writeFile(catalogFile(), catalog);
    }
    bool run(tagPagesChangeParam change) const {
        return tool<IDoToolBase>(IID_Kv4DoChangeKvPages)->Do(1, reinterpret_cast<intptr_t>(&change), nullptr);
    }
};

}  // namespace

TEST(LongBook, LosesNoPhotoUnasked) {
    for (const BookKind kind : {BookKind::Printed, BookKind::Hard, BookKind::Window, BookKind::LayFlat}) {
        SCOPED_TRACE("kind " + std::to_string(uint32_t(kind)));
        LongBook shop(kind);
        const std::string before = outlineOf(*shop.book());
        for (int round = 0; round < 2; ++round) {
            ASSERT_TRUE(shop.reload());
            EXPECT_EQ(outlineOf(*shop.book()), before);
            EXPECT_EQ(photosOf(*shop.book()), shop.photos);
        }
        ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
        const BookPagePtr page = adopt(shop.book()->QueryInnerPage(5));
        const std::vector<CQuvStringW> removed = photosOf(*page);
        ASSERT_TRUE(shop.run({.command = tagPagesChangeParam::kRemove, .page = page, .pages = {}}));
        for (const CQuvStringW& photo : removed) std::erase(shop.photos, photo);
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
    }
}

TEST(LongBook, IsCutWhenItIsOpenedForAnotherProduct) {
    LongBook shop(BookKind::Printed);
    ASSERT_TRUE(shop.book()->GetPePrj()->SaveAs(wide(shop.savedFile())));
    shop.start();
    for (const BookKind kind : {BookKind::Printed, BookKind::Tall}) {
        shop.framework->ReloadBook(wide(shop.templateFile(kind)), wide(shop.savedFile()));
        EXPECT_EQ(shop.book()->GetInnerPagesCount() > 10, kind == BookKind::Printed);
    }
}

// A book from before its shop lowered the number of pages that the product may have.

#include <regex>

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/test_changes.h"

namespace {

// Checks what becomes of a book that has more pages than its catalog allows. The fixture first
// makes a book of 16 photos under the old limits and then rewrites the numbers in the catalog
// file, an order that matters because the book would otherwise be made within the new limit. The
// tests then reload it, change its template, remove a page or open it for another product, and
// compare photos, outline or page count with what was there before.
struct LongBook : BookShop {
    explicit LongBook(BookKind kind) : LongBook({.kind = kind, .photos = 16}, "pagemax", 10) {}
    LongBook(BookSetup setup, const std::string& limits, int pages) : BookShop(std::move(setup)) {
        EXPECT_TRUE(create());
        // A bar joins several limits: "pagemin|pagemax" with 4 sets both attributes to '4'
        // wherever they stand in the catalog.
        const std::regex old("(" + limits + ")='[0-9]+'");
        writeFile(catalogFile(),
                  std::regex_replace(readFile(catalogFile()), old, "$1='" + std::to_string(pages) + "'"));
    }
    bool run(tagPagesChangeParam change) const {
        // The tool gets the address of the parameter, which lives no longer than this call.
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
        // Read before the page goes, since these are the photos that may be missing afterwards.
        const std::vector<CQuvStringW> removed = photosOf(*page);
        ASSERT_TRUE(shop.run({.command = tagPagesChangeParam::kRemove, .page = page, .pages = {}}));
        for (const CQuvStringW& photo : removed) std::erase(shop.photos, photo);
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
    }
}

TEST(LongBook, LosesNoPhotoAfterASinglePage) {
    for (const BookKind kind : {BookKind::Printed, BookKind::Hard, BookKind::Window, BookKind::LayFlat}) {
        SCOPED_TRACE("kind " + std::to_string(uint32_t(kind)));
        LongBook shop(kind);
        ASSERT_TRUE(shop.reload());
        ASSERT_TRUE(shop.book()->RemoveInnerpage(5));
        // What the removal left becomes the expectation, so the check below finds just what the
        // template change loses.
        shop.photos = photosOf(*shop.book());
        ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
    }
}

TEST(LongBook, MayBeACard) {
    constexpr struct {
        const char* why;
        int pages, now, photos;
        const char* outline;
    } kCards[] = {
        {"as many photos as two pages take", 4, 2, 4, "Sf11b"},
        {"all photos, where pages can repeat", 6, 4, 6, "Sf111111b"},
        {"no page too few", 6, 4, 1, "Sf1000b"},
        {"no page too many", 5, 5, 5, "Sf11111b"},
    };
    for (const auto& [why, pages, now, photos, outline] : kCards) {
        SCOPED_TRACE(why);
        const BookSetup setup = {
            .cells = std::vector(pages, 1), .photos = photos, .minPages = pages, .maxPages = pages, .coverCells = 0};
        // The book is made with exactly `pages` pages, and then both limits move to `now`. In the
        // first row 4 pages come down to 2 although there are 4 photos. In the second, 6 photos
        // keep 6 pages although `now` is 4.
        LongBook shop(setup, "pagemin|pagemax", now);
        shop.writeTemplate(shop.templateFile(), std::vector(now, 1));
        ASSERT_TRUE(shop.reload());
        ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
        EXPECT_EQ(outlineOf(*shop.book()), outline);
    }
}

TEST(LongBook, IsCutWhenItIsOpenedForAnotherProduct) {
    LongBook shop(BookKind::Printed);
    ASSERT_TRUE(shop.book()->GetPePrj()->SaveAs(wide(shop.savedFile())));
    shop.start();
    for (const BookKind kind : {BookKind::Printed, BookKind::Tall}) {
        // Both rounds open the same saved file. Its own product keeps the surplus pages, another
        // one cuts them to 10 at most.
        shop.framework->ReloadBook(wide(shop.templateFile(kind)), wide(shop.savedFile()));
        EXPECT_EQ(shop.book()->GetInnerPagesCount() > 10, kind == BookKind::Printed);
    }
}

// What the editing tools may do with a page, in books that a framework has made.

#include "Kv4Prj/framework/test_pages.h"

namespace {

// Asks pages of shop-made books which edits they allow. A BookShop creates a book of a given kind
// or size, the page is taken out of it, and TestPEPage gets the questions as bits. The answers
// depend on the page's place in the book, on how full the book is, on its paper, on its logo flag
// and on the product the framework knows.
BookPagePtr innerPage(IKv4BookPrj& book, int32_t innerIndex) { return adopt(book.QueryInnerPage(innerIndex)); }

TEST(EditRules, FollowThePagesPlaceAndItsProduct) {
    // Questions can be joined with |, and 0 asks nothing and is allowed. For the luxury cover the
    // layout question settles the answer, although inserting before a cover is refused for the
    // hard one.
    const struct {
        const char* why;
        BookKind kind;
        int32_t innerIndex;  // -1 for the first page of the book
        uint32_t test;
        int32_t allowed;
    } cases[] = {
        {"no question", BookKind::Printed, 1, 0, 1},
        {"remove", BookKind::Printed, 1, kPageTestRemove, 1},
        {"move a cover", BookKind::Hard, -1, kPageTestMove, 0},
        {"move what shows through the cover", BookKind::Window, 0, kPageTestMove, 0},
        {"move its neighbour", BookKind::Window, 1, kPageTestMove, 1},
        {"move a spread", BookKind::LayFlat, 0, kPageTestMove, 1},
        {"insert before a cover", BookKind::Hard, -1, kPageTestInsertBefore, 0},
        {"insert before a spread", BookKind::LayFlat, 1, kPageTestInsertBefore, 1},
        {"add what is there already", BookKind::Printed, 1, kPageTestAddToBook, 0},
        {"lay out a printed cover", BookKind::Printed, -1, kPageTestEditLayout, 1},
        {"lay out a hard cover", BookKind::Hard, -1, kPageTestEditLayout, 0},
        {"lay out a luxury cover, whatever else is asked", BookKind::PrintedFront, -1,
         kPageTestEditLayout | kPageTestNotSpreadCover | kPageTestInsertBefore, 1},
        {"a new page before an inner one", BookKind::Printed, 1, kPageTestNewPageBefore, 1},
        {"a theme book has no smart pages", BookKind::Printed, 1, kPageTestSmartBookPage, 0},
        {"the printed cover is one", BookKind::Printed, -1, kPageTestNotSpreadCover, 0},
    };
    for (const auto& c : cases) {
        BookShop shop({.kind = c.kind});
        ASSERT_NE(shop.create(), nullptr);
        // Inner indexes do not count the cover, so the first page of the book has to be fetched by
        // its page index.
        const BookPagePtr page = c.innerIndex < 0 ? pageAt(*shop.book(), 0) : innerPage(*shop.book(), c.innerIndex);
        EXPECT_EQ(page->TestPEPage(c.test), c.allowed) << c.why;
    }
}

TEST(EditRules, CountTheBooksPages) {
    BookShop shop({.photos = 7, .minPages = 4, .maxPages = 8});
    ASSERT_NE(shop.create(), nullptr);
    IKv4BookPrj& book = *shop.book();
    // The clone is in no book yet. That is why it may be added, while a page of the book is
    // refused as being there already.
    const BookPagePtr added = cloneOf(*innerPage(book, 1));
    EXPECT_TRUE(added->TestPEPage(kPageTestAddToBook)) << "6 of 8 pages";
    while (book.GetInnerPagesCount() < 8) book.InsertInnerPage(-1, cloneOf(*added));
    EXPECT_FALSE(added->TestPEPage(kPageTestAddToBook)) << "the book is full";
    EXPECT_FALSE(innerPage(book, 1)->TestPEPage(kPageTestNewPageBefore));
    const BookPagePtr emptied = innerPage(book, 3);
    // Filled with the demo picture, the page counts as empty, and the full book of 8 has room for
    // one more again.
    KVPRJ::FillKvPageImgs(emptied, {CKvPath::GetDemoPicFile()});
    EXPECT_TRUE(added->TestPEPage(kPageTestAddToBook)) << "an empty page can give way";
    KV4_PAPER other;
    added->GetPaper(other);
    // The empty page still gives way here, so the wider paper alone causes the refusal.
    other.width += 1;
    added->SetPaper(other);
    EXPECT_FALSE(added->TestPEPage(kPageTestAddToBook)) << "not of the book's paper";
}

TEST(EditRules, ProtectLogoPages) {
    BookShop shop({.kind = BookKind::Hard});
    ASSERT_NE(shop.create(), nullptr);
    const BookPagePtr page = innerPage(*shop.book(), 2);
    EXPECT_TRUE(page->IsCanEdit() && page->CanAddObjs());
    page->SetPropInt(u"LogoPageFlag", kBlankBeforeLogoPage);
    // Joined with ||, the check fails as soon as one of the three is allowed.
    EXPECT_FALSE(page->IsCanEdit() || page->TestPEPage(kPageTestMove) || page->TestPEPage(kPageTestEditLayout));
    // With 1 the blank page before the logo counts as a logo page, with 0 it does not. Inserting
    // before it stays possible.
    EXPECT_TRUE(page->IsLogoPage(1) && !page->IsLogoPage(0) && page->IsCanInsertBefore());
    EXPECT_FALSE(pageAt(*shop.book(), 0)->IsCanEdit()) << "nor is a plain cover edited";
    EXPECT_EQ(page->GetCutError(), (__tag_size{36, 36}));
    CQuvStringW name;
    // Inner index 2 is called 3, as inner pages count from 1 and the cover is 0.
    innerPage(*shop.book(), 2)->GetName(name);
    EXPECT_EQ(name, u"3");
    pageAt(*shop.book(), 0)->GetName(name);
    EXPECT_EQ(name, u"0");

    // Even the empty question, allowed in the table above, is refused without a framework.
    shop.framework.reset();
    EXPECT_FALSE(page->TestPEPage(0) || page->IsCanEdit()) << "nobody knows the product";
}

}  // namespace

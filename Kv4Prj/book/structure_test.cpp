// Covers, inner pages and spreads; and what may be done with them.

#include <algorithm>

#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Writes one empty page for each name: "a" and "b" become "@page(a, )@page(b, )".
std::string pagesNamed(std::initializer_list<const char*> names) {
    std::string pages;
    for (const char* name : names) pages += std::string("@page(") + name + ", )";
    return pages;
}

// Two covers around eight inner pages.
std::string tenPages() {
    // Covers stand at page indexes 0 and 9, inner pages at 1 to 8. The inner names vary in case
    // and wording, and still have to count as inner.
    return pagesNamed({"outFrontCover", "Page1", "PAGE2", "indexPage", "seedPage", "assistBlankPage7", "Pageclass",
                       "Page7", "Page8", "outBackCover"});
}

CQuvStringW nameOf(IKv4PrjPage* page) {
    CQuvStringW name;
    page->GetName(name);
    return name;
}

// Checks the counts and the two ways of indexing: inner and cover indexes count only pages of
// their kind, while GetInnerPagesIndex answers in indexes of the whole book.
TEST(BookStructure, TellsCoversFromInnerPages) {
    const PlainBook files;
    const auto book = files.bookOf(tenPages());
    EXPECT_EQ(book->GetInnerPagesCount(), 8);
    EXPECT_EQ(book->GetCoverPagesCount(), 2);
    // Cover 1 is the second cover, which is page 9 of the project.
    EXPECT_EQ(adopt(book->QueryCoverPage(1))->GetPePage(), PH::GetSubPage(book->GetPePrj(), 9));
    // One past the last cover, one past the last inner page and a negative index all give an empty
    // pointer.
    EXPECT_FALSE(adopt(book->QueryCoverPage(2)) || adopt(book->QueryInnerPage(8)) || adopt(book->QueryInnerPage(-1)));
    int32_t first = 0, last = 0;
    book->GetInnerPagesIndex(first, last);
    EXPECT_EQ(std::pair(first, last), std::pair(1, 8));
    EXPECT_EQ(book->GetInnerPagesCount(1), 8) << "only spreads count twice";
    // The same eight pages now count as 16, so the count follows the property at the time of the
    // call, not the binding the book was made with.
    book->SetPropInt(u"SubType", kButterflySubType);
    EXPECT_EQ(book->GetInnerPagesCount(1), 16) << "the document has another binding now";
    EXPECT_EQ(files.bookOf(tenPages(), BookBinding::Butterfly)->GetInnerPagesCount(1), 16);

    // The book has only pages 0 and 1. With the coverwhole object on the cover, both ends come out
    // as 2, which is past the last page, so no page is left that isn't fixed.
    const auto holed = files.bookOf("@page(outFrontCover, @empty(coverwhole, 0, 0, 9, 9))" + pagesNamed({"Page1"}));
    holed->GetNotFixedPagesIndex(first, last);
    EXPECT_EQ(std::pair(first, last), std::pair(2, 2)) << "the only inner page shows through the cover";
}

// Each row moves a page from another book into a fresh one. It has to be taken out of its old book
// and wrapped by the new one before the insertion is accepted.
TEST(BookStructure, InsertsInnerPagesAmongTheInnerPages) {
    const PlainBook files;
    // innerIndex counts from the first inner page, expected from the first page of the book.
    // Behind a front cover, inner index 5 is therefore page 6, while 99 and -1 both end at 9, just
    // before the back cover.
    const struct {
        const char* why;
        std::string pages;
        int32_t innerIndex, expected;
    } cases[] = {
        {"in place", tenPages(), 5, 6},
        {"behind the last", tenPages(), 99, 9},
        {"appended", tenPages(), -1, 9},
        {"before the inner back cover", pagesNamed({"a", "b", "c", "innerBackCover", "outBackCover"}), 5, 3},
        {"before both of a luxury book",
         pagesNamed({"innerFrontCover", "innerBackCover", "innerBackCover", "outBackCover"}), 0, 1},
        {"before the back of a lay-flat book", pagesNamed({"outFrontCover", "outBackCover"}), 0, 1},
        {"at the end without one", pagesNamed({"a", "b"}), 5, 2},
    };
    for (const auto& c : cases) {
        const auto book = files.bookOf(c.pages), other = files.bookOf(pagesNamed({"Page9"}));
        const auto page = adopt(other->QueryInnerPage(0));
        EXPECT_EQ(book->InsertInnerPage(c.innerIndex, page), 0) << "it still is in the other book";
        // The page is taken out but kept alive, so that its content can go into the other book.
        const auto freed = adopt(other->RemovePageRetain(0));
        // The wrapper from the other book is not reused: the receiving book makes its own around
        // the same page.
        const auto own = adopt(book->_CreateBookPage(freed->GetPePage()));
        EXPECT_EQ(book->InsertInnerPage(c.innerIndex, own), 1) << c.why;
        EXPECT_EQ(book->GetPageIndex(own), c.expected) << c.why;
    }
    EXPECT_EQ(files.bookOf(tenPages())->InsertInnerPage(0, nullptr), 0);
}

// Removals run one after another on a single book, so each expected count depends on the steps
// before it.
TEST(BookStructure, RefusesWhatTheDocumentRefuses) {
    const PlainBook files;
    const auto book = files.bookOf(tenPages());
    // Inner indexes end at 7 and page indexes at 9, so all three calls are out of range and the
    // sum of their results stays 0.
    EXPECT_EQ(book->RemoveInnerpage(8) + book->RemoveInnerpage(-1) + book->RemovePage(10), 0);
    book->SetCurPageIndex(9);
    EXPECT_EQ(book->RemovePage(9), 1);
    // The current page was the removed last one, so the index falls back to the new last page, 8.
    EXPECT_EQ(book->GetCurPageIndex(), 8);
    EXPECT_EQ(book->RemoveInnerpage(0), 1);
    // Ten pages less the back cover and one inner page.
    EXPECT_EQ(book->GetKvPageCount(), 8);
    EXPECT_EQ(book->RemoveAllCoverPage(), 1);
    // The first call took the front cover, the only one left, so this one finds nothing to remove
    // and says so with 0.
    EXPECT_EQ(book->RemoveAllCoverPage(), 0);
    EXPECT_EQ(book->GetKvPageCount(), 7);
}

// A page's name and side follow from its position and the binding, not from its identifier: the
// third inner page is called 3 although its identifier is indexPage.
TEST(BookStructure, NamesPagesAndTheirSides) {
    const PlainBook files;
    const auto book = files.bookOf(tenPages()), layFlat = files.bookOf(tenPages(), BookBinding::Butterfly);
    EXPECT_EQ(nameOf(adopt(book->QueryInnerPage(2))), u"3");
    EXPECT_EQ(nameOf(adopt(book->QueryCoverPage(0))), u"C");
    EXPECT_EQ(nameOf(adopt(layFlat->QueryInnerPage(0))), u"1 + 2");
    // A spread holds two numbers: inner index 3 gives 2 * 3 + 1 and 2 * 3 + 2, so 7 and 8.
    EXPECT_EQ(nameOf(adopt(layFlat->QueryInnerPage(3))), u"7 + 8");
    EXPECT_EQ(nameOf(adopt(layFlat->QueryCoverPage(0))), u"C");
    EXPECT_EQ(nameOf(adopt(files.bookOf(pagesNamed({"outFrontCover"}), BookBinding::Butterfly)->QueryBookPage(0))),
              u"C");
    for (IKv4BookPrj* each : {book.get(), layFlat.get()}) {
        // Puts both answers into one pair, left first, so that one comparison checks them
        // together.
        const auto sides = [&](const CKVAutoPtr<IKv4BookPage>& page) {
            return std::pair(page->IsLeft(), page->IsRight());
        };
        // Sides alternate from the right: inner index 0 is a right page and index 3 a left one, in
        // both bindings.
        EXPECT_EQ(sides(adopt(each->QueryInnerPage(0))), std::pair(0, 1));
        EXPECT_EQ(sides(adopt(each->QueryInnerPage(3))), std::pair(1, 0));
        // Only the answer for the left side of the front cover differs: -1 in the ordinary book
        // and 0 in the lay-flat one.
        EXPECT_EQ(sides(adopt(each->QueryCoverPage(0))), std::pair(each == book ? -1 : 0, 0));
    }
}

// Cover names are still recognised in other case or with something appended. A page named just
// "cover" gets the inner page type and yet is no inner page, so the type alone does not settle the
// matter.
TEST(BookStructure, KnowsPagesByTheirIdentifiers) {
    const PlainBook files;
    const struct {
        const char* name;
        uint32_t type;
        int32_t inner;
    } cases[] = {
        {"OUTFRONTCOVER_1", kPageTypeOuterFrontCover, 0},
        {"innerBackCover2", kPageTypeInnerBackCover, 0},
        {"spreadedCoverPage", kPageTypeSpreadCover, 0},
        {"cover", kPageTypeInner, 0},
        {"pageA", kPageTypeInner, 1},
    };
    for (const auto& c : cases) {
        const auto page = adopt(files.bookOf(pagesNamed({c.name}))->QueryBookPage(0));
        EXPECT_EQ(page->GetPageType(), c.type) << c.name;
        EXPECT_EQ(page->IsInner(), c.inner) << c.name;
        // IsCover is the opposite of IsInner in each row, also where the type says inner.
        EXPECT_EQ(page->IsCover(), !c.inner) << c.name;
    }
}

// After a failed creation the project must be as empty as before: no document, no pages and
// nothing that could be saved. This is tried on a plain project and on books of both bindings.
TEST(BookStructure, LeavesNothingBehindWithoutATemplate) {
    const PlainBook files;
    writeFile(files.folder / "damaged.prj", "no project");
    for (const char* name : {"missing.prj", "damaged.prj", "damaged.zip"}) {
        const auto plain = adopt(NewPlainProject());
        const auto book = files.emptyBook(), layFlat = files.emptyBook(BookBinding::Butterfly);
        for (IKv4Prj* project : {plain.get(), static_cast<IKv4Prj*>(book), static_cast<IKv4Prj*>(layFlat)}) {
            EXPECT_EQ(project->CreateFromTemplate(files.path(name)), 0) << name;
            // Here the theme's name stays the same and the saved project is the bad one.
            EXPECT_EQ(project->CreateFromPePrj(files.path("theme.prj"), files.path(name)), 0) << name;
            EXPECT_FALSE(project->GetPePrj()) << name;
            EXPECT_EQ(project->GetKvPageCount(), 0) << name;
            EXPECT_EQ(project->SavePeProject(files.path("x.qrv")), 0) << name;
        }
    }
}

// Goes from two backgrounds, one for each half, to a single one across the spread, and checks the
// stored mode along with the rectangles.
TEST(Spread, GivesEachHalfItsBackground) {
    const PlainBook files;
    const auto book = files.bookOf("@page(Page1, @paper())", BookBinding::Butterfly);
    const auto page = adopt(book->QueryInnerPage(0));
    // Each half is 8 wide at 300 units, so 2400, and the spread is 4800 wide.
    setPaper(*page, paperOf(8, 8), 2);
    const auto background = [] {
        return adopt(CreateKv4PrjObj(adopt(CKv4PrjFactory::GetInst()->CreateBackgroundObj()), false));
    };
    const auto left = background(), right = background();
    EXPECT_EQ(page->InsertBgSpreadObjEx(left, right, 0), 1);
    EXPECT_EQ(outlineOf(page->GetBackgroundPage()), "bgSpread bgSpread");
    EXPECT_EQ(page->GetPropInt(u"BgSpreadMode", 0), kBgBothHalves);
    PH::Objects objects;
    PH::EnumPageObjs(page->GetBackgroundPage(), objects);
    ASSERT_EQ(objects.size(), 2u);
    EXPECT_TRUE(isAbout(rectOf(objects[0]), {0, 0, 2400, 2400}, 1));
    EXPECT_TRUE(isAbout(rectOf(objects[1]), {2400, 0, 4800, 2400}, 1));
    // These plain backgrounds cannot be picked on the page, unlike ones made from a user's photo.
    EXPECT_FALSE(objects[0]->IsEnable() || objects[1]->IsEnable());
    EXPECT_TRUE(isInRightHalf(*wrapOuter(objects[1])));

    EXPECT_EQ(page->InsertBgSpreadObjEx(background(), nullptr, 1), 1) << "the book has one background for all";
    EXPECT_EQ(page->GetPropInt(u"BgSpreadMode", 0), kBgWholeSpread);
    // The first object now covers both halves, from 0 to 4800.
    EXPECT_TRUE(isAbout(rectOf(PH::GetSub(page->GetBackgroundPage(), 0)), {0, 0, 4800, 2400}, 1));
    // With neither a left nor a right background there is nothing to insert, and the call reports
    // 0.
    EXPECT_EQ(page->InsertBgSpreadObjEx(nullptr, nullptr, 1), 0);
}

// Two pictures drawn by the designer, one on each half, have to keep filling their halves through
// changes of paper, and the right one must stay right after the left one is gone.
TEST(Spread, KeepsTheGroundsOfADesignerInTheirHalves) {
    const PlainBook files;
    // Positions count from the middle of the spread: a centre at -600 with a width of 1200 reaches
    // from the left edge to the fold.
    const std::string left = "@picture(bg, -600, 0, 1200, 2400, paper.jpg)",
                      right = "@picture(bg, 600, 0, 1200, 2400, paper.jpg)";
    // Both drawing orders are tried, so the half has to be found from the position and not from
    // the order.
    for (const std::string& grounds : {left + right, right + left}) {
        const auto book = files.bookOf("@page(Page1, " + grounds + " @cell(0, 0, 600, 400))", BookBinding::Butterfly);
        const auto page = adopt(book->QueryInnerPage(0));
        const auto rectsOn = [&](const KV4_PAPER& paper) {
            setPaper(*page, paper, 2);
            std::vector<tagDRECT> rects;
            for (int32_t index = 0; index < page->GetBgObjsCount(); ++index)
                rects.push_back(rectOf(objectOf(adopt(page->QueryBgObj(index)))));
            // Sorted by the left edge, so entry 0 is the left ground whichever was drawn first.
            std::ranges::sort(rects, {}, &tagDRECT::left);
            return rects;
        };
        // The width of a half stays 1200, while the height goes from 1200 to 1500.
        for (const double height : {4.0, 5.0}) {
            const auto rects = rectsOn(paperOf(4, height));
            ASSERT_EQ(rects.size(), 2);
            EXPECT_TRUE(isAbout(rects[0], {0, 0, 1200, 300 * height}, 1));
            EXPECT_TRUE(isAbout(rects[1], {1200, 0, 2400, 300 * height}, 1));
        }
        // The user takes the left one away.
        for (int32_t index : {0, 1})
            if (const auto ground = adopt(page->QueryBgObj(index)); rectOf(objectOf(ground)).left < 600) {
                // The loop ends right after this, because the removal changes what the remaining
                // indexes stand for.
                page->RemoveObj(ground);
                break;
            }
        const auto rects = rectsOn(paperOf(5, 4));
        ASSERT_EQ(rects.size(), 1);
        // A half is now 1500 wide, and the remaining ground fills only the right one, from 1500 to
        // 3000.
        EXPECT_TRUE(isAbout(rects[0], {1500, 0, 3000, 1200}, 1));
    }
}

}  // namespace

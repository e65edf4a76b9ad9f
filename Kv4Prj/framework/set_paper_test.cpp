// Another product under a book, and what is checked before it is printed.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/test_pages.h"
#include "testing/plain_book.h"

namespace {

// An ID that the shop's catalog does not know, for the path where productOf finds nothing.
constexpr uint32_t kNoProduct = 999;

struct SetPaper : testing::Test {
    // The tool on the current book.
    int32_t change(BookShop& shop, uint32_t product, int32_t (IDoToolBase::*entry)(uintptr_t, intptr_t) = nullptr) {
        paper = KV4_PAPER();
        paper.specId = product;
        // The record starts at 6 x 6 inches, which differs from the 8 and 10 inches expected
        // below. A height of 6 left after the call means that no product's paper was taken.
        paper.width = paper.height = 6;
        const auto tool = shop.tool<IDoToolBase>(IID_Kv4DoSetPaper);
        const auto address = reinterpret_cast<uintptr_t>(&paper);
        const auto book = reinterpret_cast<intptr_t>(static_cast<IKv4Prj*>(shop.book()));
        // The fixture's own address serves as a mark that is not null. If the tool wrote an undo
        // node, or a null, the comparison after the call would fail.
        auto* undo = reinterpret_cast<IKVUndoRedoNode*>(this);
        // A null entry stands for plain Do. Other entries take no undo argument and are called
        // through the member pointer.
        const int32_t done = entry ? (tool.get()->*entry)(address, book) : tool->Do(address, book, &undo);
        EXPECT_EQ(undo, reinterpret_cast<IKVUndoRedoNode*>(this)) << "no undo node comes back";
        return done;
    }
    int32_t change(BookShop& shop, BookKind kind, int32_t (IDoToolBase::*entry)(uintptr_t, intptr_t) = nullptr) {
        return change(shop, static_cast<uint32_t>(kind), entry);
    }

    KV4_PAPER paper;
};

}  // namespace

TEST_F(SetPaper, GivesTheBookTheCoverOfItsNewProduct) {
    // Each digit belongs to one inner page and tells how many photos it has. The letters around
    // them are the cover pages: four for a hard cover, as in Ff and bB, and three for a printed
    // one, as in Sf and b.
    const struct {
        BookKind from, to;
        const char* outline;
    } cases[] = {
        {BookKind::Printed, BookKind::Hard, "Ff11111101bB"}, {BookKind::Hard, BookKind::Printed, "Sf11111110b"},
        {BookKind::Printed, BookKind::Tall, "Sf111111b"},    {BookKind::Window, BookKind::Hard, "Ff11111110bB"},
        {BookKind::Hard, BookKind::Window, "Ff11111110bB"},
    };
    for (const auto& [from, to, outline] : cases) {
        SCOPED_TRACE(std::to_string(uint32_t(from)) + " to " + std::to_string(uint32_t(to)));
        BookShop shop({.kind = from});
        ASSERT_NE(shop.create(), nullptr);
        EXPECT_EQ(change(shop, to), 1);
        EXPECT_EQ(outlineOf(*shop.book()), outline);
        EXPECT_EQ(shop.book()->GetProductID(), uint32_t(to));
        // Proves that the caller's record was filled from the product, since it went in with a
        // height of 6.
        EXPECT_EQ(paper.height, to == BookKind::Tall ? 10 : 8);
        // The hole must be there with a window and gone without one, so the change is checked in
        // both directions.
        EXPECT_EQ(PH::FindObjByID(pageAt(*shop.book(), 0)->GetPePage(), "coverwhole") != nullptr,
                  to == BookKind::Window);
    }
}

TEST_F(SetPaper, KeepsThePhotosOfTheOldCoverWhileThereIsRoom) {
    // The book starts with six full pages. With room for eight, the cover's photo gets a new page
    // and the last page stays last: five old ones, the photo, an empty page, then the old last
    // one. With six allowed, no page can be added.
    const struct {
        const char* why;
        int emptied, maxPages;  // an inner page that has lost its photo, or -1
        const char* outline;
        bool kept;
    } cases[] = {
        {"on new pages, before the last one", -1, 8, "Ff11111101bB", true},
        {"in an empty cell", 3, 8, "Ff111111bB", true},
        {"nowhere in a full book", -1, 6, "Ff111111bB", false},
    };
    for (const auto& [why, emptied, maxPages, outline, kept] : cases) {
        SCOPED_TRACE(why);
        BookShop shop({.maxPages = maxPages});
        ASSERT_NE(shop.create(), nullptr);
        // A cell showing the sample picture counts as empty, so the cover's photo may take it and
        // no page is added.
        if (emptied >= 0)
            cellsOf(*adopt(shop.book()->QueryInnerPage(emptied)))[0]->SetLayerFileName(CKvPath::GetDemoPicFile());
        const std::string log = logOf([&] { change(shop, BookKind::Hard); });
        EXPECT_EQ(outlineOf(*shop.book()), outline);
        // The count is compared with a bool: a kept photo must appear exactly once, so a copy left
        // on two pages fails as well.
        EXPECT_EQ(std::ranges::count(photosOf(*shop.book()), shop.photos[0]), kept);
        // The log has to name the lost photo exactly when it is lost. A kept one must not be
        // reported.
        EXPECT_EQ(log.find("left out (no room): " + toUtf8(shop.photos[0])) == log.npos, kept);
        EXPECT_EQ(log.find(toUtf8(shop.photos[1])), log.npos);
    }
}

TEST_F(SetPaper, LeavesACalendarEachMonthOnce) {
    // A limit of 26 would leave room for more than the 13 pages, yet none may be added: a further
    // page would repeat a month or stand outside the year.
    for (const int most : {0, 26}) {
        SCOPED_TRACE("at most " + std::to_string(most) + " pages");
        BookShop shop(
            {.cells = std::vector<int>(13, 1), .photos = 14, .minPages = 13, .maxPages = most, .isCalendar = true});
        ASSERT_NE(shop.create(), nullptr);
        ASSERT_EQ(outlineOf(*shop.book()), "Sf1111111111111b");
        const std::string log = logOf([&] { change(shop, BookKind::Hard); });
        EXPECT_EQ(outlineOf(*shop.book()), "Ff1111111111111bB");
        // The photo of the old cover finds no place, and the log has to say so.
        EXPECT_NE(log.find("left out (no room): " + toUtf8(shop.photos[0])), log.npos);
    }
}

TEST_F(SetPaper, OfAnUnknownProductKeepsTheCover) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    const std::string before = outlineOf(*shop.book());
    // An unknown product is no failure: the call still returns 1, while cover and product ID stay.
    EXPECT_EQ(change(shop, kNoProduct), 1);
    EXPECT_EQ(outlineOf(*shop.book()), before);
    EXPECT_EQ(shop.book()->GetProductID(), uint32_t(BookKind::Printed));
    // The caller's own 6 inches stay in force and give 6 x 300 = 1800 pixels.
    EXPECT_EQ(adopt(shop.book()->QueryInnerPage(0))->GetFullSize(), (__tag_size{1800, 1800}));
}

TEST_F(SetPaper, MayLeaveTheCoverAlone) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(change(shop, BookKind::Hard, &IDoToolBase::DoForNoCover), 1);
    EXPECT_EQ(outlineOf(*shop.book()), "Sf111111b");
    // A null paper is turned down before the book is looked up.
    EXPECT_EQ(shop.tool<IDoToolBase>(IID_Kv4DoSetPaper)->Do(0, 0, nullptr), 0);
}

TEST_F(SetPaper, KeepsTheNumberOfPagesWithinTheProducts) {
    BookShop shop({.photos = 18, .minPages = 4, .maxPages = 10});
    // The book is older than the limits.
    const auto limited = [&](int32_t pages, BookKind to, int32_t (IDoToolBase::*entry)(uintptr_t, intptr_t)) {
        // Each call starts from a fresh book, so one case cannot influence the next. Pages are
        // then removed or cloned until the wanted number is reached, whatever the limits say.
        EXPECT_NE(shop.create(), nullptr);
        while (shop.book()->GetInnerPagesCount() > pages) shop.book()->RemoveInnerpage(0);
        while (shop.book()->GetInnerPagesCount() < pages) {
            const BookPagePtr first = adopt(shop.book()->QueryInnerPage(0));
            shop.book()->InsertInnerPage(-1, cloneOf(*first));
        }
        change(shop, to, entry);
        return shop.book()->GetInnerPagesCount();
    };
    // The first entry is a null pointer cast to the member type, which stands for plain Do. Both
    // entries must have one type to share the list.
    for (const auto entry : {decltype(&IDoToolBase::DoForV3)(nullptr), &IDoToolBase::DoForV3}) {
        EXPECT_EQ(limited(14, BookKind::Tall, entry), 10);
        EXPECT_EQ(limited(14, BookKind::Printed, entry), 14) << "no photo goes unless the book changes its product";
    }
    // DoForCoverFirst leaves all 14 pages although the product changes and allows 10.
    EXPECT_EQ(limited(14, BookKind::Tall, &IDoToolBase::DoForCoverFirst), 14);
    // With a minimum of 4, Do leaves 2 pages as they are but gives an empty book 4. DoForV3, in
    // the last line, raises 2 to 4.
    EXPECT_EQ(limited(2, BookKind::Printed, nullptr), 2);
    EXPECT_EQ(limited(0, BookKind::Printed, nullptr), 4);
    EXPECT_EQ(limited(2, BookKind::Printed, &IDoToolBase::DoForV3), 4);
}

TEST_F(SetPaper, KeepsTheSpreadsWhenTheProductHasNoLimits) {
    for (const auto entry : {&IDoToolBase::DoForNoCover, &IDoToolBase::DoForV3}) {
        BookShop shop({.kind = BookKind::LayFlat, .photos = 2, .minPages = 1, .maxPages = 1});
        ASSERT_NE(shop.create(), nullptr);
        // The number is compared with that before the call, so the test does not depend on how
        // many spreads two photos make.
        const int32_t before = shop.book()->GetInnerPagesCount();
        change(shop, BookKind::LayFlat, entry);
        EXPECT_EQ(shop.book()->GetInnerPagesCount(), before);
    }
}

TEST_F(SetPaper, NotesTheSizeOfSpreads) {
    for (const BookKind kind : {BookKind::LayFlat, BookKind::Hard}) {
        BookShop shop({.kind = kind});
        ASSERT_NE(shop.create(), nullptr);
        CPEPropertyWrapper& properties = *shop.book()->GetPEPropWrapper();
        const bool layFlat = kind == BookKind::LayFlat;
        // Two pages of 8 inches side by side make 16 x 8. A hard book must hold an explicit 0,
        // since the default of -1 would show that the property is missing.
        EXPECT_DOUBLE_EQ(properties.GetPropertyDouble(u"realpaperw", -1), layFlat ? 16 : 0);
        EXPECT_DOUBLE_EQ(properties.GetPropertyDouble(u"realpaperh", -1), layFlat ? 8 : 0);
        EXPECT_EQ(properties.GetPropertyInt(u"isButterfly", -1), layFlat);
    }
}

TEST_F(SetPaper, LocksThePhotoBehindTheWindowWhileThereIsOne) {
    BookShop shop({.kind = BookKind::Hard, .cells = {3, 1, 1, 1}});
    ASSERT_NE(shop.create(), nullptr);
    const auto firstPage = [&] { return adopt(shop.book()->QueryInnerPage(0)); };
    // Fetches the page and its first cell anew on each call, because a change of product may
    // replace the cells.
    const auto mayMove = [&] {
        const auto cells = cellsOf(*firstPage());
        const auto placement = adopt(cells.empty() ? nullptr : cells[0]->GetPeObj()->RetainITransform());
        return placement && placement->CanMove();
    };
    ASSERT_EQ(photosOf(*firstPage()).size(), 3u);
    EXPECT_TRUE(mayMove());

    change(shop, BookKind::Window);
    // Of the three photos on the first page, just the first stays behind the window.
    EXPECT_EQ(photosOf(*firstPage()), (std::vector{shop.photos[0]}));
    EXPECT_EQ(firstPage()->GetPropInt(u"PageLayoutType", 0), 1);
    EXPECT_NE(PH::FindObjByID(firstPage()->AutoGetFgPage(), "Copyright01"), nullptr);

    change(shop, BookKind::Hard);
    EXPECT_TRUE(mayMove());
    EXPECT_EQ(PH::FindObjByID(firstPage()->AutoGetFgPage(), "Copyright01"), nullptr);
}

// The settings of a paper say where the copyright line stands above the page's edge.
TEST(BookTexts, StandWhereTheSettingsPutThem) {
    BookShop shop({.kind = BookKind::Window});
    writeFile(shop.folder / "Modules/photobook/Setting.xml",
              "<Setting><Size PaperW='20' PaperH='8' TextType='3' TextHeight='0.5' TextPosition='0.9'/>"
              "<Size PaperW='8.1' PaperH='8' TextType='3' TextHeight='0.1' TextPosition='0.2'/></Setting>");
    ASSERT_NE(shop.create(), nullptr);
    // The second round measures after a reload, so the line must neither be lost nor be moved a
    // second time when the book is opened again.
    for (int round = 0; round < 2; ++round) {
        const BookPagePtr page = adopt(shop.book()->QueryInnerPage(0));
        ProjectEngine::IObject* line = PH::FindObjByID(page->AutoGetFgPage(), "Copyright01");
        ASSERT_NE(line, nullptr);
        // One line takes half the height.
        EXPECT_TRUE(isAbout(rectOf(line), {600, 1980, 1800, 2100}, 2)) << "round " << round;
        ASSERT_NE(shop.reload(), nullptr);
    }
}

TEST(PrintCheck, ListsWhatShouldBeLookedAt) {
    // Photos of 160 x 120 pixels are coarse on paper.
    BookShop shop({.photos = 3, .cellsFillPage = true});
    ASSERT_NE(shop.create(), nullptr);
    // Writes each finding as kind@page(label), in the order found, so a single comparison covers
    // number, order and content.
    const auto check = [&] {
        std::vector<CheckNode> findings;
        EXPECT_TRUE(shop.tool<IModulePrjCreate>(IID_Kv4ModulePrjCreate)->GetSafeChecked(findings));
        std::string text;
        for (const auto& [kind, page, label] : findings)
            text += std::to_string(kind) + "@" + std::to_string(page) + "(" + toUtf8(label) + ") ";
        return text;
    };
    // Page 1 of the book is the inside of the cover, so inner pages 1 and 2 stand at indexes 2 and
    // 3. The cover has an empty label.
    EXPECT_EQ(check(), "2@0() 4@0() 2@2(1) 4@2(1) 2@3(2) 4@3(2) ");

    const auto text = adopt(objectFactory()->CreateTextObj());
    ASSERT_TRUE(pageAt(*shop.book(), 3)->InsertObjInFg(-1, wrapOuter(text)));
    EXPECT_EQ(check(), "2@0() 4@0() 2@2(1) 4@2(1) 2@3(2) 4@3(2) ") << "a text in the middle";
    // Moved by 0.49 towards the edge, the same text brings one more finding, of kind 3 on page 3.
    place(text, {.dx = 0.49}, kOffsets);
    EXPECT_EQ(check(), "2@0() 4@0() 2@2(1) 4@2(1) 2@3(2) 4@3(2) 3@3(2) ");

    cellsOf(*pageAt(*shop.book(), 0))[0]->SetLayerFileName(wide(shop.folder / "demo.jpg"));
    // The six characters hold the first finding: kind 1 has come in front for page 0.
    EXPECT_EQ(check().substr(0, 6), "1@0() ") << "a sample stands where a photo should be";
}

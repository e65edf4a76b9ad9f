// Whole books, filled with a user's photos or brought to another number of pages.

#include <set>

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "foundation/random.h"

using namespace ProjectEngine;

namespace {

// The pages of the theme that the inner pages are copies of.
std::string themePagesOf(IKv4BookPrj& book) {
    // As one string, so that a failed comparison shows the whole order of the book.
    std::string numbers;
    for (const BookPagePtr& page : innerPagesOf(book))
        numbers += (numbers.empty() ? "" : " ") + std::to_string(templateIndexOf(*page));
    return numbers;
}

std::vector<CQuvStringW> innerPhotosOf(IKv4BookPrj& book) {
    std::vector<CQuvStringW> photos;
    for (const BookPagePtr& page : innerPagesOf(book))
        for (const CQuvStringW& photo : photosOf(*page)) photos.push_back(photo);
    return photos;
}

// In most cases the cells come out even: 11 photos fill 1 + 3 + 3 + 4, and 27 fill the eleven
// lay-flat pages. The window book's first page counts as one cell although the theme gives it
// three, so 10 photos fill 1 + 2 + 3 + 4. Five photos on pages of one cell still get six pages,
// and one stays empty.
TEST(BookFill, GivesEveryPhotoItsPlaceInOrder) {
    // A printed cover takes the first photo.
    const struct {
        BookKind kind;
        std::vector<int> cells;
        int photos;
        const char* pages;
    } cases[] = {
        {BookKind::Printed, {1, 1, 1, 1}, 5, "0 1 2 1 2 3"},
        {BookKind::Printed, {1, 2, 3, 2, 3, 4}, 7, "0 3 1 5"},
        {BookKind::Printed, {1, 2, 3, 2, 3, 4}, 11, "0 4 2 5"},
        {BookKind::Window, {3, 2, 3, 2, 3, 4}, 10, "0 1 2 5"},
        {BookKind::LayFlat, {1, 2, 3, 2, 3, 4}, 27, "0 1 2 3 4 1 2 3 4 1 5"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.photos) + " photos, kind " + std::to_string(uint32_t(c.kind)));
        const bool coverTakesOne = c.kind == BookKind::Printed;
        // One photo more for a printed cover, so that `photos` is the number for the inner pages
        // in each case.
        BookShop shop({.kind = c.kind, .cells = c.cells, .photos = c.photos + coverTakesOne, .minPages = 20});
        ASSERT_TRUE(shop.create());
        EXPECT_EQ(themePagesOf(*shop.book()), c.pages);
        EXPECT_EQ(innerPhotosOf(*shop.book()), std::vector(shop.photos.begin() + coverTakesOne, shop.photos.end()));
    }
}

TEST(BookFill, GivesACalendarAllItsMonths) {
    // `uneven` has three cells on its second and sixth page. Its 16 photos first give each of the
    // 13 pages one; of the other three, two fill the second page and one goes to the sixth, hence
    // 1311121111111.
    const std::vector<int> months(13, 1), uneven = {1, 3, 1, 1, 1, 3, 1, 1, 1, 1, 1, 1, 1};
    const struct {
        const char* why;
        bool calendar;
        int least, most;
        std::vector<int> cells;
        int photos;
        const char* outline;
    } cases[] = {
        {"just its pages", false, 13, 13, months, 13, "1111111111111"},
        {"a calendar may have more", true, 13, 26, months, 5, "1111100000000"},
        {"and takes no more", true, 13, 26, months, 40, "1111111111111"},
        {"any number of pages", false, 0, 0, months, 13, "1111111111111"},
        {"a photo for each month first", true, 13, 26, uneven, 13, "1111111111111"},
        {"then the others", true, 13, 26, uneven, 16, "1311121111111"},
        {"no room for the theme", true, 4, 8, months, 5, "111110"},
        {"a card", false, 0, 0, {1, 0}, 1, "10"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.why);
        BookShop shop(
            {.cells = c.cells, .photos = c.photos, .minPages = c.least, .maxPages = c.most, .isCalendar = c.calendar});
        // Without the cover file the inner pages start with the very first photo.
        std::filesystem::remove(shop.coverFile());
        ASSERT_TRUE(shop.create());
        // The second round checks the same book after it has been loaded again.
        for (int opened = 0; opened < 2; ++opened) {
            EXPECT_EQ(outlineOf(*shop.book()), c.outline) << opened;
            const auto shown = innerPhotosOf(*shop.book());
            // Only as many as are shown: of 40 photos a calendar with 13 cells shows the first 13.
            // The outline has already checked the number.
            EXPECT_EQ(shown, std::vector(shop.photos.begin(), shop.photos.begin() + shown.size()));
            ASSERT_TRUE(shop.reload());
        }
    }
}

TEST(BookFill, PutsPhotosOnBothSidesOfACanvasBook) {
    BookShop shop({.kind = BookKind::PrintedSides, .backCells = 1});
    ASSERT_TRUE(shop.create());
    IKv4BookPrj& book = *shop.book();
    // The front takes the first photo and the last cover page the second, so the inner pages must
    // begin with the third.
    EXPECT_EQ(photosOf(*adopt(book.QueryCoverPage(0))), std::vector{shop.photos[0]});
    EXPECT_EQ(photosOf(*adopt(book.QueryCoverPage(book.GetCoverPagesCount() - 1))), std::vector{shop.photos[1]});
    EXPECT_EQ(innerPhotosOf(book), std::vector(shop.photos.begin() + 2, shop.photos.end()));
}

TEST(BookFill, PutsPhotosOnTheCoverOfALayFlatTheme) {
    BookShop shop({.kind = BookKind::LayFlat, .cells = {1, 1, 1, 1, 1}, .photos = 5});
    std::filesystem::remove(shop.coverFile());
    const auto theme = adopt(OpenPeprj(wide(shop.templateFile())));
    // The book is made from the template's file, so the new name has to be saved before create().
    PH::GetSubPage(theme, 0)->SetIdentifier("Cover");
    ASSERT_TRUE(theme->Save());
    ASSERT_TRUE(shop.create());
    EXPECT_EQ(photosOf(*adopt(shop.book()->QueryCoverPage(0))), std::vector{shop.photos[0]});
    // All five photos in order over the whole book: the cover takes its photo from the front of
    // the line, and none appears twice.
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(BookFill, CopiesAPageThatItsDesignerHasLocked) {
    BookShop shop;
    const auto design = adopt(OpenPeprj(wide(shop.templateFile())));
    PH::GetSubPage(design, 1)->Lock(true);
    ASSERT_TRUE(design->Save());
    ASSERT_TRUE(shop.create());
    const BookPagePtr page = adopt(shop.book()->QueryInnerPage(1));
    // The checks below mean something only if this page is the copy of the locked one.
    ASSERT_EQ(templateIndexOf(*page), 1);
    EXPECT_EQ(cellsOf(*page).size(), 1) << "the designer's own picture";
    // The page counts as empty although it shows a picture, because that picture is not the
    // user's.
    EXPECT_TRUE(page->IsLocked() && page->IsPageEmpty());
    // The locked page is passed over without using up a photo; only the cover's is missing here.
    EXPECT_EQ(innerPhotosOf(*shop.book()), std::vector(shop.photos.begin() + 1, shop.photos.end()));
}

TEST(BookFill, NamesWhatIsNoPhoto) {
    BookShop shop({.photos = 3});
    std::string folder, name;
    // Each name is 50 characters but 150 bytes in UTF-8, so the path is long as well as not ASCII.
    for (int count = 0; count < 50; ++count) folder += "册", name += "照";
    std::filesystem::create_directories(shop.folder / folder);
    const CQuvStringW chinese = shop.addPhoto("../" + folder + "/" + name + ".jpg", 5);
    const std::string text = shop.folder / "letter.jpg", missing = shop.folder / "gone.jpg";
    writeFile(text, "Dear reader");

    const std::vector wanted = {shop.photos[1], chinese, shop.photos[2]};
    // The first photo goes to the cover. The two bad files stand between good ones, so a gap or a
    // shift in the order would show up.
    shop.photos = {shop.photos[0], wanted[0], wide(missing), wanted[1], wide(text), wanted[2]};
    const std::string log = logOf([&] { ASSERT_TRUE(shop.create()); });
    EXPECT_EQ(innerPhotosOf(*shop.book()), wanted);
    for (const std::string& file : {text, missing}) EXPECT_NE(log.find(file), log.npos) << log;
    // The log must name the two files that were left out, but not the good one with the long name.
    EXPECT_EQ(log.find(toUtf8(chinese)), log.npos);
}

TEST(BookFill, TakesAllPagesBetweenTwoOfTheBook) {
    BookShop shop({.photos = 3, .minPages = 1, .maxPages = 1});
    std::filesystem::remove(shop.coverFile());
    std::string pages;
    // Five square pages with one cell each. Only two have names of the form that the book's own
    // pages have, and "March" stands between them.
    for (const char* name : {"Note", "Page01", "March", "Page03", "Month01"})
        pages += "page{ name{" + std::string(name) +
                 "} sclm{#0} size{@xy(2400, 2400)} subs{ objt{ name{fr} tran{@m(1/2400, 1/2400, 0, 0)} "
                 "subs{ imgi{} rctm{ tran{@m(900, 900, 0, 0)} } } } } }";
    ASSERT_EQ(writeProject(shop.templateFile(), "proj{ vrsn{#1} subs{" + pages + "} }"), "");
    const std::string log = logOf([&] { shop.create(); });
    std::string names;
    for (int32_t index = 0; index < shop.book()->GetKvPageCount(); ++index)
        names += pageAt(*shop.book(), index)->GetPePage()->GetIdentifier() + std::string(" ");
    // All five pages are taken, and "March" alone gets a new name.
    EXPECT_EQ(names, "Note Page01 PageMarch Page03 Month01 ");
    EXPECT_EQ(innerPhotosOf(*shop.book()), shop.photos);
    // "Note" and "Month01" lie outside the two named pages and are reported, although they are in
    // the book. "March" lies between them and is not.
    for (const auto& [name, isNone] : {std::pair("Note", true), {"March", false}, {"Page03", false}, {"Month01", true}})
        EXPECT_EQ(log.find("\"" + std::string(name) + "\" is no page") != log.npos, isNone) << name;
}

TEST(NewPage, IsNeitherTheThemesFirstNorItsLast) {
    BookShop shop;
    ASSERT_TRUE(shop.create());
    CBookInnerPagesMgrTool theme(GetModInternal(), nullptr);
    std::set<int32_t> drawn;
    // Enough draws for both middle pages to turn up. The set must be exactly 1 and 2, so a draw
    // that always gave the same page would fail too.
    for (uint32_t seed = 0; seed < 50; ++seed) {
        SeedSharedRandom(seed);
        drawn.insert(templateIndexOf(*adopt(theme.CreateThemePage(-1, nullptr))));
    }
    EXPECT_EQ(drawn, (std::set<int32_t>{1, 2}));
}

TEST(PageCount, ChangesInFrontOfTheLogoPages) {
    BookShop shop({.photos = 25, .minPages = 4});
    IKv4BookPrj* book = shop.create();
    ASSERT_TRUE(book);
    CDoChangeBookInnerPagesNum tool(GetModInternal());
    // One of the 25 photos is on the cover, which leaves 24 pages of one photo each.
    ASSERT_EQ(book->GetInnerPagesCount(), 24);
    for (const int32_t index : {22, 23}) adopt(book->QueryInnerPage(index))->SetPropInt(u"LogoPageFlag", 1);
    // Kept only to be compared: the same two page objects must stay at the end, not copies of
    // them.
    const std::vector<IPage*> logos = {adopt(book->QueryInnerPage(22))->GetPePage(),
                                       adopt(book->QueryInnerPage(23))->GetPePage()};
    EXPECT_FALSE(tool.SetBookNewInnerNum(book, 21, false)) << "an odd number";
    // Fewer pages, then more, then the number that the book already has, which must succeed as
    // well.
    for (const int32_t count : {20, 28, 28}) {
        EXPECT_TRUE(tool.SetBookNewInnerNum(book, count, false));
        ASSERT_EQ(book->GetInnerPagesCount(), count);
        for (int32_t index = 0; index < 2; ++index)
            EXPECT_EQ(adopt(book->QueryInnerPage(count - 2 + index))->GetPePage(), logos[index]);
    }
    // Leaves 27 pages, so the tool has to take away an odd number to reach 20.
    ASSERT_TRUE(book->RemoveInnerpage(0));
    EXPECT_TRUE(tool.SetBookNewInnerNum(book, 20, false)) << "from the odd number that a user may leave";
    EXPECT_EQ(book->GetInnerPagesCount(), 20);
    while (book->GetInnerPagesCount() > 0) ASSERT_TRUE(book->RemoveInnerpage(0));
    // With the logo pages gone too, no page is left to insert in front of.
    EXPECT_TRUE(tool.SetBookNewInnerNum(book, 20, false));
    EXPECT_EQ(book->GetInnerPagesCount(), 20) << "from nothing";
}

}  // namespace

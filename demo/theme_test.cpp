/*
 * Makes books from a theme and many photos, and checks how the photos are spread over the pages
 * and how the cover is drawn. The fixture sets the framework up with a theme folder; pagesFor then
 * creates a book and compares the files in its cells with the photos it was given. General rules
 * are tested on the sample's own theme, while exact page counts use a copy with fixed pages. The
 * cover is tested twice, as drawn for the screen and as saved to a file.
 */
#include "demo/test_theme.h"
#include "document/test_book.h"
#include "jni/project_lock.h"
#include "jni/provider/page_renderer.h"
#include "testing/book.h"

namespace {

// The theme as an application uses it, and many photos that are one.
class ThemeBook : public testing::Test {
protected:
    explicit ThemeBook(const std::string& theme = ZEL_THEME) : theme(theme) {
        // The paths are set before InitFramework, and the product list is made after it. Keep this
        // order when adding a step.
        CKvPath::SetContentPath(wide(theme));
        framework.SetCatalog(wide(theme + "/catalog.xml"));
        framework.SetModuleFile(wide(theme + "/module.xml"));
        framework.SetMaterialFile(wide(theme + "/material.prj"));
        framework.InitFramework();
        framework.CreateThemeItemList(wide(theme + "/products.xml"));
        writePhoto(folder / "photo.jpg", plainPicture(48, 32, kBlue));
    }

    // The links stay in m_photos between calls, so a call adds just the missing ones: after
    // photos(3), photos(4) makes "3.jpg" alone.
    std::vector<CQuvStringW> photos(int count) {
        while (std::ssize(m_photos) < count) {
            const std::string path = folder / (std::to_string(m_photos.size()) + ".jpg");
            // One picture under many names costs one file to write, and the differing paths let
            // pagesFor tell the photos apart.
            std::filesystem::create_hard_link(folder / "photo.jpg", path);
            m_photos.push_back(wide(path));
        }
        return {m_photos.begin(), m_photos.begin() + count};
    }

    // How many inner pages a book of so many photos has. Every photo that fits has one cell, and no cell is empty.
    int pagesFor(const char* file, int count, int placed) {
        SCOPED_TRACE(testing::Message() << file << " with " << count << " photos");
        const std::vector<CQuvStringW> all = photos(count);
        framework.CreateBook(wide(theme + file), all);
        const BookPtr book = asBook(framework.GetCurPrj());
        // Zero fails the expectations of the callers, which all ask for more.
        if (!book) return 0;
        std::vector<CQuvStringW> shown;
        for (int32_t page = 0; page < book->GetKvPageCount(); ++page)
            for (const auto& cell : cellsOf(*adopt(book->QueryKvPage(page)))) shown.push_back(layerFileOf(*cell));
        // Comparing whole lists also catches a photo that is left out, shown twice or out of
        // order. With 299 photos and 298 placed, exactly the last one has to be missing.
        EXPECT_TRUE(shown == std::vector(all.begin(), all.begin() + placed)) << shown.size() << " cells";
        return book->GetInnerPagesCount();
    }

    const std::string theme;
    TestFolder folder;
    CKv4FrameWork framework;

private:
    std::vector<CQuvStringW> m_photos;
};

constexpr char kPrinted[] = "/printed/printed.prj", kLayFlat[] = "/layflat/layflat.prj";

// Designers may change this theme, so the test asks for some inner pages and not for a number.
TEST_F(ThemeBook, HasACellForEachPhotoAndAPhotoForEachCell) {
    for (int count = 3; count <= 30; ++count) {
        EXPECT_GT(pagesFor(kPrinted, count, count), 0);
        EXPECT_GT(pagesFor(kLayFlat, count, count), 0);
    }
}

// What a designer writes for a page of 8 x 4 inches.
constexpr char kLowPaper[] = R"(
@def at(x, y, w, h, turn) tran{@m(1/1200, 1/1200, ($x+$w/2-4)/4, ($y+$h/2-2)/4, $turn)} @end
@def onSheet(x, y, w, h) tran{@m(1/1275, 1/1275, ($x+$w/2-4)/4.25, ($y+$h/2-2)/4.25, 0)} @end
@def wholeSheet(layer) tran{@m(1/1275, 1/1275, 0, 0)} subs{ $layer rctm{ tran{@m(2475, 1275, 0, 0)} } } @end
@def sheetSize() size{@xy(2475, 1275)} @end
@def picture(file) file{@p(")" ZEL_THEME R"(/$file")} phtp{#2} @end
)";

TEST(ThemeWords, PutTheGroundOnAWholeSheetOfAnySize) {
    const ProjectEngine::TestBook book;
    const auto low = book.load(kLowPaper + readFile(ZEL_SOURCES "/demo/theme/words.txt") +
                               "proj{ vrsn{#1} subs{ @page(Page01, slate, ) } }");
    ASSERT_TRUE(low);
    // The sheet of 2475 x 1275 divided by 12.5 on both axes, so the picture keeps its proportions.
    // Its corners are at 0 and 197 across, and at 0 and 101 down.
    const Picture page = shown(pageOf(low), 198, 102);
    for (const int x : {0, 197})
        for (const int y : {0, 101}) EXPECT_FALSE(hasColor(page, x, y, kWhite, 100)) << x << ", " << y;
}

// The order of the bases matters: TestTheme writes the theme and sets path before ThemeBook's
// constructor opens it.
struct BookOfKnownPages : TestTheme, ThemeBook {
    BookOfKnownPages() : ThemeBook(path) {}
};

// A full printed book has 160 inner pages with 298 photos, a full lay-flat one 40 with 95. One
// photo more leaves the page count as it is and is not placed.
TEST_F(BookOfKnownPages, GrowsUntilTheProductIsFull) {
    EXPECT_EQ(pagesFor(kPrinted, 18, 18), 10);
    EXPECT_EQ(pagesFor(kPrinted, 60, 60), 34);
    EXPECT_EQ(pagesFor(kPrinted, 298, 298), 160);
    EXPECT_EQ(pagesFor(kPrinted, 299, 298), 160);
    EXPECT_EQ(pagesFor(kLayFlat, 95, 95), 40);
    EXPECT_EQ(pagesFor(kLayFlat, 96, 95), 40);
}

// The front's photo begins where the back ends, and a plain ground goes on to the lower edge.
TEST_F(ThemeBook, HasACoverWithCleanEdges) {
    framework.CreateBook(wide(ZEL_THEME "/printed/printed.prj"), photos(10));
    // Compares a pixel on the edge with one a little further in, so a rim that is blended with
    // something else shows up whatever the ground's colour is.
    const auto isLike = [](const Picture& page, int x, int y, int insideX, int insideY) {
        const uint8_t* const inside = page.at(insideX, insideY);
        return hasColor(page, x, y, {inside[0], inside[1], inside[2]}, 8);
    };
    const auto expectCleanEdges = [&](const Picture& page, bool isFront) {
        // For a side of 300, right and bottom are 299 and upper is 100: the pixel at (149, 299) is
        // compared with (149, 296), and (0, 100) with (3, 100).
        const int right = page.width - 1, bottom = page.height - 1, upper = page.height / 3;
        EXPECT_EQ(bool(hasColor(page, right / 2, upper, kBlue)), isFront);
        EXPECT_TRUE(isLike(page, right / 2, bottom, right / 2, bottom - 3));
        EXPECT_TRUE(isLike(page, 0, upper, 3, upper));
        EXPECT_TRUE(isLike(page, right, upper, right - 3, upper));
    };
    const ProjectGuard project;
    IKv4Prj& book = *framework.GetCurPrj();
    // Eleven sizes, because an edge can fall on another fraction of a pixel in each.
    for (int side = 300; side <= 1200; side += 90) {
        const OpenPage cover = openPage(book, PageMap::of(book), 0, {side, side});
        const DrawnPages drawn = drawPage(cover, false, false, [] { return false; });
        for (const PagePixels* page : {&drawn.left, &drawn.right}) {
            ASSERT_TRUE(*page) << side;
            Picture picture(side, side);
            // Copies all rows in one go, which needs them to follow each other without gaps.
            std::copy_n(page->row(0), picture.samples.size(), picture.samples.data());
            SCOPED_TRACE(side);
            expectCleanEdges(picture, page == &drawn.right);
        }
    }
    for (const int side : {1024, 640, 320})
        for (const int32_t page : {0, book.GetKvPageCount()}) {
            const std::string file = folder / (std::to_string(side) + ".jpg");
            ASSERT_EQ(framework.SaveCoverToFile(page, {side, side}, false, wide(file), 100), kOk);
            SCOPED_TRACE(file);
            expectCleanEdges(readPhoto(file), page == 0);
        }
}

}  // namespace

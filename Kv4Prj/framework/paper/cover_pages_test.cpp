/*
 * Checks the covers of real books by their pixels: the tests write a small cover design, module
 * file or catalogue, let the shop make a book, save a page as a picture and look at its colours.
 * Many do so again after the book was reloaded, because a cover must look the same when it is
 * opened as when it was made. A shop reads its module and catalogue files when it starts, so tests
 * that change those call start() before they make a book.
 */
#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/test_pages.h"

namespace {

// Takes over the reference that the query hands out. Without a book the result is empty, which the
// tests assert on.
BookPagePtr coverOf(IKv4BookPrj* book) { return adopt(book ? book->QueryCoverPage(0) : nullptr); }

// With its bleed.
Picture wholeSheet(BookShop& shop, int32_t index, __tag_size size) {
    // Each call overwrites the same file, so the picture is read back at once. It is a JPEG, and
    // therefore colours are compared with some tolerance.
    const std::string file = shop.folder / "sheet.jpg";
    EXPECT_TRUE(pageAt(*shop.book(), index)
                    ->GetPePage()
                    ->Save(size.cx, size.cy, nullptr, ProjectEngine::kMediumFile, kFormatJpeg,
                           static_cast<const char16_t*>(wide(file)), 98));
    return readPhoto(file);
}

}  // namespace

TEST(PrintedCover, KnowsItsBleedWhateverSizeItWasDesignedAt) {
    BookShop shop({.coverCells = 0});
    const BookPagePtr usual = coverOf(shop.create());
    ASSERT_TRUE(usual);
    const __tag_size size = usual->GetFullSize();
    const __tag_rect cut = usual->GetRectWithoutBinding();
    // Without a bleed on the usual cover the comparisons below would prove nothing.
    EXPECT_GT(cut.left, 0);

    // The design gets exactly the pixels that the usual cover ended up with, so its size alone
    // gives no reason to fit it.
    const std::string page = "sclm{#0} size{@xy(" + std::to_string(size.cx) + "," + std::to_string(size.cy) + ")} }";
    ASSERT_EQ(writeProject(shop.coverFile(), "proj{ vrsn{#1} subs{ page{ name{CoverPage-background} " + page +
                                                 "page{ name{CoverPage-ground} " + page + "} }"),
              "");
    // The same checks for a new book and for one that is loaded again; the loop runs over the two
    // methods themselves.
    for (const auto& open : {&BookShop::create, &BookShop::reload}) {
        const BookPagePtr exact = coverOf((shop.*open)());
        ASSERT_TRUE(exact);
        EXPECT_EQ(exact->GetFullSize(), size);
        EXPECT_EQ(exact->GetRectWithoutBinding(), cut);
        const __tag_rect inside = exact->GetForegroundRect();
        __tag_size holder{};
        exact->GetForegroundObj()->GetPLSize(&holder);
        // The object that holds the foreground must have been fitted along with the rectangle.
        EXPECT_EQ(holder, (__tag_size{inside.right - inside.left, inside.bottom - inside.top}));
    }
}

TEST(PrintedCover, HasNoWhiteEdgesWhateverTheWidthOfItsSpine) {
    BookShop shop({.photos = 41});
    ASSERT_TRUE(shop.create());
    // Pins the page count, because the width of the spine follows from it.
    EXPECT_EQ(shop.book()->GetInnerPagesCount(), 40);
    for (int opened = 0; opened < 2; ++opened) {
        const Picture cover = wholeSheet(shop, 0, {400, 200});
        // The second column from either side of a picture 400 wide: a background that is a little
        // too narrow would show white there.
        for (const int x : {1, 398})
            for (int c = 0; c < 3; ++c) EXPECT_NEAR(cover.at(x, 100)[c], kPaperColor[c], 5) << x;
        ASSERT_TRUE(shop.reload());
    }
}

TEST(PrintedCover, KeepsTheBorderOfItsDesign) {
    BookShop shop;
    // The ground covers 4448 x 2000 of a sheet of 4848 x 2400, which leaves 200 free on each side.
    // In a picture of 400 x 200 that is about 16 pixels, so the points 5 from the edges lie in the
    // white border and the middle lies on the paper.
    const std::string ground = "objt{ name{bg} tran{@m(1/2400, 1/2400, 0, 0)} subs{ imgi{ file{@p(\"" +
                               (shop.folder / "paper.jpg") + "\")} } rctm{ tran{@m(4448, 2000, 0, 0)} } } }";
    ASSERT_EQ(
        writeProject(shop.coverFile(),
                     "proj{ vrsn{#1} subs{ page{ name{CoverPage-background} sclm{#0} size{@xy(4848, 2400)} subs{" +
                         ground + "} } page{ name{CoverPage-ground} sclm{#0} size{@xy(4848, 2400)} } } }"),
        "");
    ASSERT_TRUE(shop.create());
    for (int opened = 0; opened < 2; ++opened) {
        const Picture cover = wholeSheet(shop, 0, {400, 200});
        for (int c = 0; c < 3; ++c) {
            EXPECT_NEAR(cover.at(200, 100)[c], kPaperColor[c], 5);
            for (const int y : {5, 194}) EXPECT_NEAR(cover.at(200, y)[c], 255, 5) << y;
            for (const int x : {5, 394}) EXPECT_NEAR(cover.at(x, 100)[c], 255, 5) << x;
        }
        ASSERT_TRUE(shop.reload());
    }
}

// A decoration at the edge says which side of the sheet its design belongs to.
TEST(PrintedCover, KeepsItsDesignInPlaceOnATallerSheet) {
    BookShop shop;
    const auto picture = [&](const char* name, const char* y, const char* size) {
        return "objt{ name{" + std::string(name) + "} tran{@m(1/2400, 1/2400, 1/2, " + y +
               "/2400)} subs{ imgi{ file{@p(\"" + (shop.folder / "paper.jpg") + "\")} } rctm{ tran{@m(" + size +
               ", 0, 0)} } } }";
    };
    const std::string page = " sclm{#0} size{@xy(4848, 2400)} subs{";
    // The decoration is 2160 high and its middle is at -120, so it reaches from -1200 to 960: it
    // touches one edge of the 2400 high sheet and stays 240 away from the other. Moved to the
    // wrong side, it would change the picture.
    ASSERT_EQ(
        writeProject(shop.coverFile(), "proj{ vrsn{#1} subs{ page{ name{CoverPage-background}" + page +
                                           picture("cl", "-120", "400, 2160") + "} } page{ name{CoverPage-ground}" +
                                           page + picture("fr", "0", "600, 600") + "} } } }"),
        "");
    ASSERT_TRUE(shop.create());
    KV4_PAPER paper;
    // The new product is named by its id alone; the tool brings the book to its taller sheet.
    paper.specId = uint32_t(BookKind::Tall);
    ASSERT_TRUE(shop.tool<IDoToolBase>(IID_Kv4DoSetPaper)->Do(reinterpret_cast<uintptr_t>(&paper), 0, nullptr));
    const Picture before = wholeSheet(shop, 0, {400, 250});
    ASSERT_TRUE(shop.book()->GetPePrj()->SaveAs(wide(shop.savedFile())));
    // Starts anew after saving, so that the place of the design has to come from the file and the
    // product.
    shop.start();
    shop.framework->ReloadBook(wide(shop.templateFile(BookKind::Tall)), wide(shop.savedFile()));
    ASSERT_TRUE(shop.book());
    EXPECT_LT(meanDistance(wholeSheet(shop, 0, {400, 250}), before), 0.5);
}

TEST(PrintedSides, AreTheHalvesOfASpreadWithoutDesignsOfTheirOwn) {
    BookShop shop({.kind = BookKind::PrintedSides});
    // Four colours, one in each quarter, tell which half of the spread a side has got.
    writePhoto(shop.folder / "ground.jpg", quartersPicture(64, 32));
    const auto picture = [&](const char* name, const char* x, const char* width, const std::string& file) {
        return "objt{ name{" + std::string(name) + "} tran{@m(1/2400, 1/2400, " + x + "/2400, 0)} subs{ imgi{" + file +
               "} rctm{ tran{@m(" + width + ", 2400, 0, 0)} } } }";
    };
    const std::string page = " sclm{#0} size{@xy(4848, 2400)} subs{";
    // The ground fills the whole spread. One frame has its middle at 1224, in the right half, and
    // two have theirs at -1800 and -600, in the left half.
    ASSERT_EQ(writeProject(shop.coverFile(),
                           "proj{ vrsn{#1} subs{ page{ name{CoverPage-background}" + page +
                               picture("bg", "0", "4848", "file{@p(\"" + (shop.folder / "ground.jpg") + "\")}") +
                               "} } page{ name{CoverPage-ground}" + page + picture("fr", "1224", "600", "phtp{#1}") +
                               picture("fr", "-1800", "600", "phtp{#1}") + picture("fr", "-600", "600", "phtp{#1}") +
                               "} } } }"),
              "");
    ASSERT_TRUE(shop.create());
    const int32_t last = shop.book()->GetKvPageCount() - 1;
    const Picture front = wholeSheet(shop, 0, {100, 100}), back = wholeSheet(shop, last, {100, 100});
    // Close to both edges of a side, so that a strip of the other half or of white would be
    // noticed.
    for (const int x : {2, 97}) {
        EXPECT_TRUE(hasColor(front, x, 10, kGreen, 12) && hasColor(front, x, 90, kYellow, 12)) << x;
        EXPECT_TRUE(hasColor(back, x, 10, kRed, 12) && hasColor(back, x, 90, kBlue, 12)) << x;
    }
    // The front is the right half with its one frame, the back the left half with its two.
    EXPECT_EQ(cellsOf(*pageAt(*shop.book(), 0)).size(), 1u);
    EXPECT_EQ(cellsOf(*pageAt(*shop.book(), last)).size(), 2u);
}

TEST(HardCover, ShowsTheShopsOwnPicture) {
    // Green is the shop's own linen, the other colour the application's texture. The shop's
    // picture counts only when its file exists and the property is the one for this kind of book;
    // otherwise the application's texture has to appear.
    const struct {
        const char* why;
        BookKind kind;
        const char *property, *file;
        Rgb color;
    } cases[] = {
        {"its own", BookKind::Hard, "DefCoverTexture", "Shop/linen.jpg", kGreen},
        {"its own, and another system's slashes", BookKind::Hard, "DefCoverTexture", "Shop\\linen.jpg", kGreen},
        {"it is missing", BookKind::Hard, "DefCoverTexture", "Shop/leather.jpg", kTextureColor},
        {"the one of the luxury books", BookKind::Hard, "DefCoverTextureluxury", "Shop/linen.jpg", kTextureColor},
        {"a luxury book", BookKind::PrintedFront, "DefCoverTextureluxury", "Shop/linen.jpg", kGreen},
    };
    for (const auto& c : cases) {
        BookShop shop({.kind = c.kind});
        std::filesystem::create_directories(shop.folder / "Shop");
        // The only picture in the shop's folder, so leather.jpg is really missing.
        writePhoto(shop.folder / "Shop/linen.jpg", plainPicture(32, 32, kGreen));
        const std::string property = "prop_" + std::string(c.property);
        writeFile(shop.moduleFile(), "<m><ModID>91</ModID><" + property + ">" + c.file + "</" + property + "></m>");
        // The module file has changed since the shop was set up, so it is started again before the
        // book is made.
        shop.start();
        ASSERT_TRUE(shop.create());
        const Picture back = wholeSheet(shop, shop.book()->GetKvPageCount() - 1, {100, 100});
        EXPECT_LT(meanDistance(back, plainPicture(100, 100, c.color)), 3) << c.why;
    }
}

// Its sheet is larger than what the page images show.
TEST(CustomHardCover, KeepsTheTextureOverItsWholeBackWhenTheBookIsOpenedAgain) {
    BookShop shop({.kind = BookKind::PrintedFront});
    writePhoto(shop.folder / "Modules/photobook/CoverTexture/DefTextureluxury.jpg",
               plainPicture(32, 32, kTextureColor));
    std::string catalog = readFile(shop.catalogFile());
    // Puts a bleed before each cover width. The inserted text is 28 characters long, so the tag
    // that was found now begins at 28; going on from 40 passes its beginning, and it is not found
    // a second time.
    for (size_t at = 0; (at = catalog.find("<coverwidth", at)) != std::string::npos; at += 40)
        catalog.insert(at, "<coverbleed>0.5</coverbleed>");
    writeFile(shop.catalogFile(), catalog);
    shop.start();

    ASSERT_TRUE(shop.create());
    // Looks at the new book and then at it after one and two reloads, as a fault may show only
    // when a saved sheet is read back.
    for (int opened = 0; opened < 3; ++opened) {
        const Picture back = wholeSheet(shop, shop.book()->GetKvPageCount() - 1, {100, 100});
        EXPECT_LT(meanDistance(back, plainPicture(100, 100, kTextureColor)), 3) << opened;
        ASSERT_TRUE(shop.reload());
    }
}

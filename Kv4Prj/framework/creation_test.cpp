// From a template and photos to a book, and through a file back to the same book.

#include <map>

#include "Kv4Prj/framework/test_pages.h"

namespace {

// What is expected of one kind of book. A zero outside size means that expectFacts() does not
// check the size of page 0; onScreen is the answer to a request for a display of 1280 x 800.
struct BookFacts {
    BookKind kind;
    const char* outline;
    __tag_size innerPage, outside;
    bool window;
    __tag_size onScreen;
};

// Only the lay-flat row leaves the outside size empty, and only the Window row expects a window.
// Hard and Window agree in all else, so a difference between those two comes from the window
// alone.
constexpr BookFacts kBooks[] = {
    {BookKind::Printed, "Sf111111b", {2475, 2475}, {4923, 2475}, false, {1280, 640}},
    {BookKind::Hard, "Ff11111110bB", {2400, 2400}, {2475, 2550}, false, {1320, 680}},
    {BookKind::Window, "Ff11111110bB", {2400, 2400}, {2475, 2550}, true, {1320, 680}},
    {BookKind::LayFlat, "1111111", {4800, 2400}, {}, false, {1280, 640}},
};

std::string nameOf(BookKind kind) { return "kind " + std::to_string(uint32_t(kind)); }

// Goes by page index, so the result also depends on the order of the pages. expectFacts() compares
// it with the photos as they were given, next to the list that photosOf() yields for the book as a
// whole.
std::vector<CQuvStringW> photosInOrder(IKv4BookPrj& book) {
    std::vector<CQuvStringW> photos;
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index)
        for (const CQuvStringW& photo : photosOf(*pageAt(book, index))) photos.push_back(photo);
    return photos;
}

// Runs on a book just made and again after its reload, so both must meet the same expectations. It
// fetches the book from the shop itself, because a reload puts another one in its place.
void expectFacts(BookShop& shop, const BookFacts& facts) {
    IKv4BookPrj& book = *shop.book();
    EXPECT_EQ(outlineOf(book), facts.outline);
    EXPECT_EQ(photosOf(book), shop.photos);
    EXPECT_EQ(photosInOrder(book), shop.photos);
    for (const BookPagePtr& page : innerPagesOf(book)) EXPECT_EQ(page->GetFullSize(), facts.innerPage);
    if (facts.outside.cx > 0) {
        EXPECT_EQ(pageAt(book, 0)->GetFullSize(), facts.outside);
    }
    // The window is asked for in two ways, by the object "coverwhole" on page 0 and by
    // IsCoverHasHole(). Both must agree with the table, so a window known to only one of them
    // fails here.
    EXPECT_EQ(PH::FindObjByID(pageAt(book, 0)->GetPePage(), "coverwhole") != nullptr, facts.window);
    EXPECT_EQ(book.IsCoverHasHole() != 0, facts.window);

    __tag_size size, distance;
    // A failed ASSERT leaves only this helper and not the test that called it. It stands before
    // the comparison because size has no value unless the call succeeds.
    ASSERT_TRUE(shop.framework->GetDisplaySize(1280, 800, &size, &distance, facts.kind == BookKind::LayFlat));
    EXPECT_EQ(size, facts.onScreen);
}

}  // namespace

// Each kind gets a shop of its own, so nothing carries over from one row to the next.
// CreatedBook.KeepsNothingOfTheOneBefore covers the opposite case, many kinds in one framework.
TEST(CreatedBook, HasItsProductsPagesAndAllPhotos) {
    for (const BookFacts& facts : kBooks) {
        SCOPED_TRACE(nameOf(facts.kind));
        BookShop shop({.kind = facts.kind});
        ASSERT_NE(shop.create(), nullptr);
        expectFacts(shop, facts);
        ASSERT_NE(shop.reload(), nullptr);
        expectFacts(shop, facts);
    }
}

namespace {

// All that a reader of the book sees.
struct Seen {
    std::string outline;
    std::vector<CQuvStringW> photos;
    // Two entries for each cell, first the cell's object and then the photo layer in it, in page
    // order. So "placement 5" in a failure, being 2 * 2 + 1, is the photo layer of the third cell.
    std::vector<ProjectEngine::tagTransInfo> placements;
    std::vector<Picture> pages;
};

// Takes values and pictures, no pointers into the book, so the result can still be compared after
// a reload has replaced that book.
Seen look(BookShop& shop) {
    IKv4BookPrj& book = *shop.book();
    Seen seen = {outlineOf(book), photosInOrder(book), {}, {}};
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index) {
        for (const auto& cell : cellsOf(*pageAt(book, index)))
            for (ProjectEngine::IPEType* node :
                 {static_cast<ProjectEngine::IPEType*>(cell->GetPeObj()),
                  static_cast<ProjectEngine::IPEType*>(PH::GetLayer(cell->GetUserImgObj()))})
                seen.placements.push_back(placementOf(node));
        seen.pages.push_back(pictureOf(shop, index, 200));
    }
    return seen;
}

// Outline and photos must match exactly, while placements and pictures may differ a little. The
// sizes are asserted before each loop, since the loops index both lists by the length of the
// first.
void expectSame(const Seen& before, const Seen& after) {
    EXPECT_EQ(after.outline, before.outline);
    EXPECT_EQ(after.photos, before.photos);
    ASSERT_EQ(after.placements.size(), before.placements.size());
    for (size_t index = 0; index < before.placements.size(); ++index) {
        const ProjectEngine::tagTransInfo &a = before.placements[index], &b = after.placements[index];
        // The first pair names the type and the others are converted to it. The allowed difference
        // is 1e-6 plus a millionth of the value: 0.000001 at 0, and about 0.001 at 1000.
        for (const auto& [was, is] : {std::pair(a.dx, b.dx), {a.dy, b.dy}, {a.rx, b.rx}, {a.ry, b.ry}, {a.rot, b.rot}})
            EXPECT_NEAR(is, was, 1e-6 + std::abs(was) * 1e-6) << "placement " << index;
    }
    ASSERT_EQ(after.pages.size(), before.pages.size());
    for (size_t index = 0; index < before.pages.size(); ++index)
        EXPECT_LE(meanDistance(before.pages[index], after.pages[index]), 2) << "page " << index;
}

// As a finger does it: the photo moves and grows inside its frame.
void cropFirstPhoto(IKv4BookPrj& book) {
    // Only the first cell found is changed, then the function returns. The failure at the end is
    // reached when no page has a cell, so the test can't pass on a book that was never cropped.
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index)
        for (const auto& cell : cellsOf(*pageAt(book, index))) {
            ProjectEngine::ILayer* photo = PH::GetLayer(cell->GetUserImgObj());
            ASSERT_TRUE(zoom(photo, 1.5));
            // Read after the zoom, so that the shift by a tenth of rx starts from the enlarged
            // photo and place() does not get values from before it.
            ProjectEngine::tagTransInfo placement = placementOf(photo);
            placement.dx += placement.rx * 0.1;
            ASSERT_TRUE(place(photo, placement));
            return;
        }
    ADD_FAILURE() << "no photo";
}

}  // namespace

// Also covers PrintedFront and PrintedSides, which have no row in kBooks. The photo is cropped
// before the first look, so the comparison includes a placement that a fresh layout would not
// give.
TEST(ReloadedBook, IsTheBookThatWasSaved) {
    for (const BookKind kind : {BookKind::Printed, BookKind::Hard, BookKind::Window, BookKind::LayFlat,
                                BookKind::PrintedFront, BookKind::PrintedSides}) {
        SCOPED_TRACE(nameOf(kind));
        BookShop shop({.kind = kind, .cells = {1, 2, 1, 3}, .markedPhotos = true});
        ASSERT_NE(shop.create(), nullptr);
        cropFirstPhoto(*shop.book());
        const Seen saved = look(shop);
        // Both rounds are compared with the first look and not with each other. A small drift that
        // adds up with each save and load therefore counts in full in the second round.
        for (int round = 0; round < 2; ++round) {
            ASSERT_NE(shop.reload(), nullptr);
            expectSame(saved, look(shop));
        }
    }
}

// The cover file is gone before the book is made, so the outline "311110" has none of the letters
// that a Window book has in kBooks. After the reload only the photos are compared, not the
// outline.
TEST(ReloadedBook, KeepsAllPhotosWhenTheWindowWasMissing) {
    BookShop shop({.kind = BookKind::Window, .cells = {3, 1, 1, 1}});
    std::filesystem::remove(shop.hardCoverFile());
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(outlineOf(*shop.book()), "311110");
    ASSERT_NE(shop.reload(), nullptr);
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(ReloadedBook, KeepsAllPhotosWhenItsProductHasNoLimits) {
    // Such a product answers one page.
    BookShop shop({.kind = BookKind::LayFlat, .photos = 2, .minPages = 1, .maxPages = 1});
    ASSERT_NE(shop.create(), nullptr);
    ASSERT_NE(shop.reload(), nullptr);
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(ReloadedBook, KeepsTheSizeOfALayFlatCover) {
    BookShop shop({.kind = BookKind::LayFlat});
    ASSERT_NE(shop.create(), nullptr);
    CQuvStringW name;
    // The cover is changed before the sizes are first taken, so the test compares the changed
    // cover with its reloaded self.
    ASSERT_TRUE(shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover)->ChangeCustomCover(name, false));
    // Asks for the book at each call, since the reload replaces it. Comparing whole vectors also
    // checks that the number of cover pages stays the same.
    const auto sizes = [&] {
        std::vector<__tag_size> all;
        for (const BookPagePtr& page : coverPagesOf(*shop.book())) all.push_back(page->GetFullSize());
        return all;
    };
    const std::vector<__tag_size> before = sizes();
    ASSERT_NE(shop.reload(), nullptr);
    EXPECT_EQ(sizes(), before);
}

// The expected outline joins two rows of kBooks: the inner pages "11111110" of the saved Hard book
// between the "Sf" and "b" of a Printed one.
TEST(ReloadedBook, GetsThePrintedCoverOfAnotherProductsTemplate) {
    BookShop shop({.kind = BookKind::Hard});
    ASSERT_NE(shop.create(), nullptr);
    // Saved first, because the next CreateBook() closes this book.
    ASSERT_TRUE(shop.book()->SavePeProject(wide(shop.savedFile())));
    // A book in between with photo 5 alone. ReloadBook() empties the list of cover files, so the
    // new cover must show photo 0 from the saved file and not photo 5, which was set last.
    shop.framework->CreateBook(wide(shop.templateFile()), {shop.photos[5]});
    shop.framework->ReloadBook(wide(shop.templateFile(BookKind::Printed)), wide(shop.savedFile()));
    ASSERT_NE(shop.book(), nullptr);
    EXPECT_EQ(outlineOf(*shop.book()), "Sf11111110b");
    EXPECT_EQ(photosOf(*pageAt(*shop.book(), 0)), std::vector<CQuvStringW>{shop.photos[0]})
        << "none of the book that was open before";
}

// Pages are added to a reloaded book, which has to find the template's pages again. The object in
// onEveryPage is named "fr" like a cell, which is why two cells are expected on each added page.
TEST(ReloadedBook, GrowsByTheTemplatesPages) {
    for (const BookFacts& facts : kBooks) {
        SCOPED_TRACE(nameOf(facts.kind));
        BookShop shop({.kind = facts.kind,
                       .onEveryPage = "objt{ name{fr} tran{@m(1/2400, 1/2400, 0, 0)} subs{ imgi{} rctm{} } }"});
        ASSERT_NE(shop.create(), nullptr);
        ASSERT_NE(shop.reload(), nullptr);
        for (int page = 0; page < 10; ++page) {
            const BookPagePtr added = adopt(GetModInternal()->CreateBookPage(0, 0));
            ASSERT_TRUE(added);
            EXPECT_TRUE(added->IsInner());
            EXPECT_EQ(cellsOf(*added).size(), 2u);
            // An added page has a file in each cell's layer and yet counts no photos. The two
            // checks together tell a placeholder from an empty cell and from a user's photo.
            for (const auto& cell : cellsOf(*added)) EXPECT_FALSE(layerFileOf(*cell).IsEmpty()) << "nothing to see";
            EXPECT_TRUE(photosOf(*added).empty());
            EXPECT_EQ(added->GetFullSize(), facts.innerPage);
        }
    }
}

TEST(CreatedBook, ShowsItsFirstPhotoThroughTheWindow) {
    BookShop shop({.kind = BookKind::Window});
    ASSERT_NE(shop.create(), nullptr);
    // The page is drawn at 2400, the inner page size of this kind in kBooks, so the box can be
    // read in page units: the photo shows from 600 to 1800 across and from 600 to 1500 down, an
    // opening of 1200 x 900.
    const __tag_rect box = boxOfColor(pictureOf(shop, 2, 2400), BookFiles::colorOf(0));
    for (const auto& [is, expected] : {std::pair(box.left, 600), {box.top, 600}, {box.right, 1800}, {box.bottom, 1500}})
        EXPECT_NEAR(is, expected, 2);
}

// The thirteen digits of the outline match the thirteen pages that minPages and maxPages demand:
// seven pages with a photo and six without.
TEST(CreatedBook, IsACalendarWithAllItsMonths) {
    BookShop shop({.kind = BookKind::Hard,
                   .cells = std::vector<int>(13, 1),
                   .minPages = 13,
                   .maxPages = 13,
                   .onEveryPage = "@text(month, 0)"});
    std::string catalog = readFile(shop.catalogFile());
    // 11 and 21 are the lengths of the texts being replaced. If the catalog no longer holds one of
    // them, find() gives npos and replace() throws, so the test can't go on with an unchanged
    // product.
    catalog.replace(catalog.find("classichard"), 11, "WallCalendar");
    catalog.replace(catalog.find("<coverwidthsingle>8.5"), 21, "<coverwidthsingle>12.5");
    writeFile(shop.catalogFile(), catalog);
    // Comes after the catalog is written and before the book is made, so that the book is made
    // from the changed product.
    shop.start();
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(outlineOf(*shop.book()), "Ff1111111000000bB");
    EXPECT_EQ(photosOf(*shop.book()), shop.photos) << "the texture of its cover is none";
    for (const BookPagePtr& page : innerPagesOf(*shop.book())) {
        HeldObjects texts;
        EXPECT_EQ(page->QueryTxtObjs(texts), 1) << "also the first page, since there is no window before it";
    }
    // Looks one pixel in from the left and right edges, where each colour channel must be within 5
    // of the bare paper.
    const Picture cover = pictureOf(shop, 0, 80);
    for (const int x : {1, cover.width - 2})
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(cover.at(x, 40)[c], kPaperColor[c], 5) << "the texture, at " << x;
}

// One framework makes all seven books in turn. No kind follows itself, and LayFlat, Printed and
// Window each come twice, so anything left over from the book before would show in the outline.
TEST(CreatedBook, KeepsNothingOfTheOneBefore) {
    BookShop shop;
    std::map<BookKind, std::string> outlines;
    for (const BookFacts& facts : kBooks) outlines[facts.kind] = facts.outline;
    for (const BookKind kind : {BookKind::LayFlat, BookKind::Printed, BookKind::Window, BookKind::LayFlat,
                                BookKind::Hard, BookKind::Printed, BookKind::Window}) {
        shop.framework->CreateBook(wide(shop.templateFile(kind)), shop.photos);
        ASSERT_NE(shop.book(), nullptr);
        EXPECT_EQ(outlineOf(*shop.book()), outlines[kind]) << nameOf(kind);
    }
}

// The product list names Theme1.prj, and Blue.prj appears only in the styles file. The two
// together count as one item, yet a book can be made from either file and reloaded with it.
TEST(CreatedBook, MayComeFromAnyStyleOfATemplate) {
    const BookFiles files;
    const std::string style = files.folder / "Themes/Blue.prj";
    files.writeTemplate(style, {2, 2, 2, 2});
    writeFile(files.folder / "Themes/styles.xml", "<s><Project Name='Blue' File='./Blue.prj'/></s>");
    writeFile(files.productsFile(),
              "<p><product name='Books'><templates><template name='One' venderskuid='1' "
              "file='%contents%/Themes/Theme1.prj' style='%contents%/Themes/styles.xml'/></templates></product></p>");
    CKv4FrameWork framework;
    // The catalog's path must be set before InitFramework(), which hands it to the product
    // manager. The module and material files are only stored until a book is made.
    framework.SetCatalog(wide(files.catalogFile()));
    framework.SetModuleFile(wide(files.moduleFile()));
    framework.SetMaterialFile(wide(files.materialFile()));
    framework.InitFramework();
    EXPECT_EQ(framework.CreateThemeItemList(wide(files.productsFile())), 1);

    const std::string saved = files.folder / "saved.qrv";
    for (const auto& [file, outline] : {std::pair(style, "Sf2220b"), {files.templateFile(), "Sf111111b"}}) {
        framework.CreateBook(wide(file), files.photos);
        ASSERT_NE(framework.GetCurPrj(), nullptr) << file;
        EXPECT_EQ(outlineOf(*asBook(framework.GetCurPrj())), outline);
        // Saved before ReloadBook(), which closes the current book first. The second pass writes
        // over the same file.
        ASSERT_TRUE(framework.GetCurPrj()->GetPePrj()->SaveAs(wide(saved)));
        framework.ReloadBook(wide(file), wide(saved));
        ASSERT_NE(framework.GetCurPrj(), nullptr) << file;
        EXPECT_EQ(outlineOf(*asBook(framework.GetCurPrj())), outline);
    }
}

TEST(CreatedBook, IsStampedWithItsTemplateAndTheDate) {
    BookShop shop;
    ASSERT_NE(shop.create(), nullptr);
    EXPECT_EQ(propertyOf(*shop.book(), u"Email"), u"Our book");
    // Only the length can be checked, since the value depends on when the test runs.
    EXPECT_EQ(propertyOf(*shop.book(), u"Date").GetLength(), 16) << "2026-12-26 20:30";
    EXPECT_EQ(shop.book()->GetPropInt(u"NeedPhotos", 0), 5) << "the cells of the template and its cover";
}

// Not every designer calls his cells "fr".
TEST(CreatedBook, ShowsPhotosUprightOnItsCover) {
    BookShop shop({.photos = 2});
    const auto design = adopt(OpenPeprj(wide(shop.coverFile())));
    // The cover's cell gets another name and the design is saved before the book is made, so the
    // photo has to be found without relying on "fr".
    PH::FindObjByID(PH::GetSubPage(design, 1), "fr")->SetIdentifier("photo");
    ASSERT_TRUE(design->SaveAs(wide(shop.coverFile())));
    constexpr int kTurnedRight = 6;
    // Replaces the first photo by one whose pixels are stored unturned, with an Exif orientation
    // that asks for a quarter turn. A cover that ignores it would show the quarters in other
    // places.
    writePhoto(toUtf8(shop.photos[0]), quartersPicture(120, 120), kTurnedRight);
    ASSERT_NE(shop.create(), nullptr);

    const std::string front = shop.folder / "front.jpg";
    ASSERT_EQ(shop.framework->SaveCoverToFile(0, {300, 300}, 0, wide(front), 98), kOk);
    const Picture picture = readPhoto(front);
    // The two points lie 40 pixels left and right of the centre at 150 and 40 above it, so they
    // probe the two upper quarters of the cover.
    EXPECT_TRUE(hasColor(picture, 110, 110, kBlue, 12));
    EXPECT_TRUE(hasColor(picture, 190, 110, kRed, 12));
}

// The first book has put the photo's facts into the cache. CreateBook() removes each photo from
// there, so the second book finds the deleted file unreadable and leaves it out.
TEST(CreatedBook, LooksAtItsPhotosAnew) {
    BookShop shop({.photos = 5});
    ASSERT_NE(shop.create(), nullptr);
    std::filesystem::remove(toUtf8(shop.photos[2]));
    ASSERT_NE(shop.create(), nullptr);
    shop.photos.erase(shop.photos.begin() + 2);
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(CreatedBook, PutsNoUnreadablePhotoOnItsCover) {
    for (const BookKind kind : {BookKind::Printed, BookKind::LayFlat}) {
        SCOPED_TRACE(nameOf(kind));
        BookShop shop({.kind = kind, .cells = {1, 1, 1, 1, 1}});
        if (kind == BookKind::LayFlat) {
            // The cover of such a book is its template's own page.
            const auto design = adopt(OpenPeprj(wide(shop.templateFile())));
            PH::GetSubPage(design, 0)->SetIdentifier("spreadedCoverPage");
            ASSERT_TRUE(design->SaveAs(wide(shop.templateFile())));
        }
        // Spoils the first photo before the book is made. The cover has to take the second one,
        // and the log must name the file that was left out.
        writeFile(toUtf8(shop.photos[0]), "no photo");
        const std::string log = logOf([&] { shop.create(); });
        ASSERT_NE(shop.book(), nullptr);
        EXPECT_EQ(photosOf(*pageAt(*shop.book(), 0)), (std::vector{shop.photos[1]}));
        EXPECT_NE(log.find("left out (unreadable): " + toUtf8(shop.photos[0])), log.npos);
    }
}

// Another template, cover or size for a book that somebody has worked on.

#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/edited_texts.h"
#include "Kv4Prj/tools/fill/cover_fill.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/test_changes.h"

using namespace ProjectEngine;

namespace {

// Raw pointers, so that two lists compare equal only while the document still holds the very same
// page objects; a page rebuilt with equal content would differ.
std::vector<IPage*> documentPagesOf(IKv4BookPrj& book) {
    std::vector<IPage*> pages;
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index)
        pages.push_back(PH::GetSubPage(book.GetPePrj(), index));
    return pages;
}

TEST(TemplateChange, RebuildsTheBookFromTheNewPages) {
    // Thirty-one photos and a new template of one cell a page: thirty inner pages show one each,
    // and one photo is left for the cover.
    BookShop shop({.cells = {1, 2, 3, 2, 3, 4}, .photos = 31, .minPages = 20});
    ASSERT_TRUE(shop.create());
    std::filesystem::create_directories(shop.folder / "Themes/Other Theme");
    const std::string file = shop.folder / "Themes/Other Theme/New.prj";
    shop.writeTemplate(file, {1, 1, 1, 1});
    ASSERT_TRUE(changeTemplate(shop, file));

    IKv4BookPrj& book = *shop.book();
    EXPECT_EQ(outlineOf(book), "Sf" + std::string(30, '1') + "b");
    // Index 29 is the last of the thirty inner pages, and it has to come from index 3, the last of
    // the new template's four pages.
    EXPECT_EQ(templateIndexOf(*adopt(book.QueryInnerPage(29))), 3);
    EXPECT_EQ(sorted(photosOf(book)), sorted(shop.photos));
}

TEST(TemplateChange, NeitherLosesNorDoublesAPhotoHoweverOften) {
    using enum BookKind;
    for (const BookKind kind : {Printed, Hard, Window, LayFlat, PrintedFront, PrintedSides})
        for (const bool withCover : {false, true})
            for (const bool chosenByHand : {false, true}) {
                SCOPED_TRACE("kind " + std::to_string(uint32_t(kind)) + (withCover ? ", with a cover" : "") +
                             (chosenByHand ? ", chosen by hand" : ""));
                BookShop shop({.kind = kind, .coverCells = 2});
                ASSERT_TRUE(shop.create());
                std::filesystem::create_directories(shop.folder / "Other");
                // With a cover, the shop's own template file is overwritten below and its cover
                // stays where it is; Other gets nothing but New.prj, so that design brings no
                // cover.
                const std::string file = withCover ? shop.templateFile() : std::string(shop.folder / "Other/New.prj");
                shop.writeTemplate(file, {1, 1, 1, 1}, kind == LayFlat);
                const Cells front = coverCellsOf(*shop.book());
                if (chosenByHand && !front.empty()) {
                    front[0]->SetLayerFileName(shop.addPhoto("chosen.jpg", 50));
                    // Marks the photo as the user's own choice. Without it, filling the cover may
                    // put another photo in this cell, as the CoverFill cases show.
                    front[0]->SetPropInt(u"LayerEdited", 1);
                }
                // Taken from the book after the cell was written, not from shop.photos, because
                // the chosen photo is new and has replaced whatever the cell showed before.
                const auto photos = sorted(photosOf(*shop.book()));
                // Each change starts from the result of the one before but is held against the
                // first list, so a photo that is lost or doubled only on a later pass shows up
                // too.
                for (int change = 1; change <= 4; ++change) {
                    ASSERT_TRUE(changeTemplate(shop, file));
                    EXPECT_EQ(sorted(photosOf(*shop.book())), photos) << "change " << change;
                }
            }
}

// A memory card may be out while somebody tries other designs.
TEST(TemplateChange, KeepsPhotosThatAreAway) {
    using enum BookKind;
    // Nine photos in each book, thirteen in the calendar with its thirteen one-cell pages. With
    // maxPages = 8 the full book can't simply grow to take in a photo that lost its place.
    const struct {
        const char* why;
        BookSetup book;
    } cases[] = {
        {"a printed cover", {.photos = 9, .coverCells = 2}},
        {"a hard cover", {.kind = Hard, .photos = 9}},
        {"a window", {.kind = Window, .photos = 9}},
        {"a lay-flat book", {.kind = LayFlat, .photos = 9, .coverCells = 2}},
        {"a printed front", {.kind = PrintedFront, .photos = 9}},
        {"two printed sides", {.kind = PrintedSides, .photos = 9, .backCells = 1}},
        {"a full book", {.photos = 9, .maxPages = 8}},
        {"a calendar", {.cells = std::vector(13, 1), .photos = 13, .minPages = 13, .maxPages = 26, .isCalendar = true}},
    };
    // The argument is the index in shop.photos. With nine photos the second rule takes away 0, 2,
    // 4, 6 and 8, the third 1, 3, 5 and 7, and the last leaves only photo 1.
    const struct {
        const char* which;
        bool (*isAway)(size_t photo);
    } rules[] = {
        {"all", [](size_t) { return true; }},
        {"the first and others", [](size_t photo) { return photo % 2 == 0; }},
        {"others than the first", [](size_t photo) { return photo % 2 != 0; }},
        {"all but the second", [](size_t photo) { return photo != 1; }},
    };
    for (const auto& [why, setup] : cases)
        for (const auto& [which, isAway] : rules) {
            SCOPED_TRACE(std::string(why) + ", " + which + " are away");
            BookShop shop(setup);
            if (setup.isCalendar) std::filesystem::remove(shop.coverFile());
            ASSERT_TRUE(shop.create());
            // What the book shows, place by place, for the change that has to keep the order. The
            // sorted list below serves the other designs, whose pages may show the same photos in
            // another order.
            const std::vector<CQuvStringW> inOrder = photosOf(*shop.book());
            const auto photos = sorted(shop.photos);
            // Moves the photos that the rule picks by a suffix: with "" and ".away", a.jpg becomes
            // a.jpg.away, and the arguments swapped bring it back. The paths in shop.photos stay
            // the plain ones.
            const auto rename = [&](const char* from, const char* to) {
                for (size_t photo = 0; photo < shop.photos.size(); ++photo)
                    if (const std::string file = toUtf8(shop.photos[photo]); isAway(photo))
                        std::filesystem::rename(file + from, file + to);
            };
            // With a larger cover.
            const std::string other = shop.folder / "Other/New.prj";
            std::filesystem::create_directories(shop.folder / "Other/cover");
            shop.writeTemplate(other, setup.cells, setup.kind == LayFlat);
            if (!setup.isCalendar) shop.writeCover(shop.folder / "Other/cover/our.cover", 3);
            // The files go only now, as the book had to be made while they could be read. The
            // reload makes it meet the missing files as a book just opened would.
            rename("", ".away");
            ASSERT_TRUE(shop.reload());
            ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
            EXPECT_EQ(photosOf(*shop.book()), inOrder);
            // Goes to the other design, from that one to itself and then back, so that photos also
            // have to find places when cells disappear.
            for (const std::string& file : {other, other, shop.templateFile()}) {
                ASSERT_TRUE(changeTemplate(shop, file));
                EXPECT_EQ(sorted(photosOf(*shop.book())), photos) << file;
            }
            rename(".away", "");
            ASSERT_TRUE(shop.reload());
            EXPECT_EQ(sorted(photosOf(*shop.book())), photos) << "when they are back";
            ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
            EXPECT_EQ(sorted(photosOf(*shop.book())), photos) << "and changed again";
        }
}

TEST(TemplateChange, LeavesWordsWithTheirPhotos) {
    constexpr char kCaption[] = R"(objt{ name{caption} plch{#1} subs{ txti{ text{@t("Our summer")} } } })";
    BookShop shop({.cells = {1, 1, 1, 1}, .photos = 13, .onEveryPage = kCaption});
    ASSERT_TRUE(shop.create());
    const BookPagePtr page = adopt(shop.book()->QueryInnerPage(7));
    const std::vector<CQuvStringW> photos = photosOf(*page);
    HeldObjects texts;
    ASSERT_EQ(page->QueryTxtObjs(texts), 1);
    auto* const caption = as<IKvPrjObjText>(texts[0]);
    caption->SetText(u"Grandma");
    caption->SetTextEdited(1);

    std::filesystem::create_directories(shop.folder / "Other");
    const std::string file = shop.folder / "Other/New.prj";
    shop.writeTemplate(file, {3, 3, 3, 3});
    ASSERT_TRUE(changeTemplate(shop, file));
    // Three photos share a page now. The count is 1 on the page that shows the caption's photo and
    // 0 on the others, so missing, doubled and strayed words fail alike.
    for (const BookPagePtr& other : innerPagesOf(*shop.book()))
        EXPECT_EQ(editedTextsOn(*other).size(), std::ranges::count(photosOf(*other), photos.at(0)));
}

TEST(TemplateChange, BringsTheHardCoverOfTheSelectedProduct) {
    BookShop shop;
    ASSERT_TRUE(shop.create());
    shop.framework->SetSelProduct(uint32_t(BookKind::Hard));
    ASSERT_TRUE(changeTemplate(shop, shop.templateFile(BookKind::Hard), true));
    EXPECT_EQ(outlineOf(*shop.book()), "Ff11111110bB");
    EXPECT_EQ(pageAt(*shop.book(), 0)->GetFullSize(), (__tag_size{2475, 2550}));
}

TEST(BookChanges, NameTheWordsThatFindNoPlace) {
    BookShop shop({.onEveryPage = "@text(caption, 0)"});
    ASSERT_TRUE(shop.create());
    const auto write = [](IKv4BookPage& page, const char* name, const char16_t* words) {
        HeldObjects texts;
        page.QueryTxtObjs(texts);
        const auto text = std::ranges::find_if(texts, [&](auto* any) { return isNamed(*any->GetPeObj(), name); });
        // A failure leaves only this lambda, not the test, and keeps the end iterator from being
        // used below.
        ASSERT_NE(text, texts.end());
        // The mark that follows counts as much as the words: edited_texts.cpp passes over texts
        // without Edited and neither carries nor logs them.
        PH::GetText((*text)->GetPeObj())->SetText(words);
        (*text)->SetPropInt(u"Edited", 1);
    };
    write(*adopt(shop.book()->QueryInnerPage(5)), "caption", u"Going home");
    write(*adopt(shop.book()->QueryCoverPage(0)), "title", u"Our summer");
    shop.framework->SetSelProduct(uint32_t(BookKind::Hard));
    // Three changes, each to cost one text its place: four inner pages drop page 5 with "Going
    // home", the hard cover has no place for "Our summer", and the window product none for "The
    // first day".
    const std::string log = logOf([&] {
        EXPECT_TRUE(CDoChangeBookInnerPagesNum(GetModInternal()).SetBookNewInnerNum(shop.book(), 4, false));
        EXPECT_TRUE(changeTemplate(shop, shop.templateFile(BookKind::Hard), true));
        write(*adopt(shop.book()->QueryInnerPage(0)), "caption", u"The first day");
        KV4_PAPER paper;
        paper.specId = uint32_t(BookKind::Window);
        EXPECT_TRUE(shop.tool<IDoToolBase>(IID_Kv4DoSetPaper)->Do(reinterpret_cast<uintptr_t>(&paper), 0, nullptr));
    });
    for (const char* words : {"Going home", "Our summer", "The first day"})
        EXPECT_NE(log.find(words), log.npos) << words;
}

TEST(TemplateChange, GivesACardAnotherDesign) {
    const struct {
        const char *why, *product, *file, *outline;
    } cases[] = {
        {"there is no cover", "perfect", "card.prj", "01"},
        {"the new design has one, and the product prints none", "postcard", "Themes/card.prj", "01"},
        {"the new design has one", "perfect", "Themes/card.prj", "Sf00b"},
    };
    for (const auto& c : cases) {
        BookShop shop({.cells = {1, 0}, .photos = 2, .minPages = 2, .maxPages = 2});
        // No cover may be there while the card is made. The file at coverFile() is written again
        // after create(), so only the change of design can bring it in.
        for (const std::string& file : {shop.coverFile(), shop.hardCoverFile()}) std::filesystem::remove(file);
        std::string catalog = readFile(shop.catalogFile());
        // Swaps the first "perfect", 7 characters long, for the product of the case. If the
        // catalog lacked the word, find would answer npos and replace would throw.
        catalog.replace(catalog.find("perfect"), 7, c.product);
        writeFile(shop.catalogFile(), catalog);
        shop.start();
        ASSERT_TRUE(shop.create());
        shop.writeCover(shop.coverFile(), 1);
        // The folder decides whether the design finds the cover: card.prj lies outside Themes and
        // gets none, though the file exists by then.
        const std::string file = shop.folder / c.file;
        shop.writeTemplate(file, {0, 1});
        ASSERT_TRUE(changeTemplate(shop, file));
        EXPECT_EQ(outlineOf(*shop.book()), c.outline) << c.why;
    }
}

TEST(TemplateChange, LeavesTheBookWhenTheTemplateIsOfNoUse) {
    BookShop shop;
    ASSERT_TRUE(shop.create());
    const auto pages = documentPagesOf(*shop.book());
    const auto photos = photosOf(*shop.book());
    const std::string damaged = shop.folder / "damaged.prj", small = shop.folder / "small.prj";
    writeFile(damaged, "no template");
    // A proper template, but too short with its three pages. The other two fail because there is
    // no file, or no template in it.
    shop.writeTemplate(small, {1, 1, 1});
    for (const std::string& file : {std::string(shop.folder / "missing.prj"), damaged, small}) {
        EXPECT_FALSE(changeTemplate(shop, file)) << file;
        EXPECT_EQ(documentPagesOf(*shop.book()), pages);
        EXPECT_EQ(photosOf(*shop.book()), photos);
    }
}

// In a book whose cover has two cells; the photos come oldest last.
TEST(CoverFill, TakesTheOldestPhotosButRespectsWhatWasChosenByHand) {
    // Photo 0 is the oldest. Where the second cell holds photo 4 by choice, only the first is
    // filled, with 0, and 1, 2 and 3 are left. A filled cover leaves the list oldest first;
    // without a printed cover it stays as passed, newest first.
    const struct {
        const char* why;
        BookKind kind;
        int shown;  // in the second cell, chosen by hand; -1 for none
        std::vector<int> cover, left;
    } cases[] = {
        {"the two oldest", BookKind::Printed, -1, {0, 1}, {2, 3, 4}},
        {"the very photo is there already", BookKind::Printed, 1, {0, 1}, {2, 3, 4}},
        {"another photo is there", BookKind::Printed, 4, {0, 4}, {1, 2, 3}},
        {"no printed cover", BookKind::Hard, -1, {}, {4, 3, 2, 1, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.why);
        BookShop shop({.kind = c.kind, .photos = 5, .coverCells = 2});
        ASSERT_TRUE(shop.create());
        const auto chosen = [&](const std::vector<int>& numbers) {
            std::vector<CQuvStringW> photos;
            for (const int number : numbers) photos.push_back(shop.photos[number]);
            return photos;
        };
        const BookPagePtr cover = adopt(shop.book()->QueryCoverPage(0));
        HeldObjects cells;
        cover->QueryUserImgObjs(cells);
        // Without the LayerEdited mark photo 3 isn't a choice, so filling replaces it. The hard
        // cover has no cells here, and shown = -1 keeps cells[1] from being touched.
        for (const auto& cell : cells) cell->SetLayerFileName(shop.photos[3]);
        if (c.shown >= 0) {
            cells[1]->SetLayerFileName(shop.photos[c.shown]);
            cells[1]->SetPropInt(u"LayerEdited", 1);
        }
        std::vector<CQuvStringW> photos = chosen({4, 3, 2, 1, 0});
        CBookDoAutoFillCover(GetModInternal(), shop.book()).FillCover(photos);
        EXPECT_EQ(photosOf(*cover), chosen(c.cover));
        EXPECT_EQ(photos, chosen(c.left));
    }
}

TEST(CoverChange, KeepsTheUsersPhotosAndTitle) {
    for (const BookKind kind : {BookKind::Printed, BookKind::PrintedSides}) {
        SCOPED_TRACE("kind " + std::to_string(static_cast<int>(kind)));
        BookShop shop({.kind = kind, .backCells = 1});
        ASSERT_TRUE(shop.create());
        IKv4BookPrj& book = *shop.book();
        // Asked for anew at each use, since the change puts another document page under the cover.
        // The title is looked up anew for the same reason.
        const auto front = [&] { return adopt(book.QueryCoverPage(0)); };
        // In a canvas book it stands on the back.
        const auto title = [&]() -> IObject* {
            for (const BookPagePtr& page : coverPagesOf(book))
                if (IObject* text = PH::FindObjByID(page->AutoGetFgPage(), "title")) return text;
            return nullptr;
        };
        // The path contains "demo", yet these are the user's photos and have to be carried along
        // as such.
        std::filesystem::create_directories(shop.folder / "Photos/demolition");
        std::vector<CQuvStringW> photos;
        for (const auto& cell : coverCellsOf(book)) {
            photos.push_back(shop.addPhoto("demolition/" + std::to_string(photos.size()) + ".jpg", 50));
            cell->SetLayerFileName(photos.back());
        }
        ASSERT_EQ(photos.size(), 2u) << "one is on the back";
        const auto visibleTexts = [&] {
            HeldObjects texts;
            front()->QueryTxtObjs(texts);
            return std::ranges::count_if(texts, [](IKvPrjObjBase* each) { return each->GetVisible() != 0; });
        };
        const auto before = visibleTexts();
        ASSERT_TRUE(title());
        PH::GetText(title())->SetText(u"Our house");
        wrapOuter(title())->SetPropInt(u"Edited", 1);

        IPage* const old = front()->GetPePage();
        // Left empty, the name passes the check in ChangeCustomCover that refuses a cover the book
        // already has.
        CQuvStringW name;
        ASSERT_TRUE(shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover)->ChangeCustomCover(name, false));
        EXPECT_NE(front()->GetPePage(), old);
        std::vector<CQuvStringW> shown;
        for (const auto& cell : coverCellsOf(book)) shown.push_back(layerFileOf(*cell));
        EXPECT_EQ(shown, photos);
        CQuvStringW words;
        PH::GetPeTextStr(PH::GetText(title()), words);
        EXPECT_EQ(toUtf8(words), "Our house");
        EXPECT_EQ(visibleTexts(), before);
    }
}

TEST(SizeChange, GivesTheInnerPagesTheirNewShape) {
    BookShop shop;
    ASSERT_TRUE(shop.create());
    const auto tool = shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange);
    KV4_PAPER paper;
    paper.width = 8;
    paper.height = 10;
    const auto change = [&](uintptr_t product, const KV4_PAPER* to) {
        return tool->Do(product, reinterpret_cast<intptr_t>(to), nullptr);
    };
    const std::vector<CQuvStringW> photos = photosOf(*shop.book());
    EXPECT_FALSE(change(0, &paper) || change(7, nullptr));
    ASSERT_TRUE(change(7, &paper));
    // A page gets 300 units for each unit of paper size: 8 * 300 = 2400 and 10 * 300 = 3000.
    for (const BookPagePtr& page : innerPagesOf(*shop.book())) EXPECT_EQ(page->GetFullSize(), (__tag_size{2400, 3000}));
    EXPECT_EQ(photosOf(*shop.book()), photos);

    std::swap(paper.width, paper.height);
    ASSERT_TRUE(change(7, &paper));
    const Picture page = pictureOf(shop, 2, 80);
    for (const int x : {1, page.width - 2})
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(page.at(x, 40)[c], kPaperColor[c], 5) << "the ground fills it";
}

TEST(SizeChange, KeepsThePhotoBehindTheWindow) {
    BookShop shop({.kind = BookKind::Window});
    ASSERT_TRUE(shop.create());
    // Finds the photo by its colour in the drawn page, so the box is the part that can be seen,
    // not the object's own frame.
    const auto photoBox = [&] { return boxOfColor(pictureOf(shop, 2, 600), BookFiles::colorOf(0)); };
    const __tag_rect before = photoBox();
    KV4_PAPER paper;
    paper.width = paper.height = 8;
    const auto tool = shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange);
    ASSERT_TRUE(tool->Do(uint32_t(BookKind::Window), reinterpret_cast<intptr_t>(&paper), nullptr));
    EXPECT_EQ(photoBox(), before);
    EXPECT_FALSE(tool->Do(uint32_t(BookKind::LayFlat), reinterpret_cast<intptr_t>(&paper), nullptr));
}

TEST(SizeChange, KeepsAWholeDesignOnANarrowerPage) {
    BookShop shop({.cells = {1, 2, 1, 2}});
    ASSERT_TRUE(shop.create());
    const auto tool = shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange);
    const auto pictureAt = [&](double width) {
        KV4_PAPER paper;
        paper.width = width;
        paper.height = 8;
        EXPECT_TRUE(tool->Do(1, reinterpret_cast<intptr_t>(&paper), nullptr));
        return pictureOf(shop, 2, 400);
    };
    const Rgb photo = BookFiles::colorOf(1);
    const Picture square = pictureAt(8), narrow = pictureAt(5);
    const __tag_rect before = boxOfColor(square, photo), after = boxOfColor(narrow, photo);
    // Drawn 400 high, a page of 5 by 8 is 400 * 5 / 8 = 250 wide. The photo's height shrinks by
    // 5/8 too, although the page's doesn't: the design gets smaller as a whole and isn't cut at
    // the sides.
    EXPECT_EQ((__tag_size{narrow.width, narrow.height}), (__tag_size{250, 400}));
    EXPECT_NEAR(after.left, before.left * 5 / 8, 1);
    EXPECT_NEAR(after.right, before.right * 5 / 8, 1);
    EXPECT_NEAR(after.bottom - after.top, (before.bottom - before.top) * 5 / 8, 1);
    // Compared sample by sample: going to 5 and back to 8 may leave no rounding behind.
    EXPECT_EQ(pictureAt(8).samples, square.samples) << "and back";
}

TEST(SizeChange, KeepsAPhotoAtTheOnlyEdgeThatItReaches) {
    for (const bool atTheTop : {true, false}) {
        // The photo is 1800 high on a page of 2400, which would leave 300 above and below. The
        // shift by 300 uses up one of these margins, so it touches one edge and stays 600 from the
        // other. Drawn 400 high, it measures 300.
        const std::string band = "objt{ name{fr--bg} tran{@m(1/2400, 1/2400, 0, " + std::string(atTheTop ? "-" : "") +
                                 "300/2400)} subs{ imgi{phtp{#1}} rctm{ tran{@m(2400, 1800, 0, 0)} } } }";
        BookShop shop({.cells = {0, 0, 0, 0}, .onEveryPage = band.c_str()});
        ASSERT_TRUE(shop.create());
        const auto pictureAt = [&](double width) {
            KV4_PAPER paper;
            paper.width = width;
            paper.height = 8;
            EXPECT_TRUE(
                shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange)->Do(1, reinterpret_cast<intptr_t>(&paper), nullptr));
            return pictureOf(shop, 2, 400);
        };
        const Picture square = pictureAt(8);
        // At a width of 7 the photo still spans the page, 400 * 7 / 8 = 350, and its height
        // shrinks to 300 * 7 / 8 = 262.5, while the edge that it touched stays at 0 or 400.
        const __tag_rect photo = boxOfColor(pictureAt(7), BookFiles::colorOf(1));
        EXPECT_NEAR(photo.bottom - photo.top, 300 * 7 / 8, 1);
        EXPECT_EQ(photo.right - photo.left, 350);
        EXPECT_EQ(atTheTop ? photo.top : photo.bottom, atTheTop ? 0 : 400);
        EXPECT_EQ(pictureAt(8).samples, square.samples) << "and back";
    }
}

TEST(SizeChange, KeepsThePhotoInTheMiddleOfATallerFront) {
    BookShop shop;
    ASSERT_TRUE(shop.create());
    KV4_PAPER paper;
    paper.width = 8;
    paper.height = 10;
    ASSERT_TRUE(shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange)
                    ->Do(uint32_t(BookKind::Tall), reinterpret_cast<intptr_t>(&paper), nullptr));
    const std::string file = shop.folder / "front.jpg";
    ASSERT_EQ(shop.framework->SaveCoverToFile(0, {400, 500}, 0, wide(file), 98), kOk);
    // The picture has the paper's own shape, 4 to 5. Gaps at the left and right that differ by no
    // more than 8 pixels mean that the photo is centred across the front.
    const Picture front = readPhoto(file);
    const __tag_rect photo = boxOfColor(front, BookFiles::colorOf(0));
    EXPECT_GT(photo.left, 30);
    EXPECT_NEAR(photo.left, front.width - photo.right, 8);
}

TEST(SizeChange, KeepsTheHalvesOfASpreadApart) {
    BookShop shop({.kind = BookKind::LayFlat});
    ASSERT_TRUE(shop.create());
    const BookPagePtr spread = adopt(shop.book()->QueryInnerPage(1));
    spread->Reset();
    IKvPrjObjSmartPhotoLayout* right = nullptr;
    const auto leftArea = adopt(spread->QuerySmartPhotoLayoutObj(objectFactory(), 1, &right));
    const auto rightArea = adopt(right);
    ASSERT_TRUE(leftArea && rightArea);
    // The comparison is also the index: false takes photos[0] for the left half, true takes
    // photos[1] for the right.
    for (const auto set : {KVPRJ::SetBackground4KVPage, KVPRJ::SetRBackground4KVPage})
        ASSERT_TRUE(set(spread, nullptr, shop.photos[set == KVPRJ::SetRBackground4KVPage], nullptr));
    ILayer* left = PH::GetLayer(PH::GetSub(spread->GetBackgroundPage(), 0));
    zoom(left, 1.5);
    // The zoom makes this placement unlike a fresh one. If setting the right half also rebuilt the
    // left, the zoom would be lost and the comparison below would fail.
    const tagTransInfo chosenPart = placementOf(left);
    ASSERT_TRUE(KVPRJ::SetRBackground4KVPage(spread, nullptr, shop.photos[2], nullptr));
    EXPECT_TRUE(PH::operator==(placementOf(left), chosenPart));

    KV4_PAPER paper;
    paper.width = 8;
    paper.height = 10;
    ASSERT_TRUE(shop.tool<IDoToolBase>(IID_Kv4ProdSizeChange)
                    ->Do(uint32_t(BookKind::LayFlat), reinterpret_cast<intptr_t>(&paper), nullptr));
    // Each page of the spread is 8 * 300 = 2400 wide and 10 * 300 = 3000 high, so the halves run
    // from 0 to 2400 and from 2400 to 4800 and meet in the middle.
    const auto expectHalves = [](IObject* left, IObject* right) {
        tagDRECT first{}, second{};
        ASSERT_TRUE(left->GetDBoundRect(&first) && right->GetDBoundRect(&second));
        for (const tagDRECT& half : {first, second}) EXPECT_NEAR(half.bottom - half.top, 3000, 1);
        EXPECT_NEAR(first.left, 0, 1);
        EXPECT_NEAR(first.right, 2400, 1);
        EXPECT_NEAR(second.left, 2400, 1);
        EXPECT_NEAR(second.right, 4800, 1);
    };
    expectHalves(leftArea->GetPeObj(), rightArea->GetPeObj());
    expectHalves(PH::GetSub(spread->GetBackgroundPage(), 0), PH::GetSub(spread->GetBackgroundPage(), 1));
}

TEST(NeededPhotos, FollowTheTemplatesCells) {
    BookShop shop({.cells = {1, 2, 3, 2, 3, 4}});
    ASSERT_TRUE(shop.create());
    const auto tool = shop.tool<IDoToolBase>(IID_KV4DoAutoFillImg);
    const std::string smart = shop.folder / "card.prj";
    shop.writeTemplate(smart, {1, 1, 1});
    const std::string locked = shop.folder / "locked.prj";
    const auto design = adopt(OpenPeprj(wide(shop.templateFile())));
    PH::Objects objects;
    for (int32_t page = 0; page < design->GetPageCount(); ++page)
        PH::EnumPageObjs(PH::GetSubPage(design, page), objects);
    for (IObject* object : objects) object->Lock(true);
    ASSERT_TRUE(design->SaveAs(wide(locked)));
    std::vector<CQuvStringW> photos;
    // Forty is the largest number of photos in the cases; a larger one would run past the end of
    // this list.
    for (int number = 0; number < 40; ++number)
        photos.push_back(shop.addPhoto("n" + std::to_string(number) + ".jpg", number));
    // The shop's template has 1 + 2 + 3 + 2 + 3 + 4 = 15 cells. With the one-cell design the
    // smallest of pages, photos and cap wins: 30 pages, 40 photos and a cap of 24 need 24. A page
    // count of -1 gives the cap less one, 99, even with only 4 photos.
    const struct {
        std::string file;
        int32_t pages;
        size_t photos;
        int32_t cap, needed;
    } cases[] = {
        {smart, 10, 25, 100, 10},
        {smart, 10, 4, 100, 4},
        {smart, 30, 40, 24, 24},
        {smart, -1, 4, 100, 99},
        {shop.templateFile(), 6, 40, 100, 15},
        {shop.templateFile(), 6, 40, 10, 10},
        {locked, 6, 40, 100, 15},
        {shop.folder / "gone.prj", 6, 4, 100, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(tool->GetBookMaxNeededPicNum(c.pages, {photos.begin(), photos.begin() + c.photos},
                                               uint32_t(BookKind::Tall), 0, wide(c.file), c.cap),
                  c.needed)
            << c.file << ", " << c.pages << " pages, " << c.photos << " photos";
}

}  // namespace

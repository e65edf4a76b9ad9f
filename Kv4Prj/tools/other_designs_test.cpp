// Themes of designers who do more than lay out empty cells: with samples of what a cell may show, logos, and objects
// that nobody sees.

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/inner_pages.h"
#include "Kv4Prj/tools/test_changes.h"

using namespace ProjectEngine;

namespace {

// Makes small themes from different kinds of cells and checks that books keep the user's photos
// and, where a test asks for it, the design's own pictures and words. The fixtures write theme and
// cover files as text, and some tests then open such a file to lock cells, pages or the project.
// That has to be saved before create() or changeTemplate() reads the file. The books then go
// through reloads, other designs and other products. The expected photos are in shop.photos, so a
// test that puts one more into a book adds it there, too.
enum class Cell { Empty, Sample, Logo, Locked, Hidden };
using Design = std::vector<std::vector<Cell>>;  // of each page

struct DesignShop : BookShop {
    // The pictures are there before a theme names them. An empty design is for tests that write
    // their own theme later, which they must do before create().
    explicit DesignShop(const Design& design, BookSetup setup = {}) : BookShop(std::move(setup)) {
        for (const char* name : {"sample", "logo"})
            writePhoto(pictureNamed(name), plainPicture(30, 20, name[0] == 's' ? Rgb{200, 0, 200} : Rgb{0, 200, 200}));
        writePages(templateFile(), design);
    }
    std::string pictureNamed(const std::string& name) const { return folder / ("Themes/" + name + ".jpg"); }
    void writePages(const std::string& file, const Design& design) const {
        std::vector<std::string> pages;
        for (const std::vector<Cell>& cells : design) pages.push_back(objectsOf(cells));
        writeDesign(file, pages, setup.kind == BookKind::LayFlat);
    }
    // Side by side.
    std::string objectsOf(const std::vector<Cell>& cells) const {
        std::string objects;
        for (size_t place = 0; place < cells.size(); ++place) objects += objectOf(cells[place], place);
        return objects;
    }
    // A logo has both the lock and a picture, Locked has the lock alone and Sample the picture
    // alone. Places are 600 apart and start at -900, so that 0, 1 and 2 come to -900, -300 and
    // 300. With the 500 in rctm this leaves 100 between neighbours.
    std::string objectOf(Cell cell, int place, const char* name = "fr") const {
        const char* flags = cell == Cell::Logo || cell == Cell::Locked ? "lock{#1}"
                            : cell == Cell::Hidden                     ? "visi{#0}"
                                                                       : "";
        const std::string picture = cell == Cell::Sample ? pictureNamed("sample")
                                    : cell == Cell::Logo ? pictureNamed("logo")
                                                         : "";
        return "objt{ name{" + std::string(name) + "} " + flags + " tran{@m(1/2400, 1/2400, " +
               std::to_string(600 * place - 900) + "/2400, 0)} subs{ imgi{" +
               (picture.empty() ? "" : "file{@p(\"" + picture + "\")}") + "} rctm{ tran{@m(500, 500, 0, 0)} } } }";
    }
};

// What designers do to the pages of a theme: to none, to some for a reason, or to all alike, which tells nothing about
// one of them.
struct Habit {
    const char* what;
    Cell first;  // on each page, beside a sample
    // Gets the opened theme as well as one of its pages, since a habit may concern the whole
    // project. For a locked project it does the same again for each page, which changes nothing.
    void (*apply)(IProject& theme, IPage& page);
    bool closesSome;  // where only some pages are so, these take no photos
};

// The first habit begins with two samples, as it sets the locks on the cells itself. The others
// begin with a logo, which objectOf() has locked already. A locked project or a page's name does
// not close single pages, so closesSome is false there.
constexpr Habit kHabits[] = {
    {"locked cells", Cell::Sample,
     [](IProject&, IPage& page) {
         for (const auto& cell : cellsOf(*adopt(CreateKv4Page(&page)))) cell->SetLocked(1);
     },
     true},
    {"locked pages", Cell::Logo, [](IProject&, IPage& page) { page.Lock(true); }, true},
    {"a locked project", Cell::Logo, [](IProject& theme, IPage&) { theme.Lock(true); }, false},
    {"names of their own", Cell::Logo, [](IProject&, IPage& page) { page.SetIdentifier("March"); }, false},
};

enum class Share { None, Some, Inside, All };
constexpr int32_t kPages = 7;
// Of the pages 0 to 6, Some has 1, 3 and 5, Inside has 1 to 5, and All has every one. None meets
// no condition and gives false.
bool isAmong(Share share, int32_t page) {
    const bool isInside = page > 0 && page < kPages - 1;
    return share == Share::All || (share == Share::Some && page % 2 == 1) || (share == Share::Inside && isInside);
}

struct HabitShop : DesignShop {
    // The calendar gets 2 photos and at least 7 pages, as many as the theme has. The other books
    // get 8 photos and may start with 4 pages. The caption is locked from the start, so look() can
    // tell whether a book has opened it.
    HabitShop(BookKind kind, bool calendar)
        : DesignShop({}, {.kind = kind,
                          .photos = calendar ? 2 : 8,
                          .minPages = calendar ? kPages : 4,
                          .isCalendar = calendar,
                          .onEveryPage = R"(objt{ name{caption} lock{#1} subs{ txti{ text{@t("June")} } } })"}) {
        writeTemplate(plainTheme(), std::vector(kPages, 1), kind == BookKind::LayFlat);
        if (calendar) std::filesystem::remove(coverFile());
    }
    std::string plainTheme() const { return folder / "Themes/plain.prj"; }

    // Writes the pages anew before it applies the habit, so locks and names from an earlier round
    // do not add up. It changes the theme file and not a book, so create() has to follow.
    void writeTheme(const Habit& habit, Share share) const {
        writePages(templateFile(), Design(kPages, {habit.first, Cell::Sample}));
        const auto theme = adopt(OpenPeprj(wide(templateFile())));
        for (int32_t page = 0; page < kPages; ++page)
            if (isAmong(share, page)) habit.apply(*theme, *PH::GetSubPage(theme, page));
        ASSERT_TRUE(theme->Save());
    }

    // Each inner page with its number in the theme, what its cells show, and whether its text can be written.
    std::vector<std::string> look() const {
        // An entry may read "1 logo.jpg sample.jpg locked": page 1 of the theme, two cells and one
        // text. As the photos' names are part of it, two equal looks also mean that the same
        // photos are in the same cells.
        std::vector<std::string> pages;
        for (const BookPagePtr& page : innerPagesOf(*book())) {
            std::string& seen = pages.emplace_back(std::to_string(templateIndexOf(*page)));
            for (const auto& cell : cellsOf(*page)) seen += " " + toUtf8(PathFindFileName(layerFileOf(*cell)));
            HeldObjects texts;
            page->QueryTxtObjs(texts);
            for (IKvPrjObjBase* text : texts) seen += text->GetLocked() ? " locked" : " open";
        }
        return pages;
    }
};

TEST(OtherDesigns, TakeAllPhotosWhateverTheirPagesHaveInCommon) {
    constexpr struct {
        const char* what;
        BookKind kind;
        bool calendar;
    } kBooks[] = {
        {"printed", BookKind::Printed, false},     {"hard", BookKind::Hard, false},
        {"window", BookKind::Window, false},       {"lay-flat", BookKind::LayFlat, false},
        {"canvas", BookKind::PrintedSides, false}, {"calendar", BookKind::Printed, true},
    };
    for (const auto& [book, kind, calendar] : kBooks) {
        HabitShop shop(kind, calendar);
        for (const Habit& habit : kHabits) {
            // Set in the round with Share::None and compared with in the later ones, so that round
            // has to stay the first in the list.
            std::vector<std::string> usual;
            for (const auto& [many, share] : {std::pair("none", Share::None),
                                              {"some", Share::Some},
                                              {"inside", Share::Inside},
                                              {"all", Share::All}}) {
                SCOPED_TRACE(std::string(book) + ", " + habit.what + ": " + many);
                shop.writeTheme(habit, share);
                ASSERT_TRUE(shop.create());
                EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
                const std::vector<std::string> made = shop.look();
                if (share == Share::None) usual = made;
                // A book grows by the pages inside, while a calendar has each page once.
                const bool some = share == Share::Some || (share == Share::Inside && calendar);
                // Locked pages 1, 3 and 5 tell something about these pages, so they are closed.
                // The same pages with the name "March" are not, and the book must look as usual.
                const bool closes = some && habit.closesSome;
                // Closed pages may change where the photos go, so in that case usual is compared
                // with itself and the loop below checks the pages instead.
                EXPECT_EQ(closes ? usual : made, usual);
                for (const BookPagePtr& page : innerPagesOf(*shop.book()))
                    EXPECT_TRUE(!closes || !isAmong(share, templateIndexOf(*page)) || photosOf(*page).empty());

                // The plain theme has neither locks nor logos. The way back must therefore find
                // the closed pages again from the design, and end with the same look that create()
                // gave.
                ASSERT_TRUE(changeTemplate(shop, shop.plainTheme()));
                ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
                EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
                EXPECT_EQ(shop.look(), made);
            }
        }
    }
}

TEST(OtherDesigns, KeepALogoThatIsLockedInAnotherWayThanAllElse) {
    constexpr int32_t kLogoPage = 2;
    // Page 2 is locked in one way and the other five in the other way. What most pages share says
    // nothing about them, so they take photos, while the odd one is left alone.
    for (const bool lockedPages : {false, true}) {
        SCOPED_TRACE(lockedPages ? "a locked cell among locked pages" : "a locked page among locked cells");
        DesignShop shop(Design(6, {Cell::Sample}), {.photos = 9});
        const auto theme = adopt(OpenPeprj(wide(shop.templateFile())));
        for (int32_t index = 0; index < theme->GetPageCount(); ++index) {
            IPage* page = PH::GetSubPage(theme, index);
            // With lockedPages, page 2 goes to the else branch and gets a locked cell while the
            // others get a locked page. Without it, page 2 gets the locked page and the others the
            // locked cells.
            if (lockedPages != (index == kLogoPage))
                page->Lock(true);
            else
                cellsOf(*adopt(CreateKv4Page(page))).at(0)->SetLocked(1);
        }
        ASSERT_TRUE(theme->Save());
        ASSERT_TRUE(shop.create());
        // Compared unsorted: the photos also have to keep their order when they pass over page 2.
        EXPECT_EQ(photosOf(*shop.book()), shop.photos);
        for (const BookPagePtr& page : innerPagesOf(*shop.book()))
            EXPECT_TRUE(templateIndexOf(*page) != kLogoPage || photosOf(*page).empty());
    }
}

TEST(OtherDesigns, KeepPicturesWherePhotosNeedNoneOfTheirPages) {
    using enum Cell;
    // In each case the pages with logos are not to be opened for photos, for the reason in `why`.
    // The first allows no page beyond the four of its design, so the logos stay even with 5 photos
    // for two sample cells inside.
    const struct {
        const char* why;
        Design design;
        int photos, mostPages, logos;
    } cases[] = {
        {"a card has each page once", {{Sample}, {Logo}, {Logo}, {Sample}}, 5, 4, 2},
        {"the first page and the last have room", {{Sample}, {Logo}, {Logo}, {Sample}}, 3, 20, 2},
        {"there is no cell between", {{Logo}, {}, {}, {Sample}}, 5, 20, 1},
    };
    for (const auto& [why, design, photos, mostPages, logos] : cases) {
        SCOPED_TRACE(why);
        DesignShop shop(design, {.photos = photos, .maxPages = mostPages});
        ASSERT_TRUE(shop.create());
        int found = 0;
        for (const BookPagePtr& page : innerPagesOf(*shop.book()))
            for (const auto& cell : cellsOf(*page)) found += toUtf8(layerFileOf(*cell)) == shop.pictureNamed("logo");
        // Counts pictures and not pages. More than the expected number would mean that a page with
        // a logo was repeated, fewer that a photo or an empty page took its place.
        EXPECT_EQ(found, logos);
    }
}

TEST(OtherDesigns, OpenLockedPagesOnceABookGrows) {
    using enum Cell;
    const Design design = {{Sample}, {Logo}, {Logo}, {Sample}};
    DesignShop shop(design, {.photos = 3});
    ASSERT_TRUE(shop.create());
    // The pages between the first and the last have just a logo, yet a page that is added has to
    // come with a cell that takes a photo.
    EXPECT_FALSE(openCellsOf(*adopt(GetModInternal()->CreateBookPage(1, 0))).empty()) << "a page that the user adds";

    // Starts again with a new book, so the page made above plays no part in the change of product.
    ASSERT_TRUE(shop.create());
    ASSERT_TRUE(changeProduct(shop, BookKind::Hard));
    EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos)) << "the cover's photo needs a place inside";

    // All six pages are in use and the limit allows no more. The design with logos then leaves
    // just two sample cells for its four pages, so the photos find room only if locked pages are
    // opened.
    DesignShop full({{Sample}, {Sample}, {Sample}, {Sample}}, {.photos = 7, .minPages = 6, .maxPages = 6});
    ASSERT_TRUE(full.create());
    // Photos 3 to 6 lose their files while the book still refers to them. Whoever counts the cells
    // that are needed has to count these as well: 7 photos and not 3.
    for (int photo = 3; photo < 7; ++photo) std::filesystem::remove(toUtf8(full.photos[photo]));
    ASSERT_TRUE(full.reload());
    full.writePages(full.templateFile(), design);
    ASSERT_TRUE(changeTemplate(full, full.templateFile()));
    EXPECT_EQ(sorted(photosOf(*full.book())), sorted(full.photos)) << "photos that are away need theirs, too";
}

TEST(OtherDesigns, KeepTheirSamplesToThemselves) {
    using enum Cell;
    const std::vector<Cell> three(3, Sample);
    // With 2 photos most of the samples stay in sight, with 10 most are covered. In neither case
    // may a sample be taken for a photo of the user.
    for (const int photos : {2, 10}) {
        SCOPED_TRACE(std::to_string(photos) + " photos");
        DesignShop shop({three, three, three, three}, {.photos = photos});
        shop.writeCoverDesign(shop.coverFile(), shop.objectsOf(three));
        ASSERT_TRUE(shop.create());
        // The cover stays when the next design has none, and so do its samples.
        std::filesystem::create_directories(shop.folder / "Other");
        const std::string other = shop.folder / "Other/design.prj";
        shop.writeTemplate(other, {1, 1, 1, 1});
        // The check comes before the change, so the first round looks at the book as it was
        // created, and the others at the results of the first and the second change.
        for (int change = 0; change < 3; ++change) {
            EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos)) << "change " << change;
            ASSERT_TRUE(changeTemplate(shop, other));
        }
    }
}

TEST(OtherDesigns, LeaveThePhotosInBooksThatWereSavedEarlier) {
    using enum Cell;
    const std::vector<Cell> two(2, Sample);
    DesignShop shop({two, two, two, two}, {.photos = 2});
    ASSERT_TRUE(shop.create());
    // The cells are taken from the second inner page. Both must be there, since the photo below
    // goes into the second of them.
    const Cells cells = cellsOf(*adopt(shop.book()->QueryInnerPage(1)));
    ASSERT_EQ(cells.size(), 2u);
    shop.photos.push_back(shop.addPhoto("dropped.jpg", 9));
    showUserPhoto(*cells[1], shop.photos.back());
    // Takes away what marks the new photo as the user's. The loop below does the same to the marks
    // of the designer's pictures, so the reloaded book has to tell photos from samples without
    // either.
    PH::GetLayer(cells[1]->GetUserImgObj())->SetUserImage(false);
    for (const BookPagePtr& page : innerPagesOf(*shop.book()))
        for (const auto& cell : cellsOf(*page)) cell->SetPropString(u"DesignersPicture", {});
    ASSERT_TRUE(shop.reload());
    EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
    // The new design has one cell on a page where the old one had two. The photo without a mark
    // must be carried over, and the samples must not come along as photos.
    const std::string other = shop.folder / "other.prj";
    shop.writeTemplate(other, {1, 1, 1, 1});
    ASSERT_TRUE(changeTemplate(shop, other));
    EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
}

TEST(OtherDesigns, TakeThePhotosOfACoverThatGoes) {
    using enum Cell;
    const std::vector<Cell> one = {Sample};
    // With 0 there is neither a least nor a greatest number of pages, and 0 must not be read as
    // "no pages left": the photo from the cover still needs its place.
    for (const int most : {0, 20}) {
        SCOPED_TRACE("at most " + std::to_string(most) + " pages");
        DesignShop shop({one, one, one, one}, {.photos = 5, .minPages = most ? 4 : 0, .maxPages = most});
        ASSERT_TRUE(shop.create());
        ASSERT_TRUE(changeProduct(shop, BookKind::Hard));
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
        // The design has four pages, so the photo of the cover may add two at most. A book that
        // grows further has taken more pages than it needed.
        EXPECT_LE(shop.book()->GetInnerPagesCount(), 6);
    }
}

TEST(OtherDesigns, TakeThemAlsoOnPagesThatDoNotFaceEachOther) {
    BookShop shop({.cells = {1, 0, 0, 2, 1}, .photos = 5, .coverCells = 3});
    ASSERT_TRUE(shop.create());
    // Three photos on the cover leave two for the four cells inside. Once the cover's three have
    // to go inside, five photos compete for these four cells.
    ASSERT_EQ(photosOf(*adopt(shop.book()->QueryCoverPage(0))).size(), 3u);
    ASSERT_TRUE(shop.book()->GetPePrj()->SaveAs(wide(shop.savedFile())));
    shop.framework->ReloadBook(wide(shop.templateFile(BookKind::Hard)), wide(shop.savedFile()));
    EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
}

TEST(OtherDesigns, KeepTheirLogos) {
    using enum Cell;
    // Two of the three cells can take photos, as a locked cell without a picture is nothing worth
    // keeping. Four pages thus have 8 such cells for the 9 photos.
    const std::vector<Cell> page = {Logo, Locked, Empty};
    DesignShop shop({page, page, page, page}, {.photos = 9});
    ASSERT_TRUE(shop.create());
    // Runs after each step below. The number of cells is asserted before they are used by index,
    // and a failure there leaves just this lambda, not the test.
    const auto expectLogos = [&] {
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
        for (const BookPagePtr& each : innerPagesOf(*shop.book())) {
            const Cells cells = cellsOf(*each);
            ASSERT_EQ(cells.size(), 3u);
            EXPECT_EQ(toUtf8(layerFileOf(*cells[0])), shop.pictureNamed("logo"));
            // The book opens the second cell although the design locks it. Just the logo remains
            // locked.
            EXPECT_TRUE(cells[0]->GetLocked() && !cells[1]->GetLocked() && !cells[2]->GetLocked());
        }
    };
    expectLogos();
    ASSERT_TRUE(shop.reload());
    expectLogos();
    ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
    expectLogos();
    ASSERT_TRUE(changeProduct(shop, BookKind::Hard));
    expectLogos();
}

TEST(OtherDesigns, LeaveAFullBookBeforePhotosDo) {
    const std::vector<Cell> one = {Cell::Sample};
    DesignShop shop({one, one, one, one}, {.photos = 2, .minPages = 6, .maxPages = 6});
    // The design has four pages and the product needs exactly six, so the loop below fills up
    // whatever create() has left short. After that the book is full.
    IKv4BookPrj* book = shop.create();
    ASSERT_TRUE(book);
    while (book->GetInnerPagesCount() < 6) book->InsertInnerPage(1, adopt(GetModInternal()->CreateBookPage(1, 0)));
    // The copy is made before either page gets its new photo, so the two end up with different
    // ones.
    const BookPagePtr last = adopt(book->QueryInnerPage(5)), page = cloneOf(*last);
    for (IKv4PrjPage* each : {last.get(), page.get()}) {
        // The name takes its number from the photos so far: new2.jpg for the last page and then
        // new3.jpg for the copy.
        shop.photos.push_back(shop.addPhoto("new" + std::to_string(shop.photos.size()) + ".jpg", 9));
        showUserPhoto(*cellsOf(*each).at(0), shop.photos.back());
    }
    // Inserting a seventh page means that another has to go. It must not be the last one at the
    // cost of its photo: all four photos are expected afterwards.
    tagPagesChangeParam change = {.command = tagPagesChangeParam::kInsert, .page = page, .pages = {}, .index = 2};
    ASSERT_TRUE(shop.tool<IDoToolBase>(IID_Kv4DoChangeKvPages)->Do(1, reinterpret_cast<intptr_t>(&change), nullptr));
    EXPECT_EQ(sorted(photosOf(*book)), sorted(shop.photos));
}

TEST(OtherDesigns, TakeOverPagesOnlyWithAllTheirPhotos) {
    using enum Cell;
    // A cover with an empty cell can hold one of the 5 photos. With a logo it cannot, and then
    // there are more photos than the four empty cells inside.
    for (const Cell onCover : {Empty, Logo}) {
        DesignShop shop({{Empty, Logo}, {Empty, Logo}, {Empty}, {Empty}}, {.photos = 5});
        shop.writeCoverDesign(shop.coverFile(), shop.objectsOf({onCover}));
        ASSERT_TRUE(shop.create());
        // The same file now has its empty cells in second place, behind a logo or a hidden cell.
        // Photos that were simply put into the cell with the same number would be lost or out of
        // sight.
        shop.writePages(shop.templateFile(), {{Logo, Empty}, {Hidden, Empty}, {Logo, Empty}, {Sample}});
        const auto switched =
            adopt(shop.framework->GetPrjLib()->SwitchTemplate(shop.book(), wide(shop.templateFile()), 0, 0));
        ASSERT_TRUE(switched);
        // Looks at the book that SwitchTemplate() returned and not at shop.book(), which was its
        // input.
        EXPECT_EQ(sorted(photosOf(*switched)), sorted(shop.photos));
    }
}

// Each once.
std::multiset<std::string> photosInSight(IKv4BookPrj& book) {
    // The set counts a photo once even if several cells show it. The result is a multiset so that
    // it can be compared with sorted(), and a photo in a hidden cell is missing from it.
    std::set<std::string> photos;
    for (int32_t index = 0; index < book.GetKvPageCount(); ++index)
        for (const auto& cell : cellsOf(*pageAt(book, index)))
            if (whosePicture(*cell) == PictureOf::User && cell->GetUserImgObj()->IsVisible())
                photos.insert(toUtf8(layerFileOf(*cell)));
    return {photos.begin(), photos.end()};
}

TEST(OtherDesigns, HideNoPhoto) {
    using enum Cell;
    for (const bool changesDesign : {true, false}) {
        SCOPED_TRACE(changesDesign ? "another design" : "another product");
        // There are four visible cells inside and one on the cover for 8 photos, so some have to
        // go onto further pages and not into the hidden cells.
        DesignShop shop({{Hidden, Empty}, {Empty, Hidden}, {Hidden, Empty}, {Empty}}, {.photos = 8});
        shop.writeCoverDesign(shop.coverFile(), shop.objectsOf({Empty, Hidden}));
        ASSERT_TRUE(shop.create());
        EXPECT_EQ(photosInSight(*shop.book()), sorted(shop.photos));

        // As in books that were saved earlier.
        const Cells cover = cellsOf(*adopt(shop.book()->QueryCoverPage(0)));
        ASSERT_EQ(cover.size(), 2u);
        shop.photos.push_back(shop.addPhoto("hidden.jpg", 9));
        // Puts a photo into the hidden cell of the cover, where photosInSight() does not find it.
        // The change that follows has to bring it back into sight.
        showUserPhoto(*cover[1], shop.photos.back());
        // Without the file the next design has no cover of its own to offer.
        std::filesystem::remove(shop.coverFile());
        ASSERT_TRUE(changesDesign ? changeTemplate(shop, shop.templateFile()) : changeProduct(shop, BookKind::Hard));
        EXPECT_EQ(photosInSight(*shop.book()), sorted(shop.photos));
    }
}

TEST(OtherDesigns, TakePhotosBehindAllElse) {
    DesignShop shop({}, {.photos = 5});
    // This locked cell is the only one on its page, so the photos have no other place inside than
    // one that lies behind all else.
    const std::string cell = shop.objectOf(Cell::Locked, 0, "fr--bg");
    shop.writeDesign(shop.templateFile(), {cell, cell, cell, cell});
    ASSERT_TRUE(shop.create());
    EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
}

TEST(OtherDesigns, TakePhotosIntoLockedGroups) {
    using enum Cell;
    DesignShop shop({}, {.photos = 5});
    const auto groupOf = [](const char* lock, const std::string& objects) {
        return "objt{ name{group} " + std::string(lock) + " subs{" + objects + "} }";
    };
    const std::string cells = shop.objectsOf({Sample, Empty});
    // Nests the two cells in an unlocked group and adds a sample beside it at place 2. The lock is
    // then two levels above the inner cells, and a cell's parent alone does not show it.
    const std::string inner = groupOf("", cells) + shop.objectOf(Sample, 2);
    for (const auto& [group, count] :
         {std::pair(groupOf("lock{#1}", cells), 2u), std::pair(groupOf("lock{#1}", inner), 3u)}) {
        shop.writeDesign(shop.templateFile(), {group, group, group, group});
        ASSERT_TRUE(shop.create());
        EXPECT_EQ(sorted(photosOf(*shop.book())), sorted(shop.photos));
        for (const BookPagePtr& page : innerPagesOf(*shop.book())) {
            const Cells found = cellsOf(*page);
            ASSERT_EQ(found.size(), count);
            // The second cell was empty and must no longer show the sample, while the others must
            // still show it. Samples inside a locked group are thus kept like logos, and the
            // photos go into the empty cell.
            for (const auto& cell : found)
                EXPECT_EQ(toUtf8(layerFileOf(*cell)) == shop.pictureNamed("sample"), cell != found[1]);
        }
    }
}

TEST(OtherDesigns, TakePhotosIntoLockedAreas) {
    DesignShop shop({}, {.photos = 5});
    // Two strings, since all pages are written before the areas that they refer to by number. Page
    // 2 names area 2, which is the third plpg in the file.
    std::string pages, areas;
    for (const char* number : {"0", "1", "2", "3"}) {
        pages += "page{ name{Page" + std::string(number) +
                 "} sclm{#0} size{@xy(2400, 2400)} subs{ pobj{ name{picturelayout} " +
                 "lock{#1} tran{@m(1/2400, 1/2400, 0, 0)} pgid{@i(" + number + ")} osiz{@xy(2400, 2400)} } } }\n";
        areas += "plpg{ sclm{#0} size{@xy(2400, 2400)} subs{" + shop.objectsOf({Cell::Sample, Cell::Sample}) + "} }\n";
    }
    ASSERT_EQ(writeProject(shop.templateFile(), "proj{ vrsn{#1} subs{\n" + pages + areas + "} }"), "");
    ASSERT_TRUE(shop.create());
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(OtherDesigns, ShowAPhotoThroughAWindowWhereTheirFirstPageIsLocked) {
    BookShop shop({.kind = BookKind::Window, .photos = 8});
    const auto theme = adopt(OpenPeprj(wide(shop.templateFile())));
    // Just the first page is locked, which elsewhere would close it. Here the photos must all be
    // shown, and in their order.
    PH::GetSubPage(theme, 0)->Lock(true);
    ASSERT_TRUE(theme->Save());
    ASSERT_TRUE(shop.create());
    EXPECT_EQ(photosOf(*shop.book()), shop.photos);
}

TEST(OtherDesigns, TakePhotosOnLockedCovers) {
    using enum Cell;
    const std::vector<Cell> one = {Empty};
    DesignShop shop({one, one, one, one}, {.photos = 5});
    const struct {
        const char* locked;
        std::vector<Cell> cells;
        bool pages, project, isLogoGone;
    } cases[] = {
        {"cells", {Logo, Locked}, false, false, false},
        {"pages", {Sample, Empty}, true, false, false},
        {"project", {Sample, Empty}, false, true, false},
        {"a logo without its file", {Logo, Locked}, false, false, true},
    };
    // The cases share one shop. Each writes the cover again and sets both locks to true or false,
    // so nothing is left from the case before.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.locked);
        shop.writeCoverDesign(shop.coverFile(), shop.objectsOf(c.cells));
        const auto design = adopt(OpenPeprj(wide(shop.coverFile())));
        for (int32_t page = 0; page < design->GetPageCount(); ++page) PH::GetSubPage(design, page)->Lock(c.pages);
        design->Lock(c.project);
        ASSERT_TRUE(design->Save());
        // Nothing writes the logo again after this, so the case without its file has to be the
        // last one.
        if (c.isLogoGone) std::filesystem::remove(shop.pictureNamed("logo"));

        ASSERT_TRUE(shop.create());
        const Cells cells = cellsOf(*adopt(shop.book()->QueryCoverPage(0)));
        ASSERT_EQ(cells.size(), 2u);
        // The path counts and not the file: the first cell must still name the logo when its
        // picture is gone.
        EXPECT_EQ(toUtf8(layerFileOf(*cells[0])), shop.pictureNamed(c.cells[0] == Logo ? "logo" : "sample"));
        // The first photo goes to the second cell, whether that is locked itself, on a locked page
        // or in a locked project.
        EXPECT_EQ(layerFileOf(*cells[1]), shop.photos[0]);
        EXPECT_EQ(photosOf(*shop.book()), shop.photos);
    }
}

TEST(OtherDesigns, KeepACopyrightLineThatIsLockedByItself) {
    for (const bool byItself : {true, false}) {
        SCOPED_TRACE(byItself ? "by itself" : "with its page");
        BookShop shop;
        const auto design = adopt(OpenPeprj(wide(shop.coverFile())));
        IPage* page = PH::GetSubPage(design, 1);
        IObject* line = PH::FindObjByID(page, "Copyright");
        ASSERT_TRUE(line && PH::GetText(line)->SetText(u"Made by Meier"));
        // Exactly one of the two is locked. A lock on the line alone says that its words are meant
        // to stay, while one on the whole page says nothing about this line.
        line->Lock(byItself);
        page->Lock(!byItself);
        ASSERT_TRUE(design->Save());
        ASSERT_TRUE(shop.create());
        // The first round sees the cover as create() made it, the second after a change of
        // template, which must come to the same words.
        for (int change = 0; change < 2; ++change) {
            const BookPagePtr cover = adopt(shop.book()->QueryCoverPage(0));
            CQuvStringW words;
            PH::GetPeTextStr(PH::GetText(PH::FindObjByID(cover->GetForegroundPage(), "Copyright")), words);
            EXPECT_EQ(toUtf8(words), byItself ? "Made by Meier" : "");
            ASSERT_TRUE(changeTemplate(shop, shop.templateFile()));
        }
    }
}

TEST(OtherDesigns, KeepWhatIsLockedOnTheirOwnCover) {
    using enum Cell;
    const std::vector<Cell> one = {Sample};
    DesignShop shop({{Sample, Empty}, one, one, one, one}, {.kind = BookKind::LayFlat, .photos = 6});
    std::filesystem::remove(shop.coverFile());
    const auto theme = adopt(OpenPeprj(wide(shop.templateFile())));
    // With its cover file removed, the shop finds the cover in the theme itself, as the page with
    // this name.
    PH::GetSubPage(theme, 0)->SetIdentifier("Cover");
    for (const bool project : {false, true}) {
        // The same opened theme is saved twice. Setting both kinds of lock in each round leaves
        // either the pages locked or the project, but never both.
        theme->Lock(project);
        for (int32_t page = 0; page < theme->GetPageCount(); ++page) PH::GetSubPage(theme, page)->Lock(!project);
        ASSERT_TRUE(theme->Save());
        ASSERT_TRUE(shop.create());
        const Cells cells = cellsOf(*adopt(shop.book()->QueryCoverPage(0)));
        ASSERT_EQ(cells.size(), 2u);
        // The sample stays although the photos could use its cell, and the first photo goes to the
        // empty cell beside it.
        EXPECT_EQ(toUtf8(layerFileOf(*cells[0])), shop.pictureNamed("sample"));
        EXPECT_EQ(photosOf(*shop.book()), shop.photos);
    }
}

TEST(OtherDesigns, LetUsersWriteOverAllWords) {
    BookShop shop({.onEveryPage = R"(
        objt{ name{caption} lock{#1} plch{#1} subs{ txti{ text{@t("Your words")} } } }
        objt{ name{title} lock{#1} subs{ txti{ text{@t("Our book")} } } }
        objt{ name{motto} lock{#1} subs{ txti{ text{@t("Made with love")} } } })"});
    ASSERT_TRUE(shop.create());
    HeldObjects texts;
    ASSERT_EQ(adopt(shop.book()->QueryInnerPage(0))->QueryTxtObjs(texts), 3);
    // All three are locked, and just the first is marked as a placeholder. Every one has to accept
    // new words all the same.
    for (IKvPrjObjBase* text : texts)
        EXPECT_TRUE(as<IKvPrjObjText>(text)->SetText(u"Grandma")) << text->GetPeObj()->GetIdentifier();
}

TEST(OtherDesigns, KeepTheirWordsBesideTheUsers) {
    // Both texts have the same name, so it cannot tell them apart. What differs is that one is
    // locked and the other a placeholder.
    const std::string month = R"(objt{ name{text} lock{#1} subs{ txti{ text{@t("June")} } } })",
                      caption = R"(objt{ name{text} plch{#1} subs{ txti{ text{@t("Your words")} } } })";
    DesignShop shop({});
    const auto write = [&shop](const std::string& texts) {
        shop.writeDesign(shop.templateFile(), std::vector(4, shop.objectsOf({Cell::Empty}) + texts));
    };
    write(month + caption);
    ASSERT_TRUE(shop.create());
    // Writes on the second inner page and marks the text as edited. The place is counted in the
    // design that was applied last, so the same number can mean another text later.
    const auto type = [&shop](size_t place, const char16_t* words) {
        HeldObjects texts;
        adopt(shop.book()->QueryInnerPage(1))->QueryTxtObjs(texts);
        auto* const text = as<IKvPrjObjText>(texts[place]);
        EXPECT_TRUE(text->SetText(words));
        text->SetTextEdited(1);
    };
    // Applies the design to the book that is there, so each call starts from the result of the one
    // before and their order matters.
    const auto wordsIn = [&](const std::string& design) {
        write(design);
        EXPECT_TRUE(changeTemplate(shop, shop.templateFile()));
        HeldObjects texts;
        adopt(shop.book()->QueryInnerPage(1))->QueryTxtObjs(texts);
        std::string all;
        for (IKvPrjObjBase* text : texts) {
            CQuvStringW words;
            as<IKvPrjObjText>(text)->GetText(words);
            all += toUtf8(words) + ";";
        }
        return all;
    };
    type(1, u"Grandma");
    EXPECT_EQ(wordsIn(month + caption), "June;Grandma;");
    // The words follow the kind of text and not its place, so they change sides with the two
    // texts.
    EXPECT_EQ(wordsIn(caption + month), "Grandma;June;");
    // Just the locked text is left, and the user's words take it over. "June" gives way, as the
    // design can bring it back, which the next line shows.
    EXPECT_EQ(wordsIn(month), "Grandma;");
    EXPECT_EQ(wordsIn(month + caption), "June;Grandma;");
    // Now the user writes over the month as well. As long as there are two texts both words stay;
    // with the caption alone, "July" has no place and "Grandma" remains.
    type(0, u"July");
    EXPECT_EQ(wordsIn(caption + month), "Grandma;July;");
    EXPECT_EQ(wordsIn(caption), "Grandma;");
}

TEST(OtherDesigns, PlaceWhatIsLockedLikeAllElse) {
    using enum Cell;
    std::vector<Picture> pictures;
    for (const Cell stamp : {Logo, Sample}) {
        DesignShop shop({}, {.photos = 1});
        // The stamp is there twice, once behind all else and once beside the empty cell, so both
        // ways of placing a picture are compared.
        const std::string page = shop.objectOf(stamp, 0, "cl--bg") + shop.objectsOf({Empty, stamp});
        shop.writeDesign(shop.templateFile(), {page, page, page, page});
        // Both files now have the same picture, so a difference in what is drawn comes from the
        // lock and not from the colours. The shop writes the two files when it is made, so this
        // has to come after it.
        std::filesystem::copy_file(shop.pictureNamed("logo"), shop.pictureNamed("sample"),
                                   std::filesystem::copy_options::overwrite_existing);
        ASSERT_TRUE(shop.create());
        for (const BookKind kind : {BookKind::Tall, BookKind::Printed}) {
            ASSERT_TRUE(changeProduct(shop, kind));
            pictures.push_back(pictureOf(shop, 2, 200));
        }
    }
    // The logo's two pictures come first and the sample's two after them, each for Tall and then
    // Printed. So 0 is compared with 2 and 1 with 3.
    for (int kind = 0; kind < 2; ++kind) EXPECT_EQ(pictures[kind].samples, pictures[kind + 2].samples) << kind;
}

// A cover that is designed as one spread is cut in two for products that print its sides apart.
TEST(OtherDesigns, PlaceWhatIsLockedOnEachSideOfACover) {
    using enum Cell;
    const std::vector<Cell> one = {Empty};
    std::vector<Picture> backs;
    for (const Cell stamp : {Logo, Sample}) {
        DesignShop shop({one, one, one, one}, {.kind = BookKind::PrintedSides, .photos = 1});
        std::filesystem::copy_file(shop.pictureNamed("logo"), shop.pictureNamed("sample"),
                                   std::filesystem::copy_options::overwrite_existing);
        // The stamp is the second cell of the spread. After the cut it has to be placed anew on
        // its side, and a locked logo must not keep its place from the whole spread.
        shop.writeCoverDesign(shop.coverFile(), shop.objectsOf({Empty, stamp}));
        ASSERT_TRUE(shop.create());
        // The last page of all is the back of the cover. One picture is taken with the logo and
        // one with the sample, and both must be the same.
        backs.push_back(pictureOf(shop, shop.book()->GetKvPageCount() - 1, 200));
    }
    EXPECT_EQ(backs[0].samples, backs[1].samples);
}

}  // namespace

/*
 * Tests an album through its public calls: some compare counts, names and events, while those
 * behind ZEL_SCREEN draw frames and compare pixels. The photos have known colours, so a page is
 * told by its colour. In the plain printed book of 21 photos, photo 0 is the cover, the page
 * behind it is blank, and view page n from 2 to 21 carries photo n - 1; SeekTo(4) thus shows photo
 * 2 on the left and photo 3 on the right. Where time matters, a test steps the view's clock
 * between frames. Events may arrive on another thread.
 */
#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <optional>
#include <thread>

#include "jni/project_lock.h"
#include "jni/test_album.h"
#include "jni/test_threads.h"
#include "platform/rect.h"

// The numbers follow from what surrounds the photos. Printed: the cover, its blank inside, 20 more
// photos and two pages at the back make 1 + 1 + 20 + 2 = 24. Hard: two pages before the 8 photos
// and three behind them make 13. Lay-flat: 10 photos, each over two pages, make 20.
TEST(Album, CountsViewPagesAlsoAfterAReload) {
    const struct {
        const char* why;
        BookKind kind;
        int photos, pages;
        bool layFlat;
    } cases[] = {
        {"a printed cover is one page of the document", BookKind::Printed, 21, 24, false},
        {"a hard cover has four", BookKind::Hard, 8, 13, false},
        {"a spread is two pages", BookKind::LayFlat, 10, 20, true},
    };
    for (const auto& c : cases) {
        TestAlbum book(plainAlbum(c.kind, c.photos));
        EXPECT_EQ(book.create(), c.pages) << c.why;
        EXPECT_EQ(book.album->GetButterflyFlag(), c.layFlat) << c.why;
        EXPECT_EQ(book.album->GetProductId(), uint32_t(c.kind)) << c.why;
        EXPECT_EQ(book.album->GetUserPhotoCount(), c.photos) << c.why;
        // The reload starts from the saved file, so a page that SaveAs drops or counts twice shows
        // up here as another number.
        const std::string saved = book.folder / "saved.qrv";
        book.album->SaveAs(wide(saved));
        EXPECT_EQ(book.reload(saved), c.pages) << c.why;
    }
}

TEST(Album, HasNoPagesAfterAFailure) {
    TestAlbum book;
    EXPECT_EQ(book.create(), 24);
    // A failed call leaves no book open, not even the one that was there before: the count falls
    // from 24 to 0. The same album must then be able to make a book again.
    EXPECT_EQ(book.album->CreateBook(u"/no/such.prj", nullptr), 0);
    EXPECT_EQ(book.album->GetBookPageNum(), 0);
    EXPECT_EQ(book.create(), 24);
}

TEST(Album, FindsTemplatesInAFolderThatEndsWithASlash) {
    TestAlbum book;
    book.album->SetContentPath(wide(book.folder / ""));
    // What is left of the template's path once the folder is cut off. The second path below has
    // one slash more than the first, and both must lead to the same template although the content
    // path itself ends with a slash.
    const std::string name = book.templateFile().substr(book.folder.path().size());
    for (const std::string& path : {book.folder.path() + name, book.folder.path() + "/" + name})
        EXPECT_EQ(book.album->CreateBook(wide(path), nullptr), 24) << path;
}

// As somebody does who looks at another book, and goes back.
TEST(Album, GoesOnAfterASecondOneHasEnded) {
    TestAlbum book;
    EXPECT_EQ(book.create(), 24);
    // The first album stays alive in this variable while start() puts a second one in its place.
    // Assigning the first one back lets go of the second, and waitForEnds gives its end the time
    // to happen before the first is used again.
    const auto first = std::exchange(book.album, nullptr);
    book.start();
    EXPECT_EQ(book.create(), 24);
    book.album = first;
    waitForEnds();
    EXPECT_EQ(book.album->InsertBlankPage(4), 1);
    EXPECT_EQ(book.create(), 24);
    EXPECT_EQ(book.album->GetUserPhotoCount(), 21);
}

TEST(Album, KeepsANameWhole) {
    TestAlbum book;
    std::u16string name;
    EXPECT_FALSE(book.album->SetName(u"no book"));
    book.create();
    // The longest name ends before the character that does not fit.
    const std::u16string longest(258, u'书');
    // The emoji takes two UTF-16 units. A cut that merely counted units could keep the first half
    // of it, which is no character; so the long name must come back as exactly 258 units, with
    // neither half.
    for (const auto& [given, kept] :
         {std::pair(std::u16string(u"夏天 😀"), std::u16string(u"夏天 😀")), std::pair(longest + u"😀", longest)}) {
        EXPECT_TRUE(book.album->SetName(given.c_str()));
        EXPECT_TRUE(book.album->GetName(name));
        EXPECT_EQ(name, kept);
    }
}

// The others take their time, and the application is told only when the last of them is there.
TEST(Album, ShowsAFirstPageThatIsInSightAtOnce) {
    // Counts the redraws that come before the event of the first pages, and hands the number over
    // through the promise. A promise takes one value, so a second such event for the same book
    // would throw out of notify.
    struct Reader : IAlbumListener {
        void notify(DodivEventCode code, int32_t, int32_t, const char16_t*) override {
            if (code == kEventFirstPagesReady) wishes.set_value(redraws);
            // The wish to turn on is made from inside the first redraw event, so that it comes
            // while the first pages are still being prepared. Only the first redraw does it, or
            // every later one would seek again.
            if (code == kEventRedraw && ++redraws == 1 && turnsOn) book->album->SeekTo(2);
        }
        TestAlbum* book = nullptr;
        bool turnsOn = false;
        int redraws = 0;
        std::promise<int> wishes;
    };
    // With the turn, the count is made up of the cover, the wish itself and the two pages behind
    // the cover: 1 + 1 + 2 = 4. A lay-flat book opens on a spread, so both of its halves must be
    // there first.
    const struct {
        const char* why;
        BookKind kind;
        bool turnsOn;
        int redraws;
    } cases[] = {
        {"the cover", BookKind::Printed, false, 1},
        {"the cover, the wish to turn on, and both pages behind it", BookKind::Printed, true, 4},
        {"both halves of the first spread", BookKind::LayFlat, false, 2},
    };
    for (const auto& c : cases) {
        TestAlbum book(plainAlbum(c.kind, 10));
        const auto reader = std::make_shared<Reader>();
        reader->book = &book;
        reader->turnsOn = c.turnsOn;
        book.album->SetListener(reader);
        auto wishes = reader->wishes.get_future();
        book.create();
        // The limit keeps a missing event from hanging the whole run; get() below would otherwise
        // wait without end.
        ASSERT_EQ(wishes.wait_for(std::chrono::minutes(2)), std::future_status::ready) << c.why;
        EXPECT_EQ(wishes.get(), c.redraws) << c.why;
    }
}

// The application hears of each page with no lock held, so it may call what it likes.
TEST(Album, KeepsTheBookWhileItIsShared) {
    TestAlbum book(plainAlbum(BookKind::Printed, 5));
    const int32_t pages = book.create();

    struct Caller : IAlbumListener {
        void notify(DodivEventCode code, int32_t first, int32_t second, const char16_t*) override {
            if (code != kEventShareProgress) return;
            progress.emplace_back(first, second);
            // What is refused while the file is made, and what still works: no second book and no
            // second share file, but the getters answer.
            const auto call = [this] {
                EXPECT_EQ(book->create(), 0);
                EXPECT_EQ(book->album->CreateShareFile("", "", 80, kShare320, nullptr, nullptr, nullptr, nullptr, {}),
                          kNotReady);
                EXPECT_EQ(book->album->GetUserPhotoCount(), 5);
            };
            call();
            // The same calls from another thread, while this one waits for it. A lock still held
            // by the notifying thread would let that thread pass if it were recursive, but would
            // stop the other one here for good.
            std::thread(call).join();
        }
        TestAlbum* book = nullptr;
        std::vector<std::pair<int32_t, int32_t>> progress;
    };
    const auto caller = std::make_shared<Caller>();
    caller->book = &book;
    book.album->SetListener(caller);

    const std::string target = book.folder / "share.jpg";
    // The target exists before the call, as a copy of the first photo, and so does the work
    // folder.
    std::filesystem::copy(toUtf8(book.photos[0]), target);
    std::filesystem::create_directory(book.folder / "work");
    EXPECT_EQ(book.album->CreateShareFile(target.c_str(), (book.folder / "work").c_str(), 80, kShare320, nullptr,
                                          nullptr, nullptr, nullptr, {}),
              kOk);
    // Progress must come once for each view page, in order and with the total: (1, n), (2, n) and
    // so on up to (n, n).
    std::vector<std::pair<int32_t, int32_t>> wanted;
    for (int32_t page = 1; page <= pages; ++page) wanted.emplace_back(page, pages);
    EXPECT_EQ(caller->progress, wanted);
    EXPECT_EQ(book.album->GetBookPageNum(), pages);
    EXPECT_EQ(book.create(), pages);
}

#ifdef ZEL_SCREEN
namespace {

// What a page shows, where it is no photo.
constexpr int kBlank = -1, kPaper = -2, kTexture = -3;

// Numbers from 0 up are photos and give the colour of that photo; the three negative ones stand
// for surfaces without one.
Rgb colorOn(int page) {
    return page == kBlank     ? kWhitePage
           : page == kPaper   ? kPaperColor
           : page == kTexture ? kTextureColor
                              : BookFiles::colorOf(page);
}

// Looks at three samples per pixel and accepts a difference of up to 4 in each channel, since a
// drawn photo does not keep its colour to the last bit. The bound at + 2 keeps the comparison
// inside the buffer, also when the picture is empty.
bool hasColorAnywhere(const Picture& picture, Rgb color) {
    for (size_t at = 0; at + 2 < picture.samples.size(); at += 3)
        if (std::equal(color.begin(), color.end(), &picture.samples[at],
                       [](int a, int b) { return std::abs(a - b) <= 4; }))
            return true;
    return false;
}

// A book and what its view pages show, in order: the index in pages is the number of the view
// page. A removedPage of -1 removes nothing.
struct WalkedBook {
    const char* why;
    BookKind kind;
    int photos, removedPage;
    std::vector<int> pages;
};

// In the second book view page 21 is taken out, which carries photo 20. That leaves 23 entries,
// and the list goes from photo 19 straight to the blank page and the back cover.
const WalkedBook kWalkedBooks[] = {
    {"an even number of pages", BookKind::Printed, 21, -1, {0,  kBlank, 1,  2,  3,  4,  5,      6,
                                                            7,  8,      9,  10, 11, 12, 13,     14,
                                                            15, 16,     17, 18, 19, 20, kBlank, kPaper}},
    {"an odd number leaves an empty place before the back cover",
     BookKind::Printed,
     21,
     21,
     {0, kBlank, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, kBlank, kPaper}},
    {"a hard cover", BookKind::Hard, 8, -1, {kTexture, kBlank, 0, 1, 2, 3, 4, 5, 6, 7, kBlank, kBlank, kTexture}},
    {"lay-flat", BookKind::LayFlat, 10, -1, {0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7, 8, 8, 9, 9}},
};

}  // namespace

// By turns. Both sides must be right at every rest.
TEST(Album, ShowsTheSamePagesForwardsAndBackwards) {
    for (const WalkedBook& walk : kWalkedBooks) {
        AlbumOnScreen book(plainAlbum(walk.kind, walk.photos));
        book.create();
        if (walk.removedPage >= 0) book.album->RemovePage(walk.removedPage);
        const int count = std::ssize(walk.pages);
        ASSERT_EQ(book.album->GetBookPageNum(), count) << walk.why;

        // An open position p has page p - 1 on its left and page p on its right, with bare ground
        // before the first page and behind the last. An odd book of 23 pages also rests at 22,
        // where page 21 lies left and the right side is white, because the back cover comes alone
        // at 23. An even one goes from 22 to 24 and has no such place.
        const auto expectRest = [&](int position) {
            const std::string why = std::string(walk.why) + ", open at " + std::to_string(position);
            if (walk.kind == BookKind::LayFlat) return book.expectMarkedSpread(colorOn(walk.pages[position]), why);
            const Rgb left = position == 0 ? kGround : colorOn(walk.pages[position - 1]);
            const Rgb right = position == count       ? kGround
                              : position == count - 1 ? kWhitePage
                                                      : colorOn(walk.pages[position]);
            book.expectSpread(left, right, why);
        };
        SteppedClock clock;
        // Both frames are needed: one to draw the turn under way, and one after the clock has gone
        // on by 700 to see it finished. A turn that still ran would make the next seek answer
        // kNotReady.
        const auto turn = [&](int32_t (CDodiv::*start)()) {
            EXPECT_EQ((book.album.get()->*start)(), 0) << walk.why;
            book.frame();
            clock.step(700);
            book.frame();
        };
        // In a lay-flat book two neighbouring entries belong to one spread, so the rests are 1, 3
        // and so on up to 19 for 20 pages. These are indexes into the list; GetPos still answers
        // 20 at the end.
        const int first = walk.kind == BookKind::LayFlat ? 1 : 0;
        const int last = walk.kind == BookKind::LayFlat ? count - 1 : count;
        std::vector<int> rests;
        // The last rest is added by itself, because the final step may be shorter than two: 23
        // pages give 0, 2, up to 22, and then 23.
        for (int position = first; position < last; position += 2) rests.push_back(position);
        rests.push_back(last);

        expectRest(first);
        for (size_t rest = 1; rest < rests.size(); ++rest) {
            turn(&CDodiv::SeekToNext);
            expectRest(rests[rest]);
        }
        EXPECT_EQ(book.album->GetPos(), count) << walk.why;
        // Starts at the rest before the last one and includes 0. The test comes before the
        // decrement, so the unsigned index is not used after it has passed zero.
        for (size_t rest = rests.size() - 1; rest-- > 0;) {
            turn(&CDodiv::SeekToPrevious);
            expectRest(rests[rest]);
        }
        EXPECT_EQ(book.album->SeekToPrevious(), int32_t{kNotReady}) << walk.why;
    }
}

// Nothing there is the inside of a cover.
TEST(Album, ShowsEveryPageOfACalendarOrACardWithoutACover) {
    for (const int pages : {13, 4}) {
        BookSetup setup = plainAlbum(BookKind::Printed, pages);
        // One photo to a page, with the page limits set to that same number, so that the book
        // neither grows nor shrinks. Without the cover file, photo 0 lies on the first page
        // itself.
        setup.cells.assign(pages, 1);
        setup.minPages = setup.maxPages = pages;
        AlbumOnScreen book(setup);
        std::filesystem::remove(book.coverFile());
        EXPECT_EQ(book.create(), pages + 1);
        const auto colorAt = [&](int page) { return page < 0 || page >= pages ? kGround : BookFiles::colorOf(page); };
        int position = 0;
        for (; position <= pages; position += 2) {
            book.album->SeekTo(position);
            book.expectSpread(colorAt(position - 1), colorAt(position), "open at " + std::to_string(position));
        }
        book.album->SeekTo(-1);
        // The loop has gone one step of two too far, so the last good rest is position - 2. With
        // 13 pages that is 12, with photos 11 and 12 side by side; with 4 pages it is 4, with
        // photo 3 on the left and ground on the right.
        EXPECT_EQ(book.album->GetPos(), position - 2) << "no empty sheet behind the last page";

        SteppedClock clock;
        book.album->EnterMultiPage();
        book.endAnimation(clock);
        // All photos must be in one and the same picture of the grid; the places do not matter.
        const auto showsAll = [&](const Picture& grid) {
            for (int page = 0; page < pages; ++page)
                if (!hasColorAnywhere(grid, BookFiles::colorOf(page))) return false;
            return true;
        };
        book.expect(showsAll, "the grid");
    }
}

TEST(Album, ShowsTheSameInANewContext) {
    AlbumOnScreen book;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
    struct Pause {
        const char* why;
        bool isToBePreserved, isLost;
    };
    // The wish to preserve the context is no promise that it survives, so the second case loses it
    // in spite of the wish. The view has to find out which of its objects still exist.
    for (const Pause& pause :
         {Pause{"lost", false, true}, {"lost all the same", true, true}, {"preserved", true, false}}) {
        book.album->setPreserveEGLContextOnPause(pause.isToBePreserved);
        if (pause.isLost) book.surface.renewContext();
        book.show();
        book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3), pause.why);
    }
    // A phone that is turned gets another context while all pages have to be drawn at another size.
    const ProjectGuard noDrawing;
    // While this thread holds the project lock no step of a page can be drawn. The frame must
    // therefore do with the pictures that the view already has, stretched to the new size, instead
    // of showing empty pages.
    book.album->setPreserveEGLContextOnPause(false);
    book.album->SetDisplayArea(0, 0, 1000, 800);
    book.surface.renewContext();
    book.show();
    const Picture now = book.picture();
    EXPECT_TRUE(book.showsPage(now, 0, BookFiles::colorOf(2)) && book.showsPage(now, 640, BookFiles::colorOf(3)));
}

// A memory card may be out for a while.
TEST(Album, ShowsPhotosThatWereAwayOnceTheyAreBack) {
    SteppedClock clock;
    // Different ways that may lead the view to look for a photo again. The last one does nothing:
    // the page must then recover by itself, with no call to the album in between.
    const struct {
        const char* why;
        std::function<void(AlbumOnScreen&)> lookAgain;
    } cases[] = {
        {"after a turn",
         [&](AlbumOnScreen& book) {
             for (const auto turn : {&CDodiv::SeekToNext, &CDodiv::SeekToPrevious}) {
                 (book.album.get()->*turn)();
                 book.endAnimation(clock);
             }
         }},
        {"after the grid",
         [&](AlbumOnScreen& book) {
             book.album->EnterMultiPage();
             book.endAnimation(clock);
             book.album->ExitMultiPage();
             book.endAnimation(clock);
         }},
        {"in a new context",
         [](AlbumOnScreen& book) {
             book.surface.renewContext();
             book.show();
         }},
        {"while nobody does anything", [](AlbumOnScreen&) {}},
    };
    for (const auto& [why, lookAgain] : cases) {
        AlbumOnScreen book;
        const std::string photos = book.folder / "Photos", away = book.folder / "Away",
                          saved = book.folder / "saved.qrv", cover = book.folder / "cover.jpg";
        book.create();
        book.album->SeekTo(4);
        book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
        // The spread was already drawn with its photo. Going far away and back has it drawn anew
        // while the photo is missing; else the old picture would hide the loss.
        book.leafFarOn();
        const std::string late = toUtf8(book.photos[2]);
        std::filesystem::rename(late, away);
        book.album->SeekTo(4);
        book.expectSpread(kPaperColor, BookFiles::colorOf(3), "a page without its photo");
        std::filesystem::rename(away, late);
        lookAgain(book);
        book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3), why);

        // Saved while the photos are in place, and reloaded while their whole folder is away. The
        // cover is then drawn without its photo, and the cover file is asked for at the same time.
        book.album->SaveAs(wide(saved));
        std::filesystem::rename(photos, away);
        book.album->ReloadBook(wide(book.templateFile()), wide(saved), cover.c_str());
        book.expectSpread(kGround, kPaperColor, "a cover without its photo");
        std::filesystem::rename(away, photos);
        lookAgain(book);
        book.expectSpread(kGround, BookFiles::colorOf(0), why);
        // Looks at the cover file on the disk and not at the picture that it is given. It has that
        // parameter so that await can serve to wait for the file.
        const auto isWhole = [&](const Picture&) {
            return hasColor(readPhoto(cover), 480, 480, BookFiles::colorOf(0));
        };
        EXPECT_TRUE(isWhole(book.await(isWhole))) << why;
    }
}

TEST(Album, MakesItsBookAndDrawsItAsSoonAsThereAreThreads) {
    AlbumOnScreen book;
    {
        // The catalogue is loaded on a thread of its own, so an album started in this block has
        // none and cannot make a book. Once threads are allowed again, the same album must get its
        // catalogue and succeed.
        const RefusedThreads refused;
        book.start();
        book.show();
        EXPECT_EQ(book.create(), 0) << "without a catalogue";
    }
    ASSERT_GT(book.create(), 0);
    book.album->Reset();  // its threads go with the view
    {
        const RefusedThreads refused;
        book.show();
        ASSERT_GT(book.create(), 0);
        book.frame();
        // Set back after the first frame, so that the second one is measured alone. It must ask
        // for exactly one more frame, or the book would stay undrawn, and must take at least a
        // quarter of a second of real time, or the retries would keep the phone busy.
        book.events->redraws = 0;
        const auto start = std::chrono::steady_clock::now();
        book.frame();
        EXPECT_EQ(book.events->redraws, 1) << "another frame has to try again";
        EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(250)) << "but not at once";
    }
    book.expectSpread(kGround, BookFiles::colorOf(0));
}

namespace {

// Whatever is not the ground.
__tag_rect bookOn(const Picture& screen) {
    __tag_rect book = {screen.width, screen.height, 0, 0};
    for (int y = 0; y < screen.height; ++y)
        for (int x = 0; x < screen.width; ++x)
            if (!std::equal(kGround.begin(), kGround.end(), screen.at(x, y)))
                book = {std::min(book.left, x), std::min(book.top, y), std::max(book.right, x + 1),
                        std::max(book.bottom, y + 1)};
    return book;
}

}  // namespace

// Nobody tells a view that was made later of the surface that is there.
TEST(Album, ShowsABookAfterAnotherViewOrAlbum) {
    AlbumOnScreen book;
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    // Neither way tells the new view of the surface: show() is not called again.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"after a reset", [&] { book.album->Reset(); }},
        {"in a new album", [&] { book.start(); }},
    };
    for (const auto& [why, beginAnew] : cases) {
        beginAnew();
        EXPECT_EQ(book.create(), 24);
        const auto isShown = [](const Picture& now) {
            // The closed book is its cover alone, 600 by 600, to the right of the middle at 640.
            // The rectangle must fit exactly, so anything left over from the view before would
            // widen it and fail.
            const __tag_rect seen = bookOn(now);
            return seen == __tag_rect{640, 100, 1240, 700} && AlbumOnScreen::isAt(now, 940, 500, BookFiles::colorOf(0));
        };
        book.expect(isShown, why);
    }
}

// The process may move later, and the book's pictures are looked for beside its theme.
TEST(Album, TakesPathsFromWhereItRuns) {
    BookSetup setup;
    setup.onEveryPage = R"(objt{ name{cl} tran{@m(1/2400, 1/2400, 0, -1000/2400)}
        subs{ imgi{ file{@p("../demo.jpg")} phtp{#2} } rctm{ tran{@m(400, 300, 0, 0)} } } })";
    AlbumOnScreen book(setup);
    const std::filesystem::path before = std::filesystem::current_path();
    // Every path given from here on is relative to the book's folder. The process moves back
    // before the pages are looked at, so the album must have settled its paths when they were
    // given; looked up later, they would lead elsewhere.
    std::filesystem::current_path(book.folder.path());
    book.album.reset();
    book.album = makeShared<CDodiv>(u"catalog.xml", u"module.xml", u"./material.prj", u"");
    book.album->SetListener(book.events);
    book.album->SetContentPath(u".");
    book.album->LoadThemes(u"./products.xml");
    book.album->SetFiles({u"Photos/0.jpg", u"Photos/1.jpg", u"Photos/2.jpg", u"./Photos/3.jpg"});
    book.show();
    EXPECT_GT(book.album->CreateBook(u"./Themes/Theme1.prj", ""), 0);
    book.album->SaveAs(u"saved.qrv");
    std::filesystem::current_path(before);
    const auto expectPage = [&](const std::string& when) {
        book.album->SeekTo(4);
        book.expect(
            [&](const Picture& now) {
                // One point on the picture that the theme names by a relative path, and one on
                // photo 2, both on the left page of the spread at 4. The two are found by
                // different rules, so both are checked.
                return book.isAt(now, 320, 53, kGrey) && book.isAt(now, 320, 320, BookFiles::colorOf(2));
            },
            when);
    };
    expectPage("created");
    EXPECT_GT(book.reload(book.folder / "saved.qrv"), 0);
    expectPage("reloaded");
}

TEST(Album, LeavesNoGlObjectsOnItsSurface) {
    // GL has no call that lists its objects, so the names 1 to 1999 are tried one by one. The
    // answers are those of the context that is current on this thread.
    const auto objects = [] {
        int count = 0;
        for (GLuint name = 1; name < 2000; ++name) count += glIsTexture(name) + glIsProgram(name) + glIsShader(name);
        return count;
    };
    AlbumOnScreen book;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"closed", [] {}},
        {"closed after a reset", [&] { book.album->Reset(); }},
        {"closed after a reset, on a surface that changed its size",
         [&] {
             book.album->Reset();
             book.album->SurfaceChanged(book.surface.width(), book.surface.height());
         }},
        {"closed in place of another album", [&] { book.start(); }},
        {"closed in a context that survived a pause",
         [&] {
             book.album->setPreserveEGLContextOnPause(true);
             book.show();
         }},
    };
    for (const auto& [why, beginAnew] : cases) {
        book.start();
        book.create();
        book.expect([](const Picture& now) { return AlbumOnScreen::isAt(now, 940, 500, BookFiles::colorOf(0)); }, why);
        // Without this, the zero at the end would also be reached by a book that was never drawn.
        EXPECT_GT(objects(), 0);
        beginAnew();
        book.create();
        book.album->EnterMultiPage();
        book.frame();
        // Objects can be deleted only with the context at hand, so the count is taken after one
        // more frame. Zero here also gives the next case a clean start on the same surface.
        book.album->doExitGL();
        book.frame();
        EXPECT_EQ(objects(), 0) << why;
    }
}

// It stands out of the pages, which may take the whole screen.
TEST(Album, KeepsAHardCoverOnTheScreen) {
    // The open cover is 16.5 / 8.5 = 1.94 times as wide as high. An area of 1280 by 800 has 1.6,
    // so the width limits the book; 1280 by 600 has 2.13, and the height does.
    for (const __tag_size area : {__tag_size{1280, 800}, {1280, 600}}) {
        AlbumOnScreen book(plainAlbum(BookKind::Hard, 8));
        book.album->SetDisplayArea(0, 0, area.cx, area.cy);
        book.create();
        book.album->SeekTo(4);
        book.expect(
            [&](const Picture& now) {
                const __tag_rect seen = bookOn(now);
                // Twice 8.25 inches, and 8.5.
                return seen.top > 0 && std::abs(widthOf(seen) - heightOf(seen) * 16.5 / 8.5) < 3 &&
                       std::abs(seen.top + seen.bottom - area.cy) < 3;
            },
            std::to_string(area.cy));
    }
}

TEST(Album, DrawsPageAfterPageWhileAFrameLasts) {
    AlbumOnScreen book;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));

    // Static, because the clock below is a plain function and its lambda can capture nothing.
    static std::optional<ProjectGuard> noDrawing;
    static std::atomic<int>* redraws;
    static int reported;
    noDrawing.emplace();
    redraws = &book.events->redraws;
    book.album->SeekTo(16);
    book.frame();  // tells which pages are wanted now
    *redraws = 0;
    // Frames of a turn ask for the time. This one lasts until three pages were reported, two minutes at most.
    g_viewClock = [] {
        // Lets the pages be drawn from within the running frame. The clock may be asked again in
        // that frame; the reset then does nothing, and the wait ends at once if three pages are
        // there. It reaches three only if the frame does not itself hold what the drawing needs.
        noDrawing.reset();
        for (int i = 0; i < 12000 && *redraws < 3; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        reported = *redraws;
        return MGetCurTimeStamp();
    };
    book.album->SeekToNext();
    book.frame();
    // Put back before the test ends: the replaced clock looks at a counter that belongs to this
    // book.
    g_viewClock = MGetCurTimeStamp;
    EXPECT_GE(reported, 3);
}

TEST(Album, MovesAPageInTheGrid) {
    AlbumOnScreen book;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
    SteppedClock clock;
    book.album->EnterMultiPage();
    book.endAnimation(clock);

    // From the cell of page 7 to that of page 3, and from the front cover, which stays.
    const auto drag = [&](float x, float y, float toX, float toY) {
        // Takes away what was heard before, so that the result holds the events of this drag
        // alone.
        book.events->take();
        book.album->OnDrag(kGestureStart, x, y);
        book.album->OnDrag(kGestureMove, toX, toY);
        book.frame();
        clock.step(200);
        book.frame();
        book.album->OnDrag(kGestureEnd, toX, toY);
        book.endAnimation(clock);
        std::vector<std::string> heard = book.events->take();
        std::erase(heard, "3000 (0, 0)");  // the first pages may still be drawn
        return heard;
    };
    EXPECT_EQ(drag(543, 443, 965, 209), (std::vector<std::string>{"3001 (0, 0)", "4003 (0, 0)"}));
    drag(320, 209, 965, 209);
    book.album->ExitMultiPage();
    book.endAnimation(clock);

    const auto expectOrder = [&](const char* when) {
        // Page 7 carried photo 6 and now stands at 3, while photos 2 to 5 move back by one. At
        // position 4 the left page is 3, photos[1] = 6, and the right one is 4, photos[2] = 2.
        const int photos[] = {1, 6, 2, 3, 4, 5};  // of pages 2 to 7
        for (const int page : {4, 6}) {
            book.album->SeekTo(page);
            book.expectSpread(BookFiles::colorOf(photos[page - 3]), BookFiles::colorOf(photos[page - 2]), when);
        }
        book.album->SeekTo(0);
        book.expectSpread(kGround, BookFiles::colorOf(0), when);
    };
    expectOrder("after the move");
    const std::string saved = book.folder / "saved.qrv";
    book.album->SaveAs(wide(saved));
    EXPECT_EQ(book.reload(saved), 24);
    expectOrder("after a reload");
}

// Also when these come after the book.
TEST(Album, DrawsThePagesOfTheGridInTheSizeOfItsCells) {
    SteppedClock clock;
    // Makes the same grid twice, with the cells set before the book or after it. Both are scrolled
    // to the spread of pages 9 and 10, which carry photos 8 and 9.
    const auto gridOf = [&](bool cellsFirst) {
        AlbumOnScreen book;
        if (!cellsFirst) book.create();
        book.album->SetCellX(1);
        book.album->SetCellY(1);
        if (cellsFirst) book.create();
        book.album->EnterMultiPage();
        book.endAnimation(clock);
        book.album->OnScroll(kScrollGrid | int32_t{kGestureMove}, 600, 400, 600, 380, 0, 20);
        book.album->OnFling(0, -10000);
        book.endAnimation(clock);
        return book.await([&](const Picture& now) {
            return hasColor(now, 400, 380, BookFiles::colorOf(8)) && hasColor(now, 1000, 380, BookFiles::colorOf(9));
        });
    };
    const Picture wanted = gridOf(true), found = gridOf(false);
    // Rows 100 to 699 must agree to the last sample. Pages drawn for smaller cells and then
    // stretched would show the right colours, but not the same pixels.
    EXPECT_TRUE(std::equal(wanted.at(0, 100), wanted.at(0, 700), found.at(0, 100))) << "the row in the middle";
}

TEST(Album, StaysOnAScreenThatIsTurned) {
    AlbumOnScreen book;
    book.create();
    book.album->SeekTo(4);
    book.album->SurfaceChanged(800, 800);
    // An open spread is twice as wide as high, so on 800 by 800 it is 400 high and begins at 200.
    // An area that does not fit the surface must not push it out of sight.
    const auto isWhole = [&](const Picture& now) {
        const __tag_rect seen = bookOn(now);
        return seen == __tag_rect{0, 200, 800, 600} && hasColor(now, 100, 500, BookFiles::colorOf(2)) &&
               hasColor(now, 700, 500, BookFiles::colorOf(3));
    };
    book.expect(isWhole, "the display area is still that of the other side");
    book.album->SetDisplayArea(900, 0, 300, 800);
    book.expect(isWhole, "the display area is beside the screen");
}

TEST(Album, LeavesTheGridToThePageThatItWasTold) {
    AlbumOnScreen book;
    book.create();
    SteppedClock clock;
    book.album->EnterMultiPage();
    book.endAnimation(clock);
    EXPECT_EQ(book.album->SeekToNext(), kNotReady) << "nobody would see the page turn";
    EXPECT_EQ(book.album->SeekTo(10), 0);
    book.album->ExitMultiPage();
    book.endAnimation(clock);
    EXPECT_EQ(book.album->GetPos(), 10);
    EXPECT_EQ(book.album->SeekToNext(), 0);
}

TEST(Album, RemovesThePressedPageAfterOthers) {
    AlbumOnScreen book;
    book.create();
    SteppedClock clock;
    book.album->EnterMultiPage();
    book.endAnimation(clock);
    book.album->OnShowPress(543, 443);  // page 7
    // The press is on page 7, photo 6. Once page 3 is gone that page has become number 6, and -1
    // must still remove it and not the one that now has number 7. Photos 2 and 6 are then missing,
    // so position 6 shows photos 5 and 7.
    EXPECT_EQ(book.album->RemovePage(3), 1);
    EXPECT_EQ(book.album->RemovePage(-1), 1);
    book.album->SeekTo(6);
    book.album->ExitMultiPage();
    book.endAnimation(clock);
    book.expectSpread(BookFiles::colorOf(5), BookFiles::colorOf(7));
    book.create();
    EXPECT_EQ(book.album->RemovePage(-1), 0) << "nobody has pressed a page of this book";
}

TEST(Album, ShowsThePressedSpreadWithoutASeam) {
    AlbumOnScreen book(plainAlbum(BookKind::LayFlat));
    book.create();
    // The middles of these spreads lie close to that of a pixel.
    book.album->SetPadding({0, 10, 10, 10});
    book.album->SetCellX(4);
    SteppedClock clock;
    book.album->EnterMultiPage();
    book.endAnimation(clock);
    for (int x = 60; x < 1280; x += 100) {
        book.album->OnShowPress(x, 100);
        const Picture now = book.picture();
        // In these grid tests a touch at y falls on row y - 80 of the picture, so this looks 80
        // rows above the press.
        const auto isFrame = [&](int at) { return book.isAt(now, at, 100 - 80, {10, 120, 180}); };
        // The frame, the spread, and the frame again.
        int changes = 0;
        // One row of pixels goes from outside into the frame, to the spread, into the frame and
        // out again: four changes at most. A seam of the frame's colour between the two halves
        // would add two more. A press beside the spreads gives none.
        for (int at = 1; at < 1280; ++at) changes += isFrame(at) != isFrame(at - 1);
        EXPECT_LE(changes, 4) << x;
    }
}

TEST(Album, FindsItsWayThroughALongGrid) {
    BookSetup setup = plainAlbum(BookKind::Printed, 161);
    setup.maxPages = 200;
    AlbumOnScreen book(setup);
    ASSERT_EQ(book.create(), 164);
    book.album->SeekTo(100);
    SteppedClock clock;
    // In the lower right quarter of a cell, where a photo has no mark.
    const auto awaitPhoto = [&](int photo, int x, int y) {
        // The same shift of 80 between touches and the picture as above, which lets one pair of
        // numbers serve both for looking and for clicking.
        const auto isThere = [&](const Picture& now) { return book.isAt(now, x, y - 80, BookFiles::colorOf(photo)); };
        EXPECT_TRUE(isThere(book.await(isThere))) << photo;
    };
    book.album->EnterMultiPage();
    book.endAnimation(clock);
    // Rows 15 to 17 are one screen. Page 100 is the last of the second one.
    awaitPhoto(99, 1200, 490);

    // Up by two rows, and down again.
    book.album->OnScroll(kScrollGrid | int32_t{kGestureMove}, 600, 400, 600, 420, 0, -20);
    book.album->OnFling(0, 4500);
    book.endAnimation(clock);
    awaitPhoto(87, 1200, 490);
    book.album->OnScroll(kScrollGrid | int32_t{kGestureMove}, 600, 400, 600, 380, 0, 20);
    book.album->OnFling(0, -4500);
    book.endAnimation(clock);
    awaitPhoto(99, 1200, 490);

    book.events->take();
    book.album->OnClick(1200, 490);
    book.endAnimation(clock);
    EXPECT_EQ(book.events->take(), (std::vector<std::string>{"4002 (0, 0)", "4001 (0, 0)"}));
    EXPECT_EQ(book.album->GetPos(), 100);
    book.expectSpread(BookFiles::colorOf(98), BookFiles::colorOf(99), "the clicked page");
}

TEST(Album, KeepsANewPageWhenItsEventCallsBack) {
    AlbumOnScreen book;
    struct Caller : IAlbumListener {
        void notify(DodivEventCode, int32_t, int32_t, const char16_t*) override {
            // Pages arrive on another thread.
            if (std::this_thread::get_id() == thread && std::exchange(calls, false)) album->SurfaceChanged(1280, 800);
        }
        const std::thread::id thread = std::this_thread::get_id();
        CDodiv* album = nullptr;
        bool calls = false;
    };
    const auto caller = std::make_shared<Caller>();
    // A plain pointer, since the album holds its listener: a shared one would have each keep the
    // other alive.
    caller->album = book.album.get();
    book.album->SetListener(caller);
    // A view keeps the listener it was made with, so the old view has to go before this one hears
    // anything.
    book.album->Reset();
    book.show();
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    caller->calls = true;
    EXPECT_EQ(book.album->InsertBlankPage(4), 1);
    // Makes sure that the event did call back during the insertion, or the rest would prove
    // nothing. The album's own count and the view's last position must then both have gone from 24
    // to 25.
    EXPECT_FALSE(caller->calls);
    EXPECT_EQ(book.album->GetBookPageNum(), 25);
    book.album->SeekTo(-1);
    EXPECT_EQ(book.album->GetPos(), 25);
}

// Or a resting finger would keep the phone busy.
TEST(Album, AsksForNoFramesWhileAFingerRests) {
    AlbumOnScreen book;
    struct Counter : IAlbumListener {
        void notify(DodivEventCode code, int32_t, int32_t, const char16_t*) override {
            // Pages arrive on another thread.
            if (code == kEventRedraw && std::this_thread::get_id() == thread) ++redraws;
        }
        const std::thread::id thread = std::this_thread::get_id();
        int redraws = 0;
    };
    const auto counter = std::make_shared<Counter>();
    book.album->SetListener(counter);
    book.album->Reset();
    book.show();
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    SteppedClock clock;
    // Five frames, 100 apart on the stepped clock, counting those that ask for another. The count
    // starts after the call under test, so a redraw that this call itself wanted is left out.
    const auto redrawsOfFrames = [&] {
        counter->redraws = 0;
        for (int frame = 0; frame < 5; ++frame, clock.step(100)) book.frame();
        return counter->redraws;
    };
    EXPECT_EQ(redrawsOfFrames(), 0) << "a book at rest";
    book.album->EnterMultiPage();
    // The frames of the moving grid ask for the next one and the later ones stop, so the way must
    // be over within the five frames.
    EXPECT_EQ(redrawsOfFrames(), 3) << "the way into the grid";
    book.album->OnDrag(kGestureStart, 543, 443);
    EXPECT_EQ(redrawsOfFrames(), 0) << "a page that is held";
    book.album->OnDrag(kGestureEnd, 543, 443);
    book.album->OnScroll(kScrollGrid | int32_t{kGestureMove}, 600, 400, 600, 380, 0, 20);
    EXPECT_EQ(redrawsOfFrames(), 0) << "a grid that is held";
    book.album->OnFling(0, 0);
    EXPECT_GT(redrawsOfFrames(), 0) << "a fling";
}
#endif

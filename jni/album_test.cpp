#include <gtest/gtest.h>

#include <thread>

#include "jni/test_album.h"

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
        const std::string saved = book.folder / "saved.qrv";
        book.album->SaveAs(wide(saved));
        EXPECT_EQ(book.reload(saved), c.pages) << c.why;
    }
}

TEST(Album, HasNoPagesAfterAFailure) {
    TestAlbum book;
    EXPECT_EQ(book.create(), 24);
    EXPECT_EQ(book.album->CreateBook(u"/no/such.prj", nullptr), 0);
    EXPECT_EQ(book.album->GetBookPageNum(), 0);
    EXPECT_EQ(book.create(), 24);
}

TEST(Album, KeepsANameWhole) {
    TestAlbum book;
    std::u16string name;
    EXPECT_FALSE(book.album->SetName(u"no book"));
    book.create();
    // The longest name ends before the character that does not fit.
    const std::u16string longest(258, u'书');
    for (const auto& [given, kept] :
         {std::pair(std::u16string(u"夏天 😀"), std::u16string(u"夏天 😀")), std::pair(longest + u"😀", longest)}) {
        EXPECT_TRUE(book.album->SetName(given.c_str()));
        EXPECT_TRUE(book.album->GetName(name));
        EXPECT_EQ(name, kept);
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
            const auto call = [this] {
                EXPECT_EQ(book->create(), 0);
                EXPECT_EQ(book->album->CreateShareFile("", "", 80, kShare320, nullptr, nullptr, nullptr, nullptr, {}),
                          kNotReady);
                EXPECT_EQ(book->album->GetUserPhotoCount(), 5);
            };
            call();
            std::thread(call).join();
        }
        TestAlbum* book = nullptr;
        std::vector<std::pair<int32_t, int32_t>> progress;
    };
    const auto caller = std::make_shared<Caller>();
    caller->book = &book;
    book.album->SetListener(caller);

    const std::string target = book.folder / "share.jpg";
    std::filesystem::copy(toUtf8(book.photos[0]), target);
    std::filesystem::create_directory(book.folder / "work");
    EXPECT_EQ(book.album->CreateShareFile(target.c_str(), (book.folder / "work").c_str(), 80, kShare320, nullptr,
                                          nullptr, nullptr, nullptr, {}),
              kOk);
    std::vector<std::pair<int32_t, int32_t>> wanted;
    for (int32_t page = 1; page <= pages; ++page) wanted.emplace_back(page, pages);
    EXPECT_EQ(caller->progress, wanted);
    EXPECT_EQ(book.album->GetBookPageNum(), pages);
    EXPECT_EQ(book.create(), pages);
}

#ifdef ZEL_SCREEN
TEST(Album, ShowsItsPages) {
    AlbumOnScreen book;
    EXPECT_EQ(book.create(), 24);
    book.expectSpread(kGround, BookFiles::colorOf(0), "the front cover");
    for (const int page : {2, 4, 20, 22}) {
        const auto colorOn = [](int each) { return each > 1 && each < 22 ? BookFiles::colorOf(each - 1) : kWhitePage; };
        book.album->SeekTo(page);
        book.expectSpread(colorOn(page - 1), colorOn(page), "pages " + std::to_string(page - 1) + " and the next");
    }
}

TEST(Album, MovesAPageInTheGrid) {
    AlbumOnScreen book;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
    SteppedClock clock;
    const auto settle = [&] {
        do {
            book.frame();
            clock.step(50);
        } while (book.album->isAnimation());
    };
    book.album->EnterMultiPage();
    settle();

    // From the cell of page 7 to that of page 3, and from the front cover, which stays.
    const auto drag = [&](float x, float y, float toX, float toY) {
        book.events->take();
        book.album->OnDrag(kGestureStart, x, y);
        book.album->OnDrag(kGestureMove, toX, toY);
        book.frame();
        clock.step(200);
        book.frame();
        book.album->OnDrag(kGestureEnd, toX, toY);
        settle();
        return book.events->take();
    };
    EXPECT_EQ(drag(543, 443, 965, 209), (std::vector<std::string>{"3001 (0, 0)", "4003 (0, 0)"}));
    drag(320, 209, 965, 209);
    book.album->ExitMultiPage();
    settle();

    const auto expectOrder = [&](const char* when) {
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
#endif

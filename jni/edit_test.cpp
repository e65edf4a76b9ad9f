// Changing the pages of an album with the fingers.

#include <gtest/gtest.h>

#include "jni/project_lock.h"
#include "jni/test_album.h"

#ifdef ZEL_SCREEN

namespace {

constexpr int32_t kDrag = kScrollObject;
constexpr int32_t kStart = kDrag | int32_t{kGestureStart}, kMove = kDrag | int32_t{kGestureMove},
                  kEnd = kDrag | int32_t{kGestureEnd};

double difference(const Picture& a, const Picture& b) {
    double sum = 0;
    for (size_t i = 0; i < a.samples.size(); ++i) sum += std::abs(a.samples[i] - b.samples[i]);
    return sum / a.samples.size();
}

struct EditedAlbum : AlbumOnScreen {
    explicit EditedAlbum(BookSetup setup = plainAlbum()) : AlbumOnScreen(std::move(setup)) {
        EXPECT_GT(create(), 0);
        settle();
    }
    // Until nothing more arrives.
    Picture settle() {
        Picture last = picture();
        for (int same = 0; same < 20;) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            Picture now = picture();
            same = now.samples == last.samples ? same + 1 : 0;
            last = std::move(now);
        }
        return last;
    }
    Picture openAt(int page) {
        album->SeekTo(page);
        return settle();
    }
    void drag(float x, float y, float dx, float dy) {
        album->OnScroll(kStart, x, y, x, y, 0, 0);
        album->OnScroll(kMove, x, y, x + dx, y + dy, -dx, -dy);
        album->OnScroll(kEnd, x + dx, y + dy, x + dx, y + dy, 0, 0);
    }
    // Ends edit mode, and answers the picture of the pages that were drawn anew.
    Picture leave() {
        events->take();
        album->ExitEdit();
        for (int frame = 0; frame < 1000; ++frame) {
            this->frame();
            for (const std::string& line : events->take())
                if (line.starts_with("6001")) return picture();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        ADD_FAILURE() << "edit mode does not end";
        return picture();
    }
};

}  // namespace

TEST(EditedPages, LookTheSameObjectByObject) {
    for (const BookKind kind : {BookKind::Printed, BookKind::LayFlat, BookKind::Hard}) {
        BookSetup setup = plainAlbum(kind, 8);
        setup.cellsFillPage = false;
        EditedAlbum book(setup);
        for (const int page : {0, 4}) {
            SCOPED_TRACE("kind " + std::to_string(int(kind)) + ", page " + std::to_string(page));
            const Picture before = book.openAt(page);
            book.album->EntryEdit();
            for (const float x : {320.f, 960.f}) book.drag(x, 400, 0, 0);
            const Picture edited = book.picture();
            EXPECT_LE(difference(edited, before), 1);
            EXPECT_LE(difference(book.leave(), before), 0.1);
        }
    }
}

// An oval with a coloured shadow over a filled ground, a turned picture, and a text.
TEST(EditedPages, KeepShadowsFillsAndTurns) {
    BookSetup setup = plainAlbum(BookKind::Printed, 8);
    setup.cellsFillPage = false;
    setup.onEveryPage = R"(
        objt{ name{cl} tran{@m(1/2400, 1/2400, -500/2400, -700/2400)} padd{#c08040}
              shdw{ feth{@i(30)} colr{#2040a0} x{@i(30)} y{@i(40)} opct{@i(180)} }
              subs{ imgi{ file{@p("demo.jpg")} phtp{#2} } ovlm{ tran{@m(700, 500, 0, 0)} } } }
        objt{ name{cl} tran{@m(1/2400, 1/2400, 500/2400, 700/2400, 20)}
              subs{ imgi{ file{@p("demo.jpg")} phtp{#2} } rctm{ tran{@m(700, 500, 0, 0)} } } }
        objt{ name{words} tran{@m(1/2400, 1/2400, 0, -1000/2400)}
              subs{ txti{ text{@t("By the sea")} font{@f("DejaVu Sans", 150, center)} bdtx{#1} wrpw{@i(2000)}
                          limh{@i(300)} } } })";
    EditedAlbum book(setup);
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    for (const float x : {320.f, 960.f}) book.drag(x, 400, 0, 0);
    const Picture edited = book.picture();
    EXPECT_LE(difference(edited, before), 1);
    // Also where only few pixels differ, as a shadow does.
    int farthest = 0, far = 0;
    for (size_t i = 0; i < edited.samples.size(); ++i) {
        const int apart = std::abs(edited.samples[i] - before.samples[i]);
        farthest = std::max(farthest, apart);
        far += apart > 24;
    }
    EXPECT_LE(far, 300) << "the farthest by " << farthest;
    book.leave();
}

TEST(EditedPages, ReportTheCoversTexts) {
    EditedAlbum book;
    book.openAt(-1);
    book.album->EntryEdit();
    book.events->take();
    const auto clickOn = [&](float y) {
        book.album->OnClick(482, y);
        const std::vector<std::string> events = book.events->take();
        return events.empty() ? std::string() : events[0];
    };
    // On the back of this cover.
    EXPECT_EQ(clickOn(680).substr(0, 11), "5000 (1, 0)");
    EXPECT_EQ(clickOn(100), "");
    EXPECT_EQ(clickOn(680).substr(0, 11), "5000 (1, 0)");
    const Picture before = book.picture();
    book.album->SetText(u"A summer");
    const Picture after = book.picture();
    EXPECT_GT(difference(after, before), 0);
    EXPECT_LE(difference(book.leave(), after), 0.5);
}

TEST(EditedPages, ShowAChangeAtOnceAndAfterwards) {
    EditedAlbum book;
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    book.drag(320, 400, 60, 0);
    const Picture moved = book.picture();
    EXPECT_GT(difference(moved, before), 0.5);
    book.album->OnMultiTouchBegin(300, 400, 400, 400);
    for (int step = 0; step < 50; ++step) book.album->OnMultiTouchMove(300, 400, 400, 400, 1, 0.6);
    book.album->OnMultiTouchEnd(300, 400, 400, 400, 1, 0);
    const Picture turned = book.picture();
    EXPECT_GT(difference(turned, moved), 0.5);
    EXPECT_LE(difference(book.leave(), turned), 1);

    const std::string saved = book.folder / "saved.qrv";
    book.album->SaveAs(wide(saved));
    book.reload(saved);
    EXPECT_LE(difference(book.openAt(4), turned), 1);
}

TEST(EditedPages, TakeAPhotoThatIsDropped) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(book.photos[10], 960, 400);
    const auto isThere = [&](const Picture& picture) { return book.showsPage(picture, 640, BookFiles::colorOf(10)); };
    EXPECT_TRUE(isThere(book.picture()));
    EXPECT_TRUE(isThere(book.leave()));
    EXPECT_EQ(book.album->GetUserPhotoCount(), 21);
}

// On both pages, the finger and the picture agree to a few pixels on where a photo ends.
TEST(EditedPages, AreHitWhereTheyShow) {
    BookSetup setup = plainAlbum(BookKind::Printed, 8);
    setup.cellsFillPage = setup.markedPhotos = false;
    EditedAlbum book(setup);
    Picture shown = book.openAt(4);
    book.album->EntryEdit();
    for (const int middle : {320, 960}) {
        const auto isPhoto = [&](int x, int y) {
            return std::equal(shown.at(x, y), shown.at(x, y) + 3, shown.at(middle, 400),
                              [](int a, int b) { return std::abs(a - b) < 40; });
        };
        const auto edge = [&](int dx, int dy) {
            int steps = 0;
            while (isPhoto(middle + (steps + 1) * dx, 400 + (steps + 1) * dy)) ++steps;
            return steps;
        };
        constexpr int kMargin = 3;
        size_t photo = 0;
        for (const auto& [dx, dy] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
            const int steps = edge(dx, dy);
            for (const int aside : {-kMargin, kMargin}) {
                const int reach = steps + aside;
                book.album->OnDragDrop(book.photos[photo++], middle + reach * dx, 400 + reach * dy);
                const Picture after = book.picture();
                EXPECT_EQ(difference(after, shown) > 0, aside < 0)
                    << middle << ": " << dx << ", " << dy << ", " << aside;
                shown = after;
            }
        }
    }
    book.leave();
}

TEST(EditedPages, LeaveNoTextureBehindEachGesture) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    const auto texturesAfterDrag = [&](float distance) {
        book.drag(320, 400, distance, 0);
        book.frame();
        book.frame();
        int textures = 0;
        for (GLuint name = 1; name < 2000; ++name) textures += glIsTexture(name);
        return textures;
    };
    const int first = texturesAfterDrag(1);
    for (int gesture = 1; gesture < 99; ++gesture) texturesAfterDrag(gesture % 2 ? -1 : 1);
    EXPECT_EQ(texturesAfterDrag(-1), first);
    book.leave();
}

TEST(EditedPages, AreDrawnBeforeThePageTurns) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(book.photos[10], 960, 400);
    SteppedClock clock;
    book.album->SeekToNext();
    book.events->take();
    while (book.events->take().empty()) {
        book.frame();
        clock.step(50);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_EQ(book.album->GetPos(), 6);
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(10), "after the turn");
    // Edit mode goes on, with the pages that are shown now.
    book.album->OnDragDrop(book.photos[12], 320, 400);
    EXPECT_TRUE(book.showsPage(book.picture(), 0, BookFiles::colorOf(12)));
    book.leave();
}

// A page that is out of sight is drawn when it comes back, which may be never.
TEST(EditedPages, AreNotWaitedForOutOfSight) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(book.photos[10], 960, 400);
    {
        const ProjectGuard nobodyDraws;
        book.album->SeekTo(20);
        book.frame();
    }
    SteppedClock clock;
    book.album->SeekToNext();
    for (int frame = 0; frame < 400 && book.album->isAnimation(); ++frame, clock.step(50)) {
        book.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(book.album->GetPos(), 22);
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(10), "back again");
}

#endif

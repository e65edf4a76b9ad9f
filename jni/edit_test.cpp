// Changing the pages of an album with the fingers.

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <functional>
#include <future>
#include <thread>

#include "Kv4Prj/tools/edited_texts.h"
#include "jni/project_lock.h"
#include "jni/test_album.h"

#ifdef ZEL_SCREEN

namespace {

// Plays finger events into an album on a 1280 by 800 screen and compares the pictures drawn
// before, during and after edit mode. Each test opens a spread, calls EntryEdit, sends touches,
// drops or words, and then checks samples, page colours or the event lines that the album reports.
// Most of the waiting lies in EditedAlbum: it draws frames until nothing more arrives, or until
// the event that ends edit mode is there. Where the order between threads matters, a test holds
// the project lock itself, so that work which needs the lock cannot slip in too early. Frames,
// events and the lock are shared by a test and the album's own threads.
constexpr int32_t kDrag = kScrollObject;
// The kind of gesture and its phase travel in one number, so a drag has to send the same kind with
// all three phases.
constexpr int32_t kStart = kDrag | int32_t{kGestureStart}, kMove = kDrag | int32_t{kGestureMove},
                  kEnd = kDrag | int32_t{kGestureEnd};

// The mean distance per colour sample, not per pixel. A change of 40 in a tenth of the samples
// gives 4, so a small bound still lets a few samples differ a lot. Both pictures must have the
// same size, because the index runs over the first one alone.
double difference(const Picture& a, const Picture& b) {
    double sum = 0;
    for (size_t i = 0; i < a.samples.size(); ++i) sum += std::abs(a.samples[i] - b.samples[i]);
    return sum / a.samples.size();
}

// Also while it waits for a processor.
bool isAnotherThreadBusy() {
    // Linux lists the threads of this process here, the asking one included, which is skipped
    // since it always runs.
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
        if (task.path().filename() == std::to_string(gettid())) continue;
        std::string state;
        std::getline(std::ifstream(task.path() / "stat"), state);
        // The state letter follows the thread's name, which stands in brackets and may itself hold
        // brackets: in "12 (a) b) S 1" only the last one ends the name, and the letter is two
        // places on. Everything but S, sleeping, counts as busy. A thread that ended after it was
        // listed gives an empty line and is passed over.
        if (const size_t name = state.rfind(')'); name != state.npos && state[name + 2] != 'S') return true;
    }
    return false;
}

// An album that is created and at rest before a test touches it. The constructor only notes a
// failed creation, so the test goes on and reports what follows from it as well.
struct EditedAlbum : AlbumOnScreen {
    explicit EditedAlbum(BookSetup setup = plainAlbum()) : AlbumOnScreen(std::move(setup)) {
        EXPECT_GT(create(), 0);
        settle();
    }
    // Until nothing more arrives.
    Picture settle() {
        Picture last = picture();
        // Twenty equal pictures in a row are needed, 10 ms apart, so even a resting book takes 200
        // ms. One that differs starts the count again.
        for (int same = 0; same < 20;) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            // While another thread works the count stops at 19 and cannot reach the end, however
            // long the screen stays the same. The question comes before the picture is drawn: what
            // a thread finished before it was asked about can then still appear in this picture.
            const int most = isAnotherThreadBusy() ? 19 : 20;
            Picture now = picture();
            same = now.samples == last.samples ? std::min(same + 1, most) : 0;
            last = std::move(now);
        }
        return last;
    }
    Picture openAt(int page) {
        album->SeekTo(page);
        return settle();
    }
    // A whole gesture of one finger. The move tells its distance as old place minus new place,
    // hence the minus signs: 60 to the right is sent as -60. With a distance of 0 nothing moves,
    // yet the page is touched, which tests use to have it drawn object by object.
    void drag(float x, float y, float dx, float dy) {
        album->OnScroll(kStart, x, y, x, y, 0, 0);
        album->OnScroll(kMove, x, y, x + dx, y + dy, -dx, -dy);
        album->OnScroll(kEnd, x + dx, y + dy, x + dx, y + dy, 0, 0);
    }
    // To the next spread. Gives up where it waits for a page that never comes.
    void turn() {
        SteppedClock clock;
        album->SeekToNext();
        // The animation advances by the stepped clock, 50 for each frame, while the real pause
        // gives other threads time to deliver pages. After 400 frames it stops without an error,
        // so callers check the position themselves.
        for (int frame = 0; frame < 400 && album->isAnimation(); ++frame, clock.step(50)) {
            this->frame();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }
    // Ends edit mode, and answers the picture of the pages that were drawn anew.
    Picture leave() {
        // Clears older events first, or an end of edit mode reported earlier would be taken for
        // this one.
        events->take();
        album->ExitEdit();
        // Frames must go on being drawn while waiting. 24000 rounds of 5 ms make two minutes at
        // least, after which the test fails but still gets a picture. Other events that arrive
        // meanwhile are dropped.
        for (int frame = 0; frame < 24000; ++frame) {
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

// A touch without movement must not change what is seen. The bound is wider while editing, where
// the page is put together from its objects, than after leaving, where it has to match the first
// picture almost exactly.
TEST(EditedPages, LookTheSameObjectByObject) {
    for (const BookKind kind : {BookKind::Printed, BookKind::LayFlat, BookKind::Hard}) {
        BookSetup setup = plainAlbum(kind, 8);
        setup.cellsFillPage = false;
        EditedAlbum book(setup);
        for (const int page : {0, 4, -1}) {
            SCOPED_TRACE("kind " + std::to_string(int(kind)) + ", page " + std::to_string(page));
            const Picture before = book.openAt(page);
            book.album->EntryEdit();
            // 320 and 960 are the middles of the two halves of the screen, so both pages of a
            // spread are touched.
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
        objt{ name{words} tran{@m(1/2400, 1/2400, 0, -1000/2400)} padd{#c08040}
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
    // The mean hides small spots: 300 samples that are wrong by 255 among the 3,072,000 of a
    // screen add only about 0.025 to it. So samples that are more than 24 apart are counted as
    // well; one pixel can add up to three.
    for (size_t i = 0; i < edited.samples.size(); ++i) {
        const int apart = std::abs(edited.samples[i] - before.samples[i]);
        farthest = std::max(farthest, apart);
        far += apart > 24;
    }
    EXPECT_LE(far, 300) << "the farthest by " << farthest;
    book.leave();
}

// Of photos in one colour only the outline can be seen, so whatever fingers do with them, nothing changes.
TEST(EditedPages, HoldAPhotoInItsFrame) {
    const TestFolder masks;
    Picture diamond(240, 240);
    // The value falls by 8 with each step away from the middle: 255 is reached at a distance of 90
    // and 0 just before 122. The mask thus has a soft edge some 32 pixels wide, not a hard one.
    for (int y = 0; y < 240; ++y)
        for (int x = 0; x < 240; ++x)
            std::fill_n(diamond.at(x, y), 3, toSample(975 - 8 * (std::abs(x - 120) + std::abs(y - 120))));
    writePhoto(masks / "diamond.png", diamond);
    // An oval, round corners, a turned print with a white edge, and a turned mask from a file.
    const std::string frames = R"(
        objt{ name{fr} tran{@m(1/2400, 1/2400, -550/2400, -550/2400)}
              subs{ imgi{ phtp{#1} } ovlm{ tran{@m(900, 700, 0, 0)} } } }
        objt{ name{fr} tran{@m(1/2400, 1/2400, 550/2400, -550/2400)}
              subs{ imgi{ phtp{#1} } rctm{ x{@d(150)} y{@d(150)} tran{@m(900, 900, 0, 0)} } } }
        objt{ name{cl} tran{@m(1/2400, 1/2400, -550/2400, 550/2400, 12)} padd{#ffffff}
              subs{ imgi{} rctm{ tran{@m(900, 700, 0, 0)} } } }
        objt{ name{fr} tran{@m(1/2400, 1/2400, -550/2400, 550/2400, 12)}
              subs{ imgi{ phtp{#1} } rctm{ tran{@m(800, 600, 0, 0)} } } }
        objt{ name{fr} tran{@m(1/2400, 1/2400, 550/2400, 550/2400, 8)}
              subs{ imgi{ phtp{#1} } rstm{ file{@p(")" +
                               (masks / "diamond.png") + R"(")} phtp{#2} tran{@m(900, 900, 0, 0)} } } })";
    BookSetup setup;
    setup.cells = {0, 0, 0, 0};
    setup.photos = 16;
    setup.onEveryPage = frames.c_str();
    EditedAlbum book(setup);
    const Picture before = book.openAt(4);
    // Compares sample by sample, not by the mean, since a shifted outline touches few pixels. A
    // distance of 4 is allowed for rounding.
    const auto isAsBefore = [&] {
        const Picture now = book.picture();
        return std::equal(now.samples.begin(), now.samples.end(), before.samples.begin(),
                          [](int a, int b) { return std::abs(a - b) <= 4; });
    };
    book.album->EntryEdit();
    // The middles of the four frames on the left page. 2400 units are 640 pixels, so 550 units are
    // about 147, and the page's middle is at 320, 400: 320 - 147 = 173 and 400 - 147 = 253.
    for (const auto& [x, y] : {std::pair(173, 253), {467, 253}, {173, 547}, {467, 547}}) {
        SCOPED_TRACE(std::to_string(x) + ", " + std::to_string(y));
        // Checked after each phase, so that a failure tells whether holding, zooming, moving or
        // letting go disturbed the outline.
        book.album->OnMultiTouchBegin(x - 20, y, x + 20, y);
        EXPECT_TRUE(isAsBefore()) << "held";
        book.album->OnMultiTouchMove(x - 20, y, x + 20, y, 1.4f, 15);
        EXPECT_TRUE(isAsBefore()) << "zoomed and turned";
        book.album->OnMultiTouchEnd(x, y, x, y, 1, 0);
        book.album->OnScroll(kStart, float(x), float(y), float(x), float(y), 0, 0);
        book.album->OnScroll(kMove, float(x), float(y), float(x + 20), float(y), -20, 0);
        EXPECT_TRUE(isAsBefore()) << "moved";
        book.album->OnScroll(kEnd, float(x), float(y), float(x + 20), float(y), 0, 0);
        EXPECT_TRUE(isAsBefore()) << "let go";
    }
    book.leave();
}

// A finger sees the part that was drawn, until the whole photo is there, and that until it lets go.
TEST(EditedPages, MoveAPhotoBeforeItIsRead) {
    EditedAlbum book;
    const std::string photo = book.folder / "large.jpg";
    writePhoto(photo, quartersPicture(4000, 3000));
    // This spread shows photos 2 and 3, so the large file lands on the right page, where the
    // fingers go down. The list has to be set before the book is created again from it.
    book.photos[3] = wide(photo);
    book.album->SetFiles(book.photos);
    book.create();
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    book.album->OnMultiTouchBegin(900, 400, 1000, 400);
    book.album->OnMultiTouchMove(900, 400, 1000, 400, 1.4f, 10);
    // The order counts: the first picture is taken right after the move, the second when nothing
    // more arrives. They must nearly agree, so the photo does not jump under the finger when the
    // rest of it is there.
    const Picture first = book.picture(), whole = book.settle();
    EXPECT_GT(difference(first, before), 2);
    EXPECT_LE(difference(first, whole), 1);
    // Set back before the touch ends, so that redraws asked for earlier do not count towards the
    // two expected.
    book.events->redraws = 0;
    book.album->OnMultiTouchEnd(900, 400, 1000, 400, 1, 0);
    // The application draws a frame when it is asked to: at the end of the touch, and again for the sharp photo.
    for (int wait = 0; wait < 24000 && book.events->redraws < 2; ++wait)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_GE(book.events->redraws, 2);
    const Picture sharp = book.settle();
    EXPECT_LE(difference(sharp, whole), 1);
    EXPECT_LE(difference(sharp, book.leave()), 0.1);
}

// The drop is made to wait for the project lock while edit mode is being left, and goes through
// only afterwards. The photo must be on its page all the same.
TEST(EditedPages, ShowAPhotoThatIsDroppedWhileTheyAreLeft) {
    EditedAlbum book;
    book.album->SeekTo(4);
    book.album->EntryEdit();
    std::thread drop;
    {
        const ProjectGuard guard;
        // Runs on a thread of its own, because the drop has to wait for the lock that this thread
        // holds. ExitEdit is called only once somebody wants the lock, which fixes the order of
        // the two.
        drop = std::thread([&] { book.album->OnDragDrop(book.photos[9], 320, 400); });
        while (!projectLock().isWanted()) std::this_thread::yield();
        book.album->ExitEdit();
    }
    // Joined after the guard's block has ended. Inside it, the join would wait for a drop that
    // itself waits for the lock.
    drop.join();
    book.expectSpread(BookFiles::colorOf(9), BookFiles::colorOf(3));
    book.leave();
    book.expectSpread(BookFiles::colorOf(9), BookFiles::colorOf(3));
}

// A phone is turned with a finger on the photo.
TEST(EditedPages, FollowAFingerThatStaysWhileTheBookMoves) {
    EditedAlbum book;
    book.album->SeekTo(4);
    book.album->EntryEdit();
    book.album->OnScroll(kStart, 320, 400, 320, 400, 0, 0);
    // The area changes between the start and the move of one gesture, and no new start is sent.
    // The photo touched first must still be the one that follows.
    book.album->SetDisplayArea(100, 0, 900, 800);
    // Taken after the area has changed, so that the next comparison shows the finger's work alone.
    const Picture before = book.settle();
    book.album->OnScroll(kMove, 450, 400, 510, 400, -60, 0);
    const Picture moved = book.picture();
    EXPECT_GT(difference(moved, before), 0.5);
    book.album->OnScroll(kEnd, 510, 400, 510, 400, 0, 0);
    EXPECT_LE(difference(moved, book.leave()), 0.1);
}

// Without a mask there is no outline to keep, so here the picture must change while it is held.
// Letting go may then alter hardly anything, or the photo would jump at the end of the touch.
TEST(EditedPages, MoveAPhotoWithoutAFrameAsAWhole) {
    BookSetup setup;
    setup.cells = {0, 0, 0, 0};
    setup.onEveryPage = R"(objt{ name{fr} tran{@m(1/2400, 1/2400, 0, 0)}
                                 subs{ imgi{ phtp{#1} tran{@m(4, 4, 0, 0)} } } })";
    EditedAlbum book(setup);
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    book.album->OnMultiTouchBegin(300, 400, 340, 400);
    book.album->OnMultiTouchMove(300, 400, 340, 400, 1.5f, 20);
    const Picture held = book.picture();
    EXPECT_GT(difference(held, before), 0.1);
    book.album->OnMultiTouchEnd(300, 400, 340, 400, 1, 0);
    EXPECT_LE(difference(book.picture(), held), 0.02);
    book.leave();
}

TEST(EditedPages, ComeToTheScreenBeforeTheirObjectsAreMade) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    std::promise<void> shown;
    std::atomic<bool> busy = false, gaveUp = false;
    std::thread holder([&] {
        const ProjectGuard guard;
        busy = true;
        // Holds the lock until the picture has been drawn. If drawing needed the lock, this wait
        // would end after two minutes and release it, so the test fails instead of hanging.
        gaveUp = shown.get_future().wait_for(std::chrono::minutes(2)) != std::future_status::ready;
    });
    while (!busy) std::this_thread::yield();
    book.album->SeekTo(6);
    const Picture first = book.picture();
    shown.set_value();
    holder.join();
    EXPECT_FALSE(gaveUp);
    // A spread at page n shows photos n - 2 and n - 1 in this album: 4 and 5 at page 6. The
    // numbers 0 and 640 are where the left and the right half of the screen begin.
    EXPECT_TRUE(book.showsPage(first, 0, BookFiles::colorOf(4)) && book.showsPage(first, 640, BookFiles::colorOf(5)));
    // Fingers need not wait for another frame.
    book.album->OnDragDrop(book.photos[10], 320, 400);
    EXPECT_TRUE(book.showsPage(book.picture(), 0, BookFiles::colorOf(10)));
}

TEST(EditedPages, ReportTheCoversTexts) {
    EditedAlbum book;
    book.openAt(-1);
    book.album->EntryEdit();
    book.events->take();
    // Answers the first event of a click, or empty text if there was none. Taking the events also
    // clears them for the next click.
    const auto clickOn = [&](float y) {
        book.album->OnClick(482, y);
        const std::vector<std::string> events = book.events->take();
        return events.empty() ? std::string() : events[0];
    };
    // On the back of this cover.
    EXPECT_EQ(clickOn(680).substr(0, 11), "5000 (1, 0)");
    EXPECT_EQ(clickOn(100), "");
    // A click beside the text reports nothing, and the same text can be clicked again after it.
    // This last click also makes it the one that SetText changes.
    EXPECT_EQ(clickOn(680).substr(0, 11), "5000 (1, 0)");
    const Picture before = book.picture();
    book.album->SetText(u"A summer");
    const Picture after = book.picture();
    EXPECT_GT(difference(after, before), 0);
    EXPECT_LE(difference(book.leave(), after), 0.5);

    // The project is read directly from here on, so the lock is held until the end. The page is
    // declared after the guard and therefore released before the lock is.
    const ProjectGuard nobodyDraws;
    const auto cover = adopt(GetAppFrameWork()->GetCurPrj()->QueryKvPage(0));
    ASSERT_EQ(editedTextsOn(*cover).size(), 1) << "another cover takes it over";
    EXPECT_EQ(editedTextsOn(*cover)[0].words, u"A summer");
}

TEST(EditedPages, LeaveLockedWordsToTheirDesigner) {
    EditedAlbum book;
    book.openAt(-1);
    book.album->EntryEdit();
    CKVAutoPtr<IKv4PrjPage> cover;
    {
        // The lock is held just while the objects are changed, and is free again before the click.
        const ProjectGuard project;
        cover = adopt(GetAppFrameWork()->GetCurPrj()->QueryKvPage(0));
        HeldObjects texts;
        ASSERT_GT(cover->QueryTxtObjs(texts), 0);
        for (IKvPrjObjBase* text : texts) {
            text->GetPeObj()->SetPlaceholder(false);
            text->GetPeObj()->Lock(true);
        }
    }
    book.events->take();
    book.album->OnClick(482, 680);
    EXPECT_TRUE(book.events->take().empty()) << "what is typed would be lost";
    // The click chose no text, so these words have no target, and the cover must hold no edited
    // text afterwards.
    book.album->SetText(u"A summer");
    const ProjectGuard project;
    EXPECT_TRUE(editedTextsOn(*cover).empty());
}

// The application asks for them while the book may move on.
TEST(EditedPages, TakeWordsThatComeLate) {
    EditedAlbum book;
    // Brings the cover back and enters edit mode again, since one of the cases has left it and the
    // other has moved to another page. Events are cleared before the click, so its answer holds
    // nothing older.
    const auto clickOnTitle = [&] {
        book.openAt(-1);
        book.album->EntryEdit();
        book.events->take();
        book.album->OnClick(500, 680);
        return book.events->take();
    };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"after edit mode", [&] { book.leave(); }},
        {"after a seek", [&] { book.openAt(4); }},
    };
    // Each case writes its own name as the words. The second one can therefore not pass with what
    // the first one left on the cover.
    for (const auto& [when, moveOn] : cases) {
        clickOnTitle();
        const Picture before = book.picture();
        moveOn();
        book.album->SetText(toUtf16(when).c_str());
        // SetText is called when the cover is no longer being edited or no longer in sight. The
        // change is looked for only after coming back to it.
        EXPECT_GT(difference(book.openAt(-1), before), 0) << when;
        EXPECT_EQ(clickOnTitle(), std::vector<std::string>{std::string("5000 (1, 0) ") + when});
    }
}

// A frame that meets the beginning of edit mode must not take the clicked text away.
TEST(FingersAndFrames, KeepNewWords) {
    EditedAlbum book;
    book.openAt(-1);
    std::atomic<bool> done = false;
    // The fingers have their own thread while this one draws, so that frames fall between any two
    // of the calls. Each round writes its own number, and finding an older one means that new
    // words were lost.
    std::thread fingers([&] {
        for (int round = 0; round < 30; ++round) {
            const std::string words = std::to_string(round);
            book.album->EntryEdit();
            book.album->OnClick(482, 680);
            book.album->SetText(toUtf16(words).c_str());
            book.events->take();
            book.album->OnClick(482, 680);
            // An EXPECT and not an ASSERT: an ASSERT would leave the lambda before done is set,
            // and the drawing loop would never end.
            EXPECT_EQ(book.events->take(), std::vector<std::string>{"5000 (1, 0) " + words});
        }
        done = true;
    });
    while (!done) {
        book.frame();
        // As between a screen's frames: drawn without a break they would leave the fingers hardly a turn.
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    fingers.join();
}

TEST(EditedPages, HaveTheCoverFileWrittenAgain) {
    EditedAlbum book;
    const std::string cover = book.folder / "cover.jpg";
    for (const int page : {0, -1}) {
        // The text is 14 bytes long, which the check below relies on: a size of 14 means the file
        // was not touched, and more means that a picture was written over it.
        writeFile(cover, "an old picture");
        book.create(cover);
        book.openAt(page);
        EXPECT_EQ(std::filesystem::file_size(cover), 14) << "a file that is there stays";
        book.album->EntryEdit();
        // The sheet's fold is no border: what changes on the back may show on the front.
        if (page == 0)
            book.album->OnDragDrop(book.photos[10], 960, 400);
        else
            book.album->OnClick(482, 680);
        // Only the round at page -1 has clicked a text before. At page 0 it is the dropped photo
        // that changes the sheet.
        book.album->SetText(u"A summer");
        book.leave();
        // Waits until no other thread is busy, so that a cover file still being written is
        // complete when its size is read.
        book.settle();
        // Existence is asked first, because file_size throws when there is no file.
        EXPECT_TRUE(std::filesystem::exists(cover) && std::filesystem::file_size(cover) > 14) << page;
    }
}

TEST(EditedPages, ShowAChangeAtOnceAndAfterwards) {
    EditedAlbum book;
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    book.drag(320, 400, 60, 0);
    const Picture moved = book.picture();
    EXPECT_GT(difference(moved, before), 0.5);
    book.album->OnMultiTouchBegin(300, 400, 400, 400);
    // Many small steps, as fingers send them: 50 times 0.6 makes 30 in all, with the size
    // unchanged.
    for (int step = 0; step < 50; ++step) book.album->OnMultiTouchMove(300, 400, 400, 400, 1, 0.6);
    book.album->OnMultiTouchEnd(300, 400, 400, 400, 1, 0);
    const Picture turned = book.picture();
    EXPECT_GT(difference(turned, moved), 0.5);
    EXPECT_LE(difference(book.leave(), turned), 1);

    const std::string saved = book.folder / "saved.qrv";
    // The change must also be in the file: the book is saved, loaded again and compared with the
    // picture under the fingers.
    book.album->SaveAs(wide(saved));
    book.reload(saved);
    EXPECT_LE(difference(book.openAt(4), turned), 1);
}

TEST(EditedPages, TakeAPhotoThatIsDropped) {
    EditedAlbum book;
    const Picture before = book.openAt(4);
    book.album->EntryEdit();
    // Nothing would bring the old photo back.
    const std::string noPhoto = book.folder / "text.jpg", noRgb = ZEL_FIXTURES "/cmyk_header.jpg";
    writeFile(noPhoto, "no photo at all");
    for (const std::string& bad : {noPhoto, noRgb, noPhoto + " that is missing", std::string()}) {
        book.album->OnDragDrop(wide(bad), 960, 400);
        // Exactly 0, not nearly: a file that is refused must leave the old photo and its page
        // untouched.
        EXPECT_EQ(difference(book.picture(), before), 0) << bad;
    }
    book.album->OnDragDrop(book.photos[10], 960, 400);
    const auto isThere = [&](const Picture& picture) { return book.showsPage(picture, 640, BookFiles::colorOf(10)); };
    EXPECT_TRUE(isThere(book.picture()));
    EXPECT_TRUE(isThere(book.leave()));
    EXPECT_EQ(book.album->GetUserPhotoCount(), 21);
    // Also one with the name of what an empty cell shows.
    std::filesystem::create_directories(book.folder / "Photos/trip");
    book.album->EntryEdit();
    book.album->OnDragDrop(book.addPhoto("trip/demo.jpg", 30), 960, 400);
    EXPECT_TRUE(book.showsPage(book.leave(), 640, BookFiles::colorOf(30)));
    // The second photo takes the place of the first one in the same cell, so the number of photos
    // stays 21.
    EXPECT_EQ(book.album->GetUserPhotoCount(), 21);
}

// A template may show its own picture in a cell, and knows nothing of cameras.
TEST(EditedPages, TakeADroppedPhotoAsItWasHeld) {
    BookSetup setup = plainAlbum(BookKind::Printed, 2);
    setup.cells = {0, 0, 0, 0};
    setup.onEveryPage = R"(objt{ name{fr} tran{@m(1/2400, 1/2400, 0, 0)}
        subs{ imgi{ file{@p("../paper.jpg")} phtp{#2} } rctm{ tran{@m(2400, 2400, 0, 0)} } } })";
    EditedAlbum book(setup);
    const std::string upright = book.folder / "upright.jpg";
    constexpr int kTurnedRight = 6;
    writePhoto(upright, quartersPicture(120, 120), kTurnedRight);
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(wide(upright), 320, 400);
    const Picture edited = book.picture();
    // The page covers 640 by 640 pixels around 320, 400. Going 160 up and 160 to either side gives
    // the middles of its upper quarters, 160, 240 and 480, 240, and their colours tell which way
    // up the photo is.
    EXPECT_TRUE(hasColor(edited, 160, 240, kBlue));
    EXPECT_TRUE(hasColor(edited, 480, 240, kRed));
    book.leave();

    // The template's picture was found beside the book; a photo stays where it is.
    const std::string saved = book.folder / "saved.qrv", moved = book.folder / "far/away/saved.qrv";
    book.album->SaveAs(wide(saved));
    std::filesystem::create_directories(std::filesystem::path(moved).parent_path());
    // The saved book goes to another folder without its photos. A photo stored relative to the
    // book could not be found from there.
    std::filesystem::rename(saved, moved);
    book.reload(moved);
    EXPECT_TRUE(hasColor(book.openAt(4), 160, 240, kBlue));
}

TEST(EditedPages, AreDrawnBeforeThePageTurns) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(book.photos[10], 960, 400);
    SteppedClock clock;
    book.album->SeekToNext();
    // Clears what the drop and the start of the turn have reported, so that the loop ends with an
    // event that came while the page turned.
    book.events->take();
    while (book.events->take().empty()) {
        book.frame();
        clock.step(50);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_EQ(book.album->GetPos(), 6);
    book.album->SeekTo(4);
    // Coming back shows whether the right page was kept with the dropped photo, or with photo 3
    // that was there before.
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
        // With the lock held here, the changed page cannot be drawn anew before the book has moved
        // on. It is still out of date when the next turn begins.
        const ProjectGuard nobodyDraws;
        book.album->SeekTo(20);
        book.frame();
    }
    book.turn();
    // Had the turn waited for the page out of sight, it would have given up after its 400 frames
    // and the position would not be 22.
    EXPECT_EQ(book.album->GetPos(), 22);
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(10), "back again");
}

// Nor for one that a text is changed on after the book has moved on, even if no frame has shown that yet.
TEST(EditedPages, AreNotWaitedForWhenWordsComeLate) {
    BookSetup setup = plainAlbum();
    setup.onEveryPage = R"(
        objt{ name{words} tran{@m(1/2400, 1/2400, 0, -1000/2400)}
              subs{ txti{ text{@t("By the sea")} font{@f("DejaVu Sans", 150, center)} bdtx{#1} wrpw{@i(2000)}
                          limh{@i(300)} } } })";
    EditedAlbum book(setup);
    const Picture before = book.openAt(20);
    book.album->EntryEdit();
    book.events->take();
    // The text stands 1000 units above the page's middle. 1000 / 2400 of 640 pixels is about 267,
    // and 400 - 267 = 133.
    book.album->OnClick(320, 133);
    ASSERT_EQ(book.events->take(), std::vector<std::string>{"5000 (3, 0) By the sea"});
    {
        const ProjectGuard nobodyDraws;
        book.album->SeekTo(4);
        // The words go to the text clicked at page 20, although the book is at page 4 by now and
        // has not drawn a frame since the seek.
        book.album->SetText(u"In the hills");
        book.frame();
    }
    book.turn();
    EXPECT_EQ(book.album->GetPos(), 6);
    EXPECT_GT(difference(book.openAt(20), before), 0);
}

// A calendar's first page is no cover, whose only texts have names.
TEST(EditedPages, ReportTheTextsOfACalendarsFirstPage) {
    BookSetup setup = plainAlbum(BookKind::Printed, 13);
    setup.cells.assign(13, 1);
    setup.minPages = setup.maxPages = 13;
    setup.onEveryPage = R"(
        objt{ name{words} tran{@m(1/2400, 1/2400, 0, -1000/2400)}
              subs{ txti{ text{@t("By the sea")} font{@f("DejaVu Sans", 150, center)} bdtx{#1} wrpw{@i(2000)}
                          limh{@i(300)} } } })";
    // The plain base is used because EditedAlbum creates the book in its constructor, and here the
    // cover file has to be gone before that.
    AlbumOnScreen book(setup);
    std::filesystem::remove(book.coverFile());
    book.create();
    book.album->EntryEdit();
    book.events->take();
    book.album->OnClick(960, 133);
    // Counts the one line instead of comparing the whole list, so other events among them do no
    // harm.
    EXPECT_EQ(std::ranges::count(book.events->take(), "5000 (3, 0) By the sea"), 1);
}

// Whoever leaves edit mode waits to hear that he has left.
TEST(EditedPages, AreLeftAlsoWhenTheyAreOutOfSight) {
    EditedAlbum book;
    book.album->EntryEdit();
    // The edited page is not shown in the grid, but leave must still see the end of edit mode
    // reported there.
    book.album->EnterMultiPage();
    book.leave();

    book.album->EntryEdit();
    book.events->take();
    book.album->ExitEdit();
    // Another book follows at once, with no frame drawn by this test in between. That is why leave
    // is not used: the frames it draws could finish edit mode before the book is replaced. The end
    // must be told once, neither lost nor repeated.
    book.create();
    book.settle();
    EXPECT_EQ(std::ranges::count(book.events->take(), "6001 (0, 0)"), 1) << "another book";
}

// Nothing edits the small pages, so they only show what was drawn of the whole page.
TEST(EditedPages, TakeWordsInTheGrid) {
    EditedAlbum book;
    book.openAt(-1);
    book.album->EntryEdit();
    book.album->OnClick(482, 680);
    book.album->EnterMultiPage();
    const Picture before = book.settle();
    // The text was clicked before the grid opened and is still the target. In the grid only a
    // small page changes, hence a difference above 0 but of at most 0.1.
    book.album->SetText(u"A summer");
    const Picture after = book.settle();
    EXPECT_GT(difference(after, before), 0);
    EXPECT_LE(difference(after, before), 0.1);
    book.album->ExitMultiPage();
    const Picture page = book.settle();
    EXPECT_LE(difference(book.leave(), page), 0.1);
}

// Finds the edge of a photo from the colours on the screen, then drops photos just outside and
// just inside of it. What the album takes for the photo's place must agree with what is seen to
// within a few pixels.
TEST(EditedPages, AreTouchedWhereTheyAreSeen) {
    struct Case {
        const char* why;
        BookKind kind;
        int page, x;
    };
    constexpr Case cases[] = {
        {"a left page", BookKind::Printed, 4, 320},
        {"a right page", BookKind::Printed, 4, 960},
        {"a front cover", BookKind::Printed, 0, 960},
        {"a spread, from its left half", BookKind::LayFlat, 4, 320},
        {"a spread, from its right half", BookKind::LayFlat, 4, 960},
        {"a page of a hard cover", BookKind::Hard, 4, 960},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        BookSetup setup = plainAlbum(c.kind, 12);
        // The edge can be found only if paper shows around the photo and the photo has a single
        // colour.
        setup.cellsFillPage = setup.markedPhotos = false;
        EditedAlbum book(setup);
        const Picture before = book.openAt(c.page);
        const int x = c.x, y = 400;
        const auto isSame = [&](int px, int py) {
            return std::equal(before.at(x, y), before.at(x, y) + 3, before.at(px, py),
                              [](int a, int b) { return std::abs(a - b) < 8; });
        };
        // Walks from the middle until the colour differs by 8 or more, or the border of the screen
        // is reached, which keeps every place it reads inside the picture.
        const auto firstOutside = [&](int dx, int dy) {
            std::pair place(x, y);
            while (place.first > 0 && place.first < 1279 && place.second > 0 && place.second < 799 &&
                   isSame(place.first, place.second))
                place = {place.first + dx, place.second + dy};
            return place;
        };
        book.album->EntryEdit();
        int photo = 10;
        for (const auto& [dx, dy] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
            SCOPED_TRACE(std::to_string(dx) + ", " + std::to_string(dy));
            const auto [edgeX, edgeY] = firstOutside(dx, dy);
            // Alternates between 11 and 10, beginning with 11. Each direction thus drops another
            // photo than the one before it left in the cell, so the check outside cannot be met by
            // an old drop.
            photo ^= 1;
            const auto isThere = [&] {
                const Picture now = book.picture();
                return std::equal(now.at(x, y), now.at(x, y) + 3, BookFiles::colorOf(photo).begin(),
                                  [](int a, int b) { return std::abs(a - b) < 8; });
            };
            // The edge is the first place outside. Walking left to an edge at 100, the photo is
            // dropped at 98, which must do nothing, and then at 104, which must take it.
            book.album->OnDragDrop(book.photos[photo], edgeX + 2 * dx, edgeY + 2 * dy);
            EXPECT_FALSE(isThere()) << "outside of " << edgeX << ", " << edgeY;
            book.album->OnDragDrop(book.photos[photo], edgeX - 4 * dx, edgeY - 4 * dy);
            EXPECT_TRUE(isThere()) << "inside of " << edgeX << ", " << edgeY;
        }
    }
}

TEST(EditedPages, LeaveNoTexturesBehind) {
    EditedAlbum book;
    book.openAt(4);
    book.album->EntryEdit();
    const auto gesture = [&](int number) {
        // Odd numbers go to the left page and even ones to the right. In case 1 the first finger
        // is therefore at 960 and the two fingers at 320, on another photo.
        const float x = number % 2 ? 320.f : 960.f;
        switch (number % 4) {
            case 0:
                return book.drag(x, 400, 20, 10);
            case 1:  // the second finger comes while the first one drags
                // No end is sent for this finger. The touch with two fingers takes over from it,
                // and whatever was held for the first photo must be given up as well.
                book.album->OnScroll(kStart, 960, 400, 960, 400, 0, 0);
                book.frame();
                [[fallthrough]];
            case 2:
                book.album->OnMultiTouchBegin(int(x), 300, int(x), 500);
                book.frame();
                book.album->OnMultiTouchMove(int(x), 300, int(x), 500, 1.01f, 1);
                book.frame();
                return book.album->OnMultiTouchEnd(int(x), 300, int(x), 500, 1, 0);
            default:
                return book.album->OnDragDrop(book.photos[5 + number / 4 % 10], int(x), 400);
        }
    };
    // Draws a frame first, since textures no longer needed go only with one. The count covers the
    // names 1 to 3999.
    const auto textures = [&] {
        book.frame();
        int count = 0;
        for (GLuint name = 1; name < 4000; ++name) count += glIsTexture(name);
        return count;
    };
    // Once both pages are drawn object by object.
    for (const float side : {320.f, 960.f}) book.drag(side, 400, 0, 0);
    // The level to return to, taken when both pages have been touched once.
    const int first = textures();
    // The last one leaves the first finger's photo for another one.
    for (int number = 0; number < 102; ++number) {
        // The last number is 101, and 101 % 4 = 1, so the round ends with the gesture that changes
        // from one photo to another.
        gesture(number);
        book.frame();
    }
    // Both photos keep a small picture for the next touch. What was just drawn anew leaves its old textures to a frame.
    int last = 0;
    // The picture itself does not matter here; the condition only counts and keeps the last count
    // for the check that follows.
    book.await([&](const Picture&) { return (last = textures()) <= first + 2; });
    EXPECT_LE(last, first + 2);
    book.leave();
}

// One book goes through a seek, the grid, an insertion and a removal without leaving edit mode.
// After each step a photo is dropped or the pages are checked, since a change must stay with its
// page and not with its place on the screen.
TEST(EditedPages, KeepTheirChangesWhenTheBookMovesOn) {
    EditedAlbum book;
    SteppedClock clock;
    const auto colorOf = [](int photo) { return BookFiles::colorOf(photo); };
    const auto gridAndBack = [&] {
        book.album->EnterMultiPage();
        book.endAnimation(clock);
        book.album->ExitMultiPage();
        book.endAnimation(clock);
        EXPECT_EQ(book.album->GetState(), kPageView);
    };
    book.openAt(4);
    book.album->EntryEdit();
    book.album->OnDragDrop(book.photos[10], 960, 400);
    book.album->SeekTo(10);
    book.expectSpread(colorOf(8), colorOf(9), "a seek while editing");
    book.album->OnDragDrop(book.photos[11], 320, 400);
    EXPECT_TRUE(book.showsPage(book.picture(), 0, colorOf(11)));
    gridAndBack();
    book.expectSpread(colorOf(11), colorOf(9), "after the grid");
    book.album->OnDragDrop(book.photos[12], 960, 400);
    EXPECT_TRUE(book.showsPage(book.picture(), 640, colorOf(12)));

    // A page more before it: what was on the left is on the right.
    EXPECT_EQ(book.album->InsertBlankPage(2), 1);
    // The spread held 11 and 12. One page more in front moves each by one place, so the page with
    // photo 7 comes in on the left and 11 goes to the right.
    book.expectSpread(colorOf(7), colorOf(11), "after an insertion");
    book.album->OnDragDrop(book.photos[13], 320, 400);
    EXPECT_TRUE(book.showsPage(book.picture(), 0, colorOf(13)));
    EXPECT_EQ(book.album->RemovePage(3), 1);
    // The removal undoes the shift: 11 and 12 are in sight again, and the page that now has 13
    // instead of 7 is back on the spread before.
    book.expectSpread(colorOf(11), colorOf(12), "after a removal");
    book.leave();
    book.album->SeekTo(4);
    book.expectSpread(colorOf(2), colorOf(10), "the first change");
    book.album->SeekTo(8);
    book.expectSpread(colorOf(6), colorOf(13), "the last change");
}

// A page that is edited is also drawn at other sizes: as a thumbnail, and when the screen is turned.
TEST(EditedPages, KeepTheirObjectsInSize) {
    BookSetup setup = plainAlbum();
    setup.cellsFillPage = false;
    setup.onEveryPage = R"(
        objt{ name{words} tran{@m(1/2400, 1/2400, 0, -1000/2400)}
              subs{ txti{ text{@t("By the sea")} font{@f("DejaVu Sans", 150, center)} bdtx{#1} wrpw{@i(2000)}
                          limh{@i(300)} } } })";
    EditedAlbum book(setup);
    // A visit to the grid has the pages drawn small before any of them is edited.
    book.album->EnterMultiPage();
    book.settle();
    book.album->ExitMultiPage();
    book.settle();
    book.openAt(20);
    book.album->EntryEdit();
    const auto write = [&] { book.album->SetText(u"In the hills"); };
    book.album->OnClick(320, 133);
    write();
    book.album->OnClick(320, 133);
    const Picture written = book.settle();
    // The same words once more must give the same picture. If the text had taken over a size from
    // another drawing, it would differ here.
    write();
    EXPECT_LE(difference(book.picture(), written), 0.01);

    book.album->SetDisplayArea(100, 0, 900, 800);
    const Picture smaller = book.settle();
    EXPECT_GT(difference(smaller, written), 5);
    // Touches the page without moving anything, now that the area has changed. Its objects must
    // match the page as drawn for the new size.
    book.drag(450, 400, 0, 0);
    EXPECT_LE(difference(book.picture(), smaller), 1);
    EXPECT_LE(difference(book.leave(), smaller), 0.1);
}

TEST(EditedPages, TakeAPhotoThatIsBack) {
    EditedAlbum book;
    const std::string photo = toUtf8(book.photos[2]), away = book.folder / "away";
    book.leafFarOn();
    // The photo is moved away, not deleted, so that the very same file can return later under its
    // old name.
    std::filesystem::rename(photo, away);
    book.album->SeekTo(4);
    book.expectSpread(kPaperColor, BookFiles::colorOf(3));
    book.album->EntryEdit();
    // The album is not told of the return. It has to show the photo by itself, and then also move
    // it under a finger.
    std::filesystem::rename(away, photo);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3), "at rest");
    const Picture before = book.picture();
    book.drag(320, 400, 60, 0);
    EXPECT_GT(difference(book.picture(), before), 0.5) << "under a finger";
}

// Also when the photo goes while its page is being changed.
TEST(EditedPages, BearPhotosThatCannotBeRead) {
    EditedAlbum book;
    const std::string gone = toUtf8(book.photos[2]), broken = toUtf8(book.photos[3]);
    const std::string saved = book.folder / "saved.qrv";
    book.album->SaveAs(wide(saved));
    std::filesystem::remove(gone);
    // One photo is missing and the other is cut to 100 bytes, so both pages of the spread at page
    // 4 have a photo that cannot be read.
    std::filesystem::resize_file(broken, 100);
    // The pictures that were drawn before must not serve.
    EXPECT_EQ(book.reload(saved), 24);
    book.openAt(4);
    book.album->EntryEdit();
    for (const float x : {320.f, 960.f}) book.drag(x, 400, 30, 0);
    // Goes just before it is dropped, so the drop names a file that is no longer there.
    std::filesystem::remove(toUtf8(book.photos[4]));
    book.album->OnDragDrop(book.photos[4], 960, 400);
    book.picture();
    book.leave();
    book.album->SaveAs(wide(saved));
    // The pictures are not compared. What counts is that edit mode still ends, and that the book
    // can be saved and opens again with the same result as before.
    EXPECT_EQ(book.reload(saved), 24);
}

#endif

/*
 * Tests that an album can be drawn, asked, changed, replaced and released by several threads at
 * once. Some tests hold one thread at a chosen point, with the project lock taken or in the middle
 * of a frame, and look at what another still gets done. The others let random calls run beside the
 * frames for some rounds, and then count the threads left or look at the pictures that were
 * shared.
 */
#include "jni/test_album.h"

#ifdef ZEL_SCREEN

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <random>

#include "jni/project_lock.h"

namespace {

// Linux keeps one entry in this folder for each thread of the process.
int threads() { return static_cast<int>(std::distance(std::filesystem::directory_iterator("/proc/self/task"), {})); }

// The environment variable replaces the usual number. Text that is no number gives 0, and then no
// round runs.
int roundsOr(int usual) {
    const char* const wanted = std::getenv("ZEL_MUTATIONS");
    return wanted ? std::atoi(wanted) : usual;
}

// An album that several threads use and replace, as Java's object holds it.
class HeldAlbum {
public:
    // The caller gets a share of its own, so an album that is replaced during a call lives until
    // that call is over.
    std::shared_ptr<CDodiv> get() {
        const std::lock_guard guard(m_mutex);
        return m_album;
    }
    void set(std::shared_ptr<CDodiv> album) {
        const std::lock_guard guard(m_mutex);
        // The parameter now holds the old album. If it ended under the lock, an event sent from
        // there would hang in Asking, whose get() needs the same mutex.
        m_album.swap(album);
    }  // the old one ends after the lock

private:
    std::mutex m_mutex;
    std::shared_ptr<CDodiv> m_album;
};

// Asks back from inside each event.
struct Asking : IAlbumListener {
    explicit Asking(HeldAlbum& held) : held(held) {}
    void notify(DodivEventCode, int32_t, int32_t, const char16_t*) override {
        // Null between two albums. Otherwise the calls go back into the album on the notifying
        // thread, so an event sent while holding a plain mutex that they need would hang the test.
        if (const auto album = held.get()) {
            album->GetPos();
            album->isAnimation();
            album->GetBookPageNum();
        }
    }
    HeldAlbum& held;
};

// Without a lock of its own: the drawing thread sets and clears it, outside of a frame.
std::function<void()> g_duringClear;

}  // namespace

// Stands before the driver's own, so that a frame can be stopped in the middle.
extern "C" void glClear(GLbitfield mask) {
    if (g_duringClear) g_duringClear();
    // RTLD_NEXT looks behind this definition for the next glClear. A plain search by name could
    // find this function again, and it would call itself without end.
    static const auto clear = reinterpret_cast<void (*)(GLbitfield)>(dlsym(RTLD_NEXT, "glClear"));
    clear(mask);
}

TEST(Threads, DrawAndTurnWhileTheBookIsBusy) {
    AlbumOnScreen book;
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    SteppedClock clock;

    std::atomic<bool> busy = false, done = false;
    // Keeps the project lock until done is set, so that the turns and frames below have to manage
    // without it.
    std::thread holder([&] {
        const ProjectGuard guard;
        busy = true;
        while (!done) std::this_thread::yield();
    });
    while (!busy) std::this_thread::yield();
    book.album->SeekTo(4);
    book.frame();
    // Up to the join these are EXPECT, not ASSERT: leaving the test early would destroy a thread
    // that is still joinable, and that ends the process.
    EXPECT_EQ(book.album->SeekToNext(), 0);
    book.frame();
    // The turn must still run after 350 ms and be over after 700.
    clock.step(350);
    book.frame();
    EXPECT_TRUE(book.album->isAnimation());
    clock.step(350);
    book.frame();
    EXPECT_FALSE(book.album->isAnimation());
    // One turn leafs two pages on, from 4 to 6.
    EXPECT_EQ(book.album->GetPos(), 6);
    EXPECT_EQ(book.album->EnterMultiPage(), 1);
    // The clock steps after each frame, so the three frames see 0, 100 and 200 ms.
    for (int i = 0; i < 3; ++i, clock.step(100)) book.frame();
    EXPECT_EQ(book.album->GetState(), kGridView);
    done = true;
    // Leaving the grid comes only after this, with the project lock free again.
    holder.join();
    book.album->ExitMultiPage();
}

TEST(Threads, AnswerNumbersDuringAFrame) {
    AlbumOnScreen book;
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    book.album->SeekTo(4);
    std::future<int32_t> sum;
    g_duringClear = [&] {
        // Asks from a second thread while the frame stands still inside glClear.
        sum = std::async(std::launch::async, [&] {
            return book.album->GetPos() + book.album->GetState() + book.album->isAnimation() +
                   book.album->GetBookPageNum();
        });
        // If an answer needed a lock that the frame holds, this would time out and let the frame
        // go on. The future lives outside the lambda because the destructor of one from std::async
        // waits for its thread, which would hang here.
        EXPECT_EQ(sum.wait_for(std::chrono::minutes(1)), std::future_status::ready);
    };
    book.frame();
    g_duringClear = nullptr;
    // Not valid if the frame never called glClear, and then nothing was tested.
    ASSERT_TRUE(sum.valid());
    // Nothing moves after SeekTo, so isAnimation adds 0.
    EXPECT_EQ(sum.get(), 4 + kPageView + book.album->GetBookPageNum());
}

// The frame that ends a move waits for the book, which may be another one by then.
TEST(Threads, MoveNoPageOfABookThatWasOpenedMeanwhile) {
    AlbumOnScreen book;
    book.create();
    book.expectSpread(kGround, BookFiles::colorOf(0));
    SteppedClock clock;
    book.album->EnterMultiPage();
    for (int i = 0; i < 3; ++i, clock.step(200)) book.frame();
    // Picks up a page in the grid and carries it elsewhere, with no end of the gesture before the
    // other book comes.
    book.album->OnDrag(kGestureStart, 543, 443);
    book.album->OnDrag(kGestureMove, 965, 209);
    book.frame();
    clock.step(200);

    std::atomic<bool> busy = false;
    std::thread opening([&] {
        const ProjectGuard guard;
        busy = true;
        // Time for the frame below to arrive at the lock while the old book is still there.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        book.create();
    });
    while (!busy) std::this_thread::yield();
    book.frame();
    opening.join();
    book.album->SeekTo(4);
    // The colours of an untouched book: at position 4, photos 2 and 3. A page moved in the new
    // book could show others.
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
}

TEST(Threads, MayDrawCallAndReleaseAtTheSameTime) {
    const int rounds = roundsOr(50);
    const BookFiles files(plainAlbum(BookKind::Printed, 6));
    const std::string saved = files.folder / "saved.qrv", shared = files.folder / "share.jpg",
                      work = files.folder / "work";
    writePhoto(shared, plainPicture(16, 16, kGrey));
    std::filesystem::create_directory(work);
    HeldAlbum held;
    const auto start = [&] {
        held.set(nullptr);
        // Set up completely before it is held, so that no other thread gets a half-made album.
        const auto album =
            makeShared<CDodiv>(wide(files.catalogFile()), wide(files.moduleFile()), wide(files.materialFile()), u"");
        album->SetListener(std::make_shared<Asking>(held));
        album->SetFaceDetectListener(std::make_shared<FoundFaces>());
        album->LoadThemes(wide(files.productsFile()));
        album->SetFiles(files.photos);
        held.set(album);
    };
    const auto create = [&](CDodiv& album) { album.CreateBook(wide(files.templateFile()), nullptr); };

    using Random = std::minstd_rand;
    // Each gets an album that its caller keeps alive, even when another thread, or the call
    // itself, replaces the held one.
    const std::function<void(CDodiv&, Random&)> calls[] = {
        [&](CDodiv& album, Random&) { create(album); },
        [&](CDodiv& album, Random&) { album.SaveAs(wide(saved)); },
        [&](CDodiv& album, Random&) {
            album.CreateShareFile(shared.c_str(), work.c_str(), 80, kShare320, nullptr, nullptr, nullptr, nullptr, {});
        },
        [&](CDodiv& album, Random&) { album.ReloadBook(wide(files.templateFile()), wide(saved), nullptr); },
        [](CDodiv& album, Random&) { album.Reset(); },
        [&](CDodiv&, Random&) { start(); },
        [](CDodiv& album, Random& random) { album.SeekTo(int32_t(random() % 10)); },
        [](CDodiv& album, Random&) { album.SeekToNext(); },
        [](CDodiv& album, Random&) { album.EnterMultiPage(); },
        [](CDodiv& album, Random&) { album.ExitMultiPage(); },
        [](CDodiv& album, Random& random) { album.InsertBlankPage(int32_t(random() % 10)); },
        [](CDodiv& album, Random& random) { album.RemovePage(int32_t(random() % 10)); },
        [](CDodiv& album, Random&) { album.EntryEdit(); },
        [](CDodiv& album, Random&) { album.ExitEdit(); },
        [](CDodiv& album, Random& random) {
            const float x = float(random() % 1280), y = float(random() % 800);
            for (const int phase : {kGestureStart, kGestureMove, kGestureEnd})
                album.OnScroll(kScrollObject | phase, x, y, x, y, 5, 5);
        },
        [&](CDodiv& album, Random& random) {
            album.OnDragDrop(files.photos[random() % files.photos.size()], int32_t(random() % 1280), 400);
        },
        [](CDodiv& album, Random& random) { album.OnClick(float(random() % 1280), float(random() % 800)); },
    };

    Surface surface(1280, 800);
    // A context can be current in one thread only. Each round's drawing thread takes it, and lets
    // go of it at its end.
    surface.letGo();
    int before = 0;
    for (int round = 0; round < rounds; ++round) {
        start();
        create(*held.get());
        std::atomic<bool> done = false;
        std::thread draws([&] {
            surface.makeCurrent();
            for (int frame = 0; !done; ++frame) {
                const auto album = held.get();
                if (!album) continue;
                // An album that start() has put there meanwhile knows of no surface yet; it is
                // told at one of the next multiples of 20.
                if (frame % 20 == 0) {
                    album->SurfaceCreated();
                    album->SurfaceChanged(1280, 800);
                }
                album->DrawFrame();
            }
            surface.letGo();
        });
        // Two of them, so that the book changes while it is shared or saved.
        const auto call = [&](int seed) {
            // Fixed seeds give each thread the same choices in every run; only how the threads
            // interleave differs.
            Random random(static_cast<uint32_t>(seed));
            for (int i = 0; i < 12; ++i)
                if (const auto album = held.get()) calls[random() % std::size(calls)](*album, random);
        };
        std::thread calling(call, round + 1), beside(call, round + 10001);
        // 0, 7, 14 and so on up to 98 ms, then 5: the album is let go at another moment of the
        // calls each time.
        std::this_thread::sleep_for(std::chrono::milliseconds(round * 7 % 100));
        held.set(nullptr);
        calling.join();
        beside.join();
        done = true;
        draws.join();
        // Again, since a start() among the calls may have put a new album there after the first
        // release.
        held.set(nullptr);
        waitForEnds();
        // The first round also starts threads that stay: those of the driver.
        if (round == 0) before = threads();
        // The system lists a thread for a moment after its end.
        for (int i = 0; i < 4000 && threads() > before; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        // Reached after up to 4000 waits of 5 ms, so a thread has at least 20 seconds to vanish
        // before it counts as left behind.
        ASSERT_LE(threads(), before) << "after round " << round;
    }
}

// Each page is sent as it was at some moment, whatever fingers do meanwhile.
TEST(Threads, ShareABookThatIsBeingChanged) {
    const int rounds = roundsOr(3);
    AlbumOnScreen book(plainAlbum(BookKind::Printed, 12));
    book.album->SetFaceDetectListener(std::make_shared<FoundFaces>());
    const int32_t pages = book.create();
    const std::string saved = book.folder / "saved.qrv", target = book.folder / "share.jpg",
                      work = book.folder / "work";
    std::filesystem::create_directory(work);
    writePhoto(target, plainPicture(16, 16, kGrey));

    std::atomic<bool> done = false;
    // Sharing and changing get threads of their own; the frames stay on this one, where the
    // context is current.
    std::thread shares([&] {
        for (int round = 0; round < rounds; ++round) {
            // Failures in here must not return early: done would stay false, and the other two
            // loops would never end.
            EXPECT_EQ(book.album->CreateShareFile(target.c_str(), work.c_str(), 80, kShare320, nullptr, nullptr,
                                                  nullptr, nullptr, {}),
                      kOk);
            for (int page = 2; page < 12; ++page) {
                const Picture shown =
                    readPhoto(work + (page < 10 ? "/ScrapBook_00" : "/ScrapBook_0") + std::to_string(page) + ".jpg");
                // File 3 is the left page at position 4. It shows photo 2, its own, or photo 3, if
                // that was dropped on it; the numbers here are one higher.
                const bool hasPhoto = std::ranges::any_of(std::array{page, page + 1}, [&](int photo) {
                    return hasColor(shown, shown.width / 2, shown.height / 2, BookFiles::colorOf(photo - 1), 12);
                });
                EXPECT_TRUE(hasPhoto) << page;
            }
        }
        done = true;
    });
    std::thread changes([&] {
        std::minstd_rand random(1);
        const std::function<void()> calls[] = {
            [&] { book.album->SaveAs(wide(saved)); },
            [&] { book.album->SaveThumbnail(wide(book.folder / "thumbnail.jpg")); },
            [&] { book.album->ExitEdit(); },
            [&] { book.album->SeekTo(int32_t(random() % 12)); },
            [&] { EXPECT_EQ(book.album->GetBookPageNum(), pages); },
            [&] {
                const int32_t right = book.album->GetPos();
                book.album->EntryEdit();
                // The left page's own photo, or its neighbour's.
                if (right >= 4 && right <= 12) book.album->OnDragDrop(book.photos[right - 2 + random() % 2], 320, 400);
            },
            [&] {
                book.album->EntryEdit();
                for (const int phase : {kGestureStart, kGestureMove, kGestureMove, kGestureEnd})
                    book.album->OnScroll(kScrollObject | phase, 320, 400, 325, 400, 5, 5);
            },
        };
        while (!done) calls[random() / 7 % std::size(calls)]();
    });
    while (!done) book.frame();
    shares.join();
    changes.join();
}

#endif

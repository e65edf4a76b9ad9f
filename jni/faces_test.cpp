// A photo that is dropped on a page is placed by its face, if the application wants that.

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <string>
#include <vector>

#include "jni/provider/face_scheduler.h"
#include "jni/test_album.h"
#include "jni/test_threads.h"
#include "testing/fixture.h"

namespace {

// Claims one fixed face for tall.jpg and none for other photos. All three methods count their
// calls, so a test can tell that nobody was asked; the counter is atomic because the questions may
// come from any thread.
struct Application : IFaceListener {
    bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override {
        // Static, because the caller gets a pointer to it and reads it after the return. In the
        // tall photos of 1000 x 2000 the face lies in the upper, red half.
        static constexpr __tag_rect kFace = {450, 300, 550, 400};
        ++calls;
        *faces = &kFace;
        *count = 1;
        return toUtf8(path).ends_with("tall.jpg");
    }
    Result AddFaceInfo(const char16_t*, const __tag_rect*, int32_t) override { return ++calls, kOk; }
    bool IsFacesDetectDone(const char16_t*) override { return ++calls, true; }

    std::atomic<int> calls = 0;
};

// Answers the folder with the pictures of the pages.
std::string share(TestAlbum& book) {
    const std::string target = book.folder / "share.jpg", work = book.folder / "work";
    writePhoto(target, plainPicture(16, 16, kGrey));
    std::filesystem::create_directories(work);
    EXPECT_EQ(book.album->CreateShareFile(target.c_str(), work.c_str(), 90, kShare320, nullptr, nullptr, nullptr,
                                          nullptr, {}),
              kOk);
    return work;
}

// The pictures of all pages.
std::string sharedPages(TestAlbum& book) {
    const std::string work = share(book);
    std::string pages;
    // The name has room for one digit after the two zeros, so this serves books of up to ten
    // pages.
    for (int page = 0; page < book.album->GetBookPageNum(); ++page)
        pages += readFile(work + "/ScrapBook_00" + std::to_string(page) + ".jpg");
    return pages;
}

}  // namespace

TEST(Faces, PlacePhotosOnSharedPagesThatNobodyHasSeen) {
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const std::string photo = book.folder / "tall.jpg";
    writePhoto(photo, quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue}));
    book.photos[1] = wide(photo);
    book.album->SetFiles(book.photos);
    // The same book is created twice, and only the switch differs: the face keeps the red half in
    // view down to the bottom of the page, and without it blue shows there.
    for (const bool enabled : {true, false}) {
        book.album->SetFaceDetectListener(std::make_shared<Application>());
        book.album->enableFaceDetection(enabled);
        ASSERT_GT(book.create(), 0);
        const Picture page = readPhoto(share(book) + "/ScrapBook_002.jpg");
        EXPECT_TRUE(hasColor(page, page.width / 2, page.height * 9 / 10, enabled ? kRed : kBlue)) << enabled;
    }
}

TEST(Faces, PlacePhotosAlikeWhoeverFoundThemFirst) {
    // A photo that was searched is reported through AddFaceInfo, so counting these calls counts
    // the searches.
    struct Keeper : FoundFaces {
        Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) override {
            ++searched;
            return FoundFaces::AddFaceInfo(path, faces, count);
        }
        std::atomic<size_t> searched = 0;
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 8));
    for (const CQuvStringW& photo : book.photos)
        std::filesystem::copy_file(fixturePath("portrait.jpg"), toUtf8(photo),
                                   std::filesystem::copy_options::overwrite_existing);
    // Shares the book after the first photos were searched in advance, and checks that sharing
    // searched just the rest: with 4 of 8 known it must search 4, and with faces disabled none.
    const auto pagesWith = [&](size_t known, bool enabled, bool areThreadsRefused = false) {
        const auto keeper = std::make_shared<Keeper>();
        for (size_t photo = 0; photo < known; ++photo) searchFaces(book.photos[photo], *keeper);
        // The searches made in advance were counted too and must not be mixed with those of the
        // sharing.
        keeper->searched = 0;
        book.start();
        book.album->SetFaceDetectListener(keeper);
        book.album->enableFaceDetection(enabled);
        EXPECT_GT(book.create(), 0);
        book.album->Reset();  // or the view would search as well
        // Lives until the lambda returns, so no thread can be had during the whole sharing and the
        // search has to happen on the calling thread.
        const auto refused = areThreadsRefused ? std::make_unique<RefusedThreads>() : nullptr;
        std::string pages = sharedPages(book);
        EXPECT_EQ(keeper->searched, enabled ? book.photos.size() - known : 0) << known;
        return pages;
    };
    // The pages with nothing known in advance are the measure for the others. They are compared
    // inside EXPECT_TRUE, since EXPECT_EQ would print whole JPEG files on a failure.
    const std::string pages = pagesWith(0, true);
    EXPECT_TRUE(pages == pagesWith(4, true)) << "some were known";
    EXPECT_TRUE(pages == pagesWith(8, true)) << "all were known";
    EXPECT_TRUE(pages == pagesWith(0, true, true)) << "on the thread that shares";
    // Shows that the faces change these pages at all; otherwise the comparisons above would prove
    // nothing.
    EXPECT_FALSE(pages == pagesWith(0, false)) << "nobody looked";
}

TEST(Faces, PlaceSharedPhotosAlsoWhenTheViewFindsThemMeanwhile) {
    // Plays the view that finishes first: it answers that the photo is not searched yet, but has
    // added the face by the time the answer arrives. The sharing then has to use that face,
    // whatever its own search finds.
    struct Beside : FoundFaces {
        bool IsFacesDetectDone(const char16_t* path) override {
            static constexpr __tag_rect kFace = {450, 300, 550, 400};
            const bool wasDone = FoundFaces::IsFacesDetectDone(path);
            if (!wasDone) AddFaceInfo(path, &kFace, 1);
            return wasDone;
        }
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    writePhoto(toUtf8(book.photos[1]), quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue}));
    ASSERT_GT(book.create(), 0);
    book.album->Reset();
    book.album->SetFaceDetectListener(std::make_shared<Beside>());
    const Picture page = readPhoto(share(book) + "/ScrapBook_002.jpg");
    EXPECT_TRUE(hasColor(page, page.width / 2, page.height * 9 / 10, kRed));
}

TEST(Faces, AreSearchedWhileOthersHaveTheBook) {
    struct Asking : FoundFaces {
        Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) override {
            // Asks from a second thread, as a lock that can be taken repeatedly would let this one
            // through. If the search ran under the album's lock, the answer would not come within
            // the minute.
            auto photos = std::async(std::launch::async, [this] { return album->GetUserPhotoCount(); });
            EXPECT_EQ(photos.wait_for(std::chrono::minutes(1)), std::future_status::ready);
            return FoundFaces::AddFaceInfo(path, faces, count);
        }
        // Not owned: the album holds its listener by a shared pointer, so an owning pointer back
        // would keep both alive.
        CDodiv* album = nullptr;
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const auto asking = std::make_shared<Asking>();
    asking->album = book.album.get();
    ASSERT_GT(book.create(), 0);
    book.album->Reset();
    book.album->SetFaceDetectListener(asking);
    share(book);
    // Without a search AddFaceInfo would never run and its check would pass unseen.
    EXPECT_TRUE(asking->IsFacesDetectDone(book.photos[3]));
}

TEST(Faces, AreSearchedAgainInAPhotoThatWasMissing) {
    struct Reader : FoundFaces {
        // The view's own search might see the photo before it is away.
        bool IsFacesDetectDone(const char16_t* path) override {
            // Until the sharing starts, each photo passes for searched, so nobody searches it
            // early.
            return !isSharing || FoundFaces::IsFacesDetectDone(path);
        }
        std::atomic<bool> isSharing = false;
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const auto reader = std::make_shared<Reader>();
    book.album->SetFaceDetectListener(reader);
    ASSERT_GT(book.create(), 0);
    const std::string photo = toUtf8(book.photos[1]), away = photo + ".away";
    std::filesystem::rename(photo, away);
    reader->isSharing = true;
    // Sharing must succeed although a photo is missing. That photo must not be marked as searched,
    // or the second sharing would skip it once the file is back.
    share(book);
    EXPECT_TRUE(reader->IsFacesDetectDone(book.photos[2]));
    EXPECT_FALSE(reader->IsFacesDetectDone(book.photos[1]));
    std::filesystem::rename(away, photo);
    share(book);
    EXPECT_TRUE(reader->IsFacesDetectDone(book.photos[1]));
}

#ifdef ZEL_SCREEN

TEST(Faces, PlaceADroppedPhoto) {
    for (const bool enabled : {true, false}) {
        SCOPED_TRACE(enabled);
        AlbumOnScreen book;
        const auto application = std::make_shared<Application>();
        book.album->SetFaceDetectListener(application);
        book.album->enableFaceDetection(enabled);
        book.create();
        book.album->SeekTo(4);
        book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));

        // The frame is square, so the middle of this one shows both colours.
        const std::string photo = book.folder / "tall.jpg";
        // Scaled to fill a square, the photo shows 1000 of its 2000 rows. Centred, these are rows
        // 500 to 1500, with the change from red to blue at row 1000 in the middle.
        writePhoto(photo, quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue}));
        book.album->EntryEdit();
        book.album->OnDragDrop(wide(photo), 960, 400);
        const auto isPlaced = [&](const Picture& now) {
            // Both points lie 280 from the height of the drop, 400. The upper one is red either
            // way; the lower one tells whether the face moved the photo.
            return hasColor(now, 960, 120, kRed) && hasColor(now, 960, 680, enabled ? kRed : kBlue);
        };
        EXPECT_TRUE(isPlaced(book.picture()));
        // Forgets the events so far, so that the wait below ends with one that came after editing
        // was left.
        book.events->take();
        book.album->ExitEdit();
        EXPECT_TRUE(isPlaced(book.await([&](const Picture&) { return !book.events->take().empty(); })));
        EXPECT_EQ(application->calls > 0, enabled) << "nobody is asked, and no photo is searched";
    }
}

#endif

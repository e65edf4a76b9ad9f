// A photo that is dropped on a page is placed by its face, if the application wants that.

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <vector>

#include "jni/test_album.h"
#include "jni/worker.h"

namespace {

struct Application : IFaceListener {
    bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override {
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

}  // namespace

TEST(Faces, PlacePhotosOnSharedPagesThatNobodyHasSeen) {
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const std::string photo = book.folder / "tall.jpg";
    writePhoto(photo, quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue}));
    book.photos[1] = wide(photo);
    book.album->SetFiles(book.photos);
    for (const bool enabled : {true, false}) {
        book.album->SetFaceDetectListener(std::make_shared<Application>());
        book.album->enableFaceDetection(enabled);
        ASSERT_GT(book.create(), 0);
        const Picture page = readPhoto(share(book) + "/ScrapBook_002.jpg");
        EXPECT_TRUE(hasColor(page, page.width / 2, page.height * 9 / 10, enabled ? kRed : kBlue)) << enabled;
    }
}

TEST(Faces, AreSearchedAgainInAPhotoThatWasMissing) {
    struct Reader : Application {
        Result AddFaceInfo(const char16_t* path, const __tag_rect*, int32_t) override {
            return searched.emplace_back(path), kOk;
        }
        // The album's own search, on another thread, might see the photo before it is away.
        bool IsFacesDetectDone(const char16_t* path) override {
            return Worker::isCurrent() || std::ranges::count(searched, path) > 0;
        }
        std::vector<std::u16string> searched;
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const auto reader = std::make_shared<Reader>();
    book.album->SetFaceDetectListener(reader);
    ASSERT_GT(book.create(), 0);
    const std::string photo = toUtf8(book.photos[1]), away = photo + ".away";
    std::filesystem::rename(photo, away);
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
        writePhoto(photo, quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue}));
        book.album->EntryEdit();
        book.album->OnDragDrop(wide(photo), 960, 400);
        const auto isPlaced = [&](const Picture& now) {
            return hasColor(now, 960, 120, kRed) && hasColor(now, 960, 680, enabled ? kRed : kBlue);
        };
        EXPECT_TRUE(isPlaced(book.picture()));
        book.events->take();
        book.album->ExitEdit();
        EXPECT_TRUE(isPlaced(book.await([&](const Picture&) { return !book.events->take().empty(); })));
        EXPECT_EQ(application->calls > 0, enabled) << "nobody is asked, and no photo is searched";
    }
}

#endif

// A photo that is dropped on a page is placed by its face, if the application wants that.

#include <gtest/gtest.h>

#include <atomic>

#include "jni/test_album.h"

#ifdef ZEL_SCREEN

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

}  // namespace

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

// Photos are placed by their faces, whoever finds them.

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <vector>

#include "jni/face_cache.h"
#include "jni/provider/edit_records.h"
#include "jni/provider/face_scheduler.h"
#include "jni/provider/test_pages.h"

#ifdef ZEL_SCREEN

namespace {

// In the photos of makeTallPhotos, 1000 wide and 2000 high, this lies at x 450 to 550 and y 300 to
// 400, wholly in the red upper half.
constexpr __tag_rect kFace = {450, 300, 550, 400};
// Counts the searches begun, not their steps. Atomic because a search may run on a thread other
// than the test's.
std::atomic<int> g_searches;

}  // namespace

// A detector that finds this one face in any photo, and takes its time. It stands in for the engine's.
namespace ProjectEngine {

// Keeps the caller's own output pointers, so both must stay valid until the last step has written
// through them.
struct _tagFD_DOSTEP_INFO {
    __tag_rect* faces;
    int32_t* count;
    int steps = 0;
};
// The handle belongs to the caller until PE_FaceDetectEnd deletes it. Neither the faces nor the
// count are touched here.
FaceDetectHandle PE_FaceDetectStart(const char16_t*, __tag_rect* faces, int32_t, int32_t* count) {
    ++g_searches;
    return new _tagFD_DOSTEP_INFO{faces, count};
}
// The first four calls answer kOk and leave the output alone. The fifth writes one face and its
// count and answers kFinished, so a search that is given up earlier has no result.
Result PE_FaceDetectDostep(FaceDetectHandle detection) {
    if (++detection->steps < 5) return kOk;
    detection->faces[0] = kFace;
    *detection->count = 1;
    return kFinished;
}
void PE_FaceDetectEnd(FaceDetectHandle detection) { delete detection; }

}  // namespace ProjectEngine

namespace {

// With knows set, every photo counts as searched from the start. Without it, a photo does so only
// once AddFaceInfo has brought its faces.
class Application : public IFaceListener {
public:
    explicit Application(bool knows) : m_knows(knows) {}

    // The face is handed out even for an unknown photo, so only the return value tells whether it
    // counts. It points to a constant, which outlives the call.
    bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override {
        ++asked;
        *faces = &kFace;
        *count = 1;
        return IsFacesDetectDone(path);
    }
    // Copies the faces. Later only the presence of the path matters, since DetectFaces answers
    // with kFace either way.
    Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) override {
        m_found.add(path, FaceCache::Faces(faces, faces + count));
        return kOk;
    }
    bool IsFacesDetectDone(const char16_t* path) override { return m_knows || m_found.find(path); }

    // Questions that are answered with false count as well.
    std::atomic<int> asked = 0;

private:
    const bool m_knows;
    FaceCache m_found;
};

// Red above blue: in the middle both show, around the face only red.
void makeTallPhotos(BookFiles& files) {
    const Picture photo = quartersPicture(1000, 2000, {kRed, kRed, kBlue, kBlue});
    for (const CQuvStringW& file : files.photos) writePhoto(toUtf8(file.View()), photo);
}

}  // namespace

// Looks at one pixel 20 lines above the bottom of each page. Red there means that the photo was
// moved for its face, blue that it stayed in the middle.
TEST(Faces, PlaceThePhotosOnEveryPageThatShowsThem) {
    struct Case {
        const char* why;
        BookKind kind;
        bool applicationKnows, enabled;
        Rgb below;
    };
    const Case cases[] = {
        {"the application finds the face", BookKind::Printed, true, true, kRed},
        {"the engine finds it", BookKind::Printed, false, true, kRed},
        {"the engine finds it on a spread", BookKind::LayFlat, false, true, kRed},
        {"nobody is asked", BookKind::Printed, true, false, kBlue},
    };
    for (const auto& [why, kind, applicationKnows, enabled, below] : cases) {
        SCOPED_TRACE(why);
        const auto application = std::make_shared<Application>(applicationKnows);
        ProvidedBook book({.kind = kind, .photos = 7, .cellsFillPage = true}, makeTallPhotos, application);
        // The counter is shared by all cases, so each one has to begin at zero.
        g_searches = 0;
        book.provider->EnableFaceDetection(enabled);
        book.provider->SetVisiblePages(3, 5);
        // On a spread, pages 2 and 3 are the two halves of one document page, and 4 and 5 those of
        // the next.
        for (const int page : {2, 3, 4, 5}) {
            const auto isBelow = [&] {
                const GLuint texture = book.provider->GetTexture(page, ProvidedBook::kMissing);
                return texture && hasColor(pictureOf(texture, 1, 1, 300, book.height - 20), 0, 0, below);
            };
            EXPECT_TRUE(book.eventually(isBelow)) << page;
        }
        EXPECT_EQ(application->asked > 0, enabled);
        // The engine searches only what the application doesn't know: in the first case it is
        // asked but nothing is searched, in the last neither happens.
        EXPECT_EQ(g_searches > 0, enabled && !applicationKnows);
    }
}

// The application learns where the drawing is when it is asked for the faces of a photo.
TEST(Faces, AreNotAskedForWhenTheViewHasMovedOn) {
    // Turns the pages from inside the question, so SetVisiblePages is called on the thread that is
    // placing photos at that moment.
    struct Reader : Application {
        Reader() : Application(true) {}
        bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override {
            photos.emplace_back(path);
            if (path == first) provider->SetVisiblePages(21, 23);
            return Application::DetectFaces(path, faces, count);
        }
        CDataProvider* provider = nullptr;
        std::u16string first;
        std::vector<std::u16string> photos;
    };
    const auto reader = std::make_shared<Reader>();
    ProvidedBook book({.cells = {2, 2, 2, 2}, .photos = 50, .cellsFillPage = true}, nullptr, reader);
    // The book takes the reader in its constructor, so the provider can only be filled in
    // afterwards. It and the first photo must be set before the first SetVisiblePages.
    reader->provider = book.provider.get();
    // The first photo is on the cover.
    reader->first = book.photos[5].View();
    book.provider->SetVisiblePages(3, 5);
    ASSERT_TRUE(book.arrives(22));
    // The reader's list has no lock of its own, so it is counted under the project lock.
    const ProjectGuard guard;
    EXPECT_EQ(std::ranges::count(reader->photos, book.photos[5].View()), 1);
    // Photos 5 and 6 share a page. The view moved away at the question about 5, so 6 must never
    // come up.
    EXPECT_EQ(std::ranges::count(reader->photos, book.photos[6].View()), 0);
}

TEST(Faces, ReachAPhotoThatAHalfDrawnPageHasPassed) {
    const auto application = std::make_shared<Application>(false);
    ProvidedBook book({.cells = {3, 3, 3, 3}, .photos = 13}, nullptr, application);
    constexpr int32_t kPage = 2;
    // Runs the placement of the page step by step until so many questions were asked, or until it
    // has no more to do. The count starts anew with each call.
    const auto placeUntil = [&](int asked) {
        const ProjectGuard guard;
        const auto page = adopt(book.book()->QueryKvPage(kPage));
        application->asked = 0;
        while (application->asked < asked && page->GetPePage()->AdjustLayoutBasedonFacesDoStep() == kOk) continue;
        return application->asked.load();
    };
    ASSERT_EQ(placeUntil(1), 1);

    std::atomic<int> found = 0;
    // Declared after the counter that its callback uses, so its destructor ends the threads before
    // the counter is gone.
    FaceScheduler faces([&](int32_t) { ++found; });
    faces.setListener(application);
    {
        // The guard must be released before the wait below, as the scheduler reads the book under
        // the same lock.
        const ProjectGuard guard;
        faces.setBook(book.book());
    }
    faces.turned({{kPage, kPage}, {kPage, kPage}, kPage + 1});
    ASSERT_TRUE(book.eventually([&] { return found >= 3; }));
    // With 100 out of reach the placement runs to its end. Going on from the first stop would ask
    // about the two remaining photos; three shows that it began again.
    EXPECT_EQ(placeUntil(100), 3);
}

TEST(Faces, MoveThePhotosOfAPageThatIsEdited) {
    ProvidedBook book({.photos = 7, .cellsFillPage = true}, makeTallPhotos, std::make_shared<Application>(true));
    book.provider->EnableFaceDetection(false);
    book.provider->SetVisiblePages(3, 5);
    ASSERT_TRUE(book.arrives(4));
    book.provider->PrepareEditPageData(4, kRightSide);
    const auto isBelow = [&](Rgb color) {
        bool found = false;
        // Looks at the last object of the page, at x 300 and four bytes a pixel, 20 lines above
        // its lower edge. If the page isn't drawn, the answer stays false.
        book.provider->DrawEditPage(kRightSide, [&](EditPage& page) {
            const MBITMAP photo = page.objects.back().layer->picture.bitmap();
            const uint8_t* const pixel = photo.plane[0] + (photo.height - 20) * photo.pitch[0] + 4 * 300;
            found = std::abs(pixel[0] - color[0]) < 5 && std::abs(pixel[2] - color[2]) < 5;
        });
        return found;
    };
    EXPECT_TRUE(isBelow(kBlue));
    book.provider->EnableFaceDetection(true);
    // The page was prepared with detection off, so it has to be laid out again for the faces to
    // count.
    book.provider->InvalidatePage(4);
    EXPECT_TRUE(book.eventually([&] { return isBelow(kRed); }));
}

#endif

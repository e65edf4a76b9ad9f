/*
 * Tests the book provider from outside, against real files and a real screen, and is built only
 * with ZEL_SCREEN. A test makes a ProvidedBook, names the visible pages, waits with arrives or
 * eventually until drawing has caught up, and then compares single pixels with the colour that
 * belongs to a photo. Files are removed, halved or put back in between, to see what the pages make
 * of it. Where the moment matters, an observer or a face listener acts in the middle of drawing,
 * and a second thread that wants the project lock makes the drawing let go.
 */
#include <gtest/gtest.h>

#include "Kv4Prj/framework/test_pages.h"
#include "jni/provider/edit_records.h"
#include "jni/provider/test_pages.h"

#ifdef ZEL_SCREEN

namespace {

// Below zero, so that they cannot be taken for a photo, whose numbers begin at 0. The test for
// marks relies on that.
constexpr int kBlank = -1, kPaper = -2;

struct ShownBook {
    BookKind kind;
    std::vector<int> photos;  // of each view page
};

// The place in the list is the view page, the value its photo. In the printed book photo 0 is the
// cover on page 0, page 1 is blank, and photo 1 follows on page 2. A lay-flat photo fills two
// pages, so 7 photos make 14 pages.
const ShownBook kBooks[] = {
    {BookKind::Printed, {0, kBlank, 1, 2, 3, 4, 5, 6, kBlank, kPaper}},
    {BookKind::LayFlat, {0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6}},
};

// Looks at the lower right, at three quarters of both sides, to stay clear of the white mark,
// which is looked for a quarter down from the top.
testing::AssertionResult shows(const Picture& page, int photo) {
    const Rgb color = photo == kBlank ? kWhite : photo == kPaper ? kPaperColor : BookFiles::colorOf(photo);
    return hasColor(page, page.width * 3 / 4, page.height * 3 / 4, color);
}

}  // namespace

TEST(ProvidedPages, ShowTheBookWhereverItIsOpen) {
    for (const auto& [kind, photos] : kBooks) {
        SCOPED_TRACE(static_cast<int>(kind));
        ProvidedBook book({.kind = kind, .photos = 7, .cellsFillPage = true, .markedPhotos = true});
        const int count = std::ssize(photos);
        ASSERT_EQ(book.provider->GetPageNum(), count);
        // The book opens at pairs of an odd and an even page, with a single page at either end. Of
        // 10 pages, open = 0 shows only page 0, open = 2 shows pages 1 and 2, and open = 10 shows
        // only page 9. The inner loop cuts off the numbers -1 and 10.
        for (int open = 0; open <= count; open += 2) {
            book.provider->SetVisiblePages(open - 1, open + 1);
            for (int page = std::max(open - 1, 0); page < std::min(open + 1, count); ++page) {
                ASSERT_TRUE(book.arrives(page)) << page;
                EXPECT_TRUE(shows(book.pageAt(page), photos[page])) << page;
                // A spread's mark is on its left page.
                const bool marked = photos[page] >= 0 && (kind != BookKind::LayFlat || page % 2 == 0);
                // The mark is a quarter into the photo. A lay-flat photo is two pages wide, so a
                // quarter of it is half of the left page.
                const int mark = book.width / (kind == BookKind::LayFlat ? 2 : 4);
                if (marked) {
                    EXPECT_TRUE(hasColor(book.pageAt(page), mark, book.height / 4, kWhite)) << page;
                }
            }
        }
        // OpenGL keeps an error until it is asked for, so asking once at the end covers the
        // drawing of the whole book.
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
}

TEST(ProvidedPages, ArriveAlsoWithBadPhotos) {
    ProvidedBook book({.photos = 7, .cellsFillPage = true});
    const auto fileOf = [&](int photo) { return toUtf8(book.photos[photo].View()); };
    // Read before the loop, since the first round halves the file and the second would otherwise
    // halve it again.
    const std::string whole = readFile(fileOf(2));
    // The first round spoils the files under a book that is already open, the second has the book
    // made anew from the spoiled ones.
    for (const bool fromTheStart : {false, true}) {
        std::filesystem::remove(fileOf(1));
        writeFile(fileOf(2), whole.substr(0, whole.size() / 2));
        writeFile(fileOf(3), readFile(ZEL_FIXTURES "/cmyk_header.jpg"));
        writeFile(fileOf(4), "no photo at all");
        if (fromTheStart) book.show(book.create());
        for (int page = 2; page < book.provider->GetPageNum() - 2; ++page) {
            book.provider->SetVisiblePages(page - 1, page + 1);
            EXPECT_TRUE(book.arrives(page)) << page << (fromTheStart ? " from the start" : "");
        }
        // Photos 0 and 5 were not touched, so their pages must still have the right colours.
        EXPECT_TRUE(shows(book.pageAt(fromTheStart ? 0 : 6), fromTheStart ? 0 : 5));
    }
}

// The fingers' own thread may wait for the book.
TEST(ProvidedPages, LetWhoeverWaitsGoBeforeTheirEnd) {
    // Asked for the faces on a page of three photos, lets another thread wait for the book after the first of them.
    struct Waiting : IFaceListener {
        // A thread that is still joinable when it is destroyed would end the whole program.
        ~Waiting() {
            if (waiter.joinable()) waiter.join();
        }
        bool DetectFaces(const char16_t* path, const __tag_rect**, int32_t*) override {
            if (std::u16string_view(path).ends_with(u"/0.jpg")) return false;  // on the cover
            if (++asked > 1) return false;
            // The page is drawn under the project lock, so this thread gets in only when the
            // drawing lets go. The number of photos asked for by then tells how soon that was.
            // DetectFaces returns only after the thread is seen waiting, otherwise the page might
            // go on before anybody wants the lock.
            waiter = std::thread([this] {
                const ProjectGuard guard;
                askedBefore = asked.load();
            });
            while (!projectLock().isWanted()) std::this_thread::yield();
            return false;
        }
        Result AddFaceInfo(const char16_t*, const __tag_rect*, int32_t) override { return kOk; }
        bool IsFacesDetectDone(const char16_t*) override { return true; }
        std::atomic<int> asked = 0, askedBefore = 0;
        std::thread waiter;
    };
    const auto faces = std::make_shared<Waiting>();
    ProvidedBook book({.cells = {3, 3, 3, 3}, .photos = 13}, nullptr, faces);
    book.provider->SetVisiblePages(1, 3);
    ASSERT_TRUE(book.arrives(2));
    // Exactly 1 means that the lock was given up between the first and the second photo. At least
    // 3 afterwards means that the page was taken up again and got through its photos.
    EXPECT_EQ(faces->askedBefore, 1);
    EXPECT_GE(faces->asked, 3);
}

// A phone takes a second for that, and whoever begins to edit waits for it.
TEST(ProvidedPages, AreEditedWithoutReadingTheirPhotosAgain) {
    for (const int32_t turn : {2, -2}) {
        ProvidedBook book({.photos = 30, .cellsFillPage = true});
        int32_t first = 13;
        for (int turns = 0; turns < 3; ++turns, first += turn) {
            book.provider->SetVisiblePages(first, first + 2);
            // The two visible pages and four on either side. With first = 13 these are pages 9 to
            // 18.
            for (int32_t page = first - 4; page < first + 6; ++page) ASSERT_TRUE(book.arrives(page)) << page;
        }
        // Takes back the loop's last addition, to be at the pages seen last: 17 when leafing
        // forwards from 13, 9 when leafing backwards.
        first -= turn;
        // From here on a photo that is read again cannot be found, so a layer can only come from
        // what was kept.
        std::filesystem::remove_all(book.folder / "Photos");
        for (const int32_t page : {first, first + 1}) {
            book.provider->PrepareEditPageData(page, kLeftSide);
            book.provider->DrawEditPage(kLeftSide, [&](const EditPage& edited) {
                ASSERT_FALSE(edited.objects.empty());
                for (const EditObject& object : edited.objects) EXPECT_TRUE(object.layer) << page;
            });
        }
    }
}

TEST(ProvidedPages, KeepTheirPhotosSmallForFingers) {
    ProvidedBook book({.photos = 7, .cellsFillPage = true}, [](BookFiles& files) {
        const std::string photo = files.folder / "long.png";
        writePhoto(photo, plainPicture(4000, 500, BookFiles::colorOf(1)));
        files.photos[1] = wide(photo);
    });
    book.provider->PrepareEditPageData(2, kLeftSide);
    book.provider->SetVisiblePages(1, 3);
    // Stays zero until the whole photo has arrived, which is what the loop below waits for.
    __tag_size size = {};
    EXPECT_TRUE(book.eventually([&] {
        book.provider->DrawEditPage(kLeftSide, [&](const EditPage& edited) {
            const MBITMAP whole = edited.objects.back().whole.bitmap();
            size = {whole.width, whole.height};
        });
        return size.cx > 0;
    }));
    // The longer side is brought down to 1024, and the other follows in proportion: 500 * 1024 /
    // 4000 = 128.
    EXPECT_EQ(size, (__tag_size{1024, 128}));
}

namespace {

// Does something as soon as a page's last photo is drawn. Unless told otherwise it stops the page, since somebody waits
// for the book then.
class Interruption : public ProjectEngine::IDataObserver {
public:
    Interruption(IKv4Prj& book, int32_t page, std::function<void()> work, bool stops = true)
        : m_work(std::move(work)), m_stops(stops) {
        const ProjectGuard guard;
        m_photo = objectsOn(*ProjectEngine::adopt(book.QueryKvPage(page))->GetPePage()).back();
        m_photo->AddObserver(this);
    }
    ~Interruption() {
        // Joined before the lock is taken, because the waiting thread needs that lock to finish.
        // The other way round both would wait for ever.
        if (m_waiter.joinable()) m_waiter.join();
        const ProjectGuard guard;
        m_photo->RemoveObserver(this);
        m_photo = {};
    }
    void OnDataReady(ProjectEngine::IDataProvider*) override {
        // Data may become ready several times, also through the work itself, but the work is done
        // only once.
        if (std::exchange(m_isDone, true)) return;
        // Done right here, in the middle of the drawing, which then goes on without a stop.
        if (!m_stops) return m_work();
        // The work waits for the lock and so runs only after the page has been stopped. The
        // callback holds the drawing until the thread is seen waiting.
        m_waiter = std::thread([this] {
            const ProjectGuard guard;
            m_work();
        });
        while (!projectLock().isWanted()) std::this_thread::yield();
    }

private:
    const std::function<void()> m_work;
    const bool m_stops;
    bool m_isDone = false;
    CKVAutoPtr<ProjectEngine::IObject> m_photo;
    std::thread m_waiter;
};

}  // namespace

// A memory card may be put in at any moment.
TEST(ProvidedPages, ShowAPhotoThatComesBackWhileTheyAreDrawnOrLeft) {
    // With one photo on the cover and two on a page, page 2 has photos 1 and 2, and page p begins
    // with 2p - 3. Page 6 thus has photos 9 and 10, and photo 9 is the one that goes away.
    constexpr int32_t kPage = 6, kFarPage = 28, kPhoto = 2 * kPage - 3;
    for (const std::string_view when :
         {"while they are drawn", "after they were left", "while they are drawn with half of it"}) {
        ProvidedBook book({.cells = {2, 2, 2, 2}, .photos = 61}, [](BookFiles& files) {
            // Also one that is called like what an empty cell shows.
            std::filesystem::create_directories(files.folder / "Photos/trip");
            files.photos[kPhoto] = files.addPhoto("trip/demo.jpg", kPhoto);
        });
        // Whoever looks for faces looks at the files, too.
        book.provider->EnableFaceDetection(false);
        const auto lookAt = [&](int32_t page) {
            book.provider->SetVisiblePages(page, page + 1);
            return book.arrives(page);
        };
        ASSERT_TRUE(lookAt(kPage));
        // The engine keeps the last pages, and has their files open.
        for (int32_t page = 12; page <= kFarPage; ++page) ASSERT_TRUE(lookAt(page));

        const std::string photo = toUtf8(book.photos[kPhoto].View()), away = photo + ".away";
        // Renaming also replaces the half file that one of the cases leaves in this place.
        const auto putBack = [&] { std::filesystem::rename(away, photo); };
        std::filesystem::rename(photo, away);
        if (when.ends_with("half of it"))
            writeFile(photo, readFile(away).substr(0, file_size(std::filesystem::path(away)) / 2));
        if (when.starts_with("while they are drawn")) {
            // Acts at the page's last photo, number 10, and at the end of the block waits until
            // the file is back.
            const Interruption interruption(*book.book(), kPage, putBack);
            ASSERT_TRUE(lookAt(kPage));
        } else {
            ASSERT_TRUE(lookAt(kPage));
            book.provider->SetVisiblePages(kFarPage, kFarPage + 1);
            putBack();
            ASSERT_TRUE(lookAt(kPage));
        }
        const auto isBack = [&] {
            return hasColor(book.pageAt(kPage), book.width / 4, book.height / 2, BookFiles::colorOf(kPhoto));
        };
        // Nothing asks for the page again here, so it has to notice by itself that the photo is
        // back.
        EXPECT_TRUE(book.eventually(isBack)) << when;
    }
}

// Until then they draw it as far as it is there.
TEST(ProvidedPages, ShowAPhotoWholeOnceItIsCopied) {
    constexpr int32_t kPage = 4;
    // Of as many bytes below as above.
    Picture picture = plainPicture(1200, 900, kBlue);
    // Noise in the left eighth only, while the tests look at the middle, which stays blue. At x =
    // y = 10 the value is 3700, of which a byte keeps 116.
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width / 8; ++x) picture.at(x, y)[1] = static_cast<uint8_t>(x * y * 37);
    enum When { kWasAway, kWhileBookIsMade, kWhilePageIsDrawn, kWhilePageIsStopped, kWhenDropped };
    constexpr std::pair<When, const char*> kCases[] = {
        {kWasAway, "it was away"},
        {kWhileBookIsMade, "the book is made meanwhile, and a finger on the photo at its end"},
        {kWhilePageIsDrawn, "over another one while its page is drawn, which is prepared anew under a finger"},
        {kWhilePageIsStopped, "over another one while its page is drawn in two goes"},
        {kWhenDropped, "it is dropped meanwhile"},
    };
    for (const auto& [when, why] : kCases) {
        SCOPED_TRACE(why);
        std::string photo, whole;
        const auto copy = [&](size_t bytes) {
            writeFile(photo, whole.substr(0, bytes));
            // Copies may have the time of their photo, or one of another clock.
            constexpr std::chrono::years kEarlier(1);
            if (when != kWhileBookIsMade)
                last_write_time(std::filesystem::path(photo), std::filesystem::file_time_type::clock::now() - kEarlier);
        };
        const auto copyHalf = [&] { copy(whole.size() / 2); };
        ProvidedBook book({.photos = 7, .cellsFillPage = true}, [&](BookFiles& files) {
            photo = files.folder / "copied.jpg";
            writePhoto(photo, picture);
            whole = readFile(photo);
            // The dropped photo stays a file of its own. In the other cases the copy goes over
            // photo 3, which is on page 4, and its bytes have been read before the path changes.
            if (when != kWhenDropped) photo = toUtf8(files.photos[kPage - 1]);
            if (when == kWhileBookIsMade || when == kWhenDropped) copyHalf();
        });
        // Whoever looks for faces has pages drawn again, too.
        book.provider->EnableFaceDetection(false);
        if (when == kWasAway) std::filesystem::remove(photo);
        // The height is a fraction of the page: 0.25 lies in the half that is copied first, 0.75
        // in the one that comes later.
        const auto isBlue = [&](double height) {
            return hasColor(book.pageAt(kPage), book.width / 2, static_cast<int>(book.height * height), kBlue, 20);
        };
        const auto isBlueUnderFingers = [&](double height) {
            bool isBlue = false;
            book.provider->DrawEditPage(kLeftSide, [&](const EditPage& page) {
                const EditObject& object = page.objects.back();
                // Without a layer or the whole photo the answer stays false, so that eventually
                // goes on waiting.
                if (!object.layer || !object.whole) return;
                isBlue = true;
                for (const EditTexture* part : {&object.layer->picture, &object.whole}) {
                    const MBITMAP shown = part->bitmap();
                    // Rows are a pitch apart, which may be more than their pixels take, and a
                    // pixel has 4 bytes.
                    const uint8_t* const pixel = shown.plane[0] +
                                                 static_cast<int>(shown.height * height) * shown.pitch[0] +
                                                 4 * (shown.width / 2);
                    isBlue &= std::abs(pixel[0] - kBlue[0]) < 20 && std::abs(pixel[2] - kBlue[2]) < 20;
                }
            });
            return isBlue;
        };
        {
            // Ends with this block, so that the observer is gone and its thread has finished
            // before the file is touched again.
            std::optional<Interruption> meanwhile;
            if (when == kWhilePageIsDrawn || when == kWhilePageIsStopped)
                meanwhile.emplace(*book.book(), kPage, copyHalf, when == kWhilePageIsStopped);
            book.provider->SetVisiblePages(kPage - 1, kPage + 1);
            ASSERT_TRUE(book.arrives(kPage));
        }
        // The page has already been drawn without the photo, and must now be drawn again for half
        // of it.
        if (when == kWasAway) copyHalf();
        if (when != kWhenDropped) {
            ASSERT_TRUE(book.eventually([&] { return isBlue(0.25); }));
            EXPECT_FALSE(isBlue(0.75));
        }
        book.provider->PrepareEditPageData(kPage, kLeftSide);
        if (when == kWhenDropped) {
            ASSERT_TRUE(book.provider->OnDragDrop(wide(photo).c_str(), 100, 100, kPage));
        }
        ASSERT_TRUE(book.eventually([&] { return isBlueUnderFingers(0.25); }));
        EXPECT_FALSE(isBlueUnderFingers(0.75));

        if (when == kWhileBookIsMade || when == kWhilePageIsDrawn) {
            ASSERT_TRUE(book.provider->OnMultiTouchBegin(kPage, 100, 100, kPage, 100, 100));
        }
        if (when == kWhilePageIsDrawn) {
            book.provider->PrepareEditPageData(kPage, kLeftSide);
            // Waits until the upper half is back under the finger, so that the rest of the file
            // arrives only after the page was prepared anew.
            ASSERT_TRUE(book.eventually([&] { return isBlueUnderFingers(0.25); }));
        }
        copy(whole.size());
        // The page may be drawn before anybody looks at the file.
        if (when == kWhenDropped) book.provider->InvalidatePage(kPage);
        // The page must become whole while the finger is still down. What is under the fingers is
        // asked for only after they are lifted.
        EXPECT_TRUE(book.eventually([&] { return isBlue(0.75); }));
        book.provider->OnMultiTouchEnd();
        EXPECT_TRUE(book.eventually([&] { return isBlueUnderFingers(0.75); }));
    }
}

TEST(ProvidedPages, BringTheCoverFile) {
    // A lay-flat book without photos has no first photo to save, yet must bring a file too.
    for (const auto& [kind, photos] :
         {std::pair(BookKind::Printed, 7), {BookKind::Hard, 7}, {BookKind::LayFlat, 7}, {BookKind::LayFlat, 0}}) {
        SCOPED_TRACE(testing::Message() << static_cast<int>(kind) << ", " << photos << " photos");
        ProvidedBook book({.kind = kind, .photos = photos, .cellsFillPage = true});
        // The emoji takes two units in UTF-16, so the path arrives only if it is converted as a
        // pair.
        const std::string cover = book.folder / "the \U0001F600 cover.jpg";
        const auto prepared = [&] { return !book.provider->IsPrepareCache(); };
        const auto exists = [&] { return std::filesystem::exists(cover); };
        book.provider->SetCoverName(cover.c_str());
        book.provider->SetVisiblePages(0, 1);
        ASSERT_TRUE(book.eventually(prepared));
        ASSERT_TRUE(exists());
        const Picture front = readPhoto(cover);
        // JPEG changes colours a little, hence a distance instead of equality. A lay-flat book is
        // left out, since its file is made from the photo and not from the page.
        if (kind != BookKind::LayFlat) {
            EXPECT_LT(meanDistance(front, book.pageAt(0)), 2);
        }

        // One that is there is the application's own, until the page changes.
        writeFile(cover, "mine");
        book.show(book.book());
        book.provider->SetVisiblePages(0, 1);
        ASSERT_TRUE(book.eventually(prepared));
        EXPECT_EQ(readFile(cover), "mine");
        book.provider->InvalidatePage(0);
        // Asked without waiting: the old file may be gone or already replaced, but must not be
        // there any more as it was.
        EXPECT_FALSE(exists() && readFile(cover) == "mine");
        ASSERT_TRUE(book.eventually(exists));
        EXPECT_EQ(readPhoto(cover), front);
    }
}

#endif

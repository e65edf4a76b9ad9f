// Two albums at the same time, as when a preview stands over a book: each gives what it gives alone.

#include "jni/project_lock.h"
#include "jni/test_album.h"

#ifdef ZEL_SCREEN

#include <gtest/gtest.h>

#include <random>

namespace {

// The photos and book files of one album. Its five photos are numbered from `firstPhoto`, so 0
// gives 0.jpg to 4.jpg and 100 gives 100.jpg to 104.jpg, and no file name is common to both
// albums.
struct Shop {
    Shop(BookSetup setup, int firstPhoto) : files(std::move(setup)), firstPhoto(firstPhoto) {
        for (int photo = firstPhoto; photo < firstPhoto + 5; ++photo)
            photos.push_back(files.addPhoto(std::to_string(photo) + ".jpg", photo));
    }

    const BookFiles files;
    const int firstPhoto;
    std::vector<CQuvStringW> photos;
};

// An album on a screen of its own, made and ended twice, one step after another. It writes down what its steps give.
class Life {
public:
    // The surface is let go at once, because a GL context can be current on only one thread at a
    // time and the steps may run on another thread than this constructor.
    explicit Life(const Shop& shop) : m_shop(shop), m_files(shop.files) { m_surface.letGo(); }

    bool isOver() const { return m_next == std::size(kSteps); }
    // Must not be called once isOver() is true, as it would read past the end of kSteps. No
    // context stays current between steps, so another Life can take its turn on the same thread.
    void step() {
        m_surface.makeCurrent();
        (this->*kSteps[m_next++])();
        m_surface.letGo();
    }
    const std::vector<std::string>& given() const { return m_given; }

private:
    void start() {
        m_album = makeShared<CDodiv>(wide(m_files.catalogFile()), wide(m_files.moduleFile()),
                                     wide(m_files.materialFile()), u"");
    }
    void setUp() {
        m_album->SetContentPath(wide(m_files.folder.path()));
        m_album->LoadThemes(wide(m_files.productsFile()));
        m_album->SetFiles(m_shop.photos);
        m_album->SurfaceCreated();
        m_album->SurfaceChanged(m_surface.width(), m_surface.height());
        m_album->SetDisplayArea(0, 0, m_surface.width(), m_surface.height());
    }
    void create() { note("created", m_album->CreateBook(wide(m_files.templateFile()), nullptr)); }
    // Draws until the third photo's colour is seen a quarter of the way across and halfway down,
    // or two minutes have passed. Waiting for the colour instead of a number of frames keeps slow
    // loading out of the notes.
    void look() {
        m_album->SeekTo(4);
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
        const auto isThere = [&] {
            m_album->DrawFrame();
            return hasColor(shown(m_surface), 80, 100, BookFiles::colorOf(m_shop.firstPhoto + 2));
        };
        while (!isThere() && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        // Draws once more and writes the bool as a number: "looks right 1", or "looks right 0"
        // after a timeout.
        note("looks right", isThere());
    }
    void addPage() { note("added", m_album->InsertBlankPage(5)); }
    void save() { m_album->SaveAs(wide(savedFile())); }
    void reload() { note("reloaded", m_album->ReloadBook(wide(m_files.templateFile()), wide(savedFile()), nullptr)); }
    void share() {
        const std::string target = m_files.folder / "share.jpg", work = m_files.folder / "work";
        // The second share of a Life finds this folder already there, which create_directory
        // accepts without an error.
        std::filesystem::create_directory(work);
        writePhoto(target, plainPicture(32, 32, kGrey));
        note("shared", m_album->CreateShareFile(target.c_str(), work.c_str(), 80, kShare320, nullptr, nullptr, nullptr,
                                                toUtf8(m_shop.photos[0]).c_str(), {}));
        // Sorted by name, since a directory is listed in no particular order and the notes are
        // compared line by line. The hashes need to agree only within one run of the program,
        // because both sides are computed in it.
        std::map<std::string, size_t> pictures;
        for (const auto& entry : std::filesystem::directory_iterator(work))
            pictures[entry.path().filename()] = std::hash<std::string>()(readFile(entry.path()));
        for (const auto& [name, picture] : pictures) note(name, picture);
    }
    // Runs inside step(), so the context is still current while the album lets go of its GL
    // objects. One more frame is asked for after doExitGL, while the album still exists.
    void end() {
        m_album->doExitGL();
        m_album->DrawFrame();
        m_album.reset();
    }

    std::string savedFile() const { return m_files.folder / "saved.qrv"; }
    template <class Value>
    void note(const std::string& what, Value value) {
        m_given.push_back(what + " " + std::to_string(value));
    }

    // The order matters: `start` must come before whatever uses the album, `save` before the
    // `reload` that reads its file, and `end` before the second `start`. The second album opens
    // the saved book first and creates a new one later.
    static constexpr void (Life::*kSteps[])() = {&Life::start,   &Life::setUp,  &Life::create, &Life::look,
                                                 &Life::addPage, &Life::save,   &Life::share,  &Life::end,
                                                 &Life::start,   &Life::setUp,  &Life::reload, &Life::look,
                                                 &Life::share,   &Life::create, &Life::look,   &Life::end};

    // Only borrowed, so the Shop must outlive the Life. Two Lives of one Shop must not overlap,
    // since both write saved.qrv, share.jpg and the work folder.
    const Shop& m_shop;
    const BookFiles& m_files;
    Surface m_surface{320, 200};
    std::shared_ptr<CDodiv> m_album;
    size_t m_next = 0;
    std::vector<std::string> m_given;
};

}  // namespace

// Each album first runs alone to get the expected notes. Then both run step by step in six mixed
// orders on one thread, and three times on two threads, and must give the same notes.
TEST(TwoAlbums, GiveWhatEachGivesAlone) {
    const Shop printed(plainAlbum(BookKind::Printed, 0), 0), layFlat(plainAlbum(BookKind::LayFlat, 0), 100);
    // Without it a new page stays empty, whatever the other album could put there.
    std::filesystem::remove(layFlat.files.materialFile());
    const auto alone = [](const Shop& shop) {
        Life life(shop);
        while (!life.isOver()) life.step();
        return life.given();
    };
    const std::vector<std::string> printedAlone = alone(printed), layFlatAlone = alone(layFlat);

    for (uint32_t order = 1; order <= 6; ++order) {
        SCOPED_TRACE(order);
        // The seed is the number in the trace, so a failing order can be repeated. Counting starts
        // at 1 because this generator treats a seed of 0 like 1.
        std::minstd_rand random(order);
        Life one(printed), other(layFlat);
        while (!one.isOver() || !other.isOver()) {
            // Whoever is not over goes on alone; otherwise the random number decides. With seed 1
            // the first number is 48271, 48271 / 7 is 6895, which is odd, so `other` begins.
            Life& next = one.isOver() || (!other.isOver() && random() / 7 % 2) ? other : one;
            next.step();
        }
        EXPECT_EQ(one.given(), printedAlone);
        EXPECT_EQ(other.given(), layFlatAlone);
    }
    for (int round = 0; round < 3; ++round) {
        SCOPED_TRACE("at the same time");
        Life one(printed), other(layFlat);
        std::thread beside([&] {
            while (!other.isOver()) other.step();
        });
        while (!one.isOver()) one.step();
        // The notes of `other` may be read only after this, as its thread adds to them until then.
        beside.join();
        EXPECT_EQ(one.given(), printedAlone);
        EXPECT_EQ(other.given(), layFlatAlone);
    }
}

// A preview may be made while the book is shared, or while its photos are searched for faces.
TEST(TwoAlbums, MayBeUsedInsideEachOthersCalls) {
    // Uses a second album from inside the calls that the first one makes to its listeners.
    struct Caller : IAlbumListener, IFaceListener {
        void notify(DodivEventCode code, int32_t, int32_t, const char16_t*) override {
            if (code == kEventShareProgress) use();
        }
        bool DetectFaces(const char16_t*, const __tag_rect**, int32_t*) override {
            use();
            return false;
        }
        Result AddFaceInfo(const char16_t*, const __tag_rect*, int32_t) override { return kOk; }
        bool IsFacesDetectDone(const char16_t*) override { return true; }
        void use() {
            // Held over all the calls below, so that uses from two threads cannot mix: the page
            // has to go into the book that was just created.
            const ProjectGuard oneAtATime;
            EXPECT_EQ(other.create(), 10);
            EXPECT_EQ(other.album->InsertBlankPage(3), 1);
            EXPECT_EQ(other.album->GetUserPhotoCount(), 5);
            ++used;
        }
        TestAlbum other{plainAlbum(BookKind::LayFlat, 5)};
        std::atomic<int> used = 0;
    };
    TestAlbum book(plainAlbum(BookKind::Printed, 4));
    const auto caller = std::make_shared<Caller>();
    // Both are set before create(), so that whatever it starts can already reach the caller.
    book.album->SetFaceDetectListener(caller);
    book.album->SetListener(caller);
    const int32_t pages = book.create();
    const std::string target = book.folder / "share.jpg", work = book.folder / "work";
    std::filesystem::create_directory(work);
    writePhoto(target, plainPicture(32, 32, kGrey));
    EXPECT_EQ(book.album->CreateShareFile(target.c_str(), work.c_str(), 80, kShare320, nullptr, nullptr, nullptr,
                                          nullptr, {}),
              kOk);
    // Share progress is taken to account for at most one use per page, so only a higher count
    // shows that the face search called too.
    EXPECT_GT(caller->used, pages) << "also for faces";
    // Still its own four photos, not the five of the other album.
    EXPECT_EQ(book.album->GetUserPhotoCount(), 4);
}

// An application has one folder for what it sends.
TEST(TwoAlbums, ShareOneAfterTheOtherFromOneFolder) {
    struct Other : IAlbumListener {
        void notify(DodivEventCode code, int32_t, int32_t, const char16_t*) override {
            if (code != kEventShareProgress) return;
            // This runs in the middle of the first share, so a second one into the same folder has
            // to be turned away.
            EXPECT_EQ(share(album, "other.jpg"), kNotReady);
        }
        Result share(TestAlbum& from, const std::string& name) const {
            const std::string target = folder / name;
            writePhoto(target, plainPicture(32, 32, kGrey));
            return from.album->CreateShareFile(target.c_str(), work.c_str(), 80, kShare320, nullptr, nullptr, nullptr,
                                               nullptr, {});
        }
        // Has to stay above `work`, which is built from it: members are initialized in the order
        // of their declaration.
        const TestFolder folder;
        const std::string work = folder / "work";
        TestAlbum album{plainAlbum(BookKind::Printed, 4)};
    };
    const auto other = std::make_shared<Other>();
    std::filesystem::create_directory(other->work);
    other->album.create();
    TestAlbum book(plainAlbum(BookKind::Printed, 12));
    book.create();
    book.album->SetListener(other);
    EXPECT_EQ(other->share(book, "share.jpg"), kOk);
    // The refused attempts must not have cost the first share a page. Page 7 is looked for as
    // ScrapBook_007.jpg and page 12 as ScrapBook_012.jpg, which holds up to page 99.
    for (int page = 0; page < book.album->GetBookPageNum(); ++page)
        EXPECT_TRUE(std::filesystem::exists(other->work + (page < 10 ? "/ScrapBook_00" : "/ScrapBook_0") +
                                            std::to_string(page) + ".jpg"))
            << page;
    // Once the first share has returned, the same folder can be used again.
    EXPECT_EQ(other->share(other->album, "other.jpg"), kOk);
}

#endif

// A phone ends an application whenever it wants. Whatever was being written then, no book and no recording is lost.
#if defined(ZEL_ORACLES) && !defined(__SANITIZE_ADDRESS__)

#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/inotify.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>

#include "demo/test_share.h"
#include "jni/album.h"
#include "jni/worker.h"

namespace fs = std::filesystem;

namespace {

// The numbers must differ, since the count of photos tells the old book from the new one.
constexpr int kOldPhotos = 3, kPhotos = 4;
constexpr char kFolderVariable[] = "BOOK_FOLDER";
constexpr char kRecording[] = "A recording that exists only once";
const std::string kTemplate = std::string(ZEL_THEME) + "/printed/printed.prj";

std::shared_ptr<CDodiv> newAlbum() {
    const auto album = makeShared<CDodiv>(wide(ZEL_THEME "/catalog.xml"), wide(ZEL_THEME "/module.xml"),
                                          wide(ZEL_THEME "/material.prj"), u"");
    album->SetContentPath(wide(ZEL_THEME));
    album->LoadThemes(wide(ZEL_THEME "/products.xml"));
    album->enableFaceDetection(false);
    return album;
}

// The photos that a saved book has; -1 when it does not load.
int photosIn(const std::string& project) {
    // A new album has nothing from earlier books, so the count comes from the project file alone.
    const auto album = newAlbum();
    return album->ReloadBook(wide(kTemplate), wide(project), "") > 0 ? album->GetUserPhotoCount() : -1;
}

// Runs the writer below in a process of its own.
pid_t startWriter(const std::string& folder) {
    // The child gets the folder through the environment, so this must come before the spawn.
    setenv(kFolderVariable, folder.c_str(), 1);
    // The child is this same test program. The filter fits Book.DISABLED_Writer but not the tests
    // of KilledWriter, whose full names do not end in Writer, so the child cannot start writers of
    // its own.
    std::string program = fs::read_symlink("/proc/self/exe"), filter = "--gtest_filter=*Writer",
                disabled = "--gtest_also_run_disabled_tests", brief = "--gtest_brief=1";
    char* const arguments[] = {program.data(), filter.data(), disabled.data(), brief.data(), nullptr};
    pid_t child = 0;
    EXPECT_EQ(posix_spawn(&child, program.c_str(), nullptr, nullptr, arguments, environ), 0);
    return child;
}

// Gives the raw status of waitpid, not the exit code: it is 0 only after a normal exit with 0, and
// not 0 after a kill. It also reaps the child, so call it once for each.
int exitOf(pid_t child) {
    int status = 0;
    waitpid(child, &status, 0);
    return status;
}

// What a reader of folders notices. A run of writes to one file counts once.
class Changes {
public:
    // inotify does not look into subfolders, so each folder has to be named.
    explicit Changes(const std::vector<std::string>& folders) {
        for (const std::string& folder : folders)
            inotify_add_watch(m_notify, folder.c_str(), IN_CREATE | IN_MODIFY | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE);
    }
    ~Changes() { close(m_notify); }
    // A copy would close the same descriptor a second time.
    Changes(const Changes&) = delete;
    Changes& operator=(const Changes&) = delete;

    // False when the process ended before.
    bool await(int count, pid_t child) {
        alignas(inotify_event) char buffer[4096];
        // Counts down to the wanted change. The name of the file last written to is kept across
        // reads, as a run of writes may be spread over several.
        for (std::string last; count > 0;) {
            pollfd waiting = {m_notify, POLLIN, 0};
            // Only when no event has come for 5 ms is the child looked at, so the changes of a
            // child that has just ended are still counted first.
            if (poll(&waiting, 1, 5) == 0) {
                siginfo_t ended = {};
                // WNOWAIT leaves an ended child unreaped, so its number stays taken until the
                // caller has sent its kill and called exitOf. Without an ended child si_pid stays
                // 0.
                waitid(P_PID, static_cast<id_t>(child), &ended, WEXITED | WNOHANG | WNOWAIT);
                if (ended.si_pid == child) return false;
                continue;
            }
            const ssize_t size = read(m_notify, buffer, sizeof buffer);
            // One read may bring several events, each followed by a name of event->len bytes.
            for (ssize_t at = 0; at < size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
                const std::string write = event->mask & IN_MODIFY ? event->name : "";
                // Two writes to a, its closing and another write to a make 3 changes: the second
                // write repeats the first, but the closing empties the remembered name, so the
                // last write counts again.
                count -= write.empty() || write != last;
                last = write;
                at += static_cast<ssize_t>(sizeof *event + event->len);
            }
        }
        return true;
    }

private:
    // Opened before the body of the constructor, which adds the watches to it.
    const int m_notify = inotify_init1(IN_CLOEXEC);
};

// The folder old keeps the state before the writer, and work is the copy that the writer changes.
// The constructor lets one writer run to its end, and its results are what later rounds are
// compared with.
class KilledWriter : public testing::Test {
protected:
    KilledWriter() {
        std::vector<CQuvStringW> photos;
        for (int photo = 0; photo < kPhotos; ++photo) {
            const std::string path = folder / ("photo" + std::to_string(photo) + ".jpg");
            writePhoto(path, noisePicture(300, 200, photo));
            photos.push_back(wide(path));
        }
        fs::create_directories(old + "/pages");
        const auto album = newAlbum();
        // The first three photos make the book that is already saved. All four make opened.prj,
        // which the writer loads and saves over book.prj.
        album->SetFiles({photos.begin(), photos.begin() + kOldPhotos});
        EXPECT_GT(album->CreateBook(wide(kTemplate), ""), 0);
        album->SaveAs(wide(old + "/book.prj"));
        album->SetFiles(photos);
        EXPECT_GT(album->CreateBook(wide(kTemplate), ""), 0);
        album->SaveAs(wide(old + "/opened.prj"));
        writePhoto(old + "/thumbnail.jpg", plainPicture(320, 320, kGreen));
        writePhoto(old + "/share.jpg", plainPicture(320, 320, kGreen));
        writeFile(old + "/recording.aac", kRecording);

        reset();
        EXPECT_EQ(exitOf(startWriter(work)), 0);
        done = filesIn(work);
        pages = filesIn(work + "/pages");
        EXPECT_EQ(sharedFiles(work + "/share.jpg"), pages);
        EXPECT_EQ(pages["sound_2.aac"], kRecording);
        // The recording has moved into the pages, so from then on the copy there is the only one.
        EXPECT_FALSE(done.contains("recording.aac"));
    }

    void reset() const {
        fs::remove_all(work);
        fs::copy(old, work, fs::copy_options::recursive);
    }

    void expectNothingLost() {
        const Files before = filesIn(old);
        Files now = filesIn(work);
        // Either the old or the new bytes must be there in full. A missing file reads as empty
        // here and fails as well.
        for (const char* name : {"thumbnail.jpg", "share.jpg"})
            EXPECT_TRUE(now[name] == before.at(name) || now[name] == done[name]) << name;
        // A project that is not the old one byte for byte must load with all four photos; a
        // half-written one would give -1 or another count.
        EXPECT_EQ(photosIn(work + "/book.prj"), now["book.prj"] == before.at("book.prj") ? kOldPhotos : kPhotos);
        // Once the recording has left its place, the share file must already hold it.
        if (!now.contains("recording.aac")) {
            EXPECT_EQ(sharedFiles(work + "/share.jpg")["sound_2.aac"], kRecording);
        }
        // An application starts with a fresh share file, and has made no new recording.
        fs::copy_file(old + "/share.jpg", work + "/share.jpg", fs::copy_options::overwrite_existing);
        writeFile(work + "/recording.aac", kRecording);
        // Whatever the killed writer left behind may not disturb the next one, which has to end
        // well and give the same pages.
        EXPECT_EQ(exitOf(startWriter(work)), 0);
        EXPECT_EQ(sharedFiles(work + "/share.jpg"), pages);
    }

    // In memory, since no kill tells whether a disk was waited for.
    const TestFolder folder{"/dev/shm"};
    const std::string old = folder / "old", work = folder / "work";
    Files done, pages;
};

}  // namespace

// Runs only in the process that startWriter makes; its prefix keeps it out of ordinary runs. It
// replaces the book, the thumbnail and the share file in turn, and the last step also takes in the
// recording.
TEST(Book, DISABLED_Writer) {
    const char* folder = getenv(kFolderVariable);
    ASSERT_TRUE(folder);
    const std::string in = std::string(folder) + "/";
    const auto album = newAlbum();
    ASSERT_GT(album->ReloadBook(wide(kTemplate), wide(in + "opened.prj"), ""), 0);
    album->SaveAs(wide(in + "book.prj"));
    album->SaveThumbnail(wide(in + "thumbnail.jpg"));
    EXPECT_EQ(album->CreateShareFile((in + "share.jpg").c_str(), (in + "pages").c_str(), 90, kShare320, nullptr,
                                     nullptr, nullptr, nullptr, {{in + "recording.aac", 2, 1}}),
              kOk);
}

TEST_F(KilledWriter, LosesNothing) {
    int kills = 0;
    // Kills the writer at its first change, then at its second, and so on, until one ends before
    // the wanted change. That last round is checked too.
    for (bool killed = true; killed && !HasFailure(); ++kills) {
        SCOPED_TRACE(testing::Message() << "killed at change " << kills + 1);
        reset();
        // Set up after the reset, whose copying would count otherwise, and before the writer
        // starts, so that no change is missed.
        Changes changes({work, work + "/pages"});
        const pid_t child = startWriter(work);
        killed = changes.await(kills + 1, child);
        kill(child, SIGKILL);
        exitOf(child);
        expectNothingLost();
    }
    // Guards against a test that passes because it saw hardly any changes.
    EXPECT_GT(kills, 50);

    // Kills at changes miss the moments between them, so further rounds stop the writer at any
    // time. The fixed seed repeats the same numbers, though the waits also depend on the measured
    // time.
    std::mt19937 random(1);
    reset();
    const auto start = std::chrono::steady_clock::now();
    exitOf(startWriter(work));
    const auto whole = std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
    for (int round = 0; round < 30 && !HasFailure(); ++round) {
        // Stays below the time of a whole run: with 800000 us, the number 2000000 gives a wait of
        // 400000 us.
        const auto wait = std::chrono::microseconds(random() % whole.count());
        SCOPED_TRACE(testing::Message() << "killed after " << wait.count() << " us");
        reset();
        const pid_t child = startWriter(work);
        usleep(static_cast<useconds_t>(wait.count()));
        kill(child, SIGKILL);
        exitOf(child);
        expectNothingLost();
    }
}
#endif

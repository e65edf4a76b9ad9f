#pragma once

// An album for tests, on a folder with templates and photos, and a screen for it.

#include <atomic>
#include <chrono>
#include <mutex>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "jni/album.h"
#include "jni/face_cache.h"
#include "jni/worker.h"
#include "testing/book.h"

#ifdef ZEL_SCREEN
#include "jni/test_surface.h"
#endif

// Keeps what it hears, and counts the plain wishes to redraw.
class HeardEvents : public IAlbumListener {
public:
    void notify(DodivEventCode code, int32_t first, int32_t second, const char16_t* text) override {
        if (code == kEventRedraw) {
            ++redraws;
            return;
        }
        std::ostringstream line;
        line << std::hex << code << std::dec << " (" << first << ", " << second << ")";
        if (text) line << " " << toUtf8(text);
        const std::lock_guard guard(m_mutex);
        m_lines.push_back(line.str());
    }

    // All since the last question.
    std::vector<std::string> take() {
        const std::lock_guard guard(m_mutex);
        return std::exchange(m_lines, {});
    }

    std::atomic<int> redraws = 0;

private:
    std::mutex m_mutex;
    std::vector<std::string> m_lines;
};

// An application that finds no faces itself, and keeps those that the album found.
class FoundFaces : public IFaceListener {
public:
    bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override {
        thread_local FaceCache::Faces handedOut;
        const auto found = m_cache.find(path);
        if (!found) return false;
        handedOut = *found;
        *faces = handedOut.data();
        *count = static_cast<int32_t>(handedOut.size());
        return true;
    }
    Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) override {
        m_cache.add(path, FaceCache::Faces(faces, faces + count));
        return kOk;
    }
    bool IsFacesDetectDone(const char16_t* path) override { return m_cache.find(path).has_value(); }

private:
    FaceCache m_cache;
};

// One photo on each page and on the front cover; each fills its page, has a colour of its own, and shows by a white
// mark when it is mirrored.
inline BookSetup plainAlbum(BookKind kind = BookKind::Printed, int photos = 21) {
    return {.kind = kind, .photos = photos, .cellsFillPage = true, .markedPhotos = true};
}

class TestAlbum : public BookFiles {
public:
    explicit TestAlbum(BookSetup wanted = plainAlbum()) : BookFiles(std::move(wanted)) { start(); }

    // As Java sets an album up. An earlier one ends first.
    void start() {
        const GlNames left = album ? album->TakeNames() : GlNames();
        album.reset();
        album = makeShared<CDodiv>(wide(catalogFile()), wide(moduleFile()), wide(materialFile()), u"");
        album->SetListener(events);
        album->SetContentPath(wide(folder.path()));
        album->LoadThemes(wide(productsFile()));
        album->SetFiles(photos);
        album->ContinueAfter(left);
    }
    int32_t create(const std::string& cover = "") { return album->CreateBook(wide(templateFile()), cover.c_str()); }
    int32_t reload(const std::string& file) { return album->ReloadBook(wide(templateFile()), wide(file), ""); }

    const std::shared_ptr<HeardEvents> events = std::make_shared<HeardEvents>();
    std::shared_ptr<CDodiv> album;
};

// Makes all that moves wait for the test. Time starts anew with each of these.
class SteppedClock {
public:
    SteppedClock() {
        now() = 1000;
        g_viewClock = [] { return now().load(); };
    }
    ~SteppedClock() { g_viewClock = MGetCurTimeStamp; }
    SteppedClock(const SteppedClock&) = delete;
    SteppedClock& operator=(const SteppedClock&) = delete;

    void step(uint32_t milliseconds) { now() += milliseconds; }

private:
    static std::atomic<uint32_t>& now() {
        static std::atomic<uint32_t> time;
        return time;
    }
};

#ifdef ZEL_SCREEN

inline constexpr Rgb kGround{100, 100, 100}, kWhitePage{255, 255, 255};

// On a surface and display area of 1280 x 800, where an open book of square pages takes 1280 x 640, from y = 80.
class AlbumOnScreen : public TestAlbum {
public:
    explicit AlbumOnScreen(BookSetup wanted = plainAlbum()) : TestAlbum(std::move(wanted)) {
        EXPECT_TRUE(surface.isOpen());
        show();
    }
    ~AlbumOnScreen() {
        album->doExitGL();
        frame();
    }

    // As after each new context.
    void show() {
        album->SurfaceCreated();
        album->SurfaceChanged(surface.width(), surface.height());
        album->SetDisplayArea(0, 0, surface.width(), surface.height());
    }

    void frame() {
        album->DrawFrame();
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
    Picture picture() {
        frame();
        return shown(surface);
    }

    // Draws frames until nothing moves by itself any more.
    void endAnimation(SteppedClock& clock) {
        do {
            frame();
            clock.step(50);
        } while (album->isAnimation());
    }

    // Draws frames until the picture is as wanted; after two minutes, which only sanitizers on a busy machine come
    // near, answers the last one that was not.
    template <class Wanted>
    Picture await(Wanted wanted) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
        for (;;) {
            const Picture now = picture();
            if (wanted(now) || std::chrono::steady_clock::now() > end) return now;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    // Waits until the open book shows these two colours, the right way round. Else leaves a picture to look at.
    void expectSpread(Rgb left, Rgb right, const std::string& why = "") {
        expect([&](const Picture& now) { return showsPage(now, 0, left) && showsPage(now, 640, right); }, why);
    }
    // The same for one photo over both pages of a lay-flat book. Its mark is on the left one.
    void expectMarkedSpread(Rgb color, const std::string& why = "") {
        expect(
            [&](const Picture& now) {
                return isAt(now, 320, 400, color) && isAt(now, 960, 400, color) && isAt(now, 400, 100, kWhitePage) &&
                       isAt(now, 880, 100, color);
            },
            why);
    }
    template <class IsShown>
    void expect(IsShown isShown, const std::string& why) {
        const Picture last = await(isShown);
        if (isShown(last)) return;
        const std::string file = testing::TempDir() + "album.png";
        writePhoto(file, last);
        ADD_FAILURE() << why << ": see " << file;
    }

    // Far enough for earlier pages to be made anew: the engine keeps the pixels of the last few only.
    void leafFarOn() {
        for (int page = 10; page <= 20; page += 2) {
            album->SeekTo(page);
            expectSpread(colorOf(page - 2), colorOf(page - 1));
        }
    }

    // From the top left of the book.
    static bool isAt(const Picture& screen, int x, int y, Rgb wanted) {
        const uint8_t* const pixel = screen.at(x, 80 + y);
        for (int channel = 0; channel < 3; ++channel)
            if (std::abs(pixel[channel] - wanted[channel]) > 4) return false;
        return true;
    }
    // A photo has its white mark on the left only, and a plain page has none.
    static bool showsPage(const Picture& screen, int x, Rgb color) {
        return isAt(screen, x + 320, 400, color) && isAt(screen, x + 490, 170, color) &&
               (isAt(screen, x + 150, 170, kWhitePage) || isAt(screen, x + 150, 170, color));
    }

    Surface surface{1280, 800};
};

#endif

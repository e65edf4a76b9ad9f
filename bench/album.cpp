// The album on the screen: frames beside a plain loop that draws the same quads, and pages beside reading their photos
// at half their size.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <new>
#include <span>

#define ZEL_SCREEN
#include "bench/large_photos.h"
#include "bench/measure.h"
#include "jni/provider/test_pages.h"
#include "jni/provider/texture_store.h"
#include "jni/test_album.h"
#include "testing/fixture.h"

namespace {

// One count for each thread, so that what worker threads allocate meanwhile stays out of the
// frames' count. Plain malloc() is not seen here, only operator new.
thread_local int64_t t_allocations = 0;

}  // namespace

// Else the compiler sees that memory of `new` goes to free().
[[gnu::noinline]] void* operator new(size_t size) {
    ++t_allocations;
    void* const block = std::malloc(size);
    // Out of memory ends the process instead of throwing, so the callers never meet a null block.
    if (!block) std::abort();
    return block;
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, size_t) noexcept { std::free(block); }

namespace {

const std::string& largePhoto() {
    static const std::string photo = fixturePath("photo.jpg");
    return photo;
}

// The buffer lives outside the lambda, so all seven runs share it. The result is the yardstick for
// the cover and the thumbnails.
double oneDecode() {
    std::vector<unsigned char> pixels;
    return bestOf(7, [&] { decodeHalf(largePhoto(), pixels); });
}

// No photos of its own: the callers add large ones with takeLargePhotos().
BookSetup largeSetup(int maxPages = 200) { return {.photos = 0, .maxPages = maxPages, .cellsFillPage = true}; }

void takeLargePhotos(BookFiles& files, int count) {
    for (const std::string& name : namesOf(largePhoto(), files.folder, count)) files.photos.push_back(wide(name));
}

// The value below which the given part of the times lies, without a full sort. The place is
// rounded down: of 200 times, 0.5 gives place 99 and 0.99 gives place 197. It reorders times,
// which must not be empty, since size() - 1 would wrap around.
double at(std::vector<double>& times, double part) {
    const auto place = times.begin() + static_cast<ptrdiff_t>(part * static_cast<double>(times.size() - 1));
    std::nth_element(times.begin(), place, times.end());
    return *place;
}

// --- Frames. One core draws them, on the thread that asks, so that its own time tells their cost on a busy machine,
// too. What is left out are waits, which are counted.

template <class Work>
double threadMilliseconds(Work&& work) {
    const auto now = [] {
        // This clock stands still while the thread sleeps or another one has its core.
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
    };
    const double start = now();
    work();
    return now() - start;
}

// Counts voluntary context switches, where the thread gave up its core to wait. Being pushed off
// the core by the scheduler is not among them. It is a running total, so callers take the
// difference of two calls.
long waitsOfThread() {
    rusage used = {};
    getrusage(RUSAGE_THREAD, &used);
    return used.ru_nvcsw;
}

// The quads of a turn from the fourth position after a quarter of its time, straight on the screen.
class PlainTurn {
public:
    PlainTurn() {
        const auto shader = [](GLenum type, const char* source) {
            const GLuint made = glCreateShader(type);
            glShaderSource(made, 1, &source, nullptr);
            glCompileShader(made);
            return made;
        };
        m_program = glCreateProgram();
        glAttachShader(m_program, shader(GL_VERTEX_SHADER,
                                         "attribute vec3 place; attribute vec2 from; varying vec2 at;"
                                         "void main() { gl_Position = vec4(place, 1.0); at = from; }"));
        glAttachShader(m_program, shader(GL_FRAGMENT_SHADER,
                                         "precision mediump float; varying vec2 at;"
                                         "uniform sampler2D picture;"
                                         "void main() { gl_FragColor = texture2D(picture, at); }"));
        // Locations take effect only when the program is linked, so they are bound before it.
        // quad() relies on 0 for places and 1 for texture coordinates.
        glBindAttribLocation(m_program, 0, "place");
        glBindAttribLocation(m_program, 1, "from");
        glLinkProgram(m_program);
        for (const auto& [texture, side, format] : {std::tuple(&m_white, 32, GL_RGB),
                                                    {&m_left, 640, GL_RGB},
                                                    {&m_right, 640, GL_RGB},
                                                    {&m_turning, 640, GL_RGB},
                                                    {&m_shadow, 10, GL_RGBA}}) {
            // Four bytes for each texel serve both formats: at a side of 640 that is 1,638,400
            // bytes, of which GL_RGB needs three quarters.
            const std::vector<uint8_t> pixels(static_cast<size_t>(4 * side * side), 40);
            uploadTexture(*texture, format, side, side, pixels.data());
        }
    }

    void draw() const {
        glUseProgram(m_program);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        // Each white page lies at depth 0.6 and its picture at 0.2, nearer to the eye, so the
        // picture wins over the same area.
        quad(m_white, 0, 640, 0, 0.6f);
        quad(m_left, 0, 640, 0, 0.2f);
        quad(m_white, 640, 1280, 0, 0.6f);
        quad(m_right, 640, 1280, 0, 0.2f);
        // The negative drop lifts the right edge: -204 / 400 = -0.51, so that edge runs from -0.29
        // to 1.31, past the top of the screen. Column 1133 becomes 0.77.
        quad(m_turning, 640, 1133, -204, 0);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        // The shadow has depth 0 like the turning page, and under the default depth function equal
        // depth fails. Without the test it blends over what is there, which is also why it comes
        // last.
        glDisable(GL_DEPTH_TEST);
        quad(m_shadow, 632, 648, 0, 0);
        glEnable(GL_DEPTH_TEST);
        glDisable(GL_BLEND);
    }

private:
    // From pixel columns, with the right edge moved down.
    static void quad(GLuint texture, float left, float right, float drop, float depth) {
        // Half the screen is 640 columns by 400 rows, which are one unit each in clip space:
        // column 640 becomes 0 and column 1280 becomes 1.
        const float x0 = left / 640 - 1, x1 = right / 640 - 1, bottom = -0.8f, top = 0.8f, down = drop / 400;
        const float places[] = {x0, bottom, depth, x1, bottom - down, depth, x0, top, depth, x1, top - down, depth};
        // In the order of the corners in places: bottom left, bottom right, top left, top right.
        // The first row of a texture lands at the top.
        constexpr float kFrom[] = {0, 1, 1, 1, 0, 0, 1, 0};
        glBindTexture(GL_TEXTURE_2D, texture);
        // Both arrays are read from the program's own memory, which needs no buffer bound to
        // GL_ARRAY_BUFFER. glDrawArrays reads them before places goes out of scope.
        glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, places);
        glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, 0, kFrom);
        glEnableVertexAttribArray(0);
        glEnableVertexAttribArray(1);
        glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    }

    GLuint m_program = 0, m_white = 0, m_left = 0, m_right = 0, m_turning = 0, m_shadow = 0;
};

double frameTime(AlbumOnScreen& book) {
    return threadMilliseconds([&] {
        book.album->DrawFrame();
        // GL may queue commands and return at once. Waiting for them here brings their cost into
        // the measured time.
        glFinish();
    });
}

// Both are drawn in turns. Answers the plain loop's median.
double compareTurnFrames() {
    AlbumOnScreen book;
    SteppedClock clock;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
    const PlainTurn plain;
    book.album->SeekToNext();
    book.frame();
    // The clock is stepped once and not in the loop below, so every measured frame shows the same
    // moment of the turn, the one that PlainTurn imitates.
    clock.step(175);
    std::vector<double> ours, theirs;
    // Taking turns spreads a slow spell of the machine over both lists instead of one.
    for (int frame = 0; frame < 200; ++frame) {
        ours.push_back(frameTime(book));
        theirs.push_back(threadMilliseconds([&] {
            plain.draw();
            glFinish();
        }));
    }
    const double loop = at(theirs, 0.5);
    report("a frame of a turn, median", "a plain loop", {at(ours, 0.5), loop}, 1.15);
    return loop;
}

void countAllocations() {
    AlbumOnScreen book;
    // The test's own listener keeps what it hears.
    book.album->SetListener(nullptr);
    book.album->Reset();
    book.show();
    SteppedClock clock;
    book.create();
    book.album->SeekTo(4);
    book.expectSpread(BookFiles::colorOf(2), BookFiles::colorOf(3));
    int64_t count = 0;
    // Only what DrawFrame() allocates on this thread is added. Whatever before() does, such as
    // scrolling, happens ahead of the first reading and is left out.
    const auto draw = [&](int frames, const auto& before) {
        for (int frame = 0; frame < frames; ++frame) {
            before();
            const int64_t start = t_allocations;
            book.album->DrawFrame();
            count += t_allocations - start;
            clock.step(16);
        }
    };
    const auto show = [&](const char* what) {
        // Takes the count and sets it back to 0 for the next row. Against one with a limit of 0.5,
        // even a single allocation is too many.
        report(what, "one", {static_cast<double>(std::exchange(count, 0)), 1, ""}, 0.5);
    };
    draw(50, [] {});
    show("allocations in 50 resting frames");
    // 50 frames of 16 ms give each turn 800 ms, and four turns make the 200 frames of the row.
    for (int turn = 0; turn < 4; ++turn) {
        book.album->SeekToNext();
        draw(50, [] {});
    }
    show("allocations in 200 frames with 4 turns");
    book.album->EnterMultiPage();
    // These frames let the change to the grid pass. What they allocate is thrown away by the reset
    // that follows.
    draw(20, [] {});
    count = 0;
    // 50 frames one way and 50 back, each with a fresh scroll step before it.
    for (const float direction : {30.f, -30.f})
        draw(50, [&] { book.album->OnScroll(kGestureMove, 600, 400, 600, 400, 0, direction); });
    show("allocations in 100 frames that scroll the grid");
}

// --- Books of large photos

void showCover(double decode) {
    // The fastest of three runs counts, each with a new book, so that no run profits from pages an
    // earlier one has drawn.
    double best = 1e9;
    for (int run = 0; run < 3; ++run) {
        AlbumOnScreen book(largeSetup());
        takeLargePhotos(book, 60);
        book.album->SetFiles(book.photos);
        // A frame ahead of the clock keeps the first setup of the drawing out of the time.
        book.frame();
        best = std::min(best, milliseconds([&] {
                            book.create();
                            // The cover counts as there once the first channel in the middle of
                            // the right half is no longer 100. The check repeats with pauses of 1
                            // ms, so the time can be too long by about one round.
                            const auto isCover = [](const Picture& now) { return now.at(960, 400)[0] != 100; };
                            while (!isCover(book.picture())) std::this_thread::sleep_for(std::chrono::milliseconds(1));
                        }));
    }
    report("from creating a book of 60 photos to its cover", "reading a photo", {best, decode}, 5);
}

// Looks at a single pixel in the middle row, all three channels. Callers pass 320 and 960, the
// middles of the left and right page.
bool isWhite(const Picture& screen, int x) {
    return std::ranges::all_of(std::span(screen.at(x, 400), 3), [](uint8_t level) { return level == 255; });
}

// Both pages must have something other than white, and the right one something other than level
// 100 too.
bool showsPhotos(const Picture& screen) {
    return screen.at(960, 400)[0] != 100 && !isWhite(screen, 320) && !isWhite(screen, 960);
}

// Turns pages at real speed, with no stepped clock, so pages are drawn in the background meanwhile
// and the number of frames depends on the machine.
void turnThrough(double loop) {
    AlbumOnScreen book(largeSetup());
    takeLargePhotos(book, 60);
    book.album->SetFiles(book.photos);
    book.create();
    book.album->SeekTo(4);
    book.await(showsPhotos);
    std::vector<double> frames;
    int white = 0;
    long waits = 0;
    for (int turn = 0; turn < 20; ++turn) {
        book.album->SeekToNext();
        // Subtracting the total before a turn and adding the one after it sums up the turns alone.
        // Reading the screen afterwards may wait and is not counted.
        waits -= waitsOfThread();
        while (book.album->isAnimation()) frames.push_back(frameTime(book));
        waits += waitsOfThread();
        const Picture now = book.picture();
        // Each turn adds 0, 1 or 2.
        white += isWhite(now, 320) + isWhite(now, 960);
    }
    report("the same while pages are drawn, 99th percentile", "a plain loop", {at(frames, 0.99), loop}, 2);
    // The allowance grows with the frames: 1500 of them may wait 15 times.
    report("how often these frames waited for another thread", "one in a hundred",
           {static_cast<double>(waits), static_cast<double>(frames.size()) / 100, ""}, 1);
    report("white pages after 20 turns, one straight after another", "one", {static_cast<double>(white), 1, ""}, 0.5);
}

void drawThumbnails(double decode) {
    constexpr int kPages = 160;
    ProvidedBook book(largeSetup(), [](BookFiles& files) { takeLargePhotos(files, kPages); });
    const int count = book.provider->GetPageNum();
    book.provider->setProviderMode(kProviderThumbnails);
    std::vector<double> waits;
    // The time for all thumbnails together, divided by the number of photos below: 8000 ms would
    // be 50 ms for each.
    const double all = milliseconds([&] {
        book.provider->SetThumbnailVisiblePages(0, 18);
        const auto areThere = [&] {
            // Takes the project's guard and gives it back at once, as a stand-still of the book
            // would show here. Each poll adds one sample, and the guard is free again before the
            // textures are asked for.
            waits.push_back(milliseconds([] { const ProjectGuard guard; }));
            // The first two and the last two pages are left out of the check.
            for (int page = 2; page < count - 2; ++page)
                if (!book.provider->GetThumbnailTexture(page, 0)) return false;
            return true;
        };
        if (!book.eventually(areThere)) std::puts("the thumbnails don't arrive");
    });
    report("a thumbnail, in a book of 160 pages", "reading its photo", {all / kPages, decode}, 1.2);
    report("how long a save waits for the book meanwhile, median", "a thumbnail", {at(waits, 0.5), all / kPages}, 1);
}

// --- Waiting, on the thread that fingers are on. The calls of one kind share a row, which names the one that took
// longest.

struct Call {
    const char* name;
    std::function<void(CDodiv&)> make;
    // In milliseconds, the worst over all rounds of one run.
    double longest = 0;
};

std::vector<Call> questions() {
    return {
        {"getPos", [](CDodiv& album) { album.GetPos(); }},
        {"isAnimation", [](CDodiv& album) { album.isAnimation(); }},
        {"getState", [](CDodiv& album) { album.GetState(); }},
        {"getBookPageNum", [](CDodiv& album) { album.GetBookPageNum(); }},
        {"getUserPhotoCount", [](CDodiv& album) { album.GetUserPhotoCount(); }},
        {"getUserTextCount", [](CDodiv& album) { album.GetUserTextCount(); }},
        {"getName",
         [](CDodiv& album) {
             std::u16string name;
             album.GetName(name);
         }},
    };
}

// A finger that draws a photo to and fro, and lets it go.
std::vector<Call> touches() {
    const auto drag = [](GesturePhase phase, float step) {
        // The scroll kind and the phase travel together in the first argument. Phase and step are
        // copied into the lambda, which outlives this call.
        return [=](CDodiv& album) { album.OnScroll(kScrollObject | int32_t{phase}, 960, 400, 960, 400, step, 0); };
    };
    // The order matters: callDuring() goes through the list from front to back, so each round is
    // one complete gesture. The steps 5 and -5 cancel out, and the next round starts where this
    // one did.
    return {{"the start", drag(kGestureStart, 0)},
            {"a move", drag(kGestureMove, 5)},
            {"a move back", drag(kGestureMove, -5)},
            {"the end", drag(kGestureEnd, 0)}};
}

// Another thread makes the calls again and again while the work goes on here. Answers how long each took at worst.
template <class Work>
std::vector<Call> callDuring(CDodiv& album, std::vector<Call> calls, Work&& work) {
    // The only thing both threads touch besides the album. The list belongs to the caller thread
    // until join(), after which it can be read here.
    std::atomic<bool> done = false;
    std::thread caller([&] {
        while (!done) {
            // Keeps the maximum, so one slow round is enough to show.
            for (Call& call : calls) call.longest = std::max(call.longest, milliseconds([&] { call.make(album); }));
            // A pause between rounds, so that the calls themselves don't keep the work from its
            // locks.
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    });
    work();
    done = true;
    caller.join();
    return calls;
}

// Of three runs, the one in which the machine disturbed each call least.
template <class Run>
void reportLongest(const char* when, Run&& run) {
    // First the least of three runs for each call, then the greatest among the calls. A call that
    // took 80, 20 and 30 ms counts as 20. Runs are matched by index, so each must answer the same
    // calls in the same order.
    std::vector<Call> calls = run();
    for (int again = 0; again < 2; ++again) {
        const std::vector<Call> others = run();
        for (size_t i = 0; i < calls.size(); ++i) calls[i].longest = std::min(calls[i].longest, others[i].longest);
    }
    const Call& worst = *std::ranges::max_element(calls, {}, &Call::longest);
    report(std::string(when) + ": " + worst.name, "50 ms", {worst.longest, 50}, 1);
}

void measureWaits() {
    AlbumOnScreen book(largeSetup());
    takeLargePhotos(book, 60);
    book.album->SetFiles(book.photos);
    // Both lie in the book's own folder.
    const std::string target = book.folder / "share.jpg", work = book.folder / "work";
    std::filesystem::create_directory(work);
    reportLongest("at worst while a book is shared", [&] {
        book.album->SetFaceDetectListener(std::make_shared<FoundFaces>());
        book.create();
        // Each of the three runs starts with the large photo at the target. Without
        // overwrite_existing the second copy would throw.
        std::filesystem::copy_file(largePhoto(), target, std::filesystem::copy_options::overwrite_existing);
        return callDuring(*book.album, questions(), [&] {
            if (book.album->CreateShareFile(target.c_str(), work.c_str(), 90, kShare1024, nullptr, nullptr, nullptr,
                                            nullptr, {}) != kOk)
                std::puts("the book cannot be shared");
        });
    });
    reportLongest("at worst while pages are drawn", [&] {
        // Creates the book anew for each run, so that its pages have to be drawn again.
        book.create();
        return callDuring(*book.album, questions(), [&] {
            // 18 spreads, from page 4 to page 38, each awaited before the next one.
            for (int page = 4; page < 40; page += 2) {
                book.album->SeekTo(page);
                book.await(showsPhotos);
            }
        });
    });
    book.album->SeekTo(4);
    // Edit mode starts from a spread that is complete, so late pages don't add to its waits.
    book.await(showsPhotos);
    book.album->EntryEdit();
    for (const auto& [when, calls] :
         {std::pair("at worst in edit mode", questions()), {"at worst of a touch on a photo", touches()}})
        reportLongest(when, [&] {
            // The list is passed by value, so each run begins with longest at 0.
            return callDuring(*book.album, calls, [&] {
                for (int frame = 0; frame < 60; ++frame) book.frame();
            });
        });
    book.album->ExitEdit();
}

// --- Memory

double residentMegabytes() {
    // The second number in statm is the resident size in memory pages: 25,600 of them at 4096
    // bytes are 100 MB. If the file can't be read, the answer is 0.
    long pages = 0, resident = 0;
    if (FILE* const file = fopen("/proc/self/statm", "r")) {
        if (fscanf(file, "%ld %ld", &pages, &resident) != 2) resident = 0;
        fclose(file);
    }
    return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

double peakMegabytes() {
    rusage used = {};
    getrusage(RUSAGE_SELF, &used);
    // Linux gives this peak in kilobytes. It never falls during the life of a process.
    return static_cast<double>(used.ru_maxrss) / 1024;
}

void measureMemory() {
    constexpr int kPages = 160;
    double before = 0;
    {
        // An open surface has the graphics library loaded already, so its share is in the value
        // before and isn't charged to the book.
        const Surface surface(1280, 800);
        before = residentMegabytes();
    }
    ProvidedBook book(largeSetup(), [](BookFiles& files) { takeLargePhotos(files, kPages); });
    CDataProvider& provider = *book.provider;
    const int count = provider.GetPageNum();
    provider.SetVisiblePages(0, 1);
    if (!book.eventually([&] { return !provider.IsPrepareCache(); })) std::puts("the first pages don't arrive");
    const auto lookAtAll = [&] {
        // The grid comes first, since its thumbnails stay while pages are turned.
        provider.setProviderMode(kProviderThumbnails);
        for (int page = 2; page < count - 2; ++page) {
            // The window moves along with the page, so each thumbnail is asked for while its page
            // is visible.
            provider.SetThumbnailVisiblePages(page, page + 18);
            if (!book.eventually([&] { return provider.GetThumbnailTexture(page, 0) != 0; }))
                std::puts("a thumbnail doesn't arrive");
        }
        provider.setProviderMode(kProviderPages);
        for (int page = 0; page < count; ++page) {
            // At the ends the range reaches one page past the book: from -1 at the first page, up
            // to count at the last.
            provider.SetVisiblePages(page - 1, page + 1);
            if (!book.eventually([&] { return provider.IsTextureUploaded(page); })) std::puts("a page doesn't arrive");
        }
        return peakMegabytes() - before;
    };
    const double first = lookAtAll();
    report("peak memory of 160 pages, turned and in the grid", "200 MB", {first, 200, "MB"}, 1);
    // The peak can't be lower than in the first round, so this shows growth only: after 150 MB,
    // the second round may reach 157.5.
    report("the same after a second round", "the first one", {lookAtAll(), first, "MB"}, 1.05);
}

}  // namespace

// The fork comes before any benchmark starts threads or graphics, since a child keeps only the
// thread that forked.
int main() {
    // In a process of its own, whose peak is its own too.
    if (const pid_t child = fork(); child == 0) {
        measureMemory();
        // _exit() doesn't flush stdio, so the rows would be lost without this.
        fflush(stdout);
        _exit(0);
    } else {
        // Waits for the child, so that its work doesn't disturb the times measured next.
        waitpid(child, nullptr, 0);
    }
    // One core draws, as on the day when the limits were set.
    setenv("LP_NUM_THREADS", "0", 1);
    const double loop = compareTurnFrames();
    countAllocations();
    const double decode = oneDecode();
    turnThrough(loop);
    showCover(decode);
    drawThumbnails(decode);
    measureWaits();
}

// A whole book of 60 photos, from set-up to the share file, beside libvips and ImageMagick composing the same pages.
// One side works at a time.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <thread>

#include "bench/measure.h"
#include "bench/whole_book/pages.h"
#include "demo/test_theme.h"
#include "jni/test_album.h"

using namespace whole_book;
namespace fs = std::filesystem;

namespace {

// --- Our side

struct PageTimes : IAlbumListener {
    void notify(DodivEventCode code, int32_t done, int32_t total, const char16_t*) override {
        // The first and the last finished page split the time of CreateShareFile into its parts.
        // With a single page both moments are set by the same event.
        if (code == kEventShareProgress && done == 1) first = Clock::now();
        if (code == kEventShareProgress && done == total) last = Clock::now();
    }
    using Clock = std::chrono::steady_clock;
    Clock::time_point first, last;
};

// Makes the book once in this process and prints the time of each stage to stderr. The listener is
// set before the share file is made, or the two moments in the middle would stay unset.
int makeBook(const std::string& photos, const std::string& theme, const std::string& output, bool findFaces) {
    using Clock = PageTimes::Clock;
    const auto start = Clock::now();
    const auto album = makeShared<CDodiv>(wide(theme + "/catalog.xml"), wide(theme + "/module.xml"),
                                          wide(theme + "/material.prj"), wide(theme + "/material.prj"));
    const auto times = std::make_shared<PageTimes>();
    album->SetListener(times);
    album->enableFaceDetection(findFaces);
    album->SetFaceDetectListener(std::make_shared<FoundFaces>());
    album->SetContentPath(wide(theme));
    album->LoadThemes(wide(theme + "/products.xml"));
    std::vector<CQuvStringW> files;
    for (int i = 0; i < kPhotos; ++i) files.push_back(wide(photos + "/" + photoName(i)));
    album->SetFiles(files);
    album->CreateBook(wide(theme + "/printed/printed.prj"), nullptr);
    const auto created = Clock::now();

    const std::string target = output + ".jpg";
    // The share file starts as a copy of a plain JPEG. Later runs write to the same output, and
    // without overwrite_existing the copy would throw there.
    fs::copy_file(theme + "/demo.jpg", target, fs::copy_options::overwrite_existing);
    const Result result = album->CreateShareFile(target.c_str(), output.c_str(), kQuality, kShare1024, nullptr, nullptr,
                                                 nullptr, nullptr, {});
    const auto between = [](auto from, auto to) {
        return std::chrono::duration<double, std::milli>(to - from).count();
    };
    std::fprintf(stderr, "create %.0f, hero images and front %.0f, other pages %.0f, pack %.0f ms\n",
                 between(start, created), between(created, times->first), between(times->first, times->last),
                 between(times->last, Clock::now()));
    return result == kOk ? 0 : 1;
}

// --- All sides

// The best of several runs. What all threads took of the processors hardly depends on what else the machine does.
struct Run {
    // Infinity makes the first run win each std::min.
    static constexpr double kNever = std::numeric_limits<double>::infinity();
    double seconds = kNever, processorSeconds = kNever, megabytes = kNever;
};

// Starts a program, waits for it, and lowers each figure of best by itself, so the three may come
// from different runs. Any failure ends the whole benchmark.
void runOnce(const std::vector<std::string>& command, Run& best) {
    std::vector<char*> arguments;
    // execv takes pointers to non-const characters but doesn't change them. They point into
    // command, which outlives the call, and the list must end with a null.
    for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    int status = 0;
    rusage usage{};
    const double time = milliseconds([&] {
        const pid_t child = fork();
        if (child == 0) {
            execv(arguments[0], arguments.data());
            // Reached only when execv fails. _exit leaves without flushing the output buffers
            // copied from the parent, and 127 makes the status nonzero.
            _exit(127);
        }
        // The usage covers the child and the children it has waited for, so the convert processes
        // that the ImageMagick program starts are counted too: their processor times add up, and
        // the memory is that of the largest process.
        wait4(child, &status, 0, &usage);
    });
    if (status != 0) {
        std::printf("%s failed\n", command[0].c_str());
        std::exit(1);
    }
    const auto secondsOf = [](const timeval& part) { return double(part.tv_sec) + 1e-6 * double(part.tv_usec); };
    best.seconds = std::min(best.seconds, time / 1000);
    best.processorSeconds = std::min(best.processorSeconds, secondsOf(usage.ru_utime) + secondsOf(usage.ru_stime));
    // Linux gives ru_maxrss in KB.
    best.megabytes = std::min(best.megabytes, double(usage.ru_maxrss) / 1024);
}

// Both shrunk to 64 x 64.
double difference(const Picture& a, const Picture& b) {
    constexpr int kCells = 64, kCell = kSide / kCells;
    double total = 0;
    for (int cell = 0; cell < kCells * kCells; ++cell)
        for (int channel = 0; channel < 3; ++channel) {
            int sum = 0;
            for (int y = 0; y < kCell; ++y)
                for (int x = 0; x < kCell; ++x) {
                    // Each cell is 16 x 16 pixels. Cell 65 is the second one of the second row, so
                    // its pixels start at column 16 and row 16.
                    const int column = cell % kCells * kCell + x, row = cell / kCells * kCell + y;
                    // The sign is kept until a cell is complete, so +10 on one pixel and -10 on
                    // its neighbour cancel. Slightly different edges or JPEG noise count little,
                    // while a misplaced photo counts fully. The sum reaches 65,280 at most.
                    sum += a.at(column, row)[channel] - b.at(column, row)[channel];
                }
            total += std::abs(sum) / double(kCell * kCell);
        }
    return total / (3 * kCells * kCells);
}

int compare(const std::string& self) {
    // Keeps the slash, so that the names of the other two programs can be appended; they must lie
    // beside this one.
    const std::string tools = self.substr(0, self.rfind('/') + 1);
    const TestTheme theme;
    const TestFolder folder;
    fs::create_directory(folder / "photos");
    // The same photo under 60 names, so each program opens a file of its own for each cell.
    for (int i = 0; i < kPhotos; ++i) fs::copy_file(ZEL_FIXTURES "/photo.jpg", folder / ("photos/" + photoName(i)));
    const auto command = [&](const std::string& program, const char* output) {
        // The programs write into this folder without creating it, so it has to exist before they
        // start.
        fs::create_directory(folder / output);
        return std::vector<std::string>{program, folder / "photos", theme.path, folder / output};
    };
    auto withFaces = command(self, "faces");
    // A fifth argument, whatever its text, makes main turn on the search for faces.
    withFaces.push_back("faces");
    const auto ours = command(self, "ours"), vips = command(tools + "whole_book_vips", "vips"),
               magick = command(tools + "whole_book_magick", "magick");
    // Child processes inherit this, so it reaches each convert as well.
    setenv("MAGICK_THREAD_LIMIT", "1", 1);
    Run ourBest, facesBest, vipsBest, magickBest;
    // The four take turns, so a slow spell of the machine is less likely to hit all runs of one
    // program.
    for (int run = 0; run < 3; ++run) {
        runOnce(ours, ourBest);
        runOnce(withFaces, facesBest);
        runOnce(vips, vipsBest);
        runOnce(magick, magickBest);
    }
    // Processor time is compared because the peers are held to one thread, and elapsed time would
    // reward using more cores.
    report("38 pages with 60 photos of 12 megapixels, processor time", "libvips",
           {ourBest.processorSeconds, vipsBest.processorSeconds, "s"}, 0.5);
    report("the same", "ImageMagick", {ourBest.processorSeconds, magickBest.processorSeconds, "s"}, 0.2);
    report("peak memory", "libvips", {ourBest.megabytes, vipsBest.megabytes, "MB"}, 1);
    report("the time that somebody waits, with faces", "without", {facesBest.seconds, ourBest.seconds, "s"}, 2.5);
    report("peak memory with faces", "without", {facesBest.megabytes, ourBest.megabytes, "MB"}, 1.5);
    // For the README, word by word.
    std::printf(
        "\n%d photos of 12 megapixels become the %zu page images of a printed book in %.1f s on %u cores, or in %.1f s "
        "when their faces are found first, with a peak of %.0f or %.0f MB. For the same pages libvips takes %.1f times "
        "as much processor time, and ImageMagick %.0f times.\n\n",
        kPhotos, pages().size(), ourBest.seconds, std::thread::hardware_concurrency(), facesBest.seconds,
        ourBest.megabytes, facesBest.megabytes, vipsBest.processorSeconds / ourBest.processorSeconds,
        magickBest.processorSeconds / ourBest.processorSeconds);

    constexpr double kSameWork = 8;
    double farthest = 0;
    const int count = static_cast<int>(pages().size());
    // Checks that the compared work was the same, with the pages that the last round left behind.
    // Only ours and those of libvips are compared, and the worst page decides the exit code.
    for (int page = 0; page < count; ++page)
        farthest = std::max(farthest, difference(readPhoto(folder / ("ours/" + pageName(page))),
                                                 readPhoto(folder / ("vips/" + pageName(page)))));
    std::printf("The pages that differ most are %.1f of 255 levels apart, of %.0f.\n", farthest, kSameWork);
    return farthest <= kSameWork ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
    // One program with two roles: with photos, theme and output it makes a book, otherwise it
    // compares and starts itself for the first role. The link in /proc gives its full path,
    // however it was called.
    return count >= 4 ? makeBook(arguments[1], arguments[2], arguments[3], count > 4)
                      : compare(fs::read_symlink("/proc/self/exe").string());
}

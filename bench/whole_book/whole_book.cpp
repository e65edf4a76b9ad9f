// A whole book of 60 photos, from set-up to the share file, beside libvips and ImageMagick composing the same pages.
// Each side is one process at a time, on one core.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "bench/measure.h"
#include "bench/whole_book/pages.h"
#include "testing/book.h"

using namespace whole_book;
namespace fs = std::filesystem;

namespace {

// --- Our side

struct PageTimes : IShareListener {
    void OnShareProgress(int32_t done, int32_t total) override {
        if (done == 1) first = Clock::now();
        if (done == total) last = Clock::now();
    }
    using Clock = std::chrono::steady_clock;
    Clock::time_point first, last;
};

int makeBook(const std::string& photos, const std::string& theme, const std::string& output) {
    using Clock = PageTimes::Clock;
    const auto start = Clock::now();
    CKvPath::SetContentPath(wide(theme));
    CKv4FrameWork framework;
    framework.SetCatalog(wide(theme + "/catalog.xml"));
    framework.SetModuleFile(wide(theme + "/module.xml"));
    framework.SetMaterialFile(wide(theme + "/material.prj"));
    framework.InitFramework();
    framework.CreateThemeItemList(wide(theme + "/products.xml"));
    std::vector<CQuvStringW> files;
    for (int i = 0; i < kPhotos; ++i) files.push_back(wide(photos + "/" + photoName(i)));
    framework.CreateBook(wide(theme + "/printed/printed.prj"), files);
    const auto created = Clock::now();

    PageTimes times;
    const std::string target = output + ".jpg";
    fs::copy_file(theme + "/demo.jpg", target, fs::copy_options::overwrite_existing);
    const Result result = framework.CreateShareFile(target.c_str(), output.c_str(), kQuality, kShare1024, &times,
                                                    nullptr, nullptr, nullptr, nullptr, {});
    const auto between = [](auto from, auto to) {
        return std::chrono::duration<double, std::milli>(to - from).count();
    };
    std::fprintf(stderr, "create %.0f, hero images and front %.0f, other pages %.0f, pack %.0f ms\n",
                 between(start, created), between(created, times.first), between(times.first, times.last),
                 between(times.last, Clock::now()));
    return result == kOk ? 0 : 1;
}

// --- All sides

struct Run {
    double seconds = std::numeric_limits<double>::infinity(), megabytes = 0;
};

void runOnce(const std::vector<std::string>& command, Run& best) {
    std::vector<char*> arguments;
    for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    int status = 0;
    rusage usage{};
    const double time = milliseconds([&] {
        const pid_t child = fork();
        if (child == 0) {
            execv(arguments[0], arguments.data());
            _exit(127);
        }
        wait4(child, &status, 0, &usage);
    });
    if (status != 0) {
        std::printf("%s failed\n", command[0].c_str());
        std::exit(1);
    }
    best.seconds = std::min(best.seconds, time / 1000);
    best.megabytes = std::max(best.megabytes, usage.ru_maxrss / 1024.0);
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
                    const int column = cell % kCells * kCell + x, row = cell / kCells * kCell + y;
                    sum += a.at(column, row)[channel] - b.at(column, row)[channel];
                }
            total += std::abs(sum) / double(kCell * kCell);
        }
    return total / (3 * kCells * kCells);
}

int compare(const std::string& self) {
    stayOnOneCore();
    const std::string tools = self.substr(0, self.rfind('/') + 1);
    const TestFolder folder;
    fs::create_directory(folder / "photos");
    for (int i = 0; i < kPhotos; ++i) fs::copy_file(ZEL_FIXTURES "/photo.jpg", folder / ("photos/" + photoName(i)));
    const auto command = [&](const std::string& program, const char* output) {
        fs::create_directory(folder / output);
        return std::vector<std::string>{program, folder / "photos", ZEL_THEME, folder / output};
    };
    const auto ours = command(self, "ours"), vips = command(tools + "whole_book_vips", "vips"),
               magick = command(tools + "whole_book_magick", "magick");
    setenv("MAGICK_THREAD_LIMIT", "1", 1);
    Run ourBest, vipsBest, magickBest;
    for (int run = 0; run < 3; ++run) {
        runOnce(ours, ourBest);
        runOnce(vips, vipsBest);
        runOnce(magick, magickBest);
    }
    report("38 pages with 60 photos of 12 megapixels", "libvips", {ourBest.seconds, vipsBest.seconds, "s"}, 0.7);
    report("the same", "ImageMagick", {ourBest.seconds, magickBest.seconds, "s"}, 0.4);
    report("peak memory", "libvips", {ourBest.megabytes, vipsBest.megabytes, "MB"}, 1.5);

    constexpr double kSameWork = 8;
    double farthest = 0;
    const int count = static_cast<int>(pages().size());
    for (int page = 0; page < count; ++page)
        farthest = std::max(farthest, difference(readPhoto(folder / ("ours/" + pageName(page))),
                                                 readPhoto(folder / ("vips/" + pageName(page)))));
    std::printf("The pages that differ most are %.1f of 255 levels apart, of %.0f.\n", farthest, kSameWork);
    return farthest <= kSameWork ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
    return count == 4 ? makeBook(arguments[1], arguments[2], arguments[3])
                      : compare(fs::read_symlink("/proc/self/exe").string());
}

// The memory that a book of twelve large photos takes while it is made, leafed through on a screen of 1280 x 800, and
// shared; and what eight of them take on two pages that are edited. Each book has a process of its own.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "bench/allocated.h"
#include "bench/measure.h"
#include "jni/project_lock.h"
#include "jni/provider/edit_records.h"
#include "jni/provider/page_renderer.h"
#include "jni/provider/provider.h"
#include "testing/book.h"
#include "testing/fixture.h"

namespace {

constexpr int kPhotos = 12;
// On ARM this runs under an emulator, to which most of the process belongs.
constexpr bool kIsEmulated = sizeof(void*) == 4;

// One input to measure. `stored` goes to the encoder as the colour layout and also decides between
// PNG and JPEG; `file` must have the matching extension, as the names of the links end with it.
struct Photos {
    const char* name;
    const char* file;
    int width, height;
    uint32_t stored;
};

constexpr Photos kCases[] = {
    {"JPEG, 12 megapixels", "photo.jpg", 4000, 3000, kColorYuvPlanar22},
    {"PNG, 12 megapixels", "photo.png", 4000, 3000, kColorRgb24},
    {"JPEG in 4:4:4, 24 megapixels", "photo.jpg", 6000, 4000, kColorYuvPlanar11},
    {"JPEG in 4:4:4, 108 megapixels", "photo.jpg", 12000, 9000, kColorYuvPlanar11},
};

// Runs the work in a forked child and waits for it, so the steps stay in order. The resident peak
// of a process never falls, so a case measured in a used process would show the peak of an earlier
// one. What the child changes in memory is lost to the parent; only files and printed rows remain.
template <class Work>
void inOwnProcess(Work&& work) {
    if (const pid_t child = fork(); child == 0) {
        work();
        // _exit does not write out stdio's buffers, so rows still held there would be lost without
        // this. It also skips the exit handlers that the child inherited.
        std::fflush(stdout);
        _exit(0);
    } else {
        int status = 0;
        waitpid(child, &status, 0);
        // Not zero for a failing exit code and for death by a signal alike.
        if (status != 0) std::puts("a process has ended early");
    }
}

// Our photo of 12 megapixels, side by side until the size is reached.
void makePhoto(const Photos& photos, const std::string& path) {
    const Picture one = readPhoto(fixturePath("photo.jpg"));
    Picture all(photos.width, photos.height);
    // Tiles the photo and crops at the right edge. With a photo of 4000 x 3000 and a goal 6000
    // wide, each row takes 4000 pixels and then 2000; row 3500 repeats row 500 of the photo.
    for (int y = 0; y < all.height; ++y)
        for (int x = 0; x < all.width; x += one.width)
            std::copy_n(one.row(y % one.height), 3 * std::min(one.width, all.width - x), all.at(x, y));
    const MBITMAP bitmap = bitmapOf(all);
    const uint32_t format = photos.stored == kColorRgb24 ? kFormatPng : kFormatJpeg;
    MdBitmapSaveEx2(MdUtils_CreateZMCM(), path.c_str(), format, &bitmap, 92, photos.stored);
}

// Draws the view pages in order, as a reader would see them. The display size answered for the
// screen is that of the open book, so a page gets half of its width. The guard is held until the
// last page is drawn.
void leafThrough(CKv4FrameWork& framework) {
    IKv4Prj& book = *framework.GetCurPrj();
    PageSize size;
    __tag_size open = {};
    framework.GetDisplaySize(1280, 800, &open, &size.coverDistance, false);
    size.width = open.cx / 2;
    size.height = open.cy;
    const ProjectGuard guard;
    const PageMap map = PageMap::of(book);
    for (int32_t page = 0; page < map.viewPageCount(); ++page) {
        // The range to keep moves along with the page, so it spans one page at a time and is set
        // before that page is opened.
        keepPixels(book, {page, page + 1}, size);
        if (!drawPage(openPage(book, map, page, size), true, false, [] { return false; }).right)
            std::printf("page %d is not drawn\n", page);
    }
}

// The target is there before the call, as a copy of the theme's picture, and so is the empty work
// folder.
void shareBook(CKv4FrameWork& framework, const TestFolder& folder) {
    const std::string target = folder / "share.jpg", work = folder / "work";
    std::filesystem::copy_file(ZEL_THEME "/demo.jpg", target);
    std::filesystem::create_directory(work);
    if (framework.CreateShareFile(target.c_str(), work.c_str(), 90, kShare1024, nullptr, nullptr, nullptr, nullptr,
                                  nullptr, {}) != kOk)
        std::puts("the book is not shared");
}

double megabytes(size_t bytes) { return static_cast<double>(bytes) / (1 << 20); }

// Linux gives ru_maxrss in kilobytes, hence the division by 1024. It is the highest value since
// the process began, not the present one.
double mostResident() {
    rusage used = {};
    getrusage(RUSAGE_SELF, &used);
    return static_cast<double>(used.ru_maxrss) / 1024;
}

// Hard links give the book different paths while the disk holds the photo once. Creating a link
// throws if the name is taken, so a folder can serve one call for the same file name.
std::vector<CQuvStringW> namesFor(const Photos& photos, const std::string& photo, const TestFolder& folder, int count) {
    std::vector<CQuvStringW> files;
    for (int index = 0; index < count; ++index) {
        const std::string name = folder / (std::to_string(index) + photos.file);
        std::filesystem::create_hard_link(photo, name);
        files.push_back(wide(name));
    }
    return files;
}

// The counter is cleared once and read after the book was made, leafed through and shared, so the
// figure is the highest peak of the three. What the process held at the start is taken off the
// resident figure alone.
void measure(const Photos& photos, const TestFolder& folder, const std::string& photo) {
    const double before = mostResident();
    g_mostAllocated = 0;
    const std::string theme = ZEL_THEME;
    CKvPath::SetContentPath(wide(theme));
    CKv4FrameWork framework;
    framework.SetCatalog(wide(theme + "/catalog.xml"));
    framework.SetModuleFile(wide(theme + "/module.xml"));
    framework.SetMaterialFile(wide(theme + "/material.prj"));
    framework.InitFramework();
    framework.CreateThemeItemList(wide(theme + "/products.xml"));
    framework.CreateBook(wide(theme + "/printed/printed.prj"), namesFor(photos, photo, folder, kPhotos));
    leafThrough(framework);
    shareBook(framework, folder);

    // The allowance stands in as the peer, so a limit of 1 means no more than 150 MB: 160 gives a
    // ratio of 1.07 and the verdict "over".
    report(photos.name, "150 MB", {megabytes(g_mostAllocated), 150, "MB"}, 1);
    if (!kIsEmulated)
        report("the same, with all else that its process holds", "180 MB", {mostResident() - before, 180, "MB"}, 1);
}

// A finger may be on each photo of the open spread as soon as it is there whole.
void edit(const Photos& photos, const std::string& photo) {
    g_mostAllocated = 0;
    BookShop shop({.cells = {4, 4, 4, 4}, .photos = 0, .cellsFillPage = true});
    shop.photos = namesFor(photos, photo, shop.folder, 41);
    IKv4BookPrj* const book = shop.create();
    CDataProvider provider([](const ProviderReport&, void*) {}, nullptr);
    {
        // Held for the setup alone and released before the waiting below.
        const ProjectGuard guard;
        provider.SetPageSize(640, 640);
        provider.SetProject(book);
        provider.SetPageNum(book->GetKvPageCount() + 1);
    }
    constexpr int32_t kLeft = 3;
    // The loop after this waits until the provider no longer prepares its cache, so editing starts
    // from pages that are ready.
    provider.SetVisiblePages(kLeft, kLeft + 2);
    while (provider.IsPrepareCache()) usleep(10000);
    for (const EditSide side : {kLeftSide, kRightSide}) {
        provider.PrepareEditPageData(side == kLeftSide ? kLeft : kLeft + 1, side);
        // Asks again every 10 ms. The flag starts as false, so the side is drawn at least once,
        // and it changes only when the provider hands over a page.
        for (bool isWhole = false; !isWhole; usleep(10000))
            provider.DrawEditPage(side, [&](const EditPage& page) {
                // An object with an empty path has no photo to wait for and counts as done.
                isWhole = std::ranges::all_of(
                    page.objects, [](const EditObject& object) { return object.file.path.IsEmpty() || object.whole; });
            });
    }
    report("the same photos, eight of them in edit mode", "150 MB", {megabytes(g_mostAllocated), 150, "MB"}, 1);
}

}  // namespace

int main() {
    // The folder belongs to the parent and outlasts the three children, which pass the photo on
    // through the disk. The photo is made in a child of its own, so that its uncompressed pixels,
    // 324 MB for 12000 x 9000, are not part of the peaks measured next.
    for (const Photos& photos : kCases) {
        const TestFolder folder;
        const std::string photo = folder / photos.file;
        inOwnProcess([&] { makePhoto(photos, photo); });
        inOwnProcess([&] { measure(photos, folder, photo); });
        inOwnProcess([&] { edit(photos, photo); });
    }
}

// A book of 160 pages with photos of 12 megapixels: copying and sizing it beside libxml2 on the same tree, and showing
// and exporting its pages beside their own parts.

#include "document/document.h"

#include <sys/resource.h>

#include "bench/measure.h"
#include "bench/model_book_peer.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/mimg.h"
#include "testing/folder.h"
#include "testing/model_book.h"
#include "textengine/textengine.h"

namespace {

using namespace ProjectEngine;

// Makes one large book in a temporary folder and runs all measurements on it. Memory and export
// take pages through nextPage, so that they meet pages not drawn before, and prepare drives a page
// step by step until its pixels are there. The tree comes last in main, because it gives the pages
// another paper, which would change what an export has to do. Failed calls abort through require.
constexpr int kRuns = 25;
constexpr int kPages = 160;
constexpr int kPrintSide = 2400;
constexpr uint32_t kQuality = 90;

void require(bool holds) {
    if (!holds) std::abort();
}

// Owns the folder, the project loaded from it and the text renderers the project uses. One photo
// appears under 481 names, so the project sees separate files while the disk holds a single one.
class Book {
public:
    explicit Book(const std::filesystem::path& photo) {
        std::filesystem::create_symlink(photo, folder / "bg.jpg");
        for (int i = 0; i < 3 * kPages; ++i)
            std::filesystem::create_symlink(photo, folder / ("photo" + std::to_string(i) + ".jpg"));
        require(writeProject(folder / "book.zui", modelBookSource(kPages)).empty());
        const auto context = adopt(PE_CreateContext());
        context->SetITextRendererFactory(&m_texts);
        project = adopt(PE_LoadProject(context, toUtf16(folder / "book.zui").c_str()));
        require(project);
    }

    // One that has no pixels yet.
    CKVAutoPtr<IPage> nextPage() { return adopt(project->RetainPage(m_pagesUsed++ % kPages)); }

private:
    // The context was given a pointer to this. Members are destroyed in reverse order, so it must
    // stay declared before the project to outlive it.
    TextEngine::TextRendererFactory m_texts{nullptr};
    // The first 160 calls give different pages; after that they start again at page 0, which may
    // have been drawn already. Whoever raises the number of runs has to keep this in mind.
    int m_pagesUsed = 0;

public:
    TestFolder folder;
    CKVAutoPtr<IProject> project;
};

void prepare(IPage* page, int side) {
    const __tag_rect all{0, 0, side, side};
    page->SetDisplaySize(side, side);
    require(page->Request(&all, kRequestHigh, kColorRgb24));
    // Only IsReady ends the loop. A page that is ready after the request takes no step at all,
    // which is what the repeated request measures.
    while (!page->IsReady(&all, kQualityHigh, kColorRgb24)) {
        const Result step = page->PrepareDoStep();
        require(step == kOk || step == kFinished);
    }
}

void exportNextPage(Book& book) {
    const std::u16string path = toUtf16(book.folder / "page.jpg");
    // The page is a temporary and is released with this statement. Each export overwrites the same
    // file.
    require(book.nextPage()->Save(kPrintSide, kPrintSide, nullptr, kMediumFile, kFormatJpeg, path.c_str(), kQuality));
}

// Does by hand what Save does in one call, with the same size, format and quality, so the
// difference between the two is the overhead of Save. The pixels are declared before the editor is
// made and outlive it.
void renderAndEncodeNextPage(Book& book) {
    const auto page = book.nextPage();
    const __tag_rect all{0, 0, kPrintSide, kPrintSide};
    OwnedBitmap pixels;
    prepare(page, kPrintSide);
    require(pixels.allocate(kColorRgb24, kPrintSide, kPrintSide) == kOk && page->Get(&all, &pixels, kQualityHigh));
    const Codecs codecs;
    MIMG_HANDLE editor = nullptr;
    require(MIMG_CreateEx(nullptr, nullptr, codecs, 0, &editor) == kOk &&
            MIMG_Init(editor, kImageBitmap, kFormatBitmap, &pixels) == kOk &&
            MIMG_Save(editor, kImageFile, kFormatJpeg, (book.folder / "page.jpg").c_str(), kQuality) == kOk);
    MIMG_Destroy(editor);
}

// It comes first: the peak is that of the whole process.
void measureMemory(Book& book) {
    const auto peakAfter = [&book](int pages) {
        while (pages-- > 0) exportNextPage(book);
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        // Linux gives the peak in KiB. It never falls, so a later reading includes all earlier
        // work.
        return usage.ru_maxrss / 1024.0;
    };
    // Must be taken in a statement of its own before the other 30 pages, which bring the total to
    // 40. Pages that kept their memory would show as growth between the two.
    const double ten = peakAfter(10);
    report("peak memory after exporting 40 pages", "after 10", {peakAfter(30), ten, "MB"}, 1.1);
}

void measureTree(Book& book) {
    const std::string xml = book.folder / "book.xml";
    writeAsXml(xml, book.folder / "book.zui");
    const auto readXml = [&] { readAndFreeXml(xml); };
    const auto copy = [&] { require(adopt(book.project->Copy())); };
    report("copy 160 pages and release the copy", "xmlReadFile", bestOf(kRuns, copy, readXml), 2);

    int run = 0;
    const auto resize = [&] {
        // The width is 2500 in odd runs and 2400 in even ones, so each run really changes the
        // paper. The display gets a quarter: 625 x 600, then 600 x 600.
        const tagPaperInfo_v2 paper{.width = kPrintSide + ++run % 2 * 100, .height = kPrintSide};
        for (int i = 0; i < kPages; ++i) {
            const auto page = adopt(book.project->RetainPage(i));
            require(page->SetPaperInfo(&paper));
            page->SetDisplaySize(paper.width / 4, paper.height / 4);
        }
    };
    report("new paper and display size for 160 pages", "xmlReadFile", bestOf(kRuns, resize, readXml), 1);
}

void measurePages(Book& book) {
    constexpr int kScreenSide = 1000;
    // Shared by both lambdas: the first puts a new page here and the second asks for that same
    // page again, so it must not run before the first.
    CKVAutoPtr<IPage> page;
    const auto first = [&] { prepare(page = book.nextPage(), kScreenSide); };
    const auto again = [&] { prepare(page, kScreenSide); };
    const Figures requests = bestOf(kRuns, first, again);
    // Exchanged on purpose: bestOf had the first request as ours, but here the repeated one is
    // judged against it.
    report("request an unchanged page until it is ready", "its first request", {requests.peer, requests.ours}, 0.02);

    const auto whole = [&] { exportNextPage(book); };
    const auto inParts = [&] { renderAndEncodeNextPage(book); };
    report("export a page of 2400 x 2400", "render, get, encode", bestOf(kRuns, whole, inParts), 1.15);
}

}  // namespace

int main() {
    // The fixtures lie beside the folder of the program: /build/bench/x finds
    // /build/fixtures/photo.jpg. The path is absolute, as the links in the book's folder need.
    Book book(std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "fixtures/photo.jpg");
    measureMemory(book);
    measurePages(book);
    measureTree(book);
}

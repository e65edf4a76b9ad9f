// Loading and saving a book of 160 pages beside libxml2 on the same tree, and the largest files that may be loaded.

#include "document/file/project_file.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

#include "bench/measure.h"
#include "bench/model_book_peer.h"
#include "document/document.h"
#include "document/file/limits.h"
#include "document/node/context.h"
#include "document/node/project.h"
#include "testing/folder.h"
#include "testing/model_book.h"

namespace {

using namespace ProjectEngine;

// Measures loading, reading one property, serialising and saving a model book, with libxml2
// working on an XML copy of the same tree. Before that, it loads files built to come near the
// limits and reports processor time and peak memory. Each of those loads runs in a child process
// of its own, and the files pass between processes through a temporary folder. Any step that fails
// aborts the program.
constexpr int kRuns = 25;

// Does not depend on NDEBUG as assert does. In a child process the abort gives a status other than
// 0, which inChild notices.
void require(bool holds) {
    if (!holds) std::abort();
}

// The adopted reference ends with the statement, so the measured time includes the release.
void loadAndRelease(const std::string& path) { require(adopt(PE_LoadProject(nullptr, toUtf16(path).c_str()))); }

void measureModelBook(const TestFolder& folder) {
    const std::string book = folder / "book.zui", longBook = folder / "long.zui", xml = folder / "book.xml";
    const std::u16string path = toUtf16(book);
    require(writeProject(book, modelBookSource(160)).empty() && writeProject(longBook, modelBookSource(640)).empty());
    writeAsXml(xml, book);

    const auto readXml = [&] { readAndFreeXml(xml); };
    report("load and release 160 pages", "xmlReadFile",
           bestOf(
               kRuns, [&] { loadAndRelease(book); }, readXml),
           2);
    // Four times the pages should take about four times as long. A limit of 5 leaves some room,
    // while quadratic growth would come to 16.
    report("load and release 640 pages", "160 pages",
           bestOf(
               kRuns, [&] { loadAndRelease(longBook); }, [&] { loadAndRelease(book); }),
           5);
    const auto readOneValue = [&] {
        require(CPrjProperty(path.c_str()).GetPropertyString(u"PrjName", nullptr, 0) > 0);
    };
    report("one stored property", "xmlReadFile", bestOf(kRuns, readOneValue, readXml), 0.25);

    const Ref<CPEContext> context = adopt(new CPEContext);
    const Ref<CPEProject> project = adopt(loadProject(context, path.c_str()));
    const Ref<CPEProject> longProject = adopt(loadProject(context, toUtf16(longBook).c_str()));
    // Parsed once, outside the measured work, so that only writing the tree is timed.
    xmlDoc* tree = xmlReadFile(xml.c_str(), nullptr, 0);
    const auto makeBytes = [&] { require(projectBytes(*project).has_value()); };
    const auto dumpXml = [&] {
        xmlChar* text = nullptr;
        int size = 0;
        xmlDocDumpMemory(tree, &text, &size);
        xmlFree(text);
    };
    report("the bytes of 160 pages", "xmlDocDumpMemory", bestOf(kRuns, makeBytes, dumpXml), 0.75);
    report("the bytes of 640 pages", "160 pages",
           bestOf(
               kRuns, [&] { keep(projectBytes(*longProject)); }, makeBytes),
           5);
    xmlFreeDoc(tree);

    // Made before the timing, so the other side only replaces the file and the difference shows
    // what saving costs beyond that.
    const std::vector<uint8_t> bytes = *projectBytes(*project);
    report("save 160 pages", "NewFile, same bytes",
           bestOf(
               kRuns, [&] { require(project->Save()); }, [&] { require(replaceFile(path.c_str(), bytes)); }),
           kNoLimit);
}

// So that its memory is counted alone.
rusage inChild(const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        // Leaves without the exit handlers and without flushing output buffers inherited from the
        // parent, which would otherwise be written twice.
        _exit(0);
    }
    int status = 0;
    rusage usage{};
    wait4(child, &status, 0, &usage);
    // The status is 0 only if the child reached its _exit; an abort or another signal gives a
    // different value.
    require(status == 0);
    return usage;
}

// As many pieces as fit into so many characters.
std::string piecesOf(size_t characters, const std::function<std::string(size_t)>& piece) {
    std::string text;
    // Stops once the length is reached, so the text may be longer than asked by less than one
    // piece.
    for (size_t i = 0; text.size() < characters; ++i) text += piece(i);
    return text;
}

std::string manyNodes() {
    const std::string data = "usdt{@u(\"" + std::string(2 * 560, 'a') + "\")}";
    std::string source = "proj{subs{page{size{@xy(9, 9)} subs{";
    // Each round adds three elements with data, objt, imgi and rctm, hence a third of kMostNodes.
    // The number in the name gives each image a different file.
    for (size_t i = 0; i < kMostNodes / 3; ++i)
        source +=
            "objt{" + data + "subs{imgi{file{@p(\"" + std::to_string(i) + ".jpg\")}" + data + "}rctm{" + data + "}}}";
    return source + "}}}}";
}

std::string manyDesignSizes() {
    std::string list;
    for (size_t i = 1; i <= kMostDesignSizes; ++i) list += "litn{size{x{#" + std::to_string(10 * i) + "}y{#ff}}}";
    const auto object = [&](size_t) { return "objt{hlyt{" + list + "}}"; };
    // Stops 65,536 characters early, because the last object may overshoot and the outer elements
    // are still to be added.
    return "proj{subs{page{subs{" + piecesOf(kMostFileBytes - (1 << 16), object) + "}}}}";
}

std::string manyProperties() {
    const auto line = [](size_t i) { return std::to_string(i) + "=\\n"; };
    return "@props(\"" + piecesOf(kMostFileBytes / 2, line) + "\") proj{}";
}

void measureLargest(const TestFolder& folder, const std::string& what, std::string (*source)()) {
    const std::string path = folder / "largest.zui";
    // The source text is also made in a child, so the parent never holds it and the loading child
    // does not inherit it.
    inChild([&] { require(writeProject(path, source()).empty()); });
    const rusage usage = inChild([&] {
        const auto project = adopt(PE_LoadProject(nullptr, toUtf16(path).c_str()));
        require(project);
        project->GetPropertyString(u"PrjName", nullptr, 0);
    });
    const auto inMs = [](timeval time) { return time.tv_sec * 1e3 + time.tv_usec / 1e3; };
    const std::string work = "load " + std::to_string(std::filesystem::file_size(path) >> 20) + " MB of " + what;
    // Processor time of the child, user and system together, in milliseconds. Waiting for the disk
    // does not count.
    report(work, "aim", {inMs(usage.ru_utime) + inMs(usage.ru_stime), 2000}, kNoLimit);
    // Linux gives the peak in kilobytes, so dividing by 1024 makes megabytes.
    report("... its peak memory", "aim", {usage.ru_maxrss / 1024.0, 512, "MB"}, kNoLimit);
}

}  // namespace

int main() {
    // The largest files come first: a forked child starts with its parent's memory, and the model
    // book would add to that.
    const TestFolder folder;
    measureLargest(folder, "100,000 nodes", manyNodes);
    measureLargest(folder, "design sizes", manyDesignSizes);
    measureLargest(folder, "properties, and ask for one", manyProperties);
    measureModelBook(folder);
}

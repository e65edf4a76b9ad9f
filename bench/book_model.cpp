// A book of 100 pages with 20 objects each: making it from its template and changing its paper beside loading the
// template's file; and one property of an object beside inih on the same text.

#include <ini.h>
#include <malloc.h>

#include "Kv4Prj/framework/module.h"
#include "Kv4Prj/objects/objects.h"
#include "bench/measure.h"
#include "platform/text.h"
#include "testing/book_words.h"
#include "testing/folder.h"
#include "testing/model_book.h"

namespace {

using namespace ProjectEngine;

// Measures a project made from a template: its heap, the time to make it, the time to change its
// paper, and one property read. main writes a material project and a template into a temporary
// folder and hands the template's path to both measurements, which make their own books through
// bookFrom. Every step that could fail goes through require, so a figure never comes from work
// that failed.
constexpr int kRuns = 15;
constexpr int kPages = 100;

// Unlike assert, this also checks, and evaluates its argument, in builds with NDEBUG.
void require(bool holds) {
    if (!holds) std::abort();
}

CQuvStringW write(const TestFolder& folder, const std::string& name, const std::string& pages) {
    require(writeProject(folder / name, bookSource(pages)).empty());
    return toUtf16(folder / name).c_str();
}

// Each page: a background, 18 cells and a title.
std::string templatePages() {
    std::string cells;
    // Six columns by three rows, centred on 0. Cell 8 is in column 2 and row 1, so it gets x = 2 *
    // 400 - 1000 = -200 and y = 700 - 700 = 0.
    for (int i = 0; i < 18; ++i)
        cells +=
            "@cell(" + std::to_string(i % 6 * 400 - 1000) + "," + std::to_string(i / 6 * 700 - 700) + ", 380, 680)";
    std::string pages;
    for (int i = 1; i <= kPages; ++i)
        pages += "@page(Page" + std::to_string(i) + ", @paper()" + cells + "@text(title, 1100))";
    return pages;
}

CKVAutoPtr<IKv4BookPrj> bookFrom(const CQuvStringW& file) {
    auto book = adopt(NewBookProject(NewPlainProject(), BookBinding::Ordinary));
    require(book->CreateFromTemplate(file) == 1);
    return book;
}

template <class Make>
double heapHeldBy(Make make) {
    // Large blocks are mapped on their own and count in hblkhd instead of uordblks, so both are
    // needed.
    const auto used = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    const double before = used();
    // The object must live until the second reading. It is destroyed only after the return value
    // has been computed.
    const auto held = make();
    return (used() - before) / (1 << 20);
}

void measureProperties(const CQuvStringW& file) {
    const auto book = bookFrom(file);
    const auto object = wrapPlainly(PH::FindObjInProject(book->GetPePrj(), 0, "fr"));
    std::string text = "[sec]\n";
    // "tplObj" is the first.
    for (const char16_t* key :
         {u"minppratio", u"maxppratio", u"LayerOriFile", u"editlayer", u"ObjIdx", u"addedobj", u"last"})
        require(object->SetPropInt(key, 12345));
    // The same keys in the same order as in the object, so that "last" has seven others before it
    // on both sides.
    for (const char* key :
         {"tplObj", "minppratio", "maxppratio", "LayerOriFile", "editlayer", "ObjIdx", "addedobj", "last"})
        text += std::string(key) + "=12345\n";
    constexpr int kReads = 20000;
    const auto ours = [&] {
        for (int i = 0; i < kReads; ++i) require(object->GetPropInt(u"last", 0) == 12345);
    };
    const auto peer = [&] {
        // It captures nothing, so that it converts to the C callback; the result travels through
        // the user pointer. inih takes a return value of 0 for an error, hence the 1.
        const auto take = [](void* last, const char*, const char* name, const char* value) {
            if (std::string_view(name) == "last") *static_cast<int*>(last) = std::atoi(value);
            return 1;
        };
        for (int i = 0; i < kReads; ++i) {
            // Starts at 0 in each round, so a value found earlier can't hide a failed look-up.
            int last = 0;
            require(ini_parse_string(text.c_str(), take, &last) == 0 && last == 12345);
        }
    };
    Figures figures = bestOf(kRuns, ours, peer);
    // From milliseconds for all reads to nanoseconds for one: 2 ms become 2 * 1e6 / 20000 = 100
    // ns.
    for (double* each : {&figures.ours, &figures.peer}) *each *= 1e6 / kReads;
    figures.unit = "ns";
    report("read the last of 8 properties of an object", "ini_parse_string", figures, 0.5);
}

void measureBook(const CQuvStringW& file) {
    const auto load = [&] { return adopt(OpenPeprj(file)); };
    // The loaded project is a temporary that goes at the end of the statement, so its release is
    // timed too. The same holds for the book that is made and dropped below.
    const auto loadAndFree = [&] { require(load()); };
    report("heap of a book made from 100 pages of 20 objects", "its loaded template",
           {heapHeldBy([&] { return bookFrom(file); }), heapHeldBy(load), "MB"}, 1.5);
    report("make the book", "PE_LoadProject",
           bestOf(
               kRuns, [&] { bookFrom(file); }, loadAndFree),
           4);
    const auto book = bookFrom(file);
    int run = 0;
    // Odd runs pass 8 and even runs 10, so each run finds another paper than the one before had
    // set and can't be skipped as no change.
    const auto changePaper = [&] { setPaper(*book, paperOf(++run % 2 ? 8 : 10, 8, 0.125)); };
    report("give all its pages another paper", "PE_LoadProject", bestOf(kRuns, changePaper, loadAndFree), 2);
}

}  // namespace

int main() {
    const TestFolder folder;
    CKv4PrjFactory::GetInst()->SetMaterialPrjFile(write(folder, "material.prj", std::string(kMaterialPages)));
    const CQuvStringW file = write(folder, "template.prj", templatePages());
    measureBook(file);
    measureProperties(file);
    // The books are locals of the two measurements and are gone by now, before the factory is
    // taken down.
    CKv4PrjFactory::UnInit();
}

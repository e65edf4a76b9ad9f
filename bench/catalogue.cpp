// Loading a print service's catalogue into records beside libxml2's parsing of the same file.

#include <libxml/parser.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "bench/measure.h"
#include "platform/text.h"
#include "products/catalog/object.h"

namespace {

// Builds a large XML catalogue in memory, writes it to a temporary file and lets both sides load
// that file a hundred times in turns. Each load goes through measure, which keeps the shortest
// time and leaves the release of the result outside it. sortOutMemory runs after each load, so
// neither side pays for blocks the other has freed.
constexpr int kProducts = 1445;

std::string catalogue() {
    std::string text =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<c><vendors/><setting/><catalogs><catalog id=\"1\">\n";
    for (int i = 0; i < kProducts; ++i) {
        // Steps of 3 leave room for the two covers: product 0 is 1000 with covers 1001 and 1002,
        // and product 1 is 1003. So no id occurs twice.
        const std::string id = std::to_string(1000 + 3 * i);
        text +=
            "<product id=\"" + id +
            "\" vid=\"1\" pageid=\"9\" pagemin=\"20\" pagemax=\"160\" ordernumber=\"1\" increment=\"1\" "
            "OrderCount=\"3\" isFavorite=\"0\" promomsg=\"new\" Status=\"1\" price=\"19.90\" OriginalPrice=\"29.90\" "
            "name=\"\xE7\x9B\xB8\xE5\x86\x8C " +
            id + "\" productiontime=\"3\" productiontime2=\"5\" type=\"customhard\" venderskuid=\"SKU" + id +
            "\"><desc>Hard cover, matt paper, opens flat. For photos in the usual sizes &amp; panoramas, 20 to 160 "
            "pages."
            "</desc><spec><width>8.5</width><height>11</height><coverbleed>0.125</coverbleed><spine>0.002:0.1</spine>"
            "</spec><covercolors>";
        // The comparison with 'b' adds 0 for red and 1 for blue.
        for (const char* colour : {"red", "blue"})
            text += "<covercolor ProductId=\"" + std::to_string(1001 + 3 * i + (*colour == 'b')) + "\" id=\"" + colour +
                    "\" price=\"20.90\" OriginalPrice=\"30.90\" Status=\"1\"/>";
        text += "</covercolors></product>\n";
    }
    return text + "</catalog></catalogs></c>\n";
}

// A large block makes the allocator sort out what was freed, before the next run would have to.
void sortOutMemory() {
    // volatile keeps the compiler from dropping the pair of malloc and free. The size stays below
    // glibc's default threshold of 128 KiB for mapped blocks, so the request goes through the heap
    // itself.
    void* volatile block = std::malloc(100000);
    std::free(block);
}

// What the work makes is freed off the clock.
template <class Work>
void measure(double& best, Work work) {
    // Declared outside the timed lambda, so its destructor runs after the clock has stopped. It is
    // empty before the assignment, which therefore has nothing old to release. The result type
    // must be default constructible.
    decltype(work()) made;
    best = std::min(best, milliseconds([&] { made = work(); }));
}

}  // namespace

int main() {
    using namespace OrderProducts;
    const std::string text = catalogue(), path = std::filesystem::temp_directory_path() / "bench_catalogue.xml";
    // The stream is a temporary: it is flushed and closed at the end of this statement, before
    // anybody reads the file.
    std::ofstream(path, std::ios::binary) << text;
    const std::u16string name = toUtf16(path);
    // One configuration serves all runs and is made off the clock.
    const auto config = MakeOpr<CGlobalConfig>();
    struct FreeDocument {
        void operator()(xmlDocPtr document) const { xmlFreeDoc(document); }
    };
    // In turns, and the best of many: that disturbs least.
    double ours = 1e9, theirs = 1e9;
    for (int i = 0; i < 100; ++i) {
        measure(ours, [&] {
            const auto catalog = MakeOpr<CProductCatalog>();
            const auto link = std::make_shared<OwnerLink>();
            link->set(catalog, config);
            catalog->SetORPMgr(link);
            // A refusal is only printed and the loop goes on, so look for this line before
            // believing the figures.
            if (catalog->Init(name.c_str()) != kOprOk) std::puts("we refused the catalogue");
            // Handing the catalogue out keeps its release off the clock, as the document's below.
            return catalog;
        });
        sortOutMemory();
        measure(theirs, [&] {
            std::unique_ptr<xmlDoc, FreeDocument> document(xmlReadFile(path.c_str(), nullptr, 0));
            if (!document) std::puts("libxml2 refused the catalogue");
            return document;
        });
        sortOutMemory();
    }
    report("load a catalogue of " + std::to_string(kProducts) + " products into records", "libxml2, parsing",
           {ours, theirs}, kNoLimit);
    std::filesystem::remove(path);
    return 0;
}

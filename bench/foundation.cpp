// Reading a catalogue beside libxml2, and copying lists of names beside the standard string.

#include <libxml/parser.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "foundation/quv_string.h"
#include "foundation/xml/node.h"
#include "platform/text.h"

namespace {

// Builds an XML catalogue of about 1 MB and times CPubXmlParser opening it beside libxml2. Ours
// reads it from a temporary file, while libxml2 gets the same text from memory. After that, a list
// of 1000 strings of 30 units is copied, once as CQuvStringW and once as std::u16string. Neither
// comparison sets a limit.
std::string catalogue(size_t bytes) {
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<products>\r\n";
    // Products are added whole until the size is reached, so the text may exceed bytes by part of
    // a product and the closing tag.
    for (int i = 0; text.size() < bytes; ++i) {
        const std::string id = std::to_string(i);
        text += "  <product id=\"" + id + "\" name=\"\xE7\x9B\xB8\xE5\x86\x8C " + id +
                "\" cover=\"hard\" pages=\"20\">\r\n    <size width=\"8.5\" height=\"11\" bleed=\"0.125\"/>\r\n" +
                "    <price currency=\"CNY\">" + id + ".00</price>\r\n    <icon>Contents/Covers/" + id +
                ".png</icon>\r\n  </product>\r\n";
    }
    return text + "</products>\r\n";
}

}  // namespace

int main() {
    const std::string text = catalogue(1 << 20);
    const std::string path = std::filesystem::temp_directory_path() / "bench_foundation.xml";
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // parser opens it.
    std::ofstream(path, std::ios::binary) << text;
    const std::u16string name = toUtf16(path);
    const auto open = [&] {
        CPubXmlParser parser;
        if (!parser.Open(name.c_str())) std::puts("our parser refused the catalogue");
    };
    const auto parse = [&] {
        xmlDocPtr document = xmlReadMemory(text.data(), static_cast<int>(text.size()), "x.xml", nullptr, 0);
        if (!document) std::puts("their parser refused the catalogue");
        // Freeing the tree is part of the timed run, as is the destructor of our parser above. A
        // null document is accepted here.
        xmlFreeDoc(document);
    };
    report("open 1 MB of XML", "libxml2", {bestOf(50, open), bestOf(50, parse)}, kNoLimit);
    std::filesystem::remove(path);

    const std::u16string unit(30, u'x');
    std::vector<CQuvStringW> different;
    // Each element is built from the bare characters, not copied from another element.
    for (int i = 0; i < 1000; ++i) different.emplace_back(unit.c_str());
    // 30 units are too long for the buffer inside a std::u16string, so each copied string needs an
    // allocation.
    const std::vector<std::u16string> standard(1000, unit);
    const double copied = bestOf(50, [&] { keep(std::vector<CQuvStringW>(different)); });
    const double copiedStandard = bestOf(50, [&] { keep(std::vector<std::u16string>(standard)); });
    report("copy 1000 texts of 30 units", "std::u16string", {copied * 1000, copiedStandard * 1000, "us"}, kNoLimit);
}

// Reading a catalogue beside libxml2, and copying lists of names beside the standard string.

#include <libxml/parser.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "foundation/quv_string.h"
#include "foundation/xml/node.h"
#include "platform/text.h"

namespace {

// The best of several runs disturbs least.
double microseconds(const std::function<void()>& work) {
    double best = 1e9;
    for (int i = 0; i < 50; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best =
            std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

std::string catalogue(size_t bytes) {
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<products>\r\n";
    for (int i = 0; text.size() < bytes; ++i) {
        const std::string id = std::to_string(i);
        text += "  <product id=\"" + id + "\" name=\"\xE7\x9B\xB8\xE5\x86\x8C " + id +
                "\" cover=\"hard\" pages=\"20\">\r\n    <size width=\"8.5\" height=\"11\" bleed=\"0.125\"/>\r\n" +
                "    <price currency=\"CNY\">" + id + ".00</price>\r\n    <icon>Contents/Covers/" + id +
                ".png</icon>\r\n  </product>\r\n";
    }
    return text + "</products>\r\n";
}

void compare(const char* what, double ours, double theirs) {
    std::printf("%-42s %9.1f us, theirs %9.1f us, ratio %.2f\n", what, ours, theirs, ours / theirs);
}

}  // namespace

int main() {
    const std::string text = catalogue(1 << 20);
    const std::string path = std::filesystem::temp_directory_path() / "bench_foundation.xml";
    std::ofstream(path, std::ios::binary) << text;
    const std::u16string name = toUtf16(path);
    const double opened = microseconds([&] {
        CPubXmlParser parser;
        if (!parser.Open(name.c_str())) std::puts("our parser refused the catalogue");
    });
    const double theirs = microseconds([&] {
        xmlDocPtr document = xmlReadMemory(text.data(), static_cast<int>(text.size()), "x.xml", nullptr, 0);
        if (!document) std::puts("their parser refused the catalogue");
        xmlFreeDoc(document);
    });
    compare("opening 1 MB of XML, libxml2", opened, theirs);
    std::filesystem::remove(path);

    const std::u16string unit(30, u'x');
    std::vector<CQuvStringW> different;
    for (int i = 0; i < 1000; ++i) different.emplace_back(unit.c_str());
    const std::vector<std::u16string> standard(1000, unit);
    size_t sum = 0;
    const double copied = microseconds([&] { sum += std::vector<CQuvStringW>(different).size(); });
    const double copiedTheirs = microseconds([&] { sum += std::vector<std::u16string>(standard).size(); });
    compare("copying 1000 texts of 30 units, u16string", copied, copiedTheirs);
    return sum ? 0 : 1;
}

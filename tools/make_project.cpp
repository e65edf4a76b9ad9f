// make_project SOURCE OUTPUT builds a project file; make_project --show FILE prints one.

#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>

#include "testing/project_builder.h"

namespace {

int complain(const std::string& file, const std::string& reason) {
    std::fprintf(stderr, "make_project: %s: %s\n", file.c_str(), reason.c_str());
    return 1;
}

std::optional<std::string> readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(file), {});
}

int show(const std::string& path, const std::string& bytes) {
    const std::string text = showProject({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    std::fputs(text.c_str(), stdout);
    const bool damaged = text.starts_with("error: ") || text.find("\nerror: ") != text.npos;
    return damaged ? complain(path, "is damaged") : 0;
}

int build(const std::string& path, const std::string& source, const std::string& output) {
    const BuiltProject project = buildProject(source);
    const std::string error = project.error.empty() ? checkBraces(source) : project.error;
    if (!error.empty()) return complain(path, error);
    const std::string beside = output + ".new";
    std::ofstream file(beside, std::ios::binary);
    file.write(reinterpret_cast<const char*>(project.bytes.data()), static_cast<std::streamsize>(project.bytes.size()));
    file.close();
    if (file && std::rename(beside.c_str(), output.c_str()) == 0) return 0;
    std::remove(beside.c_str());
    return complain(output, "cannot be written");
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::fputs("usage: make_project SOURCE OUTPUT\n       make_project --show FILE\n", stderr);
        return 2;
    }
    const bool shows = arguments[1] == std::string("--show");
    const std::string path = arguments[shows ? 2 : 1];
    const auto content = readFile(path);
    if (!content) return complain(path, "cannot be read");
    return shows ? show(path, *content) : build(path, *content, arguments[2]);
}

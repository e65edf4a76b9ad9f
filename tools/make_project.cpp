// make_project SOURCE... OUTPUT builds a project file; make_project --show FILE prints one.

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "testing/project_builder.h"

namespace {

// Returns 1, so that callers can hand it on as the exit code.
int complain(const std::string& file, const std::string& reason) {
    std::fprintf(stderr, "make_project: %s: %s\n", file.c_str(), reason.c_str());
    return 1;
}

// An empty file gives an empty string; only one that can't be opened gives nothing.
std::optional<std::string> readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(file), {});
}

int show(const std::string& path, const std::string& bytes) {
    const std::string text = showProject({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    std::fputs(text.c_str(), stdout);
    // Only a line that starts with "error: " counts, not the words within a line. The text is
    // printed either way.
    const bool damaged = text.starts_with("error: ") || text.find("\nerror: ") != text.npos;
    return damaged ? complain(path, "is damaged") : 0;
}

// Sources are read as one, so that several projects can share their first ones.
struct Sources {
    bool add(const std::string& path) {
        const auto content = readFile(path);
        if (!content) return false;
        // The added line break keeps a last line without one from running into the next source.
        text += *content + "\n";
        // Keeps the running total of lines: "a\nb" and then "c\n" give the ends 2 and 4.
        ends.emplace_back(std::count(text.begin(), text.end(), '\n'), path);
        return true;
    }
    // "line 12: ..." counts from the first source.
    int complainAbout(const std::string& error) const {
        int line = 0, read = 0, before = 0;
        // An error without a line goes to the first source, so there must be at least one; main()
        // sees to that.
        if (std::sscanf(error.c_str(), "line %d%n", &line, &read) != 1) return complain(ends.front().second, error);
        for (const auto& [end, path] : ends) {
            if (line <= end) return complain(path, "line " + std::to_string(line - before) + error.substr(read));
            before = end;
        }
        return complain(ends.back().second, error);
    }

    std::string text;
    std::vector<std::pair<int, std::string>> ends;
};

int build(const Sources& sources, const std::string& output) {
    const BuiltProject project = buildProject(sources.text);
    // Braces are checked only once the build has found no error of its own.
    const std::string error = project.error.empty() ? checkBraces(sources.text) : project.error;
    if (!error.empty()) return sources.complainAbout(error);
    const std::string beside = output + ".new";
    std::ofstream file(beside, std::ios::binary);
    file.write(reinterpret_cast<const char*>(project.bytes.data()), static_cast<std::streamsize>(project.bytes.size()));
    file.close();
    // The output is replaced only after a complete write; otherwise the partial file is removed
    // and the old output stays.
    if (file && std::rename(beside.c_str(), output.c_str()) == 0) return 0;
    std::remove(beside.c_str());
    return complain(output, "cannot be written");
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::fputs("usage: make_project SOURCE... OUTPUT\n       make_project --show FILE\n", stderr);
        return 2;
    }
    if (arguments[1] == std::string("--show")) {
        const auto content = readFile(arguments[2]);
        return content ? show(arguments[2], *content) : complain(arguments[2], "cannot be read");
    }
    Sources sources;
    // The last argument is the output. One unreadable source ends the run before anything is
    // written.
    for (int index = 1; index < count - 1; ++index)
        if (!sources.add(arguments[index])) return complain(arguments[index], "cannot be read");
    return build(sources, arguments[count - 1]);
}

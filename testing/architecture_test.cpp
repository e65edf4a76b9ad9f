#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

// The rows of the table in ARCHITECTURE.md: folder, and what its files may include.
std::map<std::string, std::vector<std::string>> allowedIncludes() {
    std::map<std::string, std::vector<std::string>> table;
    std::ifstream page(fs::path(ZEL_SOURCES) / "ARCHITECTURE.md");
    const std::regex row(R"(^\| `([A-Za-z0-9]+/)` \|(.*)\|$)"), name("`([^`]+)`");
    for (std::string line; std::getline(page, line);) {
        std::smatch cells;
        if (!std::regex_match(line, cells, row)) continue;
        const std::string may = cells[2];
        auto& list = table[cells[1]];
        for (std::sregex_iterator it(may.begin(), may.end(), name), end; it != end; ++it) list.push_back((*it)[1]);
    }
    return table;
}

bool startsWith(const std::string& text, const std::string& start) { return text.compare(0, start.size(), start) == 0; }

}  // namespace

TEST(Architecture, NobodyIncludesUpwards) {
    const auto table = allowedIncludes();
    ASSERT_GE(table.size(), 12u);
    const std::regex include(R"re(^\s*#\s*include\s*"([^"]+)")re");
    int files = 0;
    for (const auto& [folder, may] : table) {
        const fs::path root = fs::path(ZEL_SOURCES) / folder;
        if (!fs::is_directory(root)) continue;
        for (const auto& entry : fs::recursive_directory_iterator(root)) {
            const std::string path = entry.path().string(), extension = entry.path().extension().string();
            if ((extension != ".h" && extension != ".cpp") || path.ends_with("_test.cpp")) continue;
            if (startsWith(entry.path().filename().string(), "test_")) continue;
            ++files;
            std::ifstream source(path);
            for (std::string line; std::getline(source, line);) {
                std::smatch found;
                if (!std::regex_search(line, found, include)) continue;
                const std::string target = found[1];
                const bool fine = startsWith(target, folder) ||
                                  std::any_of(may.begin(), may.end(), [&](auto& m) { return startsWith(target, m); });
                EXPECT_TRUE(fine) << path << " includes " << target;
            }
        }
    }
    EXPECT_GT(files, 0);
}

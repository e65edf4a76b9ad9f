/*
 * Holds the quoted includes of the sources to the folder table in ARCHITECTURE.md. The table is
 * read into a map from folder to permitted prefixes. The test then walks the top folders named
 * there, finds the row for a source and compares its includes with the folder itself and the
 * prefixes in that row.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

// The rows of the table in ARCHITECTURE.md: folder, and what its files may include.
std::map<std::string, std::vector<std::string>> allowedIncludes() {
    std::map<std::string, std::vector<std::string>> table;
    std::ifstream page(fs::path(ZEL_SOURCES) / "ARCHITECTURE.md");
    const std::regex row(R"(^\| `([A-Za-z0-9_/]+/)` \|(.*)\|$)"), name("`([^`]+)`");
    for (std::string line; std::getline(page, line);) {
        std::smatch cells;
        if (!std::regex_match(line, cells, row)) continue;
        const std::string may = cells[2];
        // The entry is made even when the last cell names nothing: such a folder may include only
        // from itself.
        auto& list = table[cells[1]];
        for (std::sregex_iterator it(may.begin(), may.end(), name), end; it != end; ++it) list.push_back((*it)[1]);
    }
    return table;
}

}  // namespace

TEST(Architecture, NobodyIncludesUpwards) {
    const auto table = allowedIncludes();
    // A page that is missing or laid out differently gives few rows or none; stopping here keeps a
    // shortened table from checking less and still passing.
    ASSERT_GE(table.size(), 12u);
    const std::regex include(R"re(^\s*#\s*include\s*"([^"]+)")re");
    int files = 0;
    std::set<std::string> rooms;
    // Rows for a/ and a/b/ both give a, and the set keeps that tree from being walked twice.
    for (const auto& row : table) rooms.insert(row.first.substr(0, row.first.find('/')));
    for (const std::string& room : rooms) {
        const fs::path root = fs::path(ZEL_SOURCES) / room;
        if (!fs::is_directory(root)) continue;
        for (const auto& entry : fs::recursive_directory_iterator(root)) {
            const std::string path = entry.path().lexically_relative(ZEL_SOURCES).string();
            if ((!path.ends_with(".h") && !path.ends_with(".cpp")) || path.ends_with("_test.cpp")) continue;
            if (entry.path().filename().string().starts_with("test_")) continue;
            ++files;
            // Of two folders that fit, the longer one is sorted behind.
            const auto row =
                std::find_if(table.rbegin(), table.rend(), [&](auto& r) { return path.starts_with(r.first); });
            // Has to end the test, since the row is dereferenced next.
            ASSERT_NE(row, table.rend()) << "no row for " << path;
            const auto& [folder, may] = *row;
            std::ifstream source(entry.path());
            for (std::string line; std::getline(source, line);) {
                std::smatch found;
                // The plain search spares lines without the word the slower regular expression.
                if (line.find("include") == line.npos || !std::regex_search(line, found, include)) continue;
                const std::string target = found[1];
                const auto allows = [&](const std::string& start) { return target.starts_with(start); };
                EXPECT_TRUE(allows(folder) || std::ranges::any_of(may, allows)) << path << " includes " << target;
            }
        }
    }
    EXPECT_GT(files, 0);
}

/*
 * Collects the entries of an INI file in memory and writes them in one go at the end. MIniStartS
 * opens the new file, MIniWriteS adds lines to their section, and MIniEndS joins the sections,
 * commits and frees the record. The path gets its new content only through that commit.
 */
#include "platform/new_file.h"
#include "platform/platform.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <vector>

// Sections may be written in turns, so the text is put together at the end.
struct MIniRecord {
    struct Section {
        std::string name;
        std::string lines;
    };

    explicit MIniRecord(const char* path) : file(path) {}

    // Finds the section or appends it, which keeps the order of first use. The reference holds
    // only until the next section is added, as the vector may then move.
    Section& section(std::string_view name) {
        const auto known =
            std::find_if(sections.begin(), sections.end(), [&](const Section& each) { return each.name == name; });
        return known != sections.end() ? *known : sections.emplace_back(Section{std::string(name), {}});
    }

    NewFile file;
    std::vector<Section> sections;
};

namespace {

// A line break inside a name or value would begin a line of its own and so forge another key or
// section.
bool onOneLine(std::string_view text) { return text.find_first_of("\r\n") == std::string_view::npos; }

}  // namespace

MIniHandle MIniStartS(const char* path) {
    if (!path) return nullptr;
    std::unique_ptr<MIniRecord> ini(new (std::nothrow) MIniRecord(path));
    return ini && ini->file.stream() ? ini.release() : nullptr;
}

int32_t MIniWriteS(MIniHandle ini, const MIniEntry* entry) {
    constexpr uint32_t kText = 2;
    if (!ini || !entry || !entry->section || !entry->key || !entry->value || entry->type != kText) return 0;
    const std::string_view section = entry->section, key = entry->key;
    // The length is an upper limit: "12345" with 3 gives "123", and a zero before that ends the
    // value earlier.
    const std::string_view value(entry->value, strnlen(entry->value, entry->length));
    if (!onOneLine(section) || !onOneLine(key) || !onOneLine(value)) return 0;
    ini->section(section).lines.append(key).append("=").append(value).append("\n");
    return 1;
}

int32_t MIniEndS(MIniHandle ini) {
    if (!ini) return 0;
    // Owns the record from here on, so the handle is used up even when the commit fails.
    const std::unique_ptr<MIniRecord> last(ini);
    std::string text;
    for (const auto& [name, lines] : last->sections) text.append("[").append(name).append("]\n").append(lines);
    // A byte that does not fit makes commit() fail.
    MStreamWrite(last->file.stream(), text.data(), static_cast<uint32_t>(text.size()));
    return last->file.commit();
}

// Makes imagelib/text/bidi_classes.cpp out of the Unicode Character Database:
//
//     bidi_classes UnicodeData.txt DerivedAge.txt > imagelib/text/bidi_classes.cpp
//
// Texts are reordered as Unicode 5.1 has it, so that a newer database changes nothing about books that are there.

#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

// Both ends belong to the range. The default name lets kBlocks spell out just the blocks that are
// not L.
struct Range {
    uint32_t first, last;
    std::string name = "L";
};

// Whatever has no class of its own takes that of its block; outside all blocks it is L.
const std::vector<Range> kBlocks = {
    {0x0000, 0x007F},       {0x0080, 0x00FF},       {0x0100, 0x017F},        {0x0180, 0x024F},
    {0x0250, 0x02AF},       {0x02B0, 0x02FF},       {0x0300, 0x036F, "NSM"}, {0x0370, 0x03FF},
    {0x0400, 0x04FF},       {0x0500, 0x052F},       {0x0530, 0x058F},        {0x0590, 0x05FF, "R"},
    {0x0600, 0x06FF, "AL"}, {0x0700, 0x074F, "AL"}, {0x0750, 0x077F, "AL"},  {0x0780, 0x07BF, "AL"},
    {0x07C0, 0x07FF, "R"},  {0x0900, 0x097F},       {0x0980, 0x09FF},        {0x0A00, 0x0A7F},
    {0x0A80, 0x0AFF},       {0x0B00, 0x0B7F},       {0x0B80, 0x0BFF},        {0x0C00, 0x0C7F},
    {0x0C80, 0x0CFF},       {0x0D00, 0x0D7F},       {0x0D80, 0x0DFF},        {0x0E00, 0x0E7F},
    {0x0E80, 0x0EFF},       {0x0F00, 0x0FFF},       {0x1000, 0x109F},        {0x10A0, 0x10FF},
    {0x1100, 0x11FF},       {0x1200, 0x137F},       {0x1380, 0x139F},        {0x13A0, 0x13FF},
    {0x1400, 0x167F},       {0x1680, 0x169F},       {0x16A0, 0x16FF},        {0x1700, 0x171F},
    {0x1720, 0x173F},       {0x1740, 0x175F},       {0x1760, 0x177F},        {0x1780, 0x17FF},
    {0x1800, 0x18AF},       {0x1900, 0x194F},       {0x1950, 0x197F},        {0x1980, 0x19DF},
    {0x19E0, 0x19FF},       {0x1A00, 0x1A1F},       {0x1B00, 0x1B7F},        {0x1B80, 0x1BBF},
    {0x1C00, 0x1C4F},       {0x1C50, 0x1C7F},       {0x1D00, 0x1D7F},        {0x1D80, 0x1DBF},
    {0x1DC0, 0x1DFF},       {0x1E00, 0x1EFF},       {0x1F00, 0x1FFF},        {0x2000, 0x206F},
    {0x2070, 0x209F},       {0x20A0, 0x20CF},       {0x20D0, 0x20FF},        {0x2100, 0x214F},
    {0x2150, 0x218F},       {0x2190, 0x21FF},       {0x2200, 0x22FF},        {0x2300, 0x23FF},
    {0x2400, 0x243F},       {0x2440, 0x245F},       {0x2460, 0x24FF},        {0x2500, 0x257F},
    {0x2580, 0x259F},       {0x25A0, 0x25FF},       {0x2600, 0x26FF},        {0x2700, 0x27BF},
    {0x27C0, 0x27EF},       {0x27F0, 0x27FF},       {0x2800, 0x28FF},        {0x2900, 0x297F},
    {0x2980, 0x29FF},       {0x2A00, 0x2AFF},       {0x2B00, 0x2BFF},        {0x2C00, 0x2C5F},
    {0x2C60, 0x2C7F},       {0x2C80, 0x2CFF},       {0x2D00, 0x2D2F},        {0x2D30, 0x2D7F},
    {0x2D80, 0x2DDF},       {0x2DE0, 0x2DFF},       {0x2E00, 0x2E7F},        {0x2E80, 0x2EFF},
    {0x2F00, 0x2FDF},       {0x2FF0, 0x2FFF},       {0x3000, 0x303F},        {0x3040, 0x309F},
    {0x30A0, 0x30FF},       {0x31F0, 0x31FF},       {0x3100, 0x312F},        {0x31A0, 0x31BF},
    {0x3130, 0x318F},       {0x3190, 0x319F},       {0x31C0, 0x31EF},        {0x3200, 0x32FF},
    {0x3300, 0x33FF},       {0x3400, 0x4DBF},       {0x4DC0, 0x4DFF},        {0x4E00, 0x9FFF},
    {0xA000, 0xA48F},       {0xA490, 0xA4CF},       {0xA500, 0xA63F},        {0xA640, 0xA69F},
    {0xA700, 0xA71F},       {0xA720, 0xA7FF},       {0xA800, 0xA82F},        {0xA840, 0xA87F},
    {0xA880, 0xA8DF},       {0xA900, 0xA92F},       {0xA930, 0xA95F},        {0xAA00, 0xAA5F},
    {0xAC00, 0xD7AF},       {0xD800, 0xDFFF},       {0xE000, 0xF8FF},        {0xF900, 0xFAFF},
    {0xFB00, 0xFB4F},       {0xFB50, 0xFDFF, "AL"}, {0xFE00, 0xFE0F},        {0xFE10, 0xFE1F},
    {0xFE20, 0xFE2F},       {0xFE30, 0xFE4F},       {0xFE50, 0xFE6F},        {0xFE70, 0xFEFF, "AL"},
    {0xFF00, 0xFFEF},       {0xFFF0, 0xFFFF}};

// Where the engine departs from the database, or states it.
const std::vector<Range> kOwn = {
    {0x0000, 0x0008, "BN"},  {0x0009, 0x0009, "S"},   {0x000A, 0x000A, "B"},   {0x000B, 0x000B, "S"},
    {0x000C, 0x000C, "WS"},  {0x000D, 0x000D, "B"},   {0x000E, 0x001B, "BN"},  {0x001C, 0x001E, "B"},
    {0x001F, 0x001F, "S"},   {0x0020, 0x0020, "WS"},  {0x0021, 0x0022, "ON"},  {0x0023, 0x0025, "ET"},
    {0x0026, 0x002A, "ON"},  {0x002B, 0x002B, "ES"},  {0x002C, 0x002C, "CS"},  {0x002D, 0x002D, "ES"},
    {0x002E, 0x002F, "CS"},  {0x0030, 0x0039, "EN"},  {0x003A, 0x003A, "CS"},  {0x003B, 0x0040, "ON"},
    {0x005B, 0x0060, "ON"},  {0x007B, 0x007E, "ON"},  {0x007F, 0x007F, "BN"},  {0x2000, 0x200A, "WS"},
    {0x200B, 0x200D, "BN"},  {0x2010, 0x2027, "ON"},  {0x2028, 0x2028, "WS"},  {0x2029, 0x2029, "B"},
    {0x202A, 0x202A, "LRE"}, {0x202B, 0x202B, "RLE"}, {0x202C, 0x202C, "PDF"}, {0x202D, 0x202D, "LRO"},
    {0x202E, 0x202E, "RLO"}, {0x202F, 0x202F, "CS"},  {0x2030, 0x2034, "ET"},  {0x2035, 0x2043, "ON"},
    {0x2044, 0x2044, "CS"},  {0x2045, 0x205E, "ON"},  {0x205F, 0x205F, "WS"},  {0x2060, 0x206F, "BN"},
    {0x0600, 0x0603, "AN"},  {0x0606, 0x0607, "ON"},  {0x0609, 0x060A, "ET"},  {0x060C, 0x060C, "CS"},
    {0x060E, 0x060F, "ON"},  {0x0610, 0x061A, "NSM"}, {0x064B, 0x065E, "NSM"}, {0x0660, 0x0669, "AN"},
    {0x066A, 0x066A, "ET"},  {0x066B, 0x066C, "AN"},  {0x0670, 0x0670, "NSM"}, {0x06D6, 0x06DC, "NSM"},
    {0x06DD, 0x06DD, "AN"},  {0x06DE, 0x06E4, "NSM"}, {0x06E7, 0x06E8, "NSM"}, {0x06E9, 0x06E9, "ON"},
    {0x06EA, 0x06ED, "NSM"}, {0x06F0, 0x06F9, "EN"},  {0x0591, 0x05BD, "NSM"}, {0x05BF, 0x05BF, "NSM"},
    {0x05C1, 0x05C2, "NSM"}, {0x05C4, 0x05C5, "NSM"}, {0x05C7, 0x05C7, "NSM"}, {0x200F, 0x200F, "R"}};

// In the order of bidi.h.
const std::vector<std::string> kClasses = {"ON", "L", "R",  "AN", "EN",  "AL",  "NSM", "CS",  "ES", "ET",
                                           "BN", "S", "WS", "B",  "RLO", "RLE", "LRO", "LRE", "PDF"};

// The place in kClasses is the number that gets printed: "L" gives 1, "NSM" gives 6. Reordering
// that list therefore changes the meaning of the output. An unknown name ends the program, and
// since main() prints last, nothing has reached the standard output by then.
uint8_t numberOf(const std::string& name) {
    for (size_t i = 0; i < kClasses.size(); ++i)
        if (kClasses[i] == name) return static_cast<uint8_t>(i);
    std::cerr << "no class " << name << "\n";
    std::exit(1);
}

// Stops at the first character that is no hexadecimal digit, so a whole line may be passed:
// "0600..0603 ; 4.0" gives 0x600. Throws when the text begins with no digit, as an empty one does.
uint32_t hex(const std::string& text) { return static_cast<uint32_t>(std::stoul(text, nullptr, 16)); }

// Callers need not test the stream, since a file that does not open ends the program here.
std::ifstream opened(const char* path) {
    std::ifstream file(path);
    if (file) return file;
    std::cerr << path << " cannot be read\n";
    std::exit(1);
}

// One flag for each code up to 0xFFFF, true if the file gives it an age up to 5.1. A code without
// a line stays false.
std::vector<bool> charactersOf51(const char* path) {
    std::vector<bool> known(0x10000);
    std::ifstream file = opened(path);
    for (std::string line; std::getline(file, line);) {
        const size_t part = line.find(';');
        if (line.empty() || line[0] == '#' || part == std::string::npos) continue;
        // stod skips the blanks before the age and stops after it. The bound lies between 5.1 and
        // 5.2, so it does not matter how 5.1 is rounded as a double.
        if (std::stod(line.substr(part + 1)) > 5.15) continue;
        const size_t dots = line.find("..");
        // Dots count only before the semicolon, since a remark at the end of the line may hold
        // some too. Without dots, npos is larger than `part`, and the line stands for one code.
        const uint32_t first = hex(line), last = dots < part ? hex(line.substr(dots + 2)) : first;
        for (uint32_t code = first; code <= last && code < known.size(); ++code) known[code] = true;
    }
    return known;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "bidi_classes UnicodeData.txt DerivedAge.txt\n";
        return 2;
    }
    // The classes go on in three layers, each over the one before: blocks, then the database, then
    // kOwn. What none of them touches stays L.
    std::vector<uint8_t> classes(0x10000, numberOf("L"));
    std::vector<bool> isInBlock(0x10000);
    const auto set = [&](const Range& range) {
        for (uint32_t code = range.first; code <= range.last; ++code) classes[code] = numberOf(range.name);
    };
    for (const Range& block : kBlocks) {
        set(block);
        for (uint32_t code = block.first; code <= block.last; ++code) isInBlock[code] = true;
    }

    const std::vector<bool> known = charactersOf51(arguments[2]);
    std::ifstream data = opened(arguments[1]);
    // Lives outside the loop because UnicodeData.txt gives a large range as two lines, one for its
    // first and one for its last code.
    uint32_t first = 0;
    for (std::string line; std::getline(data, line);) {
        std::istringstream fields(line);
        std::string code, name, category, combining, bidi;
        for (std::string* field : {&code, &name, &category, &combining, &bidi}) std::getline(fields, *field, ';');
        const uint32_t last = hex(code);
        // The database is sorted by code, so nothing below 0x10000 can follow.
        if (last > 0xFFFF) break;
        // After the line for 4E00, the one named "<CJK Ideograph, Last>" leaves `first` alone, so
        // that the range up to its own code is filled.
        if (!name.ends_with(", Last>")) first = last;
        // A character newer than 5.1 keeps the class of its block. As `known` is tested first,
        // numberOf() is not asked about classes that came with later versions, such as LRI, which
        // would end the program.
        for (uint32_t each = first; each <= last; ++each)
            if (known[each] && isInBlock[each]) classes[each] = numberOf(bidi);
    }
    // Comes last, since it has to replace what the database says, whatever the age or block of the
    // code.
    for (const Range& range : kOwn) set(range);

    // The 65536 classes are cut into 1024 pages of 64, and equal pages are stored once. The class
    // of a code is then kBidiClasses[kBidiPages[code / 64] * 64 + code % 64]: 0x05D0 is 1488, so
    // its page number is at 23 and its place in the page is 16.
    constexpr size_t kPage = 64;
    std::map<std::vector<uint8_t>, size_t> pages;
    std::vector<size_t> index;
    std::vector<uint8_t> content;
    for (size_t start = 0; start < classes.size(); start += kPage) {
        const std::vector<uint8_t> page(classes.begin() + start, classes.begin() + start + kPage);
        // The size is taken before the insertion, so a new page gets the number of pages so far,
        // which is also its place in `content`. A page seen before keeps its number.
        const auto [entry, isNew] = pages.try_emplace(page, pages.size());
        index.push_back(entry->second);
        if (isNew) content.insert(content.end(), page.begin(), page.end());
    }
    // Both tables are printed as uint8_t, so there may be at most 256 different pages. The cast to
    // int suits %d for either element type.
    const auto print = [](const char* name, const auto& numbers) {
        std::printf("const uint8_t %s[] = {", name);
        for (size_t i = 0; i < numbers.size(); ++i) std::printf("%s%d,", i % 32 ? " " : "\n    ", int(numbers[i]));
        std::printf("\n};\n");
    };
    std::printf("#include \"imagelib/text/bidi.h\"\n\n// Made by tools/bidi_classes.cpp.\n\n// clang-format off\n");
    print("kBidiPages", index);
    std::printf("\n");
    print("kBidiClasses", content);
}

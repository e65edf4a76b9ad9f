/*
 * Builds small TrueType files in memory, so that tests can vary single values or whole tables.
 * Big-endian words are the base for the glyph functions and for TestFont, whose bytes() joins the
 * tables and puts a directory before them. typeface() instead names a real font file on disk.
 */
#pragma once

#include <algorithm>
#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "platform/bytes.h"

// Writes TrueType files of about 1 KB, good ones and others.

inline std::string words(std::initializer_list<int> numbers) {
    std::string bytes;
    for (const int number : numbers) {
        char word[2];
        storeBig16(word, static_cast<uint16_t>(number));
        bytes.append(word, 2);
    }
    return bytes;
}

inline std::string longWord(uint32_t number) {
    return words({static_cast<int>(number >> 16), static_cast<int>(number & 0xFFFF)});
}

struct TestPoint {
    int x, y;
    bool onCurve = true;
};

// A glyph of one or more contours.
inline std::string simpleGlyph(const std::vector<std::vector<TestPoint>>& contours) {
    std::string ends, flags, xs, ys;
    int count = 0, x = 0, y = 0;
    int left = 32767, bottom = 32767, right = -32768, top = -32768;
    for (const auto& contour : contours) {
        for (const TestPoint& point : contour) {
            flags += point.onCurve ? '\1' : '\0';
            xs += words({point.x - x});
            ys += words({point.y - y});
            x = point.x;
            y = point.y;
            left = std::min(left, x);
            right = std::max(right, x);
            bottom = std::min(bottom, y);
            top = std::max(top, y);
        }
        count += static_cast<int>(contour.size());
        ends += words({count - 1});
    }
    return words({static_cast<int>(contours.size()), left, bottom, right, top}) + ends + words({0}) + flags + xs + ys;
}

inline std::string square(int left, int bottom, int size) {
    return simpleGlyph({{{left, bottom}, {left, bottom + size}, {left + size, bottom + size}, {left + size, bottom}}});
}

// Each part has its flags, its glyph and its arguments, as the file has them.
inline std::string compositeGlyph(std::initializer_list<std::initializer_list<int>> parts) {
    std::string bytes = words({-1, 0, 0, 100, 100});
    for (const auto& part : parts) bytes += words(part);
    return bytes;
}

struct TestFont {
    struct Range {
        uint32_t first, last;
        int glyph;
    };
    struct Metrics {
        int advance, bearing;
    };

    int unitsPerEm = 1000;
    int ascender = 800, descender = -200;
    std::vector<std::string> glyphs = {square(0, 0, 500), ""};
    std::vector<Metrics> metrics = {{600, 0}, {250, 0}};
    size_t longMetrics = 0;  // 0: for all glyphs
    bool longLocations = false;
    int encoding = 1;
    std::vector<Range> characters = {{' ', ' ', 1}};
    std::map<std::string, std::string> others;  // tables in place of those that are made; empty: none

    // Writes a cmap subtable of format 4. The delta is added to the character modulo 65536: for
    // the space and glyph 1 it is 1 - 32 = -31, and 32 - 31 gives 1 again. The ranges must be in
    // ascending order, as nothing sorts them here.
    std::string segments() const {
        std::string ends, starts, deltas, offsets;
        auto ranges = characters;
        // The format demands a last segment that ends at 0xFFFF. Here it maps to glyph 0.
        ranges.push_back({0xFFFF, 0xFFFF, 0});
        for (const Range& range : ranges) {
            ends += words({static_cast<int>(range.last)});
            starts += words({static_cast<int>(range.first)});
            deltas += words({range.glyph - static_cast<int>(range.first)});
            offsets += words({0});
        }
        const int count = static_cast<int>(ranges.size());
        // The length is 16 bytes and 8 for each segment, so 32 for the space and the closing
        // segment.
        return words({4, 16 + 8 * count, 0, 2 * count, 0, 0, 0}) + ends + words({0}) + starts + deltas + offsets;
    }

    // Format 12 with 32-bit codes, for characters beyond 0xFFFF. It has 16 bytes of header and 12
    // for each range, and needs no closing range.
    std::string groups() const {
        const auto count = static_cast<uint32_t>(characters.size());
        std::string bytes = words({12, 0}) + longWord(16 + 12 * count) + longWord(0) + longWord(count);
        for (const Range& range : characters)
            bytes += longWord(range.first) + longWord(range.last) + longWord(static_cast<uint32_t>(range.glyph));
        return bytes;
    }

    std::string bytes() const {
        const size_t longCount = longMetrics ? longMetrics : metrics.size();
        std::string glyf, loca, hmtx;
        // loca has one entry more than there are glyphs, as a glyph ends where the next begins. An
        // empty glyph repeats the offset.
        for (size_t i = 0; i <= glyphs.size(); ++i) {
            // Short locations store half the offset, so glyphs are padded to an even size. The
            // default square takes 34 bytes, which gives 0, 17 and 17 for the two default glyphs.
            loca += longLocations ? longWord(static_cast<uint32_t>(glyf.size()))
                                  : words({static_cast<int>(glyf.size() / 2)});
            if (i < glyphs.size()) glyf += glyphs[i] + std::string(glyphs[i].size() % 2, '\0');
        }
        // Behind the long metrics only bearings follow. Those glyphs share the last advance
        // written.
        for (size_t i = 0; i < metrics.size(); ++i)
            hmtx += i < longCount ? words({metrics[i].advance, metrics[i].bearing}) : words({metrics[i].bearing});

        // The runs of zeros place each value at the offset that the format fixes, such as
        // unitsPerEm at byte 18 of "head" and the kind of locations at byte 50. Encoding 10
        // chooses format 12 for the characters, any other format 4.
        std::map<std::string, std::string> tables = {
            {"OS/2", std::string(32, '\0') + "\2\4\6\3\5\4\5\2\3\4" + std::string(36, '\0')},
            {"cmap", words({0, 1, 3, encoding, 0, 12}) + (encoding == 10 ? groups() : segments())},
            {"glyf", glyf},
            {"head", std::string(18, '\0') + words({unitsPerEm}) + std::string(16, '\0') +
                         words({-50, -200, 900, 850}) + std::string(6, '\0') + words({longLocations, 0})},
            {"hhea", words({1, 0, ascender, descender}) + std::string(26, '\0') + words({static_cast<int>(longCount)})},
            {"hmtx", hmtx},
            {"loca", loca},
            {"maxp", words({1, 0, static_cast<int>(glyphs.size())}) + std::string(26, '\0')},
            {"post", std::string(32, '\0')},
        };
        // Replacements come before the removal of empty tables, so an empty replacement takes a
        // table out of the file.
        for (const auto& [tag, table] : others) tables[tag] = table;
        std::erase_if(tables, [](const auto& table) { return table.second.empty(); });

        std::string directory = words({1, 0, static_cast<int>(tables.size()), 0, 0, 0}), content;
        // Offsets count from the start of the file, behind 12 bytes of header and 16 for each
        // table: 156 with all nine. The map keeps the tags sorted, as the directory wants them.
        // Tags must have four characters.
        const size_t start = 12 + 16 * tables.size();
        for (const auto& [tag, table] : tables) {
            directory += tag + longWord(0) + longWord(static_cast<uint32_t>(start + content.size())) +
                         longWord(static_cast<uint32_t>(table.size()));
            content += table;
        }
        return directory + content;
    }
};

// One of the typefaces that the tests share.
inline std::string typeface(const std::string& name) {
    const std::string settings = ZEL_FONTS;
    return settings.substr(0, settings.rfind('/')) + "/files/" + name + ".ttf";
}

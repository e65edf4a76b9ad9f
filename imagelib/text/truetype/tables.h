#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "imagelib/text/text.h"
#include "platform/bytes.h"
#include "platform/result.h"

// What an open font keeps in memory. Numbers of the file lead to other places in the file, so every one of them is
// looked up with its bounds.

namespace truetype {

// Where a table lies, cut to what the file has.
struct Extent {
    uint32_t offset = 0;
    uint32_t size = 0;
};

// A part of the file, as it stands there.
class TableBytes {
public:
    // All of it, or a failure.
    Result load(MStreamHandle stream, Extent extent);

    uint32_t size() const { return m_size; }
    std::optional<uint16_t> u16(uint64_t at) const {
        if (at + 2 > m_size) return std::nullopt;
        return loadBig16(m_bytes.get() + at);
    }
    std::optional<uint32_t> u32(uint64_t at) const {
        if (at + 4 > m_size) return std::nullopt;
        return loadBig32(m_bytes.get() + at);
    }

private:
    std::unique_ptr<uint8_t[]> m_bytes;
    uint32_t m_size = 0;
};

// Finds the glyph of a character.
class CharacterMap {
public:
    // Chooses one of the maps in the table.
    Result load(MStreamHandle stream, Extent cmap);
    uint32_t encoding() const { return m_encoding; }
    // 0: the font lacks it.
    uint32_t glyphOf(uint32_t character) const;

private:
    Result loadMap(MStreamHandle stream, Extent cmap, uint32_t offset, uint32_t encoding);
    Result loadSegments(MStreamHandle stream, Extent rest);
    Result loadGroups(MStreamHandle stream, Extent rest);
    uint32_t findInSegments(uint32_t code) const;
    uint32_t findInGroups(uint32_t code) const;

    TableBytes m_bytes;
    uint32_t m_encoding = kUnicodeMap;
    uint32_t m_count = 0;  // of segments or groups
};

// A glyph while it is put together. Kept by the font, so that its memory serves the next one too.
struct Points {
    std::vector<uint16_t> contourEnds;
    std::vector<uint8_t> flags;
    std::vector<int16_t> x, y;
    std::vector<uint8_t> source;
};

// Glyphs that are parts of others, by where they lie.
struct KeptParts {
    std::unordered_map<uint32_t, std::vector<uint8_t>> bytes;
    size_t size = 0;
};

}  // namespace truetype

struct TTFFontTables {
    truetype::CharacterMap characters;
    truetype::TableBytes metrics;
    truetype::TableBytes locations;
    truetype::Extent glyphs;
    truetype::Points points;
    truetype::KeptParts parts;
};

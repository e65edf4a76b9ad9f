/*
 * Finds the glyph number for a character code in a font's character map. Loading tries the Windows
 * maps in order of preference and keeps the bytes of the first one that reads well, with its
 * encoding and the number of its ranges. The lookup then searches those bytes in place, so it
 * needs a load that succeeded. The sizes checked while loading are what lets the searches read
 * range fields without asking whether they are there. Glyph 0 stands for a character that the font
 * lacks.
 */
#include <algorithm>
#include <iterator>

#include "imagelib/text/truetype/tables.h"
#include "platform/windows_1252.h"

namespace {

// Symbol fonts keep their glyphs at U+F020 to U+F0FF, for the bytes of an 8-bit text.
uint32_t symbolCode(uint32_t character) {
    if (FindInUnicodeArray(character)) {
        // The place in the table gives the byte: the euro sign, U+20AC, stands first, so it
        // becomes 0x80 and then U+F080.
        const auto found = std::find(kWindows1252.begin(), kWindows1252.end(), character);
        character = 0x80 + static_cast<uint32_t>(std::distance(kWindows1252.begin(), found));
    }
    return (character + 0xF000) & 0xFFFF;
}

// The first of `count` sorted ranges that doesn't end before the code.
template <class EndOf>
uint32_t findRange(uint32_t count, uint32_t code, EndOf endOf) {
    // The result equals the given count if every range ends before the code. With ends 10, 20, 30
    // and code 15, the end 20 leaves one range to look at, its end 10 is passed over, and 1 is
    // returned.
    uint32_t first = 0;
    while (count > 0) {
        const uint32_t half = count / 2;
        if (endOf(first + half) < code) {
            first += half + 1;
            count -= half + 1;
        } else {
            count = half;
        }
    }
    return first;
}

constexpr uint32_t kSegmentsHeader = 14;
constexpr uint32_t kGroupsHeader = 16;
constexpr uint32_t kGroupSize = 12;

}  // namespace

extern "C" uint32_t FindInUnicodeArray(uint32_t character) {
    return character != 0 && std::count(kWindows1252.begin(), kWindows1252.end(), character) != 0;
}

namespace truetype {

Result CharacterMap::load(MStreamHandle stream, Extent cmap) {
    if (cmap.size < 4) return kReadFailed;
    TableBytes records;
    ZEL_TRY(records.load(stream, {cmap.offset, 4}));
    // Read as signed, so a count of 0x8000 or more is turned down as well, and the size below
    // can't overflow.
    const auto count = static_cast<int16_t>(*records.u16(2));
    if (count < 1) return kUnsupported;
    const uint32_t size = 4 + 8 * static_cast<uint32_t>(count);
    if (cmap.size < size) return kReadFailed;
    ZEL_TRY(records.load(stream, {cmap.offset, size}));

    // Emoji stand in the largest map alone. Some fonts have one that cannot be read, and a good one beside it.
    constexpr uint32_t kWindows = 3;
    Result result = kUnsupported;
    for (const uint32_t encoding : {kWholeUnicodeMap, kUnicodeMap, kSymbolMap})
        for (uint32_t at = 4; at < size; at += 8) {
            // Platform and encoding are two 16-bit numbers read as one, so encoding 10 is looked
            // for as 0x0003000A.
            if (*records.u32(at) != (kWindows << 16 | encoding)) continue;
            result = loadMap(stream, cmap, *records.u32(at + 4), encoding);
            if (result == kOk) return kOk;
        }
    return result;
}

Result CharacterMap::loadMap(MStreamHandle stream, Extent cmap, uint32_t offset, uint32_t encoding) {
    // Offsets count from the start of the cmap table. Without this check the subtraction below
    // would wrap.
    if (offset > cmap.size) return kReadFailed;
    const Extent rest = {cmap.offset + offset, cmap.size - offset};
    m_encoding = encoding;
    return encoding == kWholeUnicodeMap ? loadGroups(stream, rest) : loadSegments(stream, rest);
}

// Format 4. Some fonts give a length that is too large, or too small for the segments alone.
Result CharacterMap::loadSegments(MStreamHandle stream, Extent rest) {
    if (rest.size < kSegmentsHeader) return kReadFailed;
    ZEL_TRY(m_bytes.load(stream, {rest.offset, kSegmentsHeader}));
    const uint32_t length = *m_bytes.u16(2);
    m_count = *m_bytes.u16(6) / 2u;
    // Four arrays of 2-byte numbers, and 2 bytes of padding behind the first. Two segments need 32
    // bytes: a stated length of 20 is raised to 32, and one beyond the table is lowered to what is
    // left.
    const uint32_t segments = kSegmentsHeader + 2 + 8 * m_count;
    if (rest.size < segments) return kReadFailed;
    return m_bytes.load(stream, {rest.offset, std::min(std::max(length, segments), rest.size)});
}

// Format 12.
Result CharacterMap::loadGroups(MStreamHandle stream, Extent rest) {
    if (rest.size < kGroupsHeader) return kReadFailed;
    ZEL_TRY(m_bytes.load(stream, {rest.offset, kGroupsHeader}));
    m_count = *m_bytes.u32(12);
    // In 32 bits, 0x40000001 groups would seem to take 28 bytes. Once the 32-bit length in the
    // file equals this sum, the cast below loses nothing.
    const uint64_t size = kGroupsHeader + uint64_t{kGroupSize} * m_count;
    if (*m_bytes.u16(0) != 12 || *m_bytes.u32(4) != size) return kBadArgument;
    if (rest.size < size) return kReadFailed;
    return m_bytes.load(stream, {rest.offset, static_cast<uint32_t>(size)});
}

uint32_t CharacterMap::glyphOf(uint32_t character) const {
    if (m_encoding == kWholeUnicodeMap) return findInGroups(character);
    // symbolCode keeps 16 bits, so 0x10041 would otherwise be found as U+F041, the letter A.
    if (character > 0xFFFF) return 0;
    return findInSegments(m_encoding == kSymbolMap ? symbolCode(character) : character);
}

uint32_t CharacterMap::findInSegments(uint32_t code) const {
    const uint32_t ends = kSegmentsHeader, starts = ends + 2 * m_count + 2;
    const uint32_t deltas = starts + 2 * m_count, offsets = deltas + 2 * m_count;
    const uint32_t segment =
        findRange(m_count, code, [&](uint32_t index) { return uint32_t{*m_bytes.u16(ends + 2 * index)}; });
    if (segment == m_count) return 0;
    const uint32_t start = *m_bytes.u16(starts + 2 * segment);
    if (start > code) return 0;
    const uint32_t delta = *m_bytes.u16(deltas + 2 * segment);
    // Counted from where it stands itself.
    const uint32_t place = offsets + 2 * segment;
    const uint32_t offset = *m_bytes.u16(place) & ~1u;
    // The sum wraps at 65536, which lets a delta count downwards: 65472 takes code 65 to glyph 1.
    if (offset == 0) return (code + delta) & 0xFFFF;
    const uint32_t at = place + offset + 2 * (code - start);
    // An offset that leads back into the offsets themselves names no glyph.
    if (at < offsets + 2 * m_count) return 0;
    // The glyph array has no stated end, so a place behind the loaded bytes counts as glyph 0.
    // Glyph 0 stays 0 and gets no delta, or a missing character would turn into a real glyph.
    const uint32_t glyph = m_bytes.u16(at).value_or(0);
    return glyph == 0 ? 0 : (glyph + delta) & 0xFFFF;
}

uint32_t CharacterMap::findInGroups(uint32_t code) const {
    const auto number = [&](uint32_t group, uint32_t field) {
        return *m_bytes.u32(kGroupsHeader + uint64_t{kGroupSize} * group + 4 * field);
    };
    const uint32_t group = findRange(m_count, code, [&](uint32_t index) { return number(index, 1); });
    if (group == m_count || number(group, 0) > code) return 0;
    // Glyphs run on with the codes: in a group from 0x1F600 that starts at glyph 5, 0x1F601 is
    // glyph 6.
    return number(group, 2) + (code - number(group, 0));
}

}  // namespace truetype

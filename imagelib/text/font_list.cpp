/*
 * Finds glyphs by asking font files in their order, each opened when its turn comes. All lookups
 * go through load, which opens the font and fetches an outline. The first error ends a search,
 * even if a later font could have served.
 */
#include "imagelib/text/font_list.h"

#include <utility>

#include "imagelib/text/arabic.h"
#include "imagelib/text/arabic_letters.h"

// "a||b" gives "a" and "|b": the second bar meets an empty path and becomes part of it.
FontList::FontList(std::string_view paths) {
    std::string path;
    for (const char c : paths) {
        if (c == '|' && !path.empty())
            m_fonts.push_back({std::exchange(path, {})});
        else
            path += c;
    }
    if (!path.empty()) m_fonts.push_back({path});
}

FontList::~FontList() {
    for (const Font& font : m_fonts) CloseTTFFileEx(font.file);
}

Result FontList::open(size_t index, TTFFontFile*& font) {
    Font& entry = m_fonts[index];
    if (!entry.file) ZEL_TRY(OpenTTFFileEx(&entry.file, entry.path.c_str()));
    font = entry.file;
    return font->info->unitsPerEm == 0 ? kBadArgument : kOk;
}

// A missing character is no error: found turns false, and the outline is the font's fallback,
// which find keeps if nobody does better.
Result FontList::load(size_t font, char32_t character, Glyph& glyph, bool& found) {
    TTFFontFile* file = nullptr;
    ZEL_TRY(open(font, file));
    uint32_t hasIt = 0;
    glyph.font = font;
    glyph.outline.reset(ZMTE_Core_LoadCoords(file, character, 80, 32, &hasIt));
    found = hasIt != 0;
    return glyph.outline ? kOk : kFailed;
}

Result FontList::find(char32_t character, Glyph& glyph) {
    if (m_fonts.empty()) return kBadArgument;
    const char16_t unit = character > 0xFFFF ? u'\0' : static_cast<char16_t>(character);
    const char32_t plain = unit ? plainLetterOf(unit) : character;
    bool found = false;
    for (size_t i = 0; i < m_fonts.size(); ++i) {
        ZEL_TRY(load(i, character, glyph, found));
        if (found) return kOk;
        // A vowel sign stays with the letters around it.
        if (isHarakaForm(unit)) ZEL_TRY(load(i, plain, glyph, found));
        if (found) return kOk;
    }
    // The plain letter is tried only after every font was asked for the exact form, so a later
    // font's exact form wins over an earlier one's plain letter.
    for (size_t i = 0; plain != character && i < m_fonts.size() && !found; ++i) ZEL_TRY(load(i, plain, glyph, found));
    return kOk;
}

Result FontList::has(char32_t character, bool& found) {
    Glyph glyph;
    found = false;
    for (size_t i = 0; i < m_fonts.size() && !found; ++i) ZEL_TRY(load(i, character, glyph, found));
    return kOk;
}

Result FontList::measure(char32_t character, int32_t& width) {
    Glyph glyph;
    ZEL_TRY(find(character, glyph));
    const int32_t unitsPerEm = infoOf(glyph.font)->unitsPerEm;
    // With 2048 units per em, an advance of 1025 is 512.5 and becomes 513. The divisor isn't zero,
    // since open refuses such fonts.
    width = (unitsPerEm + static_cast<int32_t>(glyph.outline->advanceWidth) * 1024 - 1) / unitsPerEm;
    return kOk;
}

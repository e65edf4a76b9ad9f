/*
 * Stores a project's fonts by id and hands out free ids. A new font keeps the id it asks for if
 * that is free or already holds an equal font, and otherwise gets another. Replacing a font tells
 * the project, which needs both the old and the new record.
 */
#include "document/node/font_list.h"

#include <algorithm>

#include "document/node/project.h"
#include "foundation/wide_string.h"

namespace ProjectEngine {
namespace {

bool isSameFont(const tagPEFont& a, const tagPEFont& b) {
    return a.height == b.height && a.bold == b.bold && a.italic == b.italic && a.align == b.align &&
           MWCsNICmp(a.face, b.face, tagPEFont::kLongestFace) == 0;
}

tagPEFont orZeros(const tagPEFont* font) { return font ? *font : tagPEFont{}; }

}  // namespace

int32_t CPEFontList::GetIndex(int32_t* ids, int32_t most) const {
    const int32_t count = std::min(most, Count());
    auto entry = m_fonts.begin();
    for (int32_t i = 0; ids && i < count; ++i, ++entry) ids[i] = entry->first;
    return count;
}

// Points into the map: it stays valid until that id is deleted, and shows later replacements.
const tagPEFont* CPEFontList::GetFont(int32_t id) const {
    const auto entry = m_fonts.find(id);
    return entry == m_fonts.end() ? nullptr : &entry->second;
}

bool CPEFontList::GetFont(int32_t id, tagPEFont* out) const {
    const tagPEFont* font = out ? GetFont(id) : nullptr;
    if (font) *out = *font;
    return font != nullptr;
}

int32_t CPEFontList::SetNewFont(const tagPEFont* font, int32_t id) {
    id = std::max(id, 1);
    // Only the id asked for is compared. With 1, 2 and 4 taken by other fonts, asking for 1 gives
    // 3.
    if (const tagPEFont* holder = GetFont(id)) {
        if (isSameFont(*holder, orZeros(font))) return id;
        id = freeIdAbove(id);
    }
    ParseInsertFont(id, orZeros(font));
    return id;
}

// Or the lowest free one, when there is none above. Every text without an id asks for 1, so the ids that are known to
// be taken are not walked again.
int32_t CPEFontList::freeIdAbove(int32_t id) {
    while (m_fonts.contains(m_takenBelow)) ++m_takenBelow;
    for (id = std::max(id, m_takenBelow); m_fonts.contains(id); ++id)
        if (id == INT32_MAX) return m_takenBelow;
    return id;
}

bool CPEFontList::SetPEFont(int32_t id, const tagPEFont* font) {
    return !(m_project && m_project->projectValues().locked) && PESetPEFont(id, font);
}

bool CPEFontList::PESetPEFont(int32_t id, const tagPEFont* font) {
    const tagPEFont after = orZeros(font);
    tagPEFont before;
    // Copied out first, because the insertion overwrites it.
    const bool replaces = GetFont(id, &before);
    ParseInsertFont(id, after);
    if (replaces && m_project) m_project->FontUpdated(id, before, after);
    return true;
}

void CPEFontList::PESetPEFont(const Fonts& fonts) {
    for (const auto& [id, font] : fonts) PESetPEFont(id, &font);
}

void CPEFontList::DeletePEFont(int32_t id) {
    m_fonts.erase(id);
    // An id that becomes free must not lie below the mark.
    if (id >= 1) m_takenBelow = std::min(m_takenBelow, id);
}

void CPEFontList::DeletePEFont(const Fonts& fonts) {
    // Works on a copy, as the argument may be this list's own map.
    for (const auto& entry : Fonts(fonts)) DeletePEFont(entry.first);
}

}  // namespace ProjectEngine

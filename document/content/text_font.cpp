// A text's font, and how it is stored: as an id in the project's list, and what differs from the font there.

#include "document/content/text_layer.h"
#include "document/node/object.h"
#include "document/node/project.h"
#include "document/util/fill_text.h"

namespace ProjectEngine {
namespace {

// Leaves a field unset where both fonts agree, so that overridden() lets it follow the list.
FontOverrides differences(const tagPEFont& font, const tagPEFont& listed) {
    FontOverrides overrides;
    if (ViewOf(font.face) != listed.face) overrides.face = CQuvStringW(font.face);
    if (font.height != listed.height) overrides.height = font.height;
    if (font.align != listed.align) overrides.align = font.align;
    // Any value but 0 means bold, so 1 and 2 count as equal.
    if (!font.bold != !listed.bold) overrides.bold = font.bold != 0;
    if (!font.italic != !listed.italic) overrides.italic = font.italic != 0;
    return overrides;
}

tagPEFont overridden(tagPEFont font, const FontOverrides& overrides) {
    if (overrides.face) fillText(*overrides.face, font.face, tagPEFont::kLongestFace + 1);
    if (overrides.height) font.height = *overrides.height;
    if (overrides.align) font.align = *overrides.align;
    if (overrides.bold) font.bold = *overrides.bold;
    if (overrides.italic) font.italic = *overrides.italic;
    return font;
}

}  // namespace

CPEFontList* CPETextLayer::GetFontList() const {
    CPEProject* project = owner() ? owner()->GetProject() : nullptr;
    return project ? &project->GetFontList() : nullptr;
}

// An id that the list lacks, or a text outside a project, starts from a default font; the
// overrides go on top.
void CPETextLayer::ParsePrepareFont() {
    const CPEFontList* fonts = GetFontList();
    const tagPEFont* listed = fonts ? fonts->GetFont(m_values.fontId) : nullptr;
    m_font = overridden(listed ? *listed : tagPEFont{}, m_values.overrides);
}

// The id has to be settled first, since the overrides are worked out against the font that it
// names. Outside a project both stay as they are.
void CPETextLayer::prepareFontForSaving() {
    CPEFontList* fonts = GetFontList();
    if (!fonts) return;
    const tagPEFont* listed = fonts->GetFont(m_values.fontId);
    // That a text names no face cannot be stored as a difference.
    if (!listed || (!*m_font.face && *listed->face)) m_values.fontId = fonts->SetNewFont(&m_font, m_values.fontId);
    m_values.overrides = differences(m_font, *fonts->GetFont(m_values.fontId));
}

bool CPETextLayer::GetFont(tagPEFont* font) const {
    if (font) *font = m_font;
    return font != nullptr;
}

bool CPETextLayer::SetPEFont(const tagPEFont* font) {
    if (!font || !setUnlessLocked(m_font, *font)) return false;
    m_font.size = sizeof m_font;
    // The caller's array may be full to its last place, while the face is read up to a terminator.
    m_font.face[tagPEFont::kLongestFace] = 0;
    recordLayout();
    updateTwin();
    return true;
}

void CPETextLayer::FontUpdated(int32_t id, const tagPEFont& before, const tagPEFont& after) {
    if (id != m_values.fontId) return;
    // Worked out from m_font, as SetPEFont leaves m_values.overrides alone. A text of height 70
    // under a listed 50 keeps its 70 when the list changes to 20, while a face that agreed turns
    // into the new one.
    FontOverrides own = differences(m_font, before);
    // The size that a design size gives is the text's own.
    if (hasDesignSizes(GetLayoutInfo().mode) && m_values.layouts.first()) own.height = m_font.height;
    m_font = overridden(after, own);
    updateTwin();
}

}  // namespace ProjectEngine

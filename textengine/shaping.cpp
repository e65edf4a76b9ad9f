/*
 * Turns one paragraph into glyphs and a width for each unit of text, then hands out its lines. ICU
 * marks where clusters and lines may start, the clusters are gathered into runs, HarfBuzz shapes
 * each run, and the advances are summed into positions, so that a width is one subtraction. Glyphs
 * are kept in the order of the text, and only line() puts them in visual order. The paragraph
 * views the caller's text without copying it, so that text has to outlive it.
 */
#include "textengine/shaping.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <numeric>

namespace TextEngine {
namespace {

constexpr char16_t kSoftHyphen = 0x00AD;

Result findBoundaries(UBreakIteratorType kind, std::u16string_view text, std::vector<bool>& boundaries) {
    UErrorCode error = U_ZERO_ERROR;
    const Owned<UBreakIterator, ubrk_close> breaks(ubrk_open(kind, "", text.data(), int32_t(text.size()), &error));
    if (U_FAILURE(error)) return kNoMemory;
    // One entry more than the text has units, for its start and its end both count as boundaries.
    // A search for the next boundary stops at that last entry.
    boundaries.assign(text.size() + 1, false);
    for (int32_t at = ubrk_first(breaks.get()); at != UBRK_DONE; at = ubrk_next(breaks.get())) boundaries[at] = true;
    return kOk;
}

// Digits, spaces and punctuation have none of their own.
hb_script_t scriptAt(std::u16string_view text, size_t at) {
    UChar32 character;
    U16_NEXT(text.data(), at, text.size(), character);
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), character);
    return script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_UNKNOWN ? HB_SCRIPT_COMMON : script;
}

// Only a cluster of a single unit can pass, so a blank that carries a combining mark goes through
// the usual search for a font.
bool isBlankIn(const Face& face, std::u16string_view cluster) {
    hb_codepoint_t glyph;
    return cluster.size() == 1 && u_isWhitespace(cluster[0]) &&
           hb_font_get_nominal_glyph(face.shaper(), cluster[0], &glyph);
}

bool isEmoji(std::u16string_view text, size_t at) {
    UChar32 character;
    U16_NEXT(text.data(), at, text.size(), character);
    // A digit has neither property. The last condition is for the tail of a keycap and holds where
    // the position is that of U+FE0F, not of the digit before it.
    return u_hasBinaryProperty(character, UCHAR_EXTENDED_PICTOGRAPHIC) ||
           u_hasBinaryProperty(character, UCHAR_EMOJI_PRESENTATION) || text.substr(at).starts_with(u"\uFE0F\u20E3");
}

// Some letters differ between languages: Turkish parts fi, Serbian has its own italics.
hb_language_t languageOfTheSystem() { return hb_language_from_string(uloc_getDefault(), -1); }

}  // namespace

Result Paragraph::shape(std::u16string_view text, const Style& style, Fonts& fonts) {
    m_text = text;
    m_positions.assign(text.size() + 1, 0);
    if (text.empty()) return kOk;
    ZEL_TRY(findBoundaries(UBRK_CHARACTER, text, m_startsCluster));
    ZEL_TRY(findBoundaries(UBRK_LINE, text, m_mayStartLine));
    // Nobody would draw the hyphen.
    for (size_t at = text.find(kSoftHyphen); at != text.npos; at = text.find(kSoftHyphen, at + 1))
        m_mayStartLine[at + 1] = false;
    ZEL_TRY(findRuns(style, fonts));
    for (Run& run : m_runs) {
        run.glyphs = glyphsOf(run);
        addAdvances(run);
    }
    // Until here entry i + 1 holds the advance of unit i alone: 0, 0.5, 0.6 becomes 0, 0.5, 1.1.
    std::partial_sum(m_positions.begin(), m_positions.end(), m_positions.begin());
    return kOk;
}

// The letters of a ligature share its width, for a line may end between them.
void Paragraph::addAdvances(const Run& run) {
    for (auto glyph = run.glyphs.begin(); glyph != run.glyphs.end();) {
        const size_t first = glyph->cluster;
        double advance = 0;
        for (; glyph != run.glyphs.end() && glyph->cluster == first; ++glyph) advance += glyph->advance;
        const size_t end = glyph == run.glyphs.end() ? run.end : glyph->cluster;
        // The first unit counts even if no cluster starts there, so the divisor below is at least
        // 1. An ffi ligature at units 4 to 6 that is 0.9 wide adds 0.3 to entries 5, 6 and 7.
        const auto isLetter = [&](size_t unit) { return unit == first || m_startsCluster[unit]; };
        int letters = 0;
        for (size_t unit = first; unit < end; ++unit) letters += isLetter(unit);
        for (size_t unit = first; unit < end; ++unit)
            if (isLetter(unit)) m_positions[unit + 1] += advance / letters;
    }
}

Result Paragraph::findRuns(const Style& style, Fonts& fonts) {
    UErrorCode error = U_ZERO_ERROR;
    const Owned<UBiDi, ubidi_close> directions(ubidi_open());
    ubidi_setPara(directions.get(), m_text.data(), int32_t(m_text.size()), UBIDI_DEFAULT_LTR, nullptr, &error);
    const UBiDiLevel* levels = ubidi_getLevels(directions.get(), &error);
    // ICU calls do nothing once the error holds a failure, so one check serves both.
    if (U_FAILURE(error)) return kNoMemory;

    // The font is chosen for a whole cluster, which keeps a letter and its combining marks
    // together.
    for (size_t begin = 0, end; begin < m_text.size(); begin = end) {
        for (end = begin + 1; !m_startsCluster[end];) ++end;
        Run* last = m_runs.empty() ? nullptr : &m_runs.back();
        const std::u16string_view cluster = m_text.substr(begin, end - begin);
        // A blank is as wide as the words around it want it.
        Font font = last && isBlankIn(*last->font.face, cluster) ? last->font : fonts.find(style, cluster);
        if (!font.face) return kFailed;
        const hb_script_t script = scriptAt(m_text, begin);
        if (last && last->level == levels[begin] && last->font == font &&
            (script == last->script || script == HB_SCRIPT_COMMON || last->script == HB_SCRIPT_COMMON)) {
            last->end = end;
            // A run begun by digits or punctuation takes the first real script that follows, and
            // neutral clusters after that do not take it away.
            if (script != HB_SCRIPT_COMMON) last->script = script;
        } else {
            m_runs.push_back({begin, end, levels[begin], script, std::move(font), {}});
        }
    }
    return kOk;
}

std::vector<Glyph> Paragraph::glyphsOf(const Run& run) const {
    const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    // With the text around it, so that letters join across a change of font or line.
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(m_text.data()), int(m_text.size()),
                        unsigned(run.begin), int(run.end - run.begin));
    hb_buffer_set_direction(buffer.get(), run.level % 2 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer.get(), run.script);
    hb_buffer_set_language(buffer.get(), languageOfTheSystem());
    hb_shape(run.font.face->shaper(), buffer.get(), nullptr, 0);
    // HarfBuzz answers from left to right. Once reversed, the clusters never fall within the run,
    // which addAdvances and the binary searches in line() depend on.
    if (run.level % 2) hb_buffer_reverse(buffer.get());

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    const double scale = run.font.face->emsPerUnit();
    std::vector<Glyph> glyphs;
    for (unsigned i = 0; places && i < count; ++i) {
        // The only font with emoji may be a coloured one, or have no hand in that tone. A box says less than nothing.
        const bool isLeftOut = run.font.face->isSkinTone(infos[i].codepoint) ||
                               (infos[i].codepoint == 0 && isEmoji(m_text, infos[i].cluster));
        // A glyph that is left out keeps its place without a width, so addAdvances still meets its
        // cluster. HarfBuzz measures offsets upwards, hence the minus.
        glyphs.push_back({isLeftOut ? kNoGlyph : infos[i].codepoint,
                          infos[i].cluster,
                          isLeftOut ? 0 : places[i].x_advance * scale,
                          {places[i].x_offset * scale, places[i].y_offset * -scale}});
    }
    return glyphs;
}

std::vector<Run> Paragraph::line(size_t begin, size_t end, bool cutsWord) const {
    std::vector<Run> pieces;
    std::vector<UBiDiLevel> levels;
    // The first run that ends after the line's begin is the one that holds it.
    for (auto run = std::ranges::upper_bound(m_runs, begin, {}, &Run::end);
         begin < end && run != m_runs.end() && run->begin < end; ++run) {
        Run piece = {std::max(begin, run->begin), std::min(end, run->end), run->level, run->script, run->font, {}};
        if (cutsWord)
            piece.glyphs = glyphsOf(piece);
        else
            piece.glyphs.assign(std::ranges::lower_bound(run->glyphs, piece.begin, {}, &Glyph::cluster),
                                std::ranges::lower_bound(run->glyphs, piece.end, {}, &Glyph::cluster));
        if (piece.level % 2) std::ranges::reverse(piece.glyphs);
        levels.push_back(piece.level);
        pieces.push_back(std::move(piece));
    }
    std::vector<int32_t> order(pieces.size());
    ubidi_reorderVisual(levels.data(), int32_t(levels.size()), order.data());
    std::vector<Run> visual;
    // The order names the piece for each place from the left, and each piece once, so it can be
    // moved out. Levels 0, 1, 2, 0 give the pieces 0, 2, 1, 3.
    for (const int32_t index : order) visual.push_back(std::move(pieces[index]));
    return visual;
}

}  // namespace TextEngine

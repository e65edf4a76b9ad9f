/*
 * Finds a font for a style and a cluster of characters, and takes glyph outlines from it.
 * Fonts::find() starts the libraries when needed, has rank() order the installed fonts for the
 * style, and opens the first one that has the characters. Face reads shapes through FreeType and
 * metrics through HarfBuzz, from the same bytes in memory. Rankings, open faces and the names of
 * unusable files are kept between calls.
 */
#include "textengine/fonts.h"

#include <hb-ot.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "textengine/normal_form.h"

#include FT_OUTLINE_H

namespace TextEngine {
namespace {

constexpr size_t kOpenFaces = 16;
constexpr size_t kRankings = 32;

const FcChar8* fcText(const char* text) { return reinterpret_cast<const FcChar8*>(text); }

// Fontconfig leaves the variable alone when the pattern has no such number, so `otherwise` comes
// back.
int integerOf(const FcPattern* pattern, const char* name, int otherwise) {
    FcPatternGetInteger(pattern, name, 0, &otherwise);
    return otherwise;
}

bool hasOutlines(const FcPattern* pattern) {
    FcBool outline = FcFalse, color = FcFalse;
    FcPatternGetBool(pattern, FC_OUTLINE, 0, &outline);
    FcPatternGetBool(pattern, FC_COLOR, 0, &color);
    return outline && !color;
}

// Joiners and selectors steer the shaping, and need no glyph.
bool hasAll(const FcCharSet* characters, std::u16string_view text) {
    // Steps by whole characters, taking a surrogate pair as one. An empty text passes with any
    // font, which the last attempt in Fonts::find() relies on.
    for (size_t at = 0; at < text.size();) {
        UChar32 character;
        U16_NEXT(text.data(), at, text.size(), character);
        if (!FcCharSetHasChar(characters, character) &&
            !u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
            return false;
    }
    return true;
}

}  // namespace

std::shared_ptr<Face> Face::open(FT_Library library, const char* path, int index) {
    auto face = std::make_shared<Face>();
    face->m_file.reset(hb_blob_create_from_file(path));
    unsigned size = 0;
    const auto* bytes = reinterpret_cast<const FT_Byte*>(hb_blob_get_data(face->m_file.get(), &size));
    FT_Face outlines = nullptr;
    // FreeType doesn't copy the bytes, so m_file has to live as long as m_outlines. A file that
    // can't be read gives a size of 0.
    if (size == 0 || FT_New_Memory_Face(library, bytes, FT_Long(size), index, &outlines) != 0) return nullptr;
    face->m_outlines.reset(outlines);
    if (!FT_IS_SCALABLE(outlines) || !FT_IS_SFNT(outlines) || outlines->units_per_EM == 0) return nullptr;

    // The upper half of an index names an instance of a variable font.
    const Owned<hb_face_t, hb_face_destroy> tables(hb_face_create(face->m_file.get(), index & 0xFFFF));
    // The font holds its own reference to the tables, which may therefore go at the end of this
    // function.
    face->m_shaper.reset(hb_font_create(tables.get()));
    // FreeType counts instances from 1, with 0 for none, and HarfBuzz from 0: index 0x20001 is
    // face 1 with its second instance, number 1 here.
    if (index >> 16) hb_font_set_var_named_instance(face->shaper(), (index >> 16) - 1);
    // The five skin tone modifiers of emoji; those the font lacks are left out.
    for (hb_codepoint_t tone = 0x1F3FB, glyph; tone <= 0x1F3FF; ++tone)
        if (hb_font_get_nominal_glyph(face->shaper(), tone, &glyph)) face->m_skinTones.push_back(glyph);

    // Gives ems rather than font units: 512 units of 2048 are 0.25.
    const auto metric = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(face->shaper(), tag, &value);
        return value * face->emsPerUnit();
    };
    face->ascent = metric(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER);
    // Fonts count upwards from the baseline, so depths are negative there; here they are positive.
    face->descent = -metric(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER);
    face->underlineTop = -metric(HB_OT_METRICS_TAG_UNDERLINE_OFFSET);
    face->underlineThickness = std::max(metric(HB_OT_METRICS_TAG_UNDERLINE_SIZE), 1 / 50.0);
    return face;
}

// Scales the glyph to `size` from unhinted font units. A glyph that can't be loaded or isn't an
// outline gives an empty one.
Outline Face::outline(uint32_t glyph, double size, bool embolden, bool slant) {
    if (FT_Load_Glyph(m_outlines.get(), glyph, FT_LOAD_NO_SCALE) != 0) return {};
    if (m_outlines->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    FT_Outline& shape = m_outlines->glyph->outline;
    // Fonts with 256 units to the em are too coarse to be slanted or thickened in their own units.
    constexpr FT_Fixed kOne = 0x10000, kFiner = 16;
    // Slanting adds a fifth of the height to x: a point 500 units up moves 100 to the right. Both
    // axes become 16 times finer, which the last line divides out again.
    const FT_Matrix finer = {kFiner * kOne, slant ? kFiner * kOne / 5 : 0, 0, kFiner * kOne};
    FT_Outline_Transform(&shape, &finer);
    if (embolden) {
        const FT_Pos strength = kFiner * m_outlines->units_per_EM / 28;
        FT_Outline_Embolden(&shape, strength);
        // Emboldening grows a shape to the right and upwards only. Moving it back by half spreads
        // the growth over both sides.
        FT_Outline_Translate(&shape, -strength / 2, -strength / 2);
    }
    return Outline::of(shape, size * emsPerUnit() / kFiner);
}

Font Fonts::find(const Style& style, std::u16string_view cluster) {
    if (!start()) return {};
    const std::vector<Candidate>& candidates = rank(style);
    // The first candidate in ranking order that has the characters and can be opened. A file that
    // fails to open just passes the turn to the next.
    const auto fontWith = [&](std::u16string_view needed) -> Font {
        for (const Candidate& candidate : candidates)
            if (hasAll(candidate.characters, needed))
                if (auto face = open(candidate)) return {std::move(face), candidate.embolden, candidate.slant};
        return {};
    };
    // A character beyond 16 bits takes two units, and cutting it in half would search for a lone
    // surrogate.
    const size_t firstCharacter = !cluster.empty() && U16_IS_LEAD(cluster[0]) ? 2 : 1;
    Font font = fontWith(cluster);
    // Shaping draws a letter in its usual form where the font has no other.
    if (!font.face) font = fontWith(withUsualForms(cluster));
    // The demands fall step by step: the whole cluster, its usual forms, its first character, and
    // at last any font that opens.
    if (!font.face) font = fontWith(cluster.substr(0, firstCharacter));
    if (!font.face) font = fontWith({});
    return font;
}

// Each library is tried again on the next call if it didn't start. The folder is added only where
// the configuration knows no system fonts.
bool Fonts::start() {
    if (FT_Library library; !m_library && FT_Init_FreeType(&library) == 0) m_library.reset(library);
    if (!m_config) {
        m_config.reset(FcInitLoadConfigAndFonts());
        const FcFontSet* found = m_config ? FcConfigGetFonts(m_config.get(), FcSetSystem) : nullptr;
        if (m_config && (!found || found->nfont == 0)) FcConfigAppFontAddDir(m_config.get(), fcText("/system/fonts"));
    }
    return m_library && m_config;
}

const std::vector<Fonts::Candidate>& Fonts::rank(const Style& style) {
    if (const auto known = m_rankings.find(style); known != m_rankings.end()) return known->second.candidates;
    // Clearing ends the life of every candidate handed out before, so a reference from rank() is
    // good only until its next call.
    if (m_rankings.size() >= kRankings) m_rankings.clear();
    Ranking& ranking = m_rankings[style];

    const Owned<FcPattern, FcPatternDestroy> wanted(FcPatternCreate());
    if (!wanted) return ranking.candidates;
    // The name comes from project files: it is a family, never a pattern to be parsed.
    if (!style.family.empty()) FcPatternAddString(wanted.get(), FC_FAMILY, fcText(style.family.c_str()));
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_SLANT, style.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcConfigSubstitute(m_config.get(), wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    // A phone has no configuration that names a typeface for those it doesn't know.
    for (const char* usual : {"Roboto", "Noto Sans", "Droid Sans"}) {
        // Added at the end and bound weakly, these names stand behind the wanted family.
        const FcValue name = {FcTypeString, {.s = fcText(usual)}};
        FcPatternAddWeak(wanted.get(), FC_FAMILY, name, FcTrue);
    }
    int spacing;
    // Only where neither the style nor the configuration has set a spacing, so that fixed-width
    // fonts don't come first by chance.
    if (FcPatternGetInteger(wanted.get(), FC_SPACING, 0, &spacing) != FcResultMatch)
        FcPatternAddInteger(wanted.get(), FC_SPACING, FC_PROPORTIONAL);
    // Untrimmed, or a font that we cannot use would hide those behind it.
    FcResult result;
    // The ranking has to keep these patterns: the paths and character sets of its candidates point
    // into them.
    ranking.patterns.reset(FcFontSort(m_config.get(), wanted.get(), FcFalse, nullptr, &result));

    for (int i = 0; ranking.patterns && i < ranking.patterns->nfont; ++i) {
        const FcPattern* font = ranking.patterns->fonts[i];
        FcChar8* path;
        FcCharSet* characters;
        if (!hasOutlines(font) || FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch ||
            FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch)
            continue;
        // A font is thickened or slanted only when the style asks for it and the font itself isn't
        // bold or slanted. One that doesn't state its weight or slant counts as light and upright.
        ranking.candidates.push_back({reinterpret_cast<const char*>(path), integerOf(font, FC_INDEX, 0), characters,
                                      style.bold && integerOf(font, FC_WEIGHT, 0) < FC_WEIGHT_DEMIBOLD,
                                      style.italic && integerOf(font, FC_SLANT, 0) == FC_SLANT_ROMAN});
    }
    return ranking.candidates;
}

std::shared_ptr<Face> Fonts::open(const Candidate& candidate) {
    const auto known = std::ranges::find_if(m_faces, [&](const auto& entry) {
        return entry.first.second == candidate.index && entry.first.first == candidate.path;
    });
    if (known != m_faces.end()) {
        // The list runs from the latest used face to the one unused for longest. splice() moves
        // the entry without copying, so `known` stays valid.
        m_faces.splice(m_faces.begin(), m_faces, known);
        return known->second;
    }
    FaceName name(candidate.path, candidate.index);
    // A file that failed once is not opened again, however often it ranks high.
    if (m_unusable.contains(name)) return nullptr;
    std::shared_ptr<Face> face = Face::open(m_library.get(), candidate.path, candidate.index);
    if (!face) {
        m_unusable.insert(std::move(name));
        return nullptr;
    }
    m_faces.emplace_front(std::move(name), face);
    // The 17th face pushes out the one unused for longest. Fonts already given out share ownership
    // of theirs and keep it alive.
    if (m_faces.size() > kOpenFaces) m_faces.pop_back();
    return face;
}

}  // namespace TextEngine

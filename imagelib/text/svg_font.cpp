/*
 * Writes an SVG font element for each font that a character of the context uses, and records the
 * metrics of fonts and characters in the context. writeFonts looks up all glyphs first and then
 * goes font by font, so that the glyphs of one font stand together.
 */
#include "imagelib/text/context.h"

namespace {

// The family name, "fontname_" and the index, has to match the one that text groups refer to.
void writeFontHead(size_t index, const TTFFontInfo& info, SvgWriter& svg) {
    svg << "\n<font>\n    <font-face font-family=\"fontname_" << index << "\" units-per-em=\"" << info.unitsPerEm
        << "\" panose-1=\"";
    for (size_t i = 0; i < sizeof info.panose; ++i) svg << (i ? " " : "") << unsigned{info.panose[i]};
    svg << "\" ascent=\"" << info.ascender << "\" descent=\"" << info.descender << "\" alphabetic=\"0\" />";
}

// Space and tab get an advance width but no path data.
void writeGlyph(char32_t character, const GlyphOutline& outline, SvgWriter& svg) {
    const auto code = static_cast<uint32_t>(character);
    svg << "\n    <glyph unicode=\"&#" << code << ";\" glyph-name=\"&#" << code << ";\" horiz-adv-x=\""
        << outline.advanceWidth << "\" ";
    if (character == ' ' || character == '\t') {
        svg << "/>";
        return;
    }
    svg << "d=\"";
    writePathData(outline, svg);
    svg << "\" />";
}

}  // namespace

Result writeFonts(Ttf2SvgContext& context, FontList& fonts, SvgWriter& svg) {
    std::vector<FontList::Glyph> glyphs(context.characters.size());
    // A character that can't be looked up ends the call before anything is written or changed in
    // the context.
    for (size_t i = 0; i < glyphs.size(); ++i) ZEL_TRY(fonts.find(context.characters[i].code, glyphs[i]));

    // Entries keep the index they have in the FontList, even where a font has no info and is
    // passed over.
    context.fonts.resize(fonts.size());
    for (size_t font = 0; font < fonts.size(); ++font) {
        const TTFFontInfo* info = fonts.infoOf(font);
        if (!info) continue;
        context.fonts[font] = {true, info->unitsPerEm, info->yMin, info->yMax, info->ascender, info->descender};
        bool isUsed = false;
        for (size_t i = 0; i < glyphs.size(); ++i) {
            if (glyphs[i].font != font) continue;
            auto& character = context.characters[i];
            const GlyphOutline& outline = *glyphs[i].outline;
            // The head waits for the first glyph, so a font without any writes neither head nor
            // end.
            if (!isUsed) writeFontHead(font, *info, svg);
            isUsed = true;
            writeGlyph(character.code, outline, svg);
            character = {character.code,
                         static_cast<uint32_t>(font),
                         static_cast<int32_t>(outline.advanceWidth),
                         outline.leftSideBearing,
                         outline.xMin,
                         outline.xMax};
        }
        if (isUsed) svg << "\n</font>\n";
    }
    // Writing reports no errors on the way. A lack of room shows only here.
    return svg.result();
}

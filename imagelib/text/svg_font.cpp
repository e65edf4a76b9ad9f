#include <memory>

#include "imagelib/text/context.h"

namespace {

void writeFontHead(size_t index, const TTFFontInfo& info, SvgWriter& svg) {
    svg << "\n<font>\n    <font-face font-family=\"fontname_" << index << "\" units-per-em=\"" << info.unitsPerEm
        << "\" panose-1=\"";
    for (size_t i = 0; i < sizeof info.panose; ++i) svg << (i ? " " : "") << unsigned{info.panose[i]};
    svg << "\" ascent=\"" << info.ascender << "\" descent=\"" << info.descender << "\" alphabetic=\"0\" />";
}

void writeGlyph(char32_t character, const GlyphOutline& outline, SvgWriter& svg) {
    const auto code = static_cast<uint32_t>(character);
    svg << "\n    <glyph unicode=\"&#" << code << ";\" glyph-name=\"&#" << code << ";\" horiz-adv-x=\""
        << outline.advanceWidth << "\" ";
    if (character == ' ') {
        svg << "/>";
        return;
    }
    svg << "d=\"";
    writePathData(outline, svg);
    svg << "\" />";
}

}  // namespace

Result writeFonts(Ttf2SvgContext& context, FontList& fonts, SvgWriter& svg) {
    if (fonts.size() == 0) return kBadArgument;
    context.fonts.resize(fonts.size());
    size_t missing = context.characters.size();
    for (size_t i = 0; i < fonts.size() && missing > 0; ++i) {
        TTFFontFile* font = nullptr;
        ZEL_TRY(fonts.open(i, font));
        const TTFFontInfo& info = *font->info;
        context.fonts[i] = {true, info.unitsPerEm, info.yMin, info.yMax, info.ascender, info.descender};

        bool isUsed = false;
        for (auto& character : context.characters) {
            if (character.resolved) continue;
            uint32_t found = 0;
            const std::unique_ptr<GlyphOutline, OutlineDeleter> outline(
                ZMTE_Core_LoadCoords(font, character.code, 80, 32, &found));
            if (!outline) return kFailed;
            if (!found && i + 1 < fonts.size()) continue;
            if (!isUsed) writeFontHead(i, info, svg);
            isUsed = true;
            writeGlyph(character.code, *outline, svg);
            character = {character.code,
                         true,
                         static_cast<uint32_t>(i),
                         static_cast<int32_t>(outline->advanceWidth),
                         outline->leftSideBearing,
                         outline->xMin,
                         outline->xMax};
            --missing;
        }
        if (isUsed) svg << "\n</font>\n";
    }
    return svg.result();
}

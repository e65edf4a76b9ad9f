#pragma once

#include <string_view>
#include <vector>

#include "imagelib/text/font_list.h"
#include "imagelib/text/svg_writer.h"

// The text of one document, taken apart: its lines, its distinct characters, and what the fonts say of these.
struct Ttf2SvgContext {
    struct Character {
        char32_t code;
        uint32_t font = 0;
        // In units of that font.
        int32_t advanceWidth = 0;
        int32_t leftSideBearing = 0;
        int32_t xMin = 0, xMax = 0;
    };
    struct Font {
        bool loaded = false;
        int32_t unitsPerEm = 0;
        int32_t yMin = 0, yMax = 0;
        int32_t ascender = 0, descender = 0;
    };
    // Of `text`, with the last place exclusive.
    struct Line {
        size_t first, last;
    };

    std::vector<Character> characters;  // in the order in which they first appear
    std::vector<uint32_t> text;         // numbers of characters, without the breaks
    std::vector<Line> lines;
    std::vector<Font> fonts;
};

// CR, LF, CR LF and LF CR break a line. Whatever no XML document may contain is left out; a text of which nothing
// remains is refused.
Result analyseText(std::u16string_view text, Ttf2SvgContext& context);

// Gives each character the first font that has it, or else the last one's fallback, and writes an SVG font of what was
// taken from each file.
Result writeFonts(Ttf2SvgContext& context, FontList& fonts, SvgWriter& svg);

void writePathData(const GlyphOutline& outline, SvgWriter& svg);

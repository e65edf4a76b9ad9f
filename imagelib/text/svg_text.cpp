/*
 * Writes laid-out runs of text as SVG groups, each with its colour, stroke and font and a single
 * text element. writeRuns takes the place and font from the run, and the rest from the style that
 * all runs share.
 */
#include "imagelib/text/svg_text.h"

namespace {

// The index is a set of bits: 1 underlines, 2 overlines and 4 strikes through, so 5 is
// "line-through underline". The masked flags must not exceed 7.
constexpr std::string_view kDecorations[] = {
    "none",
    "underline",
    "overline",
    "underline overline",
    "line-through",
    "line-through underline",
    "line-through overline",
    "underline overline line-through",
};

void writeGroupHead(uint32_t font, const TextStyle& style, SvgWriter& svg) {
    svg << "\n<g id=\"textgroup\" visibility=\"visible\" fill=\"";
    writeColor(style.color, svg);
    // The top byte is transparency, so 0 gives an opacity of 1 and 0x80 gives 127 / 255, about
    // 0.498.
    svg << "\" fill-opacity=\"" << static_cast<float>((255 - (style.color >> 24)) / 255.0) << "\" stroke=\"";
    if (style.hasStroke) {
        writeColor(style.strokeColor, svg);
        svg << "\" stroke-width=\"" << static_cast<float>(style.fontSize * 0.025);
    } else {
        svg << "none";
    }
    svg << "\" font-family=\"fontname_" << font << "\" font-size=\"" << style.fontSize << "\"";
    const uint32_t weight = (style.flags & kTextWeight) >> 8;
    // Weights 1 to 9 become 100 to 900. Others write no attribute.
    if (weight >= 1 && weight <= 9) svg << " font-weight=\"" << 100 * weight << "\"";
    svg << " font-style=\"" << (style.flags & kTextItalic ? "italic" : "normal") << "\">";
}

}  // namespace

void writeColor(uint32_t color, SvgWriter& svg) {
    svg << "rgb(" << (color & 0xFF) << "," << (color >> 8 & 0xFF) << "," << (color >> 16 & 0xFF) << ")";
}

void writeRuns(const Ttf2SvgContext& context, const std::vector<TextRun>& runs, const TextStyle& style,
               SvgWriter& svg) {
    for (const TextRun& run : runs) {
        writeGroupHead(run.font, style, svg);
        svg << "\n    <text x=\"" << run.x << "\" y=\"" << run.y << "\" text-decoration=\""
            << kDecorations[(style.flags & kTextDecoration) >> 12] << "\">";
        // The text holds indexes into the context's characters, not codes.
        for (size_t i = run.first; i < run.last; ++i)
            svg << "&#" << static_cast<uint32_t>(context.characters[context.text[i]].code) << ";";
        svg << "</text>\n</g>\n";
    }
}

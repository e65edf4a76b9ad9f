/*
 * Works out the size of a text and the place of each run from the glyph metrics in the context.
 * measureText comes first: it fills the layout with a 16.16 scale for each loaded font, the line
 * widths and the common line height, which placeRuns then reads. Font units are summed before they
 * are scaled, so that little is lost to rounding.
 */
#include "imagelib/text/layout.h"

#include <algorithm>
#include <utility>

namespace {

// Far beyond any picture, and far enough from the end of 64 bits to add and multiply the lengths of a whole text.
constexpr int64_t kFar = int64_t{1} << 32;

// A shift of 6 turns 16.16 into 1/1024 pixel, one of 16 into whole pixels. The comparison comes
// before the product, so that this can't overflow. The scale must not be zero.
int64_t lengthOf(int64_t units, int64_t scale, int shift) {
    if (units > (kFar << shift) / scale) return kFar;
    return (units * scale) >> shift;
}

// Whatever ink reaches beyond a line's first or last letter gets one pixel at least.
int64_t marginOf(int64_t units, int64_t scale) { return units > 0 ? std::max(units, (scale + 0xFFFF) / scale) : 0; }

// A negative bearing is ink to the left of the pen. At scale 1310 a pixel takes 51 units, so a
// bearing of -10 gives 51, and one of 10 gives none.
int64_t startMargin(const Ttf2SvgContext::Character& first, int64_t scale) {
    return marginOf(-int64_t{first.leftSideBearing}, scale);
}

// xMin - leftSideBearing is where the pen starts, and the advance added to it is where it ends.
// With xMin and bearing 20, advance 500 and xMax 530, 30 units stick out.
int64_t endMargin(const Ttf2SvgContext::Character& last, int64_t scale) {
    return marginOf(int64_t{last.xMax} - (last.xMin - last.leftSideBearing + last.advanceWidth), scale);
}

// Splits the line height as the taller of the two measures is split at the baseline. With ascender
// 900, descender -300 and a line of 24, the baseline is 18 below the top.
int64_t baselineOf(const Ttf2SvgContext::Font& font, int64_t lineHeight) {
    const int64_t letters = font.ascender - font.descender, box = font.yMax - font.yMin;
    if (letters > 0 && letters >= box) return lineHeight * font.ascender / letters;
    if (box > 0) return lineHeight * font.yMax / box;
    return lineHeight * font.ascender / font.unitsPerEm;
}

class LineMeasure {
public:
    LineMeasure(const Ttf2SvgContext& context, const std::vector<int64_t>& scales)
        : m_context(context), m_scales(scales), m_counts(context.characters.size()) {}

    // Equal letters are summed up before their fraction is dropped.
    int64_t widthOf(const Ttf2SvgContext::Line& line) {
        if (line.first == line.last) return 0;
        const auto& text = m_context.text;
        for (size_t i = line.first; i < line.last; ++i) ++m_counts[text[i]];
        int64_t sum = 0;
        for (size_t i = line.first; i < line.last; ++i) {
            // Takes the count and clears it in one step: later occurrences are skipped, and the
            // counts are all zero again for the next line.
            const int64_t count = std::exchange(m_counts[text[i]], 0);
            if (count == 0) continue;
            const auto& character = m_context.characters[text[i]];
            sum += lengthOf(count * character.advanceWidth, m_scales[character.font], 6);
        }
        const auto& first = m_context.characters[text[line.first]];
        const auto& last = m_context.characters[text[line.last - 1]];
        const int64_t firstScale = m_scales[first.font], lastScale = m_scales[last.font];
        sum += lengthOf(startMargin(first, firstScale), firstScale, 6);
        sum += lengthOf(endMargin(last, lastScale), lastScale, 6);
        // Rounded up to whole pixels. At scale 1310 an advance of 500 sums to 10234, which gives
        // 10.
        return (sum + 0x3FF) >> 10;
    }

private:
    const Ttf2SvgContext& m_context;
    const std::vector<int64_t>& m_scales;
    std::vector<int64_t> m_counts;
};

}  // namespace

// Expects a fresh layout, since lineHeight only grows and lineWidths is appended to. The context
// needs at least one line, or there is no largest width to take.
Result measureText(const Ttf2SvgContext& context, int32_t fontSize, TextLayout& layout) {
    if (fontSize < 1) return kBadArgument;
    layout.scales.resize(context.fonts.size());
    for (size_t i = 0; i < context.fonts.size(); ++i) {
        const auto& font = context.fonts[i];
        if (!font.loaded) continue;
        const float size = static_cast<float>(int64_t{fontSize} << 16);
        layout.scales[i] = static_cast<int64_t>(size / static_cast<float>(font.unitsPerEm));
        // Zero would also be a divisor in lengthOf and marginOf.
        if (layout.scales[i] == 0) return kBadArgument;
        const int64_t tallest = std::max(font.ascender - font.descender, font.yMax - font.yMin);
        layout.lineHeight = std::max(layout.lineHeight, std::min(fontSize * tallest / font.unitsPerEm, kFar));
    }
    LineMeasure measure(context, layout.scales);
    for (const auto& line : context.lines) layout.lineWidths.push_back(measure.widthOf(line));
    layout.width =
        std::max(*std::max_element(layout.lineWidths.begin(), layout.lineWidths.end()), layout.lineHeight / 2);
    // Empty lines count here as well, and placeRuns leaves their room free.
    layout.height = static_cast<int64_t>(context.lines.size()) * layout.lineHeight;
    return kOk;
}

std::vector<TextRun> placeRuns(const Ttf2SvgContext& context, const TextLayout& layout, const TextPlace& place,
                               bool alignRight) {
    std::vector<TextRun> runs;
    for (size_t i = 0; i < context.lines.size(); ++i) {
        const auto [first, last] = context.lines[i];
        if (first == last) continue;
        const int64_t top = place.top + static_cast<int64_t>(i) * layout.lineHeight;
        const auto characterAt = [&](size_t at) -> const auto& { return context.characters[context.text[at]]; };
        const int64_t scale = layout.scales[characterAt(first).font];
        // Moves the first run, and counts in its advance too.
        int64_t advance = startMargin(characterAt(first), scale);
        // With an edge of 200 and a width of 150 a right-aligned line starts at 50. The margin
        // then moves the pen, so that ink left of the first letter stays inside.
        int64_t x = (alignRight ? place.edge - layout.lineWidths[i] : place.left) + lengthOf(advance, scale, 16);
        for (size_t start = first; start < last;) {
            const uint32_t font = characterAt(start).font;
            size_t end = start;
            for (; end < last && characterAt(end).font == font; ++end) advance += characterAt(end).advanceWidth;
            runs.push_back({font, x, top + baselineOf(context.fonts[font], layout.lineHeight), start, end});
            // The next run starts where this one's advance ends, scaled by the font of this run,
            // not of the next.
            x += lengthOf(advance, layout.scales[font], 16);
            advance = 0;
            start = end;
        }
    }
    return runs;
}

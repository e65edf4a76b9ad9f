/*
 * Breaks a text into lines, puts an outline in its place for each glyph that has ink, and measures
 * the whole. Each paragraph is shaped once, in ems; setIn then turns the same paragraphs into
 * lines at a given size, as often as shrink needs. Each try empties the lines and outlines of the
 * one before, so the Layout keeps the last one, and findExtent has to come after it. Without a box
 * a paragraph is a single line and nothing is cut or lost, so no shrinking happens.
 */
#include "textengine/layout.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <numeric>

#include "platform/log.h"
#include "platform/text.h"
#include "textengine/shaping.h"

namespace TextEngine {
namespace {

// So that a box of exactly the text's size holds it.
constexpr double kSlack = 1e-6;

// A line end at the very end adds no line.
std::vector<std::u16string_view> paragraphsOf(std::u16string_view text) {
    std::vector<std::u16string_view> paragraphs;
    // The body runs before the test, so an empty text still gives one empty paragraph: "" gives
    // one, "a\n" gives "a" alone, and "a\n\nb" gives "a", "" and "b".
    do {
        const size_t end = std::min(text.find_first_of(u"\r\n\v\f\u0085\u2028\u2029"), text.size());
        paragraphs.push_back(text.substr(0, end));
        text.remove_prefix(end);
        // CR LF counts as one line end. Otherwise one unit is dropped, or none (false is 0) when
        // the text is used up.
        text.remove_prefix(text.starts_with(u"\r\n") ? 2 : !text.empty());
    } while (!text.empty());
    return paragraphs;
}

// The end of the longest line from `begin` that fits: at a line break, else between clusters, after one at least.
size_t endOfLine(const Paragraph& paragraph, size_t begin, double room) {
    const std::u16string_view text = paragraph.text();
    size_t lastBreak = begin;
    for (size_t cluster = begin, next; cluster < text.size(); cluster = next) {
        // Stops at the next cluster's start, so startsCluster has to hold at the text's end as
        // well.
        for (next = cluster + 1; !paragraph.startsCluster(next);) ++next;
        // Noted before the width is tested, so that the cluster that doesn't fit can itself open
        // the next line.
        if (paragraph.mayStartLine(cluster)) lastBreak = cluster;
        // White space never ends a line; it may hang over the edge. With a room of 3 and clusters
        // 1 wide, "ab cd" overflows at "c", and if a line may start there the answer is 3, blank
        // included. The first cluster is taken however wide it is, or addLines would never get
        // past it.
        if (cluster > begin && !u_isWhitespace(text[cluster]) && paragraph.width(begin, next) > room)
            return lastBreak > begin ? lastBreak : cluster;
    }
    return text.size();
}

class Typesetter {
public:
    Typesetter(const Settings& settings, Fonts& fonts, Layout& layout)
        : m_settings(settings), m_size(settings.size), m_fonts(fonts), m_layout(layout) {}

    Result run() {
        // An empty cluster asks for the style's first font, which gives empty lines their height
        // and all underlines their place.
        m_firstFont = m_fonts.find(m_settings.style, u"");
        if (!m_firstFont.face) return kFailed;
        for (const std::u16string_view text : paragraphsOf(m_settings.text))
            ZEL_TRY(m_paragraphs.emplace_back().shape(text, m_settings.style, m_fonts));
        // The wanted size comes first. With a smallestSize of 0 nothing shrinks, whatever
        // lastResortSize says.
        if (setIn(m_settings.size) != Words::AllWhole && m_settings.smallestSize > 0) shrink();
        findExtent();
        return kOk;
    }

private:
    // What the box does to the words, the worst first.
    enum class Words { SomeLost, SomeCut, AllWhole };

    // Small words are better than cut ones, and those are better than lost ones.
    void shrink() {
        // Whole words are sought down to smallestSize, then cut ones in the same range, and only
        // then both again down to lastResortSize. The min keeps the range in order when a limit is
        // above the wanted size. If all of it fails, the layout of the last limit tried stays,
        // with words left out.
        for (const int32_t smallest : {m_settings.smallestSize, m_settings.lastResortSize})
            for (const Words wanted : {Words::AllWhole, Words::SomeCut})
                if (smallest > 0 && setLargest(std::min(smallest, m_settings.size), wanted)) return;
        ZEL_LOG(LogPriority::Error, "ZTPAE", "Words left out (no room in their box): %s", toUtf8(m_left).c_str());
    }

    // False when not even the smallest size does so much for the words.
    bool setLargest(int64_t smallest, Words wanted) {
        // Halves the range between a size taken to fit and one that is too large. The upper end is
        // one above the wanted size, since that size itself may do when cut words are enough; 64
        // bits keep the sum from overflowing. From 10 and 37 it tries 23, then 30 if 23 fits.
        int64_t fitting = smallest, tooLarge = m_settings.size + int64_t{1};
        while (fitting + 1 < tooLarge) {
            const int64_t size = std::midpoint(fitting, tooLarge);
            (setIn(size) >= wanted ? fitting : tooLarge) = size;
        }
        // The loop may have ended on a size that was too large, and it never tries the smallest.
        // This sets the chosen size again, so that the layout matches the answer.
        return setIn(fitting) >= wanted;
    }

    Words setIn(double size) {
        m_size = size;
        m_height = 0;
        m_cutsWord = false;
        // These point into m_layout.outlines and are scaled to one size, so both have to be
        // emptied together.
        m_outlines.clear();
        m_layout.lines.clear();
        m_layout.outlines.clear();
        for (const Paragraph& paragraph : m_paragraphs)
            if (const auto left = addLines(paragraph)) {
                m_left = *left;
                // Left-over white space is no loss, but the box is full, so later paragraphs are
                // not tried.
                if (!std::ranges::all_of(m_left, u_isWhitespace)) return Words::SomeLost;
                break;
            }
        return m_cutsWord ? Words::SomeCut : Words::AllWhole;
    }

    // Answers what is left of the whole text when the box is full.
    std::optional<std::u16string_view> addLines(const Paragraph& paragraph) {
        const std::u16string_view text = paragraph.text();
        // Neither end of a paragraph is inside a word.
        const auto insideWord = [&](size_t at) { return at > 0 && at < text.size() && !paragraph.mayStartLine(at); };
        size_t begin = 0;
        do {
            // Widths are in ems, so the box is divided by the size: 360 pixels at size 36 are 10
            // ems.
            const size_t end =
                m_settings.box ? endOfLine(paragraph, begin, (m_settings.box->cx + kSlack) / m_size) : text.size();
            // Phones leave a blank behind the last word. Underlined ones may be a line to write on.
            const bool mayHangOver = end < text.size() || !m_settings.underline;
            size_t shown = end;
            while (mayHangOver && shown > begin && u_isWhitespace(text[shown - 1])) --shown;
            m_cutsWord |= insideWord(end);
            // The difference of the pointers gives the paragraph's place, so its text has to be a
            // view into m_settings.text. The answer takes in all later paragraphs too.
            if (!addLine(paragraph.line(begin, shown, insideWord(begin) || insideWord(end))))
                return std::u16string_view(m_settings.text).substr(text.data() - m_settings.text.data() + begin);
            begin = end;
        } while (begin < text.size());
        return std::nullopt;
    }

    // The line is as high as its tallest ascent and deepest descent. With 0.9 and 0.3 at size 20
    // the first line ends at 24 and the second would at 48, so a box 40 high refuses the second.
    // The first line is taken even if it is too high. A refusal changes nothing.
    bool addLine(const std::vector<Run>& runs) {
        const Face& first = *m_firstFont.face;
        double ascent = runs.empty() ? first.ascent : 0, descent = runs.empty() ? first.descent : 0;
        for (const Run& run : runs) {
            ascent = std::max(ascent, run.font.face->ascent);
            descent = std::max(descent, run.font.face->descent);
        }
        const double baseline = m_height + ascent * m_size, bottom = baseline + descent * m_size;
        if (m_settings.box && !m_layout.lines.empty() && bottom > m_settings.box->cy + kSlack) return false;
        m_height = bottom;

        Line& line = m_layout.lines.emplace_back();
        for (const Run& run : runs)
            for (const Glyph& glyph : run.glyphs) {
                // While glyphs are added, line.width is the pen's position. Blanks leave no mark
                // but still move it.
                const Point at = {line.width + glyph.offset.x * m_size, baseline + glyph.offset.y * m_size};
                if (const Outline& outline = outlineOf(run.font, glyph.id); !outline.ink.isEmpty())
                    line.marks.push_back({&outline, at});
                line.width += glyph.advance * m_size;
            }
        if (m_settings.underline && line.width > 0) {
            m_layout.outlines.push_back(Outline::rectangle({0, 0, line.width, first.underlineThickness * m_size}));
            line.marks.push_back({&m_layout.outlines.back(), {0, baseline + first.underlineTop * m_size}});
        }
        return true;
    }

    // Each glyph is read once per size, even one without ink. Marks keep these addresses, which
    // stay valid because a deque doesn't move its elements when it grows at the end.
    const Outline& outlineOf(const Font& font, uint32_t glyph) {
        const Outline*& known = m_outlines[{font.face, glyph}];
        if (!known)
            known = &m_layout.outlines.emplace_back(font.face->outline(glyph, m_size, font.embolden, font.slant));
        return *known;
    }

    // Any line may come to lie at either side, so what sticks out of it counts from its own ends.
    void findExtent() {
        for (const Line& line : m_layout.lines) m_layout.widestLine = std::max(m_layout.widestLine, line.width);
        m_layout.extent = {0, 0, m_layout.widestLine, m_height};
        for (const Line& line : m_layout.lines) {
            Box ink;
            for (const Mark& mark : line.marks) ink.add(mark.outline->ink, mark.at);
            if (const Shadow& shadow = m_settings.shadow; shadow.opacity() > 0 && !ink.isEmpty())
                ink.add(Box{ink.left - shadow.blur, ink.top - shadow.blur, ink.right + shadow.blur,
                            ink.bottom + shadow.blur},
                        {shadow.offsetX, shadow.offsetY});
            m_layout.extent.add(ink);
            m_layout.extent.add(ink, {m_layout.widestLine - line.width, 0});
        }
    }

    const Settings& m_settings;
    // The size being tried, which may be below m_settings.size.
    double m_size;
    Fonts& m_fonts;
    Layout& m_layout;
    Font m_firstFont;
    std::vector<Paragraph> m_paragraphs;
    double m_height = 0;
    bool m_cutsWord = false;
    std::u16string_view m_left;  // of the text, when the box is full
    std::map<std::pair<std::shared_ptr<Face>, uint32_t>, const Outline*> m_outlines;
};

}  // namespace

// Expects a fresh layout, as widestLine only grows. The Typesetter, with the faces it shares, is
// gone before the guard lets go of the lock.
Result layOut(const Settings& settings, Fonts& fonts, Layout& layout) {
    const std::lock_guard guard(fonts.lock);
    return Typesetter(settings, fonts, layout).run();
}

}  // namespace TextEngine

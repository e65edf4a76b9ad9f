#pragma once

#include <span>
#include <string_view>

#include "platform/result.h"
#include "textengine/fonts.h"

namespace TextEngine {

// Has no outline.
inline constexpr uint32_t kNoGlyph = 0xFFFFFFFF;

// Measures are in ems, y down.
struct Glyph {
    uint32_t id;
    size_t cluster;  // its first unit in the paragraph
    double advance;
    Point offset;
};

// Units of one direction, script and font.
struct Run {
    size_t begin, end;
    uint8_t level;  // odd: right to left
    hb_script_t script;
    Font font;
    std::vector<Glyph> glyphs;  // in the order of the text
};

// A text without line ends, shaped once as a whole.
class Paragraph {
public:
    Result shape(std::u16string_view text, const Style& style, Fonts& fonts);

    std::u16string_view text() const { return m_text; }
    bool startsCluster(size_t unit) const { return m_startsCluster[unit]; }
    bool mayStartLine(size_t unit) const { return m_mayStartLine[unit]; }
    double width(size_t begin, size_t end) const { return m_positions[end] - m_positions[begin]; }

    // The runs of one line, and the glyphs in them, from left to right. Where a word was cut, the kerning and the
    // ligatures of the paragraph no longer hold: such a line is shaped again.
    std::vector<Run> line(size_t begin, size_t end, bool cutsWord) const;

private:
    Result findRuns(const Style& style, Fonts& fonts);
    void addAdvances(const Run& run);
    std::vector<Glyph> glyphsOf(const Run& run) const;

    std::u16string_view m_text;
    std::vector<bool> m_startsCluster, m_mayStartLine;
    std::vector<Run> m_runs;
    std::vector<double> m_positions;  // the advances before each unit
};

}  // namespace TextEngine

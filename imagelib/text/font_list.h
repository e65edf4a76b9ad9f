#pragma once

#include <memory>
#include <string>
#include <vector>

#include "imagelib/text/text.h"
#include "platform/result.h"

struct OutlineDeleter {
    void operator()(GlyphOutline* outline) const { ZMTE_Core_FreeCoords(outline); }
};

// Font files in the order in which they are asked for a character. Each is opened when it is first needed, and stays
// open as long as the list.
class FontList {
public:
    // Paths with '|' between them. Only behind a path it is a separator; elsewhere it belongs to the next one.
    explicit FontList(std::string_view paths);
    ~FontList();
    FontList(const FontList&) = delete;
    FontList& operator=(const FontList&) = delete;

    size_t size() const { return m_fonts.size(); }
    // A font without units per em can't be measured and is refused.
    Result open(size_t index, TTFFontFile*& font);
    // Null unless it has been opened.
    const TTFFontInfo* infoOf(size_t index) const { return m_fonts[index].file ? m_fonts[index].file->info : nullptr; }

    struct Glyph {
        size_t font = 0;
        std::unique_ptr<GlyphOutline, OutlineDeleter> outline;
    };
    // From the first font that has the character. Many have Arabic letters only in their plain form, which is better
    // than none. What nobody has is the last font's fallback.
    Result find(char32_t character, Glyph& glyph);
    // Whether a font has just this one.
    Result has(char32_t character, bool& found);
    // How far a character moves the pen, in 1/1024 em, rounded up.
    Result measure(char32_t character, int32_t& width);

private:
    Result load(size_t font, char32_t character, Glyph& glyph, bool& found);

    struct Font {
        std::string path;
        TTFFontFile* file = nullptr;
    };
    std::vector<Font> m_fonts;
};

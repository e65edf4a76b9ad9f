#pragma once

#include <string>
#include <vector>

#include "imagelib/text/text.h"
#include "platform/result.h"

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
    // How far a character moves the pen, in 1/1024 em, rounded up.
    Result measure(char32_t character, int32_t& width);

private:
    struct Font {
        std::string path;
        TTFFontFile* file = nullptr;
    };
    std::vector<Font> m_fonts;
};

struct OutlineDeleter {
    void operator()(GlyphOutline* outline) const { ZMTE_Core_FreeCoords(outline); }
};

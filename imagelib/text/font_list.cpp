#include "imagelib/text/font_list.h"

#include <memory>
#include <utility>

FontList::FontList(std::string_view paths) {
    std::string path;
    for (const char c : paths) {
        if (c == '|' && !path.empty())
            m_fonts.push_back({std::exchange(path, {})});
        else
            path += c;
    }
    if (!path.empty()) m_fonts.push_back({path});
}

FontList::~FontList() {
    for (const Font& font : m_fonts) CloseTTFFileEx(font.file);
}

Result FontList::open(size_t index, TTFFontFile*& font) {
    Font& entry = m_fonts[index];
    if (!entry.file) ZEL_TRY(OpenTTFFileEx(&entry.file, entry.path.c_str()));
    font = entry.file;
    return font->info->unitsPerEm == 0 ? kBadArgument : kOk;
}

Result FontList::measure(char32_t character, int32_t& width) {
    for (size_t i = 0; i < m_fonts.size(); ++i) {
        TTFFontFile* font = nullptr;
        ZEL_TRY(open(i, font));
        uint32_t found = 0;
        const std::unique_ptr<GlyphOutline, OutlineDeleter> outline(
            ZMTE_Core_LoadCoords(font, character, 80, 32, &found));
        if (!outline) return kFailed;
        if (!found && i + 1 < m_fonts.size()) continue;
        const int32_t unitsPerEm = font->info->unitsPerEm;
        width = (unitsPerEm + static_cast<int32_t>(outline->advanceWidth) * 1024 - 1) / unitsPerEm;
        return kOk;
    }
    return kBadArgument;
}

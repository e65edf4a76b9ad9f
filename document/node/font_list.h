#pragma once

#include <cstdint>
#include <map>
#include <string_view>

#include "document/records.h"

namespace ProjectEngine {

class CPEProject;

// A caller's record may lack the terminator.
inline std::u16string_view faceOf(const tagPEFont& font) {
    const std::u16string_view face(font.face, tagPEFont::kLongestFace);
    return face.substr(0, face.find(u'\0'));
}

// The fonts of a project by their ids. A text holds an id, and only what differs from that font.
// One thread at a time.
class CPEFontList {
public:
    using Fonts = std::map<int32_t, tagPEFont>;

    explicit CPEFontList(CPEProject* project = nullptr) : m_project(project) {}
    // The project stays behind.
    CPEFontList(const CPEFontList& other, CPEProject* project = nullptr) : m_fonts(other.m_fonts), m_project(project) {}
    CPEFontList& operator=(const CPEFontList&) = delete;

    const Fonts& fonts() const { return m_fonts; }
    int32_t Count() const { return static_cast<int32_t>(m_fonts.size()); }
    // The lowest ids, at most so many; answers how many. Null only counts.
    int32_t GetIndex(int32_t* ids, int32_t most) const;
    // Null or false for an unknown id.
    const tagPEFont* GetFont(int32_t id) const;
    bool GetFont(int32_t id, tagPEFont* out) const;

    // Everywhere below, a null font stands for one of all zeros.

    // Answers the id that the font now has: the one asked for, unless another font holds it.
    int32_t SetNewFont(const tagPEFont* font, int32_t id);
    // These replace, and tell the project's texts. Only the first asks the project's lock.
    bool SetPEFont(int32_t id, const tagPEFont* font);
    bool PESetPEFont(int32_t id, const tagPEFont* font);
    void PESetPEFont(const Fonts& fonts);
    // Replaces, and tells nobody.
    void ParseInsertFont(int32_t id, const tagPEFont& font) { m_fonts.insert_or_assign(id, font); }
    void DeletePEFont(int32_t id);
    void DeletePEFont(const Fonts& fonts);

private:
    int32_t freeIdAbove(int32_t id);

    Fonts m_fonts;
    CPEProject* m_project;
    int32_t m_takenBelow = 1;  // no id from 1 up to here is free
};

}  // namespace ProjectEngine

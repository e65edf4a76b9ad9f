#pragma once

#include <fontconfig/fontconfig.h>
#include <hb.h>

#include <algorithm>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "textengine/outline.h"
#include "textengine/owned.h"

namespace TextEngine {

struct Style {
    std::string family;
    bool bold = false;
    bool italic = false;
    auto operator<=>(const Style&) const = default;
};

// One face of a font file. Its measures are in ems, y down.
class Face {
public:
    // Null for a file that is damaged or has no outlines.
    static std::shared_ptr<Face> open(FT_Library library, const char* path, int index);

    hb_font_t* shaper() const { return m_shaper.get(); }
    double emsPerUnit() const { return 1.0 / m_outlines->units_per_EM; }
    // Whether the glyph is a skin tone by itself, and not a hand in that tone.
    bool isSkinTone(uint32_t glyph) const { return std::ranges::find(m_skinTones, glyph) != m_skinTones.end(); }
    // Empty for a glyph that cannot be read.
    Outline outline(uint32_t glyph, double size, bool embolden, bool slant);

    double ascent = 0, descent = 0, underlineTop = 0, underlineThickness = 0;

private:
    Owned<hb_blob_t, hb_blob_destroy> m_file;
    Owned<FT_FaceRec, FT_Done_Face> m_outlines;
    Owned<hb_font_t, hb_font_destroy> m_shaper;
    std::vector<uint32_t> m_skinTones;
};

// A face, and what it lacks of the wanted style.
struct Font {
    std::shared_ptr<Face> face;
    bool embolden = false;
    bool slant = false;
    bool operator==(const Font&) const = default;
};

// The machine's fonts. All calls, and all use of the faces that they hand out, happen under `lock`.
class Fonts {
public:
    // The first font for the style that has the whole cluster, else its first character, else the first of all.
    // Without a face when there is no usable font.
    Font find(const Style& style, std::u16string_view cluster);
    // Filling outlines needs no lock: the rasteriser keeps nothing between calls.
    FT_Library rasteriser() const { return m_library.get(); }

    std::mutex lock;

private:
    struct Candidate {
        const char* path;
        int index;
        const FcCharSet* characters;
        bool embolden, slant;
    };
    struct Ranking {
        Owned<FcFontSet, FcFontSetDestroy> patterns;  // what the candidates point into
        std::vector<Candidate> candidates;
    };
    using FaceName = std::pair<std::string, int>;

    bool start();
    const std::vector<Candidate>& rank(const Style& style);
    std::shared_ptr<Face> open(const Candidate& candidate);

    Owned<FT_LibraryRec_, FT_Done_FreeType> m_library;
    Owned<FcConfig, FcConfigDestroy> m_config;
    std::map<Style, Ranking> m_rankings;
    std::list<std::pair<FaceName, std::shared_ptr<Face>>> m_faces;  // the last one used first
    std::set<FaceName> m_unusable;
};

}  // namespace TextEngine

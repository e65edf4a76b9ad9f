#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Turns a text into an SVG picture that carries its own letters. What is here so far reads the outlines and the widths
// of letters out of TrueType files. Nothing inside the libraries calls it; it is for hosts.
//
// A font has one stream whose position every load moves: one thread at a time. Different fonts share nothing.

// The values that hold for a whole font, in its own units where they are lengths.
struct TTFFontInfo {
    uint32_t glyfOffset;
    uint32_t locaOffset;
    uint32_t numberOfHMetrics;
    uint32_t hmtxOffset;
    uint16_t unitsPerEm;
    uint16_t numGlyphs;
    int16_t xMin, xMax, yMin, yMax;
    int16_t indexToLocFormat;
    int16_t ascender, descender;
    MStreamHandle stream;
    uint32_t cmapEncoding;  // one of the numbers below
    uint16_t maxComponentElements;
    uint8_t panose[10];
};

inline constexpr uint32_t kSymbolMap = 0;
inline constexpr uint32_t kUnicodeMap = 1;        // up to U+FFFF
inline constexpr uint32_t kWholeUnicodeMap = 10;  // only used in fonts that have no other

struct TTFFontFile {
    TTFFontInfo* info;
    struct TTFFontTables* tables;
};

// One letter. The last entry of endPtsOfContours is the number of its last point. A letter without an outline, such as
// a blank, has no arrays.
struct GlyphOutline {
    int16_t numberOfContours;
    int16_t xMin, yMin, xMax, yMax;
    int16_t* endPtsOfContours;
    uint32_t advanceWidth;
    int32_t leftSideBearing;
    uint8_t* flags;  // bit 0: the point lies on the curve
    int16_t* xCoordinates;
    int16_t* yCoordinates;
};

extern "C" {

// On success a font that was in the slot is closed first; after a failure the slot is as it was.
ZEL_EXPORT uint32_t OpenTTFFileEx(TTFFontFile** font, const char* path);
ZEL_EXPORT void CloseTTFFileEx(TTFFontFile* font);
// Only the record and its stream. For callers that have taken `info` out of the font.
ZEL_EXPORT void CloseTTFFile(TTFFontInfo* info);

// The outline of a character, or null. A character that the font lacks clears `found`, which may be null, and gets the
// font's fallback, glyph 0. The two numbers in the middle are not read.
ZEL_EXPORT GlyphOutline* ZMTE_Core_LoadCoords(TTFFontFile* font, uint32_t character, uint32_t, uint32_t,
                                              uint32_t* found);
// Also after the font was closed.
ZEL_EXPORT void ZMTE_Core_FreeCoords(GlyphOutline* outline);

// 1 for the characters that Windows code page 1252 has at 0x80 to 0x9F.
ZEL_EXPORT uint32_t FindInUnicodeArray(uint32_t character);
}

#pragma once

#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/mbitmap.h"
#include "platform/rect.h"

// Planes of pixels, and rectangles of them.

// How the planes of a colour id lie in memory.
struct ZEL_EXPORT PlaneLayout {
    uint32_t colorId = 0;
    int32_t planes = 1;                    // with memory of their own; the chroma pairs of semi-planar ids are one
    int32_t bits = 8;                      // of a pixel, or of a sample of planar ids
    int32_t horizontal = 1, vertical = 1;  // chroma factors

    // 3 for an id that nobody knows.
    static Result of(uint32_t colorId, PlaneLayout* layout);
    // The older numbering. What nobody knows counts as 8 bits; conversions refuse it.
    static PlaneLayout ofOld(uint32_t oldColorId);

    bool isSemiPlanar() const { return colorFamily(colorId) == kFamilySemiPlanar; }
    // Of a line of so many pixels, and lines of a picture with so many; chroma is rounded up.
    int64_t lineBytes(int plane, int64_t width) const;
    int64_t lines(int plane, int64_t height) const;
    // Pixels that share bytes of plane 0: small ones, and the pairs of packed 4:2:2.
    int32_t pixelsTogether() const {
        if (bits < 8) return 8 / bits;
        return planes == 1 && bits == 16 && colorFamily(colorId) == kFamilyYuv ? 2 : 1;
    }
    // Rectangles can only begin where all planes have a sample of their own, and a byte.
    int32_t columnStep() const { return planes > 1 ? horizontal : pixelsTogether(); }
    int32_t rowStep() const { return vertical; }
};

// Addresses are plain numbers inside, because an origin may lie far outside the memory that is there.
struct Planes {
    uint8_t* plane[3] = {};
    int32_t pitch[3] = {};

    // The same planes, addressing the pixel (x, y) of where they stand now; both are multiples of the layout's steps.
    Planes at(const PlaneLayout& layout, int64_t x, int64_t y) const;
};

ZEL_EXPORT Planes planesOf(const MBITMAP& bitmap);
// A caller's arrays; those of layouts with one plane may have one entry.
Planes planesOf(const PlaneLayout& layout, uint8_t* const* planes, const int32_t* pitches);
// One behind the other in a block, each with so many lines of its pitch.
ZEL_EXPORT Planes planesIn(uint8_t* memory, const PlaneLayout& layout, const int32_t pitches[3],
                           const int64_t lines[3]);

// Copies exactly the rectangle's own bytes; chroma that it touches is included. Overlapping areas are fine when `to`
// and `from` have equal pitches.
ZEL_EXPORT void copyPixels(const PlaneLayout& layout, const Planes& to, const Planes& from, int32_t width,
                           int32_t height);

// Borders moved outwards to the next multiples.
__tag_rect grown(const __tag_rect& rect, int32_t columnStep, int32_t rowStep);

inline int64_t ceilDiv(int64_t value, int64_t divisor) { return (value + divisor - 1) / divisor; }
inline int64_t roundUp(int64_t value, int64_t step) { return ceilDiv(value, step) * step; }

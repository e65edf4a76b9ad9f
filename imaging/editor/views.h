#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"

// Parts of bitmaps, without copying. Belongs to the editor's door.

struct PixelFormat {
    int32_t horizontal = 1, vertical = 1;  // chroma factors
    int32_t bits = 8;                      // of a pixel, or of a sample of planar ids
    int32_t planes = 1;
    int32_t interleave = 1;  // bytes from one chroma sample to the next

    // 3 for an id that nobody knows.
    static Result of(uint32_t colorId, PixelFormat* format);
    int32_t bytes() const { return bits / 8; }
    // Elsewhere a bitmap would need more chroma samples than its size says.
    bool canBeginAt(const __tag_rect& rect) const { return rect.left % horizontal == 0 && rect.top % vertical == 0; }
};

// The planes of a bitmap that lies at `place`, as pixel (0, 0) would have them. They may point outside the memory.
void MUtilsGetOrgPtr(const __tag_rect& place, const MBITMAP& bitmap, const PixelFormat& format, uint8_t* origin[3]);
// The planes at another rectangle's corner.
void MUtilsGetNewPtr(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part, const PixelFormat& format,
                     uint8_t* planes[3]);
// A part of a bitmap that lies at `place`, as a bitmap.
MBITMAP MUtilsGetRectBmp(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part,
                         const PixelFormat& format);

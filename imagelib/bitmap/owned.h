#pragma once

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/pixels/planes.h"

// A bitmap of its own memory.
class OwnedBitmap : public MBITMAP {
public:
    OwnedBitmap() : MBITMAP{} {}
    ~OwnedBitmap() { MdBitmapFree(this); }
    OwnedBitmap(const OwnedBitmap&) = delete;
    OwnedBitmap& operator=(const OwnedBitmap&) = delete;

    Result allocate(uint32_t color, int32_t w, int32_t h) {
        MdBitmapFree(this);
        colorId = color;
        width = w;
        height = h;
        return MdBitmapAlloc(this);
    }
};

// Whether all planes that the colour id needs are there. An unknown one is refused by whoever has to understand it.
inline bool hasPlanes(const MBITMAP& bitmap) {
    PlaneLayout layout;
    const bool needsMore = PlaneLayout::of(bitmap.colorId, &layout) == kOk && layout.planes > 1;
    return bitmap.plane[0] && (!needsMore || (bitmap.plane[1] && bitmap.plane[2]));
}

inline __tag_rect boundsOf(const MBITMAP& bitmap) { return {0, 0, bitmap.width, bitmap.height}; }
inline __tag_size sizeOf(const MBITMAP& bitmap) { return {bitmap.width, bitmap.height}; }

// The caller's bitmap while a load fills it. What the load has changed in the record goes again, unless it succeeds.
class LoadTarget {
public:
    explicit LoadTarget(MBITMAP& bitmap) : m_bitmap(bitmap), m_before(bitmap) {}
    ~LoadTarget() {
        if (m_kept) return;
        if (m_allocated)
            MdBitmapFree(&m_bitmap);
        else
            m_bitmap = m_before;
    }
    LoadTarget(const LoadTarget&) = delete;
    LoadTarget& operator=(const LoadTarget&) = delete;

    // The size is for a bitmap without one.
    Result prepare(__tag_size size) {
        if (m_bitmap.width < 1 || m_bitmap.height < 1) {
            if (m_bitmap.plane[0]) return kBadArgument;
            m_bitmap.width = size.cx;
            m_bitmap.height = size.cy;
        }
        if (m_bitmap.plane[0]) return hasPlanes(m_bitmap) ? kOk : kBadArgument;
        const Result result = MdBitmapAlloc(&m_bitmap);
        m_allocated = result == kOk;
        return result;
    }
    // Hands the bitmap over if the load succeeded.
    Result finish(Result result) {
        m_kept = result == kOk;
        return result;
    }

private:
    MBITMAP& m_bitmap;
    const MBITMAP m_before;
    bool m_allocated = false;
    bool m_kept = false;
};

#pragma once

#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/mbitmap.h"
#include "render/pixels/rects.h"

// Bitmaps that know where they lie.

namespace DozezUveraEngine {

// Masks: 0 outside, 255 inside.
inline constexpr uint32_t kColorCoverage = kColorGray8 | kYuvBt601Full;
// Red, green and blue multiplied by the alpha behind them: the only form in which transparent colours may be mixed.
// Such pixels never leave the renderer, so it borrows an id of their size.
inline constexpr uint32_t kColorPremultiplied = kColorRgbx32;

constexpr bool is24Bit(uint32_t colorId) { return colorId == kColorRgb24 || colorId == kColorBgr24; }
constexpr bool isImageColor(uint32_t colorId) { return is24Bit(colorId) || colorId == kColorRgba32; }
constexpr int32_t bytesPerPixel(uint32_t colorId) {
    return is24Bit(colorId) ? 3 : colorId == kColorRgba32 || colorId == kColorPremultiplied ? 4 : 1;
}

// Somebody's pixels over a rectangle of the context or of a picture. Over an empty one there are none.
struct Patch {
    uint32_t colorId = 0;
    __tag_rect place = {};
    int32_t pitch = 0;
    uint8_t* pixels = nullptr;

    // The bitmap's first pixel lies at the corner. None when the bitmap has no pixels, or too few.
    static Patch of(const MBITMAP* bitmap, const __tag_rect& place);
    static Patch at(const MBITMAP& bitmap, __tag_point corner);

    explicit operator bool() const { return pixels; }
    int32_t width() const { return widthOf(place); }
    int32_t height() const { return heightOf(place); }
    size_t rowBytes() const { return size_t(width()) * bytesPerPixel(colorId); }
    uint8_t* row(int32_t y) const { return pixels + ptrdiff_t{y - place.top} * pitch; }
    uint8_t* pixel(int32_t x, int32_t y) const { return row(y) + ptrdiff_t{x - place.left} * bytesPerPixel(colorId); }

    // What lies in the rectangle.
    Patch part(const __tag_rect& rect) const;
    // The same memory for another rectangle, which is no larger: how one band serves for all.
    Patch over(const __tag_rect& rect) const { return {colorId, rect, pitch, pixels}; }
    MBITMAP bitmap() const { return {colorId, width(), height(), {pitch}, {pixels}}; }
};

// No phone has more for one picture. Sizes come from files, and asking again would not help.
inline constexpr int64_t kMostBytes = 256 << 20;

// A patch of its own memory.
class OwnedPatch : public Patch {
public:
    OwnedPatch() = default;
    OwnedPatch(OwnedPatch&& other) { *this = std::move(other); }
    OwnedPatch& operator=(OwnedPatch&& other);
    ~OwnedPatch() { reset(); }

    // All zeros, in place of the old pixels. 3 for an empty rectangle, and for one that could never be had.
    Result allocate(uint32_t color, const __tag_rect& rect);
    // Enough for each band of the area.
    Result allocateBand(uint32_t color, const __tag_rect& area);
    void reset();
};

inline constexpr int32_t kBandRows = 32;

constexpr __tag_rect bandAt(const __tag_rect& area, int32_t top) {
    return {area.left, top, area.right, top + std::min(kBandRows, area.bottom - top)};
}

// Calls `Result work(band)` from the top down, until it fails.
template <class Work>
Result forEachBand(const __tag_rect& area, Work work) {
    for (__tag_rect band = bandAt(area, area.top); !isEmpty(band); band = bandAt(area, band.bottom))
        ZEL_TRY(work(band));
    return kOk;
}

// Between any two of the renderer's colour ids, where both patches lie. What has no alpha is opaque; `alpha` receives
// it, when there is such a patch. Premultiplied pixels without alpha have no colour, and leave that of the target.
void convert(const Patch& to, const Patch& from, const Patch& alpha = {});
// Into the fourth bytes of 32-bit pixels, where both patches lie.
void setAlpha(const Patch& to, const Patch& alpha);
// Leaves colours as they are.
void makeTransparent(const Patch& patch);

}  // namespace DozezUveraEngine

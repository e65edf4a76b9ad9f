/*
 * Converts pixels between the renderer's formats, and makes, cuts and frees the patches that hold
 * them. A conversion takes the common rectangle row by row in short stretches: each stretch is
 * loaded into a buffer of plain RGBA on the stack, then stored in the target's format, so that
 * each format needs only a way in and a way out. Coordinates are those of the shared space, and a
 * patch subtracts its own corner when it looks up a pixel.
 */
#include "render/pixels/patch.h"

#include <cstring>
#include <utility>

#include "imagelib/bitmap/bitmap.h"

namespace DozezUveraEngine {
namespace {

constexpr int32_t kStretch = 256;  // pixels that are converted at a time

// Divides by 255 with rounding, but without a division. For 255 and 128 the product is 32768 after
// the 128 is added, and (32768 + 128) >> 8 gives 128; 255 with 255 stays 255.
uint8_t premultiplied(uint8_t color, uint8_t alpha) {
    const uint32_t product = color * alpha + 128u;
    return static_cast<uint8_t>((product + (product >> 8)) >> 8);
}

// 0.30, 0.59 and 0.11.
uint8_t greyOf(const uint8_t* rgb) {
    // The weights add up to exactly 65536, so a grey pixel keeps its value and coverage survives
    // the way through RGBA unchanged.
    return static_cast<uint8_t>((rgb[0] * 19661 + rgb[1] * 38666 + rgb[2] * 7209) >> 16);
}

template <int Bytes, int Red, int Green, int Blue>
void loadOpaque(uint8_t* __restrict rgba, const uint8_t* __restrict from, int32_t count) {
    for (int32_t i = 0; i < count; ++i, rgba += 4, from += Bytes)
        rgba[0] = from[Red], rgba[1] = from[Green], rgba[2] = from[Blue], rgba[3] = 255;
}

void load(uint8_t* rgba, const uint8_t* from, uint32_t colorId, int32_t count) {
    if (colorId == kColorRgb24) return loadOpaque<3, 0, 1, 2>(rgba, from, count);
    if (colorId == kColorBgr24) return loadOpaque<3, 2, 1, 0>(rgba, from, count);
    if (colorId == kColorCoverage) return loadOpaque<1, 0, 0, 0>(rgba, from, count);
    std::memcpy(rgba, from, size_t(count) * 4);
}

// `rgba` holds the colours that stay where there is no alpha.
void loadPremultiplied(uint8_t* rgba, const uint8_t* from, int32_t count) {
    for (int32_t i = 0; i < count; ++i, rgba += 4, from += 4) {
        // Alpha is taken over in any case, the colours only above 0. A stored 64 at alpha 128
        // becomes 128; a stored 128 would become 256 and is held at 255.
        const uint32_t alpha = rgba[3] = from[3];
        if (alpha == 255)
            std::memcpy(rgba, from, 4);
        else if (alpha != 0)
            for (int c = 0; c < 3; ++c) rgba[c] = static_cast<uint8_t>(std::min(from[c] * 256u / alpha, 255u));
    }
}

template <int Red, int Blue>
void storeColors(uint8_t* __restrict to, const uint8_t* __restrict rgba, int32_t count) {
    for (int32_t i = 0; i < count; ++i, rgba += 4, to += 3) to[Red] = rgba[0], to[1] = rgba[1], to[Blue] = rgba[2];
}

void storePremultiplied(uint8_t* __restrict to, const uint8_t* __restrict rgba, int32_t count) {
    for (int32_t i = 0; i < count; ++i, rgba += 4, to += 4) {
        for (int c = 0; c < 3; ++c) to[c] = premultiplied(rgba[c], rgba[3]);
        to[3] = rgba[3];
    }
}

void store(uint8_t* to, uint32_t colorId, const uint8_t* rgba, int32_t count) {
    if (colorId == kColorRgb24) return storeColors<0, 2>(to, rgba, count);
    if (colorId == kColorBgr24) return storeColors<2, 0>(to, rgba, count);
    if (colorId == kColorPremultiplied) return storePremultiplied(to, rgba, count);
    if (colorId == kColorCoverage)
        for (int32_t i = 0; i < count; ++i) to[i] = greyOf(rgba + 4 * i);
    else
        std::memcpy(to, rgba, size_t(count) * 4);
}

void convertStretch(const Patch& to, const Patch& from, const Patch& alpha, int32_t x, int32_t y, int32_t count) {
    uint8_t rgba[4 * kStretch];
    // The target's own pixels are loaded first, because a fully transparent premultiplied pixel
    // has no colour to give and must leave the one that is there.
    if (from.colorId == kColorPremultiplied) {
        load(rgba, to.pixel(x, y), to.colorId, count);
        loadPremultiplied(rgba, from.pixel(x, y), count);
    } else {
        load(rgba, from.pixel(x, y), from.colorId, count);
    }
    store(to.pixel(x, y), to.colorId, rgba, count);
    if (!alpha) return;
    uint8_t* const coverage = alpha.pixel(x, y);
    for (int32_t i = 0; i < count; ++i) coverage[i] = rgba[4 * i + 3];
}

}  // namespace

Patch Patch::of(const MBITMAP* bitmap, const __tag_rect& place) {
    // Differences are taken in 64 bits, since the edges may lie farther apart than 32 bits can
    // tell. A bitmap larger than the place is accepted and only its first rows and columns are
    // used.
    if (!bitmap || !bitmap->plane[0] || isEmpty(place) || int64_t{place.right} - place.left > bitmap->width ||
        int64_t{place.bottom} - place.top > bitmap->height)
        return {};
    return {bitmap->colorId, place, bitmap->pitch[0], bitmap->plane[0]};
}

Patch Patch::at(const MBITMAP& bitmap, __tag_point corner) {
    __tag_rect place = {0, 0, bitmap.width, bitmap.height};
    CUtil::OffsetRect(&place, corner.x, corner.y);
    return of(&bitmap, place);
}

Patch Patch::part(const __tag_rect& rect) const {
    const __tag_rect common = intersect(place, rect);
    // Without common ground the format is kept but there are no pixels, so the result tests as
    // false.
    if (isEmpty(common)) return {colorId};
    return {colorId, common, pitch, pixel(common.left, common.top)};
}

OwnedPatch& OwnedPatch::operator=(OwnedPatch&& other) {
    if (&other == this) return *this;
    // Our own pixels are freed before the swap, so the other patch is left empty and its
    // destructor frees nothing. The swap names Patch because swapping whole OwnedPatch objects
    // would call this operator again without end.
    reset();
    std::swap<Patch>(*this, other);
    return *this;
}

Result OwnedPatch::allocate(uint32_t color, const __tag_rect& rect) {
    // The old pixels go first, so a failure below leaves an empty patch and not the former one.
    reset();
    if (isEmpty(rect)) return kUnsupported;
    const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
    // Dividing the limit by the height, which is above 0 here, avoids a product that overflows. At
    // 20000 x 5000 with 4 bytes, 80000 is more than 268435456 / 5000 = 53687, so it is refused.
    if (width > kMostBytes || width * bytesPerPixel(color) > kMostBytes / height) return kUnsupported;
    MBITMAP made = {color, widthOf(rect), heightOf(rect), {}, {}};
    ZEL_TRY(MdBitmapAlloc(&made));
    static_cast<Patch&>(*this) = of(&made, rect);
    return kOk;
}

Result OwnedPatch::allocateBand(uint32_t color, const __tag_rect& area) {
    // The first band is as tall as any later one, so its memory can be laid over all of them.
    return allocate(color, bandAt(area, area.top));
}

// Most are empty: every change below a container drops what its shadows have kept.
void OwnedPatch::reset() {
    if (pixels) {
        MBITMAP owned = bitmap();
        MdBitmapFree(&owned);
    }
    static_cast<Patch&>(*this) = {};
}

// The alpha patch is not part of the intersection: it must hold one byte per pixel and cover the
// whole common rectangle.
void convert(const Patch& to, const Patch& from, const Patch& alpha) {
    const __tag_rect area = intersect(to.place, from.place);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        if (to.colorId == from.colorId && !alpha) {
            std::memcpy(to.pixel(area.left, y), from.pixel(area.left, y),
                        size_t(widthOf(area)) * bytesPerPixel(to.colorId));
            continue;
        }
        for (int32_t done = 0; done < widthOf(area); done += kStretch)
            convertStretch(to, from, alpha, area.left + done, y, std::min(kStretch, widthOf(area) - done));
    }
}

void setAlpha(const Patch& to, const Patch& alpha) {
    const __tag_rect area = intersect(to.place, alpha.place);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        uint8_t* const rgba = to.pixel(area.left, y);
        const uint8_t* const coverage = alpha.pixel(area.left, y);
        for (ptrdiff_t i = 0; i < widthOf(area); ++i) rgba[4 * i + 3] = coverage[i];
    }
}

void makeTransparent(const Patch& patch) {
    for (int32_t y = patch.place.top; y < patch.place.bottom; ++y) {
        // Only coverage and plain RGBA are changed; in other formats, premultiplied included,
        // nothing happens.
        uint8_t* const row = patch.row(y);
        if (patch.colorId == kColorCoverage) std::memset(row, 0, patch.rowBytes());
        if (patch.colorId == kColorRgba32)
            for (size_t i = 3; i < patch.rowBytes(); i += 4) row[i] = 0;
    }
}

}  // namespace DozezUveraEngine

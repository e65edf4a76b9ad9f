/*
 * Moves pixels between two bitmaps that each lie at a rectangle of one shared coordinate system.
 * movePlanes shifts plane pointers either back to the pixel (0, 0), so that both bitmaps can be
 * addressed by the same coordinates, or on to the corner of a part, which makes a view over the
 * same memory. MUtilsBitmap2Bitmap cuts the rectangles to their common area and takes the first
 * route that fits: rows copied as bytes, then the loops for RGB layouts, and last a pooled
 * converter.
 */
#include "imaging/editor/bitmaps.h"

#include <algorithm>
#include <cstring>

#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/rgb_rows.h"
#include "imaging/editor/converter.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/mimg.h"
#include "imaging/editor/rgb_layout.h"

namespace {

// The converter is planned for a frame of this size, and one plan serves all bitmaps.
constexpr int32_t kFrame = 16384;

// Rounds down below zero too, where plain division rounds towards zero: floorDiv(-1, 2) is 0 - 1 =
// -1, so pixels -2 and -1 share a chroma cell. The divisor must be positive.
int32_t floorDiv(int32_t value, int32_t divisor) { return value / divisor - (value % divisor != 0 && value < 0); }

// Origins lie outside the memory, where pointers may not be computed.
uint8_t* moved(uint8_t* address, int64_t bytes) {
    return reinterpret_cast<uint8_t*>(reinterpret_cast<uintptr_t>(address) + static_cast<uintptr_t>(bytes));
}

// The planes moved from the pixel (fromX, fromY) to another one.
void movePlanes(const MBITMAP& bitmap, const PixelFormat& format, int32_t fromX, int32_t fromY, int32_t toX,
                int32_t toY, uint8_t* planes[3]) {
    const int64_t across = int64_t{toX} - fromX, down = int64_t{toY} - fromY;
    planes[0] = moved(bitmap.plane[0], down * bitmap.pitch[0] + across * format.bytes());
    planes[1] = planes[2] = nullptr;
    if (format.planes != 3) return;
    // Both ends are divided before subtracting, because chroma advances when a cell border is
    // crossed: from pixel 3 to 4 at a factor of 2 is 2 - 1 = 1 cell, while half the distance would
    // be none.
    const int64_t chromaAcross = int64_t{floorDiv(toX, format.horizontal)} - floorDiv(fromX, format.horizontal);
    const int64_t chromaDown = int64_t{floorDiv(toY, format.vertical)} - floorDiv(fromY, format.vertical);
    for (int i = 1; i < 3; ++i)
        planes[i] = moved(bitmap.plane[i], chromaDown * bitmap.pitch[i] + chromaAcross * format.interleave);
}

// The rows must not overlap: in place, the first byte of a pixel would be lost before it is read
// for the third.
void exchangeRedAndBlue(uint8_t* __restrict to, const uint8_t* __restrict from, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        to[3 * i] = from[3 * i + 2];
        to[3 * i + 1] = from[3 * i + 1];
        to[3 * i + 2] = from[3 * i];
    }
}

// Copies move a fourth byte whether it means anything or not.
uint32_t copiedAs(uint32_t colorId) {
    return colorId == kColorRgbx32 ? kColorRgba32 : colorId == kColorBgrx32 ? kColorBgra32 : colorId;
}

// Answers whether it knows the pair.
bool copyRgb(const uint8_t* source, int32_t sourcePitch, uint32_t sourceColor, uint8_t* destination,
             int32_t destinationPitch, uint32_t destinationColor, int32_t width, int32_t height) {
    const RgbLayout from = rgbLayoutOf(sourceColor), to = rgbLayoutOf(destinationColor);
    if (!from.bytes || !to.bytes || (from.bytes == 4 && to.bytes == 4)) return false;
    const bool exchange = from.redFirst != to.redFirst;
    for (int32_t y = 0; y < height; ++y) {
        // The last branch exchanges whatever `exchange` says, so equal ids of 3 bytes must have
        // been copied before the call.
        if (from.bytes < to.bytes)
            postprocess::widenRgb(destination, source, width, exchange);
        else if (from.bytes > to.bytes)
            postprocess::narrowRgb(destination, source, width, exchange);
        else
            exchangeRedAndBlue(destination, source, width);
        source += sourcePitch;
        destination += destinationPitch;
    }
    return true;
}

}  // namespace

Result PixelFormat::of(uint32_t colorId, PixelFormat* format) {
    return MdUtilsFormatColorIDEx(colorId, &format->horizontal, &format->vertical, &format->bits, &format->planes,
                                  &format->interleave);
}

// --- Views

void MUtilsGetOrgPtr(const __tag_rect& place, const MBITMAP& bitmap, const PixelFormat& format, uint8_t* origin[3]) {
    // Afterwards the pixel (x, y) lies at y * pitch + x * bytes. With `place` at column 13 and 3
    // bytes a pixel, plane 0 goes back by 39 bytes besides its rows.
    movePlanes(bitmap, format, place.left, place.top, 0, 0, origin);
}

void MUtilsGetNewPtr(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part, const PixelFormat& format,
                     uint8_t* planes[3]) {
    movePlanes(bitmap, format, place.left, place.top, part.left, part.top, planes);
}

// The view owns nothing and is valid as long as the planes of `bitmap`. The pitch stays that of
// the whole bitmap; `part` has to lie within `place`.
MBITMAP MUtilsGetRectBmp(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part,
                         const PixelFormat& format) {
    MBITMAP view = bitmap;
    MUtilsGetNewPtr(place, bitmap, part, format, view.plane);
    view.width = widthOf(part);
    view.height = heightOf(part);
    return view;
}

void MAdjustBufferWithRect(MBITMAP* bitmap, const __tag_rect& place, const __tag_rect& part,
                           const PixelFormat& format) {
    // A null plane must stay null: once moved, it would no longer look missing.
    const bool hasAll = bitmap->plane[0] && (format.planes != 3 || (bitmap->plane[1] && bitmap->plane[2]));
    if (hasAll && place != part) *bitmap = MUtilsGetRectBmp(place, *bitmap, part, format);
}

void MUtilsBitmapCopy2Bitmap_OnePlane(const uint8_t* source, uint8_t* destination, int32_t sourcePitch,
                                      int32_t destinationPitch, const __tag_rect& area, int32_t bits) {
    const int64_t before = int64_t{area.left} * (bits / 8);
    const size_t bytes = static_cast<size_t>(int64_t{widthOf(area)} * (bits / 8));
    for (int32_t y = area.top; y < area.bottom; ++y)
        std::memcpy(moved(destination, before + int64_t{y} * destinationPitch),
                    moved(const_cast<uint8_t*>(source), before + int64_t{y} * sourcePitch), bytes);
}

void MUtilsBitmapCopy2Bitmap_3Plane(const uint8_t* const source[3], uint8_t* const destination[3],
                                    const int32_t sourcePitch[3], const int32_t destinationPitch[3],
                                    const __tag_rect& area, const PixelFormat& format) {
    for (int i = 0; i < format.planes; ++i) {
        const int32_t h = i == 0 ? 1 : format.horizontal, v = i == 0 ? 1 : format.vertical;
        // Exact only for edges on multiples of the factors, which the caller checks: {4, 2, 20,
        // 10} becomes {2, 1, 10, 5} at 2 by 2.
        const int32_t left = area.left / h, top = area.top / v;
        const __tag_rect samples = {left, top, left + widthOf(area) / h, top + heightOf(area) / v};
        MUtilsBitmapCopy2Bitmap_OnePlane(source[i], destination[i], sourcePitch[i], destinationPitch[i], samples,
                                         format.bits);
    }
}

Result MUtilsBitmap2Bitmap(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                           const __tag_rect* sourcePlace, const __tag_rect* destinationPlace) {
    if (!source || !destination || !sourcePlace || !destinationPlace) return kBadArgument;
    // Comes before the colour ids are read, so an empty request succeeds even with unknown ones.
    if (isEmpty(*destinationPlace)) return kOk;
    if (!contains(*sourcePlace, *destinationPlace) && !contains(*destinationPlace, *sourcePlace)) return kBadArgument;

    // Small coordinates of the same parity, so that chroma keeps its place.
    const int32_t left = std::min(sourcePlace->left, destinationPlace->left) & ~1;
    const int32_t top = std::min(sourcePlace->top, destinationPlace->top) & ~1;
    // Rounding down to even numbers keeps parity below zero as well: places at columns -31 and -9
    // give `left` -32 and move to 1 and 23. No coordinate is negative from here on, so `/` and `%`
    // need no floorDiv.
    const __tag_rect from = moved(*sourcePlace, -left, -top), to = moved(*destinationPlace, -left, -top);
    __tag_rect area;
    if (!MGetRectIntersect(from, to, &area)) return kOk;

    PixelFormat fromFormat, toFormat;
    ZEL_TRY(PixelFormat::of(destination->colorId, &toFormat));
    ZEL_TRY(PixelFormat::of(source->colorId, &fromFormat));
    uint8_t *fromOrigin[3], *toOrigin[3];
    MUtilsGetOrgPtr(to, *destination, toFormat, toOrigin);
    MUtilsGetOrgPtr(from, *source, fromFormat, fromOrigin);

    const uint32_t fromColor = copiedAs(source->colorId), toColor = copiedAs(destination->colorId);
    if (fromColor == toColor) {
        if (toFormat.planes == 1) {
            MUtilsBitmapCopy2Bitmap_OnePlane(fromOrigin[0], toOrigin[0], source->pitch[0], destination->pitch[0], area,
                                             toFormat.bits);
            return kOk;
        }
        // A cell that the area cuts, as with a left edge of 5, holds chroma of pixels on both
        // sides, so such areas are left to the converter.
        const bool wholeSamples = area.left % toFormat.horizontal == 0 && area.right % toFormat.horizontal == 0 &&
                                  area.top % toFormat.vertical == 0 && area.bottom % toFormat.vertical == 0;
        if (toFormat.planes == 3 && toFormat.interleave == 1 && wholeSamples) {
            MUtilsBitmapCopy2Bitmap_3Plane(fromOrigin, toOrigin, source->pitch, destination->pitch, area, toFormat);
            return kOk;
        }
    }

    // Bounds the shifted edges rather than the size, and the RGB loops below too; plain copies
    // have returned by now.
    if (area.bottom > kFrame || area.right > kFrame) return kAreaTooLarge;
    const auto pixel = [&](uint8_t* origin, int32_t pitch, const PixelFormat& format) {
        return moved(origin, int64_t{area.top} * pitch + int64_t{area.left} * format.bytes());
    };
    if (copyRgb(pixel(fromOrigin[0], source->pitch[0], fromFormat), source->pitch[0], fromColor,
                pixel(toOrigin[0], destination->pitch[0], toFormat), destination->pitch[0], toColor, widthOf(area),
                heightOf(area)))
        return kOk;

    PooledConverter converter;
    // Equal frames on both sides mean no scaling, and `area` alone picks the pixels, so the plan
    // doesn't depend on the size of the bitmaps.
    const Result result =
        converter.open(manager, {destination->colorId, {kFrame, kFrame}}, {source->colorId, {kFrame, kFrame}});
    return result == kOk ? MPProcess(converter.handle(), toOrigin, &area, destination->pitch, fromOrigin, source->pitch)
                         : result;
}

/*
 * Fills a rectangle of a bitmap with one colour, optionally thinned by an opacity and a gray mask.
 * MdBitmapFillColor checks and clips, then fill puts the colour into the bitmap's byte order and
 * picks a way. A plain fill of RGB pixels copies lines, any other blends pixel by pixel with the
 * weights of Cover. For YUV the colour is first converted by sending a single pixel through
 * post-processing. The inner functions don't clip, so they rely on a rectangle that is not empty
 * and lies within the bitmap.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/rgb565.h"
#include "imagelib/convert/pool.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"
#include "imagelib/postprocess/mpp.h"

namespace {

// How much of the colour each pixel takes, in 2^21 parts. Under a mask even the fullest share leaves a little of the
// old pixel.
struct Cover {
    // Null means no mask. A mask value of 255 keeps the old pixel, and 0 takes the most colour.
    const MBITMAP* mask;
    int32_t opacity;

    // The mask lies at the bitmap's origin, not at the rectangle's. Pixels beyond its right or
    // bottom edge count as unmasked and take the plain opacity.
    bool isMasked(int32_t x, int32_t y) const { return mask && x < mask->width && y < mask->height; }
    int32_t weightAt(int32_t x, int32_t y) const {
        // Opacity 100 gives 2073600 of 2097152 parts, just short of the whole; under a mask value
        // of 0 it is 255 * 100 * 81 = 2065500.
        if (!isMasked(x, y)) return opacity * 20736;
        return (255 - mask->plane[0][ptrdiff_t{y} * mask->pitch[0] + x]) * opacity * 81;
    }
    // Lets callers store the colour itself where the weight would fall short: blending 255 over 0
    // at opacity 100 gives only 252.
    bool isFull(int32_t x, int32_t y) const { return opacity == 100 && !isMasked(x, y); }
};

// The shift rounds down, also for negative differences. With the weight for opacity 50, 1036800,
// 200 over 100 adds 49 and gives 149. The largest product, about 529 million, fits 32 bits.
uint8_t blend(uint8_t old, uint8_t color, int32_t weight) { return uint8_t(old + ((weight * (color - old)) >> 21)); }

uint8_t* pixelAt(const MBITMAP& bitmap, int32_t x, int32_t y, int32_t bytes) {
    return bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0] + ptrdiff_t{x} * bytes;
}

// The first line pixel by pixel, all others as copies of it. Colours of 24- and 32-bit pixels are bytes 0 to 2.
Result FillColorFast(const MBITMAP* bitmap, const uint8_t color[3], const __tag_rect* rect) {
    if (!bitmap || !rect || !bitmap->plane[0]) return kBadArgument;
    // The low four bits of the id's top byte, less 3, are the bytes of a pixel: 5 gives 2, 6 gives
    // 3 and 7 gives 4.
    const int32_t bytes = int32_t(bitmap->colorId >> 24 & 15) - 3;
    uint8_t pixel[4] = {color[0], color[1], color[2], 255};
    // The packed word replaces the first two bytes only for 16-bit pixels. Otherwise the bytes
    // stay as given, and a fourth one makes the pixel opaque.
    if (const uint16_t word = packed565(color); bytes == 2) std::memcpy(pixel, &word, 2);
    uint8_t* const first = pixelAt(*bitmap, rect->left, rect->top, bytes);
    const size_t span = size_t(widthOf(*rect)) * size_t(bytes);
    for (size_t at = 0; at < span; at += size_t(bytes)) std::memcpy(first + at, pixel, size_t(bytes));
    for (int32_t y = rect->top + 1; y < rect->bottom; ++y)
        std::memcpy(pixelAt(*bitmap, rect->left, y, bytes), first, span);
    return kOk;
}

// Takes the colour in the order of the bitmap's fields, so one routine serves both 565 ids. Old
// pixels are widened to 8 bits, mixed and packed again.
void blend565(const MBITMAP& bitmap, const uint8_t color[3], const __tag_rect& rect, const Cover& cover) {
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        for (int32_t x = rect.left; x < rect.right; ++x) {
            uint8_t* const at = pixelAt(bitmap, x, y, 2);
            uint16_t word = packed565(color);
            if (!cover.isFull(x, y)) {
                uint16_t old;
                std::memcpy(&old, at, 2);
                const int32_t weight = cover.weightAt(x, y);
                uint8_t mixed[3];
                unpack565(old, mixed);
                for (int i = 0; i < 3; ++i) mixed[i] = blend(mixed[i], color[i], weight);
                word = packed565(mixed);
            }
            std::memcpy(at, &word, 2);
        }
}

void blendBytes(const MBITMAP& bitmap, int32_t bytes, const uint8_t color[3], const __tag_rect& rect,
                const Cover& cover) {
    // Without a mask alpha becomes 255 at any opacity; with one, each pixel keeps its old alpha.
    const bool becomesOpaque = bytes == 4 && !cover.mask;
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        for (int32_t x = rect.left; x < rect.right; ++x) {
            uint8_t* const pixel = pixelAt(bitmap, x, y, bytes);
            const bool full = cover.isFull(x, y);
            const int32_t weight = full ? 0 : cover.weightAt(x, y);
            for (int i = 0; i < 3; ++i) pixel[i] = full ? color[i] : blend(pixel[i], color[i], weight);
            if (becomesOpaque) pixel[3] = 255;
        }
}

// Works on whole chroma samples, so an odd last column or line stays.
Result fillYuv(ZMCMHandle manager, const MBITMAP& bitmap, const uint8_t color[3], __tag_rect rect, const Cover& cover) {
    if (!bitmap.plane[1] || !bitmap.plane[2]) return kBadArgument;
    uint8_t yuv[3];
    // The two ids differ in YUV range, so each needs its own conversion for the colour to look the
    // same.
    const auto convert = bitmap.colorId == kColorYuvPlanar22 ? MdUtilRGB2YUV : MdUtilRGB2YUV_YCbCr;
    ZEL_TRY(convert(manager, color[2], color[1], color[0], &yuv[0], &yuv[1], &yuv[2]));
    // Rounds all edges down to even numbers: {3, 3, 8, 7} becomes {2, 2, 8, 6}. Left and top may
    // thus move outwards by one.
    for (int32_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge &= ~1;
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        for (int32_t x = rect.left; x < rect.right; ++x) {
            const int32_t weight = cover.weightAt(x, y);
            uint8_t* const luma = pixelAt(bitmap, x, y, 1);
            *luma = blend(*luma, yuv[0], weight);
            // Chroma is blended once for each 2 x 2 block, at its top left pixel and with that
            // pixel's weight. A second pass over the same sample would add more colour than asked
            // for.
            if (x % 2 || y % 2) continue;
            for (int i = 1; i < 3; ++i) {
                uint8_t* const chroma = bitmap.plane[i] + ptrdiff_t{y / 2} * bitmap.pitch[i] + x / 2;
                *chroma = blend(*chroma, yuv[i], weight);
            }
        }
    return kOk;
}

Result fill(ZMCMHandle manager, const MBITMAP& bitmap, uint32_t color, const __tag_rect& rect, const Cover& cover) {
    // The top byte of the colour comes first: 0x406080 gives 0x40, 0x60, 0x80, and backward the
    // reverse. Ids with the opposite channel order take the reverse, so the colour looks the same
    // in both.
    const uint8_t forward[3] = {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)};
    const uint8_t backward[3] = {forward[2], forward[1], forward[0]};
    const bool plain = !cover.mask && cover.opacity == 100;
    switch (bitmap.colorId) {
        case kColorRgb565:
        case kColorBgr565: {
            const uint8_t* const fields = bitmap.colorId == kColorRgb565 ? forward : backward;
            if (plain) return FillColorFast(&bitmap, fields, &rect);
            blend565(bitmap, fields, rect, cover);
            return kOk;
        }
        case kColorBgr24:
        case kColorRgb24:
        case kColorBgra32:
        case kColorRgba32: {
            const bool isForward = bitmap.colorId == kColorBgr24 || bitmap.colorId == kColorBgra32;
            const uint8_t* const bytes = isForward ? forward : backward;
            if (plain) return FillColorFast(&bitmap, bytes, &rect);
            blendBytes(bitmap, colorFamily(bitmap.colorId) == kFamilyRgb ? 3 : 4, bytes, rect, cover);
            return kOk;
        }
        // Only the two planar YUV ids get here, because canFill has turned away all others.
        default:
            return fillYuv(manager, bitmap, forward, rect, cover);
    }
}

// Has to agree with the switch in fill: an id added only here would be treated as planar YUV.
bool canFill(uint32_t colorId) {
    switch (colorId) {
        case kColorRgb565:
        case kColorBgr565:
        case kColorBgr24:
        case kColorRgb24:
        case kColorBgra32:
        case kColorRgba32:
        case kColorYuvPlanar22:
        case withYuvRange(kColorYuvPlanar22, kYuvBt601Full):
            return true;
        default:
            return false;
    }
}

Result convertPixel(ZMCMHandle manager, uint32_t colorId, const uint8_t (&pixel)[4], uint8_t* y, uint8_t* u,
                    uint8_t* v) {
    if (!y || !u || !v) return kBadArgument;
    const MPPFormat to = {colorId, 1, 1, nullptr}, from = {kColorBgr24, 1, 1, nullptr};
    MPPParam param = {};
    param.stageMode = kBlocksAndRim;
    param.alpha = 255;
    // The conversion is created through the wrapper and goes with it, so only the wrapper is
    // destroyed.
    MdPPWrapperHandle wrapper = nullptr;
    MPPHandle conversion = nullptr;
    Result result = MdPPWrapperCreateEx(manager, &wrapper, &to, &from, &param, &conversion);
    if (result != kOk) return result;
    // A block of chroma samples may be written as a whole.
    uint8_t planes[3][16] = {};
    uint8_t* const target[3] = {planes[0], planes[1], planes[2]};
    const uint8_t* const source[3] = {pixel, nullptr, nullptr};
    const int32_t targetPitch[3] = {4, 4, 4}, sourcePitch[3] = {4, 0, 0};
    const __tag_rect all = {0, 0, 1, 1};
    result = MPProcess(conversion, target, &all, targetPitch, source, sourcePitch);
    // Destroyed before the result is looked at, so a failed conversion is cleaned up too. The
    // outputs are written only on success.
    MdPPWrapperDestroy(wrapper);
    if (result != kOk) return result;
    *y = planes[0][0];
    *u = planes[1][0];
    *v = planes[2][0];
    return kOk;
}

}  // namespace

Result MdUtilRGB2YUV(ZMCMHandle manager, uint8_t byte2, uint8_t byte1, uint8_t byte0, uint8_t* y, uint8_t* u,
                     uint8_t* v) {
    // The arguments run from the highest byte down, while the pixel is laid out from byte 0 up.
    return convertPixel(manager, kColorYuvPlanar22, {byte0, byte1, byte2, 0}, y, u, v);
}

Result MdUtilRGB2YUV_YCbCr(ZMCMHandle manager, uint8_t byte2, uint8_t byte1, uint8_t byte0, uint8_t* y, uint8_t* u,
                           uint8_t* v) {
    return convertPixel(manager, withYuvRange(kColorYuvPlanar22, kYuvBt601Full), {byte0, byte1, byte2, 0}, y, u, v);
}

Result MdBitmapFillColor(ZMCMHandle manager, MBITMAP* bitmap, uint32_t color, const __tag_rect* rect,
                         const MBITMAP* mask, int32_t opacity) {
    if (!bitmap || !rect) return kBadArgument;
    opacity = std::clamp(opacity, 0, 100);
    // Nothing would change, so this succeeds before the bitmap's size, format or planes are
    // checked.
    if (!mask && opacity == 0) return kOk;
    if (bitmap->width < 1 || bitmap->height < 1) return kUnsupported;
    if (mask && (mask->width < 1 || mask->height < 1)) return kUnsupported;
    if (mask && (mask->colorId != kColorGray8 || !mask->plane[0])) return kBadArgument;
    if (!canFill(bitmap->colorId)) return kUnsupported;
    if (!bitmap->plane[0]) return kBadArgument;
    // A rectangle partly outside is cut to the bitmap, and one wholly outside is a success that
    // draws nothing.
    const __tag_rect area = intersect(*rect, {0, 0, bitmap->width, bitmap->height});
    if (isEmpty(area)) return kOk;
    // Only results of the fill itself are narrowed; the refusals above are returned as they are.
    return narrowed(fill(manager, *bitmap, color, area, {mask, opacity}), g_dwFillColorReturn);
}

#include "imaging/editor/bitmaps.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/codec/colorid.h"
#include "imagelib/codec/manager.h"
#include "imagelib/postprocess/rgb_rows.h"
#include "imaging/editor/converter.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/mimg.h"
#include "platform/platform.h"

namespace {

// The converter is planned for a frame of this size, and one plan serves all bitmaps.
constexpr int32_t kFrame = 16384;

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
    const int64_t chromaAcross = int64_t{floorDiv(toX, format.horizontal)} - floorDiv(fromX, format.horizontal);
    const int64_t chromaDown = int64_t{floorDiv(toY, format.vertical)} - floorDiv(fromY, format.vertical);
    for (int i = 1; i < 3; ++i)
        planes[i] = moved(bitmap.plane[i], chromaDown * bitmap.pitch[i] + chromaAcross * format.interleave);
}

// 24- and 32-bit pixels of the two usual byte orders, which all pages are made of.
struct RgbLayout {
    int32_t bytes = 0;  // 0 for all others
    bool redFirst = false;
};

RgbLayout rgbLayoutOf(uint32_t colorId) {
    switch (colorId) {
        case kColorBgr24:
        case kColorRgb24:
            return {3, colorId == kColorRgb24};
        case kColorBgra32:
        case kColorRgba32:
            return {4, colorId == kColorRgba32};
        default:
            return {};
    }
}

void exchangeRedAndBlue(uint8_t* __restrict to, const uint8_t* __restrict from, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        to[3 * i] = from[3 * i + 2];
        to[3 * i + 1] = from[3 * i + 1];
        to[3 * i + 2] = from[3 * i];
    }
}

// Answers whether it knows the pair.
bool copyRgb(const uint8_t* source, int32_t sourcePitch, uint32_t sourceColor, uint8_t* destination,
             int32_t destinationPitch, uint32_t destinationColor, int32_t width, int32_t height) {
    const RgbLayout from = rgbLayoutOf(sourceColor), to = rgbLayoutOf(destinationColor);
    if (!from.bytes || !to.bytes || (from.bytes == 4 && to.bytes == 4)) return false;
    const bool exchange = from.redFirst != to.redFirst;
    for (int32_t y = 0; y < height; ++y) {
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

// How much of the source goes over a pixel: 256 replaces it, 0 leaves it as it is.
class Weights {
public:
    Weights(bool invert, const MOPACITYINFO* opacity, int32_t low, int32_t high) {
        for (int32_t value = 0; value < 256; ++value) {
            int32_t alpha = invert ? 255 - value : value;
            if (opacity && opacity->partial) alpha = alpha * static_cast<int32_t>(opacity->alpha) >> 8;
            m_weights[value] = alpha > high ? 256 : alpha > low ? alpha : 0;
        }
    }
    int32_t operator[](uint8_t value) const { return m_weights[value]; }

private:
    int32_t m_weights[256];
};

uint8_t mixed(int32_t destination, int32_t source, int32_t weight) {
    return static_cast<uint8_t>(destination + ((source - destination) * weight >> 8));
}

template <class Blend>
void blendPixels(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, const Weights& weights,
                 int32_t sourceBytes, int32_t destinationBytes, Blend blend) {
    for (int32_t y = 0; y < destination.height; ++y) {
        const uint8_t* from = source.plane[0] + int64_t{y} * source.pitch[0];
        uint8_t* to = destination.plane[0] + int64_t{y} * destination.pitch[0];
        const uint8_t* const values = mask.plane[0] + int64_t{y} * mask.pitch[0];
        for (int32_t x = 0; x < destination.width; ++x, from += sourceBytes, to += destinationBytes)
            if (const int32_t weight = weights[values[x]]) blend(to, from, weight);
    }
}

// 5-6-5 bits as three channels of 8, the highest field first.
struct Channels {
    int32_t high, middle, low;
    static Channels of565(const uint8_t* pixel) {
        const int32_t word = pixel[0] | pixel[1] << 8;
        return {word >> 8 & 0xf8, word >> 3 & 0xfc, word << 3 & 0xf8};
    }
};

void blend565(uint8_t* to, const Channels& from, int32_t weight) {
    const Channels old = Channels::of565(to);
    const int32_t word = (mixed(old.high, from.high, weight) << 8 & 0xf800) |
                         (mixed(old.middle, from.middle, weight) << 3 & 0x07e0) | mixed(old.low, from.low, weight) >> 3;
    to[0] = static_cast<uint8_t>(word);
    to[1] = static_cast<uint8_t>(word >> 8);
}

// A chroma sample goes by the mask value at the first pixel of its cell.
void blendChroma(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, const Weights& weights,
                 const __tag_rect& area, const PixelFormat& format) {
    const int32_t h = format.horizontal, v = format.vertical;
    const int32_t columns = (area.right + h - 1) / h - area.left / h;
    const int32_t rows = (area.bottom + v - 1) / v - area.top / v;
    for (int plane = 1; plane < 3; ++plane) {
        for (int32_t y = 0; y < rows; ++y) {
            const uint8_t* const from = source.plane[plane] + int64_t{y} * source.pitch[plane];
            uint8_t* const to = destination.plane[plane] + int64_t{y} * destination.pitch[plane];
            const int32_t maskRow = std::max(0, v * (area.top / v + y) - area.top);
            const uint8_t* const values = mask.plane[0] + int64_t{maskRow} * mask.pitch[0];
            for (int32_t x = 0; x < columns; ++x)
                to[x] = mixed(to[x], from[x], weights[values[std::max(0, h * (area.left / h + x) - area.left)]]);
        }
    }
}

}  // namespace

uint32_t PixelFormat::of(uint32_t colorId, PixelFormat* format) {
    return MdUtilsFormatColorIDEx(colorId, &format->horizontal, &format->vertical, &format->bits, &format->planes,
                                  &format->interleave);
}

// --- Views

void MUtilsGetOrgPtr(const __tag_rect& place, const MBITMAP& bitmap, const PixelFormat& format, uint8_t* origin[3]) {
    movePlanes(bitmap, format, place.left, place.top, 0, 0, origin);
}

void MUtilsGetNewPtr(const __tag_rect& place, const MBITMAP& bitmap, const __tag_rect& part, const PixelFormat& format,
                     uint8_t* planes[3]) {
    movePlanes(bitmap, format, place.left, place.top, part.left, part.top, planes);
}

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
        const int32_t left = area.left / h, top = area.top / v;
        const __tag_rect samples = {left, top, left + widthOf(area) / h, top + heightOf(area) / v};
        MUtilsBitmapCopy2Bitmap_OnePlane(source[i], destination[i], sourcePitch[i], destinationPitch[i], samples,
                                         format.bits);
    }
}

uint32_t MUtilsBitmap2Bitmap(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                             const __tag_rect* sourcePlace, const __tag_rect* destinationPlace) {
    if (!source || !destination || !sourcePlace || !destinationPlace) return kBadArgument;
    if (isEmpty(*destinationPlace)) return kOk;
    if (!contains(*sourcePlace, *destinationPlace) && !contains(*destinationPlace, *sourcePlace)) return kBadArgument;

    // Small coordinates of the same parity, so that chroma keeps its place.
    const int32_t left = std::min(sourcePlace->left, destinationPlace->left) & ~1;
    const int32_t top = std::min(sourcePlace->top, destinationPlace->top) & ~1;
    const __tag_rect from = moved(*sourcePlace, -left, -top), to = moved(*destinationPlace, -left, -top);
    __tag_rect area;
    if (!MGetRectIntersect(from, to, &area)) return kOk;

    PixelFormat fromFormat, toFormat;
    if (const uint32_t result = PixelFormat::of(destination->colorId, &toFormat)) return result;
    if (const uint32_t result = PixelFormat::of(source->colorId, &fromFormat)) return result;
    uint8_t *fromOrigin[3], *toOrigin[3];
    MUtilsGetOrgPtr(to, *destination, toFormat, toOrigin);
    MUtilsGetOrgPtr(from, *source, fromFormat, fromOrigin);

    if (source->colorId == destination->colorId) {
        if (toFormat.planes == 1) {
            MUtilsBitmapCopy2Bitmap_OnePlane(fromOrigin[0], toOrigin[0], source->pitch[0], destination->pitch[0], area,
                                             toFormat.bits);
            return kOk;
        }
        const bool wholeSamples = area.left % toFormat.horizontal == 0 && area.right % toFormat.horizontal == 0 &&
                                  area.top % toFormat.vertical == 0 && area.bottom % toFormat.vertical == 0;
        if (toFormat.planes == 3 && toFormat.interleave == 1 && wholeSamples) {
            MUtilsBitmapCopy2Bitmap_3Plane(fromOrigin, toOrigin, source->pitch, destination->pitch, area, toFormat);
            return kOk;
        }
    }

    if (area.bottom > kFrame || area.right > kFrame) return kAreaTooLarge;
    const auto pixel = [&](uint8_t* origin, int32_t pitch, const PixelFormat& format) {
        return moved(origin, int64_t{area.top} * pitch + int64_t{area.left} * format.bytes());
    };
    if (copyRgb(pixel(fromOrigin[0], source->pitch[0], fromFormat), source->pitch[0], source->colorId,
                pixel(toOrigin[0], destination->pitch[0], toFormat), destination->pitch[0], destination->colorId,
                widthOf(area), heightOf(area)))
        return kOk;

    PooledConverter converter;
    const uint32_t result =
        converter.open(manager, {destination->colorId, {kFrame, kFrame}}, {source->colorId, {kFrame, kFrame}});
    return result == kOk ? MPProcess(converter.handle(), toOrigin, &area, destination->pitch, fromOrigin, source->pitch)
                         : result;
}

// --- Blending

void MOpacityInfoSet(MOPACITYINFO* opacity, uint32_t percent) {
    const auto alpha = static_cast<uint8_t>(toI32(std::round(percent / 100.0 * 255)));
    *opacity = {percent, alpha, percent == 100, percent == 0, percent >= 1 && percent <= 99};
}

uint32_t MUtils_MergeWithAlphaEx(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, bool invert,
                                 const __tag_rect* area, const MOPACITYINFO* opacity, int32_t lowThreshold,
                                 int32_t highThreshold) {
    if (opacity && opacity->transparent) return kOk;
    const Weights weights(invert, opacity, lowThreshold, highThreshold);
    const auto blend = [&](int32_t sourceBytes, int32_t destinationBytes, auto pixel) {
        blendPixels(source, destination, mask, weights, sourceBytes, destinationBytes, pixel);
        return kOk;
    };
    const auto blendGray = [](uint8_t* to, const uint8_t* from, int32_t weight) { *to = mixed(*to, *from, weight); };
    const uint32_t from = source.colorId, to = destination.colorId;

    if (to == kColorGray8 || to == (kColorGray8 | kYuvBt601Full)) return blend(1, 1, blendGray);
    if (const RgbLayout layout = rgbLayoutOf(to); layout.bytes) {
        if (from != to && from != kColorBgr24) return kUnsupported;
        const int32_t first = from != to && layout.redFirst ? 2 : 0;
        return blend(from == to ? layout.bytes : 3, layout.bytes,
                     [first](uint8_t* pixel, const uint8_t* over, int32_t weight) {
                         pixel[0] = mixed(pixel[0], over[first], weight);
                         pixel[1] = mixed(pixel[1], over[1], weight);
                         pixel[2] = mixed(pixel[2], over[2 - first], weight);
                     });
    }
    if (to == kColorRgb565 || to == kColorBgr565) {
        if (from == to)
            return blend(2, 2, [](uint8_t* pixel, const uint8_t* over, int32_t weight) {
                blend565(pixel, Channels::of565(over), weight);
            });
        if (from != kColorBgr24) return kUnsupported;
        const int32_t high = to == kColorRgb565 ? 2 : 0;
        return blend(3, 2, [high](uint8_t* pixel, const uint8_t* over, int32_t weight) {
            blend565(pixel, {over[high], over[1], over[2 - high]}, weight);
        });
    }
    if (MIsSupportedYUV(to) && (to & 0x2000) == 0) {
        PixelFormat format;
        PixelFormat::of(to, &format);
        blend(1, 1, blendGray);
        blendChroma(source, destination, mask, weights,
                    area ? *area : __tag_rect{0, 0, destination.width, destination.height}, format);
        return kOk;
    }
    return kUnsupported;
}

uint32_t MIMG_MergeWithAlpha(const MBITMAP* image, MBITMAP* destination, const MBITMAP* mask, uint32_t invert) {
    if (!image || !destination || !mask) return kBadArgument;
    return MUtils_MergeWithAlphaEx(*image, *destination, *mask, invert != 0, nullptr, nullptr, kLowThreshold,
                                   kHighThreshold);
}

uint32_t MRgb2Yuv(ZMCMHandle manager, const uint8_t rgb[3], uint8_t vuy[3]) {
    return MdUtilRGB2YUV_YCbCr(manager, rgb[2], rgb[1], rgb[0], &vuy[2], &vuy[1], &vuy[0]);
}

// --- Colour ids

uint32_t MUtils_GetITURMask(ZMCMHandle manager, uint32_t* rangeBits) {
    if (!manager) return kBadArgument;
    const bool isSet = sharedValue<uint32_t>(manager, kSharedEditorYuvRangeSet) != 0;
    *rangeBits = isSet ? sharedValue<uint32_t>(manager, kSharedEditorYuvRange) : kYuvBt601Full;
    return kOk;
}

uint32_t MUtils_SetITURMask(ZMCMHandle manager, uint32_t rangeBits) {
    if (!manager || (rangeBits & ~kYuvRangeMask)) return kBadArgument;
    const uint32_t isSet = 1;
    if (const uint32_t result = ZMCM_SetGlobalData(manager, kSharedEditorYuvRangeSet, &isSet, sizeof isSet))
        return result;
    return ZMCM_SetGlobalData(manager, kSharedEditorYuvRange, &rangeBits, sizeof rangeBits);
}

uint32_t MUtilsColorIDOld2New(ZMCMHandle manager, uint32_t oldColorId) {
    const uint32_t colorId = MdUtilsOldColorID2New(oldColorId);
    uint32_t rangeBits = kYuvBt601Full;
    if (colorFamily(colorId) != kFamilyYuv || MUtils_GetITURMask(manager, &rangeBits) != kOk) return colorId;
    return withYuvRange(colorId, rangeBits);
}

uint32_t MUtilsColorIDNew2Old(ZMCMHandle, uint32_t colorId) { return MdUtilsNewColorID2Old(colorId); }

bool MIsSupportedYUV(uint32_t colorId) {
    switch (colorId & ~kYuvRangeMask) {
        case kColorYuvPlanar11:
        case kColorYuvPlanar12:
        case kColorYuvPlanar21:
        case kColorYuvPlanar22:
            return true;
        default:
            return false;
    }
}

bool MIsSupportedRGB(int32_t flagA, int32_t flagB, uint32_t colorId) {
    switch (colorId) {
        case kColorBgr24:
        case kColorRgb24:
        case kColorRgb565:
        case kColorBgr565:
            return true;
        case kColorBgra32:
        case kColorRgba32:
            return flagA < 1;
        case kColorRgb666:
        case kColorBgr666:
            return flagA < 1 || flagB < 1;
        default:
            return false;
    }
}

int32_t MGetRgbQuality(uint32_t colorId) {
    switch (colorId) {
        case kColorRgb565:
        case kColorBgr565:
            return 16;
        case kColorRgb666:
        case kColorBgr666:
            return 18;
        default:
            return 24;
    }
}

void MGetYuvSubQuality(uint32_t colorId, int32_t* across, int32_t* down) {
    const bool isYuv = colorFamily(colorId) == kFamilyYuv;
    const uint32_t chroma = colorId & 0xfff;
    *across = isYuv && (chroma == 0x800 || chroma == 0x801) ? 2 : 1;
    *down = isYuv && (chroma == 0x800 || chroma == 0x810) ? 2 : 1;
}

uint32_t MGetYuvFormat(uint32_t a, uint32_t b) {
    const auto smallest = [](uint32_t colorId) { return withYuvRange(kColorYuvPlanar22, colorId); };
    const auto hasRange = [](uint32_t colorId) {
        return colorFamily(colorId) == kFamilyYuv || colorFamily(colorId) == kFamilyGray;
    };
    if (MIsSupportedYUV(a) && MIsSupportedYUV(b)) {
        if (a == b) return a;
        const auto quality = [](uint32_t colorId) {
            int32_t across, down;
            MGetYuvSubQuality(colorId, &across, &down);
            return across * down;
        };
        const int32_t ofA = quality(a), ofB = quality(b);
        return ofA == ofB ? smallest(a) : ofA < ofB ? a : b;
    }
    if (MIsSupportedYUV(b)) return b;
    if (MIsSupportedYUV(a)) return a;
    return hasRange(a) ? smallest(a) : hasRange(b) ? smallest(b) : smallest(kYuvBt601Full);
}

void MGetSamplingFactorsShift(uint32_t oldColorId, int32_t across[3], int32_t down[3]) {
    across[0] = down[0] = 0;
    across[1] = across[2] = oldColorId == kOldYuvPlanar22 || oldColorId == kOldYuvPlanar21;
    down[1] = down[2] = oldColorId == kOldYuvPlanar22 || oldColorId == kOldYuvPlanar12;
}

// --- Sizes

uint32_t MGetLineBytes(const PixelFormat& format, int32_t width, int32_t pitch[3]) {
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    const auto line = [&](int64_t samples) { return (format.bits * samples + 31) / 32 * 4; };
    const int64_t samples = format.planes == 1 ? width : roundUp(width, 8 * format.horizontal);
    const int64_t first = line(samples), chroma = format.planes == 1 ? 0 : line(samples / format.horizontal);
    if (first > INT32_MAX) return kNoMemory;
    pitch[0] = static_cast<int32_t>(first);
    pitch[1] = pitch[2] = static_cast<int32_t>(chroma);
    return kOk;
}

uint32_t MGetMemoryCost(const PixelFormat& format, int32_t height, const int32_t pitch[3], uint32_t* bytes) {
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    int64_t cost = int64_t{height} * pitch[0];
    if (format.planes == 3) {
        const int64_t lines = roundUp(height, 8 * format.vertical);
        cost = lines * pitch[0] + lines / format.vertical * (int64_t{pitch[1]} + pitch[2]);
    }
    if (cost > INT32_MAX) return kNoMemory;
    *bytes = static_cast<uint32_t>(cost);
    return kOk;
}

uint32_t MGetMaxLines(uint32_t colorId, uint32_t budget, int32_t width, int32_t* lines) {
    PixelFormat format;
    if (const uint32_t result = PixelFormat::of(colorId, &format)) return result;
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    int64_t cost = int64_t{format.bytes()} * width;
    if (format.planes == 3) cost += cost / (format.horizontal * format.vertical) * 2;
    if (cost < 1) return kBadArgument;
    *lines = static_cast<int32_t>(std::min<int64_t>(budget / cost, INT32_MAX));
    return kOk;
}

// --- Buffers

namespace {

// With whole rows of 16 lines, as the codecs fill them.
int64_t bufferBytes(const PixelFormat& format, int32_t height, int64_t pitch) {
    if (format.planes != 3) return pitch * height;
    const int64_t lines = roundUp(height, 16);
    return lines * pitch + pitch / format.horizontal * (lines / format.vertical) * 2;
}

}  // namespace

uint32_t MUtilsBitmapAttachBuffer(MBITMAP* bitmap, void* buffer, uint32_t bytes, int32_t pitch) {
    if (!bitmap || !buffer) return kBadArgument;
    MUtilsBitmapDetachBuffer(bitmap);
    PixelFormat format;
    if (const uint32_t result = PixelFormat::of(bitmap->colorId, &format)) return result;
    if (pitch < 1 || bufferBytes(format, bitmap->height, pitch) > bytes) return kBadArgument;
    bitmap->pitch[0] = pitch;
    bitmap->plane[0] = static_cast<uint8_t*>(buffer);
    if (format.planes != 3) return kOk;
    const int64_t lines = roundUp(bitmap->height, 16);
    bitmap->pitch[1] = bitmap->pitch[2] = pitch / format.horizontal;
    bitmap->plane[1] = bitmap->plane[0] + lines * pitch;
    bitmap->plane[2] = bitmap->plane[1] + lines / format.vertical * bitmap->pitch[1];
    return kOk;
}

void MUtilsBitmapDetachBuffer(MBITMAP* bitmap) {
    if (!bitmap) return;
    std::fill_n(bitmap->pitch, 3, 0);
    MClearBitmap(bitmap);
}

void MClearBitmap(MBITMAP* bitmap) {
    if (bitmap) std::fill_n(bitmap->plane, 3, nullptr);
}

void MUtilsBitmapSwapBuffer(MBITMAP* a, MBITMAP* b) { std::swap(a->plane, b->plane); }

bool MUtilsBitmap_IsBufferAttached(const MBITMAP& bitmap, const void* buffer, uint32_t bytes) {
    const auto plane = reinterpret_cast<uintptr_t>(bitmap.plane[0]), start = reinterpret_cast<uintptr_t>(buffer);
    return plane >= start && plane - start < bytes;
}

uint32_t MUtilsGetBimapAttachedBuffer(VMMHandle vmm, VMMBlockHandle* block, uint32_t* blockBytes, MBITMAP* bitmap) {
    const auto drop = [&](uint32_t result) {
        if (block && *block) VMM_Free(vmm, *block);
        if (block) *block = nullptr;
        if (blockBytes) *blockBytes = 0;
        return result;
    };
    PixelFormat format;
    if (!bitmap || !block || !blockBytes || PixelFormat::of(bitmap->colorId, &format) != kOk) return drop(kBadArgument);
    const int64_t bits = int64_t{format.bits} * bitmap->width;
    const int64_t pitch = format.planes == 3 ? (bits + 127) / 128 * 16 : (bits + 31) / 32 * 4;
    const int64_t bytes = bufferBytes(format, bitmap->height, pitch);
    if (pitch > INT32_MAX || bytes > INT32_MAX) return drop(kNoMemory);

    void* memory = nullptr;
    if (*block && bytes <= *blockBytes) {
        if (const uint32_t result = VMM_Lock2(vmm, *block, &memory)) return drop(result);
    } else {
        drop(kOk);
        if (const uint32_t result = VMM_Alloc(vmm, static_cast<uint32_t>(bytes), 3, block)) return drop(result);
        if (const uint32_t result = VMM_Lock(vmm, *block, &memory)) return drop(result);
        *blockBytes = static_cast<uint32_t>(bytes);
        std::memset(memory, 0, static_cast<size_t>(bytes));
    }
    const uint32_t result = MUtilsBitmapAttachBuffer(bitmap, memory, *blockBytes, static_cast<int32_t>(pitch));
    return result == kOk ? kOk : drop(result);
}

void MUtilsUnlockRegionBitmapAttachedBuffer(VMMHandle vmm, RegionBitmap* region, uint32_t modified) {
    if (!region || !region->block) return;
    VMM_Unlock(vmm, region->block, modified);
    MUtilsBitmapDetachBuffer(&region->bitmap);
}

uint32_t MUtilsBitmapFillMemory(MBITMAP* bitmap) {
    PixelFormat format;
    if (const uint32_t result = PixelFormat::of(bitmap->colorId, &format)) return result;
    if (bitmap->plane[0])
        std::memset(bitmap->plane[0], 0, static_cast<size_t>(int64_t{bitmap->pitch[0]} * bitmap->height));
    for (int i = 1; i < 3 && format.planes == 3; ++i)
        if (bitmap->plane[i])
            std::memset(bitmap->plane[i], 128,
                        static_cast<size_t>(int64_t{bitmap->pitch[i]} * (bitmap->height / format.vertical)));
    return kOk;
}

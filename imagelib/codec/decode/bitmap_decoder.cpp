/*
 * Copies a rectangle of pixels out of memory in the bitmap's own colour and size. Init takes size
 * and layout from one bitmap and must come first, since it resets source and region. After it,
 * kPropBands can replace the source by an array and kPropRegion can narrow the rectangle, which
 * DecScanlines copies in one call. Only pointers are kept, so bitmap headers and pixels must stay
 * in place until the last decoding.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/components/instance.h"

// Serves a bitmap in memory, or several that lie below each other, as if it were a picture file: regions and
// conversions of the codec framework work on it like on a photo.

namespace {

struct BitmapDecoder : ComponentInstance {
    const MBITMAP* bands = nullptr;  // the caller's
    int32_t bandCount = 0;
    // Of the whole picture, as Init found it. Setting bands changes neither this nor the layout,
    // so the bands must share the first bitmap's colour and add up to its height.
    __tag_size size = {};
    PlaneLayout layout;
    __tag_rect region = {};
};

BitmapDecoder& self(MComponentHandle component) { return *static_cast<BitmapDecoder*>(component); }

Result init(MComponentHandle component, void* source) {
    if (!component || !source) return kBadArgument;
    BitmapDecoder& decoder = self(component);
    const auto& bitmap = *static_cast<const MBITMAP*>(source);
    decoder.bands = &bitmap;
    decoder.bandCount = 1;
    decoder.size = {bitmap.width, bitmap.height};
    // Emptied before the colour is looked up: if that fails, the region of an earlier bitmap
    // doesn't remain.
    decoder.region = {};
    ZEL_TRY(PlaneLayout::of(bitmap.colorId, &decoder.layout));
    decoder.region = {0, 0, bitmap.width, bitmap.height};
    return kOk;
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    destroyInstance(&self(component));
    return kOk;
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    const BitmapDecoder& decoder = self(component);
    switch (id) {
        case kPropLevel:
            return giveValue(kLevelRegions, value, size);
        case kPropImageSize:
        case kPropOutputSize:
            return giveValue(decoder.size, value, size);
        case kPropBitsPerPixel:
            return giveValue(decoder.layout.bits, value, size);
        case kPropRegion:
            return giveValue(decoder.region, value, size);
        case kPropSourceColor:
            if (!decoder.bands) return kBadArgument;
            return giveValue(MdUtilsNewColorID2Old(decoder.bands->colorId), value, size);
        default:
            return kBadArgument;
    }
}

// Right and bottom are exclusive: in a picture 10 wide, right may be 10 but not 11. Empty
// rectangles pass. The left edge must lie on a whole group of pixels, so with groups of two, 2 is
// accepted and 3 answers kUnsupported.
Result setRegion(BitmapDecoder& decoder, const __tag_rect& region) {
    if (region.left < 0 || region.top < 0 || region.right > decoder.size.cx || region.bottom > decoder.size.cy ||
        region.left > region.right || region.top > region.bottom)
        return kBadArgument;
    // Lines are copied by bytes.
    if (region.left % decoder.layout.pixelsTogether()) return kUnsupported;
    decoder.region = region;
    return kOk;
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value || size < 4) return kBadArgument;
    BitmapDecoder& decoder = self(component);
    switch (id) {
        case kPropLevel:
        case kPropImageSize:
        case kPropBitsPerPixel:
            return kUnsupported;
        case kPropRegion: {
            __tag_rect region;
            return takeValue(region, value, size) ? setRegion(decoder, region) : kBadArgument;
        }
        // There is no zoom here, so the only size accepted is the one the picture already has.
        case kPropOutputSize: {
            __tag_size wanted;
            if (!takeValue(wanted, value, size)) return kBadArgument;
            return wanted == decoder.size ? kOk : kUnsupported;
        }
        // The size in bytes gives the number of bands and must be a multiple of one header. The
        // array itself isn't copied and stays the caller's.
        case kPropBands:
            if (size % int32_t(sizeof(MBITMAP))) return kBadArgument;
            decoder.bands = static_cast<const MBITMAP*>(value);
            decoder.bandCount = size / int32_t(sizeof(MBITMAP));
            return kOk;
        default:
            return kBadArgument;
    }
}

bool hasPlanes(const PlaneLayout& layout, uint8_t* const* planes) {
    return planes[0] && (layout.planes == 1 || (planes[1] && planes[2]));
}

// Delivers the whole region whatever lines are asked for, and leaves both line arguments
// untouched.
Result decScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t*, int32_t*) {
    if (!component || !planes || !pitches) return kBadArgument;
    const BitmapDecoder& decoder = self(component);
    const PlaneLayout& layout = decoder.layout;
    if (!hasPlanes(layout, planes)) return kBadArgument;
    const Planes target = planesOf(layout, planes, pitches);
    const __tag_rect& region = decoder.region;
    int32_t top = region.top, bandTop = 0;
    for (int32_t i = 0; i < decoder.bandCount && top < region.bottom; ++i) {
        const MBITMAP& band = decoder.bands[i];
        const int32_t bottom = std::min(bandTop + band.height, region.bottom);
        if (top < bottom) {
            // Checked only for bands that the region touches, so those above or below it may be
            // without pixels.
            if (!hasPlanes(layout, band.plane)) return kBadArgument;
            copyPixels(layout, target.at(layout, 0, top - region.top),
                       planesOf(band).at(layout, region.left, top - bandTop), widthOf(region), bottom - top);
            top = bottom;
        }
        bandTop += band.height;
    }
    // Bands that end before the region does are an error, though the lines they had are already
    // copied.
    return top < region.bottom ? kBadArgument : kOk;
}

constexpr ComponentName kName = {kBitmapDecoder, {2, 0, 2}, "01252007"};
// The two null entries are for opening with a file format or a path, which a bitmap in memory has
// no use for.
constexpr MDecoderTable kTable = {init,         destroy, getTypeID<kName>, getVersionInfo<kName>, getProp, setProp,
                                  decScanlines, nullptr, nullptr};

}  // namespace

Result MDecoder_MBitmapCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<BitmapDecoder>(manager, component, &kTable);
}

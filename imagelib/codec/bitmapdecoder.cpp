/*
 * Implements a decoder component whose source is an MBITMAP record instead of a stream. init
 * borrows the bitmap and makes the whole picture the region, setProp may replace the bitmap by an
 * array of bands or narrow the region, and decScanlines copies the region plane by plane into the
 * caller's memory. Colours are never converted and sizes never scaled here. The records and their
 * pixels stay the caller's and have to outlive their use by the decoder.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/codec/instance.h"

// Serves a bitmap in memory, or several that lie below each other, as if it were a picture file: regions and
// conversions of the codec framework work on it like on a photo.

namespace {

struct BitmapDecoder : ComponentInstance {
    const MBITMAP* bands = nullptr;  // the caller's
    int32_t bandCount = 0;
    // Set by init alone. Regions are checked against it even after kPropBands, so the bitmap given
    // to init has to state the size of the whole stack.
    __tag_size size = {};
    ColorFacts facts;
    // What the next decScanlines delivers; right and bottom are exclusive.
    __tag_rect region = {};
};

// The cast checks nothing, so the handle has to belong to an instance of this decoder.
BitmapDecoder& self(MComponentHandle component) { return *static_cast<BitmapDecoder*>(component); }

uint32_t init(MComponentHandle component, void* source) {
    if (!component || !source) return kBadArgument;
    BitmapDecoder& decoder = self(component);
    const auto& bitmap = *static_cast<const MBITMAP*>(source);
    decoder.bands = &bitmap;
    decoder.bandCount = 1;
    decoder.size = {bitmap.width, bitmap.height};
    decoder.region = {};
    // Called with no outputs, just to learn whether the colour id is known. If it isn't, the
    // region stays empty.
    if (const uint32_t result = MdUtilsFormatColorID(bitmap.colorId, nullptr, nullptr, nullptr, nullptr)) return result;
    decoder.facts = factsOf(bitmap.colorId);
    decoder.region = {0, 0, bitmap.width, bitmap.height};
    return kOk;
}

uint32_t destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    destroyInstance(&self(component));
    return kOk;
}

uint32_t getTypeID(MComponentHandle, uint32_t* id) {
    if (!id) return kBadArgument;
    *id = kBitmapDecoder;
    return kOk;
}

uint32_t getVersionInfo(MComponentHandle, uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                        uint32_t textBytes) {
    return putVersion({2, 0, 2}, "01252007", major, minor, build, text, textBytes);
}

// A refusal is an answer too: ask() in codec_handle.cpp takes it to mean that there is no palette
// or no such feature.
uint32_t getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    const BitmapDecoder& decoder = self(component);
    switch (id) {
        case kPropLevel:
            // This is what makes readFacts in codec_handle.cpp set decodesRegions.
            return giveValue(kLevelRegions, value, size);
        case kPropImageSize:
        case kPropOutputSize:
            return giveValue(decoder.size, value, size);
        case kPropBitsPerPixel:
            return giveValue(decoder.facts.bits, value, size);
        case kPropRegion:
            return giveValue(decoder.region, value, size);
        case kPropSourceColor:
            if (!decoder.bands) return kBadArgument;
            // Codec handles work with the older colour numbers, while the bitmap holds a new one.
            return giveValue(MdUtilsNewColorID2Old(decoder.bands->colorId), value, size);
        default:
            return kBadArgument;
    }
}

uint32_t setRegion(BitmapDecoder& decoder, const __tag_rect& region) {
    if (region.left < 0 || region.top < 0 || region.right > decoder.size.cx || region.bottom > decoder.size.cy ||
        region.left > region.right || region.top > region.bottom)
        return kBadArgument;
    // Lines are copied by bytes.
    if (int64_t(region.left) * decoder.facts.bits % 8) return kUnsupported;
    // An empty region is accepted. At 1 bit per pixel a left edge of 8 gets here, but 4 doesn't,
    // as it lies inside a byte. The right edge is free, because decScanlines rounds it up to a
    // whole byte.
    decoder.region = region;
    return kOk;
}

uint32_t setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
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
        case kPropOutputSize: {
            __tag_size wanted;
            if (!takeValue(wanted, value, size)) return kBadArgument;
            // Asking for the size the picture already has succeeds, so callers may set it without
            // knowing that nothing is scaled.
            return wanted == decoder.size ? kOk : kUnsupported;
        }
        case kPropBands:
            // The size is in bytes and at least 4 here, so a multiple of the record size means one
            // band or more.
            if (size % int32_t(sizeof(MBITMAP))) return kBadArgument;
            // Just the pointer is kept, so the array itself has to stay alive too. The facts and
            // the size remain those from init, which means that the bands need its colour.
            decoder.bands = static_cast<const MBITMAP*>(value);
            decoder.bandCount = size / int32_t(sizeof(MBITMAP));
            return kOk;
        default:
            return kBadArgument;
    }
}

// One plane of the picture as the region sees it: chroma planes have fewer and shorter lines.
struct PlaneCopy {
    int plane;
    // Picture lines per line of this plane: 1 for luma, 2 where two lines share their chroma.
    int32_t lineDivisor;
    size_t offset;  // of the region's left edge in a line
    size_t bytes;   // of a line
    // Receives the region's first line, not the picture's.
    uint8_t* to;
    int32_t toPitch;
};

const uint8_t* planeStart(const MBITMAP& band, int plane, bool interleaved) {
    // Planes 1 and 2 of a semi-planar bitmap point into the same pairs.
    return interleaved && plane == 1 ? std::min(band.plane[1], band.plane[2]) : band.plane[plane];
}

// Walks picture lines and bands together, which works in one pass because both only move down.
// With two bands of 16 lines and a divisor of 2, y = 20 skips the first band, sets bandTop to 16
// and reads chroma line (20 - 16) / 2 = 2 of the second.
uint32_t copyPlane(const BitmapDecoder& decoder, const PlaneCopy& copy, bool interleaved) {
    const MBITMAP* band = decoder.bands;
    const MBITMAP* const end = band + decoder.bandCount;
    int32_t bandTop = 0;
    uint8_t* to = copy.to;
    // The start is rounded down to the line that holds the chroma of the first row: a top of 101
    // with a divisor of 2 starts at 100.
    for (int32_t y = decoder.region.top / copy.lineDivisor * copy.lineDivisor; y < decoder.region.bottom;
         y += copy.lineDivisor, to += copy.toPitch) {
        while (band != end && y >= bandTop + band->height) bandTop += band++->height;
        // The bands end before the region does. Lines copied up to here stay in the target.
        if (band == end) return kBadArgument;
        const uint8_t* from = planeStart(*band, copy.plane, interleaved);
        if (!from) return kBadArgument;
        MMemCpy(to, from + ptrdiff_t((y - bandTop) / copy.lineDivisor) * band->pitch[copy.plane] + copy.offset,
                copy.bytes);
    }
    return kOk;
}

// Delivers the whole region in one call, so the target needs room for all its lines. The last two
// parameters are ignored.
uint32_t decScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t*, int32_t*) {
    if (!component || !planes || !pitches || !planes[0]) return kBadArgument;
    const BitmapDecoder& decoder = self(component);
    if (!decoder.bands || !decoder.bands[0].plane[0]) return kBadArgument;
    const __tag_rect& region = decoder.region;
    const ColorFacts& facts = decoder.facts;

    const size_t left = size_t(region.left), right = size_t(region.right), bits = size_t(facts.bits);
    // At 24 bits, a region from 2 to 5 starts at byte 6 and has (120 + 7) / 8 - 6 = 9 bytes per
    // line.
    const PlaneCopy luma = {0, 1, left * bits / 8, (right * bits + 7) / 8 - left * bits / 8, planes[0], pitches[0]};
    if (const uint32_t result = copyPlane(decoder, luma, false)) return result;
    if (facts.planes < 3) return kOk;

    const bool interleaved = colorFamily(decoder.bands[0].colorId) == kFamilySemiPlanar;
    const size_t step = interleaved ? 2 : 1, factor = size_t(facts.horizontal);
    // The right edge is rounded up so that a half covered sample is copied too. A region from 3 to
    // 9 with a factor of 2 takes samples 1 to 4; as pairs these are 8 bytes from offset 2.
    const size_t first = left / factor, last = (right + factor - 1) / factor;
    for (int plane = 1; plane <= (interleaved ? 1 : 2); ++plane) {
        // The caller may give both chroma pointers into the same pairs, in either order; the lower
        // one is where the pairs start.
        uint8_t* const to = interleaved && planes[2] ? std::min(planes[1], planes[2]) : planes[plane];
        if (!to) return kBadArgument;
        const PlaneCopy chroma = {plane, facts.vertical, first * step, (last - first) * step, to, pitches[plane]};
        if (const uint32_t result = copyPlane(decoder, chroma, interleaved)) return result;
    }
    return kOk;
}

// The slots are found by position, so their order must not change.
constexpr MDecoderTable kTable = {init,    destroy,      getTypeID, getVersionInfo, getProp,
                                  setProp, decScanlines, nullptr,   nullptr};

}  // namespace

uint32_t MDecoder_MBitmapCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<BitmapDecoder>(manager, component, &kTable);
}

/*
 * Puts the PNG decoder behind the library's component interface, a table of functions that take a
 * handle. MDecoder_PNGCreate2 makes the instance, and s_Init must follow, because it creates the
 * core on a stream; calls that need the core answer kNotReady until then. After that the caller
 * reads properties, may choose colour and output size, and fetches the lines in bands through
 * s_DecScanlines. Colour ids are translated to the core's orders on the way in, and the sizes kept
 * in the instance are copies of the core's.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/components/component.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/png/decoder.h"
#include "platform/platform.h"

namespace {

struct PngDecoder : ComponentInstance {
    // Owned by the instance: made in s_Init, given back in s_Destroy or by the next s_Init.
    ZMCPngHandle core = nullptr;
    MStreamHandle stream = nullptr;
    __tag_size output = {};
    // setOutputSize takes the proportions from here, so s_Init fills it before any size can be
    // set.
    __tag_size source = {};
    uint32_t nativeColor = 0;  // the older numbering, as all colour ids here
};

// No check is possible here: the handle must come from MDecoder_PNGCreate2.
PngDecoder* decoderOf(MComponentHandle component) { return static_cast<PngDecoder*>(component); }

// The core gets bare functions, with no place for a memory manager, so null stands in its
// position. Both functions must pass the same one.
void* s_PNG_ALLOC(size_t bytes) { return MMemAlloc(nullptr, bytes); }
void s_PNG_FREE(void* block) { MMemFree(nullptr, block); }

uint32_t coreNumber(const PngDecoder& decoder, png::Property property) {
    // Starts at 0, so a property that the core does not fill in reads as 0; the result of the call
    // is not looked at.
    uint32_t number = 0;
    ZMC_PNG_DecoderGetProp(decoder.core, property, &number, sizeof number);
    return number;
}

__tag_size coreSize(const PngDecoder& decoder, png::Property width, png::Property height) {
    return {static_cast<int32_t>(coreNumber(decoder, width)), static_cast<int32_t>(coreNumber(decoder, height))};
}

// Grey pictures of one channel pass for palette pictures, whose palette is a scale of greys.
uint32_t nativeColorOf(uint32_t bitsPerPixel) {
    switch (bitsPerPixel) {
        case 1:
            return kOldIndex1;
        case 2:
            return kOldIndex2;
        case 4:
            return kOldIndex4;
        case 8:
            return kOldIndex8;
        case 16:
            return kOldGrayAlpha16;
        case 24:
            return kOldBgr24;
        case 32:
            return kOldBgra32;
        default:
            // Zero stands for no colour, and s_GetProp turns it into kFailed.
            return 0;
    }
}

// The largest size inside the wanted one with the picture's proportions.
__tag_size fitSize(const __tag_size& wanted, const __tag_size& source) {
    // The smaller of the two scales decides, so neither side exceeds the wanted one. A picture of
    // 400 by 200 wanted at 100 by 100 has scales 0.25 and 0.5 and becomes 100 by 50. The source
    // must not be empty, because its sides are divisors.
    const double across = static_cast<double>(wanted.cx) / source.cx;
    const double down = static_cast<double>(wanted.cy) / source.cy;
    const bool wide = across < down;
    // Adding 0.5 rounds to the nearest, and the lower limit keeps very flat pictures alive: 1000
    // by 1 fitted into 10 by 10 is 10 by 1.
    return {std::max(1, wide ? wanted.cx : toI32(source.cx * down + 0.5)),
            std::max(1, wide ? toI32(across * source.cy + 0.5) : wanted.cy)};
}

Result s_GetProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    PngDecoder& decoder = *decoderOf(component);
    // Copies the bytes, as nothing is known about the alignment of `value`. With `checked` off the
    // size is not compared, and the caller must have room for the whole result.
    const auto answer = [&](const auto& result, bool checked = true) {
        if (checked && size != sizeof result) return kBadArgument;
        std::memcpy(value, &result, sizeof result);
        return kOk;
    };
    // These need no core and are answered even before s_Init.
    switch (id) {
        case kPropLevel:
            return answer(uint32_t{1}, false);
        case kPropProgress:
        case kPropRegion:
            return kUnsupported;
        default:
            break;
    }
    if (!decoder.core) return kNotReady;
    switch (id) {
        case kPropImageSize:
            // Looked at before the assignment below, so that a call with a wrong size does not
            // touch the stored one.
            if (size != sizeof(__tag_size)) return kBadArgument;
            return answer(decoder.source = coreSize(decoder, png::kSourceWidth, png::kSourceHeight));
        case kPropPaletteCount:
            return answer(coreNumber(decoder, png::kColorsUsed));
        case kPropPalette:
            // The size is in bytes, with four for each colour: 256 colours need 1024. Too small a
            // buffer is refused before the core writes to it.
            if (size < 0 || static_cast<uint32_t>(size) / 4 < coreNumber(decoder, png::kColorsUsed))
                return kBadArgument;
            return ZMC_PNG_DecoderGetProp(decoder.core, png::kPalette, value, static_cast<uint32_t>(size));
        case kPropBitsPerPixel:
            return answer(coreNumber(decoder, png::kBitsPerPixel));
        case kPropOutputSize:
            if (size != sizeof(__tag_size)) return kBadArgument;
            return answer(decoder.output = coreSize(decoder, png::kOutputWidth, png::kOutputHeight));
        case kPropSourceColor:
            decoder.nativeColor = nativeColorOf(coreNumber(decoder, png::kBitsPerPixel));
            // The number is written even when it is 0; the result then tells that there is no such
            // colour.
            answer(decoder.nativeColor, false);
            return decoder.nativeColor ? kOk : kFailed;
        case kPropHasAlpha:
        case kPropTransparentColor:
            return answer(coreNumber(decoder, png::kHasTransparency));
        case kPropInfoHeader:
            if (size != sizeof(MBitmapInfoHeader)) return kBadArgument;
            return ZMC_PNG_DecoderGetProp(decoder.core, png::kInfoHeader, value, sizeof(MBitmapInfoHeader));
        case kPropPassCount:
            return answer(coreNumber(decoder, png::kPassCount));
        default:
            return kBadArgument;
    }
}

// Translates an older colour id to the order that the core writes. For ids without an order the
// core is not touched and keeps its current one.
Result setColor(PngDecoder& decoder, uint32_t color) {
    uint32_t order;
    switch (color) {
        case kOldRgb24:
            order = png::kRgb;
            break;
        case kOldBgr24:
            order = png::kBgr;
            break;
        case kOldRgb565:
            order = png::kRgb565;
            break;
        case kOldBgr565:
            order = png::kBgr565;
            break;
        case kOldBgra32:
            order = png::kBgra;
            break;
        default:
            return kUnsupported;
    }
    return ZMC_PNG_DecoderSetProp(decoder.core, png::kOutputOrder, &order, sizeof order);
}

Result setOutputSize(PngDecoder& decoder, __tag_size& wanted) {
    const __tag_size fitted = fitSize(wanted, decoder.source);
    // The core is given the addresses of both numbers, and what they hold afterwards is taken as
    // the real size.
    auto width = static_cast<uint32_t>(fitted.cx), height = static_cast<uint32_t>(fitted.cy);
    ZEL_TRY(ZMC_PNG_DecoderSetProp(decoder.core, png::kOutputWidth, &width, sizeof width));
    ZEL_TRY(ZMC_PNG_DecoderSetProp(decoder.core, png::kOutputHeight, &height, sizeof height));
    // Goes to the caller too, through `wanted`: a request for 100 by 100 may come back as 100 by
    // 50.
    wanted = decoder.output = {static_cast<int32_t>(width), static_cast<int32_t>(height)};
    return kOk;
}

Result s_SetProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component) return kBadArgument;
    PngDecoder& decoder = *decoderOf(component);
    if (!decoder.core) return kNotReady;
    if (!value || size < 4) return kBadArgument;
    switch (id) {
        case kPropColor: {
            uint32_t color;
            if (size != sizeof color) return kBadArgument;
            std::memcpy(&color, value, sizeof color);
            return setColor(decoder, color);
        }
        case kPropOutputSize: {
            __tag_size wanted;
            if (size != sizeof wanted) return kBadArgument;
            std::memcpy(&wanted, value, sizeof wanted);
            const Result result = setOutputSize(decoder, wanted);
            // The caller's size is replaced only on success; after a failure it still holds the
            // request.
            if (result == kOk) std::memcpy(value, &wanted, sizeof wanted);
            return result;
        }
        // Known properties that cannot be set here are told apart from unknown ones, which are a
        // bad argument.
        case kPropLevel:
        case kPropImageSize:
        case kPropPaletteCount:
        case kPropPalette:
        case kPropProgress:
        case kPropBitsPerPixel:
        case kPropRegion:
        case kPropSourceColor:
            return kUnsupported;
        default:
            return kBadArgument;
    }
}

Result s_Init(MComponentHandle component, void* source) {
    if (!component) return kBadArgument;
    PngDecoder& decoder = *decoderOf(component);
    // An instance can be started again with another stream. The old core has to go first, or its
    // handle would be overwritten and its memory lost.
    ZMC_PNG_DecoderDestroy(&decoder.core);
    decoder.stream = static_cast<MStreamHandle>(source);
    // Seeking to the place where the stream already stands changes nothing, but shows that it can
    // seek, which the chunk reader needs. A position above INT32_MAX would not fit the offset.
    const uint32_t position = MStreamTell(decoder.stream);
    if (position > INT32_MAX || MStreamSeek(decoder.stream, kFromStart, static_cast<int32_t>(position)) != 0)
        return kSeekFailed;

    const ZMCPngCreateInfo info = {decoder.stream, s_PNG_ALLOC, s_PNG_FREE};
    ZEL_TRY(ZMC_PNG_DecoderCreate(&decoder.core, &info));
    decoder.source = coreSize(decoder, png::kSourceWidth, png::kSourceHeight);
    decoder.output = decoder.source;
    // Output starts in the colour nearest to the file. s_GetProp also stores it in nativeColor,
    // and a pixel size without a colour ends s_Init here.
    uint32_t native;
    ZEL_TRY(s_GetProp(component, kPropSourceColor, &native, sizeof native));
    setColor(decoder, native);  // a colour that lines cannot have leaves them native
    return kOk;
}

Result s_Destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    PngDecoder* const decoder = decoderOf(component);
    // The core goes before the instance, which holds the only handle to it.
    ZMC_PNG_DecoderDestroy(&decoder->core);
    destroyInstance(decoder);
    return kOk;
}

// A band ends with the picture, or at the line that fails. The count tells how many lines there are.
Result s_DecScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                      int32_t* lineCount) {
    if (!component || !planes || !planes[0] || !pitches || !lineCount) return kBadArgument;
    PngDecoder& decoder = *decoderOf(component);
    if (!decoder.core) return kNotReady;
    // A negative count is treated as a request for no lines.
    const int32_t asked = std::max(*lineCount, 0);
    *lineCount = 0;
    // After a line has failed, later requests get the same failure again, but a request for no
    // lines is still answered with kOk.
    if (asked && decoder.core->failure) return decoder.core->failure;
    const auto first = static_cast<int32_t>(decoder.core->outputLine);
    const int32_t wanted = std::min(asked, static_cast<int32_t>(decoder.core->outputHeight) - first);
    // Left unwritten when there are no lines to give.
    if (firstLine && wanted > 0) *firstLine = first;
    // Both counters move only after a line has succeeded, so on an early return the count covers
    // just the finished lines.
    for (int32_t line = first; *lineCount < wanted; ++line, ++*lineCount) {
        // Counted from the start of the band, not of the picture. The product is taken in
        // ptrdiff_t, since pitch times line can exceed 32 bits.
        uint8_t* row = planes[0] + ptrdiff_t{pitches[0]} * *lineCount;
        ZEL_TRY(ZMC_PNG_DecoderScanline(decoder.core, &row, pitches[0], &line));
    }
    return kOk;
}

constexpr ComponentName kName = {kPngDecoder, {0, 1, 0}, "00000000"};
constexpr MDecoderTable kTable = {
    s_Init, s_Destroy, getTypeID<kName>, getVersionInfo<kName>, s_GetProp, s_SetProp, s_DecScanlines, nullptr, nullptr};

}  // namespace

// The new instance has no core yet, so s_Init must be called through the table before lines can be
// read.
Result MDecoder_PNGCreate2(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<PngDecoder>(manager, component, &kTable);
}

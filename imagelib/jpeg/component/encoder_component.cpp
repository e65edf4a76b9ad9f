/*
 * Puts the JPEG encoder core behind the function table that callers of components use.
 * createInstance makes an instance without a core, init() creates the core for one picture,
 * encScanlines() feeds it lines, and destroy() ends the file and reports whether that worked.
 * Properties are mostly translated and handed to the core, whose results are converted to those of
 * components. Size and progress callback are also kept in the instance, so that they can be given
 * back.
 */
#include <algorithm>
#include <iterator>

#include "imagelib/components/file_type.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/jpeg/jpeg.h"
#include "imagelib/pixels/color_id.h"

// The encoder core as a component: planar YCbCr or grey lines become a file.

namespace {

// `core` is null before init() and after destroy() has taken it out.
struct JpegEncoderComponent : ComponentInstance {
    ~JpegEncoderComponent() {
        // For an instance that goes away with its core still there. The core's result is lost
        // here, which is why destroy() ends the core itself.
        if (core) zjlJpgEncoderDestroy(core);
    }

    JpgEncoderHandle core = nullptr;
    MProgress progress = {};
    __tag_size size = {};
};

JpegEncoderComponent* self(MComponentHandle component) { return static_cast<JpegEncoderComponent*>(component); }

// Ties the colour id that callers use to the line format and the sampling that the core wants.
struct BandFormat {
    uint32_t colorId;
    JpgEncColourFormat format;
    JpgSampling sampling;
};

// The two digits of a planar id tell how far chrominance is reduced across and down: 21 is 4:2:2,
// 12 is 4:4:0. The first entry must stay 4:2:0, because setBandColor() falls back to it.
constexpr BandFormat kBandFormats[] = {
    {kOldYuvPlanar22, kJpgEncPlanar420, kJpg420}, {kOldYuvPlanar12, kJpgEncPlanar440, kJpg440},
    {kOldYuvPlanar21, kJpgEncPlanar422, kJpg422}, {kOldYuvPlanar11, kJpgEncPlanar444, kJpg444},
    {kOldGray8, kJpgEncGrey, kJpgGrey},
};

// Null means that the encoder doesn't take this colour, and callers decide what to do about it.
const BandFormat* bandFormat(uint32_t colorId) {
    const auto* found = std::find_if(std::begin(kBandFormats), std::end(kBandFormats),
                                     [&](const BandFormat& format) { return format.colorId == colorId; });
    return found == std::end(kBandFormats) ? nullptr : found;
}

// Large enough that most pictures are written in a few pieces.
uint32_t bufferFor(uint32_t width, uint32_t height) {
    // Reckons with two fifths of a byte per pixel, in 64 bits so that large sides don't overflow.
    // 300 x 200 pixels give 24000, rounded up to 24576; 640 x 480 give 122880, which is cut to
    // 65536.
    const uint64_t guess = uint64_t{width} * height * 2 / 5;
    return static_cast<uint32_t>(std::clamp<uint64_t>((guess + 1023) / 1024 * 1024, 16384, 65536));
}

template <class Value>
Result setOnCore(const JpegEncoderComponent& encoder, JpgEncProperty id, const Value& value) {
    return MdUtilsEncodeConvertResult(zjlJpgEncoderSetProp(encoder.core, id, &value, sizeof value));
}

Result init(MComponentHandle component, MEncCreateInfo* info) {
    if (!component || !info) return kBadArgument;
    JpegEncoderComponent& encoder = *self(component);
    // A second init() starts afresh. The old core is taken out first, so that the pointer isn't
    // left dangling when one of the checks below returns.
    if (encoder.core) zjlJpgEncoderDestroy(std::exchange(encoder.core, nullptr));
    const BandFormat* format = bandFormat(info->colorId);
    if (!format) return kUnsupported;
    // The core takes signed sizes, and a larger number would turn negative in the casts below.
    if (info->width > INT32_MAX || info->height > INT32_MAX) return kBadArgument;

    JpgEncCreateParam param = {};
    param.stream = info->stream;
    param.width = static_cast<int32_t>(info->width);
    param.height = static_cast<int32_t>(info->height);
    param.format = format->format;
    param.sampling = format->sampling;
    param.bufferSize = bufferFor(info->width, info->height);
    encoder.size = {param.width, param.height};
    const JpgResult result = zjlJpgEncoderCreate(&encoder.core, &param);
    if (result != kJpgOk) return MdUtilsEncodeConvertResult(result);
    return setOnCore(encoder, kJpgEncQualityMode, uint32_t{1});
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    JpegEncoderComponent& encoder = *self(component);
    // Only now the file is complete, or isn't.
    const JpgResult result = encoder.core ? zjlJpgEncoderDestroy(std::exchange(encoder.core, nullptr)) : kJpgOk;
    destroyInstance(&encoder);
    return MdUtilsEncodeConvertResult(result);
}

// Both properties need the same question to the core. If it has no index to give, its error is
// returned whatever size was asked for.
Result answerIndex(const JpegEncoderComponent& encoder, uint32_t id, void* value, int32_t size) {
    JpgIndexInfo index = {};
    const JpgResult result = zjlJpgEncoderGetProp(encoder.core, kJpgEncIndex, &index, sizeof index);
    if (result != kJpgOk) return MdUtilsEncodeConvertResult(result);
    if (id == kPropMcuIndexSize) return giveValue(index.size, value, size);
    // Some ask with four bytes, only to see whether there is one.
    return size == int32_t(sizeof index.data) ? giveValue(index.data, value, size)
                                              : giveValue(uint32_t{1}, value, size);
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    const JpegEncoderComponent& encoder = *self(component);
    switch (id) {
        case kPropLevel:
            return giveValue(uint32_t{4}, value, size);
        case kPropImageSize:
            return giveValue(encoder.size, value, size);
        case kPropMcuIndex:
        case kPropMcuIndexSize:
            return answerIndex(encoder, id, value, size);
        // Known properties that can't be read are unsupported, while unknown ids below are bad
        // arguments, so callers can tell the two apart.
        case kPropBuildMcuIndex:
        case kPropEncoderPalette:
        case kPropBandColor:
        case kPropQuality:
        case kPropUserHeader:
            return kUnsupported;
        case kPropEncodeProgress:
            return giveValue(encoder.progress, value, size);
        case kPropReconstructSize: {
            // The core writes straight into the caller's memory, so the size must match exactly.
            if (size != int32_t(sizeof(JpgSize))) return kBadArgument;
            return MdUtilsEncodeConvertResult(
                zjlJpgEncoderGetProp(encoder.core, kJpgEncPreviewSize, value, sizeof(JpgSize)));
        }
        default:
            return kBadArgument;
    }
}

Result setBandColor(const JpegEncoderComponent& encoder, void* value, int32_t size) {
    uint32_t color;
    if (!takeValue(color, value, size)) return kBadArgument;
    const BandFormat* format = bandFormat(color);
    // As with the editor, an unknown colour is no error. The caller finds the 4:2:0 id in its own
    // variable and must look there, since the result only tells whether the core took the
    // sampling.
    if (!format) {
        // What this encoder takes instead.
        format = &kBandFormats[0];
        giveValue(format->colorId, value, size);
    }
    return setOnCore(encoder, kJpgEncSampling, format->sampling);
}

// Numbers that the core takes as they are.
Result setNumber(const JpegEncoderComponent& encoder, JpgEncProperty id, const void* value, int32_t size,
                 uint32_t wrongSize) {
    uint32_t number;
    return takeValue(number, value, size) ? setOnCore(encoder, id, number) : wrongSize;
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    JpegEncoderComponent& encoder = *self(component);
    switch (id) {
        case kPropMcuIndex:
        case kPropEncoderPalette:
        case kPropReconstructSize:
            return kUnsupported;
        case kPropMcuIndexInterval:
            return setNumber(encoder, kJpgEncIndexInterval, value, size, kUnsupported);
        case kPropMcuIndexMemory:
            return setNumber(encoder, kJpgEncIndexMemory, value, size, kUnsupported);
        case kPropJoinableStrips:
            // Restart markers can't be joined.
            setOnCore(encoder, kJpgEncRestartInterval, uint32_t{0});
            return setNumber(encoder, kJpgEncKeepStripState, value, size, kUnsupported);
        case kPropBandColor:
            return setBandColor(encoder, value, size);
        case kPropEncodeProgress:
            // The callback is kept as it came for getProp(), and the core gets the function and
            // its user pointer in a structure of its own.
            if (!takeValue(encoder.progress, value, size)) return kUnsupported;
            return setOnCore(encoder, kJpgEncProgress, JpgProgress{encoder.progress.function, encoder.progress.user});
        case kPropQuality:
            return setNumber(encoder, kJpgEncQuality, value, size, kBadArgument);
        case kPropUserHeader:
            // The core takes an unsigned size, in which -1 would become 4294967295 bytes.
            if (size < 0) return kBadArgument;
            return MdUtilsEncodeConvertResult(
                zjlJpgEncoderSetProp(encoder.core, kJpgEncUserHeader, value, static_cast<uint32_t>(size)));
        case kPropReconstructScale:
            return setNumber(encoder, kJpgEncPreviewScale, value, size, kBadArgument);
        case kPropReconstructPlanes: {
            MPlaneArrays planes;
            if (!takeValue(planes, value, size)) return kBadArgument;
            return setOnCore(encoder, kJpgEncPreviewPlanes, JpgPlaneSet{planes.planes, planes.pitches});
        }
        default:
            return kBadArgument;
    }
}

Result encScanlines(MComponentHandle component, const uint8_t* const* planes, const int32_t* pitches,
                    int32_t* lineCount) {
    if (!component || !planes || !pitches || !lineCount) return kBadArgument;
    constexpr int32_t kFirstLine = 0;
    return MdUtilsEncodeConvertResult(zjlJpgEncoderScanlines(self(component)->core, const_cast<uint8_t* const*>(planes),
                                                             pitches, &kFirstLine, lineCount));
}

constexpr ComponentName kName = {kJpegEncoder, {2, 0, 2}, "01252007"};
// The entries are matched by position, so their order has to follow MEncoderTable.
constexpr MEncoderTable kTable = {init,    destroy, getTypeID<kName>, getVersionInfo<kName>,
                                  getProp, setProp, encScanlines};

}  // namespace

Result MEncoder_ZJL2Create(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<JpegEncoderComponent>(manager, component, &kTable);
}

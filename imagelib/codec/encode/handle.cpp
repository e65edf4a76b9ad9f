/*
 * Wraps a codec handle for callers that use the new colour ids, while the codec below works with
 * the old ones. MIEnc_Create opens the codec and sets the band colour, lines then go to the codec
 * unchanged, and MIEnc_Destroy ends it. The record keeps size, colours and quality so that
 * MIEnc_GetProp can answer them without asking the codec.
 */
#include "imagelib/codec/encode.h"
#include "imagelib/codec/handles.h"
#include "imagelib/components/instance.h"

// Encode handles: a codec handle that speaks colour ids.

struct MIEncRecord {
    // The memory that the record itself lives in; MIEnc_Destroy needs it, so it's set before
    // anything can fail.
    MMemContext context = nullptr;
    __tag_size size = {};
    // Both colours are kept as new ids: this one for the encoder, the next for the caller's bands.
    uint32_t encoderColor = 0;
    uint32_t bandColor = 0;
    uint32_t quality = 80;  // the encoder keeps its own until somebody sets one
    // Null if creation failed early, which MIEnc_Destroy allows for.
    MCodecHandle codec = nullptr;
};

namespace {

Result setBandColor(MIEncRecord& handle, uint32_t color, void* value) {
    handle.bandColor = color;
    uint32_t oldColor = codecColor(color);
    const Result result = MCodec_SetProp(handle.codec, kPropBandColor, &oldColor, sizeof(oldColor));
    // The caller's value is also an output: it receives the id after the way to the old ids and
    // back, which may differ from the one passed in.
    if (result == kOk) giveValue(MdUtilsOldColorID2New(oldColor), value, sizeof(uint32_t));
    return result;
}

Result setYuvRange(MIEncRecord& handle, uint32_t bits) {
    const Result result = MCodec_SetProp(handle.codec, kPropYuvRange, &bits, sizeof(bits));
    // A YUV id carries its range, so the remembered one must follow, but only after the codec
    // accepted the change.
    if (result == kOk && colorFamily(handle.encoderColor) == kFamilyYuv)
        handle.encoderColor = withYuvRange(handle.encoderColor, bits);
    return result;
}

}  // namespace

Result MIEnc_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, int32_t width, int32_t height,
                    uint32_t colorId, MIEncHandle* handle) {
    if (!manager || !handle || width < 1 || height < 1) return kBadArgument;
    *handle = nullptr;
    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    MIEncRecord* made = makeIn<MIEncRecord>(context);
    if (!made) return kNoMemory;
    made->context = context;
    made->size = {width, height};
    const uint32_t oldColor = MdUtilsNewColorID2Old(colorId);
    MEncCreateInfo info = {stream, uint32_t(width), uint32_t(height), oldColor, 100, 100};
    Result result = MCodec_EncodeCreate(manager, &info, fileFormat, 0, &made->codec);
    if (result != kOk) {
        // The codec may have given out a handle despite its failure. Destroying the record takes
        // care of both, and the caller's handle stays null.
        MIEnc_Destroy(made);
        return result;
    }
    // If the encoder took the offered colour, the caller's own id is kept without a conversion
    // there and back.
    made->encoderColor = info.colorId == oldColor ? colorId : MdUtilsOldColorID2New(info.colorId);
    // Until somebody says otherwise, bands come in the colour that was asked for.
    uint32_t bandColor = colorId;
    result = setBandColor(*made, colorId, &bandColor);
    if (result != kOk) {
        MIEnc_Destroy(made);
        return result;
    }
    *handle = made;
    return kOk;
}

Result MIEnc_CreateEx(ZMCMHandle, MStreamHandle, uint32_t, int32_t, int32_t, uint32_t, MIEncHandle*) {
    return kUnsupported;
}

Result MIEnc_SetProp(MIEncHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !value) return kBadArgument;
    uint32_t number = 0;
    switch (id) {
        case kPropImageSize:
            // This changes only the record; the codec keeps the size it was created with.
            return takeValue(handle->size, value, size) ? kOk : kBadArgument;
        case kPropColor:
            return takeValue(number, value, size) ? setBandColor(*handle, number, value) : kBadArgument;
        case kPropYuvRange:
            return takeValue(number, value, size) ? setYuvRange(*handle, number) : kBadArgument;
        case kPropSourceColor:
            return takeValue(handle->encoderColor, value, size) ? kOk : kBadArgument;
        case kPropQuality:
            if (!takeValue(handle->quality, value, size)) return kBadArgument;
            // Stored first and then passed on, so that both the record and the encoder have it.
            return MCodec_SetProp(handle->codec, id, value, size);
        case kPropUserHeader:
            // The size is checked here, and a header outside 1 to 65535 bytes doesn't reach the
            // codec.
            return size < 1 || size > 65535 ? kBadArgument : MCodec_SetProp(handle->codec, id, value, size);
        default:
            return MOld_SetProp(handle->codec, id, value, size);
    }
}

Result MIEnc_GetProp(MIEncHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !value) return kBadArgument;
    switch (id) {
        case kPropImageSize:
            return giveValue(handle->size, value, size);
        case kPropColor:
            return giveValue(handle->bandColor, value, size);
        case kPropSourceColor:
            return giveValue(handle->encoderColor, value, size);
        case kPropQuality:
            return giveValue(handle->quality, value, size);
        default:
            return MOld_GetProp(handle->codec, id, value, size);
    }
}

Result MIEnc_Scanlines(MIEncHandle handle, const uint8_t* const* planes, const int32_t* pitches, int32_t* lineCount) {
    return handle ? MCodec_EncodeScanlines(handle->codec, planes, pitches, lineCount) : kBadArgument;
}

Result MIEnc_Destroy(MIEncHandle handle) {
    if (!handle) return kBadArgument;
    // Closing the codec can still fail, for example on the end of the file. Its answer is held
    // while the record is freed and then returned.
    const Result result = handle->codec ? MCodec_Destroy(handle->codec) : kOk;
    destroyIn(handle->context, handle);
    return result;
}

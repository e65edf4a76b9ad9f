/*
 * Creates decoder handles and ends handles of both kinds. The public functions describe what they
 * want in a DecoderChoice and meet in s_MCodec_CreateDecoderEx, which makes the record, opens a
 * component for it and reads the facts that later colour and region decisions rest on. A failure
 * on the way goes through MOld_Destroy, so the caller gets either a complete handle or null.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"

// Codec handles: making and ending them.

namespace {

// A component that refuses a property counts as not having it, so optional facts need no error
// handling.
template <class Value>
bool ask(MComponentHandle component, uint32_t id, Value& value) {
    return decoderTable(component).GetProp(component, id, &value, sizeof(Value)) == kOk;
}

Result readPalette(MCodecRecord& handle) {
    uint32_t count = 0;  // entries or bytes, and out of a file
    if (!ask(handle.component, kPropPaletteCount, count) || count == 0) return kOk;
    // Room for 256 entries of 4 bytes. As the count may be in bytes and can't be trusted, it is
    // cut: 768 asks for 1024 bytes, 16 for 64.
    if (!handle.globalPalette.reserve(1024)) return kNoMemory;
    decoderTable(handle.component)
        .GetProp(handle.component, kPropPalette, handle.globalPalette.data(), int32_t(std::min(count, 256u)) * 4);
    return kOk;
}

Result readFacts(MCodecRecord& handle, bool asksForPasses) {
    const MComponentHandle component = handle.component;
    const MDecoderTable& table = decoderTable(component);
    table.GetTypeID(component, &handle.componentId);
    if (asksForPasses) {
        uint32_t passes = 0, transparentColor = 0;
        // Being able to answer is enough here, whatever the number of passes; the transparent
        // colour below must also be non-zero.
        handle.interlaced = ask(component, kPropPassCount, passes);
        handle.transparentColor = ask(component, kPropTransparentColor, transparentColor) && transparentColor;
    }
    uint32_t level = 0;
    handle.decodesRegions = ask(component, kPropLevel, level) && level == kLevelRegions;
    // Unlike the facts above, colour and size are required: without them no handle is made.
    ZEL_TRY(table.GetProp(component, kPropSourceColor, &handle.componentColor, sizeof(uint32_t)));
    // Until a colour is set, the output is what the component delivers. nativeColor keeps the
    // first answer, as the way back when another colour has been tried.
    handle.outputColor = handle.nativeColor = handle.componentColor;
    ZEL_TRY(table.GetProp(component, kPropImageSize, &handle.imageSize, sizeof(__tag_size)));
    return readPalette(handle);
}

Result s_MCodec_CreateDecoderEx(ZMCMHandle manager, const DecoderChoice& choice, bool asksForPasses,
                                MCodecHandle* handle) {
    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    // The context is passed twice: to allocate from, and for the record to keep, since
    // MOld_Destroy frees through it.
    MCodecRecord* made = makeIn<MCodecRecord>(context, context);
    if (!made) return kNoMemory;
    made->manager = manager;
    made->fileFormat = choice.fileFormat;
    if (choice.fileFormat != kFormatBitmap) made->stream = choice.stream;
    Result result = openDecoder(manager, choice, &made->component);
    if (result == kOk) result = readFacts(*made, asksForPasses);
    if (result != kOk) {
        // Copes with a record whose component was never opened, and ends one that opened but gave
        // no facts.
        MOld_Destroy(made);
        return result;
    }
    *handle = made;
    return kOk;
}

}  // namespace

Result MCodec_CreateDecoderExWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path,
                                          uint32_t fileFormat, uint32_t options, const uint32_t* excludedIds,
                                          int32_t excludedCount, MCodecHandle* handle) {
    if (!manager || !handle) return kBadArgument;
    *handle = nullptr;
    // Only an unknown format is looked up in the stream, with the path as a further hint; a format
    // that the caller names is taken as it is.
    if (fileFormat == kFormatUnknown) {
        MdUtilsGetImgInfo(stream, &fileFormat, nullptr, nullptr);
        fileFormat = formatWithName(fileFormat, path);
    }
    const DecoderChoice choice = {stream, path, fileFormat, 0, options, excludedIds, excludedCount};
    // Passes and transparent colour are asked for with PNG only.
    return s_MCodec_CreateDecoderEx(manager, choice, fileFormat == kFormatPng, handle);
}

Result MCodec_CreateDecoderEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, uint32_t options,
                              const uint32_t* excludedIds, int32_t excludedCount, MCodecHandle* handle) {
    return MCodec_CreateDecoderExWithFileName(manager, stream, nullptr, fileFormat, options, excludedIds, excludedCount,
                                              handle);
}

Result MCodec_DecodeCreate(ZMCMHandle manager, MStreamHandle stream, uint32_t componentId, MCodecHandle* handle) {
    if (!manager || !handle) return kBadArgument;
    *handle = nullptr;
    // Restricts the choice to one component. The format always comes from the stream here, and
    // passes are asked for whatever it is.
    DecoderChoice choice;
    choice.stream = stream;
    choice.onlyId = componentId;
    MdUtilsGetImgInfo(stream, &choice.fileFormat, nullptr, nullptr);
    if (!GetCodecSubType(choice.fileFormat)) return kUnsupported;
    return s_MCodec_CreateDecoderEx(manager, choice, true, handle);
}

Result MOld_Destroy(MCodecHandle handle) {
    if (!handle) return kBadArgument;
    Result result = kOk;
    if (handle->component) {
        // The slots up to SetProp mean the same in every table. An encoder completes its file now, or fails to.
        const uint32_t ended = decoderTable(handle->component).Destroy(handle->component);
        // A decoder has nothing left to lose at this point, so its result is dropped. The caller
        // of an encoder has to check the result to know whether the file is complete.
        if (!handle->decodes) result = ended;
    }
    MCC_Release(handle->conversion);
    // Last, because the component, the conversion and the context are all read from the record.
    destroyIn(handle->context, handle);
    return result;
}

Result MCodec_Destroy(MCodecHandle handle) { return MOld_Destroy(handle); }

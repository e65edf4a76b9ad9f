/*
 * Makes decode handles, ends them and sends requests for lines the right way. The creating
 * functions all end in s_MIDec_Create, which settles the format and then builds one of two kinds
 * of handle: JPEG and bitmaps hold a decoder component directly, while other formats hold a
 * wrapped codec handle. MIDec_Scanlines tells them apart by whether wrapped is set. Direct handles
 * go to decodeDirectLines; wrapped ones go to the older codec calls and, if a canvas was set, have
 * the decoded indices painted on it.
 */
#include "imagelib/codec/handles.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"

// Decode handles: making and ending them, and the lines of the formats that they wrap.

namespace {

// The split matters for ownership too: the wrapped branch of s_MIDec_Create has no use for a
// decoder passed in, which is why MIDec_CreateWithCodec accepts only these formats.
bool isDirect(uint32_t fileFormat) { return fileFormat == kFormatJpeg || fileFormat == kFormatBitmap; }

// Fills a direct handle from its component. Source colour and image size are required, and failing
// to get either fails the creation; the level is optional.
Result readFacts(MIDecRecord& handle) {
    const MComponentHandle component = handle.component;
    const MDecoderTable& table = decoderTable(component);
    table.GetTypeID(component, &handle.componentId);
    uint32_t oldColor = 0;
    ZEL_TRY(table.GetProp(component, kPropSourceColor, &oldColor, sizeof(oldColor)));
    // Components speak the older colour numbers, while direct handles keep the new ones.
    uint32_t color = MdUtilsOldColorID2New(oldColor);
    // Some chroma layouts have no number that would say so, but all JPEG samples use the full range.
    if (handle.fileFormat == kFormatJpeg && colorFamily(color) == kFamilyYuv)
        color = withYuvRange(color, handle.yuvRange);
    // With both colours equal and the output as large as the image, a fresh handle can deliver
    // lines without conversion.
    handle.sourceColor = handle.outputColor = color;
    ZEL_TRY(table.GetProp(component, kPropImageSize, &handle.imageSize, sizeof(handle.imageSize)));
    uint32_t level = 0;
    // A decoder that doesn't answer counts as one without regions, and setDirect then refuses
    // kPropOutputRegion.
    handle.decodesRegions =
        table.GetProp(component, kPropLevel, &level, sizeof(level)) == kOk && level == kLevelRegions;
    handle.outputSize = handle.imageSize;
    handle.outputRegion = {0, 0, handle.imageSize.cx, handle.imageSize.cy};
    return kOk;
}

// A decoder passed as opened stays the caller's, even when creation fails, because ownsComponent
// is set only for one that is opened here.
Result s_MIDec_Create(ZMCMHandle manager, DecoderChoice choice, MComponentHandle opened, MIDecHandle* handle) {
    if (!manager || !handle) return kBadArgument;
    *handle = nullptr;
    // Hosts don't know about this one. It is refused when it's there already.
    ZMCM_RegisterEx(manager, kBitmapDecoder, kTypeDecoder, kSubtypeBitmap, kPriorityBuiltIn, MDecoder_MBitmapCreate);
    if (choice.fileFormat == kFormatUnknown) {
        // The content is looked at first, then the name is weighed against it. A caller who names
        // a format skips both.
        MdUtilsGetImgInfo(choice.stream, &choice.fileFormat, nullptr, nullptr);
        choice.fileFormat = formatWithName(choice.fileFormat, choice.path);
    }

    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    // The record exists before anything is opened, so that what gets opened is stored in it at
    // once and one cleanup serves failures at each later step.
    MIDecRecord* made = makeIn<MIDecRecord>(context);
    if (!made) return kNoMemory;
    made->manager = manager;
    made->context = context;
    made->fileFormat = choice.fileFormat;
    Result result = kOk;
    if (!isDirect(choice.fileFormat)) {
        result =
            MCodec_CreateDecoderExWithFileName(manager, choice.stream, choice.path, choice.fileFormat, choice.options,
                                               choice.excludedIds, choice.excludedCount, &made->wrapped);
    } else {
        made->component = opened;
        if (!opened) {
            // Set before readFacts can fail, so that MIDec_Destroy also ends a component that
            // opened well but didn't tell its facts.
            made->ownsComponent = true;
            result = openDecoder(manager, choice, &made->component);
        }
        if (result == kOk) result = readFacts(*made);
    }
    if (result != kOk) {
        // Copes with a half-made record, as it skips what is still null. The caller's handle was
        // cleared above and stays null.
        MIDec_Destroy(made);
        return result;
    }
    *handle = made;
    return kOk;
}

// The bytes of a palette entry (blue, green, red and a spare one) as a pixel of the canvas.
void putPixel(uint32_t canvasColor, int32_t bits, const uint8_t* entry, uint8_t* pixel) {
    // The spare byte isn't read: every painted pixel is opaque, since transparent indices never
    // get here.
    const uint8_t blue = entry[0], green = entry[1], red = entry[2], alpha = 255;
    const auto put = [pixel](std::initializer_list<uint8_t> bytes) { std::copy(bytes.begin(), bytes.end(), pixel); };
    // These two bits of the colour id choose the byte order: whether red comes before blue in
    // memory, and whether alpha leads.
    const bool redLow = canvasColor & 0x1000, alphaFirst = canvasColor & 0x4000;
    if (bits == 16) {
        const uint32_t high = redLow ? blue : red, low = redLow ? red : blue;
        // Keeps the top 5, 6 and 5 bits. Red 255, green 128, blue 0 give 0xF800 | 0x0400 = 0xFC00,
        // stored as 00 FC; with redLow the word is 0x041F, stored as 1F 04.
        const uint32_t word = (high >> 3) << 11 | (green >> 2) << 5 | low >> 3;
        put({uint8_t(word), uint8_t(word >> 8)});
    } else if (bits == 24) {
        redLow ? put({red, green, blue}) : put({blue, green, red});
    } else if (alphaFirst) {
        redLow ? put({alpha, red, green, blue}) : put({alpha, blue, green, red});
    } else {
        redLow ? put({red, green, blue, alpha}) : put({blue, green, red, alpha});
    }
}

// One line of palette indices onto the canvas; transparent ones leave it alone.
Result composeLine(const MIDecRecord& handle, const uint8_t* indices, int32_t line) {
    const MBITMAP& canvas = handle.canvas;
    const MCodecRecord& codec = *handle.wrapped;
    // Lines beyond the canvas count as done, so a frame taller than the canvas can still be
    // decoded to its end.
    if (line < 0 || line >= canvas.height) return kOk;
    // The frame's own palette wins over the global one.
    const Block& palette = codec.framePalette ? codec.framePalette : codec.globalPalette;
    const uint32_t family = colorFamily(canvas.colorId);
    PlaneLayout layout;
    if (!palette || !canvas.plane[0]) return kBadArgument;
    ZEL_TRY(PlaneLayout::of(canvas.colorId, &layout));
    // From 16 bits up a pixel takes whole bytes, which the step of layout.bits / 8 below relies
    // on.
    if ((family != kFamilyRgb && family != kFamilyRgbAlpha) || layout.bits < 16) return kUnsupported;

    // Signed arithmetic lets a negative pitch walk upwards from the plane pointer.
    uint8_t* pixel = canvas.plane[0] + ptrdiff_t(line) * canvas.pitch[0];
    // The narrower of frame and canvas sets the end: a 3 pixel frame on a 4 pixel canvas leaves
    // the last column as it was.
    for (int32_t x = 0; x < std::min<int32_t>(handle.frame.width, canvas.width); ++x, pixel += layout.bits / 8) {
        const uint8_t index = indices[x];
        if (codec.supportsTransparency && codec.frameTransparency && index == codec.frameTransparentIndex) continue;
        putPixel(canvas.colorId, layout.bits, palette.data() + index * 4, pixel);
    }
    return kOk;
}

Result decodeWrappedLines(MIDecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                          int32_t* lineCount) {
    if (!handle.hasCanvas) return MOld_DecodeScanlines(handle.wrapped, planes, pitches, firstLine, lineCount);
    // Must come first: it fills planes[0] with the indices that composeLine reads, and sets
    // firstLine to the line that was decoded.
    ZEL_TRY(MOld_DecodeScanlines(handle.wrapped, planes, pitches, firstLine, lineCount));
    return composeLine(handle, planes[0], *firstLine);
}

}  // namespace

Result MIDec_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MIDecHandle* handle) {
    return s_MIDec_Create(manager, {stream, nullptr, fileFormat}, nullptr, handle);
}

Result MIDec_CreateEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, uint32_t options,
                      const uint32_t* excludedIds, int32_t excludedCount, MIDecHandle* handle) {
    return s_MIDec_Create(manager, {stream, nullptr, fileFormat, 0, options, excludedIds, excludedCount}, nullptr,
                          handle);
}

Result MIDec_CreateWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path, uint32_t fileFormat,
                                MIDecHandle* handle) {
    return s_MIDec_Create(manager, {stream, path, fileFormat}, nullptr, handle);
}

Result MIDec_CreateExWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path, uint32_t fileFormat,
                                  uint32_t options, const uint32_t* excludedIds, int32_t excludedCount,
                                  MIDecHandle* handle) {
    return s_MIDec_Create(manager, {stream, path, fileFormat, 0, options, excludedIds, excludedCount}, nullptr, handle);
}

Result MIDec_CreateWithCodec(ZMCMHandle manager, uint32_t fileFormat, MComponentHandle decoder, MIDecHandle* handle) {
    // There is no stream here. Demanding a direct format also rules out kFormatUnknown, whose
    // detection would need one.
    if (!decoder || !isDirect(fileFormat)) return kBadArgument;
    return s_MIDec_Create(manager, {nullptr, nullptr, fileFormat}, decoder, handle);
}

// Null is accepted as already done. The record goes last, because the steps before it read their
// pointers from it.
Result MIDec_Destroy(MIDecHandle handle) {
    if (!handle) return kOk;
    if (handle->wrapped) MOld_Destroy(handle->wrapped);
    if (handle->component && handle->ownsComponent) decoderTable(handle->component).Destroy(handle->component);
    destroyIn(handle->context, handle);
    return kOk;
}

Result MIDec_Scanlines(MIDecHandle handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                       int32_t* lineCount) {
    if (!handle || !planes || !pitches || !firstLine || !lineCount) return kBadArgument;
    // Wrapped decoders may change firstLine and lineCount. The direct path takes them by value, so
    // the caller's numbers stay as they were.
    return handle->wrapped ? decodeWrappedLines(*handle, planes, pitches, firstLine, lineCount)
                           : decodeDirectLines(*handle, planes, pitches, *firstLine, *lineCount);
}

/*
 * Sets and reads what a decode handle is told about its output. MIDec_SetProp and MIDec_GetProp
 * send wrapped handles to the codec handle, translating colours on the way, and direct ones to the
 * setters here. Those mostly record values in the handle, which decodeDirectLines reads on its
 * next call, and pass properties they don't know to the component. Size, region and rotation
 * depend on each other, so the order in which they are set matters.
 */
#include "imagelib/codec/handles.h"
#include "imagelib/components/instance.h"

// Properties of decode handles.

namespace {

bool isVector(uint32_t fileFormat) { return fileFormat == kFormatSwf || fileFormat == kFormatSvg; }

// --- Wrapped formats: the codec handle speaks the older numbers, but vector decoders take colour ids as they are.

Result setWrappedColor(MIDecRecord& handle, uint32_t color) {
    const MCodecHandle codec = handle.wrapped;
    // Hosts know colour ids that have no number of their own. What they refuse is converted here.
    if (codec->componentId == kExternalDecoder || isVector(handle.fileFormat)) {
        uint32_t asItIs = color;
        const Result result = MOld_SetProp(codec, kPropColor, &asItIs, sizeof(asItIs));
        // For vector formats the decoder's answer is final. A host's answer counts only if the
        // component now really has this colour; otherwise the older number is tried.
        if (isVector(handle.fileFormat) || codec->componentColor == color) return result;
    }
    uint32_t oldColor = codecColor(color);
    return MOld_SetProp(codec, kPropColor, &oldColor, sizeof(oldColor));
}

Result getWrappedRegion(MIDecRecord& handle, void* value, int32_t size) {
    if (isVector(handle.fileFormat)) {
        // The answer isn't checked: a vector decoder that has no region leaves the value as it was
        // and the call still succeeds.
        MOld_GetProp(handle.wrapped, kPropOutputRegion, value, size);
        return kOk;
    }
    __tag_size output = {};
    MOld_GetProp(handle.wrapped, kPropOutputSize, &output, sizeof(output));
    // Other wrapped formats have no region of their own, so it is the whole output, or an empty
    // rectangle if the size can't be read.
    return giveValue(__tag_rect{0, 0, output.cx, output.cy}, value, size);
}

// --- JPEG and bitmaps in memory

Result setColor(MIDecRecord& handle, uint32_t color) {
    // An id that this refuses returns here and leaves the old output colour in place.
    ZEL_TRY(MdUtilsFormatColorID(color, nullptr, nullptr, nullptr, nullptr));
    handle.outputColor = color;
    if (!handle.component) return kBadArgument;
    const MDecoderTable& table = decoderTable(handle.component);
    // A host gets the new id and its answer is passed on. Other components get the older number as
    // a source colour, and their answer is ignored, because decodeDirectLines converts whenever
    // output and source colours differ.
    if (handle.componentId == kExternalDecoder)
        return table.SetProp(handle.component, kPropColor, &color, sizeof(color));
    uint32_t oldColor = codecColor(color);
    table.SetProp(handle.component, kPropSourceColor, &oldColor, sizeof(oldColor));
    return kOk;
}

Result setYuvRange(MIDecRecord& handle, uint32_t bits) {
    handle.yuvRange = bits;
    if (bits & ~kYuvRangeMask) return kBadArgument;
    // Only the source is relabelled. If that makes its id differ from the output colour, lines are
    // converted from then on and no longer copied.
    if (colorFamily(handle.sourceColor) == kFamilyYuv) handle.sourceColor = withYuvRange(handle.sourceColor, bits);
    return kOk;
}

Result setOutputSize(MIDecRecord& handle, __tag_size size) {
    if (size.cx < 1 || size.cy < 1) return kBadArgument;
    handle.outputSize = size;
    // A new size makes an earlier region meaningless, so it starts again as the whole. Set the
    // region after the size.
    handle.outputRegion = {0, 0, size.cx, size.cy};
    return kOk;
}

Result setOutputRegion(MIDecRecord& handle, const __tag_rect& region) {
    // Left and top are inside, right and bottom just outside, all measured in the output size and
    // not in the image.
    if (region.left < 0 || region.left >= region.right || region.right > handle.outputSize.cx || region.top < 0 ||
        region.top >= region.bottom || region.bottom > handle.outputSize.cy)
        return kBadArgument;
    handle.outputRegion = region;
    return kOk;
}

// Turns what was set so far with the picture, each time anew.
Result setRotation(MIDecRecord& handle, int32_t degrees) {
    if (degrees != 0 && degrees != 90 && degrees != 180 && degrees != 270) return kBadArgument;
    // These are copies, so the formulas below still see the old sides after outputSize is
    // overwritten.
    const auto [width, height] = handle.outputSize;
    const auto [left, top, right, bottom] = handle.outputRegion;
    switch (degrees) {
        case 90:
            handle.outputSize = {height, width};
            // An output of 100 by 50 with region 10, 5, 40, 25 becomes 50 by 100 with region 25,
            // 10, 45, 40: the part that was 30 by 20 is now 20 by 30.
            handle.outputRegion = {height - bottom, left, height - top, right};
            break;
        case 180:
            handle.outputRegion = {width - right, height - bottom, width - left, height - top};
            break;
        case 270:
            handle.outputSize = {height, width};
            // The same region turned this way is 5, 60, 25, 90.
            handle.outputRegion = {top, width - right, bottom, width - left};
            break;
        default:
            break;
    }
    handle.rotation = degrees;
    return kOk;
}

Result setFlip(MIDecRecord& handle, uint32_t flip) {
    // The comparison is unsigned, so a negative number from the caller is refused too.
    if (flip > kFlipVertical) return kBadArgument;
    handle.flip = int32_t(flip);
    return kOk;
}

// Hands a value of the right size to its setter.
template <class Value>
Result with(const void* value, int32_t size, MIDecRecord& handle, uint32_t (*set)(MIDecRecord&, Value)) {
    // Setters may take their value by reference, so the plain type is needed for a local copy. It
    // is used only once takeValue has filled it.
    std::remove_cvref_t<Value> taken;
    return takeValue(taken, value, size) ? set(handle, taken) : kBadArgument;
}

Result setDirect(MIDecRecord& handle, uint32_t id, void* value, int32_t size) {
    switch (id) {
        case kPropColor:
            return with(value, size, handle, setColor);
        case kPropTransparentIndex:
            return takeValue(handle.transparentIndex, value, size) ? kOk : kBadArgument;
        case kPropYuvRange:
            return with(value, size, handle, setYuvRange);
        case kPropOutputSize:
            return with(value, size, handle, setOutputSize);
        case kPropOutputRegion:
            // decodesRegions was found out when the handle was made; without it the region stays
            // the whole output.
            return handle.decodesRegions ? with(value, size, handle, setOutputRegion) : kUnsupported;
        case kPropResample:
            return takeValue(handle.resample, value, size) ? kOk : kBadArgument;
        case kPropRotation:
            return with(value, size, handle, setRotation);
        case kPropFlip:
            return with(value, size, handle, setFlip);
        case kPropAlpha:
            if (!takeValue(handle.alpha, value, size)) return kBadArgument;
            // Tells an alpha of 0 that was asked for from one never set, which counts as 255.
            handle.alphaSet = true;
            return kOk;
        // Refused by name, as otherwise they would fall through to the component below.
        case kPropPalette:
        case kPropSourceColor:
        case kPropFrameIndex:
        case kPropGifScreen:
        case kPropLoopCount:
        case kPropGifFrame:
        case kPropCanvas:
        case kPropFrameDelay:
        case kPropFrameDisposal:
            return kUnsupported;
        default:
            break;
    }
    // Whatever isn't kept in the handle is the component's business.
    if (!handle.component) return kBadArgument;
    return decoderTable(handle.component).SetProp(handle.component, id, value, size);
}

Result getDirect(MIDecRecord& handle, uint32_t id, void* value, int32_t size) {
    switch (id) {
        case kPropColor:
            return giveValue(handle.outputColor, value, size);
        case kPropSourceColor:
            return giveValue(handle.sourceColor, value, size);
        case kPropTransparentIndex:
            return giveValue(handle.transparentIndex, value, size);
        case kPropYuvRange:
            return giveValue(handle.yuvRange, value, size);
        case kPropOutputSize:
            return giveValue(handle.outputSize, value, size);
        case kPropOutputRegion:
            return giveValue(handle.outputRegion, value, size);
        case kPropResample:
            return giveValue(handle.resample, value, size);
        case kPropRotation:
            return giveValue(handle.rotation, value, size);
        // The flip can be set but not read back, and the other two aren't passed on to the
        // component.
        case kPropFlip:
        case kPropQuality:
        case kPropUserHeader:
            return kUnsupported;
        default:
            break;
    }
    if (!handle.component) return kBadArgument;
    return decoderTable(handle.component).GetProp(handle.component, id, value, size);
}

}  // namespace

Result MIDec_Wrapper_SetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !handle->wrapped) return kNotReady;
    if (id == kPropColor) {
        uint32_t color;
        return takeValue(color, value, size) ? setWrappedColor(*handle, color) : kBadArgument;
    }
    if (id == kPropCanvas) {
        // The codec handle isn't told of the canvas. The bitmap's description is kept here, but
        // its pixels stay the caller's and must live for as long as lines are decoded onto them.
        if (!takeValue(handle->canvas, value, size)) return kBadArgument;
        handle->hasCanvas = true;
        return kOk;
    }
    return MOld_SetProp(handle->wrapped, id, value, size);
}

Result MIDec_Wrapper_GetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !handle->wrapped) return kNotReady;
    switch (id) {
        case kPropColor:
        case kPropSourceColor: {
            uint32_t color = 0;
            ZEL_TRY(MOld_GetProp(handle->wrapped, id, &color, sizeof(color)));
            // Vector decoders already answer with new ids; translating those again would change
            // them.
            return giveValue(isVector(handle->fileFormat) ? color : MdUtilsOldColorID2New(color), value, size);
        }
        case kPropOutputRegion:
            return getWrappedRegion(*handle, value, size);
        case kPropHasAlpha: {
            uint32_t hasAlpha = 0;
            // A decoder that can't say is reported as having no alpha, and the call succeeds.
            if (MOld_GetProp(handle->wrapped, id, &hasAlpha, sizeof(hasAlpha)) != kOk) hasAlpha = 0;
            return giveValue(hasAlpha, value, size);
        }
        case kPropGifFrame: {
            const Result result = MOld_GetProp(handle->wrapped, id, value, size);
            // Kept for composeLine, which takes the frame's width from here. Ask for each frame's
            // info before decoding its lines onto a canvas.
            if (result == kOk) MMemCpy(&handle->frame, value, sizeof(handle->frame));
            return result;
        }
        case kPropFrameDelay:
        case kPropFrameDisposal: {
            // A host is asked for these directly, at the end. For other decoders they are taken
            // out of the GIF frame info.
            if (handle->wrapped->componentId == kExternalDecoder) break;
            if (size != 4) return kBadArgument;
            GIFFrameInfo frame = {};
            ZEL_TRY(MOld_GetProp(handle->wrapped, kPropGifFrame, &frame, sizeof(frame)));
            // The cast gives both choices the same four byte type, matching the size demanded
            // above.
            return giveValue(id == kPropFrameDelay ? uint32_t(frame.delay) : frame.disposal, value, size);
        }
        default:
            break;
    }
    return MOld_GetProp(handle->wrapped, id, value, size);
}

Result MIDec_SetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle) return kBadArgument;
    if (handle->wrapped) return MIDec_Wrapper_SetProp(handle, id, value, size);
    // A direct handle refuses a null value here, before a setter could read it.
    return value ? setDirect(*handle, id, value, size) : kBadArgument;
}

Result MIDec_GetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !value) return kBadArgument;
    // Both kinds of handle need somewhere to write, so null was refused above for either.
    return handle->wrapped ? MIDec_Wrapper_GetProp(handle, id, value, size) : getDirect(*handle, id, value, size);
}

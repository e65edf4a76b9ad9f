/*
 * Routes properties between the caller, the codec handle and its component. MCodec_SetProp keeps
 * what only the handle or post-processing needs and passes the rest to MOld_SetProp, which
 * forwards to the component after updating the handle. Colours take the longest way: the component
 * is offered the wanted one, and a line conversion bridges whatever difference remains. For JPEG
 * pictures kPropOutputRegion switches to zoomed windows, where colour and output size are kept for
 * post-processing, so it has to be set before these two.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/components/instance.h"

// Properties of codec handles. MOld_* is the core, which drives the component; MCodec_SetProp adds the exact windows of
// zoomed JPEG pictures and what post-processing needs to know.

namespace {

// Set and get stand at the same places of all tables.
Result setOnComponent(MCodecRecord& handle, uint32_t id, void* value, int32_t size) {
    return decoderTable(handle.component).SetProp(handle.component, id, value, size);
}
Result getFromComponent(MCodecRecord& handle, uint32_t id, void* value, int32_t size) {
    return decoderTable(handle.component).GetProp(handle.component, id, value, size);
}

// Colour ids without an older number stand for themselves.
bool hasAlpha(uint32_t oldColorId) {
    return oldColorId == kOldRgba32 || oldColorId == kOldBgra32 || colorFamily(oldColorId) == kFamilyRgbAlpha;
}

bool isYuv(uint32_t colorId) { return colorFamily(colorId) == kFamilyYuv; }

// True when no bit lies outside the mask, so 0 is valid as well.
bool isYuvRange(uint32_t bits) { return (bits & ~kYuvRangeMask) == 0; }

MPixel pixelOf(uint32_t oldColorId) {
    MPixel pixel = {};
    MUtilsFormat2MPixel(oldColorId, &pixel);
    pixel.colorId = oldColorId;  // the rest is unknown for some
    return pixel;
}

// What the file's own transparency means to the line converters.
void tellTransparency(const MCodecRecord& handle) {
    const MCCHandle conversion = handle.conversion;
    if (handle.fileFormat == kFormatBmp) {
        MCC_SetbSupportTransparency(conversion, 0);
    } else if (handle.fileFormat == kFormatIco) {
        MCC_SetbTransColorICO(conversion, 1);
    } else {
        MCC_SetbTransColorGif(conversion, handle.frameTransparency);
        MCC_SetbTransColorPng(conversion, handle.transparentColor);
        MCC_SetTransColor(conversion, handle.transparentIndex);
        // Transparency needs both a source that has it and an output with room for alpha; with a
        // 24-bit output it is switched off.
        MCC_SetbSupportTransparency(conversion, handle.supportsTransparency && hasAlpha(handle.outputColor));
    }
    // Setting kPropAlpha has only stored the value; this is where it reaches the conversion.
    if (hasAlpha(handle.outputColor)) MCC_SetAlpha(conversion, handle.alphaSet, handle.alpha);
}

// Reads outputColor and componentColor, so both have to be final before the call. The caller has
// released the previous conversion, as the pointer is overwritten.
Result buildConversion(MCodecRecord& handle) {
    MCCParam param = {};
    // Opaque unless the caller chose a value.
    param.alpha = handle.alphaSet ? handle.alpha : 255;
    const MPixel output = pixelOf(handle.outputColor), source = pixelOf(handle.componentColor);
    // Planned once for pictures of any size, as long as they are no larger than this.
    constexpr int32_t kUsual = 25600;
    // A picture 30000 wide and 2000 high gives an area of 30000 by 25600. Source and output get
    // the same area, so nothing is scaled.
    const __tag_rect area = {0, 0, std::max(kUsual, handle.imageSize.cx), std::max(kUsual, handle.imageSize.cy)};
    handle.conversion =
        MCC_Init(handle.manager, &param, &area, &output, &area, &source, 1, kYuvBt601Full, !handle.interlaced);
    if (!handle.conversion) return kUnsupported;
    tellTransparency(handle);
    return kOk;
}

// componentColor changes only when the component agrees, so it keeps telling what the component
// really delivers.
bool offerColor(MCodecRecord& handle, uint32_t color) {
    uint32_t value = color;
    if (setOnComponent(handle, kPropColor, &value, sizeof(value)) != kOk) return false;
    handle.componentColor = color;
    return true;
}

// Where the component doesn't speak the caller's colour, its pixels should need no more than another order, or another
// way to say a colour: only the decoder knows what is transparent, and post-processing has neither palettes nor a
// background.
void offerOtherColor(MCodecRecord& handle, uint32_t color) {
    const uint32_t native = handle.nativeColor;
    const uint32_t pixels = hasAlpha(color) ? kOldBgra32 : kOldBgr24;
    // Plain means neither alpha nor a number in the range from kOldIndex1 to kOldGrayAlpha16. The
    // test relies on the order of the old colour numbers.
    const bool isPlain = !hasAlpha(native) && !(native >= kOldIndex1 && native <= kOldGrayAlpha16);
    const bool isPlanned = color == kOldGray8 || isYuv(MdUtilsOldColorID2New(color)) || color > kOldYuvPlanar14;
    // For kOldGray8 from a component whose native colour is kOldIndex1, the source isn't plain, so
    // the decoder is asked for kOldBgr24 and the conversion starts from there. From an opaque
    // kOldBgr24 source nothing is offered here. When the wanted colour has alpha, the decoder is
    // asked for kOldBgra32 only if the file has a transparent colour.
    const bool forDecoder =
        hasAlpha(color) ? handle.transparentColor : isPlanned && (!isPlain || handle.transparentColor);
    if (forDecoder && offerColor(handle, pixels)) return;
    // What was asked for before may have cost colours.
    if (handle.componentColor != native && !offerColor(handle, native)) offerColor(handle, pixels);
}

// Ends with one of two states: the component speaks the wanted colour and there is no conversion,
// or a conversion leads from componentColor to outputColor. Encoders take their colour through
// kPropBandColor instead.
Result setOutputColor(MCodecRecord& handle, uint32_t color) {
    if (!handle.decodes) return kUnsupported;
    // Grey out of a JPEG lies in blocks that are wider than the picture. Zoomed windows make room for them.
    const bool fromBlocks = color == kOldGray8 && handle.componentId == kJpegDecoder && !handle.zoomed;
    const bool converts = fromBlocks || color != handle.componentColor;
    // Nothing to do if the colour is the same and a needed conversion exists. Grey from JPEG
    // blocks counts as converted even when the component delivers grey itself, so without a
    // conversion it goes on.
    if (color == handle.outputColor && (handle.conversion || !converts)) return kOk;
    handle.outputColor = color;
    if (!offerColor(handle, color)) offerOtherColor(handle, color);
    MCC_Release(handle.conversion);
    // Cleared at once, because buildConversion may not run or may fail, and the handle must not
    // keep a released pointer.
    handle.conversion = nullptr;
    // The palette and any prepared lines belong to the old colour and have to be made again.
    handle.paletteGiven = false;
    handle.linesReady = false;
    // Compared anew instead of using converts, since the offers above may have changed
    // componentColor.
    return color != handle.componentColor || fromBlocks ? buildConversion(handle) : kOk;
}

Result readPalette(MCodecRecord& handle, Block& palette) {
    palette.release();  // the new one may be shorter
    // 256 entries of 4 bytes, the most a palette can have here.
    if (!palette.reserve(1024)) return kNoMemory;
    return getFromComponent(handle, kPropPalette, palette.data(), 1024);
}

Result readGifScreen(MCodecRecord& handle, void* value, int32_t size) {
    const Result result = getFromComponent(handle, kPropGifScreen, value, size);
    // A buffer smaller than the record is left to the component to judge, but hasPalette can't be
    // read from it, so the palette isn't touched.
    if (result != kOk || size < int32_t(sizeof(GIFScreenInfo))) return result;
    return static_cast<const GIFScreenInfo*>(value)->hasPalette ? readPalette(handle, handle.globalPalette) : kOk;
}

Result readGifFrame(MCodecRecord& handle, void* value, int32_t size) {
    // Checked first, because the answer is read back as a whole record below.
    if (size < int32_t(sizeof(GIFFrameInfo))) return kBadArgument;
    ZEL_TRY(getFromComponent(handle, kPropGifFrame, value, size));
    const auto& frame = *static_cast<const GIFFrameInfo*>(value);
    // Lines still held belong to the frame before, and the band takes the size of the new one.
    dropLines(handle);
    handle.band = {frame.width, frame.height};
    handle.paletteGiven = false;
    handle.frameTransparency = handle.supportsTransparency = frame.hasTransparency != 0;
    if (frame.hasTransparency) handle.frameTransparentIndex = frame.transparentIndex;
    if (frame.hasPalette) return readPalette(handle, handle.framePalette);
    // With no palette of its own, the frame falls back to the global one in MOld_GetProp. A
    // palette left from the frame before would win over it.
    handle.framePalette.release();
    return kOk;
}

Result setYuvRange(MCodecRecord& handle, uint32_t bits) {
    // Stored even if refused below; yuvRangeSet then stays as it was, so setBandColor doesn't take
    // it for a new setting.
    handle.yuvRange = bits;
    if (!isYuvRange(bits)) return kBadArgument;
    handle.yuvRangeSet = true;
    // A decoder's component stands at the source of post-processing, an encoder's at the target.
    // RGB on that side needs no range.
    uint32_t& componentSide = (handle.decodes ? handle.source : handle.target).colorId;
    if (isYuv(componentSide)) componentSide = withYuvRange(componentSide, bits);
    return kOk;
}

// A refused range stays in the handle, but never reaches pixels.
void applyYuvRange(const MCodecRecord& handle, PlaneLayout& component) {
    if (isYuv(component.colorId))
        component.colorId =
            withYuvRange(component.colorId, isYuvRange(handle.yuvRange) ? handle.yuvRange : kYuvBt601Full);
}

// The component keeps its own colour, and post-processing makes the wanted one of it.
Result setZoomedColor(MCodecRecord& handle, uint32_t color) {
    // Describes post-processing, from the component's colour to the wanted one. Where the output
    // was another colour before, setOutputColor then puts the component's own in its place and
    // releases the old conversion.
    handle.target = PlaneLayout::ofOld(color);
    handle.source = PlaneLayout::ofOld(handle.componentColor);
    applyYuvRange(handle, handle.source);
    return setOutputColor(handle, handle.componentColor);
}

Result setBandColor(MCodecRecord& handle, uint32_t color) {
    // The mirror image of setZoomedColor: bands come in the caller's colour and leave in the one
    // the encoder takes.
    handle.target = PlaneLayout::ofOld(handle.componentColor);
    handle.source = PlaneLayout::ofOld(color);
    uint32_t encoderColor = handle.componentColor;
    // Calls the core and not MCodec_SetProp, which would lead back here. The encoder is told its
    // own colour, never the caller's.
    const Result result = MOld_SetProp(&handle, kPropBandColor, &encoderColor, sizeof(encoderColor));
    handle.outputColor = handle.componentColor;
    // The target was just built anew and has lost its range. Applying it again lets callers set
    // range and band colour in either order.
    if (!handle.decodes && handle.yuvRangeSet) applyYuvRange(handle, handle.target);
    return result;
}

Result setChromaTable(std::unique_ptr<MChromaTable>& table, const void* value, int32_t size) {
    if (size != int32_t(sizeof(MChromaTable))) return kBadArgument;
    // Allocated on first use and owned by the handle; later tables overwrite the same memory.
    if (!table) table.reset(new (std::nothrow) MChromaTable);
    return table && takeValue(*table, value, size) ? kOk : kNoMemory;
}

template <class Value>
Result keep(Value& into, const void* value, int32_t size) {
    return takeValue(into, value, size) ? kOk : kBadArgument;
}

}  // namespace

// Properties that reach the default case are the component's business, and its result is returned
// unchanged.
Result MOld_SetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || size <= 0) return kBadArgument;
    if (!handle->component) return kNotReady;
    switch (id) {
        case kPropColor: {
            uint32_t color;
            return takeValue(color, value, size) ? setOutputColor(*handle, color) : kBadArgument;
        }
        case kPropTransparentIndex:
            if (!takeValue(handle->transparentIndex, value, size)) return kBadArgument;
            // The index is kept for conversions built later and told to a present one at once.
            if (handle->conversion) MCC_SetTransColor(handle->conversion, handle->transparentIndex);
            return kOk;
        case kPropBackgroundColor: {
            uint32_t color;
            if (!takeValue(color, value, size)) return kBadArgument;
            // The handle keeps no copy of the background, so it reaches only a conversion that
            // exists: set the colour first, and the background again after a change of colour.
            if (handle->conversion) MCC_SetBackGroundColor(handle->conversion, color);
            return kOk;
        }
        case kPropRegion:
        case kPropOutputSize:
            // Lines that were decoded ahead belong to the old region or size.
            dropLines(*handle);
            return setOnComponent(*handle, id, value, size);
        default:
            return setOnComponent(*handle, id, value, size);
    }
}

Result MOld_GetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !value) return kBadArgument;
    // The caller's colour, which may differ from the component's. It is answered even without a
    // component.
    if (id == kPropColor) return giveValue(handle->outputColor, value, asNumber(size));
    if (!handle->component) return kBadArgument;
    // Encoders have no palettes or frames to keep track of in the handle.
    if (!handle->decodes) return getFromComponent(*handle, id, value, size);
    switch (id) {
        case kPropGifScreen:
            return readGifScreen(*handle, value, size);
        case kPropGifFrame:
            return readGifFrame(*handle, value, size);
        case kPropPalette: {
            // The current frame's palette comes before the one for the whole file, and the
            // component is asked only if neither has been read.
            const Block& palette = handle->framePalette ? handle->framePalette : handle->globalPalette;
            if (!palette) return getFromComponent(*handle, id, value, size);
            // Stays within the 1024 bytes of the block: a size of 2000 copies 1024, a negative one
            // nothing.
            MMemCpy(value, palette.data(), size_t(std::clamp(size, 0, 1024)));
            return kOk;
        }
        default:
            return getFromComponent(*handle, id, value, size);
    }
}

Result MCodec_GetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size) {
    return MOld_GetProp(handle, id, value, size);
}

// A case that returns has dealt with the property in the handle; one that breaks lets it go on to
// the core and the component.
Result MCodec_SetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size) {
    if (!handle || !value) return kBadArgument;
    uint32_t number = 0;
    switch (id) {
        case kPropOutputRegion:
            // Only the JPEG decoder enters zoomed mode. For others the region goes on to the
            // component like any property.
            if (handle->componentId == kJpegDecoder) handle->zoomed = true;
            if (handle->zoomed) return keep(handle->outputRegion, value, size);
            break;
        case kPropRegion:
            // An ordinary region ends zoomed mode, so colours set from now on go through line
            // conversion again.
            if (handle->componentId == kJpegDecoder) handle->zoomed = false;
            break;
        case kPropAlpha:
            if (!takeValue(handle->alpha, value, size)) return kBadArgument;
            handle->alphaSet = true;
            return kOk;
        case kPropYuvRange:
            return takeValue(number, value, size) ? setYuvRange(*handle, number) : kBadArgument;
        case kPropColor:
            if (!handle->zoomed) break;
            return takeValue(number, value, size) ? setZoomedColor(*handle, number) : kBadArgument;
        case kPropOutputSize:
            if (!handle->zoomed) break;
            if (!takeValue(handle->outputSize, value, size)) return kBadArgument;
            // The wanted size stays in the handle and isn't sent to the component. Its image size
            // is read afresh, and a failure to do so is the result of the call.
            return MOld_GetProp(handle, kPropImageSize, &handle->imageSize, sizeof(handle->imageSize));
        case kPropResample:
            return keep(handle->resample, value, asNumber(size));
        case kPropBandColor:
            return takeValue(number, value, size) ? setBandColor(*handle, number) : kBadArgument;
        case kPropChromaTableU:
            return setChromaTable(handle->chromaU, value, size);
        case kPropChromaTableV:
            return setChromaTable(handle->chromaV, value, size);
        case kPropNearest565:
            if (!takeValue(number, value, size)) return kBadArgument;
            // Any number but 0 switches it on.
            handle->nearest565 = number != 0;
            return kOk;
        default:
            break;
    }
    return MOld_SetProp(handle, id, value, size);
}

/*
 * Brings decoded pixels into the caller's planes, through a zoomed window or through
 * MOld_DecodeScanlines. Without a conversion in the handle the component writes there directly.
 * Otherwise a buffer in the handle is prepared, the component fills it and the conversion carries
 * it over: a region decoder does so with its whole region at once, others with one line at a time.
 * linesReady tells whether the buffer can be used as it is. dropLines clears it together with the
 * band, so that the next converted call measures anew.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "platform/stream.h"

// Lines of a codec handle: straight from the component where it speaks the caller's colour, else through lines of our
// own and a conversion.

namespace {

// A larger block isn't worth keeping between calls.
constexpr size_t kKeptBytes = 32768;

Result componentProp(MCodecRecord& handle, uint32_t id, void* value, int32_t size) {
    return decoderTable(handle.component).GetProp(handle.component, id, value, size);
}

// A region decoder says itself how large its planes are.
Result prepareBlock(MCodecRecord& handle) {
    // All three answers are fetched before the buffer or the band changes, so a component that
    // refuses one leaves both as they were.
    __tag_rect region = {};
    MPlaneValues sizes = {}, pitches = {};
    ZEL_TRY(componentProp(handle, kPropRegion, &region, sizeof(region)));
    ZEL_TRY(componentProp(handle, kPropPlaneSizes, &sizes, sizeof(sizes)));
    ZEL_TRY(componentProp(handle, kPropPlanePitches, &pitches, sizeof(pitches)));
    // The sum has 64 bits because three sizes together can exceed 32: three planes of
    // 2,000,000,000 bytes give 6,000,000,000, which is over the limit and answers kNoMemory. A
    // negative size counts as 0.
    uint64_t bytes = 0;
    for (const int32_t size : sizes.plane) bytes += uint32_t(std::max(size, 0));
    if (bytes > INT32_MAX || !handle.lines.reserve(size_t(bytes))) return kNoMemory;
    handle.band = {widthOf(region), heightOf(region)};
    // The planes lie behind each other in one block. Sizes of 100, 25 and 25 put them at offsets
    // 0, 100 and 125. A plane of size 0 takes up nothing, but its pointer isn't null.
    uint8_t* plane = handle.lines.data();
    for (int i = 0; i < 3; ++i) {
        handle.linePlanes[i] = plane;
        handle.linePitches[i] = pitches.plane[i];
        plane += std::max(sizes.plane[i], 0);
    }
    return kOk;
}

// Makes room for one line in the component's colour. A band that is already known is kept; an
// empty one is asked of the component as its output size, with the image size as the fallback when
// the component refuses.
Result prepareLine(MCodecRecord& handle) {
    if (handle.band == __tag_size{} && componentProp(handle, kPropOutputSize, &handle.band, sizeof(handle.band)) != kOk)
        handle.band = handle.imageSize;
    // Frames of an animation can be narrower than what the component writes.
    const int32_t width = std::max({handle.band.cx, handle.imageSize.cx, 1});
    // Computed in 64 bits and checked before it is narrowed to a pitch. A line of 30 bytes, for
    // example, gets a pitch of 32.
    const int64_t pitch = roundUp(PlaneLayout::ofOld(handle.componentColor).lineBytes(0, width), 4);
    if (pitch > INT32_MAX || !handle.lines.reserve(size_t(pitch))) return kNoMemory;
    handle.linePlanes[0] = handle.lines.data();
    handle.linePlanes[1] = handle.linePlanes[2] = nullptr;
    handle.linePitches[0] = int32_t(pitch);
    handle.linePitches[1] = handle.linePitches[2] = 0;
    // The mask has one bit per pixel and lines of whole 32-bit units: a width of 33 is rounded up
    // to 64 bits and needs 8 bytes.
    if (handle.fileFormat == kFormatIco && !handle.iconMask.reserve(size_t(roundUp(width, 32) / 8))) return kNoMemory;
    return kOk;
}

// Success alone sets linesReady, so after a failure the next call tries again instead of using
// half-prepared planes.
Result InitMemory(MCodecRecord& handle) {
    const uint32_t result = handle.decodesRegions ? prepareBlock(handle) : prepareLine(handle);
    handle.linesReady = result == kOk;
    return result;
}

// Hands the palette to the conversion once for as long as paletteGiven stays set. The flag is set
// before the search, so a picture without a palette isn't searched again for each band. A frame's
// own palette goes before the global one.
void givePalette(MCodecRecord& handle) {
    if (handle.paletteGiven) return;
    handle.paletteGiven = true;
    const Block& palette = handle.framePalette ? handle.framePalette : handle.globalPalette;
    if (!palette) return;
    // The switch is passed on even when it is off, which ends the transparency of an earlier
    // frame. The index follows only when there is one to use.
    if (handle.framePalette || handle.fileFormat == kFormatGif) {
        MCC_SetbTransColorGif(handle.conversion, handle.frameTransparency);
        if (handle.frameTransparency) MCC_SetdwTransColorGif(handle.conversion, handle.frameTransparentIndex);
    }
    MCC_SetPalette(handle.conversion, palette.data(), nullptr);
}

// Changes the chroma planes in place, over the width of the component's region. One table is
// enough for bNeedAdjust, so the other can be null here.
Result adjustChroma(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t lines) {
    if (!bNeedAdjust(&handle)) return kOk;
    __tag_rect region = {};
    ZEL_TRY(componentProp(handle, kPropRegion, &region, sizeof(region)));
    const PlaneLayout layout = PlaneLayout::ofOld(handle.componentColor);
    return s_YUVAdjustWithTable(planes, pitches, widthOf(region), lines, layout.colorId, handle.chromaU.get(),
                                handle.chromaV.get(), layout.horizontal, layout.vertical);
}

// Decodes the whole region into the buffer, adjusts the chroma there and converts last, because
// the tables apply to the component's planar colour and not to the caller's.
Result decodeBlock(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                   int32_t* lineCount) {
    Result result = decoderTable(handle.component)
                        .DecScanlines(handle.component, handle.linePlanes, handle.linePitches, firstLine, lineCount);
    if (result == kOk) result = adjustChroma(handle, handle.linePlanes, handle.linePitches, *lineCount);
    const __tag_rect area = {0, 0, handle.band.cx, handle.band.cy};
    if (result == kOk)
        result = MCC_Process(handle.conversion, planes, &area, pitches, &area, handle.linePlanes, handle.linePitches);
    // A released block leaves linePlanes pointing at nothing, so linesReady must fall with it. It
    // falls for a small block too, and the next call asks the component again for region, sizes
    // and pitches.
    if (handle.lines.size() > kKeptBytes) handle.lines.release();
    handle.linesReady = false;
    return result;
}

// From the second pass on, pixels that this pass doesn't bring must stay.
Result countPass(MCodecRecord& handle, int32_t line) {
    if (!handle.interlaced || line != 0 || ++handle.passes != 2) return kOk;
    return MCC_SetFillMode(handle.conversion, 1);
}

// Converts the one line in the buffer. If the component reports 0 lines, the area is empty. Only
// icons that go to BGRA need the mask, which is fetched here, between decoding the line and
// converting it.
Result convertLine(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t lines) {
    const __tag_rect area = {0, 0, handle.band.cx, std::min(lines, 1)};
    if (handle.fileFormat != kFormatIco || handle.outputColor != kOldBgra32)
        return MCC_Process(handle.conversion, planes, &area, pitches, &area, handle.linePlanes, handle.linePitches);
    uint8_t* const mask[3] = {handle.iconMask.data(), nullptr, nullptr};
    const int32_t maskPitch[3] = {int32_t(handle.iconMask.size()), 0, 0};
    componentProp(handle, kPropIconMaskLine, mask[0], maskPitch[0]);
    return MCC_Process_ICO(handle.conversion, planes, &area, pitches, &area, handle.linePlanes, handle.linePitches,
                           mask, maskPitch);
}

// Puts lines below each other in the order they arrive, whatever number the component reports.
// After several lines, firstLine holds the report for the last one. A negative count is taken as 0
// and succeeds without decoding.
Result decodeLineByLine(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                        int32_t* lineCount) {
    const PlaneLayout layout = PlaneLayout::ofOld(handle.outputColor);
    const Planes first = planesOf(layout, planes, pitches);
    const int32_t asked = std::max(*lineCount, 0);
    for (int32_t done = 0; done < asked; ++done) {
        // Cleared for each line, so that pixels the component doesn't write are zero and not left
        // over from the line before.
        MMemSet(handle.linePlanes[0], 0, size_t(handle.linePitches[0]));
        int32_t lines = 1;
        Result result = decoderTable(handle.component)
                            .DecScanlines(handle.component, handle.linePlanes, handle.linePitches, firstLine, &lines);
        if (result == kOk) result = countPass(handle, *firstLine);
        const Planes target = first.at(layout, 0, done);
        if (result == kOk) result = convertLine(handle, target.plane, target.pitch, lines);
        if (result != kOk) return result;
    }
    *lineCount = asked;
    return kOk;
}

}  // namespace

// True for the four planar colours when at least one chroma table exists. The handle must not be
// null.
uint32_t bNeedAdjust(MCodecHandle handle) {
    const uint32_t color = handle->componentColor;
    const bool planar =
        color == kOldYuvPlanar22 || color == kOldYuvPlanar12 || color == kOldYuvPlanar21 || color == kOldYuvPlanar11;
    return planar && (handle->chromaU || handle->chromaV);
}

// Keeps the memory and forgets only what it was measured for. If the band stayed, prepareLine
// would go on with the old width.
void dropLines(MCodecRecord& handle) {
    handle.linesReady = false;
    handle.band = {};
}

Result MOld_DecodeScanlines(MCodecHandle handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                            int32_t* lineCount) {
    if (!handle || !handle->component || !handle->decodes) return kNotReady;
    if (!planes || !pitches || !planes[0] || !firstLine || !lineCount) return kBadArgument;
    // Without a conversion the caller's planes go to the component as they are, which is right
    // only if both colours are equal. The chroma is then adjusted in the caller's own planes.
    if (!handle->conversion) {
        if (handle->outputColor != handle->componentColor) return kUnsupported;  // a refused colour
        const MDecoderTable& table = decoderTable(handle->component);
        const uint32_t result = table.DecScanlines(handle->component, planes, pitches, firstLine, lineCount);
        return result ? result : adjustChroma(*handle, planes, pitches, *lineCount);
    }
    givePalette(*handle);
    if (!handle->linesReady) ZEL_TRY(InitMemory(*handle));
    return handle->decodesRegions ? decodeBlock(*handle, planes, pitches, firstLine, lineCount)
                                  : decodeLineByLine(*handle, planes, pitches, firstLine, lineCount);
}

Result MCodec_DecodeScanlines(MCodecHandle handle, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                              int32_t* lineCount) {
    // A null handle takes the second branch, which answers kNotReady, and so it doesn't reach the
    // stream check below.
    ZEL_TRY(handle && handle->zoomed ? decodeZoomedRegion(*handle, planes, pitches, lineCount)
                                     : MOld_DecodeScanlines(handle, planes, pitches, firstLine, lineCount));
    // Decoders fill up what a cut photo lacks. Here the rest may well exist, and the caller may be about to replace it.
    return handle->stream && handle->stream->lostReads() ? kReadFailed : kOk;
}

/*
 * Converts rectangles of pixels by driving a line converter, post-processing, or the first
 * followed by the second. MCC_Init chooses the route from the two colour ids and records it only
 * by which handles it sets; the other calls branch on `lines` and `planned`. The setters reach the
 * line converter alone, so they answer kUnsupported where there is none. The chroma adjustment at
 * the end uses no conversion and works in place on the caller's planes.
 */
#include "imagelib/convert/convert.h"

#include <algorithm>

#include "imagelib/components/block.h"
#include "imagelib/components/properties.h"
#include "imagelib/convert/pool.h"
#include "imagelib/pixels/line_converter.h"
#include "imagelib/postprocess/mpp.h"
#include "platform/rect.h"

// One of the two engines; or both, where lines first become pixels that post-processing understands.
struct MCCRecord {
    // With `lines` alone, lines are converted straight into the destination; with `planned` alone,
    // post-processing gets the whole rectangle; with both, each line passes through `between`.
    // MCC_Init returns no record in which both are null.
    MLineConverter* lines = nullptr;
    MPPHandle planned = nullptr;  // the wrapper's
    MdPPWrapperHandle wrapper = nullptr;
    Block between;             // a line on its way from one to the other
    int32_t betweenBytes = 0;  // of its pixels

    // Also runs when MCC_Init gives up halfway, so either handle may still be null here. `planned`
    // isn't released separately, because it goes with the wrapper.
    ~MCCRecord() {
        MdUninitConvert(lines);
        MdPPWrapperDestroy(wrapper);
    }
};

namespace {

// The colours a line converter can have on either side, though usesLines turns kOldRgb444 away as
// a source. The ranges depend on the numeric order of the ids, so a new id placed inside one is
// accepted without further change.
bool isLineColor(uint32_t oldColorId) {
    return (oldColorId >= kOldRgb24 && oldColorId <= kOldBgr565) || oldColorId == kOldRgb444 ||
           oldColorId == kOldLuminance8 || (oldColorId >= kOldIndex1 && oldColorId <= kOldBgra32);
}

bool bringsPaletteOrGrey(uint32_t oldColorId) { return oldColorId >= kOldIndex1 && oldColorId <= kOldGrayAlpha16; }

// Whether a line converter does the whole job alone. A false answer leads to post-processing, with
// or without a line converter in front of it.
bool usesLines(uint32_t to, uint32_t from, bool preferPlanned) {
    // Equal ids go to post-processing as a plain pair, except for 8-bit grey.
    if (from == to) return from == kOldGray8;
    if (!isLineColor(from) || !isLineColor(to) || from == kOldRgb444) return false;
    const bool toAlpha = to == kOldRgba32 || to == kOldBgra32;
    // The preference only moves direct colours into 32 bits. kOldIndex1 into kOldBgra32 stays with
    // the line converter even when it is set.
    return !preferPlanned || !toAlpha || bringsPaletteOrGrey(from);
}

// Post-processing knows neither palettes nor PNG's grey, and no line converter writes every order of bytes. The colours
// that both speak, or 0 where one of them is enough.
uint32_t colorBetween(uint32_t to, uint32_t from) {
    // A colour between is needed only for a palette or grey source whose destination no line
    // converter writes. Such a destination also makes usesLines false, so a direct conversion and
    // a colour between never occur together.
    if (!isLineColor(from) || !bringsPaletteOrGrey(from) || isLineColor(to)) return 0;
    const uint32_t family = colorFamily(MdUtilsOldColorID2New(to));
    // Only a destination of the RGB family with alpha gets 32 bits between, to carry the alpha
    // across. Others, such as YUV, get 24.
    return family == kFamilyRgbAlpha ? kOldBgra32 : kOldBgr24;
}

Result plan(MCCRecord& conversion, ZMCMHandle manager, const MPPFormat& to, const MPPFormat& from, uint32_t alpha) {
    MPPParam param = {};
    param.alpha = alpha;
    return MdPPWrapperCreateEx(manager, &conversion.wrapper, &to, &from, &param, &conversion.planned);
}

Result processTwice(MCCRecord& conversion, uint8_t* const* destination, const __tag_rect& rect,
                    const int32_t* destinationPitches, const uint8_t* source, int32_t sourcePitch) {
    const int32_t width = widthOf(rect), bytes = width * conversion.betweenBytes;
    // One line is enough, because each is consumed before the next is converted: 100 pixels at 3
    // bytes take 300 bytes.
    if (!conversion.between.reserve(size_t(bytes))) return kNoMemory;
    const uint8_t* const between[3] = {conversion.between.data(), nullptr, nullptr};
    // Every line of the destination finds its source in the same place.
    constexpr int32_t kBetweenPitches[3] = {};
    for (int32_t y = 0; y < heightOf(rect); ++y) {
        MdConvertLine(source, conversion.between.data(), width, conversion.lines);
        const __tag_rect line = {0, y, width, y + 1};
        ZEL_TRY(MPProcess(conversion.planned, destination, &line, destinationPitches, between, kBetweenPitches));
        source += sourcePitch;
    }
    return kOk;
}

template <class Set, class... Values>
Result setLines(MCCHandle conversion, Set set, Values... values) {
    // A null conversion gets the same answer as one without a line converter. Whatever `set`
    // returns is dropped, so setters whose result matters don't come through here.
    if (!conversion || !conversion->lines) return kUnsupported;
    set(conversion->lines, values...);
    return kOk;
}

}  // namespace

MCCHandle MCC_Init(ZMCMHandle manager, const MCCParam* param, const __tag_rect* destinationRect,
                   const MPixel* destination, const __tag_rect* sourceRect, const MPixel* source, uint32_t yuvRangeSet,
                   uint32_t yuvRange, uint32_t preferPlanned) {
    if (!destinationRect || !destination || !sourceRect || !source) return nullptr;
    // Allocated with a null context rather than the manager's, so both places that destroy it must
    // pass null as well.
    MCCRecord* const made = makeIn<MCCRecord>(nullptr);
    if (!made) return nullptr;
    const uint32_t to = destination->colorId, from = source->colorId;
    const uint32_t between = colorBetween(to, from);
    made->betweenBytes = between == kOldBgra32 ? 4 : 3;
    const bool isDirect = usesLines(to, from, preferPlanned != 0);
    Result result = kOk;
    // The source id goes into the upper 16 bits and the target id into the lower. With a colour
    // between, that is the target: kOldIndex1 into a YUV id first becomes kOldBgr24, and the plan
    // below then runs from kOldBgr24 to YUV. If this fails, post-processing isn't tried instead.
    if (isDirect || between) result = MdInitConvert(from << 16 | (between ? between : to), &made->lines);
    if (!isDirect && result == kOk) {
        const auto format = [&](uint32_t oldColorId, const __tag_rect& size) {
            uint32_t colorId = MdUtilsOldColorID2New(oldColorId);
            // The range replaces the one in the id only for YUV colours, so the RGB side of a pair
            // keeps its id.
            if (yuvRangeSet && colorFamily(colorId) == kFamilyYuv) colorId = withYuvRange(colorId, yuvRange);
            return MPPFormat{colorId, size.right, size.bottom, nullptr};
        };
        result = plan(*made, manager, format(to, *destinationRect), format(between ? between : from, *sourceRect),
                      param ? param->alpha : 255);
    }
    if (result == kOk) return made;
    destroyIn(nullptr, made);
    return nullptr;
}

void MCC_Release(MCCHandle conversion) { destroyIn(nullptr, conversion); }

Result MCC_Process(MCCHandle conversion, uint8_t* const* destination, const __tag_rect* rect,
                   const int32_t* destinationPitches, const __tag_rect*, const uint8_t* const* source,
                   const int32_t* sourcePitches) {
    if (!conversion || !destination || !rect || !destinationPitches || !source || !sourcePitches) return kBadArgument;
    // The order of these two checks matters: without lines only post-processing is left, and with
    // lines a plan means that the two are chained.
    if (!conversion->lines)
        return MPProcess(conversion->planned, destination, rect, destinationPitches, source, sourcePitches);
    // The first plane is enough, since palette and grey sources, the only ones that take this
    // route, have no others.
    if (conversion->planned)
        return processTwice(*conversion, destination, *rect, destinationPitches, source[0], sourcePitches[0]);
    const uint8_t* from = source[0];
    uint8_t* to = destination[0];
    // The rectangle only supplies the number of lines and the width; its top moves neither
    // pointer.
    for (int32_t y = rect->top; y < rect->bottom; ++y) {
        MdConvertLine(from, to, widthOf(*rect), conversion->lines);
        from += sourcePitches[0];
        to += destinationPitches[0];
    }
    return kOk;
}

Result MCC_Process_ICO(MCCHandle conversion, uint8_t* const* destination, const __tag_rect* rect,
                       const int32_t* destinationPitches, const __tag_rect*, const uint8_t* const* source,
                       const int32_t* sourcePitches, const uint8_t* const* mask, const int32_t* maskPitches) {
    // Masks are understood by line converters only, so a conversion without one is refused as a
    // bad argument, not as kUnsupported.
    if (!conversion || !conversion->lines || !destination || !rect || !destinationPitches || !source ||
        !sourcePitches || !mask || !maskPitches)
        return kBadArgument;
    const uint8_t* from = source[0];
    const uint8_t* hidden = mask[0];
    uint8_t* to = destination[0];
    for (int32_t y = rect->top; y < rect->bottom; ++y) {
        MdConvertLine_ICO(from, hidden, to, widthOf(*rect), conversion->lines);
        from += sourcePitches[0];
        // The mask has its own pitch and advances in step with the picture, one mask line for each
        // line of pixels.
        hidden += maskPitches[0];
        to += destinationPitches[0];
    }
    return kOk;
}

Result MCC_Align(MCCHandle conversion, __tag_rect* source, __tag_rect* destination) {
    if (!conversion) return kBadArgument;
    // Refuses the chained route too, although that has a plan. Past this check `planned` is set,
    // because MCC_Init returns no record without an engine.
    if (conversion->lines) return kUnsupported;
    // MPPAlign takes the destination first, the reverse of this function's own order.
    return MPPAlign(conversion->planned, destination, source);
}

Result MCC_SetPalette(MCCHandle conversion, const uint8_t* source, const uint8_t* destination) {
    if (!conversion || !conversion->lines) return kUnsupported;
    // Called directly and not through setLines, so that its result reaches the caller.
    return MdSetPallette(conversion->lines, source, destination);
}

Result MCC_SetTransColor(MCCHandle conversion, uint8_t color) { return setLines(conversion, MdSetTransColor, color); }

Result MCC_SetBackGroundColor(MCCHandle conversion, uint32_t color) {
    return setLines(conversion, MdSetBackGroundColor, color);
}

Result MCC_SetbTransColorGif(MCCHandle conversion, uint32_t on) {
    return setLines(conversion, MdSetbTransColorGif, on);
}

Result MCC_SetbTransColorPng(MCCHandle conversion, uint32_t on) {
    return setLines(conversion, MdSetbTransColorPng, on);
}

Result MCC_SetdwTransColorGif(MCCHandle conversion, uint32_t index) {
    return setLines(conversion, MdSetdwTransColorGif, index);
}

Result MCC_SetbSupportTransparency(MCCHandle conversion, uint32_t on) {
    return setLines(conversion, MdSetbSupportTransparency, on);
}

Result MCC_SetAlpha(MCCHandle conversion, uint32_t on, uint32_t alpha) {
    return setLines(conversion, MdSetAlpha, on, alpha);
}

Result MCC_SetbTransColorICO(MCCHandle conversion, uint32_t on) {
    return setLines(conversion, MdSetbICOTransColor, on);
}

Result MCC_SetFillMode(MCCHandle conversion, uint32_t mode) {
    // What an earlier pass has drawn is out of reach behind a line between.
    if (!conversion || !conversion->lines || conversion->planned) return kUnsupported;
    return MdSetFillMode(conversion->lines, mode);
}

Result s_YUVAdjustWithTable(uint8_t* const* planes, const int32_t* pitches, int32_t width, int32_t lines,
                            uint32_t colorId, const MChromaTable* tableU, const MChromaTable* tableV,
                            int32_t horizontal, int32_t vertical) {
    if (!planes || !pitches) return kBadArgument;
    // Ids that differ only in the bits of kYuvBt601Full count as the same layout.
    const uint32_t layout = colorId & ~kYuvBt601Full;
    const bool adjustable = layout == kColorYuvPlanar11 || layout == kColorYuvPlanar12 || layout == kColorYuvPlanar21 ||
                            layout == kColorYuvPlanar22;
    // Other layouts are left untouched and still answer kOk. The lower limits also guard the loops
    // below: a horizontal step of 0 would divide by zero, and a vertical step of 0 would never
    // end.
    if (!adjustable || horizontal < 1 || vertical < 1) return kOk;
    const MChromaTable* const tables[] = {tableU, tableV};
    for (int plane = 1; plane <= 2; ++plane) {
        const MChromaTable* const table = tables[plane - 1];
        if (!table) continue;
        const uint8_t* luma = planes[0];
        uint8_t* chroma = planes[plane];
        for (int32_t y = 0; y < lines; y += vertical) {
            // Each chroma sample looks up its offset by the luma at the same place. With steps of
            // 2 and 2, a width of 6 gives 3 samples, beside luma 0, 2 and 4. The sum is clamped
            // before it is narrowed, so 250 + 10 becomes 255 instead of wrapping to 4.
            for (int32_t x = 0; x < width / horizontal; ++x)
                chroma[x] = static_cast<uint8_t>(std::clamp(chroma[x] + table->offset[luma[x * horizontal]], 0, 255));
            // Luma skips as many lines as one chroma line covers. Widening the pitch first keeps
            // the product from overflowing 32 bits.
            luma += static_cast<ptrdiff_t>(pitches[0]) * vertical;
            chroma += pitches[plane];
        }
    }
    return kOk;
}

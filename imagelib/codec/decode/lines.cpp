/*
 * Delivers lines of JPEGs and bitmaps in the size, region, turn and colour set on the handle. The
 * decoder first shrinks as far as it can by itself; then the lines are either decoded straight
 * into the caller's planes or pass through a cache and a conversion. Decoder and cache stay with
 * the handle for later calls.
 */
#include <algorithm>
#include <new>

#include "imagelib/codec/decode/kept_pixels.h"
#include "imagelib/codec/handles.h"
#include "imagelib/codec/reader/delivery.h"

namespace {

Result scale(const MIDecRecord& handle, RegionDecoder& decoder, __tag_size asked) {
    // A host's decoder makes any size itself.
    if (handle.componentId == kExternalDecoder) return decoder.scaleTo(asked);
    // The larger ratio decides, so neither side falls below what was asked. For 1600 by 1200 shown
    // at 400 by 150 it is 0.25, which allows a reduction by 4 but not by 8.
    const double ratio = std::max(double(asked.cx) / handle.imageSize.cx, double(asked.cy) / handle.imageSize.cy);
    const bool reduces = handle.fileFormat == kFormatJpeg && asked.cx >= 16 && asked.cy >= 16;
    return decoder.reduce(reduces ? decoder.reductionFor([&](int32_t r) { return ratio <= 1.0 / r; }) : 1);
}

}  // namespace

Result decodeDirectLines(MIDecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t firstLine,
                         int32_t lineCount) {
    if (!planes || !pitches || !planes[0]) return kBadArgument;
    const __tag_size output = handle.outputSize;
    const __tag_rect region = handle.outputRegion;
    if (isEmpty(region) || !contains({0, 0, output.cx, output.cy}, region)) return kNotReady;
    if (!handle.kept) {
        handle.kept.reset(new (std::nothrow) KeptPixels(handle.context));
        if (!handle.kept) return kNoMemory;
        if (const Result result = handle.kept->decoder.open(handle.component, true)) {
            // Dropped again, so that the next call tries to open anew.
            handle.kept.reset();
            return result;
        }
    }
    RegionDecoder& decoder = handle.kept->decoder;

    Look look;
    look.turn = turnOf(handle.rotation, handle.flip);
    // Scaling comes before turning, so a quarter turn swaps the sides asked of the decoder.
    const __tag_size asked = swapsAxes(look.turn) ? __tag_size{output.cy, output.cx} : output;
    ZEL_TRY(scale(handle, decoder, asked));
    look.from = decoder.layout();
    look.from.colorId = handle.sourceColor;
    ZEL_TRY(PlaneLayout::of(handle.outputColor, &look.to));
    look.source = decoder.bounds();
    look.size = output;
    look.alpha = handle.alphaSet ? handle.alpha : 255;
    look.isCopy = !look.turn && handle.outputColor == handle.sourceColor && decoder.size() == output;

    __tag_rect band = region;
    if (lineCount != heightOf(region)) {
        band.top = static_cast<int32_t>(std::clamp<int64_t>(int64_t{region.top} + firstLine, 0, region.bottom));
        band.bottom = static_cast<int32_t>(std::min<int64_t>(int64_t{band.top} + lineCount, region.bottom));
    }
    if (isEmpty(band)) return kOk;

    const Planes target = planesOf(look.to, planes, pitches);
    if (look.isCopy && band == decoder.bounds() && !handle.kept->cache.has(decoder, band)) {
        const Result result = decodeStraight(decoder, band, target);
        // Only kUnsupported falls through to the slower way; other errors are final.
        if (result != kUnsupported) return result;
    }
    Conversion conversion;
    if (!look.isCopy) {
        handle.resample = resampleFor(handle.resample, output, decoder.size());
        look.resample = handle.resample;
        ZEL_TRY(conversion.plan(handle.manager, look));
    }
    DecodedSource source(decoder, handle.kept->cache);
    return deliver(look, conversion, source, band, target);
}

/*
 * Decodes a rectangle of the output picture into the caller's planes, scaled and in the target
 * colour. decodeZoomedRegion clips the rectangle, lets the decoder do part of the scaling and puts
 * the rest into a Look, which decodeBands works off either straight into the target or band by
 * band. Decoder and cache stay in the handle's kept pixels from call to call. Once decoding was
 * tried, the component's region and output size are set anew, whatever the result.
 */
#include <algorithm>
#include <new>

#include "imagelib/codec/decode/kept_pixels.h"
#include "imagelib/codec/handles.h"
#include "imagelib/codec/reader/delivery.h"

namespace {

// Decoded lines on their way through the conversion.
constexpr int64_t kBandBytes = 128 << 10;

// Lines of the output for which the decoded ones stay within the limit.
int32_t bandHeight(const PlaneLayout& layout, __tag_size decoded, __tag_size output) {
    // The more the picture still has to shrink, the more decoded lines a band needs: from 800
    // decoded lines to 400 of output, 16 lines need 32. At 6000 bytes a line that's 192000, over
    // the limit of 131072, so 8 lines with 96000 bytes win. If even 2 are too many the answer is
    // 1, so that the loop over the bands still advances.
    for (const int32_t lines : {16, 8, 4, 2}) {
        const int64_t sourceLines = int64_t{decoded.cy} * lines / output.cy;
        int64_t bytes = 0;
        for (int i = 0; i < layout.planes; ++i) bytes += layout.lineBytes(i, decoded.cx) * layout.lines(i, sourceLines);
        if (bytes <= kBandBytes) return lines;
    }
    return 1;
}

// Leaves the component at full size, as its other users expect it.
void s_ResetZoomScale(MCodecRecord& handle) {
    __tag_size size = {std::min(handle.imageSize.cx, 16), std::min(handle.imageSize.cy, 16)};
    __tag_rect region = {0, 0, size.cx, size.cy};
    const MDecoderTable& table = decoderTable(handle.component);
    table.SetProp(handle.component, kPropRegion, &region, sizeof region);
    table.SetProp(handle.component, kPropOutputSize, &size, sizeof size);
}

// While a region is decoded in several bands, the component would report each as a whole. So its callback is taken away
// and called here.
class BandProgress {
public:
    BandProgress(MComponentHandle component, bool severalBands) : m_component(component) {
        const MDecoderTable& table = decoderTable(component);
        if (!severalBands) return;
        // A failed query may leave anything in the record, so it's cleared. An empty function then
        // means that there is nothing to call and nothing to put back.
        if (table.GetProp(component, kPropProgress, &m_progress, sizeof m_progress) != kOk) m_progress = {};
        MProgress none = {};
        if (m_progress.function) table.SetProp(component, kPropProgress, &none, sizeof none);
    }
    ~BandProgress() {
        if (m_progress.function)
            decoderTable(m_component).SetProp(m_component, kPropProgress, &m_progress, sizeof m_progress);
    }
    BandProgress(const BandProgress&) = delete;
    BandProgress& operator=(const BandProgress&) = delete;

    Result report(int64_t lines, int64_t all) {
        if (!m_progress.function) return kOk;
        // The callback's answer becomes the result, so anything but kOk ends the loop in
        // decodeBands. After 16 of 40 lines it's told 40 percent.
        return static_cast<Result>(m_progress.function(static_cast<int32_t>(lines * 100 / all), m_progress.user));
    }

private:
    MComponentHandle m_component;
    MProgress m_progress = {};
};

bool isNearest565(const MCodecRecord& handle, const Look& look) {
    const bool to565 = look.to.colorId == kColorRgb565 || look.to.colorId == kColorBgr565;
    return handle.nearest565 && to565 && look.from.planes == 3 && look.from.horizontal <= 2 && look.from.vertical <= 2;
}

Result decodeBands(MCodecRecord& handle, const Look& look, const __tag_rect& region, const Planes& target) {
    KeptPixels& kept = *handle.kept;
    // Tried only when neither colour nor size changes and the cache lacks the region. A failure
    // here isn't final: the bands below fill the same target again from its first line.
    if (look.isCopy && !kept.cache.has(kept.decoder, region) && decodeStraight(kept.decoder, region, target) == kOk)
        return kOk;
    Conversion conversion;
    if (!look.isCopy) ZEL_TRY(conversion.plan(handle.manager, look));
    DecodedSource source(kept.decoder, kept.cache);
    // A chroma sample never belongs to two bands.
    const int32_t lines = std::max(bandHeight(look.from, kept.decoder.size(), look.size), look.to.vertical);
    // With a single band the component reports by itself and this object stays idle. Otherwise its
    // destructor gives the callback back, on the early returns below too.
    BandProgress progress(handle.component, lines < heightOf(region));
    // With 16 lines a band, a region from 10 to 50 is done as 10 to 26, 26 to 42 and 42 to 50.
    for (__tag_rect band = region; band.top < region.bottom; band.top = band.bottom) {
        band.bottom = std::min(band.top + lines, region.bottom);
        const Planes planes = target.at(look.to, 0, band.top - region.top);
        ZEL_TRY(deliver(look, conversion, source, band, planes));
        ZEL_TRY(progress.report(band.bottom - region.top, heightOf(region)));
    }
    return kOk;
}

}  // namespace

Result decodeZoomedRegion(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t* lineCount) {
    if (!planes || !pitches || !planes[0] || !lineCount) return kBadArgument;
    const __tag_size image = handle.imageSize;
    const __tag_size output = handle.outputSize.cx > 0 && handle.outputSize.cy > 0 ? handle.outputSize : image;
    __tag_rect region = handle.outputRegion;
    region.right = std::min(region.right, output.cx);
    region.bottom = std::min(region.bottom, output.cy);
    // Clipping can leave nothing of a region that starts beyond the output, and that is refused as
    // well.
    if (region.left < 0 || region.top < 0 || isEmpty(region)) return kBadArgument;
    if (!handle.kept) {
        handle.kept.reset(new (std::nothrow) KeptPixels(handle.context));
        if (!handle.kept) return kNoMemory;
    }
    KeptPixels& kept = *handle.kept;
    ZEL_TRY(kept.decoder.open(handle.component));
    kept.decoder.adjustChroma(handle.chromaU.get(), handle.chromaV.get());

    // The reduction is that of the whole picture, so that strips fit together.
    const double ratio = std::max(double(output.cx) / image.cx, double(output.cy) / image.cy);
    const bool reduces = image.cx >= 16 && image.cy >= 16;
    // The larger ratio decides, so that neither side is reduced further than the output allows.
    // From 4000 x 3000 to 1000 x 600 the ratios are 0.25 and 0.2: a reduction of 4 passes, one of
    // 8 doesn't.
    const int32_t reduction = reduces ? kept.decoder.reductionFor([&](int32_t r) { return ratio <= 1.0 / r; }) : 1;
    // The result is kept and not returned at once, because the steps at the end must run after a
    // failure too.
    Result result = kept.decoder.reduce(reduction);

    Look look;
    look.from = look.to = kept.decoder.layout();
    // Only the id changes here, while planes and subsampling stay those of the decoder. A target
    // colour replaces the whole layout.
    if (handle.source.colorId) look.from.colorId = handle.source.colorId;
    if (handle.target.colorId) look.to = handle.target;
    look.source = kept.decoder.bounds();
    look.size = output;
    look.alpha = handle.alphaSet ? handle.alpha : 255;
    look.isCopy = look.to.colorId == look.from.colorId && kept.decoder.size() == output;
    look.resample = resampleFor(handle.resample, output, kept.decoder.size());
    if (isNearest565(handle, look)) {
        look.resample = kResampleNearest;
        look.dither = 1;
    }

    if (result == kOk) result = decodeBands(handle, look, region, planesOf(look.to, planes, pitches));
    // Moved chroma belongs to tables that may be others next time.
    if (handle.chromaU || handle.chromaV) kept.cache.drop();
    s_ResetZoomScale(handle);
    if (result == kOk) *lineCount = heightOf(region);
    return result;
}

/*
 * Paints a container's layer, padding and mask onto a canvas, in bands so that scratch memory
 * stays small. The canvas is first cut to what can change, then one of three ways is chosen: over
 * padding, under a mask, or straight through. Each takes its colours from LayerColors, which must
 * be prepared for that cut canvas first.
 */
#include "render/composition.h"

namespace DozezUveraEngine {
namespace {

// Lends the layer's colours in the canvas's order of bytes, band by band.
class LayerColors {
public:
    // The band stays empty when the byte orders agree or there are no colours; in() then lends the
    // source itself.
    Result prepare(const Patch& colors, const Patch& canvas) {
        m_colors = colors;
        return !colors || colors.colorId == canvas.colorId ? kOk : m_band.allocateBand(canvas.colorId, canvas.place);
    }
    // Overwrites the scratch band, so a lent patch holds only until the next call.
    Patch in(const __tag_rect& band) const {
        if (!m_band) return m_colors.part(band);
        convert(m_band.over(band), m_colors);
        return m_band.over(band).part(m_colors.place);
    }

private:
    Patch m_colors;
    OwnedPatch m_band;
};

Result paintOnPadding(const CGlobalContext& context, const Patch& canvas, const Content& content,
                      const LayerColors& colors) {
    OwnedPatch padded;
    ZEL_TRY(padded.allocateBand(canvas.colorId, canvas.place));
    return forEachBand(canvas.place, [&](const __tag_rect& band) {
        // The layer is mixed with the padding first, so that the mask and the container's opacity
        // act on both together.
        ZEL_TRY(fill(context.components(), padded.over(band), *content.padding));
        merge(context.mergeEngine(), padded.over(band), colors.in(band), content.layer.coverage, content.layerOpacity);
        merge(context.mergeEngine(), canvas, padded.over(band), content.mask.value_or(Patch{}), content.opacity);
        return kOk;
    });
}

Result paintUnderMask(const CGlobalContext& context, const Patch& canvas, const Content& content,
                      const LayerColors& colors) {
    OwnedPatch coverage;
    ZEL_TRY(coverage.allocateBand(kColorCoverage, canvas.place));
    return forEachBand(canvas.place, [&](const __tag_rect& band) {
        // Multiplied in a copy, which leaves the prepared coverage as it was.
        convert(coverage.over(band), content.layer.coverage);
        multiplyCoverage(context.mergeEngine(), coverage.over(band), *content.mask, content.layerOpacity);
        merge(context.mergeEngine(), canvas, colors.in(band), coverage.over(band), content.opacity);
        return kOk;
    });
}

Result paintUncut(const CGlobalContext& context, const Patch& canvas, const Content& content,
                  const LayerColors& colors) {
    return forEachBand(canvas.place, [&](const __tag_rect& band) {
        // Cut towards 0: 200 and 100 give 78.
        merge(context.mergeEngine(), canvas, colors.in(band), content.layer.coverage,
              content.opacity * content.layerOpacity / 255);
        return kOk;
    });
}

}  // namespace

Result paint(const CGlobalContext& context, const Patch& canvas, const Content& content) {
    Patch painted = content.mask ? canvas.part(content.mask->place) : canvas;
    // Padding also shows beside the layer, so only without it may the layer's place cut the
    // canvas.
    if (!content.padding) painted = painted.part(content.layer.colors.place);
    if (!painted) return kOk;
    LayerColors colors;
    ZEL_TRY(colors.prepare(content.layer.colors, painted));
    // Padding is asked first because its way handles a mask too.
    const auto paintIt = content.padding ? paintOnPadding : content.mask ? paintUnderMask : paintUncut;
    return paintIt(context, painted, content, colors);
}

}  // namespace DozezUveraEngine

/*
 * Decodes encoded blocks again at a chosen scale into planes of the caller's. setPreviewScale
 * needs the quantisation tables in place and comes before setPreviewPlanes, which keeps nothing
 * without a scale. SampleMcus then calls previewBlock for each block, and endPreviewBand moves the
 * rows on behind a band.
 */
#include "imagelib/jpeg/encoder/state.h"

namespace jpeg {

void setPreviewScale(JpgEncState& state, int scale) {
    state.preview.scale = scale;
    if (scale < 0) return;
    for (int i = 0; i < 4; ++i) setDequantTable(state.preview.dequant[i], state.quant[i], scale);
}

JpgResult setPreviewPlanes(JpgEncState& state, const JpgPlaneSet& set) {
    if (state.preview.scale < 0) return kJpgOk;
    if (state.format->kind != kJpgMcuSamples) return kJpgUnsupported;
    if (!set.planes || !set.pitches) return kJpgBadArgument;
    const int planeCount = state.format->packed ? 1 : state.layout.componentCount;
    for (int i = 0; i < planeCount; ++i)
        if (!set.planes[i]) return kJpgBadArgument;
    for (int i = 0; i < state.layout.componentCount; ++i)
        state.preview.planes[i] = viewOf(*state.format, state.layout, i, set.planes, set.pitches, 0);
    return kJpgOk;
}

void previewBlock(JpgEncState& state, int component, int32_t x, int32_t y, int16_t* block, int last) {
    const Preview& preview = state.preview;
    const PlaneView& plane = preview.planes[component];
    if (!plane.start) return;
    uint8_t samples[64];
    const int table = state.layout.components[component].quantTable, side = 8 >> preview.scale;
    inverseDcts().scale[preview.scale](samples, 8, block, preview.dequant[table], last);
    // x and y count full-size samples from the band's start: at scale 2, y 24 lies 6 rows below
    // what earlier bands wrote.
    uint8_t* to = plane.start + plane.pitch * (preview.rows[component] + (y >> preview.scale)) +
                  ptrdiff_t{plane.step} * (x >> preview.scale);
    for (int v = 0; v < side; ++v, to += plane.pitch)
        for (int h = 0; h < side; ++h) {
            to[plane.step * h] = samples[8 * v + h];
            // Here one row of the view stands for two lines, half a pitch apart.
            if (plane.twice) to[plane.pitch / 2 + plane.step * h] = samples[8 * v + h];
        }
}

void endPreviewBand(JpgEncState& state, int32_t lines) {
    const Layout& layout = state.layout;
    // At scale 1, 64 lines give 32 rows, or 16 for a component with v 1 of vMax 2.
    for (int i = 0; i < layout.componentCount; ++i)
        state.preview.rows[i] += (lines >> state.preview.scale) * layout.components[i].v / layout.vMax;
}

}  // namespace jpeg

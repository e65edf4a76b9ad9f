// Effects that draw, paint and rearrange a photo of 12 megapixels, creation included, beside libvips on one thread.

#include <vector>

#include "bench/beside_vips/effects.h"

using vips::VImage;

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;
    // Three bytes for each pixel, as the one colour used here needs.
    std::vector<uint8_t> from = photo(3), to = photo(3);
    const VImage image = imageOf(from);
    const auto run = [&](const SampleRecord& record) { change({record}, kColorRgb24, to, from); };
    // Serves as the peer of despeckle and also as the common measure for the effects shown without
    // a limit.
    const auto convolved = [&] { convolve(image); };
    // Takes the peer as a function, so that its work is done inside the timing and once for each
    // run.
    const auto compare = [&](const char* work, const SampleRecord& record, const char* peer, const auto& theirs,
                             double limit) {
        report(work, peer,
               bestOf(
                   7, [&] { run(record); }, theirs),
               limit);
    };
    // This record gives no parameters, only the effect.
    compare("despeckle", {kEffectDespeckle}, "vips_conv", convolved, 0.35);
    compare(
        "edge sketch, grey", sample(kEffectEdgeSketch, MIPSketchParam{20, 1}), "vips_sobel",
        [&] { compute(image.sobel()); }, 0.3);
    compare(
        "mirror", {kEffectMirror}, "vips_flip", [&] { compute(image.flip(VIPS_DIRECTION_HORIZONTAL)); }, 0.5);
    // The peer averages each square of 20 x 20 pixels into one and then repeats that pixel, which
    // gives the same kind of blocks: 4000 pixels across become 200 and then 4000 again.
    compare(
        "mosaic 20", sample(kEffectMosaic, MIPMosaicParam{20}), "vips_shrink, vips_zoom",
        [&] { compute(image.shrink(20, 20).zoom(20, 20)); }, 0.2);

    // For effects without a close match in libvips. The convolution only gives a scale to read the
    // times by, so there is no limit, and three runs are enough.
    const auto show = [&](const char* work, const SampleRecord& record) {
        report(work, "vips_conv",
               bestOf(
                   3, [&] { run(record); }, convolved),
               kNoLimit);
    };
    // Differs from the grey sketch above in the second parameter alone.
    show("edge sketch, colours", sample(kEffectEdgeSketch, MIPSketchParam{20, 0}));
    show("emboss", sample(kEffectEmboss, MIPEmbossParam{3, 0}));
    show("new emboss, depth 16", sample(kEffectNewEmboss, MIPNewEmbossParam{16}));
    show("oil paint, brush 7", sample(kEffectOilPaint, MIPOilPaintParam{7}));
    // The same effect as the line before with a larger brush, to show how the time grows with it.
    show("oil paint, brush 50", sample(kEffectOilPaint, MIPOilPaintParam{50}));
    show("watercolour", {kEffectWatercolor});
    show("highlight glow", {kEffectHighlightGlow});
    show("block mosaic 20", sample(kEffectBlockMosaic, MIPMosaicParam{20}));
    show("jitter 10", sample(kEffectJitter, MIPJitterParam{10}));
    show("four-colour poster", sample(kEffectFourColorPoster, MIPPosterParam{0, 100}));
    vips_shutdown();
}

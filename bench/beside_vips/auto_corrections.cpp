// Measuring photos beside libvips' histogram, on one thread.

#include <vector>

#include "bench/beside_vips/vips.h"
#include "imagelib/effects/auto/auto.h"
#include "imagelib/pixels/color_id.h"

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;
    std::vector<uint8_t> bytes = landscape();
    // Describes the bytes without a copy, in rows of three bytes for each pixel with no padding.
    // Both libraries thus read the same memory.
    const MBITMAP photo = {kColorRgb24, kWidth, kHeight, {kWidth * 3, 0, 0}, {bytes.data(), nullptr, nullptr}};

    // The width is handed on so that the histogram has a use; nothing else here needs it.
    const auto peer = [&] {
        const auto histogram = imageOf(bytes).hist_find();
        keep(histogram.width());
    };
    std::vector<uint32_t> bins(1024);
    int32_t brightness = 0;
    report("histograms of 12 megapixels", "vips_hist_find",
           bestOf(
               15, [&] { MIP_GetHistogram(&photo, kEffectStretchChannels, bins.data()); }, peer),
           0.9);
    report("luma histogram of 12 megapixels", "vips_hist_find",
           bestOf(
               15, [&] { GetAutoBrightnessPara_565(&photo, &brightness); }, peer),
           0.9);
    // Switches on eight requests in a structure that starts as zeros. Both structures are made
    // anew for each run, so nothing carries over from the one before.
    const auto fix = [&] {
        MIPAutoFixParam request = {};
        MIPAutoFixResult result = {};
        request.levelsFlag = request.balanceFlag = request.saturationFlag = request.brightnessFlag = 1;
        request.contrastFlag = request.sharpnessFlag = request.shadows = request.highlights = 1;
        MIP_GetAutoFixPara(&photo, &request, &result);
    };
    // The peer is still a single histogram, while this analysis answers eight requests at once;
    // hence the much wider limit than for the two histograms above.
    report("auto-fix analysis of 12 megapixels", "vips_hist_find", bestOf(5, fix, peer), 15);
    vips_shutdown();
}

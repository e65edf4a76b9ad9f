// Corrections of a photo of 12 megapixels beside the same steps of libvips, on one thread.

#include <vector>

#include "bench/beside_vips/vips.h"
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/components/manager.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

int main(int, char** arguments) {
    using vips::VImage;
    if (!beginVips(arguments[0])) return 1;

    std::vector<uint8_t> from(size_t{kWidth} * kHeight * 3), to(from.size());
    // Sky above, and a textured ground.
    for (size_t i = 0; i < from.size(); ++i)
        from[i] =
            static_cast<uint8_t>(i < from.size() / 2 ? 150 + i % 3 * 20 + i / 900000 : i * 7 % 61 + i / 977 % 130);
    const MBITMAP photo = {kColorRgb24, kWidth, kHeight, {kWidth * 3, 0, 0}, {from.data(), nullptr, nullptr}};
    MBITMAP corrected = photo;
    corrected.plane[0] = to.data();

    const VImage image = VImage::new_from_memory(from.data(), from.size(), kWidth, kHeight, 3, VIPS_FORMAT_UCHAR);
    std::vector<uint8_t> values(768);
    for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<uint8_t>(i / 3);
    const VImage table = VImage::new_from_memory(values.data(), values.size(), 256, 1, 3, VIPS_FORMAT_UCHAR);
    const VImage matrix = VImage::new_matrixv(3, 3, 0.9, 0.1, 0.0, 0.05, 0.9, 0.05, 0.0, 0.2, 1.3);
    const auto histogramAndTable = [&] {
        keep(image.hist_find().width());
        compute(image.maplut(table));
    };
    const auto recombine = [&] { compute(image.recomb(matrix).cast(VIPS_FORMAT_UCHAR)); };
    const auto lookUp = [&] { compute(image.maplut(table)); };

    ZMCMHandle const manager = MdUtils_CreateZMCM();
    MIPWhiteBalanceParam light = {kWhiteBalanceMeasured, 3550, 11};
    MIPDynamicLightingParam lighting = {};
    for (int i = 0; i < 256; ++i) lighting.curve[i] = static_cast<uint8_t>(255 - (255 - i) * (255 - i) / 255);
    const auto apply = [&](MIPEffect effect) {
        const MIPEffectList list = {&effect, 1, 0};
        MIPHandle handle = nullptr;
        if (MIPCreate(&photo, &photo, &list, &handle) != kOk) std::abort();
        const MIPPlanes source = {{from.data()}, {kWidth * 3}}, target = {{to.data()}, {kWidth * 3}};
        MIPProcess(handle, &target, &source, nullptr);
        MIPDestroy(handle);
    };

    constexpr int kRuns = 15;
    const auto enhance = [&] { MdUtilsAutoEnhance(manager, &photo, &corrected); };
    const auto balance = [&] { apply({kEffectWhiteBalance, &light, sizeof light}); };
    const auto lightUp = [&] { apply({kEffectDynamicLighting, &lighting, sizeof lighting}); };
    report("enhancing 12 megapixels", "hist_find and maplut", bestOf(kRuns, enhance, histogramAndTable), 0.9);
    report("white balance of 12 megapixels", "recomb and cast", bestOf(kRuns, balance, recombine), 0.6);
    report("dynamic lighting of 12 megapixels", "maplut", bestOf(kRuns, lightUp, lookUp), 10);
    MdUtils_DestroyZMCM();
    vips_shutdown();
}

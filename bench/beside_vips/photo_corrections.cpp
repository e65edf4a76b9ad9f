// Corrections of a photo of 12 megapixels beside the same steps of libvips, on one thread.

#include <vector>

#include "bench/beside_vips/effects.h"
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/components/manager.h"

int main(int, char** arguments) {
    using vips::VImage;
    if (!beginVips(arguments[0])) return 1;

    std::vector<uint8_t> from = landscape(), to(from.size());
    const MBITMAP photo = {kColorRgb24, kWidth, kHeight, {kWidth * 3, 0, 0}, {from.data(), nullptr, nullptr}};
    // Copies the description, so format, size and pitch agree, and then points it to the other
    // buffer. The source thus stays unchanged from run to run.
    MBITMAP corrected = photo;
    corrected.plane[0] = to.data();

    const VImage image = imageOf(from);
    std::vector<uint8_t> values(768);
    // Each level maps to itself: entries 30 to 32 hold 10. A look-up costs the same whatever the
    // table holds.
    for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<uint8_t>(i / 3);
    const VImage table = VImage::new_from_memory(values.data(), values.size(), 256, 1, 3, VIPS_FORMAT_UCHAR);
    // Each row makes one channel of the result: (100, 200, 50) becomes (110, 187.5, 105).
    const VImage matrix = VImage::new_matrixv(3, 3, 0.9, 0.1, 0.0, 0.05, 0.9, 0.05, 0.0, 0.2, 1.3);
    const auto histogramAndTable = [&] {
        keep(image.hist_find().width());
        compute(image.maplut(table));
    };
    // The recombination gives floats, and blue can reach 1.5 times 255, so the cast back to bytes
    // belongs to the work.
    const auto recombine = [&] { compute(image.recomb(matrix).cast(VIPS_FORMAT_UCHAR)); };
    const auto lookUp = [&] { compute(image.maplut(table)); };

    // Needed by the enhancing alone. It is made once, outside the timing, and must last until
    // those runs are over.
    ZMCMHandle const manager = MdUtils_CreateZMCM();
    const MIPWhiteBalanceParam light = {kWhiteBalanceMeasured, 3550, 11};
    MIPDynamicLightingParam lighting = {};
    // Lifts the middle and keeps both ends: 0 stays 0, 128 becomes 255 - 16129 / 255 = 192, and
    // 255 stays 255.
    for (int i = 0; i < 256; ++i) lighting.curve[i] = static_cast<uint8_t>(255 - (255 - i) * (255 - i) / 255);

    constexpr int kRuns = 15;
    const auto enhance = [&] { MdUtilsAutoEnhance(manager, &photo, &corrected); };
    // Unlike the enhancing, this and the lighting make and destroy a handle in each run, and that
    // time counts.
    const auto balance = [&] { change({sample(kEffectWhiteBalance, light)}, kColorRgb24, to, from); };
    const auto lightUp = [&] { change({sample(kEffectDynamicLighting, lighting)}, kColorRgb24, to, from); };
    report("enhancing 12 megapixels", "hist_find and maplut", bestOf(kRuns, enhance, histogramAndTable), 0.9);
    report("white balance of 12 megapixels", "recomb and cast", bestOf(kRuns, balance, recombine), 0.6);
    report("dynamic lighting of 12 megapixels", "maplut", bestOf(kRuns, lightUp, lookUp), 10);
    MdUtils_DestroyZMCM();
    vips_shutdown();
}

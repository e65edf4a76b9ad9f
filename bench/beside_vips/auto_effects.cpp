// Effects that apply measured corrections beside libvips, on one thread.

#include <vector>

#include "bench/beside_vips/effects.h"
#include "imagelib/effects/corrections/test_samples.h"

int main(int, char** arguments) {
    if (!beginVips(arguments[0])) return 1;

    std::vector<uint8_t> bytes(size_t{kWidth} * kHeight * 3), result(bytes.size());
    // Sky above, and a textured ground, both noisy.
    uint32_t noise = 1;
    // The noise starts from a fixed number, so each start of the program measures the same
    // picture. Its upper four bits add 0 to 15. The sky has levels 130, 150 and 170 for the three
    // channels, and the ground at most 60 + 129, so no sum passes 204 and the cast loses nothing.
    for (size_t i = 0; i < bytes.size(); ++i) {
        noise = noise * 1664525 + 1013904223;
        const size_t level = i < bytes.size() / 2 ? 130 + i % 3 * 20 : i / 97 % 61 + i / 977 % 130;
        bytes[i] = static_cast<uint8_t>(level + (noise >> 28));
    }
    const auto run = [&](const SampleRecord& record) { change({record}, kColorRgb24, result, bytes); };
    const auto image = imageOf(bytes);
    std::vector<uint8_t> inverse(768);
    // Three channels lie side by side for each of 256 levels, so i / 3 is the level: entries 30 to
    // 32 turn level 10 into 245.
    for (size_t i = 0; i < inverse.size(); ++i) inverse[i] = static_cast<uint8_t>(255 - i / 3);
    // The image refers to the vector's memory and does not copy it, so the vector must outlive the
    // table.
    const auto table = vips::VImage::new_from_memory(inverse.data(), inverse.size(), 256, 1, 3, VIPS_FORMAT_UCHAR);

    report("denoise, 12 megapixels", "vips_median, 3 x 3",
           bestOf(
               5,
               [&] {
                   run(sample(kEffectDenoise, MIPDenoiseParam{{}, {40, 40, 40}, 60}));
               },
               [&] { compute(image.median(3)); }),
           0.6);
    report("auto-fix with all corrections", "vips_maplut",
           bestOf(
               7, [&] { run(sample(kEffectAutoFix, sampleFix(24))); }, [&] { compute(image.maplut(table)); }),
           10);
    vips_shutdown();
}

// Taking noise from photos beside libvips' median, on one thread.

#include <vips/vips8>

#include <vector>

#include "bench/measure.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

int main(int, char** arguments) {
    // The macro gives a value other than zero on failure.
    if (VIPS_INIT(arguments[0])) return 1;
    // One thread for libvips, to match the other side.
    vips_concurrency_set(1);
    // Without this libvips could answer a repeated operation from its cache, and the later runs
    // would measure nothing.
    vips_cache_set_max(0);
    constexpr int kWidth = 4000, kHeight = 3000;
    std::vector<uint8_t> bytes(size_t{kWidth} * kHeight * 3), result(bytes.size());
    // Sky above, and a textured ground, both noisy.
    uint32_t noise = 1;
    // A fixed first value makes the same noise at each start; it wraps at 32 bits. The upper four
    // bits add 0 to 15, so the sky stays within 130 to 185 and the ground within 0 to 204, and
    // each sum fits a byte.
    for (size_t i = 0; i < bytes.size(); ++i) {
        noise = noise * 1664525 + 1013904223;
        bytes[i] = static_cast<uint8_t>((i < bytes.size() / 2 ? 130 + i % 3 * 20 : i / 97 % 61 + i / 977 % 130) +
                                        (noise >> 28));
    }
    const MBITMAP photo = {kColorRgb24, kWidth, kHeight, {kWidth * 3, 0, 0}, {bytes.data(), nullptr, nullptr}};

    // Times the whole life of a handle. The effect only points to its record, which therefore has
    // to stay alive while the handle is made.
    const auto ours = [&] {
        MIPDenoiseParam record = {{}, {40, 40, 40}, 60};
        MIPEffect effect = {0x5700, &record, sizeof record};
        const MIPEffectList list = {&effect, 1, 0};
        const MIPPlanes from = {{bytes.data()}, {kWidth * 3}}, to = {{result.data()}, {kWidth * 3}};
        MIPHandle handle = nullptr;
        MIPCreate(&photo, &photo, &list, &handle);
        MIPProcess(handle, &to, &from, nullptr);
        MIPDestroy(handle);
    };
    // Setting up the median does not yet compute it; writing it to memory does. Both sides write
    // to the same result, which neither reads.
    const auto peer = [&] {
        vips::VImage::new_from_memory(bytes.data(), bytes.size(), kWidth, kHeight, 3, VIPS_FORMAT_UCHAR)
            .median(3)
            .write(vips::VImage::new_from_memory(result.data(), result.size(), kWidth, kHeight, 3, VIPS_FORMAT_UCHAR));
    };
    report("denoise, 12 megapixels", "vips_median, 3 x 3", bestOf(5, ours, peer), 0.6);
    vips_shutdown();
}

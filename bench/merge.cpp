// Merging a second picture beside libyuv's interpolation, on one core.

#include <libyuv.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

namespace {

constexpr int kWidth = 4000, kHeight = 3000;

// Milliseconds; the best of many runs, since everything else that the machine does only adds time.
double best(int runs, const std::function<void()>& work) {
    double least = 1e9;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        least = std::min(least,
                         std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    return least;
}

struct Bitmap {
    Bitmap(uint32_t colorId, int width, int height, int bytesPerPixel, int seed)
        : bytes(static_cast<size_t>(width) * height * bytesPerPixel * 3 / (bytesPerPixel == 1 ? 2 : 3)) {
        for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7 + i / 977 * seed);
        const int pitch = width * bytesPerPixel;
        uint8_t* const pairs = bytes.data() + static_cast<size_t>(pitch) * height;
        record = {colorId, width, height, {pitch, pitch, pitch}, {bytes.data(), pairs + 1, pairs}};
        planes = {{bytes.data(), pairs + 1, pairs}, {pitch, pitch, pitch}};
    }
    std::vector<uint8_t> bytes;
    MBITMAP record;
    MIPPlanes planes;
};

void merge(const Bitmap& to, const Bitmap& picture, const Bitmap* mask) {
    MIPMergeParam param = {50, {}};
    MIPEffect effect = {kEffectMergePicture, &param, sizeof param};
    const MIPEffectList list = {&effect, 1, 0};
    MIPHandle handle = nullptr;
    MIPCreateMerge(&to.record, &to.record, &picture.record, mask ? &mask->record : nullptr, &list, &handle);
    MIPMergeRect rect = {0, 0, picture.record.width, picture.record.height, 0, 0, 0, 0};
    MIPMerge(handle, &to.planes, &to.planes, &picture.planes, mask ? &mask->planes : nullptr, &rect);
    MIPDestroy(handle);
}

}  // namespace

int main() {
    const struct {
        const char* name;
        uint32_t colorId;
        int bytesPerPixel;
        double limit;
    } cases[] = {{"32-bit RGB", kColorRgba32, 4, 2.5},
                 {"24-bit RGB", kColorRgb24, 3, 2},
                 {"16-bit RGB", kColorRgb565, 2, 0},
                 {"NV21", kColorNv21, 1, 0}};
    const Bitmap mask(kColorGray8, kWidth, kHeight, 1, 5);
    for (const auto& c : cases) {
        Bitmap to(c.colorId, kWidth, kHeight, c.bytesPerPixel, 1);
        const Bitmap picture(c.colorId, kWidth, kHeight, c.bytesPerPixel, 2);
        const int pitch = kWidth * c.bytesPerPixel;
        double ours = 1e9, masked = 1e9, theirs = 1e9;
        for (int i = 0; i < 40; ++i) {
            ours = std::min(ours, best(1, [&] { merge(to, picture, nullptr); }));
            masked = std::min(masked, best(1, [&] { merge(to, picture, &mask); }));
            theirs = std::min(theirs, best(1, [&] {
                                  uint8_t* const bytes = to.bytes.data();
                                  if (c.bytesPerPixel == 4)
                                      libyuv::ARGBInterpolate(bytes, pitch, picture.bytes.data(), pitch, bytes, pitch,
                                                              kWidth, kHeight, 128);
                                  else
                                      libyuv::InterpolatePlane(bytes, pitch, picture.bytes.data(), pitch, bytes, pitch,
                                                               pitch, kHeight, 128);
                              }));
        }
        std::printf("%s: %5.2f ms, libyuv %5.2f ms: %.2f times", c.name, ours, theirs, ours / theirs);
        if (c.limit) std::printf(" (at most %.1f)", c.limit);
        std::printf("; with a mask %5.2f ms: %.2f times (at most 2)\n", masked, masked / ours);
    }

    const Bitmap stamp(kColorRgba32, 32, 32, 4, 3), large(kColorRgba32, kWidth, kHeight, 4, 1),
        small(kColorRgba32, 64, 64, 4, 1);
    const auto often = [&](const Bitmap& to) {
        return best(200, [&] {
            for (int i = 0; i < 100; ++i) merge(to, stamp, nullptr);
        });
    };
    const double onLarge = often(large), onSmall = often(small);
    std::printf("32 x 32 pixels: %.2f us on 12 megapixels, %.2f us on 64 x 64: %.2f times (at most 1.5)\n",
                onLarge * 10, onSmall * 10, onLarge / onSmall);
}

// Merging a second picture beside libyuv's interpolation, on one core.

#include <libyuv.h>

#include <string>
#include <vector>

#include "bench/measure.h"
#include "imagelib/effects/mip.h"
#include "imagelib/pixels/color_id.h"

namespace {

constexpr int kWidth = 4000, kHeight = 3000;

// The record and the planes point into `bytes`, so a copied Bitmap would still refer to the buffer
// of the first.
struct Bitmap {
    // One byte per pixel means a full plane followed by colour pairs at half its size: 12 million
    // pixels take 18 million bytes. For the other depths the factor is 3 / 3 and changes nothing.
    Bitmap(uint32_t colorId, int width, int height, int bytesPerPixel, int seed)
        : bytes(static_cast<size_t>(width) * height * bytesPerPixel * 3 / (bytesPerPixel == 1 ? 2 : 3)) {
        // The seed makes the pictures differ from byte 977 on, where seed 1 gives 184 and seed 2
        // gives 185. The bytes before that are equal in all of them.
        for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7 + i / 977 * seed);
        const int pitch = width * bytesPerPixel;
        // NV21 stores V before U, so the second plane, U, starts one byte after the third.
        uint8_t* const pairs = bytes.data() + static_cast<size_t>(pitch) * height;
        record = {colorId, width, height, {pitch, pitch, pitch}, {bytes.data(), pairs + 1, pairs}};
        planes = {{bytes.data(), pairs + 1, pairs}, {pitch, pitch, pitch}};
    }
    std::vector<uint8_t> bytes;
    MBITMAP record;
    MIPPlanes planes;
};

// Merges in place: `to` is both the first source and the target, and is written through its
// pointers although it is const here. The handle is made and destroyed in each call, so its setup
// is part of the time.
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
                 {"16-bit RGB", kColorRgb565, 2, kNoLimit},
                 {"NV21", kColorNv21, 1, kNoLimit}};
    const Bitmap mask(kColorGray8, kWidth, kHeight, 1, 5);
    for (const auto& c : cases) {
        Bitmap to(c.colorId, kWidth, kHeight, c.bytesPerPixel, 1);
        const Bitmap picture(c.colorId, kWidth, kHeight, c.bytesPerPixel, 2);
        const int pitch = kWidth * c.bytesPerPixel;
        const auto plain = [&] { merge(to, picture, nullptr); };
        const auto masked = [&] { merge(to, picture, &mask); };
        // ARGBInterpolate takes its width in pixels and InterpolatePlane in bytes, hence the pitch
        // as width. 128 of 256 weighs both pictures equally. With 16-bit RGB this blends bytes
        // instead of colour fields, and with NV21 it covers only the luma plane; those two rows
        // have no limit.
        const auto interpolate = [&] {
            uint8_t* const bytes = to.bytes.data();
            if (c.bytesPerPixel == 4)
                libyuv::ARGBInterpolate(bytes, pitch, picture.bytes.data(), pitch, bytes, pitch, kWidth, kHeight, 128);
            else
                libyuv::InterpolatePlane(bytes, pitch, picture.bytes.data(), pitch, bytes, pitch, pitch, kHeight, 128);
        };
        const std::string work = std::string("merge 12 megapixels, ") + c.name;
        report(work, "libyuv", bestOf(40, plain, interpolate), c.limit);
        // Here our own merge without a mask is the peer, so a mask may at most double the time.
        report(work + ", with a mask", "ours without", bestOf(40, masked, plain), 2);
    }

    const Bitmap stamp(kColorRgba32, 32, 32, 4, 3), large(kColorRgba32, kWidth, kHeight, 4, 1),
        small(kColorRgba32, 64, 64, 4, 1);
    // A single small merge is too short to time well, so each run does a hundred. The cost should
    // follow the stamp and not the picture beneath it, which the limit of 1.5 between the two
    // targets checks.
    const auto often = [&](const Bitmap& to) {
        return bestOf(200, [&] {
            for (int i = 0; i < 100; ++i) merge(to, stamp, nullptr);
        });
    };
    report("merge 32 x 32 pixels onto 12 megapixels, 100 times", "ours onto 64 x 64", {often(large), often(small)},
           1.5);
}

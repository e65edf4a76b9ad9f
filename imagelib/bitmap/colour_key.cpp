/*
 * Makes an 8-bit mask from a 24-bit picture of the same size. Pixels of the second colour become
 * 255, those of the first 0, and others a share in between, measured in one channel.
 */
#include <algorithm>

#include "imagelib/bitmap/results.h"
#include "imagelib/pixels/color_id.h"

namespace {

struct Key {
    uint8_t bytes[3];
    explicit Key(uint32_t color) : bytes{uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)} {}
    bool matches(const uint8_t* pixel) const { return std::equal(bytes, bytes + 3, pixel); }
};

}  // namespace

Result MdGetMaskBuffer(const MBITMAP* image, uint32_t colorA, uint32_t colorB, MBITMAP* mask) {
    if (!image || !mask) return kBadArgument;
    if (mask->colorId != kColorGray8 || image->colorId != kColorBgr24) return kUnsupported;
    if (image->width != mask->width || image->height != mask->height) return kBadArgument;
    const Key a(colorA), b(colorB);
    // The first byte in which the two colours differ carries the blend, so the distance below is
    // never zero; equal colours give 3.
    const auto channel = std::mismatch(a.bytes, a.bytes + 3, b.bytes).first - a.bytes;
    if (channel == 3) return kBadArgument;
    if (image->height > 0 && (!image->plane[0] || !mask->plane[0])) return kBadArgument;

    const int32_t start = b.bytes[channel], distance = a.bytes[channel] - start;
    for (int32_t y = 0; y < image->height; ++y) {
        const uint8_t* pixel = image->plane[0] + ptrdiff_t{y} * image->pitch[0];
        uint8_t* const line = mask->plane[0] + ptrdiff_t{y} * mask->pitch[0];
        for (int32_t x = 0; x < image->width; ++x, pixel += 3) {
            // With a start of 200 and a distance of -100, a pixel of 150 has the share -50 * 255 /
            // -100 = 127 and gets 128.
            const int32_t share = (pixel[channel] - start) * 255 / distance;
            line[x] = b.matches(pixel) ? 255 : a.matches(pixel) ? 0 : uint8_t(255 - std::clamp(share, 0, 255));
        }
    }
    return kOk;
}

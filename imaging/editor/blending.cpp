/*
 * Lays a source bitmap over a destination, as strongly as a gray mask says for each pixel. Mask
 * value, inversion, opacity and two thresholds are first folded into a table of 256 weights, so
 * the pixel loops need just a lookup and an integer mix. The destination's colour picks the loop:
 * gray, packed RGB, 5-6-5 or planar YUV. The destination also sets the size, so source and mask
 * must cover at least as many pixels.
 */
#include <algorithm>
#include <cmath>

#include "imagelib/bitmap/bitmap.h"
#include "imaging/editor/bitmaps.h"
#include "imaging/editor/mimg.h"
#include "imaging/editor/rgb_layout.h"

namespace {

// How much of the source goes over a pixel: 256 replaces it, 0 leaves it as it is.
class Weights {
public:
    Weights(bool invert, const MOPACITYINFO* opacity, int32_t low, int32_t high) {
        for (int32_t value = 0; value < 256; ++value) {
            int32_t alpha = invert ? 255 - value : value;
            // Opacity scales the value before the thresholds see it: at 50 percent alpha is 128,
            // so a mask value of 200 becomes 200 * 128 >> 8 = 100.
            if (opacity && opacity->partial) alpha = alpha * static_cast<int32_t>(opacity->alpha) >> 8;
            // A full weight is 256 and not 255 because mixed() divides by 256: with 255, white
            // over black would end at 255 * 255 >> 8 = 254. A weight of 0 makes blendPixels skip
            // the pixel.
            m_weights[value] = alpha > high ? 256 : alpha > low ? alpha : 0;
        }
    }
    int32_t operator[](uint8_t value) const { return m_weights[value]; }

private:
    int32_t m_weights[256];
};

// For weights from 0 to 256 the result lies between the two values, so the cast loses nothing. The
// shift rounds down for a negative difference too: from 10 towards 0 at weight 100 gives 10 +
// (-1000 >> 8) = 6.
uint8_t mixed(int32_t destination, int32_t source, int32_t weight) {
    return static_cast<uint8_t>(destination + ((source - destination) * weight >> 8));
}

template <class Blend>
void blendPixels(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, const Weights& weights,
                 int32_t sourceBytes, int32_t destinationBytes, Blend blend) {
    for (int32_t y = 0; y < destination.height; ++y) {
        const uint8_t* from = source.plane[0] + int64_t{y} * source.pitch[0];
        uint8_t* to = destination.plane[0] + int64_t{y} * destination.pitch[0];
        const uint8_t* const values = mask.plane[0] + int64_t{y} * mask.pitch[0];
        for (int32_t x = 0; x < destination.width; ++x, from += sourceBytes, to += destinationBytes)
            if (const int32_t weight = weights[values[x]]) blend(to, from, weight);
    }
}

// 5-6-5 bits as three channels of 8, the highest field first.
struct Channels {
    int32_t high, middle, low;
    static Channels of565(const uint8_t* pixel) {
        const int32_t word = pixel[0] | pixel[1] << 8;
        return {word >> 8 & 0xf8, word >> 3 & 0xfc, word << 3 & 0xf8};
    }
};

void blend565(uint8_t* to, const Channels& from, int32_t weight) {
    const Channels old = Channels::of565(to);
    const int32_t word = (mixed(old.high, from.high, weight) << 8 & 0xf800) |
                         (mixed(old.middle, from.middle, weight) << 3 & 0x07e0) | mixed(old.low, from.low, weight) >> 3;
    to[0] = static_cast<uint8_t>(word);
    to[1] = static_cast<uint8_t>(word >> 8);
}

// A chroma sample goes by the mask value at the first pixel of its cell.
void blendChroma(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, const Weights& weights,
                 const __tag_rect& area, const PixelFormat& format) {
    const int32_t h = format.horizontal, v = format.vertical;
    // Counts the cells the area touches, even in part: with h = 2, left 3 and right 8 give 4 - 1 =
    // 3 columns. The chroma planes must already point at the first such cell, as the loops count
    // from 0.
    const int32_t columns = (area.right + h - 1) / h - area.left / h;
    const int32_t rows = (area.bottom + v - 1) / v - area.top / v;
    for (int plane = 1; plane < 3; ++plane) {
        for (int32_t y = 0; y < rows; ++y) {
            const uint8_t* const from = source.plane[plane] + int64_t{y} * source.pitch[plane];
            uint8_t* const to = destination.plane[plane] + int64_t{y} * destination.pitch[plane];
            // The first cell may begin before the area, where the mask has no value, so the
            // position is clamped to 0. With left 3 and h = 2 the three columns read mask
            // positions 0, 1 and 3.
            const int32_t maskRow = std::max(0, v * (area.top / v + y) - area.top);
            const uint8_t* const values = mask.plane[0] + int64_t{maskRow} * mask.pitch[0];
            for (int32_t x = 0; x < columns; ++x)
                to[x] = mixed(to[x], from[x], weights[values[std::max(0, h * (area.left / h + x) - area.left)]]);
        }
    }
}

}  // namespace

void MOpacityInfoSet(MOPACITYINFO* opacity, uint32_t percent) {
    // 50 percent is 127.5 and rounds to 128. Only 1 to 99 counts as partial, so at 100 the weights
    // are not scaled down by 255 / 256.
    const auto alpha = static_cast<uint8_t>(toI32(std::round(percent / 100.0 * 255)));
    *opacity = {percent, alpha, percent == 100, percent == 0, percent >= 1 && percent <= 99};
}

Result MUtils_MergeWithAlphaEx(const MBITMAP& source, MBITMAP& destination, const MBITMAP& mask, bool invert,
                               const __tag_rect* area, const MOPACITYINFO* opacity, int32_t lowThreshold,
                               int32_t highThreshold) {
    if (opacity && opacity->transparent) return kOk;
    const Weights weights(invert, opacity, lowThreshold, highThreshold);
    const auto blend = [&](int32_t sourceBytes, int32_t destinationBytes, auto pixel) {
        blendPixels(source, destination, mask, weights, sourceBytes, destinationBytes, pixel);
        return kOk;
    };
    const auto blendGray = [](uint8_t* to, const uint8_t* from, int32_t weight) { *to = mixed(*to, *from, weight); };
    const uint32_t from = source.colorId, to = destination.colorId;

    if (to == kColorGray8 || to == (kColorGray8 | kYuvBt601Full)) return blend(1, 1, blendGray);
    if (const RgbLayout layout = rgbLayoutOf(to); layout.bytes) {
        if (from != to && from != kColorBgr24) return kUnsupported;
        // A 24-bit source has blue first, so for a red-first destination its bytes 0 and 2 trade
        // places. Equal colours go over in order, and a fourth destination byte is left as it is.
        const int32_t first = from != to && layout.redFirst ? 2 : 0;
        return blend(from == to ? layout.bytes : 3, layout.bytes,
                     [first](uint8_t* pixel, const uint8_t* over, int32_t weight) {
                         pixel[0] = mixed(pixel[0], over[first], weight);
                         pixel[1] = mixed(pixel[1], over[1], weight);
                         pixel[2] = mixed(pixel[2], over[2 - first], weight);
                     });
    }
    if (to == kColorRgb565 || to == kColorBgr565) {
        if (from == to)
            return blend(2, 2, [](uint8_t* pixel, const uint8_t* over, int32_t weight) {
                blend565(pixel, Channels::of565(over), weight);
            });
        if (from != kColorBgr24) return kUnsupported;
        const int32_t high = to == kColorRgb565 ? 2 : 0;
        return blend(3, 2, [high](uint8_t* pixel, const uint8_t* over, int32_t weight) {
            blend565(pixel, {over[high], over[1], over[2 - high]}, weight);
        });
    }
    if (MIsSupportedYUV(to) && (to & 0x2000) == 0) {
        PixelFormat format;
        PixelFormat::of(to, &format);
        // The source must have the destination's planar layout. The area says where the bitmaps
        // lie in the image, which decides how pixels fall into chroma cells; without one they are
        // taken to start on a cell boundary.
        blend(1, 1, blendGray);
        blendChroma(source, destination, mask, weights,
                    area ? *area : __tag_rect{0, 0, destination.width, destination.height}, format);
        return kOk;
    }
    return kUnsupported;
}

Result MIMG_MergeWithAlpha(const MBITMAP* image, MBITMAP* destination, const MBITMAP* mask, uint32_t invert) {
    if (!image || !destination || !mask) return kBadArgument;
    return MUtils_MergeWithAlphaEx(*image, *destination, *mask, invert != 0, nullptr, nullptr, kLowThreshold,
                                   kHighThreshold);
}

Result MRgb2Yuv(ZMCMHandle manager, const uint8_t rgb[3], uint8_t vuy[3]) {
    return MdUtilRGB2YUV_YCbCr(manager, rgb[2], rgb[1], rgb[0], &vuy[2], &vuy[1], &vuy[0]);
}

/*
 * Models the conversion of one pixel in integer arithmetic: YCbCr to RGB, RGB to YCbCr, and YCbCr
 * to YCbCr of another range. Adjustment turns brightness, contrast and saturation into a factor
 * and an added term with 16 fraction bits, which rgbOf and yuvOfYuv apply; yuvOf takes no
 * adjustment. yuvOfYuv limits its results to bytes, while rgbOf leaves that to its caller.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>

#include "imagelib/postprocess/mpp.h"
#include "imagelib/postprocess/test_reference_picture.h"

namespace reference {

// (a + 64) / 64 is the gain of contrast and saturation, 128.0 their fixed point.
struct Adjustment {
    int64_t brightness = 0, contrast = 0, saturation = 0;

    Adjustment() = default;
    explicit Adjustment(const MPPParam& p)
        : brightness(limited(p.brightness)), contrast(halved(p.contrast)), saturation(halved(p.saturation)) {}
    bool any() const { return brightness || contrast || saturation; }

    static int64_t limited(int value) { return std::clamp(value > 127 ? 128 : value, -128, 128); }
    // Negative settings are halved so that the lowest, -128, becomes -64 and thus a gain of 0,
    // while 128 gives a gain of 3. The shift rounds down, so -1 stays -1.
    static int64_t halved(int value) { return value < 0 ? limited(value) >> 1 : limited(value); }
    // Rounds the magnitude and puts the sign back, so opposite inputs give opposite results: 1 *
    // 128 gives 1 and -1 * 128 gives -1. A factor of 256 changes nothing.
    static int64_t product(int64_t a, int64_t b) {
        const int64_t size = (std::abs(a) * std::abs(b) + 128) / 256;
        return (a < 0) != (b < 0) ? -size : size;
    }
    int64_t gain(int64_t value, bool chroma) const {
        return product(4 * (contrast + 64), chroma ? product(4 * (saturation + 64), value) : value);
    }
    // Keeps the middle in place while the gain changes. Saturation s raises the product of chroma
    // 128 by 128 * s / 64 = 2 * s times the gain, which the first line takes off again. Contrast
    // then scales the distance of the term from 128.0; at -64 the term becomes 128.0 itself.
    int64_t offset(int64_t base, int64_t chromaGain) const {
        const int64_t t = base + ((chromaGain * -4 * saturation) >> 1);
        return t + product(-4 * contrast, 0x800000 - t);
    }
};

using Colour = std::array<int, 4>;  // R, G, B and alpha, or Y, Cb and Cr

inline int byteOf(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, 0, 255)); }

// Not limited to a byte yet: dithering wants the rest. The sums are those of words that hold two components, so the
// lower one, green, carries into the upper one.
inline Colour rgbOf(const Colour& yuv, const Format& from, const Format& to, Adjustment a) {
    // Times 65536: the factors of luma, Cr in red, Cr in green, Cb in blue and Cb in green, then
    // the added terms of red, green and blue. Full range has 65536 for luma, a gain of 1.
    static constexpr int64_t kSets[4][8] = {{76605, 105048, 53510, 132796, 25788, 14671780, 8924535, 18223517},
                                            {65536, 91881, 46802, 116130, 22554, 11760828, 8877496, 14864613},
                                            {76605, 117952, 35062, 138982, 14031, 16323497, 5058226, 19015401},
                                            {65536, 103206, 30677, 121609, 12275, 13210380, 5497894, 15565901}};
    const int64_t* t = kSets[from.full + 2 * from.bt709];
    if (from.grey) a.contrast = a.saturation = 0;
    const int64_t light = a.brightness * t[0];
    int64_t bias[3];
    for (int c = 0; c < 3; ++c) bias[c] = to.bits == 16 && to.size[c] != 5 ? 1152 : 512;
    // The shift leaves 4 of the 16 fraction bits, and the 65536 below lifts them to the 20 that y
    // has through its factor of 16.
    const int64_t red = (a.offset(light - t[5], t[1]) + (bias[0] << 16) + 0x8000 + yuv[2] * a.gain(t[1], true)) >> 12;
    const int64_t blue = (a.offset(light - t[7], t[3]) + (bias[2] << 16) + 0x8000 + yuv[1] * a.gain(t[3], true)) >> 12;
    const int64_t greenOfCr =
        (a.offset(light + t[6] + 0x8000, -t[4] - t[2]) + (bias[1] << 16) + yuv[2] * a.gain(-t[2], true)) >> 12;
    const int64_t greenOfCb = (yuv[1] * a.gain(-t[4], true)) >> 12;
    const int64_t y = yuv[0] * a.gain(t[0], false) * 16;
    return {static_cast<int>(((y + red * 65536 + (greenOfCr & 0xFFFF)) >> 20) - bias[0]),
            static_cast<int>(((y + (greenOfCr + greenOfCb) * 65536) >> 20) - bias[1]),
            static_cast<int>(((y + blue * 65536 + (greenOfCb & 0xFFFF)) >> 20) - bias[2]), 0};
}

inline Colour yuvOf(const Colour& rgb, const Format& to, bool multiplied) {
    const int r = rgb[0], g = rgb[1], b = rgb[2];
    if (multiplied) {
        static constexpr int kRows[4][9] = {{4191, 8228, 1598, -2419, -4750, 7168, 7168, -6003, -1166},
                                            {4899, 9617, 1868, -2765, -5427, 8192, 8192, -6860, -1332},
                                            {2980, 10024, 1013, -1643, -5525, 7168, 7168, -6511, -657},
                                            {3483, 11718, 1183, -1878, -6314, 8192, 8192, -7442, -751}};
        const int* k = kRows[to.full + 2 * to.bt709];
        // Has 14 fraction bits and cuts them off without rounding. In full range, blue 255 gives a
        // Cb of 127.5 + 128 = 255.5, cut to 255, so it still fits a byte.
        const auto sum = [&](int i, int offset) {
            return (k[i] * r + k[i + 1] * g + k[i + 2] * b + offset * 16384) >> 14;
        };
        return {sum(0, to.full ? 0 : 16), sum(3, 128), sum(6, 128), 0};
    }
    if (to.bt709 && to.full)
        return {(54 * r + 183 * g + 18 * b + 128) >> 8, (-29 * r - 99 * g + 128 * b + 32768) >> 8,
                (32 * r - 29 * g - 3 * b + 8192) >> 6, 0};
    if (to.bt709)
        return {(47 * r + 157 * g + 16 * b + 4096) >> 8, (-13 * r - 43 * g + 56 * b + 16384) >> 7,
                (56 * r - 51 * g - 5 * b + 16384) >> 7, 0};
    if (to.full)
        return {std::min(77 * r + 150 * g + 29 * b + 128, 65280) >> 8,
                std::min(-43 * r - 85 * g + 128 * b + 32768, 65280) >> 8,
                std::min(128 * r - 107 * g - 21 * b + 32895, 65280) >> 8, 0};
    return {(65 * r + 129 * g + 25 * b + 4096) >> 8, (-19 * r - 37 * g + 56 * b + 16384) >> 7,
            (56 * r - 47 * g - 9 * b + 16384) >> 7, 0};
}

inline Colour yuvOfYuv(const Colour& yuv, const Format& from, const Format& to, const Adjustment& a) {
    if (!a.any() && from.full == to.full) return yuv;
    const int64_t light = a.brightness * 65536;
    int64_t luma[2] = {0x10000, light}, chroma[2] = {0x10000, 0};
    // Without adjustment, limited luma 16 maps to 0, as 0x12b400 is 16 * 0x12b40, and 235 rounds
    // to 256, which byteOf brings back to 255.
    if (to.full && !from.full)
        luma[0] = 0x12b40, luma[1] = light - 0x12b400, chroma[0] = 0x12495, chroma[1] = -0x124924;
    if (!to.full && from.full) luma[0] = 0xdb02, luma[1] = light + 0x100000, chroma[0] = 0xe000, chroma[1] = 0x100000;
    const auto mapped = [&](int value, const int64_t* line, bool isChroma) {
        return byteOf((a.offset(line[1], isChroma ? line[0] : 0) + 0x8000 + value * a.gain(line[0], isChroma)) >> 16);
    };
    return {mapped(yuv[0], luma, false), mapped(yuv[1], chroma, true), mapped(yuv[2], chroma, true), 0};
}

}  // namespace reference

/*
 * Measures by how many percent the saturation of a picture may rise, and raises it in HSL terms.
 * Packed RGB and 4:2:0 pictures have separate entry points, but both collect a histogram of luma,
 * one of saturation and a sum of colour distances, from which changeFor derives the percentage. It
 * travels in request->saturation: the measuring calls write it, and the processing calls turn it
 * into a gain, where 0 means that no pixel is touched. The 4:2:0 functions differ only in their
 * chroma step, 1 for separate planes and 2 for interleaved ones.
 */
#include "imagelib/effects/auto/saturation.h"

#include <cmath>

#include "imagelib/effects/auto/measured.h"
#include "imagelib/pixels/wide_registers.h"

using namespace effects;

namespace {

constexpr int64_t kMostPixels = 1 << 20;  // that the analysis of packed RGB can count

// 65536ths. The upper half serves sums of two channels, whose divisor falls again above a lightness of one half.
constexpr auto kReciprocals16 = [] {
    std::array<int32_t, 512> table;
    for (int i = 0; i < 512; ++i) {
        // A sum of 300 has the divisor 511 - 300 = 211 and gets 65536 / 211 = 310.
        const int divisor = i < 256 ? i : 511 - i;
        // Index 0 comes from black, or from the delta of a grey pixel. Its entry is then
        // multiplied by 0, so the 1 has no effect beyond avoiding a division by zero.
        table[i] = divisor ? 65536 / divisor : 1;
    }
    return table;
}();

// The result lies between 0 and 255, so it can index Bins: delta never exceeds the divisor behind
// the reciprocal. Channels 200, 100 and 50 have a delta of 150 and a sum of 250, which gives 262 *
// 150 * 255 >> 16 = 152.
[[gnu::always_inline]] inline int32_t hslSaturation(int32_t delta, int32_t reciprocalOfSum) {
    return (reciprocalOfSum * delta * 255) >> 16;
}

// Without branches and tables, for vector code.
[[gnu::always_inline]] inline Pixel hslSaturated(const Pixel& rgb, int32_t gain, int32_t reciprocalOfSum,
                                                 int32_t reciprocalOfDelta) {
    const auto [red, green, blue] = rgb.c;
    const int32_t most = mostOf(rgb), least = leastOf(rgb);
    const int32_t lightness = (least + most) >> 1;
    // A gain of 1024 stands for 1. With 1536 the saturation of 152 becomes 228.
    const int32_t saturation = std::min((gain * hslSaturation(most - least, reciprocalOfSum)) >> 10, 255);
    // Where the channel between the two others lies.
    const int32_t position = (reciprocalOfDelta * (red + green + blue - 2 * least - most)) >> 6;
    const bool isDark = lightness <= 128;
    // For light colours the factor is twice the distance to white, which the halved 128 and the
    // longer shift by 18 make up for. The channels 200, 100 and 50 have a lightness of 125 and are
    // dark: reach is 125 * 228 = 28500.
    const int32_t reach = (isDark ? lightness : 511 - 2 * lightness) * saturation;
    const int32_t centre = lightness << 16, distance = reach * (isDark ? 256 : 128);
    const int32_t low = (centre - distance) >> 16, high = (centre + distance) >> 16;
    // The position is in 1024ths of the way from lowest to highest. In the example it is 340, so
    // middle is 13 + 73 = 86, and the pixel becomes 236, 86, 13.
    const int32_t above = reach * position, middle = low + (isDark ? above >> 17 : above >> 18);
    // Of equal channels the first is the highest.
    const bool isRed = red == most, isGreen = !isRed & (green == most), isBlue = !isRed & !isGreen;
    // A second channel as high as the first gets middle too; its position is then at least 1020 of
    // 1024.
    const auto other = [&](int32_t value) { return value == least ? low : middle; };
    return {{isRed ? high : other(red), isGreen ? high : other(green), isBlue ? high : other(blue)}};
}

int32_t reciprocalOfSum(const Pixel& rgb) { return kReciprocals16[static_cast<size_t>(mostOf(rgb) + leastOf(rgb))]; }
int32_t reciprocalOfDelta(const Pixel& rgb) { return kReciprocals16[static_cast<size_t>(mostOf(rgb) - leastOf(rgb))]; }

// About half the distance from grey, from the sum of the squared differences: those are looked up in steps of 32, and
// in steps of 64 where they are large.
const auto& halfRoots() {
    static const auto table = [] {
        // The sum of squares is largest when two channels lie at opposite ends and the third at
        // one of them: 2 * 255 * 255 = 130050, index 4064. Its root, halved, is 180 and fits a
        // byte.
        std::array<uint8_t, (2 * 255 * 255 >> 5) + 1> roots;
        for (int i = 0; i < static_cast<int>(roots.size()); ++i) {
            const int squares = 32 * i;
            roots[i] = static_cast<uint8_t>(std::sqrt(squares <= 60032 ? squares : squares & ~63) * 0.5);
        }
        return roots;
    }();
    return table;
}

int32_t squaredDifferences(const Pixel& rgb) {
    const auto [red, green, blue] = rgb.c;
    return (red - green) * (red - green) + (green - blue) * (green - blue) + (blue - red) * (blue - red);
}

// By how many percent the saturation may rise, if the luma spreads so much against the colours. The most saturated
// pixels then just reach the end of the scale.
int32_t changeFor(double spread, const Bins& saturations) {
    if (spread < 3) return 0;
    const auto toNearest = [&](double from, double to) {
        return std::min(std::abs(spread - to), std::abs(spread - from));
    };
    // The cut is 0 at a spread of 3, 8, 12 and 18 and largest midway between them, for instance
    // 2.5 at 10; beyond 18 it grows again. A cut of 0 leaves high at 255 below, so nothing rises.
    double cut = 10 * (spread < 8    ? toNearest(3, 8) / 3
                       : spread < 12 ? toNearest(8, 12) * 0.125
                                     : toNearest(12, 18) / 12);
    int64_t colored = 0;
    for (int i = 96; i < 256; ++i) colored += saturations[i];
    // The histogram must not be empty, or this divides by zero. Both callers return earlier when
    // they found no colour.
    const double percent = 100 * static_cast<double>(colored) / static_cast<double>(countOf(saturations));
    if (percent < 0.02) return 50;
    // The cut is a percentage of all pixels and must not take too much of the coloured ones. At 4
    // percent coloured, a cut of 2.5 is 0.625 of them, more than 0.3, and shrinks to 0.4.
    if (percent < 0.1)
        cut = 0.03;
    else if (percent < 2)
        cut = cut / percent > 0.2 ? percent * 0.1 : cut;
    else if (percent < 8)
        cut = cut / percent > 0.3 ? percent * 0.1 : cut;
    else
        cut = cut / percent > 0.6 ? percent * 0.3 : cut;

    const int32_t high = getLimLevel(saturations, cut / 100, 0).high;
    if (high > 253) return 0;
    // The floor bounds the rise: 210 allows about 21 percent, and from 10 percent coloured pixels
    // on, 255 allows none.
    const int32_t floor = percent < 1 ? 210 : percent < 4 ? 220 : percent < 7 ? 235 : percent < 10 ? 245 : 255;
    return toI32((255.0 / std::max(high, floor) - 1) * 100);
}

Result measureYuv(const MBITMAP* image, MIPAutoFixParam* request, int32_t chromaStep) {
    // Nothing is written, so the picture's own planes serve as both arguments. The condition keeps
    // a null image from being read before areYuvPlanes rejects it.
    if (!request || !areYuvPlanes(image, image ? image->plane : nullptr, chromaStep)) return kBadArgument;
    Bins lumas = {}, saturations = {};
    double colors = 0;
    forEachYuv(*image, chromaStep, [&](const Pixel& yuv) {
        const Pixel rgb = yuvToRgb(yuv);
        ++lumas[yuv.c[0]];
        ++saturations[saturationOf(rgb)];
        colors += std::sqrt(static_cast<double>(squaredDifferences(rgb)));
    });
    request->saturation = 0;
    // Covers grey and empty pictures alike, and so keeps both divisors below from being 0.
    if (colors == 0) return kOk;
    const auto squares = static_cast<double>(squaresAround(lumas, sumOf(lumas) / countOf(lumas)));
    request->saturation = changeFor(std::sqrt(squares / colors), saturations);
    return kOk;
}

Result adjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, int32_t chromaStep) {
    if (!areYuvPlanes(image, planes, chromaStep) || !request) return kBadArgument;
    // The planes aren't written in this case: if they aren't the image's own, they keep what they
    // held.
    if (!request->saturation) return kOk;
    const int32_t gain = saturationGain(request->saturation);
    correctYuv(*image, planes, chromaStep, [&](const Pixel& yuv) {
        const Pixel rgb = saturate(yuvToRgb(yuv), gain);
        return Pixel{{Yuv8::luma(rgb), Yuv8::u(rgb), Yuv8::v(rgb)}};
    });
    return kOk;
}

}  // namespace

namespace effects {

int32_t saturationOf(const Pixel& rgb) { return hslSaturation(mostOf(rgb) - leastOf(rgb), reciprocalOfSum(rgb)); }

int32_t saturationGain(int32_t percent) {
    constexpr int32_t kMost = 1 << 20;  // no colour stays below the strongest one
    // 50 percent gives 1536, and -100 or less gives 0, which is grey. The upper limit also keeps
    // gain * 255 within 32 bits in hslSaturated.
    return std::clamp(toI32((percent / 100.0 + 1) * 1024), 0, kMost);
}

Pixel saturate(const Pixel& rgb, int32_t gain) {
    return hslSaturated(rgb, gain, reciprocalOfSum(rgb), reciprocalOfDelta(rgb));
}

ZEL_WIDE void saturateRow(PixelRow& row, int32_t gain) {
    int32_t ofSum[PixelRow::kMost], ofDelta[PixelRow::kMost];
    const int32_t count = row.count;
    // The look-ups get a loop of their own, so that the next one is pure arithmetic and suits
    // vector code. Both arrays rely on row.count being at most kMost.
    for (int32_t i = 0; i < count; ++i) {
        ofSum[i] = reciprocalOfSum(row.at(i));
        ofDelta[i] = reciprocalOfDelta(row.at(i));
    }
    for (int32_t i = 0; i < count; ++i) {
        const Pixel rgb = hslSaturated(row.at(i), gain, ofSum[i], ofDelta[i]);
        for (int k = 0; k < 3; ++k) row.c[k][i] = static_cast<uint8_t>(rgb.c[k]);
    }
}

}  // namespace effects

int32_t effects::measureSaturation(const Photo& photo) {
    const int64_t pixels = int64_t{photo.bitmap.width} * photo.bitmap.height;
    // Without pixels the division by their number below would fail, and above kMostPixels the
    // quotient kMostPixels / pixels would be 0.
    if (!hasPixels(photo.bitmap) || pixels > kMostPixels) return 0;
    Bins lumas = {}, saturations = {};
    int64_t colors = 0;
    // Fetched once, so the check whether the static table exists isn't repeated for each pixel.
    const auto& roots = halfRoots();
    forEachRow(photo, [&](const PixelRow& row) {
        for (int32_t i = 0; i < row.count; ++i) {
            const Pixel rgb = row.at(i);
            ++lumas[luma15(rgb)];
            ++saturations[saturationOf(rgb)];
            colors += roots[squaredDifferences(rgb) >> 5];
        }
    });
    // Grey on the whole.
    if ((colors * (kMostPixels / pixels)) >> 20 == 0) return 0;
    // The check above has ruled out colors of 0, also for colour ids of which forEachRow shows
    // nothing.
    const int64_t squares = squaresAround(lumas, sumOf(lumas) / pixels);
    // The quotient is a whole number here, unlike in measureYuv, and colors adds up halved
    // distances. As changeFor wants a spread of 3, squares must be at least 9 times colors for any
    // rise.
    return changeFor(std::sqrt(static_cast<double>(squares / colors)), saturations);
}

Result GetAutoSaturationPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    // The pixels come from plane, read with the image's size, pitch and colour id; the caller's
    // image keeps its own plane.
    request->saturation = measureSaturation(withPlane(*image, plane));
    return kOk;
}

Result AutoSaturationPara(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureYuv(image, request, 1);
}
Result AutoSaturationPara_NV21(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureYuv(image, request, 2);
}

Result AutoSaturationProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    if (!request->saturation) return kOk;
    const int32_t gain = saturationGain(request->saturation);
    // Works in place: plane must already hold the pixels, laid out with the image's pitch.
    correctRgb(withPlane(*image, plane), [&](const Pixel& rgb) { return saturate(rgb, gain); });
    return kOk;
}

Result SaturationAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, const uint8_t*) {
    return adjust(image, planes, request, 1);
}
Result SaturationAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                             const uint8_t*) {
    return adjust(image, planes, request, 2);
}

#include <cmath>
#include <numeric>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"

using namespace effects;

namespace {

using Counts = std::array<int64_t, 256>;
using Curve = std::array<uint8_t, 256>;

// 1024ths of the natural logarithm of i + 1.
const auto& logarithms() {
    static const auto table = [] {
        std::array<int16_t, 256> logs;
        for (int i = 0; i < 256; ++i) logs[i] = static_cast<int16_t>(std::floor(1024 * std::log(i + 1.0)));
        return logs;
    }();
    return table;
}

Bins countLight(const PixelLayout& layout, const MBITMAP& image) {
    if (isGray(layout)) return countBytes(image);
    Bins turns[2] = {};
    forEachRgb(layout, image, [&](const Pixel& rgb, int turn) {
        ++turns[turn][(32 * rgb.c[0] + 83 * rgb.c[1] + 13 * rgb.c[2]) >> 7];
    });
    for (int i = 0; i < 256; ++i) turns[0][i] += turns[1][i];
    return turns[0];
}

Counts smoothed(const Bins& bins) {
    Counts counts;
    for (int i = 0; i < 256; ++i) {
        const int first = std::max(i - 1, 0), last = std::min(i + 1, 255);
        counts[i] = std::accumulate(&bins[first], &bins[last] + 1, int64_t{0}) / (last - first + 1);
    }
    return counts;
}

// A Bézier curve that rises above the diagonal in the shadows and falls below it in the lights.
Curve liftedShadows(int64_t strength, int64_t darkPercent) {
    const int64_t lift = (strength * darkPercent + 50) / 100 * 261120 / 144800;
    const auto along = [](double u, double a, double b, double c, double d, double e) {
        const double w = 1 - u;
        return a * w * w * w * w + 4 * b * u * w * w * w + 6 * c * u * u * w * w + 4 * d * u * u * u * w +
               e * u * u * u * u;
    };
    const auto low = static_cast<double>(lift), high = static_cast<double>(lift >> 1);
    Curve curve;
    std::iota(curve.begin(), curve.end(), uint8_t{0});
    for (int t = 0; t < 1000; ++t) {
        const double u = t / 1000.0;
        const int32_t x = toByte(toI32(along(u, 1, 26, 51 - low, 153, 255) + 0.5));
        curve[x] = static_cast<uint8_t>(toByte(toI32(along(u, 1, 26, 51 + low, 153 - high, 255) + 0.5)));
    }
    return curve;
}

// Reinhard's global operator, with the key that he estimates from the logarithms of mean, darkest and brightest light.
Curve curveFor(const Counts& counts, int32_t keyStrength, int32_t shadowStrength) {
    Curve curve;
    std::iota(curve.begin(), curve.end(), uint8_t{0});
    const int64_t total = std::accumulate(counts.begin(), counts.end(), int64_t{0});
    if (!total) return curve;
    const auto& logs = logarithms();
    int64_t logSum = 0;
    int32_t darkest = 255, brightest = 0;
    for (int32_t i = 0; i < 256; ++i) {
        logSum += (counts[i] * logs[i]) >> 10;
        if (!counts[i]) continue;
        darkest = std::min(darkest, i);
        brightest = i;
    }
    darkest = std::max(darkest, 5);
    brightest = std::max(brightest, 250);
    if (logs[brightest] == logs[darkest]) return curve;
    int32_t key = toI32(std::exp(static_cast<double>(logSum) / static_cast<double>(total)) + 0.5);
    if (key < darkest) key = darkest + 2;
    if (key > brightest) key = brightest - 2;

    const double position =
        static_cast<double>(2 * logs[key] - logs[brightest] - logs[darkest]) / (logs[brightest] - logs[darkest]);
    const double strength = std::clamp(toI32(keyStrength * std::pow(4.0, position) + 0.5), 1, 100) / 100.0;
    const int64_t dark = std::accumulate(counts.begin(), counts.begin() + 50, int64_t{0});
    const Curve lifted = liftedShadows(shadowStrength, dark * 100 / total);
    const double white = strength * brightest / key;
    for (int i = 0; i < 256; ++i) {
        const double light = strength / key * lifted[i];
        const double shown = light * (1 + light / (white * white)) * 255 / (1 + light);
        curve[i] = static_cast<uint8_t>(std::min(toI32(shown + 0.5), 255));
    }
    return curve;
}

}  // namespace

Result MIP_GetDLightPara(const MBITMAP* image, int32_t key, int32_t shadows, uint8_t* curve) {
    if (!curve || key < 0 || key > 100 || shadows < 0 || shadows > 100) return kBadArgument;
    return MdDL_CreateParam(image, key, shadows, curve);
}

Result MdDL_CreateParam(const MBITMAP* image, int32_t key, int32_t shadows, uint8_t* curve) {
    if (!image || !curve || !hasPixels(*image) || !image->plane[0]) return kBadArgument;
    std::fill_n(curve, 256, uint8_t{0});
    PixelLayout layout;
    if (mbf_GetPixInfo(image->colorId, &layout) || !isRgbOrGray(layout)) return kUnsupported;
    const Curve found = curveFor(smoothed(countLight(layout, *image)), std::max(key, 9), std::max(shadows, 10));
    std::copy(found.begin(), found.end(), curve);
    return kOk;
}

#include <cmath>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measured.h"

using namespace effects;

namespace {

constexpr Levels kNoStretch = {255, 0};

// Bright photos keep their shadows, dark ones their lights.
struct Limit {
    int32_t aboveMean, leastHigh, mostLow;
};
constexpr Limit kLimits[] = {{240, 250, 180}, {190, 230, 120}, {140, 200, 60}, {90, 160, 40}, {-1, 140, 30}};

Levels levelsFor(const LightRange& range, int32_t brightness) {
    const auto& [luma, ends] = range;
    const int64_t pixels = countOf(luma);
    if (!pixels) return kNoStretch;
    const int64_t mean = sumOf(luma) / pixels;
    const double spread = std::sqrt(static_cast<double>(squaresAround(luma, mean)) / static_cast<double>(pixels));
    if (spread < 20) return kNoStretch;
    const double percent = std::min(-0.0035 * spread + 0.35, 0.35);
    if (percent < 0) return kNoStretch;
    Levels levels = getLimLevel(luma, percent / 100, percent / 100);
    const Limit& limit = *std::ranges::find_if(kLimits, [&](const Limit& l) { return mean > l.aboveMean; });
    levels.high = std::max(levels.high, limit.leastHigh);
    levels.low = std::min(levels.low, limit.mostLow);
    if (brightness > 0) {
        levels.low = (levels.low + toI32(15.0 * brightness / 100 + 7)) & 255;
        levels.high = (levels.high - toI32(10.0 * brightness / 100)) & 255;
    }
    return easeIn(levels, ends);
}

void store(Levels levels, MIPAutoFixParam& request) {
    request.whiteLevel = levels.high;
    request.blackLevel = levels.low;
}

Result measureLuma(const MBITMAP* image, MIPAutoFixParam* request, int32_t brightness) {
    if (!isReadableLuma(image) || !request) return kBadArgument;
    store(levelsFor(countBytes(*image), brightness), *request);
    return kOk;
}

bool changesNothing(Levels levels) {
    return levels.high == levels.low || (levels.high == kNoStretch.high && levels.low == kNoStretch.low);
}

// Only the width of the stretch counts here, not where it begins.
Result adjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, int32_t chromaStep) {
    if (!areYuvPlanes(image, planes, chromaStep) || !request) return kBadArgument;
    const Levels levels = {request->whiteLevel, request->blackLevel};
    if (changesNothing(levels)) return kOk;
    const int64_t gain = stretchOf(levels).gain;
    correctYuv(*image, planes, chromaStep, [&](const Pixel& yuv) {
        const int64_t luma = (gain * (yuv.c[0] + 1) + 512) >> 10;
        return Pixel{{static_cast<int32_t>(std::clamp<int64_t>(luma, 0, 255)), stretchChroma(gain, yuv.c[1]),
                      stretchChroma(gain, yuv.c[2])}};
    });
    return kOk;
}

}  // namespace

Levels effects::measureContrast(const Photo& photo, int32_t brightness) {
    return levelsFor(LightRange(photo), brightness);
}

Result GetAutoContrastPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request, const uint8_t*,
                           int32_t brightness) {
    if (!image || !plane || !request) return kBadArgument;
    store(measureContrast(withPlane(*image, plane), brightness), *request);
    return kOk;
}
Result AutoContrastPara(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*,
                        int32_t brightness) {
    return measureLuma(image, request, brightness);
}
Result AutoContrastPara_NV21(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*,
                             int32_t brightness) {
    return measureLuma(image, request, brightness);
}

Result AutoContrastProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    const Levels levels = {request->whiteLevel, request->blackLevel};
    if (changesNothing(levels)) return kOk;
    const auto table = tableOf(stretchOf(levels));
    lookUpRgb(withPlane(*image, plane), {table, table, table});
    return kOk;
}

Result ContrastAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, const uint8_t*) {
    return adjust(image, planes, request, 1);
}
Result ContrastAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                           const uint8_t*) {
    return adjust(image, planes, request, 2);
}

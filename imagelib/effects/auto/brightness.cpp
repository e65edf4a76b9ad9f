/*
 * Decides how much a photo should be brightened or darkened, and applies such a change. For packed
 * RGB and for YUV alike the amount comes from brightnessFor, which looks at the mean of the light
 * and at the range it uses. The change is applied through tables of 256 entries: a tone curve for
 * RGB or luma, and a gain for U and V. A brightness of zero leaves the pixels untouched.
 */
#include <cmath>
#include <cstdlib>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/brightness.h"
#include "imagelib/effects/auto/measured.h"

using namespace effects;

namespace {

// Photos around a middle grey are left alone.
int32_t brightnessAt(double mean) {
    // A mean of 0 gives 83 and one of 255 gives -83. The line for dark photos crosses zero near
    // 109, so 119 gives -7 while 120 gives 0.
    double change = 0;
    if (mean < 120) change = 2.5 - 0.023 * mean;
    // This line reaches zero at 155. The minimum keeps means between 150 and 155 from being
    // brightened.
    if (mean > 150) change = std::min(0.025 * (255 - mean) - 2.5, 0.0);
    return toI32(change * 100 / 3);
}

// A night with its lights is meant to be dark, and snow to be bright. So what the photo would still ask for with its
// ends at black and white doesn't count. But the less of the range is used, the less that tells.
int32_t brightnessFor(const LightRange& range) {
    const auto& [luma, ends] = range;
    const int64_t pixels = countOf(luma);
    if (!pixels) return 0;
    const double mean = static_cast<double>(sumOf(luma)) / static_cast<double>(pixels);
    const int32_t brightness = brightnessAt(mean);
    constexpr int32_t kEnough = 160;
    const int32_t used = ends.high - ends.low;
    // A single tone has no range to stretch and would divide by zero, so its mean alone decides.
    if (!used) return brightness;
    // A mean of 60 with ends at 20 and 140 asks for 37. Stretched to the full range the mean would
    // be 85, which asks for 18, and as 120 of the 160 are used, 13 of that count. So 24 are left.
    const int32_t meant = brightnessAt(255 * (mean - ends.low) / used) * std::min(used, kEnough) / kEnough;
    // Held between zero and brightness, so the outcome can shrink to nothing but not change its
    // sign.
    return brightness - std::clamp(meant, std::min(brightness, 0), std::max(brightness, 0));
}

// Writes without looking at brightnessFlag, so the caller has to do that.
Result measureLuma(const MBITMAP* image, MIPAutoFixParam* request) {
    if (!isReadableLuma(image) || !request) return kBadArgument;
    request->brightness = brightnessFor(countBytes(*image));
    return kOk;
}

Result adjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, int32_t chromaStep) {
    if (!areYuvPlanes(image, planes, chromaStep) || !request) return kBadArgument;
    // Nothing is written then, not even a plain copy into planes that differ from those of the
    // image.
    if (!request->brightness) return kOk;
    const auto luma = gammaTable(request->brightness), chroma = chromaTable(request->brightness);
    correctYuv(*image, planes, chromaStep, [&](const Pixel& yuv) {
        return Pixel{{luma[yuv.c[0]], chroma[yuv.c[1]], chroma[yuv.c[2]]}};
    });
    return kOk;
}

}  // namespace

namespace effects {

int32_t measureBrightness(const Photo& photo) { return brightnessFor(LightRange(photo)); }

// At -100 the gamma would be 0 and have no reciprocal, while -99 leaves 0.01.
int32_t limitBrightness(int32_t brightness) { return std::clamp(brightness, -99, 399); }

std::array<uint8_t, 256> gammaTable(int32_t brightness) {
    // A brightness of 20 gives a gamma of 1.2, which lifts 128 to 143. With -20 it is 0.8, which
    // lowers 128 to 107.
    const auto gamma = static_cast<float>((3 * limitBrightness(brightness) + 300) / 300.0);
    const double exponent = 1.0 / gamma;
    // Brings 255 back to 255, short of rounding. Even at -99, 255 to the power of about 100 fits a
    // double.
    const double scale = std::pow(255.0, exponent) / 255;
    std::array<uint8_t, 256> table;
    for (int i = 0; i < 256; ++i)
        table[i] = static_cast<uint8_t>(std::clamp(std::pow(static_cast<double>(i), exponent) / scale, 0.0, 255.0));
    return table;
}

std::array<uint8_t, 256> chromaTable(int32_t brightness) {
    const auto gain =
        static_cast<int32_t>(1024 * (1 + static_cast<float>(std::abs(3 * limitBrightness(brightness))) / 600));
    std::array<uint8_t, 256> table;
    // 130560 is 127.5 times 1024, so 127 stays where it is. At a brightness of 20 the gain is
    // 1126, and 100 moves out to 97.
    for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(toByte((gain * (i - 127) + 130560) >> 10));
    return table;
}

}  // namespace effects

Result GetAutoBrightnessPara_565(const MBITMAP* image, int32_t* brightness) {
    if (!isReadable(image) || !brightness) return kBadArgument;
    *brightness = measureBrightness(*image);
    return kOk;
}

Result MIP_GetAutoBrightnessPara(const MBITMAP* image, int32_t* brightness) {
    if (!image || !brightness) return kBadArgument;
    if (image->colorId != kColorBgr24 && image->colorId != kColorRgb565) return kUnsupported;
    return GetAutoBrightnessPara_565(image, brightness);
}

Result GetAutoBrightnessPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    // With the flag off the caller's value stays, and that is no error.
    if (request->brightnessFlag) request->brightness = measureBrightness(withPlane(*image, plane));
    return kOk;
}

Result AutoBrightnessProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request, const uint8_t*) {
    if (!image || !plane || !request) return kBadArgument;
    if (!request->brightness) return kOk;
    const auto table = gammaTable(request->brightness);
    lookUpRgb(withPlane(*image, plane), {table, table, table});
    return kOk;
}

Result AutoBriPara(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureLuma(image, request);
}
Result AutoBriPara_NV21(const MBITMAP* image, uint8_t* const*, MIPAutoFixParam* request, const uint8_t*) {
    return measureLuma(image, request);
}

Result BrightnessAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request, const uint8_t*) {
    return adjust(image, planes, request, 1);
}
Result BrightnessAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                             const uint8_t*) {
    return adjust(image, planes, request, 2);
}

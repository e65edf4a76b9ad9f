#include <memory>

#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/colour_balance.h"
#include "imagelib/effects/auto/measure.h"
#include "imagelib/pixels/planes.h"
#include "platform/platform.h"

using namespace effects;

namespace {

// All steps see the working copy as a bitmap, whatever they take.
using Measure = Result (*)(const MBITMAP& copy, MIPAutoFixParam& request, int32_t brightness);
using Correct = Result (*)(const MBITMAP& copy, const MIPAutoFixParam& request);

template <auto Step>
Result measure(const MBITMAP& copy, MIPAutoFixParam& request, int32_t brightness) {
    const auto run = [&](auto planes) {
        if constexpr (requires { Step(&copy, planes, &request, nullptr, brightness); })
            return Step(&copy, planes, &request, nullptr, brightness);
        else
            return Step(&copy, planes, &request, nullptr);
    };
    if constexpr (
        requires { Step(&copy, copy.plane[0], &request, nullptr); } ||
        requires { Step(&copy, copy.plane[0], &request, nullptr, brightness); })
        return run(copy.plane[0]);
    else
        return run(copy.plane);
}
template <auto Step>
Result correct(const MBITMAP& copy, const MIPAutoFixParam& request) {
    if constexpr (requires { Step(&copy, copy.plane[0], &request, nullptr); })
        return Step(&copy, copy.plane[0], &request, nullptr);
    else
        return Step(&copy, copy.plane, &request, nullptr);
}

struct Steps {
    Measure balance, saturation, brightness, contrast, sharpness;
    Correct correctBalance, correctSaturation, correctBrightness, correctContrast;
};
constexpr Steps kRgbSteps = {
    measure<GetAutoColorBalancePara>, measure<GetAutoSaturationPara>, measure<GetAutoBrightnessPara>,
    measure<GetAutoContrastPara>,     measure<GetAutoSharpPara>,      correct<AutoColorBalanceProcess>,
    correct<AutoSaturationProcess>,   correct<AutoBrightnessProcess>, correct<AutoContrastProcess>};
constexpr Steps kPlanarSteps = {measure<AutoColorBalancePara>, measure<AutoSaturationPara>, measure<AutoBriPara>,
                                measure<AutoContrastPara>,     measure<AutoSharpPara>,      correct<ColorBalanceAdjust>,
                                correct<SaturationAdjust>,     correct<BrightnessAdjust>,   correct<ContrastAdjust>};
constexpr Steps kNv21Steps = {
    measure<AutoColorBalancePara_NV21>, measure<AutoSaturationPara_NV21>, measure<AutoBriPara_NV21>,
    measure<AutoContrastPara_NV21>,     measure<AutoSharpPara>,           correct<ColorBalanceAdjust_NV21>,
    correct<SaturationAdjust_NV21>,     correct<BrightnessAdjust_NV21>,   correct<ContrastAdjust_NV21>};

const Steps* stepsFor(uint32_t colorId) {
    if (colorId == kColorYuvPlanar22) return &kPlanarSteps;
    if (colorId == kColorNv21) return &kNv21Steps;
    return isFixableRgb(colorId) ? &kRgbSteps : nullptr;
}

struct FreeBlock {
    void operator()(uint8_t* block) const { MMemFree(nullptr, block); }
};
struct WorkingCopy {
    std::unique_ptr<uint8_t, FreeBlock> memory;
    MBITMAP bitmap;
};

Result copyOf(const MBITMAP& image, WorkingCopy& copy) {
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(image.colorId, &layout));
    int32_t pitches[3] = {};
    int64_t lines[3] = {}, bytes = 0;
    for (int p = 0; p < layout.planes; ++p) {
        const int64_t pitch = layout.lineBytes(p, image.width);
        if (pitch > INT32_MAX) return kNoMemory;
        pitches[p] = static_cast<int32_t>(pitch);
        lines[p] = layout.lines(p, image.height);
        bytes += pitch * lines[p];
    }
    copy.memory.reset(static_cast<uint8_t*>(MMemAlloc(nullptr, static_cast<size_t>(bytes))));
    if (!copy.memory) return kNoMemory;
    const Planes planes = planesIn(copy.memory.get(), layout, pitches, lines);
    copyPixels(layout, planes, planesOf(image), image.width, image.height);
    copy.bitmap = image;
    std::copy_n(planes.plane, 3, copy.bitmap.plane);
    std::copy_n(planes.pitch, 3, copy.bitmap.pitch);
    return kOk;
}

// A measured stretch is only partly applied, so that neither end is lost.
void loosen(MIPAutoFixParam& request) {
    request.blackLevel = toI32(request.blackLevel / 1.5);
    if (request.whiteLevel < 220) request.whiteLevel += 10;
}

}  // namespace

Result MIP_GetAutoFixPara(const MBITMAP* image, MIPAutoFixParam* request, MIPAutoFixResult* result) {
    if (!image || !request || !result) return kBadArgument;
    const Steps* const steps = stepsFor(image->colorId);
    if (!steps) return kUnsupported;
    const bool rgb = isFixableRgb(image->colorId);
    if (!hasPixels(*image) || !image->plane[0] || (!rgb && !(image->plane[1] && image->plane[2]))) return kBadArgument;

    // A correction is only worth its time if a later step looks at the picture.
    const bool forSharpness = request->sharpnessFlag;
    const bool forLevels = forSharpness || (rgb && (request->levelsFlag || request->shadows || request->highlights));
    const bool forContrast = forLevels || request->contrastFlag;
    const bool forBrightness = forContrast || request->brightnessFlag;
    const bool forSaturation = forBrightness || request->saturationFlag;
    WorkingCopy working = {nullptr, *image};
    if (forSaturation) ZEL_TRY(copyOf(*image, working));
    const MBITMAP& copy = working.bitmap;

    result->balanceFlag = request->balanceFlag;
    result->saturationFlag = request->saturationFlag;
    result->brightnessFlag = request->brightnessFlag;
    result->contrastFlag = request->contrastFlag;
    result->sharpnessFlag = request->sharpnessFlag;
    result->levelsFlag = request->levelsFlag;

    const auto percent = [](int32_t value) { return std::clamp(value, -100, 100); };
    Result last = kOk;
    if (request->balanceFlag) {
        last = steps->balance(copy, *request, 0);
        dampCast(*request);
    }
    result->blue = percent(request->blue);
    result->green = percent(request->green);
    result->red = percent(request->red);
    if (forSaturation) steps->correctBalance(copy, *request);

    if (request->saturationFlag) last = steps->saturation(copy, *request, 0);
    result->saturation = percent(request->saturation);
    if (forBrightness) steps->correctSaturation(copy, *request);

    if (request->brightnessFlag) last = steps->brightness(copy, *request, 0);
    result->brightness = percent(request->brightness);
    if (forContrast) steps->correctBrightness(copy, *request);

    if (request->contrastFlag) {
        last = steps->contrast(copy, *request, result->brightness);
        loosen(*request);
    }
    result->whiteLevel = std::clamp(request->whiteLevel, 0, 511);
    result->blackLevel = std::clamp(request->blackLevel, -256, 255);
    if (forLevels) steps->correctContrast(copy, *request);

    if (rgb && request->levelsFlag) last = GetAutolevelPara(&copy, copy.plane[0], request, result, nullptr);
    if (rgb && (request->shadows || request->highlights))
        last = GetShadowHighlightPara(&copy, copy.plane[0], request, result);
    if (request->sharpnessFlag) last = steps->sharpness(copy, *request, 0);
    result->sharpness = std::clamp(request->sharpness, 0, 100);
    return last;
}

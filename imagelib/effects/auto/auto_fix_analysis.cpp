/*
 * Finds out how much of each correction a photo needs, and reports it without changing the
 * caller's pixels. MIP_GetAutoFixPara checks its input and hands a wrapper for packed RGB or for
 * YUV to measureAll, which goes through balance, saturation, brightness and contrast, then tones
 * and sharpness. At each of the first four steps it measures if the flag is set, stores a limited
 * value in the result, and tells the wrapper to correct by the unlimited one. The request carries
 * the values from step to step, so it is changed along the way.
 */
#include <memory>

#include "imagelib/effects/auto/brightness.h"
#include "imagelib/effects/auto/colour_balance.h"
#include "imagelib/effects/auto/measured.h"
#include "imagelib/pixels/planes.h"
#include "platform/platform.h"

using namespace effects;

namespace {

// Each measurement sees the photo as the steps before have corrected it.
enum class Step { Balance, Saturation, Brightness, Contrast };

// Packed RGB is corrected row by row while it is measured.
class RgbPhoto {
public:
    explicit RgbPhoto(const MBITMAP& image) : m_photo(image) {
        PixelLayout layout;
        if (mbf_GetPixInfo(image.colorId, &layout) == kOk) m_photo.corrections.cutSamples(layout);
    }
    void measure(Step step, MIPAutoFixParam& request, int32_t brightness) const {
        switch (step) {
            case Step::Balance:
                // Levels correct the colour of the light, too. Both together would do it twice.
                if (request.levelsFlag)
                    request.red = request.green = request.blue = 0;
                else
                    GetAutoColorBalancePara(&m_photo.bitmap, nullptr, &request, nullptr);
                break;
            case Step::Saturation:
                request.saturation = measureSaturation(m_photo);
                break;
            case Step::Brightness:
                request.brightness = measureBrightness(m_photo);
                // Levels bring back black. To darken everything as well would turn white pages grey.
                if (request.levelsFlag) request.brightness = std::max(request.brightness, 0);
                break;
            case Step::Contrast:
                // Contrast has to stay the last case: no label may follow this declaration unless
                // it gets braces of its own.
                const Levels levels = measureContrast(m_photo, brightness);
                request.whiteLevel = levels.high;
                request.blackLevel = levels.low;
        }
    }
    void correct(Step step, const MIPAutoFixParam& request) {
        Corrections& corrections = m_photo.corrections;
        switch (step) {
            case Step::Balance:
                return corrections.balance(request.red, request.green, request.blue);
            case Step::Saturation:
                return corrections.saturate(request.saturation);
            case Step::Brightness:
                return corrections.lookUp(gammaTable(request.brightness));
            case Step::Contrast:
                return corrections.lookUp(tableOf(stretchOf({request.whiteLevel, request.blackLevel})));
        }
    }
    // Levels go into the corrections first, so that shadows are measured on the picture they
    // leave. measureLevels gets the uncorrected bitmap beside the corrected photo.
    void measureTones(const MIPAutoFixParam& request, MIPAutoFixResult& result) {
        if (request.levelsFlag) m_photo.corrections.lookUp(measureLevels(m_photo, m_photo.bitmap, result));
        if (request.shadows || request.highlights) measureShadows(m_photo, request, result);
    }
    Result measureSharpness(MIPAutoFixParam& request) const {
        return effects::measureSharpness(m_photo, &request.sharpness);
    }

private:
    Photo m_photo;
};

// One table per chroma layout. The arrays are indexed by Step, so their entries must keep the
// order of that enum. measureContrast stands apart because it takes the brightness as well and so
// has another signature.
struct YuvSteps {
    decltype(&AutoColorBalancePara) measures[3];
    decltype(&AutoContrastPara) measureContrast;
    decltype(&ColorBalanceAdjust) corrections[4];
};
constexpr YuvSteps kPlanarSteps = {{AutoColorBalancePara, AutoSaturationPara, AutoBriPara},
                                   AutoContrastPara,
                                   {ColorBalanceAdjust, SaturationAdjust, BrightnessAdjust, ContrastAdjust}};
constexpr YuvSteps kNv21Steps = {
    {AutoColorBalancePara_NV21, AutoSaturationPara_NV21, AutoBriPara_NV21},
    AutoContrastPara_NV21,
    {ColorBalanceAdjust_NV21, SaturationAdjust_NV21, BrightnessAdjust_NV21, ContrastAdjust_NV21}};

struct FreeBlock {
    void operator()(uint8_t* block) const { MMemFree(nullptr, block); }
};
// After copyOf the planes of bitmap lie in memory and live as long as it does. Without a copy,
// memory is empty and bitmap points at the caller's pixels, which must not be written.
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
        // Pitches are worked out in 64 bits but stored in 32, so a line that doesn't fit is turned
        // down before the cast.
        if (pitch > INT32_MAX) return kNoMemory;
        pitches[p] = static_cast<int32_t>(pitch);
        lines[p] = layout.lines(p, image.height);
        bytes += pitch * lines[p];
    }
    copy.memory.reset(static_cast<uint8_t*>(MMemAlloc(nullptr, static_cast<size_t>(bytes))));
    if (!copy.memory) return kNoMemory;
    const Planes planes = planesIn(copy.memory.get(), layout, pitches, lines);
    copyPixels(layout, planes, planesOf(image), image.width, image.height);
    // Takes over size and format. The planes and pitches must be replaced afterwards, or the copy
    // would point back at the caller's pixels.
    copy.bitmap = image;
    std::copy_n(planes.plane, 3, copy.bitmap.plane);
    std::copy_n(planes.pitch, 3, copy.bitmap.pitch);
    return kOk;
}

// 4:2:0 has a working copy, which is corrected when somebody looks at it.
class YuvPhoto {
public:
    // Has to come before the other calls, because it picks the table they use.
    Result open(const MBITMAP& image, const MIPAutoFixParam& request) {
        m_steps = isNv21(image.colorId) ? &kNv21Steps : &kPlanarSteps;
        m_copy.bitmap = image;
        // The balance is measured first, and needs no copy.
        const bool isCorrected =
            request.saturationFlag || request.brightnessFlag || request.contrastFlag || request.sharpnessFlag;
        return isCorrected ? copyOf(image, m_copy) : kOk;
    }
    void measure(Step step, MIPAutoFixParam& request, int32_t brightness) {
        const MBITMAP& copy = look(request);
        if (step == Step::Contrast)
            m_steps->measureContrast(&copy, copy.plane, &request, nullptr, brightness);
        else
            m_steps->measures[static_cast<int>(step)](&copy, copy.plane, &request, nullptr);
    }
    // Just counts the step as due, whichever it is, so the calls must come in the order of Step.
    void correct(Step, const MIPAutoFixParam&) { ++m_due; }
    void measureTones(const MIPAutoFixParam&, MIPAutoFixResult&) {}
    Result measureSharpness(MIPAutoFixParam& request) {
        const MBITMAP& copy = look(request);
        return AutoSharpPara(&copy, copy.plane, &request, nullptr);
    }

private:
    // Catches up on the corrections that are due, each once and in order. They read the request
    // now, not when correct was called, so a value must not change after its step. With only
    // sharpness asked for, all four run here at once; with only balance, none does.
    const MBITMAP& look(const MIPAutoFixParam& request) {
        const MBITMAP& copy = m_copy.bitmap;
        for (; m_done < m_due; ++m_done) m_steps->corrections[m_done](&copy, copy.plane, &request, nullptr);
        return copy;
    }

    const YuvSteps* m_steps = nullptr;
    WorkingCopy m_copy;
    int m_due = 0, m_done = 0;
};

// A measured stretch is only partly applied, so that neither end is lost.
void loosen(MIPAutoFixParam& request) {
    // A black level of 30 becomes 20. A white level of 215 becomes 225, while 220 and above stay.
    request.blackLevel = toI32(request.blackLevel / 1.5);
    if (request.whiteLevel < 220) request.whiteLevel += 10;
}

// The flags choose what is measured, not what is applied: with a flag off, the caller's own value
// is still corrected by and reported.
template <class AnyPhoto>
Result measureAll(AnyPhoto&& photo, MIPAutoFixParam& request, MIPAutoFixResult& result) {
    result.balanceFlag = request.balanceFlag;
    result.saturationFlag = request.saturationFlag;
    result.brightnessFlag = request.brightnessFlag;
    result.contrastFlag = request.contrastFlag;
    result.sharpnessFlag = request.sharpnessFlag;
    result.levelsFlag = request.levelsFlag;

    const auto percent = [](int32_t value) { return std::clamp(value, -100, 100); };
    if (request.balanceFlag) {
        photo.measure(Step::Balance, request, 0);
        // Damped before it is stored and applied, so the later steps see the weaker balance.
        dampCast(request);
    }
    result.blue = percent(request.blue);
    result.green = percent(request.green);
    result.red = percent(request.red);
    photo.correct(Step::Balance, request);

    if (request.saturationFlag) photo.measure(Step::Saturation, request, 0);
    result.saturation = percent(request.saturation);
    photo.correct(Step::Saturation, request);

    if (request.brightnessFlag) photo.measure(Step::Brightness, request, 0);
    result.brightness = percent(request.brightness);
    photo.correct(Step::Brightness, request);

    if (request.contrastFlag) {
        // The limited brightness is passed on. Only a measured stretch is loosened, not one the
        // caller has set.
        photo.measure(Step::Contrast, request, result.brightness);
        loosen(request);
    }
    result.whiteLevel = std::clamp(request.whiteLevel, 0, 511);
    result.blackLevel = std::clamp(request.blackLevel, -256, 255);
    photo.correct(Step::Contrast, request);

    photo.measureTones(request, result);
    // A failure here is returned at the end, with the result filled in all the same.
    const Result last = request.sharpnessFlag ? photo.measureSharpness(request) : kOk;
    result.sharpness = std::clamp(request.sharpness, 0, 100);
    return last;
}

}  // namespace

Result MIP_GetAutoFixPara(const MBITMAP* image, MIPAutoFixParam* request, MIPAutoFixResult* result) {
    if (!image || !request || !result) return kBadArgument;
    const bool isYuv = isFixableYuv(image->colorId);
    // Checked before the pixels, so a bitmap of another format gives kUnsupported even if it is
    // empty.
    if (!isYuv && !isFixableRgb(image->colorId)) return kUnsupported;
    if (!hasPixels(*image) || !image->plane[0] || (isYuv && !(image->plane[1] && image->plane[2]))) return kBadArgument;
    if (!isYuv) return measureAll(RgbPhoto(*image), *request, *result);
    YuvPhoto photo;
    ZEL_TRY(photo.open(*image, *request));
    return measureAll(photo, *request, *result);
}

/*
 * Runs single effects on whole bitmaps, after filling in the records of those that depend on the
 * picture. MdUtilFilter is the centre: it checks its arguments, lets s_GetAutoParm measure the
 * source into the caller's record, and hands both to runEffect. The shorter calls below bring a
 * record of their own and go through filter, which adds a resampling step where the destination
 * has another format. Measuring comes before the effect writes, so source and destination may be
 * one bitmap.
 */
#include "imagelib/bitmap/corrections/filter.h"

#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/effect_planes.h"
#include "imagelib/convert/pool.h"
#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/measure.h"

using namespace effects;

namespace {

// The older effects, and one more.
bool isFilter(uint32_t effectId) {
    // The comparison goes by the number of the id, so an effect up to kEffectFocalGray is accepted
    // unless it is named here.
    return effectId == kEffectAutoBrightness ||
           (effectId <= kEffectFocalGray && effectId != kEffectSepia && effectId != kEffectWatercolor);
}

// Zero means that the effect isn't measured; its record then passes with any size and stays as the
// caller wrote it.
uint32_t measuredSize(uint32_t effectId) {
    switch (effectId) {
        case kEffectStretchChannels:
        case kEffectStretch:
            return sizeof(MIPChannelStretchParam);
        case kEffectAutoColor:
            return sizeof(MIPAutoColorParam);
        case kEffectAutoExposure:
            return sizeof(MIPAutoExposureParam);
        case kEffectAutoBrightness:
            return sizeof(MIPAutoBrightnessParam);
        default:
            return 0;
    }
}

// What the picture asks for, where the effect is an automatic one. Other records stay as they are.
Result s_GetAutoParm(uint32_t effectId, const MBITMAP* source, void* record, uint32_t size, int32_t level) {
    if (!source) return kBadArgument;
    const uint32_t expected = measuredSize(effectId);
    if (!expected) return kOk;
    if (size != expected) return kBadArgument;
    constexpr int32_t kUnchanged = 256;
    // The words are gathered here and copied at the end, so a failed measurement leaves the
    // caller's record untouched.
    int32_t words[12] = {};
    if (effectId == kEffectAutoColor) {
        ZEL_TRY(MIP_GetAutoColorFormula(source, nullptr, words));
    } else if (effectId == kEffectAutoBrightness) {
        ZEL_TRY(MIP_GetAutoBrightnessPara(source, words));
        // A measured 28 becomes 5 * 28 / 10 = 14 at level 5. Level -9 counts as 1 and gives 2.
        words[0] = std::clamp(level, 1, 10) * words[0] / 10;
    } else if (effectId != kEffectAutoExposure && isPlain(countRgb(*source))) {
        // Plain pictures get the same gain for each channel and zeros elsewhere, so a stretch
        // doesn't change them.
        for (const int gain : {0, 5, 10}) words[gain] = kUnchanged;
    } else {
        uint32_t bins[1024] = {};
        ZEL_TRY(MIP_GetHistogram(source, effectId, bins));
        // Has to come between counting and the formula, which works out the gains from these bins.
        if (effectId == kEffectStretchChannels) keepColors(*source, bins);
        ZEL_TRY(MIP_GetAutoProcessFormula(bins, effectId, words));
        // No photo is better for less light.
        if (effectId == kEffectAutoExposure) words[0] = std::max(words[0], kUnchanged);
    }
    std::memcpy(record, words, size);
    return kOk;
}

// Compares the first three words only; what follows them in the record doesn't matter.
bool isGreyLight(const void* record) {
    constexpr int32_t kNoGains[3] = {1024, 1024, 1024};
    return std::memcmp(record, kNoGains, sizeof kNoGains) == 0;
}

template <class Record>
Result filter(ZMCMHandle manager, const MBITMAP* source, uint32_t effectId, Record record, MBITMAP* destination,
              int32_t level = 0) {
    // The record was passed by value because MdUtilFilter writes the measured words into it.
    return correctInto(manager, source, destination, [&](MBITMAP* corrected) {
        return MdUtilFilter(manager, source, effectId, &record, sizeof record, corrected, level);
    });
}

}  // namespace

Result runEffect(ZMCMHandle manager, MIPEffect effect, const MBITMAP& frame, __tag_rect rect, const MBITMAP& source,
                 const MBITMAP& destination) {
    const MIPEffectList list = {&effect, 1, 0};
    MdIPWrapperHandle wrapper = nullptr;
    MIPHandle handle = nullptr;
    ZEL_TRY(MdIPWrapperCreateEX(manager, &wrapper, &frame, &frame, &list, &handle));
    const MIPPlanes to = effectPlanes(planesOf(destination)), from = effectPlanes(planesOf(source));
    // The result waits until the wrapper is destroyed, so a failed run releases it as well.
    const Result result = MIPProcess(handle, &to, &from, &rect);
    MdIPWrapperDestroy(wrapper);
    return result;
}

Result MdUtilFilter(ZMCMHandle manager, const MBITMAP* source, uint32_t effectId, void* param, uint32_t paramSize,
                    MBITMAP* destination, int32_t level) {
    // The record must not be null even for effects without one. A null destination or one of
    // another format is refused here too, before anything is measured.
    if (!manager || !hasPicture(source) || !hasPicture(destination) || !haveOneFormat(*source, *destination) || !param)
        return kBadArgument;
    if (!isFilter(effectId)) return kUnsupported;
    ZEL_TRY(s_GetAutoParm(effectId, source, param, paramSize, level));
    MIPEffect effect = {effectId, param, paramSize};
    // The table of gains lifts the shadows a little. A photo in grey light needs none.
    MIPAutoExposureParam unchanged = {256, {}};
    if (effectId == kEffectAutoColor && isGreyLight(param))
        effect = {kEffectAutoExposure, &unchanged, sizeof unchanged};
    // The source is its own frame, and the rectangle covers it all.
    return runEffect(manager, effect, *source, boundsOf(*source), *source, *destination);
}

Result MdUtilsAutoBrightnessFix(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, int32_t level) {
    return filter(manager, source, kEffectAutoBrightness, MIPAutoBrightnessParam{}, destination, level);
}

Result MdUtilsAutoEnhance(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination) {
    return filter(manager, source, kEffectStretchChannels, MIPChannelStretchParam{}, destination);
}

Result MdUtilsSharpen(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t amount) {
    // Checked before the cast below, so a large unsigned amount can't become a negative one.
    if (amount > kMostAmount) return kBadArgument;
    return filter(manager, source, kEffectSharpen, MIPSharpenParam{static_cast<int32_t>(amount)}, destination);
}

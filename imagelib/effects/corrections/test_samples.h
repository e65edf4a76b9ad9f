/*
 * Supplies sample records for the correction effects, as input for tests that run effects from a
 * list. The two larger records are built by functions of their own, and correctionSamples puts
 * them next to the short ones.
 */
#pragma once

#include "imagelib/effects/test_sample.h"

// Lifts the shadows: a parabola.
inline MIPDynamicLightingParam sampleLighting() {
    MIPDynamicLightingParam param = {};
    // The product comes before the division, and the result stays within 0 to 255: 0 and 255 keep
    // their values, while 64 becomes 255 - 191 * 191 / 255 = 112.
    for (int i = 0; i < 256; ++i) param.curve[i] = static_cast<uint8_t>(255 - (255 - i) * (255 - i) / 255);
    return param;
}

// A bit of everything.
inline MIPAutoFixResult sampleFix(int32_t sharpness) {
    MIPAutoFixResult fix = {};
    fix.blue = 20;
    fix.red = -8;
    fix.saturation = 30;
    fix.brightness = 25;
    fix.whiteLevel = 230;
    fix.blackLevel = 12;
    fix.sharpness = sharpness;
    fix.levelsFlag = 1;
    // Red leaves the byte range at both ends: level 5 gives (6000 - 9000) / 1024, below 0, and 255
    // gives 290. Green and blue stay as they are.
    fix.redGain = 1200;
    fix.redOffset = -9000;
    fix.greenGain = fix.blueGain = 1024;
    fix.whitePoint = 240;
    fix.shadowLevel = 60;
    fix.highlightLevel = 180;
    fix.blackPoint = 5;
    fix.shadows = 30;
    fix.highlights = -20;
    return fix;
}

// Pairs take both sides of a switch: exposure below and above 256, and denoise strengths below and
// above 53.
inline std::vector<SampleRecord> correctionSamples(effects::Size) {
    return {
        sample(kEffectStretchChannels,
               MIPChannelStretchParam{{{344, 0, 0, -3435}, {0, 256, 0, 0}, {0, 0, 653, -13055}}}),
        sample(kEffectStretch, MIPChannelStretchParam{{{344, 0, 0, -3327}, {0, 344, 0, -3327}, {0, 0, 344, -3327}}}),
        sample(kEffectAutoColor, MIPAutoColorParam{{1024, 1300, 2100}, {}}),
        sample(kEffectAutoExposure, MIPAutoExposureParam{157, {}}),
        sample(kEffectAutoExposure, MIPAutoExposureParam{388, {}}),
        sample(kEffectAutoBrightness, MIPAutoBrightnessParam{40}),
        sample(kEffectAutoBrightness, MIPAutoBrightnessParam{-40}),
        sample(kEffectWhiteBalance, MIPWhiteBalanceParam{kWhiteBalanceMeasured, 3550, 11}),
        sample(kEffectWhiteBalance, MIPWhiteBalanceParam{kWhiteBalanceShade, 0, 0}),
        sample(kEffectDynamicLighting, sampleLighting()),
        sample(kEffectAutoFix, sampleFix(0)),
        sample(kEffectAutoFix, sampleFix(24)),
        sample(kEffectDenoise, MIPDenoiseParam{{}, {40, 25, 30}, 40}),
        sample(kEffectDenoise, MIPDenoiseParam{{}, {60, 15, 10}, 70}),
    };
}

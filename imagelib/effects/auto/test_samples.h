/*
 * Provides ready-made parameters for a number of effects as a list of sample records. autoSamples
 * writes the short ones out and has sampleLighting and sampleFix build the longer ones.
 */
#pragma once

#include "imagelib/effects/test_sample.h"

// Lifts the shadows: a parabola.
inline MIPDynamicLightingParam sampleLighting() {
    MIPDynamicLightingParam param = {};
    // Runs from 0 at 0 to 255 at 255, with the middle raised: 128 gives 255 - 127 * 127 / 255 =
    // 192. The values stay within a byte, so the cast loses nothing.
    for (int i = 0; i < 256; ++i) param.curve[i] = static_cast<uint8_t>(255 - (255 - i) * (255 - i) / 255);
    return param;
}

// A bit of everything.
inline MIPAutoFixResult sampleFix(int32_t sharpness) {
    // Fields that aren't set below stay 0.
    MIPAutoFixResult fix = {};
    fix.blue = 20;
    fix.red = -8;
    fix.saturation = 30;
    fix.brightness = 25;
    fix.whiteLevel = 230;
    fix.blackLevel = 12;
    fix.sharpness = sharpness;
    fix.levelsFlag = 1;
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

// The size is not used, as none of these parameters depends on it. Several ids occur more than
// once to cover both signs or different strengths; sampleFix comes without sharpening and with 24,
// the most that the measurement in sharpness.cpp asks for.
inline std::vector<SampleRecord> autoSamples(effects::Size) {
    return {
        sample(0x1600, MIPChannelStretchParam{{{344, 0, 0, -3435}, {0, 256, 0, 0}, {0, 0, 653, -13055}}}),
        sample(0x4500, MIPChannelStretchParam{{{344, 0, 0, -3327}, {0, 344, 0, -3327}, {0, 0, 344, -3327}}}),
        sample(0x4600, MIPAutoColorParam{{1024, 1300, 2100}, {}}),
        sample(0x4700, MIPAutoExposureParam{157, {}}),
        sample(0x4700, MIPAutoExposureParam{388, {}}),
        sample(0x5500, MIPAutoBrightnessParam{40}),
        sample(0x5500, MIPAutoBrightnessParam{-40}),
        sample(0x4B00, MIPWhiteBalanceParam{kWhiteBalanceMeasured, 3550, 11}),
        sample(0x4B00, MIPWhiteBalanceParam{kWhiteBalanceShade, 0, 0}),
        sample(0x4D00, sampleLighting()),
        sample(0x5400, sampleFix(0)),
        sample(0x5400, sampleFix(24)),
        sample(0x5700, MIPDenoiseParam{{}, {40, 25, 30}, 40}),
        sample(0x5700, MIPDenoiseParam{{}, {60, 15, 10}, 70}),
    };
}

#pragma once

#include "imagelib/effects/test_sample.h"
#include "imagelib/pixels/color_id.h"

inline MIPLevelsParam sampleLevels(double gamma) {
    static uint8_t output[4][256];
    return {{{10, 240, 5, 250, gamma}, {0, 255, 0, 255, 1}, {20, 200, 0, 255, 0.7}, {0, 255, 255, 0, 2}},
            {output[0], output[1], output[2], output[3]}};
}
inline MIPCurveParam sampleCurves() {
    static uint8_t output[4][256];
    static constexpr uint8_t kX[] = {0, 60, 130, 131, 255}, kY[] = {10, 90, 120, 200, 240};
    return {{{5, kX, kY}, {2, kX, kY}, {3, kX, kY}, {4, kX + 1, kY + 1}}, {output[0], output[1], output[2], output[3]}};
}
// A grey picture of 7 x 5 pixels.
inline MBITMAP sampleTile() {
    static uint8_t pixels[5 * 8];
    for (size_t i = 0; i < sizeof pixels; ++i) pixels[i] = static_cast<uint8_t>(i * 37);
    return {kColorGray8, 7, 5, {8}, {pixels}};
}

inline std::vector<SampleRecord> colourSamples(effects::Size picture) {
    // Where the numbers of points and the pointers of a curve record lie.
    constexpr size_t kCurve = sizeof(MIPCurvePoints), kPointer = sizeof(void*);
    constexpr size_t kLevelOutputs = 4 * sizeof(MIPLevel), kCurveOutputs = 4 * kCurve;
    const auto rowOf = [](size_t from, size_t step) {
        return std::vector<size_t>{from, from + step, from + 2 * step, from + 3 * step};
    };
    std::vector<size_t> curvePointers = rowOf(kCurveOutputs, kPointer);
    for (size_t i = 0; i < 4; ++i) {
        curvePointers.push_back(i * kCurve + kPointer);
        curvePointers.push_back(i * kCurve + 2 * kPointer);
    }
    static uint8_t output[256];
    // Sizes and pointers of a tile.
    const std::vector<size_t> planes = {offsetof(MBITMAP, plane[0]), offsetof(MBITMAP, plane[1]),
                                        offsetof(MBITMAP, plane[2])};
    const std::vector<size_t> sizes = {offsetof(MBITMAP, width), offsetof(MBITMAP, height), offsetof(MBITMAP, pitch)};
    static constexpr uint8_t kColors[] = {200, 50, 100, 30, 90, 220};
    const auto partial = [](int32_t count, int32_t tolerance) {
        return sample(0x5D00, MIPPartialColorParam{kColors, count, tolerance}, {0},
                      {offsetof(MIPPartialColorParam, count)});
    };
    std::vector<SampleRecord> samples = {
        sample(0x1300, MIPBrightnessContrastParam{30, 20}),
        sample(0x1300, MIPBrightnessContrastParam{-20, -60}),
        {0x1800},
        sample(0x1F00, MIPChannelScaleParam{{-30, 0, 90}}),
        {0x2100},
        sample(0x2D00, MIPPosterizeParam{4}),
        {0x3000},
        {0x4800},
        {0x4900},
        sample(0x5000, MIPChannelCurvesParam{40}),
        sample(0x7600, MIPChannelGainsParam{{-30, 5, 90}}),

        sample(0x6F00, sampleLevels(1.4), rowOf(kLevelOutputs, kPointer)),
        sample(0x7000, sampleCurves(), curvePointers, rowOf(0, kCurve)),
        sample(0x7100, MIPNewBrightnessContrastParam{60, 30}),
        sample(0x7100, MIPNewBrightnessContrastParam{-110, -80}),
        sample(0x7200, MIPExposureParam{1}),
        sample(0x7200, MIPExposureParam{-2.5}),

        sample(0x4A00, MIPHighlightsParam{-40, 50, -30, 60}),
        sample(0x7500, MIPTonalRangesParam{50, 40, 30, 20, {}, output}, {offsetof(MIPTonalRangesParam, output)}),
        sample(0x7500, MIPTonalRangesParam{-50, -40, -30, -90, {}, output}, {offsetof(MIPTonalRangesParam, output)}),

        {0x1700},
        {0x1900},
        {0x2700},
        {0x2800},
        {0x2F00},
        {0x3D00},
        {0x4E00},
        sample(0x5800, MIPSingleColorParam{{10, 60, 120}, {250, 220, 90}, 200}),

        sample(0x1400, MIPHueSaturationParam{70, 40}),
        sample(0x1400, MIPHueSaturationParam{-150, -60}),
        {0x2E00},
        {0x3300},
        {0x3C00},
        sample(0x7300, MIPSaturationParam{60}),
        sample(0x7300, MIPSaturationParam{-40}),
        sample(0x7900, MIPSaturationParam{70}),
        sample(0x7900, MIPSaturationParam{-70}),
        sample(0x7800, MIPSplitToneParam{40, 60, 10, 230, 50}),
        partial(2, 0),
        partial(1, 70),

        sample(0x2B00, MIPSpotParam{picture.width / 2, picture.width / 3, picture.height * 2 / 3}),
        {0x3400},
        sample(0x4C00, MIPSpotParam{picture.width * 2 / 3, picture.width / 4, picture.height / 2}),
        sample(0x6700, MIPColorGradientParam{-500}),

        {0x2000},
        sample(0x3700, MIPSurfaceParam{sampleTile(), 0}, planes, sizes),
        sample(0x3900, MIPSurfaceParam{sampleTile(), 1}, planes, sizes),
        sample(0x3800, MIPGridParam{9}),
        sample(0x5600, MIPThresholdParam{sampleTile(), 0}, planes, sizes),
        sample(0x5600, MIPThresholdParam{sampleTile(), 9}, planes, sizes),
        sample(0x5600, MIPThresholdParam{sampleTile(), -3}, planes, sizes),
        sample(0x2600, MIPNoiseParam{10}),
        {0x4F00},
    };
    for (uint32_t range = 0; range < 8; ++range) {
        samples.push_back(sample(0x7700, MIPHslColorParam{range, 70, 50, -40}));
        samples.push_back(sample(0x7700, MIPHslColorParam{range, -60, -50, 60}));
    }
    return samples;
}

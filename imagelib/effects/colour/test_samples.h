/*
 * Builds example records for the colour effects, with settings that differ from neutral and often
 * in both directions. A record that holds pointers or sizes is given along with the offsets at
 * which they lie, worked out here from the layout of the structs. Buffers, points and tiles are
 * static, because the records keep pointers to them after the functions have returned; records
 * from several calls therefore share the same outputs.
 */
#pragma once

#include "imagelib/effects/test_sample.h"
#include "imagelib/pixels/color_id.h"

// The first level goes over all channels after their own. The last one has its output turned
// round, from 255 down to 0.
inline MIPLevelsParam sampleLevels(double gamma) {
    static uint8_t output[4][256];
    return {{{10, 240, 5, 250, gamma}, {0, 255, 0, 255, 1}, {20, 200, 0, 255, 0.7}, {0, 255, 255, 0, 2}},
            {output[0], output[1], output[2], output[3]}};
}
// Places 130 and 131 are neighbours with values 120 and 200, which makes for a steep step. The
// counts of 2 and 3 use only the start of the points, so these curves end at 60 and 130 and stay
// flat from there. The last curve leaves out the first point and starts at 60.
inline MIPCurveParam sampleCurves() {
    static uint8_t output[4][256];
    static constexpr uint8_t kX[] = {0, 60, 130, 131, 255}, kY[] = {10, 90, 120, 200, 240};
    return {{{5, kX, kY}, {2, kX, kY}, {3, kX, kY}, {4, kX + 1, kY + 1}}, {output[0], output[1], output[2], output[3]}};
}
// A grey picture of 7 x 5 pixels.
inline MBITMAP sampleTile() {
    // Rows are 8 bytes apart but 7 pixels wide, so the last byte of each row is no part of the
    // picture.
    static uint8_t pixels[5 * 8];
    // 37 is odd, so the 40 bytes all differ once cut to 8 bits: the eighth is 259 - 256 = 3.
    for (size_t i = 0; i < sizeof pixels; ++i) pixels[i] = static_cast<uint8_t>(i * 37);
    return {kColorGray8, 7, 5, {8}, {pixels}};
}

inline std::vector<SampleRecord> colourSamples(effects::Size picture) {
    // Where the numbers of points and the pointers of a curve record lie.
    constexpr size_t kCurve = sizeof(MIPCurvePoints), kPointer = sizeof(void*);
    // The four output pointers follow right after the four levels or curves.
    constexpr size_t kLevelOutputs = 4 * sizeof(MIPLevel), kCurveOutputs = 4 * kCurve;
    // Offsets of four equal things that lie a step apart.
    const auto rowOf = [](size_t from, size_t step) {
        return std::vector<size_t>{from, from + step, from + 2 * step, from + 3 * step};
    };
    // Twelve pointers: the four outputs, then x and y of each curve. The count comes first in a
    // curve and is padded to the size of a pointer, so x lies one pointer in and y two. With
    // pointers of 8 bytes a curve takes 24, and the second one has x at 32 and y at 40.
    std::vector<size_t> curvePointers = rowOf(kCurveOutputs, kPointer);
    for (size_t i = 0; i < 4; ++i) {
        curvePointers.push_back(i * kCurve + kPointer);
        curvePointers.push_back(i * kCurve + 2 * kPointer);
    }
    static uint8_t output[256];
    // Sizes and pointers of a tile.
    const std::vector<size_t> planes = {offsetof(MBITMAP, plane[0]), offsetof(MBITMAP, plane[1]),
                                        offsetof(MBITMAP, plane[2])};
    // These offsets are counted from the start of a MBITMAP. They hold for the whole record only
    // because the tile is its first member.
    const std::vector<size_t> sizes = {offsetof(MBITMAP, width), offsetof(MBITMAP, height), offsetof(MBITMAP, pitch)};
    // Two colours of three bytes each, so a count above 2 would read past the end.
    static constexpr uint8_t kColors[] = {200, 50, 100, 30, 90, 220};
    const auto partial = [](int32_t count, int32_t tolerance) {
        return sample(kEffectPartialColor, MIPPartialColorParam{kColors, count, tolerance}, {0},
                      {offsetof(MIPPartialColorParam, count)});
    };
    // The spots are placed by the size of the picture, so that their centres lie within it
    // whatever its size.
    std::vector<SampleRecord> samples = {
        sample(kEffectBrightnessContrast, MIPBrightnessContrastParam{30, 20}),
        sample(kEffectBrightnessContrast, MIPBrightnessContrastParam{-20, -60}),
        {kEffectNegative},
        sample(kEffectChannelScale, MIPChannelScaleParam{{-30, 0, 90}}),
        {kEffectFold},
        sample(kEffectPosterize, MIPPosterizeParam{4}),
        {kEffectLighten},
        {kEffectWarm},
        {kEffectCool},
        sample(kEffectChannelCurves, MIPChannelCurvesParam{40}),
        sample(kEffectChannelGains, MIPChannelGainsParam{{-30, 5, 90}}),

        sample(kEffectLevels, sampleLevels(1.4), rowOf(kLevelOutputs, kPointer)),
        sample(kEffectCurve, sampleCurves(), curvePointers, rowOf(0, kCurve)),
        sample(kEffectNewBrightnessContrast, MIPNewBrightnessContrastParam{60, 30}),
        sample(kEffectNewBrightnessContrast, MIPNewBrightnessContrastParam{-110, -80}),
        sample(kEffectExposure, MIPExposureParam{1}),
        sample(kEffectExposure, MIPExposureParam{-2.5}),

        sample(kEffectHighlights, MIPHighlightsParam{-40, 50, -30, 60}),
        sample(kEffectTonalRanges, MIPTonalRangesParam{50, 40, 30, 20, {}, output},
               {offsetof(MIPTonalRangesParam, output)}),
        sample(kEffectTonalRanges, MIPTonalRangesParam{-50, -40, -30, -90, {}, output},
               {offsetof(MIPTonalRangesParam, output)}),

        {kEffectGray},
        {kEffectSepia},
        {kEffectOldPhoto},
        {kEffectGrayNegative},
        {kEffectMoonlight},
        {kEffectFireLight},
        {kEffectWave},
        sample(kEffectSingleColor, MIPSingleColorParam{{10, 60, 120}, {250, 220, 90}, 200}),

        sample(kEffectHueSaturation, MIPHueSaturationParam{70, 40}),
        sample(kEffectHueSaturation, MIPHueSaturationParam{-150, -60}),
        {kEffectVivid},
        {kEffectTint},
        {kEffectInvertedTint},
        sample(kEffectSaturation, MIPSaturationParam{60}),
        sample(kEffectSaturation, MIPSaturationParam{-40}),
        sample(kEffectNaturalSaturation, MIPSaturationParam{70}),
        sample(kEffectNaturalSaturation, MIPSaturationParam{-70}),
        sample(kEffectSplitTone, MIPSplitToneParam{40, 60, 10, 230, 50}),
        partial(2, 0),
        partial(1, 70),

        sample(kEffectSpotlight, MIPSpotParam{picture.width / 2, picture.width / 3, picture.height * 2 / 3}),
        {kEffectGlow},
        sample(kEffectFocalGray, MIPSpotParam{picture.width * 2 / 3, picture.width / 4, picture.height / 2}),
        sample(kEffectColorGradient, MIPColorGradientParam{-500}),

        {kEffectDither},
        sample(kEffectSurface, MIPSurfaceParam{sampleTile(), 0}, planes, sizes),
        sample(kEffectSurface2, MIPSurfaceParam{sampleTile(), 1}, planes, sizes),
        sample(kEffectGrid, MIPGridParam{9}),
        sample(kEffectThresholdScreen, MIPThresholdParam{sampleTile(), 0}, planes, sizes),
        sample(kEffectThresholdScreen, MIPThresholdParam{sampleTile(), 9}, planes, sizes),
        sample(kEffectThresholdScreen, MIPThresholdParam{sampleTile(), -3}, planes, sizes),
        sample(kEffectNoise, MIPNoiseParam{10}),
        {kEffectStrokes},
    };
    // Both ends are included, and each range is sampled twice, with the signs of all three
    // settings turned round.
    for (uint32_t range = kHueReds; range <= kHueMagentas; ++range) {
        samples.push_back(sample(kEffectHslColor, MIPHslColorParam{range, 70, 50, -40}));
        samples.push_back(sample(kEffectHslColor, MIPHslColorParam{range, -60, -50, 60}));
    }
    return samples;
}

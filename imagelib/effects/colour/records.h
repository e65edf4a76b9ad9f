#pragma once

#include "imagelib/pixels/mbitmap.h"

// What callers say about each colour effect. Values out of range are limited; where there is no record, the effect has
// nothing to set.

// --- One table for each channel

struct MIPBrightnessContrastParam {
    int32_t brightness, contrast;  // -128 to 127
};
static_assert(sizeof(MIPBrightnessContrastParam) == 8);

struct MIPChannelScaleParam {
    int32_t percent[3];  // added to red, green and blue: -100 to 255
};
static_assert(sizeof(MIPChannelScaleParam) == 12);

struct MIPPosterizeParam {
    int32_t levels;  // 2 to 10
};
static_assert(sizeof(MIPPosterizeParam) == 4);

struct MIPChannelCurvesParam {
    int32_t strength;  // 0 to 80
};
static_assert(sizeof(MIPChannelCurvesParam) == 4);

struct MIPChannelGainsParam {
    int32_t percent[3];  // added to red, green and blue
};
static_assert(sizeof(MIPChannelGainsParam) == 12);

// --- Tone curves

struct MIPLevel {
    uint8_t inputBlack, inputWhite;  // at least 2 apart
    uint8_t outputBlack, outputWhite;
    double gamma;  // 0.05 to 6
};
struct MIPLevelsParam {
    MIPLevel level[4];   // of all channels, red, green and blue
    uint8_t* output[4];  // each gets the 256 values of its curve
};
static_assert(sizeof(MIPLevelsParam) == (sizeof(void*) == 8 ? 96 : 80));

struct MIPCurvePoints {
    int32_t count;         // at least 2
    const uint8_t *x, *y;  // x never falls. Of points with the same x the last one counts
};
struct MIPCurveParam {
    MIPCurvePoints curve[4];  // of all channels, red, green and blue
    uint8_t* output[4];       // each gets the 256 values of its curve
};
static_assert(sizeof(MIPCurveParam) == (sizeof(void*) == 8 ? 128 : 64));

struct MIPNewBrightnessContrastParam {
    int32_t brightness;  // -150 to 150
    int32_t contrast;    // -100 to 100
};
static_assert(sizeof(MIPNewBrightnessContrastParam) == 8);

struct MIPExposureParam {
    double exposure;  // -5 to 5
};
static_assert(sizeof(MIPExposureParam) == 8);

// --- Parts of the tonal range. All amounts are -100 to 100.

struct MIPHighlightsParam {
    int32_t lights, brightness, softness, shadows;
};
static_assert(sizeof(MIPHighlightsParam) == 16);

struct MIPTonalRangesParam {
    int32_t highlights;     // the upper half
    int32_t shadows;        // the lower half
    int32_t lights, darks;  // all, but one end more than the other
    int32_t ignored[3];
    uint8_t* output;  // gets 256 values of the curve, smoothed for display; may be null
};
static_assert(sizeof(MIPTonalRangesParam) == (sizeof(void*) == 8 ? 40 : 32));

// --- Monochrome

struct MIPSingleColorParam {
    uint8_t dark[3], light[3];  // red, green and blue; Y, U and V for YUV pictures
    uint8_t strength;
};
static_assert(sizeof(MIPSingleColorParam) == 7);

// --- Hue

struct MIPHueSaturationParam {
    int32_t hue;         // degrees, -180 to 180
    int32_t saturation;  // -100 to 100
};
static_assert(sizeof(MIPHueSaturationParam) == 8);

// --- Saturation

struct MIPSaturationParam {  // kEffectSaturation, and kEffectNaturalSaturation, which follows the eye
    int32_t percent;         // -100 to 100
};
static_assert(sizeof(MIPSaturationParam) == 4);

struct MIPSplitToneParam {
    int32_t lightHue, lightStrength;  // degrees, percent
    int32_t balance;                  // -100 to 100: how much belongs to the lights
    int32_t shadowHue, shadowStrength;
};
static_assert(sizeof(MIPSplitToneParam) == 20);

// --- Ranges of hues

struct MIPPartialColorParam {  // all other colours become grey
    const uint8_t* colors;     // red, green and blue of each; null if there is none
    int32_t count;
    int32_t tolerance;  // from 0 on: twice the degrees of hue beyond the first ten
};
static_assert(sizeof(MIPPartialColorParam) == (sizeof(void*) == 8 ? 16 : 12));

enum MIPHueRange : uint32_t {
    kHueReds = 0,
    kHueOranges = 1,
    kHueYellows = 2,
    kHueGreens = 3,
    kHueCyans = 4,
    kHueBlues = 5,
    kHuePurples = 6,
    kHueMagentas = 7,
};
struct MIPHslColorParam {
    uint32_t range;
    int32_t hue, saturation, lightness;  // -100 to 100
};
static_assert(sizeof(MIPHslColorParam) == 16);

// --- Lights

struct MIPSpotParam {  // kEffectSpotlight: dark outside of a circle; kEffectFocalGray: grey there
    int32_t radius;
    int32_t x, y;  // of the centre, limited to the picture
};
static_assert(sizeof(MIPSpotParam) == 12);

struct MIPColorGradientParam {
    int32_t hue;  // of the lower right corner, in degrees
};
static_assert(sizeof(MIPColorGradientParam) == 4);

// --- Patterns. A grey picture is laid over the photo like tiles. It stays the caller's, and must outlive the handle.

struct MIPSurfaceParam {  // kEffectSurface and kEffectSurface2
    MBITMAP relief;       // 128 is flat
    int32_t softness;     // 0 to 2: each step halves the heights
};
static_assert(sizeof(MIPSurfaceParam) == (sizeof(void*) == 8 ? 56 : 40));

struct MIPThresholdParam {  // kEffectThresholdScreen
    MBITMAP thresholds;     // brighter pixels become white
    int32_t size;           // -10 to 10: from a tenth to ten times the picture's
};
static_assert(sizeof(MIPThresholdParam) == (sizeof(void*) == 8 ? 56 : 40));

struct MIPGridParam {
    int32_t cell;  // pixels, at least 2
};
static_assert(sizeof(MIPGridParam) == 4);

// --- Grain

struct MIPNoiseParam {
    int32_t strength;  // 1 to 32
};
static_assert(sizeof(MIPNoiseParam) == 4);

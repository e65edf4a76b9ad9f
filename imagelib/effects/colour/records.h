#pragma once

#include <cstdint>

// What callers say about each colour effect. Values out of range are limited; where there is no record, the effect has
// nothing to set.

// --- One table for each channel

struct MIPBrightnessContrastParam {  // 0x1300
    int32_t brightness, contrast;    // -128 to 127
};
static_assert(sizeof(MIPBrightnessContrastParam) == 8);

struct MIPChannelScaleParam {  // 0x1F00
    int32_t percent[3];        // added to red, green and blue: -100 to 255
};
static_assert(sizeof(MIPChannelScaleParam) == 12);

struct MIPPosterizeParam {  // 0x2D00
    int32_t levels;         // 2 to 10
};
static_assert(sizeof(MIPPosterizeParam) == 4);

struct MIPChannelCurvesParam {  // 0x5000
    int32_t strength;           // 0 to 80
};
static_assert(sizeof(MIPChannelCurvesParam) == 4);

struct MIPChannelGainsParam {  // 0x7600
    int32_t percent[3];        // added to red, green and blue
};
static_assert(sizeof(MIPChannelGainsParam) == 12);

// --- Tone curves

struct MIPLevel {
    uint8_t inputBlack, inputWhite;  // at least 2 apart
    uint8_t outputBlack, outputWhite;
    double gamma;  // 0.05 to 6
};
struct MIPLevelsParam {  // 0x6F00
    MIPLevel level[4];   // of all channels, red, green and blue
    uint8_t* output[4];  // each gets the 256 values of its curve
};
static_assert(sizeof(MIPLevelsParam) == (sizeof(void*) == 8 ? 96 : 80));

struct MIPCurvePoints {
    int32_t count;         // at least 2
    const uint8_t *x, *y;  // x never falls. Of points with the same x the last one counts
};
struct MIPCurveParam {        // 0x7000
    MIPCurvePoints curve[4];  // of all channels, red, green and blue
    uint8_t* output[4];       // each gets the 256 values of its curve
};
static_assert(sizeof(MIPCurveParam) == (sizeof(void*) == 8 ? 128 : 64));

struct MIPNewBrightnessContrastParam {  // 0x7100
    int32_t brightness;                 // -150 to 150
    int32_t contrast;                   // -100 to 100
};
static_assert(sizeof(MIPNewBrightnessContrastParam) == 8);

struct MIPExposureParam {  // 0x7200
    double exposure;       // -5 to 5
};
static_assert(sizeof(MIPExposureParam) == 8);

// --- Parts of the tonal range. All amounts are -100 to 100.

struct MIPHighlightsParam {  // 0x4A00
    int32_t lights, brightness, softness, shadows;
};
static_assert(sizeof(MIPHighlightsParam) == 16);

struct MIPTonalRangesParam {  // 0x7500
    int32_t highlights;       // the upper half
    int32_t shadows;          // the lower half
    int32_t lights, darks;    // all, but one end more than the other
    int32_t ignored[3];
    uint8_t* output;  // gets 256 values of the curve, smoothed for display; may be null
};
static_assert(sizeof(MIPTonalRangesParam) == (sizeof(void*) == 8 ? 40 : 32));

// --- Monochrome

struct MIPSingleColorParam {    // 0x5800
    uint8_t dark[3], light[3];  // red, green and blue; Y, U and V for YUV pictures
    uint8_t strength;
};
static_assert(sizeof(MIPSingleColorParam) == 7);

// --- Hue

struct MIPHueSaturationParam {  // 0x1400
    int32_t hue;                // degrees, -180 to 180
    int32_t saturation;         // -100 to 100
};
static_assert(sizeof(MIPHueSaturationParam) == 8);

// --- Saturation

struct MIPSaturationParam {  // 0x7300, and 0x7900, which follows the eye
    int32_t percent;         // -100 to 100
};
static_assert(sizeof(MIPSaturationParam) == 4);

struct MIPSplitToneParam {            // 0x7800
    int32_t lightHue, lightStrength;  // degrees, percent
    int32_t balance;                  // -100 to 100: how much belongs to the lights
    int32_t shadowHue, shadowStrength;
};
static_assert(sizeof(MIPSplitToneParam) == 20);

// --- Looks of old films and cameras

struct MIPStyleParam {         // 0x5E00 to 0x6400
    int32_t vignette;          // 1 darkens the photo towards its borders, 0 doesn't
    int32_t centerX, centerY;  // in pixels
    int32_t radiusX, radiusY;
};
static_assert(sizeof(MIPStyleParam) == 20);

struct MIPCurveBrightnessParam {  // 0x6A00
    int32_t brightness;           // -30 to 30
};
static_assert(sizeof(MIPCurveBrightnessParam) == 4);

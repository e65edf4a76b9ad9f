#pragma once

#include "imagelib/effects/mip.h"
#include "imagelib/pixels/mbitmap.h"
#include "platform/export.h"
#include "platform/result.h"

// Measures a photo, and says what would improve it. The answers are records of effects. No function writes into the
// picture that it measures, but for the steps that correct a plane, and outputs stay as they were after a failure.

// What auto-fix is to measure, and the values that it uses or finds. Flags are set when they are not 0.
struct MIPAutoFixParam {
    int32_t levelsFlag;                     // packed RGB only
    int32_t balanceFlag, red, green, blue;  // percent
    int32_t saturationFlag, saturation;     // percent
    int32_t brightnessFlag, brightness;     // -83 to 83 when measured
    int32_t contrastFlag, whiteLevel, blackLevel;
    int32_t sharpnessFlag, sharpness;
    int32_t shadows, highlights;  // packed RGB only
};
static_assert(sizeof(MIPAutoFixParam) == 64);

// What light of a colour temperature asks for.
struct MIPWBCoefficients {
    int32_t matrix[9];  // 1024 is 1; rows and columns are blue, green, red
    int32_t white[3];   // the light itself, 0 to 255: blue, green, red
};
static_assert(sizeof(MIPWBCoefficients) == 48);

extern "C" {

// 768 bytes: entry 256 + v is v limited to a byte. The steps below take such a table for their callers' sake; they
// don't read it.
ZEL_EXPORT void Create_ClipTable(uint8_t* table);

// --- Histograms. Counts are added to what the bins hold: clear them first.

// Four histograms of 256 bins, for MIP_GetAutoProcessFormula: red, green, blue, and for exposure the luma.
ZEL_EXPORT Result MIP_GetHistogram(const MBITMAP* image, uint32_t effectId, uint32_t* bins);
// Red, green, blue and grey histograms, in percent with 16 bits behind the point. The first reads 24- and 16-bit
// pictures, the second also 8-bit grey, which fills all four.
ZEL_EXPORT Result MIP_GetHistogramRGB(const MBITMAP* image, uint32_t* const* histograms);
ZEL_EXPORT Result MIP_GetHistogramGray(const MBITMAP* image, uint32_t* const* histograms);
inline constexpr uint32_t kHistogramRgb = 1, kHistogramGray = 2;
// Both flags: the answer is that of the grey one.
ZEL_EXPORT Result MIP_GetCommonHistogram(const MBITMAP* image, uint32_t flags, uint32_t* const* histograms);
// The effect's record from the histograms. Clear it first: words that mean nothing stay as they are.
ZEL_EXPORT Result MIP_GetAutoProcessFormula(const uint32_t* bins, uint32_t effectId, int32_t* record);

// --- Brightness. The plane has the image's colour id, size and pitch.

// For 0x16000777 and 0x15000454; 3 for all others.
ZEL_EXPORT Result MIP_GetAutoBrightnessPara(const MBITMAP* image, int32_t* brightness);
ZEL_EXPORT Result GetAutoBrightnessPara_565(const MBITMAP* image, int32_t* brightness);
// Brightness and contrast in percent, of 0x16000777 and 0x16001777; 3 for all others, with 4 and 50.
ZEL_EXPORT Result MdBitmapBrightnessAnalysis(const MBITMAP* image, int32_t* brightness, int32_t* contrast);
// Measures when the flag is set.
ZEL_EXPORT Result GetAutoBrightnessPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request,
                                        const uint8_t* clipTable);
ZEL_EXPORT Result AutoBrightnessProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request,
                                        const uint8_t* clipTable);
// 4:2:0. These measure whatever the flag says.
ZEL_EXPORT Result AutoBriPara(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                              const uint8_t* clipTable);
ZEL_EXPORT Result AutoBriPara_NV21(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                   const uint8_t* clipTable);
// From the image to the planes, which may be its own.
ZEL_EXPORT Result BrightnessAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                   const uint8_t* clipTable);
ZEL_EXPORT Result BrightnessAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                        const uint8_t* clipTable);

// --- Colour balance: what a cast in the bright greys asks for, in percent. The RGB analysis reads the image itself,
// and only when the flag is set.

ZEL_EXPORT Result GetAutoColorBalancePara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request,
                                          const uint8_t* clipTable);
ZEL_EXPORT Result AutoColorBalancePara(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                       const uint8_t* clipTable);
ZEL_EXPORT Result AutoColorBalancePara_NV21(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                            const uint8_t* clipTable);
ZEL_EXPORT Result AutoColorBalanceProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request,
                                          const uint8_t* clipTable);
ZEL_EXPORT Result ColorBalanceAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                     const uint8_t* clipTable);
ZEL_EXPORT Result ColorBalanceAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                          const uint8_t* clipTable);
// Red, green and blue, -100 to 100, with a yellow cast only partly corrected. Answers 0 and writes nothing for pictures
// that MIP_GetWhiteBalancePara doesn't take.
ZEL_EXPORT Result MIP_GetAutoWhiteBalancePara(const MBITMAP* image, int32_t* percentages);

// --- Saturation: by how many percent it may rise. Packed RGB above 1,048,576 pixels always gets 0: measure a preview.

ZEL_EXPORT Result GetAutoSaturationPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request,
                                        const uint8_t* clipTable);
ZEL_EXPORT Result AutoSaturationPara(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                     const uint8_t* clipTable);
ZEL_EXPORT Result AutoSaturationPara_NV21(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                          const uint8_t* clipTable);
ZEL_EXPORT Result AutoSaturationProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request,
                                        const uint8_t* clipTable);
ZEL_EXPORT Result SaturationAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                   const uint8_t* clipTable);
ZEL_EXPORT Result SaturationAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                        const uint8_t* clipTable);

// --- Contrast: the levels that become white and black; 255 and 0 change nothing. A photo that is to be brightened gets
// them nearer together.

ZEL_EXPORT Result GetAutoContrastPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request,
                                      const uint8_t* clipTable, int32_t brightness);
ZEL_EXPORT Result AutoContrastPara(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                   const uint8_t* clipTable, int32_t brightness);
ZEL_EXPORT Result AutoContrastPara_NV21(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                        const uint8_t* clipTable, int32_t brightness);
ZEL_EXPORT Result AutoContrastProcess(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request,
                                      const uint8_t* clipTable);
ZEL_EXPORT Result ContrastAdjust(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                 const uint8_t* clipTable);
ZEL_EXPORT Result ContrastAdjust_NV21(const MBITMAP* image, uint8_t* const* planes, const MIPAutoFixParam* request,
                                      const uint8_t* clipTable);

// --- All of them

// Measures what the flags ask for, each on the photo as the ones before would correct it, and makes the record of
// auto-fix. Values whose flag is off are used as they are; the request comes back with all that were used. Levels of
// packed RGB correct the colour of the light, so the balance is 0 with them. Takes
// 0x16000777, 0x16001777, 0x37000777, 0x37001777, 0x15000454, 0x15001454, and with any range bits 0x50000811 and
// 0x70000002.
ZEL_EXPORT Result MIP_GetAutoFixPara(const MBITMAP* image, MIPAutoFixParam* request, MIPAutoFixResult* result);

// --- Dynamic lighting: a tone curve of 256 bytes that lifts the shadows of RGB and grey pictures

// Key and shadow strength are 0 to 100; less than 9 and 10 have the same effect as these.
ZEL_EXPORT Result MIP_GetDLightPara(const MBITMAP* image, int32_t key, int32_t shadows, uint8_t* curve);
// Doesn't check the strengths. Clears the curve of pictures that it can't read.
ZEL_EXPORT Result MdDL_CreateParam(const MBITMAP* image, int32_t key, int32_t shadows, uint8_t* curve);

// --- Levels, shadows and highlights of packed RGB

// Stretches each channel, in the result and on the plane, whether the photo needs it or not. The image's own plane is
// the photo before all steps; it may be missing, or the same.
ZEL_EXPORT Result GetAutolevelPara(const MBITMAP* image, uint8_t* plane, const MIPAutoFixParam* request,
                                   MIPAutoFixResult* result, const uint8_t* clipTable);
ZEL_EXPORT Result GetShadowHighlightPara(const MBITMAP* image, const uint8_t* plane, const MIPAutoFixParam* request,
                                         MIPAutoFixResult* result);

// --- Sharpness: soft photos get an amount up to 24.

ZEL_EXPORT Result GetAutoSharpPara(const MBITMAP* image, const uint8_t* plane, MIPAutoFixParam* request,
                                   const uint8_t* clipTable);
// Also for NV21.
ZEL_EXPORT Result AutoSharpPara(const MBITMAP* image, uint8_t* const* planes, MIPAutoFixParam* request,
                                const uint8_t* clipTable);
struct MIPSharpnessImage {
    uint32_t colorId;
    int32_t width, height;
};
// Adds row y to the sums, one for each whole block of the width. A block's last row raises the measure to the strongest
// block, and clears the sums. The rows are the one above, y itself, and the one below.
ZEL_EXPORT void getSharpness(double* sums, const MIPSharpnessImage* image, const uint8_t* const* rows,
                             int32_t blockSize, int32_t y, double* measure);

// --- The colour of the light

// What makes the neutral areas grey: gains for red, green and blue, 1024 is 1. The histogram is not read.
ZEL_EXPORT Result MIP_GetAutoColorFormula(const MBITMAP* image, const uint32_t* bins, int32_t* gains);
ZEL_EXPORT Result MIP_GetAutoWBPara(const MBITMAP* image, int32_t* temperature, int32_t* tint);
// Answers 0 and writes nothing for pictures that are not 24-bit, 0x37000777, 0x37001777 or 16-bit 5-6-5.
ZEL_EXPORT Result MIP_GetWhiteBalancePara(const MBITMAP* image, MIPWhiteBalanceParam* param);
// Temperature and tint are limited to their ranges.
ZEL_EXPORT Result SetWBTemperatureTint(const int32_t* temperature, const int32_t* tint,
                                       MIPWBCoefficients* coefficients);

}  // extern "C"

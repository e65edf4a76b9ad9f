#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "platform/export.h"
#include "platform/result.h"

// Measures a photo, and says what would improve it. The answers are records of effects. No function writes into the
// picture that it measures, but for the steps that correct a plane, and outputs stay as they were after a failure.

inline constexpr uint32_t kEffectStretchChannels = 0x1600;
inline constexpr uint32_t kEffectStretch = 0x4500;
inline constexpr uint32_t kEffectAutoExposure = 0x4700;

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

}  // extern "C"

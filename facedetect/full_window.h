#pragma once

#include "facedetect/full_cascade.h"

// Where the deviation is measured, for windows of 20 x factor pixels.
void zfSetImagesForHaarClassifierCascade(ZFFullCascade* cascade, double factor);

// Runs one window of the scale that was set last; `scaleIndex` is that scale's: 4 for 1.0, 2 for 1.44.
// 1: a face, with its score. 0: flat, or refused by the first stage. -k: refused by stage k, counted from 0.
int32_t zfRunLUTHaarClassifierCascade(const ZFFullCascade* cascade, int32_t x, int32_t y, int32_t rotation,
                                      int32_t scaleIndex, int32_t* score);

// The votes of a stage, for each rotation. `window` is the window's first element among the sums.
int32_t zfComputeStageSum(const facedetect::FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                          const int32_t* window);
int32_t zfComputeStageSum2(const facedetect::FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window);
int32_t zfComputeStageSum3(const facedetect::FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window);
int32_t zfComputeStageSum4(const facedetect::FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window);

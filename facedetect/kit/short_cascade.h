#pragma once

// Cascades on small pictures whose images have rows of 256 or 512 elements. Detection does not call them. Results are
// those of runSparseClassifier_32shift, but scores are divided by the number of all stages.

#include "facedetect/full_cascade.h"
#include "facedetect/sparse_window.h"

// Full cascades at scale 1, from 16-bit sums. Features are read from their packed words, whose order follows the
// rotation plus `selector`. A word has no room for a kind-7 feature, which is read from its rectangles.
int32_t runClassifier_8(const ZFFullCascade* cascade, const ZFWindow* window, int32_t selector, int32_t rotation,
                        int32_t* score, int32_t startStage);
int32_t runClassifier_9(const ZFFullCascade* cascade, const ZFWindow* window, int32_t selector, int32_t rotation,
                        int32_t* score, int32_t startStage);

// The votes of one stage, by rotation and row length.
using ZFShortStageSum = int32_t(const facedetect::FullStage* stage, const uint32_t* packed, int32_t inverseDeviation,
                                const uint16_t* window);
ZFShortStageSum zfComputeShortStageSum_8, zfComputeShortStageSum2_8, zfComputeShortStageSum3_8,
    zfComputeShortStageSum4_8;
ZFShortStageSum zfComputeShortStageSum_9, zfComputeShortStageSum2_9, zfComputeShortStageSum3_9,
    zfComputeShortStageSum4_9;

// The inverse deviations of windows at scale 1, whose sums must stay below 2^16. Positions: an element's index, or
// y x 256 + x.
void ComputeInvVar_FD(const ZFFullCascade* cascade, ZFWindow* windows, int32_t count);
void ComputeInvVar_FT(const ZFFullCascade* cascade, ZFWindow* windows, int32_t count);

// Sparse cascades with 16-bit offsets: all granule images of a set have to fit into 64 KB. The first granule of each
// two comes from the first set. Positions are y x 256 + x. False without memory.
bool gvrt_InitialSparseCascade(ZFSparseCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum,
                               const ZFImage* const first[facedetect::kGranuleLevels],
                               const ZFImage* const second[facedetect::kGranuleLevels]);
int32_t gvrt_runSparseClassifier(const ZFSparseCascade* cascade, const ZFWindow* window, int32_t rotation,
                                 int32_t* score, int32_t startStage);
int32_t zfComputeByteStageSum(const facedetect::SparseStage* stage, const uint32_t* packed, int32_t inverseDeviation,
                              const uint8_t* first, const uint8_t* second);
void gvrt_ComputeSparseInvVar(const ZFSparseCascade* cascade, int32_t scaleIndex, ZFWindow* windows, int32_t count);

// One window of the search, with its deviation. A flat one answers 0 and the score 0. The first takes the quick root
// alone, which is coarse for windows of very high contrast.
int32_t gvrt_zfRunLUTSparseClassifierCascade(const ZFSparseCascade* cascade, int32_t x, int32_t y, int32_t rotation,
                                             int32_t* score);
int32_t gvrt_zfRunLUTSparseClassifierCascade_32shift(const ZFSparseCascade* cascade, int32_t x, int32_t y,
                                                     int32_t rotation, int32_t* score);

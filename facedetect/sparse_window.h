#pragma once

#include "facedetect/sparse_cascade.h"

// A window of a level. All images of the search have one pitch, so one number finds it in each of them.
struct ZFWindow {
    int32_t position;          // y x pitch + x
    int32_t inverseDeviation;  // 0: flat
};

void zfSetImagesForSparseClassifierCascade(ZFSparseCascade* cascade, double factor);
void gvrt_ComputeSparseInvVar_32shift(const ZFSparseCascade* cascade, int32_t scaleIndex, ZFWindow* windows,
                                      int32_t count);
// From the given stage on. 1: all passed, else -k for the stage k that refused. The score is written in both cases.
int32_t runSparseClassifier_32shift(const ZFSparseCascade* cascade, const ZFWindow* window, int32_t rotation,
                                    int32_t* score, int32_t startStage);

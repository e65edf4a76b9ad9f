#pragma once

#include "facedetect/engine.h"

// One step of the search; kFaceNoMemory when the photo's lists cannot be made. The engine says when it has finished.
int32_t gvrt_zfHaarDetectObjects(MMemContext memory, FaceEngineHandle* handle, ZFDProgressCallback progress,
                                 void* user);

// A whole level at once, for the current rotation.
void SearchLoopBasingonFeature1(MMemContext memory, FaceEngine* engine, const facedetect::TrackedFaces* tracked);

// One view: over all positions, or over the next part of them.
void FaceBasedSearching_oneloop_sparse(MMemContext memory, const facedetect::TrackedFaces* tracked, int32_t view,
                                       ZFSeq* candidates, FaceEngine* engine);
void FaceBasedSearching_oneloop_2scale_sparse(MMemContext memory, const facedetect::TrackedFaces* tracked, int32_t view,
                                              ZFSeq* candidates, FaceEngine* engine);

// Keeps a hit, and looks for a second one beside it. `next` is the position that will be tested anyway, or null.
void GreedySearchFaceCandidate(MMemContext memory, const ZFWindow* position, const ZFWindow* next,
                               ZFSparseCascade* cascade, ZFSeq* candidates, int32_t confidence, int32_t view,
                               FaceEngine* engine);

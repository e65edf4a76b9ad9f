#pragma once

#include "facedetect/engine.h"

// Looks at every new face again, closely and in five sizes. Two hits that agree confirm it; without them it is dropped.
void verifyOutputRectangle(MMemContext memory, facedetect::TrackedFaces* tracked, FaceEngine* engine);

// The height of a hit that has found its partner.
inline constexpr int32_t kPairedHit = -1;

// Pairs the newest hit with an earlier one. 1: a pair was formed, and is the outcome.
int32_t FDGroupSeqElement(MMemContext memory, ZFSeq* hits, FaceEngine* engine, facedetect::Candidate* outcome);

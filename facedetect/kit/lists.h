#pragma once

// Further things to do with candidates. Detection does not call them.

#include "facedetect/engine.h"

// From the photo's pixels to those of the current level.
void TransformImageCoordinatestoDetectionCoordinatesFD(const FaceEngine* engine, int32_t x, int32_t y, int32_t size,
                                                       int32_t* levelX, int32_t* levelY, int32_t* levelSize);
// The first list gets what the other four hold, and they keep it.
void CollectRemainRect(MMemContext memory, FaceEngine* engine);
// Takes out the hits that verification has paired; the scratch list is left empty.
void FDPurifyFaceSeqEle(MMemContext memory, ZFSeq* hits, ZFSeq* scratch);
// Pairs the newest hit with an earlier one. A pair becomes a face at once, and its place is not searched again.
int32_t FDGroupSeqEleandDataAssociation(MMemContext memory, ZFSeq* hits, ZFSeq* groups, FaceEngine* engine,
                                        facedetect::TrackedFaces* tracked, ZFD_FACERES* result,
                                        ZFDProgressCallback progress, void* user);

#pragma once

// From grouped hits to faces.

#include "facedetect/engine.h"

// Hands the groups to the faces that are known already, and makes new faces of the others, in the order that the output
// priority asks for. The groups that stay are those for which there was no room. 1: every face that still had to be
// verified found its group, and the list is full.
int32_t DataAssociationandCallback(facedetect::TrackedFaces* tracked, FaceEngine* engine, ZFSeq* groups,
                                   MMemContext memory, ZFD_FACERES* result, ZFDProgressCallback progress, void* user);

namespace facedetect {

// At the end of the photo: drops what was not verified, and fills the list from hits that are very sure.
void selectRemainingFaces(TrackedFaces& tracked, FaceEngine& engine, MMemContext memory);

}  // namespace facedetect

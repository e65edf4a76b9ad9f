#pragma once

// Which sizes of faces are searched for, and where.

#include "facedetect/engine.h"

namespace facedetect {

// From the largest face that fits to the smallest.
void startLevels(FaceEngine& engine);
void startRotations(FaceEngine& engine);
int32_t lastRotation(const FaceEngine& engine);

void prepareLevel(FaceEngine& engine, const TrackedFaces& tracked);
// Lists the windows whose middle is skin. Both kinds of search go a little further on different sides.
void listPositions(FaceEngine& engine, int32_t margin);
inline constexpr int32_t kMarginWhole = 10, kMarginStepped = 9;

}  // namespace facedetect

// Faces much smaller than the largest one are not searched for.
void UpdateMaxFaceFactor(FaceEngine* engine, const facedetect::TrackedFaces* tracked);

// Where faces are already known, in the level's pixels.
void convetSeqtoDetectScale(MMemContext memory, const facedetect::TrackedFaces* tracked, ZFSeq* areas,
                            FaceEngine* engine);
bool isInVeryfiedArea(ZFSeq* areas, int32_t x, int32_t y);

#pragma once

#include "facedetect/engine.h"

// The faces as the caller gets them, still in pixels of the working image.
void gvrt_zfFDExpSmooth(ZFD_FACERES* result, facedetect::TrackedFaces* tracked, const FaceEngine* engine);

// A square around the middle of a box, `factor` times as wide.
void ResizeRectangle(__tag_rect* square, int32_t left, int32_t top, int32_t right, int32_t bottom, float factor);

namespace facedetect {

void scaleToPhoto(ZFD_FACERES& result, const FaceEngine& engine);

}  // namespace facedetect

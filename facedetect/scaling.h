#pragma once

#include <cstdint>

struct FaceEngine;

enum class ZoomMode { kLevel, kPhoto };

// kPhoto: the photo's luminance as the working image, and its colours as the mask of skin. kLevel: the working image as
// the level's picture. Both bilinear, with the middles of the pixels on one another.
void ZoomFDAndToGray_YUV422(FaceEngine* engine, ZoomMode mode);

// A square around a place, `zoom` pixels to one. Beyond its edges the source goes on as it ends.
void ZoomFDYUV420Y_bilinear_rect(uint8_t* destination, int32_t destinationPitch, const uint8_t* source,
                                 int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                                 int32_t destinationWidth, int32_t destinationHeight, float zoom, int32_t centreX,
                                 int32_t centreY);

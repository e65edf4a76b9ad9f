#pragma once

// Further ways to change a picture's size. Detection does not call them. All planes are 8 bits deep.

#include "facedetect/image.h"

// Packed B, G, R bytes, bilinear, into planes of luminance and half-size chroma.
struct ZFPlanes {
    uint8_t *y, *u, *v;
    int32_t yPitch, uPitch, vPitch;
};
void B8G8R8ToYUV420_Bistretch(const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                              const ZFPlanes* planes, int32_t width, int32_t height);

// The nearest pixel. Steps are in 1/1024 pixel of the source.
void NNResize_fixZoomLevel(uint8_t* destination, int32_t destinationPitch, int32_t width, int32_t height,
                           const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                           int32_t step);
// The same from packed Y0 U Y1 V into planes; those of chroma have half the width.
void ZoomFDYUV_YUV422(const ZFPlanes* planes, int32_t width, int32_t height, const uint8_t* source, int32_t sourcePitch,
                      int32_t sourceWidth, int32_t sourceHeight, int32_t step);

// The mean of the area that each new pixel covers: `factor` pixels, at least 1, around a centre.
void zfResize_area_rect(uint8_t* destination, int32_t destinationPitch, int32_t width, int32_t height,
                        const uint8_t* source, int32_t sourcePitch, int32_t sourceWidth, int32_t sourceHeight,
                        float factor, int32_t centreX, int32_t centreY);
// The same for a whole picture by its 32-bit integral image. One ratio, of the widths, serves both directions. `work`
// has room for two numbers for each pixel of the longer new side, and two more.
void zfResize_area(int32_t* work, const ZFImage* source, const ZFImage* destination, const ZFImage* integral,
                   int32_t sourceSize, int32_t sourceRows, int32_t width, int32_t height);

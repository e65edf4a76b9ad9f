#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"

// Crops, quarter turns, flips and resizes of one picture, folded into whole numbers. A plain value: copy it to try
// something.
struct MOP {
    int32_t sourceWidth = 0, sourceHeight = 0;
    double exactWidth = 0, exactHeight = 0;               // the source again, before rounding
    __tag_rect crop = {};                                 // in source pixels
    int32_t destinationWidth = 0, destinationHeight = 0;  // the outcome
    // All of the source, uncropped, at the outcome's scale and orientation, and the outcome's place in it.
    int32_t fullWidth = 0, fullHeight = 0;
    __tag_rect region = {};
    uint8_t rotationType = 0;
    double scaleX = 1, scaleY = 1;  // along the source's axes
};

struct MOP_INFO {
    int32_t destinationWidth, destinationHeight;
    int32_t rotation;
    uint32_t flip;
    int32_t sourceWidth, sourceHeight;
    __tag_rect crop;
    __tag_rect region;
    int32_t fullWidth, fullHeight;
};

Result MOP_Create(int32_t width, int32_t height, MOP* operation);
Result MOP_CreateEx(double width, double height, MOP* operation);
MOP_INFO MOP_GetInfo(const MOP& operation);
void MOP_GetSrcSize_Double(const MOP& operation, double* width, double* height);

// Everything at once. A destination without a size gets the crop's.
Result MOP_SetInfo(MOP& operation, const __tag_rect& crop, int32_t rotation, uint32_t flip, int32_t destinationWidth,
                   int32_t destinationHeight);
Result MOP_Crop(MOP& operation, const __tag_rect& rect);  // in pixels of the outcome
Result MOP_Rotate(MOP& operation, int32_t degrees);       // 2 for what isn't a quarter turn
Result MOP_Flip(MOP& operation, uint32_t flip);
Result MOP_Resize(MOP& operation, int32_t width, int32_t height);

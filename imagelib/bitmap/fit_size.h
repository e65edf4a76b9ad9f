#pragma once

#include "imagelib/bitmap/bitmap.h"

// How large a picture becomes for a box, and which part of it is shown. Ratios are counted in 1/1024, so results may be
// a pixel off the box.

struct FittedPicture {
    __tag_size size = {};    // of the whole scaled picture
    __tag_rect window = {};  // what is delivered of it
};

// Into the box with `inside`, else over all of it. Small pictures grow.
void _CalcFitImageSizeUpResample(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height, bool inside);
// The size is the picture's and becomes the scaled one. `crop` covers the box and shows its middle; with `shrink` only
// if the picture is larger both ways. Pictures inside the box stay as they are.
Result MdUtilsCalcFitin_OutSize(__tag_size* size, __tag_rect* window, const __tag_size* box, bool crop, bool shrink);
// The same, and small pictures grow to the box.
Result MdUtilsCalcFitin_OutSizeUpResample(__tag_size* size, __tag_rect* window, const __tag_size* box, bool crop);

FittedPicture fitPicture(__tag_size picture, __tag_size box, int32_t fitMode, bool shrink);
// What a thumbnail becomes that stands for its photo.
FittedPicture fitPreview(__tag_size picture, __tag_size box, int32_t fitMode);

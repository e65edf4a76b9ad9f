#pragma once

#include "facedetect/image.h"

// The means of all squares of 2^level pixels in the region of width x height pixels from (x0, y0) on, each at its upper
// left pixel. Places whose square would leave the region are left as they are: no feature reads them. Levels 0 to 3.
void gvrt_ComputeimgpyramidbasedonIntegral(const ZFImage* means, const ZFImage* integral, int32_t width, int32_t height,
                                           int32_t level, int32_t x0, int32_t y0);

#pragma once

#include "imagelib/bitmap/bitmap.h"

struct StepOptions {
    uint32_t scale = 1;                     // at most: 1, 2, 4 or 8
    uint32_t resample = kResampleBilinear;  // or nearest, or 0
    // 16-bit pixels are dithered out of bands of the photo's own luma and chroma.
    bool throughYuv = false;
    // A picture between the decoder's size and the bitmap's makes strong reductions smoother.
    bool halfWay = false;
    // Decodes beside the bitmap, which then changes only when all is there.
    bool separate = false;
    // Takes the samples for studio range, which gives more contrast.
    bool resetsRange = true;
    const int32_t* tableU = nullptr;
    const int32_t* tableV = nullptr;
};

Result startStepLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                     const StepOptions& options, MdStepLoadHandle* load, uint32_t* steps);

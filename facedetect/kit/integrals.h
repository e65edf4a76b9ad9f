#pragma once

// Further builders of integral images. Detection does not call them.

#include "facedetect/integral.h"

// As the builder of the search, but for what each comment says.
// Pixels are halved first, so that 18 x 18 of them fit into 16 bits.
void izfIntegralImage_8u16u_32s_C1R_FD(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                       uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height);
// Halved too. The squares need no rows behind their height + 1.
void izfIntegralImage_8u16u_32s_C1R_FT(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                       uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height);
// The squares need one row behind their height + 1.
void izfIntegralImage_8u16u_32s_C1R_SPARSE_FT(const uint8_t* source, int32_t sourceStep, uint16_t* sum, int32_t sumStep,
                                              uint32_t* squares, int32_t squaresStep, int32_t width, int32_t height);

// Also into larger images, and with 64-bit squares. Nothing happens when an image is too small or of another type.
void gvrt_zfIntegral(ZFImage* source, ZFImage* sum, ZFImage* squares);

// Where a picture has edges, as a small picture of its own and its integral image.
struct ZFEdgeMap {
    ZFImage* sum;      // of the picture, 32 bits
    ZFImage* edges;    // 8 bits
    ZFImage* edgeSum;  // 32 bits, one column and one row larger
};
// Three bands of 4 x 3 pixels, one below the other: how much brighter the middle one is, from every second column and
// third row on. From level 2 on the bands stand side by side, with columns and rows exchanged.
void gvrt_GetHaarEdgeSumMap(ZFEdgeMap* map, int32_t level);

/*
 * Fills integral images by handing the work to the shared row loops. One builder takes raw
 * pointers and steps as given and keeps 16-bit sums; the other first compares the shapes and
 * element types of its images and returns without writing when they do not match.
 */
#include "facedetect/integral.h"

#include <algorithm>

#include "facedetect/integral_rows.h"

using namespace facedetect;

void izfIntegralImage_8u16u_32s_C1R_Sparse_32shift(const uint8_t* source, int32_t sourceStep, uint16_t* sum,
                                                   int32_t sumStep, uint32_t* squares, int32_t squaresStep,
                                                   int32_t width, int32_t height) {
    integrate<WholePixels, uint64_t>({source, sourceStep, width, height}, {sum, sumStep}, {squares, squaresStep});
}

void gvrt_zfIntegral_smallrect(ZFImage* source, ZFImage* sum, ZFImage* squares) {
    ZFMat matrices[3];
    const ZFMat* from = gvrt_zfGetMat(source, &matrices[0], nullptr);
    const ZFMat* to = gvrt_zfGetMat(sum, &matrices[1], nullptr);
    const ZFMat* toSquares = gvrt_zfGetMat(squares, &matrices[2], nullptr);
    if (!from || !to || to->columns != from->columns + 1 || to->rows != from->rows + 1) return;
    if (from->elementType() != kBytes || to->elementType() != kInts) return;
    // The loop below is built for 32-bit squares, so 64-bit ones are turned away here.
    if (toSquares && toSquares->elementType() == kLongInts) return;
    if (squares && (!toSquares || toSquares->columns <= from->columns || toSquares->rows <= from->rows)) return;
    integrateExactly<int32_t>(*from, *to, toSquares);
}

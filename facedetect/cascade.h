#pragma once

// What both families of cascades share: the images they read, and the square in which a window's deviation is measured.

#include "facedetect/geometry.h"
#include "facedetect/image.h"

namespace facedetect {

// Corners of the inner square, as elements behind the window's first one.
struct SquareCorners {
    int32_t at[4];
};

struct CascadeHead {
    int32_t stageCount;  // may be lowered, to run the first stages alone
    int32_t scaleCount;
    int32_t width, height;
    const uint32_t* tableEnd;
    ZFMat sum, squares, shortSum;
    SquareCorners sumCorners, squaresCorners, shortSumCorners;
};

// A factor of 0 or less changes nothing.
void setCorners(CascadeHead& cascade, double factor);
void bindImages(CascadeHead& cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum);

template <class Element>
int32_t pitchOf(const ZFMat& matrix) {
    return matrix.step / static_cast<int32_t>(sizeof(Element));
}

}  // namespace facedetect

#pragma once

// What both families of cascades share: the images they read, and the square in which a window's deviation is measured.

#include "facedetect/geometry.h"
#include "facedetect/image.h"

namespace facedetect {

// Corners of the inner square, as elements behind the window's first one.
struct SquareCorners {
    int32_t at[4];

    // Modulo the elements' size.
    template <class Element>
    Element sum(const Element* window) const {
        return static_cast<Element>(window[at[0]] - window[at[1]] - window[at[2]] + window[at[3]]);
    }
    // 16 bits hold the sum of half a window, but not of a whole one. The lower half starts `half` elements further.
    int32_t sumOfHalves(const uint16_t* window, int32_t half) const {
        const int left = window[at[0] + half], right = window[at[1] + half];
        const auto top = static_cast<uint16_t>(window[at[0]] - window[at[1]] - left + right);
        const auto bottom = static_cast<uint16_t>(left - right - window[at[2]] + window[at[3]]);
        return top + bottom;
    }
};

struct CascadeHead {
    int32_t stageCount;  // may be lowered, to run the first stages alone
    int32_t scaleCount;
    int32_t width, height;
    int32_t areas[kScales];  // pixels of the inner square
    const uint32_t* tableEnd;
    ZFMat sum, squares, shortSum;
    SquareCorners sumCorners, squaresCorners, shortSumCorners;
};

void readHeader(CascadeHead& cascade, const uint32_t* table, int32_t scaleCount);
// A factor of 0 or less changes nothing.
void setCorners(CascadeHead& cascade, double factor);
void bindImages(CascadeHead& cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum);

template <class Element>
int32_t pitchOf(const ZFMat& matrix) {
    return matrix.step / static_cast<int32_t>(sizeof(Element));
}

}  // namespace facedetect

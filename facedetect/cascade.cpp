/*
 * Prepares the part of a cascade that both families share. The stage count and the window's size
 * come from the table, the image headers from bindImages, and setCorners turns a window scale into
 * element offsets for each image. It reads the pitches of the bound images, so bindImages has to
 * come first.
 */
#include "facedetect/cascade.h"

namespace facedetect {

namespace {

SquareCorners cornersIn(int32_t pitch, const WindowScale& scale) {
    // Offsets into an integral image: with pitch 100, border 2 and inner 16 the corners lie at
    // 202, 218, 1802 and 1818.
    const int32_t near = scale.border, far = scale.border + scale.inner;
    return {{near * pitch + near, near * pitch + far, far * pitch + near, far * pitch + far}};
}

}  // namespace

void readHeader(CascadeHead& cascade, const uint32_t* table, int32_t scaleCount) {
    cascade.stageCount = static_cast<int32_t>(table[1]);
    cascade.scaleCount = scaleCount;
    cascade.width = static_cast<int32_t>(table[2]);
    cascade.height = static_cast<int32_t>(table[3]);
    for (int index = 0; index < kScales; ++index) {
        const int side = windowScaleAt(index).inner;
        cascade.areas[index] = side * side;
    }
}

void setCorners(CascadeHead& cascade, double factor) {
    if (factor <= 0) return;
    const WindowScale scale = windowScale(factor);
    cascade.sumCorners = cornersIn(pitchOf<int32_t>(cascade.sum), scale);
    cascade.shortSumCorners = cornersIn(pitchOf<uint16_t>(cascade.shortSum), scale);
    // The squares may have 32 or 64 bits, and the pitch must count elements, not bytes.
    const bool isLong = cascade.squares.elementType() == kLongInts;
    cascade.squaresCorners =
        cornersIn(isLong ? pitchOf<int64_t>(cascade.squares) : pitchOf<int32_t>(cascade.squares), scale);
}

void bindImages(CascadeHead& cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum) {
    // 16-bit elements have no type of their own, so the header is taken as it is.
    const auto bind = [](ZFMat& matrix, ZFImage* image) {
        if (!gvrt_zfGetMat(image, &matrix, nullptr))
            matrix = {kMatrixMark | 2, image->pitch, nullptr, image->data, image->height, image->width};
    };
    bind(cascade.sum, sum);
    bind(cascade.squares, squares);
    bind(cascade.shortSum, shortSum);
}

}  // namespace facedetect

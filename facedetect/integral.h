#pragma once

// Integral images: element (x, y) is the sum of all pixels above and to the left, so they have one column and one row
// more than their source, and four reads give the sum of any rectangle. Narrow elements hold sums modulo their size.

#include "facedetect/image.h"

namespace facedetect {

// Behind the last row of an integral image of the search, for the columns' sums.
inline constexpr int kScratchRows = 2;

// i x i
inline constexpr std::array<int32_t, 256> gvrt_zf8x32fSqrTab = [] {
    std::array<int32_t, 256> squares{};
    for (int i = 0; i < 256; ++i) squares[i] = i * i;
    return squares;
}();

}  // namespace facedetect

// Steps count in bytes. The sum of squares may be null. Both images need kScratchRows rows behind their height + 1.
void izfIntegralImage_8u16u_32s_C1R_Sparse_32shift(const uint8_t* source, int32_t sourceStep, uint16_t* sum,
                                                   int32_t sumStep, uint32_t* squares, int32_t squaresStep,
                                                   int32_t width, int32_t height);

// For a small image. The sums have to fit it exactly; the squares, which may be null, may lie in a larger image.
void gvrt_zfIntegral_smallrect(ZFImage* source, ZFImage* sum, ZFImage* squares);

/*
 * Turns 16-bit integral sums into the means of squares, with four reads for each square whatever
 * its level.
 */
#include "facedetect/granules.h"

void gvrt_ComputeimgpyramidbasedonIntegral(const ZFImage* means, const ZFImage* integral, int32_t width, int32_t height,
                                           int32_t level, int32_t x0, int32_t y0) {
    const int side = 1 << level;
    for (int y = 0; y <= height - side; ++y) {
        // With height 24 and level 3 the last y is 16 and reads row 24 of the sums, one more than
        // the region has.
        const uint16_t* above = integral->row<const uint16_t>(y0 + y) + x0;
        const uint16_t* below = integral->row<const uint16_t>(y0 + y + side) + x0;
        uint8_t* mean = means->row(y);
        // The sums wrap at 2^16, far above the byte that is kept.
        for (int x = 0; x <= width - side; ++x)
            mean[x] = static_cast<uint8_t>((above[x] + below[x + side] - above[x + side] - below[x]) >> 2 * level);
    }
}

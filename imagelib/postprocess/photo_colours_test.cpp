/*
 * Converts planar 4:2:0 pictures that together hold all combinations of 8-bit luma and chroma, and
 * compares each output byte with what libyuv makes of the same planes. The chroma planes are
 * filled once; 64 passes then refill the luma, convert with the same handle and keep the largest
 * difference.
 */
#ifdef ZEL_ORACLES

#include <gtest/gtest.h>
#include <libyuv.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "imagelib/postprocess/mpp.h"

namespace {

// Every colour that a JPEG photo can hold. The four pixels that share a chroma sample have four different lumas, so a
// picture of 512 x 512 holds all chroma with each of them.
TEST(PhotoColours, LieWithinOneLevelOfLibyuv) {
    // Halving leaves 256 chroma columns and rows, so a column number is itself a Cb value and a
    // row number a Cr value.
    constexpr int kSize = 512, kHalf = kSize / 2;
    std::vector<uint8_t> y(kSize * kSize), cb(kHalf * kHalf), cr(kHalf * kHalf);
    std::vector<uint8_t> ours(4 * kSize * kSize), theirs(4 * kSize * kSize);
    for (int row = 0; row < kHalf; ++row)
        for (int column = 0; column < kHalf; ++column) {
            cb[row * kHalf + column] = static_cast<uint8_t>(column);
            cr[row * kHalf + column] = static_cast<uint8_t>(row);
        }
    const MPPFormat photo = {0x50001811, kSize, kSize, nullptr}, shown = {0x37001777, kSize, kSize, nullptr};
    MPPParam param = {};
    // libyuv writes 255 as alpha, and the comparison covers that byte too.
    param.alpha = 255;
    MPPHandle handle = nullptr;
    ASSERT_EQ(MPPCreate(&shown, &photo, &param, &handle), 0u);
    const uint8_t* const from[3] = {y.data(), cb.data(), cr.data()};
    uint8_t* const to[3] = {ours.data(), nullptr, nullptr};
    const int32_t fromPitch[3] = {kSize, kHalf, kHalf}, toPitch[3] = {4 * kSize, 0, 0};

    int worst = 0;
    for (int luma = 0; luma < 256; luma += 4) {
        // The last pass, luma 252, puts 252 and 253 in even rows and 254 and 255 in odd ones, so
        // nothing wraps.
        for (int row = 0; row < kSize; ++row)
            for (int column = 0; column < kSize; ++column)
                y[row * kSize + column] = static_cast<uint8_t>(luma + 2 * (row & 1) + (column & 1));
        ASSERT_EQ(MPProcess(handle, to, nullptr, toPitch, from, fromPitch), 0u);
        libyuv::J420ToABGR(y.data(), kSize, cb.data(), kHalf, cr.data(), kHalf, theirs.data(), 4 * kSize, kSize, kSize);
        for (size_t i = 0; i < ours.size(); ++i) worst = std::max(worst, std::abs(ours[i] - theirs[i]));
    }
    MPPDestroy(handle);
    EXPECT_LE(worst, 1);
}

}  // namespace

#endif

/*
 * Checks nearest and bilinear resampling against a slow second computation of each sample. For
 * each format, size and filter the test converts a guarded picture through the public calls, then
 * compares every byte of every destination pixel with what the definition gives for the same
 * source.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "imagelib/postprocess/mpp.h"
#include "testing/guarded_picture.h"

namespace postprocess {
namespace {

// One sample by the definition: 16.16 positions, neighbours clamped to the picture, first across and then down.
int sampled(const GuardedPicture& source, int byte, int x, int y, int width, int height, int toWidth, int toHeight,
            bool bilinear) {
    // Steps are source pixels for each destination pixel, rounded down: 61 to 30 gives 133256, a
    // little over 2.
    const int64_t stepX = (int64_t{width} << 16) / toWidth, stepY = (int64_t{height} << 16) / toHeight;
    // Only when both sides keep their size does bilinear become a plain copy; 61 x 40 to 61 x 77
    // still mixes rows.
    const bool between = bilinear && !(stepX == 65536 && stepY == 65536);
    const auto at = [&](int64_t column, int64_t row) {
        column = std::clamp<int64_t>(column, 0, width - 1);
        row = std::clamp<int64_t>(row, 0, height - 1);
        return int{(&source.sample(0, static_cast<int>(column), static_cast<int>(row)))[byte]};
    };
    if (!between) return at(x * stepX >> 16, y * stepY >> 16);
    // Lines up pixel centres: half a step less half a pixel. At twice the size the step is 32768,
    // so pixel 0 falls on -16384, which becomes 0, and pixel 1 on 16384, a quarter of the way from
    // column 0 to 1.
    int64_t qx = x * stepX + stepX - (stepX >> 1) - 32768, qy = y * stepY + stepY - (stepY >> 1) - 32768;
    if (qx < 0) qx = 0;
    if (qy < 0) qy = 0;
    const int64_t column = qx >> 16, row = qy >> 16, fx = qx & 65535, fy = qy & 65535;
    // The shift rounds down, also for negative differences: a quarter of the way from 10 to 20
    // gives 12, from 20 to 10 gives 17. Each line is rounded before the two are mixed, so the
    // order of the directions matters.
    const int64_t top = at(column, row) + ((at(column + 1, row) - at(column, row)) * fx >> 16);
    const int64_t bottom = at(column, row + 1) + ((at(column + 1, row + 1) - at(column, row + 1)) * fx >> 16);
    return static_cast<int>(top + ((bottom - top) * fy >> 16));
}

TEST(Sampling, FollowsItsDefinition) {
    constexpr int kWidth = 61, kHeight = 40;
    // Same size, twice, about half, a single pixel, one side growing while the other shrinks, one
    // side unchanged, and a very wide row.
    const struct {
        int width, height;
    } sizes[] = {{61, 40}, {122, 80}, {30, 20}, {1, 1}, {97, 13}, {20, 111}, {61, 77}, {2300, 40}};
    for (const uint32_t id : {0x16001777u, 0x37000777u, 0x64000000u})
        for (const auto& size : sizes)
            for (const int32_t resample : {1, 2}) {
                // A cleared record means no turning, no fitting and, by its empty srcClip, the
                // whole source, which is what sampled() assumes.
                MPPParam param = {};
                param.resample = resample;
                const MPPFormat to = {id, size.width, size.height, nullptr}, from = {id, kWidth, kHeight, nullptr};
                GuardedPicture source(id, kWidth, kHeight), destination(id, size.width, size.height);
                source.fill(size.width);
                MPPHandle handle = nullptr;
                ASSERT_EQ(MPPCreate(&to, &from, &param, &handle), 0u);
                ASSERT_EQ(MPProcess(handle, destination.plane, nullptr, destination.pitch, source.plane, source.pitch),
                          0u);
                // Released before the comparison, because a failing ASSERT_EQ leaves the test at
                // once.
                MPPDestroy(handle);
                for (int y = 0; y < size.height; ++y)
                    for (int x = 0; x < size.width; ++x)
                        for (int byte = 0; byte < source.layout().step[0]; ++byte)
                            ASSERT_EQ((&destination.sample(0, x, y))[byte],
                                      sampled(source, byte, x, y, kWidth, kHeight, size.width, size.height,
                                              resample == kResampleBilinear))
                                << std::hex << id << std::dec << ' ' << size.width << 'x' << size.height << " resample "
                                << resample << " at " << x << ' ' << y;
            }
}

}  // namespace
}  // namespace postprocess

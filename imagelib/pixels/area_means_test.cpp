/*
 * Feeds small pictures to AreaMeans line by line and compares the complete target with fixed
 * bytes, for shared lines and columns, cut-off edges and alpha.
 */
#include "imagelib/pixels/area_means.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

struct Case {
    const char* why;
    __tag_size picture;
    AreaMeans::Ratio across, down;
    AreaMeans::Pixel pixel;
    Bytes from, to;
};

}  // namespace

TEST(AreaMeans, GoByWhatEachPixelCovers) {
    // In the first case (1 + 2 + 2 + 2) / 4 = 1.75 becomes 2. Beside a clear pixel, 200 weighs 255
    // and the other one's 0 weighs 1, so 51000 / 256 gives 199, while alpha is 127.5 and becomes
    // 128.
    const Case kCases[] = {
        {"halves", {4, 2}, {2, 1}, {2, 1}, {1}, {1, 2, 10, 20, 2, 2, 30, 41}, {2, 25}},
        {"the last ones are what is left", {3, 3}, {2, 1}, {2, 1}, {1}, {1, 3, 9, 5, 7, 9, 20, 40, 9}, {4, 9, 30, 9}},
        {"two thirds", {3, 1}, {3, 2}, {1, 1}, {1}, {0, 90, 60}, {30, 70}},
        {"lines that two rows share", {1, 3}, {1, 1}, {3, 2}, {1}, {0, 90, 60}, {30, 70}},
        {"three bytes", {2, 1}, {2, 1}, {1, 1}, {3}, {10, 20, 30, 20, 40, 60}, {15, 30, 45}},
        {"clear pixels have no colour",
         {2, 1},
         {2, 1},
         {1, 1},
         {4, 3},
         {200, 100, 50, 255, 0, 0, 0, 0},
         {199, 100, 50, 128}},
        {"but where there are no others",
         {2, 1},
         {2, 1},
         {1, 1},
         {4, 0},
         {0, 10, 20, 30, 0, 30, 40, 50},
         {0, 20, 30, 40}},
    };
    for (const Case& c : kCases) {
        const int32_t width = c.across.of(c.picture.cx), height = c.down.of(c.picture.cy);
        const auto pitch = static_cast<size_t>(width * c.pixel.bytes);
        // Has no gaps between rows, so the comparison finds a wrong byte anywhere in the target.
        Bytes made(pitch * static_cast<size_t>(height));
        AreaMeans means;
        ASSERT_EQ(means.begin(c.picture, c.across, c.down, c.pixel, made.data(), static_cast<int32_t>(pitch)), kOk);
        for (int32_t y = 0; y < c.picture.cy; ++y)
            means.add(&c.from[static_cast<size_t>(y * c.picture.cx * c.pixel.bytes)]);
        EXPECT_EQ(made, c.to) << c.why;
    }
}

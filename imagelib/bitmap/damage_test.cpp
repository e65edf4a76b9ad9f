/*
 * Feeds mutated pictures to the loading functions and checks that each call either succeeds with
 * pixels or fails with a listed result and none. The size of the mutated file picks the function,
 * so one file takes one way.
 */
#include <algorithm>
#include <iterator>

#include "imagelib/bitmap/results.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "testing/mutate.h"

// Damaged files on the ways that the application takes to show a photo.

TEST_F(BitmapTest, SurvivesDamagedFiles) {
    std::vector<std::vector<uint8_t>> samples;
    for (const char* name :
         {"exif_big_endian.jpg", "exif_little_endian.jpg", "420_17x17.jpg", "422_progressive.jpg", "gray.jpg",
          "restarts.jpg", "png_rgb8.png", "png_rgba8_interlaced.png", "png_palette4_transparent.png", "png_gray16.png"})
        samples.push_back(readFixture(name));
    int loaded = 0;
    forEachMutation(samples, 2000, [&](std::vector<uint8_t>& bytes) {
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(bytes.data(), uint32_t(bytes.size()));
        const auto expectSound = [&](const MBITMAP& bitmap, Result result) {
            const bool isKnown =
                std::find(std::begin(g_dwLoadReturn), std::end(g_dwLoadReturn), result) != std::end(g_dwLoadReturn);
            EXPECT_TRUE(result == kOk || isKnown) << result;
            // Pixels and success go together: a failed load must not leave a plane behind.
            EXPECT_EQ(bitmap.plane[0] != nullptr, result == kOk);
            loaded += result == kOk;
        };
        // One way for each file, so that the limit of time is that of one load.
        TestBitmap bitmap(kColorRgb24);
        MImgFileInfo info;
        // A file of 402 bytes gives 2 and one of 403 gives 3: both load with a fit mode, 0 or 1.
        const size_t way = bytes.size() % 4;
        if (way >= 2) {
            bitmap.width = 100, bitmap.height = 80;
            expectSound(bitmap, MdBitmapLoadWithFitMode(manager, stream, 0, &bitmap, way == 2 ? -14 : -15, way - 2));
        } else if (way == 1 || MdGetImgFileInfo(manager, stream, &info) != kOk ||
                   uint64_t{info.width} * info.height > 1 << 20) {
            // Way 0 comes here too if the file has no readable info or more than 1048576 pixels,
            // so that a forged size isn't loaded in full.
            bitmap.width = 60, bitmap.height = 45;
            expectSound(bitmap, MdBitmapLoadFast(manager, stream, 0, &bitmap));
        } else {
            expectSound(bitmap, MdBitmapLoad(manager, stream, 0, &bitmap));
        }
        MStreamClose(stream);
    });
    // If no load succeeded, the checks above would have seen failures alone.
    EXPECT_GT(loaded, 0);
}

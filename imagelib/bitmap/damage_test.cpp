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
        const auto expectSound = [&](const MBITMAP& bitmap, uint32_t result) {
            const bool isKnown =
                std::find(std::begin(g_dwLoadReturn), std::end(g_dwLoadReturn), result) != std::end(g_dwLoadReturn);
            EXPECT_TRUE(result == kOk || isKnown) << result;
            EXPECT_EQ(bitmap.plane[0] != nullptr, result == kOk);
            loaded += result == kOk;
        };
        TestBitmap small(kColorRgb24), unsized(kColorRgba32), fitted(kColorBgr24);
        small.width = 60, small.height = 45;
        expectSound(small, MdBitmapLoadFast(manager, stream, 0, &small));
        // A header can claim any size. What a phone could show is tried in full.
        MImgFileInfo info;
        if (MdGetImgFileInfo(manager, stream, &info) == kOk && uint64_t{info.width} * info.height < 1 << 20)
            expectSound(unsized, MdBitmapLoad(manager, stream, 0, &unsized));
        for (const int32_t mode : {-14, -15}) {
            MdBitmapFree(&fitted);
            fitted.colorId = kColorBgr24;
            fitted.width = 100, fitted.height = 80;
            expectSound(fitted, MdBitmapLoadWithFitMode(manager, stream, 0, &fitted, mode, mode == -14 ? 0 : 2));
        }
        MStreamClose(stream);
    });
    EXPECT_GT(loaded, 0);
}

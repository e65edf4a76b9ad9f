/*
 * Checks blurring, moving, merging, joining and turning of bitmaps against slow reference code or
 * values worked out by hand. Each test fills pictures, hands them to the functions as bitmaps that
 * view the same memory, and then reads the results from the pictures themselves. Positions are
 * chosen unevenly, so that a swapped axis or a forgotten offset shows up.
 */
#include "imagelib/components/manager.h"
#include "render/pixels/bitmaps.h"
#include "render/pixels/blur.h"
#include "render/pixels/transform.h"
#include "render/test_scene.h"
#include "testing/compare.h"
#include "testing/fixture.h"

namespace DozezUveraEngine {
namespace {

// One pass of the blur as its rule says it, turned on its side so that the next is the same.
Picture blurredAcrossAndTurned(const Picture& in, int size, bool invert) {
    std::vector<uint8_t> means;
    // The table holds a mean for each possible sum of a window. For size 3 it starts at 1/3 and
    // grows by 255/768: the greatest sum, 765, gives 254.3 and thus 254, which is where the loss
    // of one in each pass comes from.
    for (double mean = double(size / 2) / size; means.size() < 256u * size; mean += 255.0 / (256.0 * size))
        means.push_back(uint8_t(mean));
    Picture out(in.height, in.width, 1);
    for (int y = 0; y < in.height; ++y)
        for (int x = 0; x < in.width; ++x) {
            int sum = 0;
            // The window starts size / 2 pixels to the left, so an even size looks one pixel
            // farther left than right. Places beyond the row repeat its first or last pixel.
            // Inverting reads the table from its end: with size 3, sum 0 takes entry 767, which is
            // 255, and sum 765 takes entry 2, which is 0.
            for (int i = 0; i < size; ++i) sum += *in.at(std::clamp(x - size / 2 + i, 0, in.width - 1), y);
            *out.at(y, x) = means[invert ? 256 * size - 1 - sum : sum];
        }
    return out;
}

TEST(Blur, EqualsThePlainOneOnNoiseAndOnFlatAreas) {
    for (const __tag_size size : {__tag_size{1, 1}, {16, 3}, {97, 61}})
        for (const int blur : {2, 3, 25, 130, 1000})
            for (const bool invert : {false, true}) {
                Picture picture = noisePicture(size.cx, size.cy, blur, 1);
                // Only the tallest picture has such rows: 10 to 44 become 255 and 45 to 55 become
                // 0, over 80 columns from the seventh on. They bring a blur to its extreme sums,
                // which noise hardly reaches.
                for (int y = 10; y < size.cy - 5; ++y) std::fill_n(picture.at(7, y), 80, y < 45 ? 255 : 0);
                // Two turns bring the picture back upright. Only the first pass inverts, as a
                // second inversion would undo it.
                const Picture expected =
                    blurredAcrossAndTurned(blurredAcrossAndTurned(picture, blur, invert), blur, false);
                MBITMAP bitmap = viewOf(picture);
                ASSERT_EQ(CUtil::MatAverage(&bitmap, blur, invert), kOk);
                EXPECT_TRUE(areEqual({expected}, {picture})) << size.cx << " wide, " << blur;
            }
}

TEST(Transforms, AMovedPictureStaysSharpAndItsMaskIsItsOutline) {
    Picture source = noisePicture(20, 10, 1), moved(24, 14), mask(24, 14, 1);
    const MBITMAP from = viewOf(source);
    MBITMAP to = viewOf(moved), toMask = viewOf(mask);
    const __tag_rect place = {100, 50, 124, 64};
    const _tagMATRIX matrix = {1, 0, 102, 0, 1, 52};
    ASSERT_EQ(CTransform::CropTransformWithMask(&to, &toMask, &place, &from, nullptr, nullptr, &matrix, nullptr, true),
              kOk);
    // The matrix moves by 102 and 52 while the target's corner lies at 100 and 50, so the source
    // starts at pixel 2, 2 of the target.
    for (int y = 0; y < 10; ++y) EXPECT_TRUE(std::equal(source.row(y), source.at(20, y), moved.at(2, y + 2)));
    // The mask changes from 0 to 255 between columns 1 and 2, with no soft edge.
    EXPECT_EQ(std::vector(mask.at(1, 2), mask.at(3, 2)), (std::vector<uint8_t>{0, 255}));

    // Moved by the very half pixel that sampling makes up for.
    const _tagMATRIX half = {1, 0, -0.5, 0, 1, -0.5};
    ASSERT_EQ(CTransform::CropTransform(&to, nullptr, &from, nullptr, &half, nullptr, true), kOk);
    // The target's pixel 3, 3 now falls on the corner shared by four source pixels, which count
    // equally; the tolerance leaves room for rounding.
    EXPECT_NEAR(*moved.at(3, 3), (*source.at(3, 3) + *source.at(4, 3) + *source.at(3, 4) + *source.at(4, 4)) / 4.0, 1);
}

TEST(Transforms, BitmapsAreMergedWhereTheyLie) {
    MERGEENGINE* engine;
    ASSERT_EQ(CTransform::InitMergeEngine(&engine), kOk);
    Picture canvas(3, 1), white(2, 1), a(2, 1, 1), b(2, 1, 1), product(2, 1, 1);
    std::ranges::fill(white.samples, 255);
    a.samples = {255, 128}, b.samples = {100, 128};
    MBITMAP to = viewOf(canvas), from = viewOf(white), first = viewOf(a), second = viewOf(b), out = viewOf(product);
    const __tag_point canvasAt = {4, 7}, at = {5, 7};
    const __tag_rect clip = {0, 0, 10, 10}, elsewhere = {20, 0, 30, 10};
    // 255 x 100 / 255 is 100, and 128 x 128 / 255 is about 64. The second call multiplies in place
    // and has to give the same mask.
    EXPECT_EQ(CTransform::MergeMask(engine, &out, &at, &clip, &first, &at, &second, &at, 255), kOk);
    EXPECT_EQ(CTransform::MergeMask(engine, &first, &at, &clip, &second, &at, 255), kOk);
    EXPECT_EQ(a, product);
    // A clip that misses the bitmaps altogether is answered with kFailed.
    EXPECT_EQ(
        CTransform::MergeBitmap(engine, &to, nullptr, &from, &first, 255, &elsewhere, &canvasAt, nullptr, &at, &at),
        kFailed);
    EXPECT_EQ(CTransform::MergeBitmap(engine, &to, nullptr, &from, &first, 255, &clip, &canvasAt, nullptr, &at, &at),
              kOk);
    // White starts one pixel to the right of the canvas, so the first pixel stays black and the
    // others show the mask's 100 and 64.
    EXPECT_EQ(canvas.samples, (std::vector<uint8_t>{0, 0, 0, 100, 100, 100, 64, 64, 64}));
    to.colorId = kColorRgb565;
    EXPECT_EQ(
        CTransform::MergeBitmap(engine, &to, nullptr, &from, nullptr, 255, &clip, nullptr, nullptr, nullptr, nullptr),
        kBadArgument);
    CTransform::UninitMergeEngine(engine);
}

TEST(Bitmaps, ColoursAndMaskAreJoinedAndParted) {
    Picture colors = noisePicture(5, 4, 1), mask = noisePicture(5, 4, 2, 1), rgba(4, 4, 4), again(2, 2, 1);
    MBITMAP image = viewOf(colors), alpha = viewOf(mask), joined = viewOf(rgba), parted = viewOf(again);
    // The same bytes are now read as blue first, so the red of the result must come from byte 2 of
    // the source.
    image.colorId = kColorBgr24;
    const __tag_rect from = {3, 1, 5, 3}, to = {1, 2, 3, 4}, corner = {0, 0, 2, 2}, outside = {3, 3, 5, 5};
    // The target rectangle ends at 5, beyond a picture of 4 x 4.
    EXPECT_EQ(CUtil::ConvertImageMask2RGBA(&image, &alpha, &joined, &from, &outside), kBadArgument);
    EXPECT_EQ(CUtil::ConvertImageMask2RGBA(&image, &alpha, &joined, &from, &to), kOk);
    // Pixel 4, 2 lies one right and one below the corner of the source rectangle, and so lands one
    // right and one below 1, 2.
    EXPECT_EQ(rgba.at(2, 3)[0], colors.at(4, 2)[2]);
    EXPECT_EQ(CUtil::ExtractMaskFromRGBA(&joined, &parted, &to, &corner), kOk);
    EXPECT_EQ(*again.at(1, 0), *mask.at(4, 1));
}

TEST(Bitmaps, EachExifOrientationTurnsItsPhotoAsTheStandardSays) {
    // Where the stored first row and first column are shown (Exif 2.3, 4.6.4 A): axes exchanged, then mirrored.
    constexpr struct {
        bool exchanged, mirroredX, mirroredY;
    } kShown[] = {{0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}, {1, 0, 1}};
    // Square, so that exchanged axes fit the same target.
    Picture stored = noisePicture(6, 6, 1, 4), shown(6, 6, 4);
    const MBITMAP from = viewOf(stored);
    MBITMAP to = viewOf(shown);
    const __tag_rect all = {0, 0, 6, 6};
    const ZMCMHandle manager = MdUtils_CreateZMCM();
    for (int orientation = 1; orientation <= 8; ++orientation) {
        int32_t rotation;
        uint32_t flip;
        const std::string path = fixturePath("orientation_" + std::to_string(orientation) + ".jpg");
        ASSERT_EQ(CUtil::GetExifRotFlipInfo(manager, path.c_str(), &rotation, &flip), kOk);
        ASSERT_EQ(CUtil::BitmapCropRotFlipResample(&to, &from, &all, &all, rotation, flip), kOk);
        const auto [exchanged, mirroredX, mirroredY] = kShown[orientation - 1];
        // The pixel at 1, 2 is followed. Orientation 6 exchanges the axes to 2, 1 and then mirrors
        // x, so it has to appear at 3, 1.
        const int x = exchanged ? 2 : 1, y = exchanged ? 1 : 2;
        EXPECT_TRUE(
            std::equal(stored.at(1, 2), stored.at(2, 2), shown.at(mirroredX ? 5 - x : x, mirroredY ? 5 - y : y)))
            << orientation;
    }
    MdUtils_DestroyZMCM();
}

}  // namespace
}  // namespace DozezUveraEngine

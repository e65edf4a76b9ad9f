/*
 * Checks the size calculation by itself and then the loaders built on it. The plain tests compare
 * fitPicture() and fitPreview() with a table of sizes. The others load generated red pictures or
 * fixtures into bitmaps and look at where the picture ends up, whether the thumbnail or the photo
 * was used, and what is left after a failure. The generated pictures are plain red, so each pixel
 * tells whether it belongs to the picture or to the background.
 */
#include "imagelib/bitmap/fit_size.h"
#include "imagelib/bitmap/test_bitmap.h"
#include "imagelib/exif/exif.h"

namespace {

// One picture in one box under one mode, with the scaled size and the window expected of it.
struct Fit {
    const char* why;
    __tag_size picture, box;
    // Given as numbers, so these rows also notice if the modes are ever renumbered.
    int32_t mode;
    __tag_size scaled;
    __tag_rect window;
};
// The odd results come from ratios in whole 1/1024. For 1200 x 600 the ratio is 600 * 1024 / 1000
// = 614, and 1200 * 1024 / 614 gives 2001 instead of 2000. For 2001 x 2001 it is rounded down to
// 1024, which leaves the width at 2001. The hair's ratio would be 0 and is raised to 1, so its
// height becomes 3000 * 1024 = 3072000, and the window starts at (3072000 - 2000) / 2 = 1535000.
constexpr Fit kFits[] = {
    {"fills the box", {4000, 3000}, {1000, 1000}, -14, {1333, 1000}, {166, 0, 1166, 1000}},
    {"lies inside", {4000, 3000}, {1000, 1000}, -15, {1000, 750}, {0, 0, 1000, 750}},
    {"a portrait lies inside", {3000, 4000}, {1000, 1000}, -13, {750, 1000}, {0, 0, 750, 1000}},
    {"a landscape fills", {4000, 3000}, {1000, 1000}, -13, {1333, 1000}, {166, 0, 1166, 1000}},
    {"a portrait fills", {3000, 4000}, {1000, 1000}, -12, {1000, 1333}, {0, 166, 1000, 1166}},
    {"small pictures stay small", {800, 600}, {1000, 1000}, -14, {800, 600}, {0, 0, 800, 600}},
    {"the shorter side grows", {1200, 600}, {1000, 1000}, -14, {2001, 1000}, {500, 0, 1500, 1000}},
    {"a pixel too wide", {2001, 2001}, {2000, 2000}, -15, {2001, 2000}, {0, 0, 2001, 2000}},
    {"a hair", {1, 3000}, {2000, 2000}, -14, {2000, 3072000}, {0, 1535000, 2000, 1537000}},
};

uint8_t red(const TestBitmap& bitmap, int32_t x, int32_t y) { return bitmap.at(x, y)[0]; }

// Red everywhere, so that its borders show.
std::string redPicture(ZMCMHandle manager, uint32_t format, int32_t width, int32_t height) {
    TestBitmap bitmap(kColorRgb24, width, height);
    const __tag_rect all = boundsOf(bitmap);
    // The fill color has red in its lowest byte, so 0x0000FF is red, and 0x00FF00 below is green.
    MdBitmapFillColor(manager, &bitmap, 0x0000FF, &all, nullptr, 100);
    const TestStream stream;
    EXPECT_EQ(MdBitmapSave(manager, stream.handle, format, &bitmap), kOk);
    // The bytes are returned rather than the stream, so that a test can open as many fresh streams
    // on them as it needs.
    return stream.content();
}

}  // namespace

TEST(FitSize, FollowsTheMode) {
    for (const Fit& c : kFits) {
        const FittedPicture fitted = fitPicture(c.picture, c.box, c.mode, false);
        EXPECT_EQ(fitted.size, c.scaled) << c.why;
        EXPECT_EQ(fitted.window, c.window) << c.why;
    }
    // Covering the box would make the height grow from 600 to 1000, so with `shrink` the picture
    // is laid inside instead.
    EXPECT_EQ(fitPicture({1200, 600}, {1000, 1000}, -14, true).size, (__tag_size{1000, 500})) << "shrinks only";
    EXPECT_EQ(fitPreview({160, 120}, {320, 240}, -15).size, (__tag_size{320, 240}));
    EXPECT_EQ(fitPreview({160, 120}, {320, 240}, -11).size, (__tag_size{160, 120}));
    // Both ratios fall to 0 and are raised to 1. That yields a width of only 102400, which has to
    // be raised to the box before the window is taken.
    EXPECT_EQ(fitPreview({100, 1}, {200000, 30000}, -14).window, (__tag_rect{0, 0, 200000, 30000}));
}

TEST_F(BitmapTest, FitsPicturesIntoTheirBox) {
    // A tenth of the sizes above, with the place of the picture in the box.
    const struct {
        const char* why;
        __tag_size picture;
        int32_t mode;
        __tag_rect place;
    } kCases[] = {
        {"fills", {400, 300}, -14, {0, 0, 100, 100}},
        {"inside", {400, 300}, -15, {0, 12, 100, 87}},
        {"portrait inside", {300, 400}, -13, {12, 0, 87, 100}},
        {"portrait fills", {300, 400}, -12, {0, 0, 100, 100}},
        {"small", {80, 60}, -14, {10, 20, 90, 80}},
        {"a shorter side", {120, 60}, -14, {0, 0, 100, 100}},
    };
    // Both formats are needed, because a JPEG is decoded by its window and a PNG goes through a
    // work bitmap. The place must be the same either way.
    for (const uint32_t format : {kFormatJpeg, kFormatPng})
        for (const uint32_t colorId : {kColorRgb24, kColorBgr565})
            for (const auto& c : kCases) {
                SCOPED_TRACE(testing::Message() << c.why << ", format " << format << ", " << std::hex << colorId);
                const TestStream stream(redPicture(manager, format, c.picture.cx, c.picture.cy));
                TestBitmap bitmap(colorId, 100, 100);
                const __tag_rect all = boundsOf(bitmap);
                // Green beforehand, so that pixels outside the picture show whether the loader
                // left them alone.
                MdBitmapFillColor(manager, &bitmap, 0x00FF00, &all, nullptr, 100);
                // With 0 as the format, the loader finds it out from the stream.
                ASSERT_EQ(MdBitmapLoadWithFitMode(manager, stream.handle, 0, &bitmap, c.mode, 1), kOk);
                const Picture seen = samplesOf(bitmap)[0];
                int wrong = 0;
                for (int y = 0; y < 100; ++y)
                    for (int x = 0; x < 100; ++x) {
                        const bool inside =
                            x >= c.place.left && x < c.place.right && y >= c.place.top && y < c.place.bottom;
                        // Inside, a pixel must be red and not green; outside, green and not red.
                        // The limit of 200 leaves room for the losses of JPEG and of 16 bit
                        // colors. Mistakes are counted, so that a misplaced picture gives one
                        // failure and not thousands.
                        wrong += (seen.at(x, y)[0] > 200) != inside || (seen.at(x, y)[1] > 200) == inside;
                    }
                EXPECT_EQ(wrong, 0);
            }
}

// The scaled picture is 2001 x 2000 here, so it cannot be decoded straight into the bitmap. Red in
// all four corners shows that the paste dropped the extra column without leaving a gap at the
// other side.
TEST_F(BitmapTest, CutsAPixelTooMuch) {
    const TestStream stream(redPicture(manager, kFormatJpeg, 2001, 2001));
    TestBitmap bitmap(kColorRgb24, 2000, 2000);
    ASSERT_EQ(MdBitmapLoadWithFitMode(manager, stream.handle, 0, &bitmap, -15, 1), kOk);
    for (const tagPOINT at : {tagPOINT{0, 0}, {1999, 0}, {0, 1999}, {1999, 1999}})
        EXPECT_GT(red(bitmap, at.x, at.y), 200);
}

TEST_F(BitmapTest, FitsAHair) {
    TestBitmap bitmap(kColorRgb24);
    // Only the size is set. The loader has to provide the memory itself.
    bitmap.width = bitmap.height = 2000;
    const TestStream jpeg(redPicture(manager, kFormatJpeg, 1, 3000)), png(redPicture(manager, kFormatPng, 1, 3000));
    ASSERT_EQ(MdBitmapLoadWithFitMode(manager, jpeg.handle, 0, &bitmap, -14, 1), kOk);
    EXPECT_GT(red(bitmap, 1999, 1999), 200);
    // The same picture as PNG would need all of its 2000 x 3072000 pixels, about 18 GB at 3 bytes
    // each, while the JPEG above needs only the window of 2000 x 2000.
    EXPECT_EQ(MdBitmapLoadWithFitMode(manager, png.handle, 0, &bitmap, -14, 1), kNoMemory);
}

// exif_big_endian.jpg: 200 x 150, with a thumbnail of 64 x 48 that shows the same in finer clouds.
TEST_F(BitmapTest, UsesTheThumbnailWhereItIsEnough) {
    const TestStream photo(fixture("exif_big_endian.jpg")), small(fixture("exif_thumbnail.jpg")),
        bare(fixture("420.jpg"));
    // `larger` is a single column wider than the thumbnail, which is enough to make the loader
    // take the photo.
    TestBitmap fast(kColorRgb24, 64, 48), larger(kColorRgb24, 65, 48), unsized(kColorRgb24), thumbnail(kColorRgb24),
        whole(kColorRgb24, 65, 48);
    ASSERT_EQ(MdBitmapLoad(manager, small.handle, 0, &thumbnail), kOk);
    ASSERT_EQ(MdBitmapLoad(manager, photo.handle, 0, &whole), kOk);
    EXPECT_EQ(MdBitmapLoadFast(manager, photo.handle, 0, &fast), kOk);
    EXPECT_TRUE(areEqual(thumbnail, fast));
    EXPECT_EQ(MdBitmapLoadFast(manager, photo.handle, 0, &larger), kOk);
    EXPECT_TRUE(areEqual(whole, larger));
    EXPECT_EQ(MdBitmapLoadFast(manager, photo.handle, 0, &unsized), kOk);
    EXPECT_EQ(sizeOf(unsized), (__tag_size{64, 48}));

    // Not 0 at first, so that the zeros expected after the failure below must have been written by
    // the call.
    int32_t width = 7, height = 7;
    EXPECT_EQ(MdImgGetJPEGThumbSize(manager, photo.handle, &width, &height), kOk);
    // Checks both sides at once: 64 * 1000 + 48.
    EXPECT_EQ(width * 1000 + height, 64048);
    EXPECT_EQ(MdImgGetJPEGThumbSize(manager, bare.handle, &width, &height), kUnsupported);
    EXPECT_EQ(width + height, 0);
    TestBitmap none(kColorRgb24);
    EXPECT_EQ(MdBitmapLoadJPEGThumb(manager, bare.handle, &none), kUnsupported);
    // Uses the bitmap of the failed call again, which therefore must still be fit for loading.
    EXPECT_EQ(MdBitmapLoadJPEGThumb(manager, photo.handle, &none), kOk);
    EXPECT_TRUE(areEqual(thumbnail, none));
}

// Its thumbnail still shows what was there before it was cropped.
TEST_F(BitmapTest, TakesNoThumbnailOfAnotherShape) {
    const TestStream source(fixture("exif_big_endian.jpg")), cropped(fixture("420_100x100.jpg"));
    uint8_t* exif = nullptr;
    int32_t bytes = 0;
    ASSERT_EQ(MeGetExifData(source.handle, &exif, &bytes), kOk);
    ASSERT_EQ(MeAddExifToJpegFile(cropped.handle, exif, bytes), kOk);
    MeFreeExifData(exif);
    // The thumbnail of 64 x 48 is large enough for 40 x 40, so only its shape can rule it out.
    TestBitmap whole(kColorRgb24, 40, 40), fast(kColorRgb24, 40, 40), fitted(kColorRgb24, 40, 40);
    ASSERT_EQ(MdBitmapLoad(manager, cropped.handle, 0, &whole), kOk);
    EXPECT_EQ(MdBitmapLoadFast(manager, cropped.handle, 0, &fast), kOk);
    EXPECT_TRUE(areEqual(whole, fast));
    EXPECT_EQ(MdBitmapLoadWithFitMode(manager, cropped.handle, 0, &fitted, kFitFill, kThumbnailIfLargeEnough), kOk);
    EXPECT_TRUE(areEqual(whole, fitted));
}

TEST_F(BitmapTest, PreviewsShowTheThumbnail) {
    const TestStream photo(fixture("exif_big_endian.jpg")), small(fixture("exif_thumbnail.jpg"));
    TestBitmap thumbnail(kColorRgb24), enlarged(kColorRgb24, 128, 96), pasted(kColorRgb24, 128, 96),
        expected(kColorRgb24, 128, 96), middle(kColorRgb24, 64, 48);
    ASSERT_EQ(MdBitmapLoad(manager, small.handle, 0, &thumbnail), kOk);
    ASSERT_EQ(MdBitmapLoad(manager, small.handle, 0, &expected), kOk);
    // The photo of 200 x 150 is not smaller than the bitmap, so its thumbnail grows from 64 x 48
    // to 128 x 96, just as if it had been loaded by itself.
    ASSERT_EQ(MdBitmapLoadWithFitMode(manager, photo.handle, 0, &enlarged, -15, 2), kOk);
    EXPECT_TRUE(areEqual(expected, enlarged));
    ASSERT_EQ(MdBitmapLoadWithFitMode(manager, photo.handle, 0, &pasted, -11, 2), kOk);
    // Mode -11 does not enlarge, so the thumbnail lies in the middle: (128 - 64) / 2 = 32 and (96
    // - 48) / 2 = 24.
    const __tag_rect place = {32, 24, 96, 72};
    ASSERT_EQ(MdBitmapCrop(manager, &pasted, &middle, &place), kOk);
    EXPECT_TRUE(areEqual(thumbnail, middle));
    // Columns 31 and 96 are the nearest ones beside the thumbnail and must have stayed black.
    EXPECT_EQ(red(pasted, 31, 50), 0);
    EXPECT_EQ(red(pasted, 96, 50), 0);
}

TEST_F(BitmapTest, GivesTheThumbnailItsOwnSize) {
    const TestStream photo(fixture("exif_big_endian.jpg")), bare(fixture("420.jpg"));
    TestBitmap bitmap(kColorRgb24, 30, 30);
    ASSERT_EQ(MdImgGetJPEGThumb(manager, photo.handle, &bitmap, -15, 0), kOk);
    // 64 * 1024 / 30 gives a ratio of 2184, and 48 * 1024 / 2184 is 22 when rounded down.
    EXPECT_EQ(sizeOf(bitmap), (__tag_size{30, 22}));
    MStreamSeek(photo.handle, kFromStart, 0);
    // The first call has replaced the box by 30 x 22, so a new one has to be set.
    bitmap.width = 50, bitmap.height = 100;
    ASSERT_EQ(MdImgGetJPEGThumb(manager, photo.handle, &bitmap, -14, 0), kOk);
    EXPECT_EQ(sizeOf(bitmap), (__tag_size{50, 100}));
    EXPECT_EQ(MdImgGetJPEGThumb(manager, photo.handle, &bitmap, -11, 0), kBadArgument);
    // The bitmap was filled by the call before. A refused mode empties it all the same.
    EXPECT_TRUE(bitmap.isEmpty());
    TestBitmap other(kColorRgb24, 30, 30);
    EXPECT_EQ(MdImgGetJPEGThumb(manager, bare.handle, &other, -15, 0), kUnsupported);
    EXPECT_TRUE(other.isEmpty());
}

TEST_F(BitmapTest, RefusesBoxesThatCannotBeFilled) {
    const TestStream photo(fixture("420.jpg"));
    // Each row has a single thing wrong. Only the empty box is reported as kUnsupported.
    const struct {
        uint32_t colorId;
        int32_t width, mode;
        uint32_t thumbnailMode, result;
    } kCases[] = {{kColorRgb24, 0, -15, 0, kUnsupported},
                  {kColorRgb24, 10, -16, 0, kBadArgument},
                  {kColorRgb24, 10, -15, 3, kBadArgument},
                  {kColorRgba32, 10, -15, 0, kBadArgument},
                  {0x50001811, 10, -15, 0, kBadArgument}};
    for (const auto& c : kCases) {
        MBITMAP bitmap = {c.colorId, c.width, 10, {}, {}};
        EXPECT_EQ(MdBitmapLoadWithFitMode(manager, photo.handle, 0, &bitmap, c.mode, c.thumbnailMode), c.result);
        // Mode -16 is noticed after the target was prepared, so this also checks that the memory
        // is given back.
        EXPECT_EQ(bitmap.plane[0], nullptr);
    }
}

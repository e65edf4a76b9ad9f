/*
 * Reads photos through the editor at several zooms and compares the pages with reference pictures
 * that are scaled by plain averaging. Most comparisons allow for lossy coding by asking for a
 * least PSNR, while the uncompressed bitmap must match byte for byte. The tests cover reads at
 * once, fast reads from the small copy and reads in steps, as well as turning, saving and refusing
 * bitmaps that are too small. Those with the large photo are built only with ZEL_ORACLES, and they
 * share one decoded reference.
 */
#include "imaging/editor/test_editor.h"
#include "testing/public_codecs.h"

namespace {

// Each pixel is the mean of the pixels that it covers.
Picture shrunk(const Picture& picture, int width, int height) {
    // Only for shrinking: a result larger than the picture would have pixels that cover nothing,
    // and count would be zero.
    Picture result(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int left = x * picture.width / width, right = (x + 1) * picture.width / width;
            const int top = y * picture.height / height, bottom = (y + 1) * picture.height / height;
            int sum[3] = {};
            for (int v = top; v < bottom; ++v)
                for (int u = left; u < right; ++u)
                    for (int c = 0; c < 3; ++c) sum[c] += picture.at(u, v)[c];
            const int count = (right - left) * (bottom - top);
            // Half of count is added first so that the division rounds to the nearest value.
            for (int c = 0; c < 3; ++c) result.at(x, y)[c] = uint8_t((sum[c] + count / 2) / count);
        }
    return result;
}

using Photos = EditorTest;

}  // namespace

// What was cropped away is still there, for whoever looks beyond the border.
TEST_F(Photos, GoOnBeyondTheirCrop) {
    const Picture picture = noisePicture(40, 30, 1);
    TestBitmap source(kColorRgb24, 40, 30), page(kColorRgb24, 22, 14);
    for (int y = 0; y < 30; ++y) std::copy_n(picture.row(y), picture.pitch(), source.at(0, y));
    ASSERT_EQ(MIMG_Init(image, kImageBitmap, kFormatBitmap, static_cast<MBITMAP*>(&source)), kOk);
    // The crop is 20 x 12 and is read at 20 x 12, so nothing is scaled and the bytes can be
    // compared exactly. The second rectangle starts 3 pixels left of the crop and 1 above it,
    // which is 7, 7 in the source. Its 22 pixels of 3 bytes make the 66 below.
    const __tag_rect crop = {10, 8, 30, 20}, beyond = {-3, -1, 19, 13};
    ASSERT_EQ(MIMG_Crop(image, &crop), kOk);
    ASSERT_EQ(MIMG_GetZoomData(image, 20, 12, &beyond, &page), kOk);
    for (int y = 0; y < 14; ++y)
        EXPECT_TRUE(std::equal(page.at(0, y), page.at(0, y) + 66, picture.at(7, 7 + y))) << "line " << y;
}

// Upright and on their side, in full, from a level of their own, and from the smallest one.
TEST_F(Photos, OfEveryKindCanBeRead) {
    for (const std::string name :
         {"420", "422", "440", "444", "gray", "420_progressive", "420_640x481", "444_17x17_progressive"}) {
        Picture photo = readFixturePictures(name + ".ppm").at(0);
        if (photo.channels == 1) {
            Picture colours(photo.width, photo.height);
            // Grey pictures have one sample per pixel, and the comparisons need three, so each one
            // is repeated.
            for (size_t i = 0; i < colours.samples.size(); ++i) colours.samples[i] = photo.samples[i / 3];
            photo = colours;
        }
        ASSERT_EQ(attach(fixturePath(name + ".jpg")), kOk) << name;
        MIMG_EnableCacheFile(image, 1);
        MIMG_SetScreenPixFormat(image, kColorRgba32);
        // A quarter of the photo, so that the last divisor below asks for just the screen size.
        MIMG_SetScreenSize(image, photo.width / 4, photo.height / 4);
        // The order matters: the turn stays on the handle, and the reference is turned along with
        // it for the rest of the round.
        for (const bool isTurned : {false, true}) {
            if (isTurned) {
                ASSERT_EQ(MIMG_Rotate(image, 90), kOk);
                photo = turnedRight(photo);
            }
            for (const int divisor : {1, 2, 4}) {
                TestBitmap page(kColorRgb24, photo.width / divisor, photo.height / divisor);
                const __tag_rect all = placeOf(page);
                ASSERT_EQ(MIMG_GetZoomData(image, page.width, page.height, &all, &page), kOk) << name;
                EXPECT_TRUE(areClose({shrunk(photo, page.width, page.height)}, coloursOf(page), {.psnr = 25}))
                    << name << " / " << divisor << (isTurned ? " turned" : "");
            }
            // Saved photos keep their kind of chroma, which lies on its side with them.
            const TestStream saved;
            TestBitmap loaded(kColorRgb24);
            ASSERT_EQ(MIMG_Save(image, kImageStream, kFormatJpeg, saved.handle, 95), kOk) << name;
            // Loaded without the editor, so that the saved file itself is checked, including the
            // turn.
            ASSERT_EQ(MdBitmapLoad(manager, saved.handle, kFormatJpeg, &loaded), kOk) << name;
            EXPECT_TRUE(areClose({photo}, coloursOf(loaded), {.psnr = 30})) << name << " saved";
        }
    }
}

// Small photos on a page are read from a copy of screen size, and dropping its pixels would show.
TEST_F(Photos, StaySmoothBelowTheScreenSize) {
    const Picture photo = readFixturePictures("420_640x481.ppm").at(0);
    attachForPage(fixturePath("420_640x481.jpg"));
    TestBitmap page(kColorRgba32, 160, 120);
    const __tag_rect all = placeOf(page);
    // Without copies first, then with reading and updating them, against the same reference.
    for (const uint32_t useCopies : {0, 1}) {
        ASSERT_EQ(MIMG_GetZoomDataEx(image, 160, 120, &all, &page, useCopies, useCopies), kOk);
        EXPECT_TRUE(areClose({shrunk(photo, 160, 120)}, coloursOf(page), {.psnr = 32})) << useCopies;
        // A JPEG has no alpha, so the page has to come out opaque.
        EXPECT_EQ(page.at(100, 100)[3], 255);
    }
}

// From the decoder as well as from a copy, where nobody else would check.
TEST_F(Photos, DontFitIntoSmallerBitmaps) {
    attachForPage(fixturePath("420_640x481.jpg"));
    prepareFastReads();
    TestBitmap page(kColorRgba32, 100, 80);
    // Each rectangle is too large in one direction only, by a single pixel, so the checks of width
    // and height are both needed to pass.
    for (const __tag_rect& rect : {__tag_rect{0, 0, 101, 80}, {0, 0, 100, 81}}) {
        EXPECT_EQ(MIMG_GetZoomData(image, 320, 241, &rect, &page), kBadArgument);
        EXPECT_EQ(MIMG_GetZoomDataFast(image, 320, 241, &rect, &page), kBadArgument);
        EXPECT_EQ(MIMG_GetZoomDataStart(image, 320, 241, &rect, &page, 1, 1, nullptr), kBadArgument);
    }
}

#if ZEL_ORACLES

namespace {

// The rectangle must lie within the picture, as the rows are copied without clipping.
Picture part(const Picture& picture, const __tag_rect& rect) {
    Picture result(rect.right - rect.left, rect.bottom - rect.top);
    for (int y = 0; y < result.height; ++y)
        std::copy_n(picture.at(rect.left, rect.top + y), result.pitch(), result.row(y));
    return result;
}

// Each pixel becomes a square of factor x factor equal ones, which is what a fast read shows when
// the page is larger than its copy.
Picture repeated(const Picture& picture, int factor) {
    Picture result(picture.width * factor, picture.height * factor);
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x) std::copy_n(picture.at(x / factor, y / factor), 3, result.at(x, y));
    return result;
}

// 12 megapixels, as cameras make them.
class PhotoOnPage : public EditorTest {
protected:
    // Decoded once for all tests of the suite, as that takes long at this size. They only read it.
    static void SetUpTestSuite() { photo = new Picture(readWithLibjpeg(fixture("photo.jpg"))); }
    static void TearDownTestSuite() { delete photo; }
    static inline const Picture* photo = nullptr;
};

}  // namespace

TEST_F(PhotoOnPage, ShowsAtOnceFromItsSmallCopy) {
    attachForPage(fixturePath("photo.jpg"));
    prepareFastReads();
    int32_t width, height;
    ASSERT_EQ(MIMG_GetFitInDataBackupSize(image, &width, &height), kOk);
    ASSERT_EQ(__tag_size({width, height}), __tag_size({320, 240}));

    const Picture small = shrunk(*photo, 320, 240);
    // At factor 1 the page is as large as the copy. At 2 it is larger, and its pixels are expected
    // to be repeated rather than read anew from the file.
    for (const int factor : {1, 2}) {
        TestBitmap page(kColorRgba32, 320 * factor, 240 * factor);
        const __tag_rect all = placeOf(page);
        ASSERT_EQ(MIMG_GetZoomDataFast(image, page.width, page.height, &all, &page), kOk);
        EXPECT_TRUE(areClose({repeated(small, factor)}, coloursOf(page), {.psnr = 30})) << factor;
    }
}

TEST_F(PhotoOnPage, SharpensInSteps) {
    attachForPage(fixturePath("photo.jpg"));
    const __tag_rect rect = {100, 50, 1100, 850};
    const Picture expected = part(shrunk(*photo, 2000, 1500), rect);
    for (const uint32_t useCopies : {1, 0}) {
        TestBitmap page(kColorRgba32, 1000, 800);
        int32_t steps = 0;
        ASSERT_EQ(MIMG_GetZoomDataStart(image, 2000, 1500, &rect, &page, useCopies, useCopies, &steps), kOk);
        // For 1000 pixels across, 15360 / 1000 gives 15 lines, which is raised to 16, and 800 / 16
        // makes 50 blocks.
        EXPECT_EQ(steps, 50);
        // The first 49 calls report kOk. The 50th reads the last block and already reports
        // kFinished, and one more call reports the same without reading.
        for (int32_t i = 1; i < steps; ++i) ASSERT_EQ(MIMG_GetZoomDataDoStep(image), kOk) << i;
        EXPECT_EQ(MIMG_GetZoomDataDoStep(image), kFinished);
        EXPECT_EQ(MIMG_GetZoomDataDoStep(image), kFinished);
        EXPECT_TRUE(areClose({expected}, coloursOf(page), {.psnr = 33}));
        if (useCopies) continue;

        TestBitmap atOnce(kColorRgba32, 1000, 800);
        ASSERT_EQ(MIMG_GetZoomData(image, 2000, 1500, &rect, &atOnce), kOk);
        // Blocks and a read at once may round differently, but by no more than 1 per sample.
        EXPECT_TRUE(areClose(page, atOnce, {.largest = 1}));
        EXPECT_EQ(MIMG_GetZoomDataDoStep(image), kNotReady) << "another read ends the steps";
    }
}

#endif

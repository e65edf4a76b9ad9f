/*
 * Checks stepwise JPEG loading against whole loads, against early endings and against arguments it
 * must refuse. Each test starts a load on a shared photo, runs the steps it was told to expect and
 * ends it, then compares samples. The comparisons are mostly by tolerance, because stepwise
 * loading uses another sample range and other ways of scaling.
 */
#include "imagelib/bitmap/test_bitmap.h"

// Photos that are loaded a few lines at a time.

namespace {

class Steps : public BitmapTest {
protected:
    Steps() : photo(fixture("420_640x481.jpg")) {}

    // So many steps and the end; -1 for all.
    Result run(MdStepLoadHandle load, uint32_t steps, int only = -1) {
        // The default -1 equals no index, so all steps run. If a step fails, returning without the
        // end call is right, as the step has already freed the load.
        for (uint32_t i = 0; i < steps && int(i) != only; ++i) ZEL_TRY(MdBitmapLoadDoStep(load));
        return MdBitmapLoadEnd(load);
    }
    const TestStream photo;
    MdStepLoadHandle load = nullptr;
    uint32_t steps = 0;
};

}  // namespace

TEST_F(Steps, ShowWhatAWholeLoadShows) {
    // The step counts follow from the height of the picture decoded into, at 16 lines a step. 240
    // lines take 15; the planar case goes through 480x368 and takes 23; the large one has its
    // scale brought down from 8 to 1, and 500 lines take 32.
    const struct {
        const char* why;
        uint32_t colorId;
        __tag_size size;
        uint32_t scale, steps;
    } kCases[] = {
        {"beside the bitmap", kColorRgb24, {320, 240}, 2, 15},
        {"a picture half way, 113 lines high", kColorRgb24, {80, 60}, 2, 10},
        {"planar, half way", 0x50001811, {320, 240}, 1, 23},
        {"larger than the photo", kColorRgba32, {700, 500}, 8, 32},
    };
    for (const auto& c : kCases) {
        TestBitmap whole(c.colorId, c.size.cx, c.size.cy), stepped(c.colorId, c.size.cx, c.size.cy);
        ASSERT_EQ(MdBitmapLoad(manager, photo.handle, kFormatJpeg, &whole), kOk);
        ASSERT_EQ(
            MdBitmapLoadStart(manager, photo.handle, kFormatJpeg, &stepped, c.scale, kResampleBilinear, &load, &steps),
            kOk);
        EXPECT_EQ(steps, c.steps) << c.why;
        EXPECT_EQ(run(load, steps), kOk);
        // Studio range: more contrast.
        EXPECT_TRUE(areClose(whole, stepped, {.mean = 20, .largest = 120})) << c.why;
    }
}

TEST_F(Steps, EndingEarlyLeavesTheBitmap) {
    // One size for each kind of delivery: 320x240 would be copied, while 60x40 would be resampled
    // from 190x144.
    for (const __tag_size size : {__tag_size{320, 240}, {60, 40}}) {
        TestBitmap bitmap(kColorRgb24, size.cx, size.cy);
        ASSERT_EQ(MdBitmapLoadStart(manager, photo.handle, kFormatJpeg, &bitmap, 2, kResampleBilinear, &load, &steps),
                  kOk);
        // Three steps are fewer than the 15 and 9 these loads need, so nothing may be delivered,
        // yet ending is a success.
        EXPECT_EQ(run(load, steps, 3), kOk);
        const Picture samples = samplesOf(bitmap)[0];
        EXPECT_EQ(std::count(samples.samples.begin(), samples.samples.end(), 0), ptrdiff_t(samples.samples.size()));
    }
}

TEST_F(Steps, MoveChromaByTables) {
    int32_t zeros[256] = {}, far[256];
    // More than a sample's whole range, so even 0 would pass 255. If the sums wrapped round
    // instead of stopping at the end, some pixels would not be blue.
    std::fill_n(far, 256, 300);
    TestBitmap plain(kColorRgb565, 320, 240), same(kColorRgb565, 320, 240), blue(kColorRgb565, 320, 240);
    // Asks for the way through luma and chroma, as the tables are applied only there. It returns
    // nothing because ASSERT_EQ needs a void function.
    const auto loadWith = [&](MBITMAP* bitmap, const int32_t* tableU, const int32_t* tableV) {
        ASSERT_EQ(MdBitmapLoadStartExWithUVOffsetTable(manager, photo.handle, kFormatJpeg, bitmap, 1, kResampleBilinear,
                                                       &load, &steps, 1, tableU, tableV),
                  kOk);
        EXPECT_EQ(run(load, steps), kOk);
    };
    loadWith(&plain, nullptr, nullptr);
    loadWith(&same, zeros, zeros);
    loadWith(&blue, far, nullptr);
    // Zero offsets must equal no tables at all, bit for bit, dithering included.
    EXPECT_TRUE(areEqual(plain, same));
    int notBlue = 0;
    const Picture samples = samplesOf(blue)[0];
    for (int y = 0; y < 240; ++y)
        for (int x = 0; x < 320; ++x) notBlue += samples.at(x, y)[2] < 200;
    EXPECT_EQ(notBlue, 0);
}

TEST_F(Steps, ThroughYuvMeansTheSameRange) {
    // The first load has its range set in the decoder, the second in the band's conversion. The
    // tolerance leaves room for dithering but not for a range changed in only one of them.
    TestBitmap direct(kColorRgb565, 320, 240), dithered(kColorRgb565, 320, 240);
    ASSERT_EQ(MdBitmapLoadStartEx(manager, photo.handle, kFormatJpeg, &direct, 1, kResampleBilinear, &load, &steps, 0),
              kOk);
    EXPECT_EQ(run(load, steps), kOk);
    ASSERT_EQ(
        MdBitmapLoadStartEx(manager, photo.handle, kFormatJpeg, &dithered, 1, kResampleBilinear, &load, &steps, 1),
        kOk);
    EXPECT_EQ(run(load, steps), kOk);
    EXPECT_TRUE(areClose(direct, dithered, {.mean = 6, .largest = 60}));
}

TEST_F(Steps, RefuseWhatTheyCannotDo) {
    TestBitmap bitmap(kColorRgb24, 320, 240), empty(kColorRgb24);
    const TestStream png(fixture("png_rgb8.png"));
    // Any non-null value would do; it is never used as a load, and only shows that a refused start
    // clears the handle.
    load = reinterpret_cast<MdStepLoadHandle>(this);
    EXPECT_EQ(MdBitmapLoadStart(manager, png.handle, kFormatPng, &bitmap, 1, kResampleBilinear, &load, &steps),
              kUnsupported);
    EXPECT_EQ(load, nullptr);
    // 3 is no power of two, so it is refused and not rounded.
    EXPECT_EQ(MdBitmapLoadStart(manager, photo.handle, kFormatJpeg, &bitmap, 3, kResampleBilinear, &load, &steps),
              kBadArgument);
    EXPECT_EQ(MdBitmapLoadStart(manager, photo.handle, kFormatJpeg, &empty, 1, kResampleBilinear, &load, &steps),
              kBadArgument);
    EXPECT_EQ(MdBitmapLoadEnd(nullptr), kOk);
}

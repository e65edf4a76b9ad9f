/*
 * Checks the sharpening loads against plain MdBitmapLoad and against each other. An amount of 0
 * has to look like a plain load, a larger one has to raise the differences between neighbours, and
 * the fast variants have to use the embedded thumbnail just as long as it is large enough. Failed
 * calls must leave an empty bitmap record empty.
 */
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/test_bitmap.h"

namespace {

using CorrectionsTest = BitmapTest;

// How much neighbours differ.
int64_t roughness(const MBITMAP& bitmap) {
    // Starts at byte 3, since each byte is compared with the same channel one pixel to the left.
    // This holds for 24-bit colours alone. Red values of 10, 30 and 25 in a line add 20 + 5.
    int64_t sum = 0;
    for (int32_t y = 0; y < bitmap.height; ++y)
        for (int32_t i = 3; i < 3 * bitmap.width; ++i) {
            const uint8_t* const at = bitmap.plane[0] + ptrdiff_t{bitmap.pitch[0]} * y + i;
            sum += std::abs(at[0] - at[-3]);
        }
    return sum;
}

}  // namespace

TEST_F(CorrectionsTest, SharpenWhatTheyLoad) {
    for (const char* name :
         {"420.jpg", "411.jpg", "444.jpg", "sampling_24.jpg", "gray.jpg", "png_rgb8.png", "png_gray8.png",
          "png_gray16.png", "png_grayalpha8.png", "png_palette8.png", "png_rgb16.png"})
        for (const uint32_t colorId : {kColorRgb24, kColorBgr24}) {
            SCOPED_TRACE(name);
            const TestStream stream(fixture(name));
            // `fresh` has no size, so the load has to give it one.
            TestBitmap loaded(colorId, 40, 30), soft(colorId, 40, 30), sharp(colorId, 40, 30), fresh(colorId);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &loaded), kOk);
            // An odd position shows two things: that loading starts at 0 all the same, and that
            // the position is put back.
            MStreamSeek(stream.handle, kFromStart, 5);
            EXPECT_EQ(MdBitmapLoadSharpen(manager, stream.handle, 0, &soft, 0), kOk);
            EXPECT_EQ(MdBitmapLoadSharpen(manager, stream.handle, 0, &sharp, 60), kOk);
            EXPECT_EQ(MdBitmapLoadSharpen(manager, stream.handle, 0, &fresh, 60), kOk);
            EXPECT_EQ(MStreamTell(stream.handle), 5u);
            // Not equal, but close: even with amount 0 the picture may be decoded in another
            // colour and converted afterwards.
            EXPECT_TRUE(areClose(loaded, soft, {.mean = 2}));
            // More than a tenth rougher: if `soft` has 1000, `sharp` needs at least 1101.
            EXPECT_GT(roughness(sharp), roughness(soft) * 11 / 10);
            EXPECT_GT(fresh.height, 20) << "the picture's own size";
        }
}

TEST_F(CorrectionsTest, ShowTransparentPartsAsAnyLoadDoes) {
    for (const char* name : {"png_rgba8.png", "png_rgb8_transparent.png"})
        for (const uint32_t colorId : {kColorBgr24, kColorRgb565, kColorRgba32, kColorBgra32}) {
            const TestStream stream(fixture(name));
            TestBitmap loaded(colorId), soft(colorId);
            ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &loaded), kOk);
            ASSERT_EQ(MdBitmapLoadSharpen(manager, stream.handle, 0, &soft, 0), kOk);
            EXPECT_TRUE(areClose(loaded, soft, {.mean = 2})) << name << std::hex << " " << colorId;
        }
}

TEST_F(CorrectionsTest, SharpenTheThumbnailIfItIsLargeEnough) {
    const TestStream photo(fixture("exif_big_endian.jpg")), small(fixture("exif_thumbnail.jpg"));
    // The thumbnail serves up to a width of 64. One pixel more and the photo itself has to be
    // decoded.
    for (const int32_t width : {64, 65}) {
        TestBitmap fast(kColorRgb24, width, 48), expected(kColorRgb24, width, 48);
        EXPECT_EQ(MdBitmapLoadFastSharpen(manager, photo.handle, 0, &fast, 30), kOk);
        const TestStream& used = width == 64 ? small : photo;
        ASSERT_EQ(MdBitmapLoadSharpen(manager, used.handle, 0, &expected, 30), kOk);
        EXPECT_TRUE(areEqual(expected, fast)) << width;
    }
    // The fallback to the whole picture has to work from a stream and from a path alike.
    const TestStream bare(fixture("420.jpg"));
    TestBitmap bitmap(kColorRgb24, 20, 20);
    EXPECT_EQ(MdBitmapLoadFastSharpen(manager, bare.handle, 0, &bitmap, 30), kOk);
    EXPECT_EQ(MdBitmapLoadFastSharpen2(manager, ZEL_FIXTURES "/420.jpg", 0, &bitmap, 30), kOk);
    EXPECT_EQ(MdBitmapLoadFastSharpen2(manager, ZEL_FIXTURES "/no.jpg", 0, &bitmap, 30), kOpenFailed);
}

TEST_F(CorrectionsTest, LeaveTheRecordAloneWhenNothingIsLoaded) {
    const TestStream text("no picture at all"), photo(fixture("420.jpg"));
    TestBitmap fresh(kColorRgb24);
    // Which error it is stays open here; what counts is that the record is untouched afterwards.
    EXPECT_NE(MdBitmapLoadSharpen(manager, text.handle, 0, &fresh, 30), kOk);
    EXPECT_EQ(MdBitmapLoadSharpen(manager, photo.handle, 0, &fresh, 101), kBadArgument);
    EXPECT_EQ(fresh.plane[0], nullptr);
    EXPECT_EQ(fresh.width, 0);
    EXPECT_EQ(MdBitmapLoadFastSharpen(manager, nullptr, 0, &fresh, 30), kBadArgument);
    EXPECT_EQ(MdBitmapLoadFastSharpen2(manager, nullptr, 0, &fresh, 30), kBadArgument);
}

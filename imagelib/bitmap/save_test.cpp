/*
 * Tests saving from the bitmap to the finished file. Pictures are saved whole, in bands through
 * one encoder, or in two parts that are joined afterwards, and then read back by the library
 * itself or by libpng and libjpeg. Other tests pin which arguments are refused and that a failed
 * save leaves neither bytes in the stream nor changes in the folder.
 */
#include "imagelib/bitmap/test_bitmap.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/public_codecs.h"

TEST_F(BitmapTest, SavesPngThatOthersRead) {
    Picture picture = noisePicture(61, 45, 3, 4);
    const MBITMAP original = bitmapOf(picture);
    for (const uint32_t colorId :
         {kColorBgr24, kColorRgb24, kColorBgra32, kColorRgba32, kColorArgb32, kColorAbgr32, kColorRgb565}) {
        SCOPED_TRACE(testing::Message() << std::hex << colorId);
        // back has no size of its own, so the load must give it that of the file.
        TestBitmap bitmap(colorId, 61, 45), back(colorId);
        ASSERT_EQ(MdBitmapColorConvert(manager, &original, &bitmap), kOk);
        const TestStream stream;
        ASSERT_EQ(MdBitmapSave(manager, stream.handle, kFormatPng, &bitmap), kOk);
        // libpng reads the file, so a mistake shared by the library's own encoder and decoder
        // would show.
        Picture read = readWithLibpng(stream.content());
        // 16-bit colours are widened with zeros, not to the full range.
        EXPECT_TRUE(
            areClose(coloursOf(bitmap), coloursOf(bitmapOf(read)), {.largest = colorId == kColorRgb565 ? 7 : 0}));
        // Colour ids with alpha must bring back each sample exactly, through the conversion and
        // the file.
        if (colorFamily(colorId) == kFamilyRgbAlpha) {
            EXPECT_EQ(picture.samples, read.samples) << "with its alpha";
        }
        ASSERT_EQ(MdBitmapLoad(manager, stream.handle, 0, &back), kOk);
        EXPECT_TRUE(areEqual(bitmap, back));
    }
}

#ifdef ZEL_ORACLES
TEST_F(BitmapTest, SavesJpegAsWellAsOthers) {
    const Picture photo = photoPicture(640, 480);
    Picture rgba(640, 480, 4);
    for (int i = 0; i < 640 * 480; ++i) std::copy_n(&photo.samples[size_t(i) * 3], 3, &rgba.samples[size_t(i) * 4]);
    const MBITMAP bitmap = bitmapOf(rgba);
    const TestStream stream;
    ASSERT_EQ(MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, 85, bitmap.colorId), kOk);
    const auto quality = [&](const std::string& file) { return difference({photo}, {readWithLibjpeg(file)}).psnr; };
    const double ours = quality(stream.content()), theirs = quality(writeWithLibjpeg(photo, 85));
    // The result may be at most half a decibel worse than libjpeg's at the same quality.
    EXPECT_GE(ours, theirs - 0.5);
    RecordProperty("psnr", std::to_string(ours) + " / " + std::to_string(theirs));
}
#endif

TEST_F(BitmapTest, SavesTheQualityThatWasAskedFor) {
    Picture photo = photoPicture(320, 240);
    const MBITMAP bitmap = bitmapOf(photo);
    const auto size = [&](uint32_t quality) {
        const TestStream stream;
        EXPECT_EQ(MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, quality, bitmap.colorId), kOk);
        return stream.content().size();
    };
    // Qualities below the lowest one are raised to it, so 0 and 3 give files of the same size.
    EXPECT_EQ(size(0), size(3));
    EXPECT_LT(size(3), size(50));
    EXPECT_LT(size(50), size(100));
    const TestStream stream;
    EXPECT_EQ(MdBitmapSaveEx(manager, stream.handle, kFormatJpeg, &bitmap, 101, bitmap.colorId), kBadArgument);
    EXPECT_EQ(MdBitmapSave(manager, stream.handle, kFormatGif, &bitmap), kUnsupported);
    EXPECT_EQ(MdBitmapSave(manager, stream.handle, kFormatWbmp, &bitmap), kUnsupported);
    EXPECT_EQ(MdBitmapSave(manager, stream.handle, kFormatBmp, &bitmap), kBadArgument) << "no host brings an encoder";
    // None of the refused saves may have written a byte.
    EXPECT_EQ(stream.content(), "");
}

TEST_F(BitmapTest, NeedsAllPlanes) {
    TestBitmap whole(0x50001811, 20, 20);
    // Copies the record, not the pixels: both point to the same memory, and only this one lacks a
    // plane.
    MBITMAP luma = whole;
    luma.plane[1] = nullptr;
    const TestStream stream, photo(fixture("420.jpg"));
    const tagPOINT corner = {0, 0};
    EXPECT_EQ(MdBitmapSave(manager, stream.handle, kFormatJpeg, &luma), kBadArgument);
    EXPECT_EQ(MdBitmapLoad(manager, photo.handle, 0, &luma), kBadArgument);
    EXPECT_EQ(MdBitmapFlip(manager, &luma, &whole, kFlipHorizontal), kBadArgument);
    EXPECT_EQ(MdBitmapMerge(manager, &whole, &luma, &corner, nullptr, nullptr, 50), kBadArgument);
}

TEST_F(BitmapTest, BandsMakeTheSameJpeg) {
    Picture photo = photoPicture(100, 100);
    const MBITMAP bitmap = bitmapOf(photo);
    const TestStream whole, banded;
    // MdEncoder_Create takes no quality, so the equal bytes at the end also fix its own at 85.
    ASSERT_EQ(MdBitmapSaveEx(manager, whole.handle, kFormatJpeg, &bitmap, 85, bitmap.colorId), kOk);
    const __tag_size size = {100, 100};
    MdEncoderHandle encoder = nullptr;
    ASSERT_EQ(MdEncoder_Create(manager, banded.handle, kFormatJpeg, &size, bitmap.colorId, &encoder), kOk);
    // Makes a view into the photo. Moving plane 0 down by y lines is enough for a packed picture.
    const auto band = [&](int32_t y, int32_t lines, int32_t width = 100) {
        MBITMAP part = bitmap;
        part.plane[0] += ptrdiff_t{y} * part.pitch[0];
        part.width = width;
        part.height = lines;
        return MdEncoder_Scanlines(encoder, &part);
    };
    EXPECT_EQ(band(0, 8), kUnsupported) << "half an MCU";
    EXPECT_EQ(band(0, 16, 99), kBadArgument);
    // Six bands of 16 lines reach 96. The last 4 lines may come as a shorter band because they end
    // the picture. The refused calls before must leave no trace, or the files would differ.
    for (int32_t y = 0; y < 96; y += 16) EXPECT_EQ(band(y, 16), kOk);
    EXPECT_EQ(band(96, 4), kOk);
    EXPECT_EQ(band(0, 16), kBadArgument) << "all lines are done";
    EXPECT_EQ(MdEncoder_Destroy(encoder), kOk);
    EXPECT_EQ(whole.content(), banded.content());
    EXPECT_EQ(MdEncoder_Create(manager, banded.handle, kFormatPng, &size, bitmap.colorId, &encoder), kUnsupported);
}

TEST_F(BitmapTest, JoinedBandsMakeTheSamePicture) {
    // A height of 33 leaves a lower part of a single line after the upper 32.
    for (const __tag_size size : {__tag_size{200, 150}, {9, 33}}) {
        Picture photo = photoPicture(size.cx, size.cy);
        const MBITMAP bitmap = bitmapOf(photo);
        MdBandEncoderHandle encoder = nullptr;
        ASSERT_EQ(MdMultiThread_CreateEncoder(size.cx, size.cy, kFormatJpeg, 90, &encoder), kOk);
        const TestStream whole, upper, lower, joined;
        const auto encode = [&](const TestStream& stream, int32_t first, int32_t lines) {
            return MdMultiThread_Encode(manager, encoder, stream.handle, &bitmap, &first, &lines);
        };
        EXPECT_EQ(encode(upper, 0, 32), kOk);
        EXPECT_EQ(encode(lower, 32, size.cy - 32), kOk);
        // This must not spoil the lower part, which is joined next.
        EXPECT_EQ(encode(lower, 32, size.cy), kBadArgument) << "more lines than there are";
        ASSERT_EQ(MdMultiThread_AttachStream(encoder, joined.handle, upper.handle, lower.handle), kOk);
        // MdBitmapSave uses quality 90, the same as the band encoder above. Pixels are compared
        // rather than bytes, so the joined file may be built differently.
        ASSERT_EQ(MdBitmapSave(manager, whole.handle, kFormatJpeg, &bitmap), kOk);
        TestBitmap fromWhole(kColorRgb24), fromJoined(kColorRgb24);
        ASSERT_EQ(MdBitmapLoad(manager, whole.handle, 0, &fromWhole), kOk);
        ASSERT_EQ(MdBitmapLoad(manager, joined.handle, 0, &fromJoined), kOk);
        EXPECT_TRUE(areEqual(fromWhole, fromJoined));
        EXPECT_EQ(MdMultiThread_DestoryEncoder(encoder), kOk);
    }
    MdBandEncoderHandle encoder = nullptr;
    EXPECT_EQ(MdMultiThread_CreateEncoder(9, 9, kFormatPng, 90, &encoder), kBadArgument);
}

TEST_F(BitmapTest, AFailedSaveKeepsTheOldPhoto) {
    const TestFolder folder;
    const std::string path = folder / "photo.jpg", old = "the old photo";
    writeFile(path, old);
    // Noise compresses badly, so both formats run into the limit of 4096 bytes below.
    Picture picture = noisePicture(400, 300, 1);
    const MBITMAP bitmap = bitmapOf(picture);
    // These two fail at different points: GIF is refused before a new file is begun, BMP only
    // after that, when no encoder is found.
    EXPECT_EQ(MdBitmapSave2(manager, path.c_str(), kFormatGif, &bitmap), kUnsupported);
    EXPECT_EQ(MdBitmapSave2(manager, path.c_str(), kFormatBmp, &bitmap), kBadArgument);
    for (const uint32_t format : {kFormatJpeg, kFormatPng}) {
        const FullDisk disk(4096);
        EXPECT_EQ(MdBitmapSave2(manager, path.c_str(), format, &bitmap), kWriteFailed) << format;
    }
    EXPECT_EQ(MdBitmapSave2(manager, (folder / "missing/photo.jpg").c_str(), kFormatJpeg, &bitmap), kWriteFailed);
    // The old bytes must all be there, and no half-written file may lie beside them.
    EXPECT_EQ(readFile(path), old);
    EXPECT_EQ(folder.entries(), 1u);

    EXPECT_EQ(MdBitmapSave2(manager, path.c_str(), kFormatJpeg, &bitmap), kOk);
    TestBitmap back(kColorRgb24);
    EXPECT_EQ(MdBitmapLoad2(manager, path.c_str(), 0, &back), kOk);
    EXPECT_EQ(back.width, 400);
    EXPECT_EQ(folder.entries(), 1u);
}

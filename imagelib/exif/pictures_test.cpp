/*
 * Stores bitmaps in EXIF fields, reads them back and makes reduced copies of whole photos. What
 * comes back is decoded and compared with a bitmap that load() takes straight from a fixture,
 * exactly or within a mean difference. Each change goes through a handle that is destroyed and
 * opened again, so that the values checked are those in the stream. With ZEL_ORACLES exiftool and
 * djpeg look at the results as well.
 */
#include <gtest/gtest.h>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/exif/exif.h"
#include "imagelib/exif/zelm.h"
#include "imagelib/pixels/color_id.h"
#include "testing/compare.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// Thumbnails and reduced copies as bitmaps.

namespace {

std::string fixtureText(const std::string& name) { return readFile(fixturePath(name)); }

// The tests that use it declare it first, so it is destroyed after all that works with its handle.
class Manager {
public:
    ~Manager() { MdUtils_DestroyZMCM(); }
    const ZMCMHandle handle = MdUtils_CreateZMCM();
};

// With width and height 0 the bitmap gets the size of the file, otherwise the picture is scaled to
// what was asked for. The temporary stream lives until the call has returned.
OwnedBitmap& load(const Manager& manager, const std::string& file, OwnedBitmap& bitmap, int32_t width = 0,
                  int32_t height = 0) {
    bitmap.colorId = kColorRgb24;
    bitmap.width = width;
    bitmap.height = height;
    EXPECT_EQ(MdBitmapLoad(manager.handle, TestStream(file).handle, kFormatJpeg, &bitmap), kOk);
    return bitmap;
}

TEST(Thumbnail, IsABitmapToo) {
    const Manager manager;
    const std::string photo = fixtureText("full_big_endian.jpg");
    const TestStream stream(photo);
    MdExifHandle handle = nullptr;
    ASSERT_EQ(MdExifCreate(manager.handle, stream.handle, &handle), kOk);
    int32_t size = 0;
    EXPECT_EQ(MdExifGetFieldData(handle, EXIF_FIELD_THUMB_BITMAP, nullptr, &size), kOk);
    // The size asked for is that of the structure, not of the pixels.
    EXPECT_EQ(size, static_cast<int32_t>(sizeof(MBITMAP)));
    OwnedBitmap got, expected;
    got.colorId = kColorRgb24;
    // The cast picks the MBITMAP within the OwnedBitmap, since the function takes an untyped
    // pointer and can't convert it.
    ASSERT_EQ(MdExifGetFieldData(handle, EXIF_FIELD_THUMB_BITMAP, static_cast<MBITMAP*>(&got), &size), kOk);
    // Both come from the same JPEG data, so not even a small difference is allowed.
    EXPECT_TRUE(areEqual(load(manager, fixtureText("exif_thumbnail.jpg"), expected), got));

    // Its own size changes nothing.
    const uint32_t same[] = {64, 48}, smaller[] = {32, 24};
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_THUMB_SIZE, same, 8), kOk);
    EXPECT_EQ(MdExifDestroy(handle), kOk);
    // Destroying the handle must not rewrite the file when the size set is the one that the
    // thumbnail already has.
    EXPECT_EQ(stream.content(), photo);

    ASSERT_EQ(MdExifCreate(manager.handle, stream.handle, &handle), kOk);
    // The refused value must neither spoil the handle nor remove the old thumbnail, which the next
    // line scales down.
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_THUMB_DATA, "no JPEG", 7), kUnsupported);
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_THUMB_SIZE, smaller, 8), kOk);
    OwnedBitmap colors;
    load(manager, fixtureText("420.jpg"), colors, 50, 40);
    // As a plain MBITMAP, so that the address and sizeof below are those of the structure that the
    // fields expect.
    const MBITMAP& bitmap = colors;
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_APP2_STREAM1_BITMAP, &bitmap, sizeof bitmap), kOk);
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_EXT_EXIF, &bitmap, sizeof bitmap), kOk);
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_FPXR_STREAM, "stream", 6), kOk);
    // The photo ends with its second picture, behind which the block goes.
    EXPECT_EQ(MdExifDestroy(handle), kOk);

    // A new handle sees only what has been written to the stream.
    ASSERT_EQ(MdExifCreate(manager.handle, stream.handle, &handle), kOk);
    uint32_t words[2] = {};
    size = 8;
    EXPECT_EQ(MdExifGetFieldData(handle, EXIF_FIELD_THUMB_SIZE, words, &size), kOk);
    EXPECT_EQ(words[0], 32u);
    EXPECT_EQ(words[1], 24u);
    char text[6];
    size = 6;
    EXPECT_EQ(MdExifGetFieldData(handle, EXIF_FIELD_FPXR_STREAM, text, &size), kOk);
    EXPECT_EQ(std::string(text, 6), "stream");
    size = sizeof(MBITMAP);
    for (const uint32_t field : {EXIF_FIELD_APP2_STREAM1_BITMAP, EXIF_FIELD_EXT_EXIF}) {
        OwnedBitmap back;
        back.colorId = kColorRgb24;
        EXPECT_EQ(MdExifGetFieldData(handle, field, static_cast<MBITMAP*>(&back), &size), kOk);
        ASSERT_EQ(back.width, 50);
        // These bitmaps need not come back exactly; a mean difference of 4 is accepted.
        EXPECT_TRUE(areClose(bitmap, back, {.mean = 4}));
    }
    EXPECT_EQ(MdExifDestroy(handle), kOk);
#ifdef ZEL_ORACLES
    const TestFolder folder;
    writeFile(folder / "photo.jpg", stream.content());
    const std::string tags = exiftoolTags(folder / "photo.jpg");
    // This text was not set here, so it has to have survived from the fixture.
    EXPECT_NE(tags.find("kept as it stood"), std::string::npos) << tags;
    // The second picture must still be found and have the same bytes, although the data in front
    // of it has changed.
    EXPECT_EQ(outputOf("exiftool -q -q -b -MPImage2 " + quoted(folder / "photo.jpg")),
              outputOf("exiftool -q -q -b -MPImage2 " + quoted(fixturePath("full_big_endian.jpg"))));
#endif
}

TEST(Extended, IsNotAddedToSayNothing) {
    const std::string photo = fixtureText("420.jpg");
    const TestStream stream(photo);
    MdExifHandle handle = nullptr;
    ASSERT_EQ(MdExifCreate(nullptr, stream.handle, &handle), kOk);
    // An empty value for a photo that has no such data must not leave an empty block behind.
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_EXT_EXIF, nullptr, 0), kOk);
    EXPECT_EQ(MdExifDestroy(handle), kOk);
    EXPECT_EQ(stream.content(), photo);
}

TEST(ReducedCopy, HasTheSizeThatWasAskedFor) {
    const Manager manager;
    const std::string photo = fixtureText("420_640x481.jpg");
    // None of these sizes has the shape of the 640 x 481 photo, so the copy is stretched to
    // exactly what was asked for. The qualities include both ends of the range, 0 and 100.
    const struct { int32_t width, height, quality; } cases[] = {{160, 160, 90}, {200, 70, 100}, {33, 17, 0}};
    for (const auto& c : cases) {
        const TestStream stream(photo);
        // A position in the middle, to see that the function finds the start by itself and puts
        // the position back.
        MStreamSeek(stream.handle, kFromStart, 7);
        uint8_t* block = nullptr;
        int32_t size = 0;
        ASSERT_EQ(MUtils_CreateMetaDataFromStream(stream.handle, c.quality, 0, c.width, c.height, &block, &size), kOk);
        EXPECT_EQ(MStreamTell(stream.handle), 7u);
        MeZelmInfo* record = nullptr;
        ASSERT_EQ(MeCreateZELMInfo(&record, block, size), kOk);
        // Freed before the record is read, so the record can't depend on the caller's block.
        MeFreeExifData(block);
        EXPECT_EQ(MeGetZELMFieldData(record, kZelmIndex, nullptr, &size), kOk);
        EXPECT_GT(size, 16);
        EXPECT_EQ(MeGetZELMFieldData(record, kZelmCopy, nullptr, &size), kOk);
        std::string copy(static_cast<size_t>(size), '\0');
        EXPECT_EQ(MeGetZELMFieldData(record, kZelmCopy, copy.data(), &size), kOk);
        MeDestoryZELMInfo(record);
        OwnedBitmap got, expected;
        load(manager, copy, got);
        ASSERT_EQ(got.width, c.width);
        ASSERT_EQ(got.height, c.height);
        load(manager, photo, expected, c.width, c.height);
        // Quality 0 costs so much detail that only a rough likeness can be asked for.
        EXPECT_TRUE(areClose(expected, got, {.mean = c.quality == 0 ? 40.0 : 6.0}));
#ifdef ZEL_ORACLES
        const TestFolder folder;
        writeFile(folder / "copy.jpg", copy);
        // djpeg writes a PPM file, which begins with P6, the width and the height.
        const std::string header = "P6\n" + std::to_string(c.width) + " " + std::to_string(c.height) + "\n";
        EXPECT_EQ(outputOf("djpeg '" + folder / "copy.jpg" + "'").substr(0, header.size()), header);
#endif
    }
}

TEST(ReducedCopy, IsRefused) {
    uint8_t* block = nullptr;
    int32_t size = 0;
    // All the calls share block, so the check at the end covers each of them.
    const auto answer = [&](const std::string& file, int32_t quality) {
        return MUtils_CreateMetaDataFromStream(TestStream(fixtureText(file)).handle, quality, 0, 20, 20, &block, &size);
    };
    // One step beyond either end of the range; 0 and 100 themselves are accepted in the test
    // above.
    EXPECT_EQ(answer("420.jpg", 101), kBadArgument);
    EXPECT_EQ(answer("420.jpg", -1), kBadArgument);
    EXPECT_EQ(answer("png_gray16.png", 50), kUnsupported);
    // Only the failure counts here, not which one it is.
    EXPECT_NE(answer("420_progressive.jpg", 50), kOk);
    EXPECT_FALSE(block);
}

}  // namespace

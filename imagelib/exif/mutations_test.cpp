/*
 * Runs mutated photos through the readers and then through three writes, and compares bytes after
 * each stage. readEverything must leave the stream as it was. pictureOf then takes the bytes that
 * are not metadata, before the first write, as the measure for all later steps. A write that
 * succeeds must keep those bytes, and one that fails must keep the whole file as it stood before
 * that step.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "imagelib/exif/adjustment.h"
#include "imagelib/exif/exif.h"
#include "imagelib/exif/segments.h"
#include "imagelib/exif/tags.h"
#include "imagelib/exif/zelm.h"
#include "testing/fixture.h"
#include "testing/mutate.h"
#include "testing/stream.h"

// Damaged photos: everything is read, one tag is set and written back. Then the picture is the same as before, or the
// answer is a failure and the whole file is.

namespace {

// Most results are ignored on purpose: on damaged input a call may fail, but it has to return and
// leave something that can be freed. The caller checks that the stream has not changed.
void readEverything(MStreamHandle stream) {
    MeExifInfo* info = nullptr;
    if (MeGetExifInfo(stream, &info, 1) == kOk)
        for (const exif::Tag& tag : exif::allTags()) {
            int32_t size = 0;
            // The call without a buffer asks for the size; the second one fills a buffer of just
            // that size.
            if (MeGetExifFieldData(info, tag.field, nullptr, &size) != kOk) continue;
            std::vector<uint8_t> value(static_cast<size_t>(size));
            MeGetExifFieldData(info, tag.field, value.data(), &size);
        }
    MeFreeExifInfo(info);

    uint8_t* block = nullptr;
    int32_t size = 0, reserved = 0;
    if (MeGetExifData(stream, &block, &size) == kOk) {
        uint8_t* typed = nullptr;
        int32_t typedSize = 0;
        for (uint32_t type = 0; type <= 10; ++type) {
            MeReadExifApp2(block, size, type, &typed, &typedSize, &reserved);
            MeFreeExifData(typed);
        }
        const uint8_t thumbnail[300] = {0xFF, 0xD8};
        // Takes the addresses of block and size because it may put another block in their place.
        // What is freed below is whatever block points to afterwards.
        MeReplaceThumbnailInExif(&block, &size, thumbnail, sizeof thumbnail);
        MeFreeExifData(block);
    }
    // MeGetThumbnailData clears its outputs first, so the block that was freed above is not freed
    // again when there is no thumbnail.
    MeGetThumbnailData(stream, &block, &size);
    MeFreeThumbnailData(block);
    MeGetExternStreamData(stream, &block, &size);
    MeFreeExifData(block);
    MeExtExifInfo* extended = nullptr;
    MeGetExtExifInfo(stream, &extended);
    MeFreeExtExifInfo(extended);
    VexaltoInfo values;
    MExif_GetVexaltoInfoFromJpegFile(stream, &values);
    // The last free has already taken this block, and the one at the end runs whether or not the
    // read succeeds.
    block = nullptr;
    if (MeReadZELMFormStream(stream, &block, &size) == kOk) {
        MeZelmInfo* record = nullptr;
        MeCreateZELMInfo(&record, block, size);
        MeDestoryZELMInfo(record);
    }
    MeFreeExifData(block);
}

// All segments that belong to it, and what follows the last one.
std::string pictureOf(const TestStream& stream) {
    // Joins the segments that are not metadata and the rest of the file from where the walker
    // stopped. If the walker can't even begin, the whole file counts as picture.
    const std::string file = stream.content();
    exif::SegmentWalker walker(stream.handle);
    if (walker.begin() != kOk) return file;
    std::string picture;
    for (exif::Segment segment; walker.next(segment);)
        if (!segment.isMetadata()) picture += file.substr(segment.start, segment.size());
    return picture + file.substr(walker.position());
}

// The handle is destroyed even when the value was refused, and the first failure is the one
// returned. A value that was accepted can still fail in MdExifDestroy.
Result setTag(MStreamHandle stream, uint32_t field, const std::string& value) {
    MdExifHandle handle = nullptr;
    ZEL_TRY(MdExifCreate(nullptr, stream, &handle));
    const uint32_t set = MdExifSetFieldData(handle, field, value.data(), static_cast<int32_t>(value.size()));
    const uint32_t written = MdExifDestroy(handle);
    return set != kOk ? set : written;
}

TEST(DamagedPhotos, KeepTheirPicture) {
    std::vector<std::vector<uint8_t>> samples;
    for (const char* name : {"full_big_endian.jpg", "full_little_endian.jpg", "xmp_before_exif.jpg"})
        samples.push_back(readFixture(name));
    {
        // With everything of our own in it, and hardly a picture, so that most damage meets the interesting parts.
        std::vector<uint8_t> small = readFixture("420_1x1.jpg");
        const TestStream stream(std::string(small.begin(), small.end()));
        const VexaltoInfo values = {};
        EXPECT_EQ(setTag(stream.handle, EXIF_FIELD_FPXR_STREAM, "a stream"), kOk);
        EXPECT_EQ(setTag(stream.handle, EXIF_FIELD_APP2_STREAM1_DATA, "typed"), kOk);
        EXPECT_EQ(setTag(stream.handle, 0x0002, std::string(24, '\1')), kOk);
        EXPECT_EQ(setTag(stream.handle, EXIF_FIELD_INTEROP_INDEX, "R98"), kOk);
        EXPECT_EQ(setTag(stream.handle, EXIF_FIELD_THUMB_DATA, std::string(small.begin(), small.end())), kOk);
        EXPECT_EQ(MExif_AddVexaltoInfoToJpegFile(stream.handle, &values), kOk);
        const std::string own = stream.content();
        samples.emplace_back(own.begin(), own.end());
        const uint8_t block[48] = {'Z', 'E', 'L', 'M', 16, 0, 1, 1,  1, 0, 0, 0, 0,
                                   0,   0,   0,   2,   16, 0, 0, 20, 0, 0, 0, 28};
        EXPECT_EQ(MeAddedZELMTOStream(stream.handle, block, sizeof block), kOk);
        samples.emplace_back(own.begin(), own.end());
    }
    const std::pair<uint32_t, std::string> changes[] = {
        {0x0112, std::string("\6\0", 2)},
        {0x0131, "a text that was not there before"},
        {0x0002, std::string(24, '\2')},
        {EXIF_FIELD_THUMB_DATA, ""},
        {0x010F, ""},
        {EXIF_FIELD_INTEROP_INDEX, "R03 and more"},
        {EXIF_FIELD_FPXR_STREAM, "another stream"},
    };
    // The change is picked by the sum of the bytes, so the same damaged file meets the same change
    // in every run. A sum of 16 leaves 2 for the seven changes, which is the third one, 0x0002.
    forEachMutation(samples, 4000, [&](std::vector<uint8_t>& bytes) {
        const std::string before(bytes.begin(), bytes.end());
        const TestStream stream(before);
        readEverything(stream.handle);
        ASSERT_EQ(stream.content(), before);
        const std::string picture = pictureOf(stream);
        const auto& [field, value] =
            changes[std::accumulate(bytes.begin(), bytes.end(), size_t{0}) % std::size(changes)];
        const VexaltoInfo values = {};
        // The first two steps set the same tag to the same value, so the second works on what the
        // first has written. The third adds the other kind of block to the result.
        for (int step = 0; step < 3; ++step) {
            const std::string now = stream.content();
            const uint32_t result =
                step < 2 ? setTag(stream.handle, field, value) : MExif_AddVexaltoInfoToJpegFile(stream.handle, &values);
            // After a success the picture is compared with the one from before the first step, so
            // small losses can't add up unseen. After a failure the file is compared with its
            // content just before this step.
            ASSERT_EQ(result == kOk ? pictureOf(stream) : stream.content(), result == kOk ? picture : now) << step;
        }
    });
}

}  // namespace

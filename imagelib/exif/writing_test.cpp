#include <gtest/gtest.h>

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "imagelib/exif/exif.h"
#include "imagelib/exif/segments.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// Photos are changed through both handles and by blocks, and compared byte by byte and by what others read in them.

namespace {

std::string fixtureText(const std::string& name) { return readFile(fixturePath(name)); }

class FileStreamOf {
public:
    explicit FileStreamOf(const std::string& path, uint32_t mode = 3)
        : handle(MStreamOpenFromFileS(path.c_str(), mode)) {}
    ~FileStreamOf() { MStreamClose(handle); }

    const MStreamHandle handle;
};

using Change = std::function<uint32_t(MStreamHandle stream, uint32_t field, const std::string& value)>;

uint32_t changeOnDestroying(MStreamHandle stream, uint32_t field, const std::string& value) {
    MdExifHandle handle = nullptr;
    EXPECT_EQ(MdExifCreate(nullptr, stream, &handle), kOk);
    const uint32_t set = MdExifSetFieldData(handle, field, value.data(), static_cast<int32_t>(value.size()));
    const uint32_t written = MdExifDestroy(handle);
    return set != kOk ? set : written;
}

uint32_t changeByBlock(MStreamHandle stream, uint32_t field, const std::string& value) {
    MExifHandle handle = nullptr;
    EXPECT_EQ(MExif_Create(nullptr, &handle), kOk);
    EXPECT_EQ(MExif_InitFromStream(handle, stream), kOk);
    uint32_t result = MExif_SetFieldData(handle, field, value.data(), static_cast<int32_t>(value.size()));
    uint8_t* block = nullptr;
    int32_t size = 0;
    if (result == kOk) result = MExif_LockExifData(handle, &block, &size);
    if (result == kOk) result = MExif_AddExifToJpegFile(stream, block, size);
    EXPECT_EQ(MExif_UnLockExifData(handle), kOk);
    EXPECT_EQ(MExif_Destroy(handle), kOk);
    return result;
}

const struct {
    const char* name;
    Change change;
} kWays[] = {{"read handle", changeOnDestroying}, {"editing handle", changeByBlock}};

constexpr const char* kFullPhotos[] = {"full_big_endian.jpg", "full_little_endian.jpg"};

const std::string kSix("\6\0", 2);

std::string fromFirstTable(const std::string& file) {
    const TestStream stream(file);
    exif::SegmentWalker walker(stream.handle);
    EXPECT_EQ(walker.begin(), kOk);
    for (exif::Segment segment; walker.next(segment);)
        if (segment.marker == exif::kQuantisation) return file.substr(segment.start);
    return "no table";
}

// All segments in front of the picture that aren't EXIF.
std::string foreignSegments(const std::string& file) {
    const TestStream stream(file);
    exif::SegmentWalker walker(stream.handle);
    EXPECT_EQ(walker.begin(), kOk);
    std::string all;
    for (exif::Segment segment; walker.next(segment) && segment.marker != exif::kQuantisation;)
        if (!isExif(walker, segment)) all += file.substr(segment.start, segment.size());
    return all;
}

std::string field(const std::string& file, uint32_t id) {
    const TestStream stream(file);
    MeExifInfo* info = nullptr;
    if (MeGetExifInfo(stream.handle, &info, 1) != kOk) return "no EXIF";
    int32_t size = 0;
    std::string value;
    if (MeGetExifFieldData(info, id, nullptr, &size) == kOk) {
        value.resize(static_cast<size_t>(size));
        EXPECT_EQ(MeGetExifFieldData(info, id, value.data(), &size), kOk);
    }
    MeFreeExifInfo(info);
    return value;
}

TEST(OneChange, TouchesNothingElse) {
    for (const char* name : kFullPhotos)
        for (const auto& way : kWays) {
            SCOPED_TRACE(std::string(name) + ", " + way.name);
            const TestFolder folder;
            const std::string path = folder / "photo.jpg", before = fixtureText(name);
            writeFile(path, before);
            struct stat old, now;
            stat(path.c_str(), &old);
            ASSERT_EQ(way.change(FileStreamOf(path).handle, 274, kSix), kOk);

            const std::string after = readFile(path);
            ASSERT_EQ(after.size(), before.size());
            int different = 0;
            for (size_t i = 0; i < after.size(); ++i) different += after[i] != before[i];
            EXPECT_EQ(different, 1);
            EXPECT_EQ(field(after, 274), kSix);
            stat(path.c_str(), &now);
            EXPECT_EQ(now.st_ino, old.st_ino);
#ifdef ZEL_ORACLES
            std::string expected = exiftoolTags(fixturePath(name));
            const std::string tag = "Orientation                     : ";
            expected.replace(expected.find(tag) + tag.size(), 1, "6");
            EXPECT_EQ(exiftoolTags(path), expected);
#endif
        }
}

TEST(LongText, ComesAndGoesWithoutATrace) {
    const std::string text(500, 't');
    for (const char* name : kFullPhotos)
        for (const auto& way : kWays) {
            SCOPED_TRACE(std::string(name) + ", " + way.name);
            const TestFolder folder;
            const std::string path = folder / "photo.jpg", before = fixtureText(name);
            writeFile(path, before);
            const FileStreamOf stream(path);
            size_t first = 0;
            for (int turn = 0; turn < 10; ++turn) {
                ASSERT_EQ(way.change(stream.handle, 0x0131, text), kOk);
                const std::string longer = readFile(path);
                if (turn == 0) first = longer.size();
                EXPECT_LE(longer.size(), first) << turn;
                EXPECT_EQ(field(longer, 0x0131), text + '\0');
                EXPECT_EQ(fromFirstTable(longer), fromFirstTable(before));
                EXPECT_EQ(foreignSegments(longer), foreignSegments(before));
                ASSERT_EQ(way.change(stream.handle, 0x0131, ""), kOk);
                EXPECT_EQ(readFile(path).size(), first);
                EXPECT_EQ(readFile(path).find("ttt"), std::string::npos);
            }
            EXPECT_EQ(folder.entries(), 1u);
            EXPECT_EQ(fromFirstTable(readFile(path)), fromFirstTable(before));
            EXPECT_EQ(foreignSegments(readFile(path)), foreignSegments(before));
#ifdef ZEL_ORACLES
            EXPECT_EQ(exiftoolTags(path), exiftoolTags(fixturePath(name)));
#endif
        }
}

}  // namespace

/*
 * Checks reading from both ends: whole photos from fixtures, and small files put together byte by
 * byte for cases that no camera would write. The helpers build segments and files, open them as
 * streams and turn answers into plain numbers or strings, so that a failure and a value can be
 * compared in the same way. The tests cover orientation, the record in both byte orders, broken
 * entries, values set by callers, thumbnails and the block of metadata segments.
 */
#include <gtest/gtest.h>

#include "imagelib/exif/exif.h"
#include "imagelib/exif/segments.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/stream.h"

namespace {

std::string fixtureText(const std::string& name) {
    const std::vector<uint8_t> bytes = readFixture(name);
    return std::string(bytes.begin(), bytes.end());
}

// The length stands high byte first and counts its own two bytes but not the marker: "other" has
// five characters and gets the length 7.
std::string segment(uint8_t marker, std::string content) {
    const auto length = static_cast<uint16_t>(content.size() + 2);
    return std::string{'\xFF', static_cast<char>(marker), static_cast<char>(length >> 8), static_cast<char>(length)} +
           content;
}

// The tag, or minus the answer.
int orientationOf(MStreamHandle stream) {
    // Creation is expected to succeed even for something that is no photo. The reason then comes
    // from the field, as kNotReady, and is returned as -5.
    MdExifHandle handle = nullptr;
    EXPECT_EQ(MdExifCreate(nullptr, stream, &handle), kOk);
    uint16_t orientation = 0;
    int32_t size = 2;
    const Result result = MdExifGetFieldData(handle, 274, &orientation, &size);
    EXPECT_EQ(MdExifDestroy(handle), kOk);
    return result == kOk ? orientation : -static_cast<int>(result);
}

// The temporary stream lives until the whole expression is done, so the handle is destroyed before
// it.
int orientationOf(const std::string& file) { return orientationOf(TestStream(file).handle); }

// The stream is gone when the constructor ends, so whatever is asked of the record later has to
// come from memory.
struct Record {
    explicit Record(const std::string& file) {
        const TestStream stream(file);
        result = MeGetExifInfo(stream.handle, &info, 1);
    }
    ~Record() { MeFreeExifInfo(info); }

    uint32_t result;
    MeExifInfo* info = nullptr;
};

// Asks for the size first and then for the data, as a caller would. A failure becomes a text such
// as "answer 3", so that one table can list values and failures side by side.
std::string field(const MeExifInfo* info, uint32_t id) {
    int32_t size = 0;
    const Result result = MeGetExifFieldData(info, id, nullptr, &size);
    if (result != kOk) return "answer " + std::to_string(result);
    std::string value(static_cast<size_t>(size), '\0');
    EXPECT_EQ(MeGetExifFieldData(info, id, value.data(), &size), kOk);
    return value;
}

// A file of a TIFF block and nothing else that matters.
std::string jpegOf(const std::string& tiff) {
    return "\xFF\xD8" + segment(0xE1, std::string("Exif\0\0", 6) + tiff) + "\xFF\xDB";
}

TEST(Orientation, IsFoundBehindAnything) {
    const std::string start = "\xFF\xD8";
    // Three of the large segments, 65004 bytes each, push the EXIF data more than 195000 bytes
    // into the file.
    const std::string large = segment(0xEF, std::string(65000, 'x')), xmp = segment(0xE1, "http://ns/\0xmp");
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const std::string name = "orientation_" + std::to_string(orientation) + ".jpg";
        const std::string big = fixtureText(name);
        EXPECT_EQ(orientationOf(big), orientation);
        std::string little = fixtureText("exif_little_endian.jpg");
        // This is the orientation's entry with the low byte first: tag 0x0112, type SHORT, count
        // 1. The value follows at once, so the byte at offset 8 can be changed without moving
        // anything.
        const size_t entry = little.find(std::string("\x12\1\3\0\1\0\0\0", 8));
        ASSERT_NE(entry, std::string::npos);
        little[entry + 8] = static_cast<char>(orientation);
        for (const std::string& file : {big, little}) {
            // Drops the start marker, because the inserted segments have to stand between it and
            // the rest.
            const std::string rest = file.substr(2);
            EXPECT_EQ(orientationOf(start + segment(0xE0, std::string("JFIF\0", 5)) + rest), orientation);
            EXPECT_EQ(orientationOf(start + xmp + rest), orientation);
            EXPECT_EQ(orientationOf(start + large + large + large + rest), orientation);
            EXPECT_EQ(orientationOf(start + "\xFF\xFF\xFF" + rest), orientation) << "fill bytes";
        }
    }
    EXPECT_EQ(orientationOf(fixtureText("xmp_before_exif.jpg")), 1);
    EXPECT_EQ(orientationOf(fixtureText("shared_with_exif.jpg")), 6);
    EXPECT_EQ(orientationOf(fixtureText("420.jpg")), -5);
    EXPECT_EQ(orientationOf(std::string("no photo")), -5);
    EXPECT_EQ(orientationOf(std::string()), -5);
}

#ifdef ZEL_ORACLES
// Asks exiftool about the same fixtures, so that the expected numbers don't rest on this library
// alone.
TEST(Orientation, IsWhatOthersRead) {
    std::string paths;
    for (int i = 1; i <= 8; ++i) paths += " " + quoted(fixturePath("orientation_" + std::to_string(i) + ".jpg"));
    EXPECT_EQ(outputOf("exiftool -q -q -n -s3 -Orientation" + paths), "1\n2\n3\n4\n5\n6\n7\n8\n");
}
#endif

// Numbers come back in the machine's byte order whichever way the file stores them, so one table
// serves both fixtures. It spells them low byte first and thus expects a little-endian machine.
TEST(Record, HoldsTheSameInBothByteOrders) {
    for (const char* name : {"full_big_endian.jpg", "full_little_endian.jpg"}) {
        const Record record(fixtureText(name));
        ASSERT_EQ(record.result, kOk) << name;
        const auto words = [](std::vector<uint32_t> numbers) {
            return std::string(reinterpret_cast<char*>(numbers.data()), numbers.size() * 4);
        };
        const struct {
            uint32_t id;
            std::string expected;
        } fields[] = {
            {0x010F, std::string("Test Camera Works\0", 18)},
            {0x0112, std::string("\1\0", 2)},
            {0x011A, words({72, 1})},
            {0x0128, words({2})},
            {0x0132, std::string("2013:07:21 18:05:09\0", 20)},
            {0x8827, std::string("\xC8\0", 2)},
            {0x9000, "0230"},
            {0x9286, ""},                        // a comment in UTF-16 is not kept
            {0xA002, std::string("\xC8\0", 2)},  // a LONG in the file
            {0x0001, "N"},
            {0x0002, words({47, 1, 30, 1, 1234, 100})},
            {EXIF_FIELD_INTEROP_INDEX, std::string("R98\0", 4)},
            {EXIF_FIELD_INTEROP_VERSION, "0100"},
            {0x0131, "answer 524296"},
            {0xA001, "answer 524296"},
            {0x9290, "answer 3"},
        };
        for (const auto& expected : fields)
            EXPECT_EQ(field(record.info, expected.id), expected.expected) << expected.id;
        // The maker note comes back whole, 60 bytes: an entry count of 2, three entries of 12, a
        // link of 4 and 18 bytes of data.
        EXPECT_EQ(field(record.info, 0x927C).size(), 2u + 3 * 12 + 4 + 18);
    }
}

// The text claims to start at 65536, beyond the block. The second entry has 0x20000000 values of 8
// bytes, which is 0 in 32 bits; the third has 0x40000001 values of 4 bytes, which is 4. Trusting
// the wrapped products would make both look small enough to fit.
TEST(Record, PassesOverWhatIsBroken) {
    // A text far outside, no ISO values, a count that wraps around; behind them the orientation, and no link.
    const std::string entries = std::string("\4\0", 2) + std::string("\x0F\1\2\0\x50\0\0\0\0\0\1\0", 12) +
                                std::string("\x10\1\5\0\0\0\0\x20\x8\0\0\0", 12) +
                                std::string("\x31\1\4\0\1\0\0\x40\x8\0\0\0", 12) +
                                std::string("\x12\1\3\0\1\0\0\0\6\0\0\0", 12);
    // Low byte first, the TIFF mark, and the first directory at offset 8, right behind this
    // header.
    const std::string header("II*\0\x8\0\0\0", 8);
    EXPECT_EQ(orientationOf(jpegOf(header + entries)), 6);
    // The directory now claims 65535 entries where four are stored. Those that are there must
    // still be read.
    EXPECT_EQ(orientationOf(jpegOf(header + std::string("\xFF\xFF", 2) + entries.substr(2))), 6);
    EXPECT_EQ(Record(jpegOf("")).result, kNoExif);
    // A quantization table in front ends the search, so the EXIF segment behind it doesn't count.
    EXPECT_EQ(Record("\xFF\xD8" + segment(0xDB, "") + jpegOf(header + entries).substr(2)).result, kNoExif);
}

TEST(Record, TakesWhatCallersSet) {
    MeExifInfo* info = nullptr;
    ASSERT_EQ(MeCreateExifInfo(&info, 1), kOk);
    const auto set = [&](uint32_t id, std::string value) {
        return MeSetExifFieldData(info, id, value.data(), static_cast<int32_t>(value.size()));
    };
    EXPECT_EQ(field(info, 0x9000), "answer 524296") << "a default is no value";
    EXPECT_EQ(set(0x010F, "Maker"), kOk) << "without a terminator";
    EXPECT_EQ(field(info, 0x010F), std::string("Maker\0", 6));
    // Five letters need six bytes with the terminator, so this buffer is one too small.
    char small[5];
    int32_t size = 5;
    EXPECT_EQ(MeGetExifFieldData(info, 0x010F, small, &size), kBadArgument);
    EXPECT_EQ(MeSetExifFieldData(info, 0x010F, nullptr, 0), kOk);
    EXPECT_EQ(MeIsTagHas(info, 0x010F), 0u);
    // Setting a GPS tag adds the version of its directory, but deleting one must not. The 24 bytes
    // set next are six words, a full place, and do bring the version 2.2.0.0.
    EXPECT_EQ(MeSetExifFieldData(info, 0x001C, nullptr, 0), kOk);
    EXPECT_EQ(MeIsTagHas(info, 0x0000), 0u) << "deleting adds nothing";
    EXPECT_EQ(set(0x0002, std::string(24, '\1')), kOk);
    EXPECT_EQ(field(info, 0x0000), std::string("\2\2\0\0", 4));
    // Six bytes can be stored, but reading hands out two values at most.
    EXPECT_EQ(set(0x8827, std::string("\1\0\2\0\3\0", 6)), kOk);
    EXPECT_EQ(field(info, 0x8827), "answer 2") << "three values";
    // An orientation takes exactly two bytes, and these are four. The tag after it holds an
    // offset, which callers can't set.
    EXPECT_EQ(set(0x0112, "long"), kBadArgument);
    EXPECT_EQ(set(0x8769, "long"), kUnsupported);
    MeFreeExifInfo(info);
}

TEST(Thumbnail, IsTheFileInside) {
    const std::string expected = fixtureText("exif_thumbnail.jpg");
    for (const char* name : {"exif_big_endian.jpg", "xmp_before_exif.jpg", "full_little_endian.jpg"}) {
        const TestStream stream(fixtureText(name));
        uint8_t* thumbnail = nullptr;
        int32_t size = 0;
        ASSERT_EQ(MeGetThumbnailData(stream.handle, &thumbnail, &size), kOk) << name;
        EXPECT_EQ(std::string(reinterpret_cast<char*>(thumbnail), static_cast<size_t>(size)), expected) << name;
        MeFreeThumbnailData(thumbnail);

        // The same thumbnail is fetched a second way, through the call for several fields. The
        // sizes for words must be exact, and the one for the data must be large enough.
        const uint32_t ids[] = {EXIF_FIELD_HAS_EXIF, EXIF_FIELD_THUMB_SIZE, EXIF_FIELD_THUMB_DATA};
        uint32_t has = 0, frame[2] = {};
        std::string data(expected.size(), '\0');
        void* buffers[] = {&has, frame, data.data()};
        int32_t sizes[] = {4, 8, size};
        EXPECT_EQ(MdGetExifFieldData(nullptr, stream.handle, ids, buffers, sizes, 3), kOk);
        EXPECT_EQ(has, 1u);
        EXPECT_EQ(frame[0], 64u);
        EXPECT_EQ(frame[1], 48u);
        EXPECT_EQ(data, expected);
    }
    const TestStream without(fixtureText("exif_without_thumbnail.jpg"));
    uint8_t* thumbnail = nullptr;
    int32_t size = 0;
    EXPECT_EQ(MeGetThumbnailData(without.handle, &thumbnail, &size), kUnsupported);
}

// Some files give the thumbnail's start but a length of 0. It then reaches to the end of the
// segment, which in this fixture is also where the thumbnail ends.
TEST(Thumbnail, WithoutALengthEndsWithItsSegment) {
    std::string file = fixtureText("exif_xmp_icc.jpg");
    const std::string thumbnail = fixtureText("exif_thumbnail.jpg");
    const size_t entry = file.find(std::string("\2\2\0\4\0\0\0\1", 8));
    ASSERT_NE(entry, std::string::npos);
    // Four bytes replace four, so no offset in the file changes.
    file.replace(entry + 8, 4, 4, '\0');
    const TestStream stream(file);
    uint8_t* data = nullptr;
    int32_t size = 0;
    ASSERT_EQ(MeGetThumbnailData(stream.handle, &data, &size), kOk);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(data), static_cast<size_t>(size)), thumbnail);
    MeFreeThumbnailData(data);
}

// The block holds the segments in front of the first table, whole and in file order. The fill
// bytes before the profile are left out.
TEST(MetadataBlock, HoldsTheSegmentsInOrder) {
    const std::string jfif = segment(0xE0, "JFIF"), other = segment(0xE5, "other"), exif = segment(0xE1, "Exif"),
                      profile = segment(0xE2, "ICC");
    const std::string frame = segment(0xC0, "frame");
    const std::string file = "\xFF\xD8" + jfif + other + exif + "\xFF\xFF" + profile + segment(0xDB, "table") + frame +
                             segment(0xDA, "") + "pixels";
    const TestStream stream(file);
    int32_t size = 0;
    // Without a place for the block, the call only tells its size, which must agree with what is
    // filled in later.
    EXPECT_EQ(MeGetExifData(stream.handle, nullptr, &size), kOk);
    uint8_t* block = nullptr;
    int32_t filled = 0;
    ASSERT_EQ(MeGetExifData(stream.handle, &block, &filled), kOk);
    EXPECT_EQ(size, filled);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(block), static_cast<size_t>(filled)), jfif + other + exif + profile);
    MeFreeExifData(block);
    EXPECT_EQ(MeGetExifData(TestStream("\x89PNG").handle, &block, &filled), kUnsupported);
    // The cut falls behind the header of the table, which starts at byte 36. All four wanted
    // segments are complete, yet the file counts as unreadable.
    EXPECT_EQ(MeGetExifData(TestStream(file.substr(0, 40)).handle, &block, &filled), kReadFailed);
}

}  // namespace

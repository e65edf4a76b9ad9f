/*
 * Checks the segments made for records that were created empty, mostly against bytes written out
 * by hand. NewRecord creates a record, sets its fields and returns the finished segments as a
 * string. The small readers and entry() then pick out or build single parts of the TIFF block,
 * which begins 10 bytes into the segment. One test reads a cut stream back through the library,
 * and with ZEL_ORACLES another asks exiftool what it finds.
 */
#include <gtest/gtest.h>

#include "imagelib/exif/exif.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// Records that no file had: their layout is always the same, down to the byte.

namespace {

// Owns the record for the length of a test. The setters return the object, so that calls can be
// chained and end in block().
class NewRecord {
public:
    NewRecord() { EXPECT_EQ(MeCreateExifInfo(&info, 1), kOk); }
    ~NewRecord() { MeFreeExifInfo(info); }

    NewRecord& set(uint32_t field, const std::string& value) {
        EXPECT_EQ(MeSetExifFieldData(info, field, value.data(), static_cast<int32_t>(value.size())), kOk) << field;
        return *this;
    }
    // Passes the words as they lie in memory, four bytes each; a ratio takes two of them, such as
    // {300, 1}.
    NewRecord& words(uint32_t field, std::vector<uint32_t> words) {
        return set(field, std::string(reinterpret_cast<char*>(words.data()), words.size() * 4));
    }
    std::string block(const std::string& thumbnail = "", const std::string& stream = "") const {
        uint8_t* data = nullptr;
        int32_t size = 0;
        const auto bytes = [](const std::string& text) { return reinterpret_cast<const uint8_t*>(text.data()); };
        EXPECT_EQ(MeMakeExifDataWithExternStream(info, bytes(thumbnail), static_cast<int32_t>(thumbnail.size()),
                                                 bytes(stream), static_cast<int32_t>(stream.size()), &data, &size),
                  kOk);
        const std::string result(reinterpret_cast<char*>(data), static_cast<size_t>(size));
        MeFreeExifData(data);
        return result;
    }

    MeExifInfo* info = nullptr;
};

// Counts from the start of the segment, whose own length is big-endian. The two below count from
// the TIFF header, as the offsets inside the block do: they skip 2 bytes of marker, 2 of length
// and 6 of "Exif".
uint16_t big16(const std::string& block, size_t at) { return loadBig16(&block[at]); }
uint16_t u16(const std::string& block, size_t at) { return loadLittle16(&block[10 + at]); }
uint32_t u32(const std::string& block, size_t at) { return loadLittle32(&block[10 + at]); }

// The value may have at most four bytes, otherwise the entry grows beyond its 12. Shorter ones are
// filled up with zeros.
std::string entry(uint16_t tag, uint16_t type, uint32_t count, const std::string& value) {
    std::string bytes(12, '\0');
    storeLittle16(&bytes[0], tag);
    storeLittle16(&bytes[2], type);
    storeLittle32(&bytes[4], count);
    return bytes.replace(8, value.size(), value);
}

TEST(NewBlock, BlankHoldsTheDefaults) {
    // The literal is split because \x88 would otherwise swallow the E, and its length is given
    // because it contains zeros. 0x88 is 136, all 138 bytes without the marker. 0x1A is 26, where
    // the second directory starts. At the end come its link, 18 bytes for the missing
    // interoperability directory and 6 for the missing GPS one.
    const std::string expected = std::string(
                                     "\xFF\xE1\0\x88"
                                     "Exif\0\0II*\0\x8\0\0\0\1\0",
                                     20) +
                                 entry(0x8769, 4, 1, std::string("\x1A\0", 2)) + std::string(4, '\0') +
                                 std::string("\6\0", 2) + entry(0x9000, 7, 4, "0210") + entry(0x9101, 7, 4, "0021") +
                                 entry(0xA000, 7, 4, "0100") + entry(0xA001, 3, 1, "\1") + entry(0xA002, 3, 1, "\1") +
                                 entry(0xA003, 3, 1, "\1") + std::string(4 + 18 + 6, '\0');
    EXPECT_EQ(expected.size(), 138u);
    EXPECT_EQ(NewRecord().block(), expected);
}

TEST(NewBlock, PutsLongValuesBehindTheirDirectory) {
    // The count of a text includes its closing zero. "ABC" therefore has 4 bytes and still fits
    // into the entry, while "ABCD" has 5 and goes outside.
    const struct {
        uint32_t field;
        std::string value;
        uint32_t type, count;
        std::string inside, outside;
    } cases[] = {
        {0x010F, "AB", 2, 3, "AB", ""},
        {0x010F, "ABCD", 2, 5, "", std::string("ABCD\0", 5)},
        {0x0131, "ABC", 2, 4, "ABC", ""},
        {0x010E, "long text", 2, 10, "", std::string("long text\0", 10)},
        {0x0112, std::string("\6\0", 2), 3, 1, "\6", ""},
    };
    for (const auto& c : cases) {
        const std::string block = NewRecord().set(c.field, c.value).block();
        // The value that was set and the pointer to the second directory.
        EXPECT_EQ(u16(block, 8), 2);
        // With two entries the first directory ends at 8 + 2 + 24 + 4 = 38, or 0x26, and the first
        // long value starts there.
        const std::string inside = c.outside.empty() ? c.inside : std::string("\x26", 1);
        EXPECT_EQ(block.substr(20, 12),
                  entry(static_cast<uint16_t>(c.field), static_cast<uint16_t>(c.type), c.count, inside))
            << c.value;
        EXPECT_EQ(block.substr(10 + 0x26, c.outside.size()), c.outside);
        // The second directory follows the long value at once, without padding: behind the 5 bytes
        // of "ABCD" it starts at 43.
        EXPECT_EQ(u32(block, 10 + 12 + 8), 0x26 + c.outside.size());
    }
}

TEST(NewBlock, EndsWithItsThumbnail) {
    const std::string thumbnail = readFile(fixturePath("exif_thumbnail.jpg"));
    const NewRecord record;
    const std::string plain = record.block(), block = record.block(thumbnail);
    // 130 bytes of directory in front of the thumbnail and 20 zeros behind it.
    ASSERT_EQ(block.size(), plain.size() + 150 + thumbnail.size());
    EXPECT_EQ(big16(block, 2), block.size() - 2);
    // The link of the first directory, which has just one entry here. It leads to where the block
    // without a thumbnail would have ended.
    const uint32_t small = u32(block, 8 + 2 + 12);
    EXPECT_EQ(small, plain.size() - 10);
    EXPECT_EQ(u16(block, small), 9);
    EXPECT_EQ(u32(block, small + 2 + 8), 64u);
    EXPECT_EQ(u32(block, small + 2 + 12 + 8), 48u);
    // The eighth entry holds the thumbnail's offset, right behind the 130 bytes of its directory.
    EXPECT_EQ(u32(block, small + 2 + 7 * 12 + 8), small + 130);
    EXPECT_EQ(block.substr(10 + small + 130), thumbnail + std::string(20, '\0'));
    // What is too long leaves the thumbnail out, then gives up.
    NewRecord note;
    // This note fits into a segment by itself, whose length field ends at 65535, but not together
    // with the thumbnail and its 150 bytes.
    note.set(0x927C, std::string(64500, 'n'));
    EXPECT_EQ(note.block(thumbnail), note.block());
    uint8_t* data = nullptr;
    int32_t size = 0;
    // 65500 bytes are still allowed for a single value. It is the whole segment that gets too
    // long, and there is no thumbnail left to drop.
    EXPECT_EQ(MeMakeExifData(note.set(0x927C, std::string(65500, 'n')).info, 0, &data, &size), kBadArgument);
    EXPECT_FALSE(data);
}

TEST(NewBlock, CutsTheStreamIntoSegments) {
    const size_t plain = NewRecord().block().size();
    // One byte more than a segment takes. The length field counts 15 bytes of header and 65518 of
    // stream, which makes 65533, or 0xFFFD.
    std::string stream(65519, 's');
    // Marks the byte that has to end up alone in the second segment.
    stream.back() = 'x';
    const std::string one = NewRecord().block("", stream.substr(1)), two = NewRecord().block("", stream);
    EXPECT_EQ(one.size(), plain + 17 + 65518);
    EXPECT_EQ(one.substr(plain, 17), std::string("\xFF\xE2\xFF\xFD"
                                                 "FPXR\0\0\2\0\0\0\0\0\0",
                                                 17));
    // The second segment differs in the byte behind \2, which has gone from 0 to 1. Its length is
    // 16: the 15 bytes of header and the x.
    EXPECT_EQ(two.substr(plain + 17 + 65518), std::string("\xFF\xE2\0\x10"
                                                          "FPXR\0\0\2\1\0\0\0\0\0x",
                                                          18));
    // Just the start and end markers around the segments, which is enough for the reader to join
    // the stream again.
    const TestStream file("\xFF\xD8" + two + "\xFF\xD9");
    uint8_t* data = nullptr;
    int32_t size = 0;
    ASSERT_EQ(MeGetExternStreamData(file.handle, &data, &size), kOk);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(data), static_cast<size_t>(size)), stream);
    MeFreeExifData(data);
}

#ifdef ZEL_ORACLES
TEST(NewBlock, TellsOthersWhatWasSet) {
    NewRecord record;
    record.set(0x010F, "Maker").set(0x0110, "M1").set(0x0112, std::string("\x8\0", 2)).words(0x011A, {300, 1});
    record.words(0x0128, {2}).set(0x0132, std::string("2013:07:21 18:05:09\0", 20)).set(0x8298, "Nobody");
    // 1/250 has to come out as 0.004. The bytes 0x64, 0xC8 and 0x190 are 100, 200 and 400 with the
    // low byte first. 0xFFFFFFFE is -2 when read as signed, so the ratio is -0.66.
    record.words(0x829A, {1, 250}).set(0x8827, std::string("\x64\0\xC8\0\x90\1", 6)).words(0x9204, {0xFFFFFFFE, 3});
    record.words(0x9207, {5}).set(0x9209, std::string("\0\0", 2)).set(0x9286, "a comment");
    record.set(0xA214, std::string("\x10\0\x20\0", 4)).set(0x927C, "note of a maker");
    // Degrees, minutes and seconds as three ratios: 47 and 30/60 make 47.5, and 9 and 15/60 make
    // 9.25.
    record.set(0x0001, "S").words(0x0002, {47, 1, 30, 1, 0, 1}).set(0x0003, "W").words(0x0004, {9, 1, 15, 1, 0, 1});
    record.set(0x0005, "\1").words(0x0006, {25, 2}).set(0x001C, "lake").set(EXIF_FIELD_INTEROP_INDEX, "R98");
    const TestFolder folder;
    const std::string path = folder / "photo.jpg", photo = readFile(fixturePath("420.jpg"));
    // The segment goes right behind the two bytes of the start marker.
    writeFile(path, photo.substr(0, 2) + record.block(readFile(fixturePath("exif_thumbnail.jpg"))) + photo.substr(2));
    // With -n exiftool gives plain numbers instead of words, and with -G1 the directory in which
    // it found each tag.
    const std::string tags = outputOf("exiftool -a -G1 -S -n --System:all --File:all --Composite:all " + path);
    EXPECT_EQ(tags.find("Warning"), std::string::npos) << tags;
    // GPSVersionID and InteropVersion were not set above; the library has to add them itself. The
    // IFD1 lines come from the thumbnail.
    for (const char* line : {"[IFD0] Make: Maker\n",
                             "[IFD0] Model: M1\n",
                             "[IFD0] Orientation: 8\n",
                             "[IFD0] XResolution: 300\n",
                             "[IFD0] ResolutionUnit: 2\n",
                             "[IFD0] ModifyDate: 2013:07:21 18:05:09\n",
                             "[IFD0] Copyright: Nobody\n",
                             "[ExifIFD] ExposureTime: 0.004\n",
                             "[ExifIFD] ISO: 100 200 400\n",
                             "[ExifIFD] ExposureCompensation: -0.66",
                             "[ExifIFD] MeteringMode: 5\n",
                             "[ExifIFD] Flash: 0\n",
                             "[ExifIFD] UserComment: a comment\n",
                             "[ExifIFD] SubjectLocation: 16 32\n",
                             "[GPS] GPSVersionID: 2 2 0 0\n",
                             "[GPS] GPSLatitudeRef: S\n",
                             "[GPS] GPSLatitude: 47.5\n",
                             "[GPS] GPSLongitude: 9.25\n",
                             "[GPS] GPSAltitudeRef: 1\n",
                             "[GPS] GPSAltitude: 12.5\n",
                             "[GPS] GPSAreaInformation: lake\n",
                             "[InteropIFD] InteropIndex: R98\n",
                             "[InteropIFD] InteropVersion: 0100\n",
                             "[IFD1] ImageWidth: 64\n",
                             "[IFD1] ImageHeight: 48\n",
                             "[IFD1] ThumbnailImage: (Binary data 1351 bytes"})
        EXPECT_NE(tags.find(line), std::string::npos) << line << tags;
}
#endif

}  // namespace

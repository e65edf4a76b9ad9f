/*
 * Changes fixture photos and hand-made EXIF data, and checks that what was set arrives and the
 * rest survives. set() passes the settings to a handle and writes by destroying it; thumbnailOf()
 * and, where exiftool can be used, changes() then compare the file before and after. For odd
 * layouts photoWith() wraps a TIFF block built from entry() and little() into a photo, so the
 * offsets in those tests are counted by hand from the "II*". Several tests repeat a change to see
 * that it finds its own room again and the file stops growing.
 */
#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "imagelib/exif/adjustment.h"
#include "imagelib/exif/exif.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// What new tags, thumbnails and directories do to somebody else's EXIF data.

namespace {

std::string fixtureText(const std::string& name) { return readFile(fixturePath(name)); }

struct Setting {
    uint32_t field;
    std::string value;
};

// Four bytes for each number, in the machine's order. Pairs are fractions: 47/1, 30/1, 0/1 stand
// for 47 degrees and 30 minutes, which is 47.5, and 0xFFFFFFFF over 2 is read as -1/2.
std::string words(std::vector<uint32_t> numbers) {
    return std::string(reinterpret_cast<char*>(numbers.data()), numbers.size() * 4);
}

// The file is written by MdExifDestroy, so its result tells whether the change worked. The setters
// must succeed even when the writing is refused later.
Result set(MStreamHandle stream, const std::vector<Setting>& settings) {
    MdExifHandle handle = nullptr;
    EXPECT_EQ(MdExifCreate(nullptr, stream, &handle), kOk);
    for (const Setting& setting : settings)
        EXPECT_EQ(
            MdExifSetFieldData(handle, setting.field, setting.value.data(), static_cast<int32_t>(setting.value.size())),
            kOk)
            << setting.field;
    return MdExifDestroy(handle);
}

// Files without a thumbnail give the same word, so they compare as equal.
std::string thumbnailOf(const std::string& file) {
    uint8_t* data = nullptr;
    int32_t size = 0;
    if (MeGetThumbnailData(TestStream(file).handle, &data, &size) != kOk) return "none";
    const std::string thumbnail(reinterpret_cast<char*>(data), static_cast<size_t>(size));
    MeFreeThumbnailData(data);
    return thumbnail;
}

#ifdef ZEL_ORACLES
std::set<std::string> tagsOf(const std::string& file) {
    const TestFolder folder;
    writeFile(folder / "photo.jpg", file);
    // Thumbnail offsets are left out because they may change when data move. Duplicate and unknown
    // tags are listed too, and values come as plain numbers.
    std::istringstream lines(
        outputOf("exiftool -a -G1 -S -u -n --System:all --File:all --Composite:all --MPF:all "
                 "--ThumbnailOffset '" +
                 folder / "photo.jpg" + "'"));
    std::set<std::string> tags;
    for (std::string line; std::getline(lines, line);) tags.insert(line);
    return tags;
}

// The tags that came and went.
std::pair<std::set<std::string>, std::set<std::string>> changes(const std::string& before, const std::string& after) {
    // set_difference needs sorted ranges, which std::set provides. A tag with a new value is in
    // both results: its new line came and its old line went.
    const auto old = tagsOf(before), now = tagsOf(after);
    std::pair<std::set<std::string>, std::set<std::string>> result;
    std::ranges::set_difference(now, old, std::inserter(result.first, result.first.end()));
    std::ranges::set_difference(old, now, std::inserter(result.second, result.second.end()));
    return result;
}
#endif

TEST(Editing, AddsTagsAndDirectories) {
    const std::vector<Setting> settings = {
        {0x0131, "a program"},
        {0x0110, "another model"},
        {0x0001, "S"},
        {0x0002, words({47, 1, 30, 1, 0, 1})},
        {0x0003, "W"},
        {0x0004, words({9, 1, 15, 1, 0, 1})},
        {0x9204, words({0xFFFFFFFF, 2})},
        {0x9286, "a comment"},
        {0xA402, std::string("\1\0", 2)},
        {0x8827, std::string("\x64\0\xC8\0\x90\1", 6)},
        {EXIF_FIELD_INTEROP_INDEX, "R03"},
    };
    for (const char* name : {"exif_big_endian.jpg", "exif_little_endian.jpg", "full_big_endian.jpg"}) {
        const std::string photo = fixtureText(name);
        const TestStream stream(photo);
        ASSERT_EQ(set(stream.handle, settings), kOk);
#ifdef ZEL_ORACLES
        const bool full = name[0] == 'f';
        const auto [added, removed] = changes(photo, stream.content());
        std::set<std::string> expected = {
            "[IFD0] Software: a program",
            "[IFD0] Model: another model",
            "[GPS] GPSLatitudeRef: S",
            "[GPS] GPSLatitude: 47.5",
            "[GPS] GPSLongitudeRef: W",
            "[GPS] GPSLongitude: 9.25",
            "[ExifIFD] ExposureCompensation: -0.5",
            "[ExifIFD] UserComment: a comment",
            "[ExifIFD] ExposureMode: 1",
            "[ExifIFD] ISO: 100 200 400",
            "[InteropIFD] InteropIndex: R03",
        };
        // Where the GPS or interoperability directory is new, its version tag comes with it. In
        // the full photo these lines are nothing new.
        if (!full) expected.insert({"[GPS] GPSVersionID: 2 2 0 0", "[InteropIFD] InteropVersion: 0100"});
        EXPECT_EQ(added, expected) << name;
        EXPECT_EQ(removed.size(), full ? 8u : 2u) << name;
#endif
        EXPECT_EQ(thumbnailOf(stream.content()), thumbnailOf(photo)) << name;

        // Setting all of it again finds its own places.
        const std::string once = stream.content();
        ASSERT_EQ(set(stream.handle, settings), kOk);
        EXPECT_EQ(stream.content(), once) << name;
    }
}

TEST(Editing, ExchangesThumbnails) {
    const std::string small = fixtureText("exif_thumbnail.jpg"), large = fixtureText("420_100x100.jpg");
    ASSERT_GT(large.size(), small.size());
    for (const char* name :
         {"full_big_endian.jpg", "full_little_endian.jpg", "exif_without_thumbnail.jpg", "420.jpg"}) {
        const std::string photo = fixtureText(name);
        const TestStream stream(photo);
        // The large thumbnail comes first and sets the size. The small one must then leave its
        // room intact, or the next large one would make the file grow.
        size_t largest = 0;
        for (const std::string& thumbnail : {large, small, large, small}) {
            ASSERT_EQ(set(stream.handle, {{EXIF_FIELD_THUMB_DATA, thumbnail}}), kOk) << name;
            const std::string now = stream.content();
            EXPECT_EQ(thumbnailOf(now), thumbnail) << name;
            if (largest == 0) largest = now.size();
            EXPECT_EQ(now.size(), largest) << name;
        }
#ifdef ZEL_ORACLES
        // Apart from the old thumbnail's own tags nothing may disappear.
        for (const std::string& tag : changes(photo, stream.content()).second)
            EXPECT_TRUE(tag.starts_with("[IFD1] Thumbnail")) << name << tag;
#endif
        ASSERT_EQ(set(stream.handle, {{EXIF_FIELD_THUMB_DATA, ""}}), kOk) << name;
        EXPECT_EQ(thumbnailOf(stream.content()), "none") << name;
        // Searches for 200 bytes from near the end of the thumbnail that was set last, the small
        // one.
        EXPECT_EQ(stream.content().find(small.substr(small.size() - 300, 200)), std::string::npos)
            << "cleared, not only unlinked";
#ifdef ZEL_ORACLES
        for (const std::string& tag : changes(photo, stream.content()).second)
            EXPECT_TRUE(tag.starts_with("[IFD1]")) << name << tag;
#endif
    }
}

// Gives the low bytes of the number, lowest first, as a TIFF block that starts with II stores
// them. At most 4 bytes can be asked for.
std::string little(uint32_t number, size_t bytes) {
    std::string stored(4, '\0');
    storeLittle32(stored.data(), number);
    return stored.substr(0, bytes);
}

// A directory entry has 12 bytes. The last four hold the value itself when it fits there,
// otherwise its place, counted from the start of the TIFF block.
std::string entry(uint32_t tag, uint32_t type, uint32_t count, uint32_t value) {
    return little(tag, 2) + little(type, 2) + little(count, 4) + little(value, 4);
}

std::string photoWith(const std::string& tiff) {
    const std::string photo = fixtureText("420_1x1.jpg");
    std::string exif = std::string("\xFF\xE1\0\0Exif\0\0", 10) + tiff;
    // The length counts itself but not the marker. With 16 bits for it, tiff may have at most
    // 65535 - 8 = 65527 bytes.
    storeBig16(&exif[2], static_cast<uint16_t>(exif.size() - 2));
    return photo.substr(0, 2) + exif + photo.substr(2);
}

// New values go to the block's end, where thumbnails like to be.
TEST(Editing, WritesOverNoThumbnail) {
    constexpr uint32_t kStrips = 0x0111, kStripSizes = 0x0117, kPlace = 0x0201, kLength = 0x0202;
    const std::string white(600, '\xFF'), jpeg = "\xFF\xD8 a thumbnail \xFF\xD9";
    const struct {
        const char* why;
        uint32_t placeTag, lengthTag, length;
        std::string thumbnail;
    } cases[] = {
        {"white, without compression", kStrips, kStripSizes, 600, white},
        {"without a length", kPlace, kLength, 0, jpeg},
        {"shorter than it says", kPlace, kLength, 5000, jpeg},
        {"nothing at all", kPlace, kLength, 0, ""},
    };
    for (const auto& c : cases) {
        // An empty directory, and the thumbnail's behind it.
        const uint32_t place = 14 + 2 + 2 * 12 + 4;
        // The header takes 8 bytes and the empty directory 6, so the second directory starts at 14
        // = 0xE. Its count, two entries and four closing bytes end at 44, where the thumbnail
        // begins.
        const TestStream stream(photoWith(std::string("II*\0\x8\0\0\0\0\0\xE\0\0\0\2\0", 16) +
                                          entry(c.placeTag, 4, 1, place) + entry(c.lengthTag, 4, 1, c.length) +
                                          little(0, 4) + c.thumbnail));
        const std::string before = thumbnailOf(stream.content());
        size_t size = 0;
        // The texts have equal lengths, so the file may grow in the first round only. The
        // thumbnail's bytes are compared at their place whatever the length entry says, because a
        // wrong length must not turn them into free room.
        for (const char letter : {'a', 'b', 'c'}) {
            ASSERT_EQ(set(stream.handle, {{0x0131, std::string(300, letter)}, {0x9286, std::string(40, letter)}}), kOk)
                << c.why;
            const std::string now = stream.content();
            EXPECT_EQ(now.substr(now.find("II*") + place, c.thumbnail.size()), c.thumbnail) << c.why;
            EXPECT_EQ(thumbnailOf(now), before) << c.why;
            EXPECT_NE(now.find(std::string(300, letter)), std::string::npos) << c.why;
            if (size == 0) size = now.size();
            EXPECT_EQ(now.size(), size) << c.why;
        }
    }
}

// New values would seem to be the lost ones, and every further change to damage them.
TEST(Editing, GoesOnAfterEndsThatWereCut) {
    // The block ends at 10 + 24 + 4 = 38, but its entries claim 8 bytes at 38 and 70 bytes at 46.
    // Values appended at the end fall into these claimed ranges.
    const TestStream stream(photoWith(std::string("II*\0\x8\0\0\0\2\0", 10) + entry(0x011A, 5, 1, 38) +
                                      entry(0x013B, 2, 70, 46) + little(0, 4)));
    for (const char letter : {'a', 'b', 'c'}) {
        const std::string text(60, letter), orientation = {static_cast<char>(letter - 'a' + 1), '\0'};
        ASSERT_EQ(set(stream.handle, {{0x010F, text}, {0x0112, orientation}}), kOk) << letter;
        EXPECT_NE(stream.content().find(text), std::string::npos);
    }
}

// A maker's note that tells where a preview stands: behind the picture, counted from the EXIF data.
class MakersPreview : public testing::TestWithParam<std::string> {};
// Some cameras spoil the first byte.
INSTANTIATE_TEST_SUITE_P(Editing, MakersPreview,
                         testing::Values("\xFF\xD8\xFF\xDB a preview", "\x01\xD8\xFF\xDB a preview"));

TEST_P(MakersPreview, IsStillFound) {
    // The last eight bytes are shaped like the start of a directory entry with a count of 1, and
    // HERE stands for its four-byte value. Directories at 8 and 26, each 2 + 12 + 4 = 18 bytes
    // long, put the note at 44.
    const std::string note = "maker's" + std::string("\1\1\4\0\1\0\0\0", 8);
    const std::string photo =
        photoWith(std::string("II*\0\x8\0\0\0\1\0", 10) + entry(0x8769, 4, 1, 26) + little(0, 4) + little(1, 2) +
                  entry(0x927C, 7, static_cast<uint32_t>(note.size()) + 4, 44) + little(0, 4) + note + "HERE");
    const std::string preview = GetParam();
    std::string file = photo + preview;
    // The preview follows the photo directly, so its place is the photo's size less the bytes in
    // front of the "II*".
    storeLittle32(&file[file.find("HERE")], static_cast<uint32_t>(photo.size() - file.find("II*")));
    const TestStream stream(file);
    // Follows the number in the note and returns everything from there to the end of the file, so
    // a place that is wrong by a single byte shows.
    const auto found = [&] {
        const std::string now = stream.content();
        return now.substr(now.find("II*") + loadLittle32(&now[now.find(note) + note.size()]));
    };
    ASSERT_EQ(found(), preview);

    // The same handle writes again and again, over what it had read. The last time the picture stays where it is.
    MExifHandle handle = nullptr;
    ASSERT_EQ(MExif_Create(nullptr, &handle), kOk);
    ASSERT_EQ(MExif_InitFromStream(handle, stream.handle), kOk);
    // The handle read the preview's place once, while each write may move the preview in the file.
    // The number that is written must fit the file as it is then, not as it was read.
    for (const int32_t length : {300, 600, 600}) {
        uint8_t* block = nullptr;
        int32_t size = 0;
        EXPECT_EQ(MExif_SetFieldData(handle, 0x0131, std::string(600, 't').data(), length), kOk);
        EXPECT_EQ(MExif_LockExifData(handle, &block, &size), kOk);
        EXPECT_EQ(MExif_AddExifToJpegFile(stream.handle, block, size), kOk);
        EXPECT_EQ(found(), preview) << length;
    }
    MExif_Destroy(handle);

    const VexaltoInfo values = {};
    EXPECT_EQ(MExif_AddVexaltoInfoToJpegFile(stream.handle, &values), kOk);
    EXPECT_EQ(found(), preview) << "the change is behind the EXIF data";
}

using namespace std::string_literals;

// The date has 19 characters and is stored with no, one or two zeros behind it. A buffer of 20
// must do even for the 21 stored bytes, and the text must be the same each time.
TEST(Reading, TakesTheDateHoweverItEnds) {
    const std::string date = "2013:07:21 18:05:09";
    for (const std::string& stored : {date, date + '\0', date + "\0\0"s}) {
        const auto length = static_cast<uint32_t>(stored.size());
        const TestStream stream(photoWith(std::string("II*\0\x8\0\0\0\1\0", 10) + entry(0x8769, 4, 1, 26) +
                                          little(0, 4) + little(1, 2) + entry(0x9003, 2, length, 44) + little(0, 4) +
                                          stored + "\0\0"s));
        MExifHandle handle = nullptr;
        ASSERT_EQ(MExif_Create(nullptr, &handle), kOk);
        ASSERT_EQ(MExif_InitFromStream(handle, stream.handle), kOk);
        char found[24] = {};
        int32_t size = 20;
        EXPECT_EQ(MExif_GetFieldData(handle, 0x9003, found, &size), kOk) << length;
        EXPECT_STREQ(found, date.c_str()) << length;
        MExif_Destroy(handle);
    }
}

TEST(Editing, SetsTagsThatStandTwice) {
    for (const std::string& text : {"short"s, std::string(50, 'x')}) {
        // The four entries start at 10, 22, 34 and 46, and the two texts at 62 and 71.
        const TestStream stream(photoWith(std::string("II*\0\x8\0\0\0\4\0", 10) + entry(0x010F, 2, 9, 62) +
                                          entry(0x010F, 2, 9, 71) + entry(0x0112, 3, 1, 1) + entry(0x0112, 3, 1, 1) +
                                          little(0, 4) + "a camera\0a camera\0"s));
        for (int i = 0; i < 2; ++i) {
            ASSERT_EQ(set(stream.handle, {{0x0112, "\6\0"s}, {0x010F, text}}), kOk);
            const std::string file = stream.content(), tiff = file.substr(file.find("II*"));
            // Both orientation entries hold the new value in place. The two text entries must
            // match in all 12 bytes, so they share one place for the text; offset 18 = 10 + 8 is
            // where the first entry keeps it.
            EXPECT_EQ(tiff.substr(34, 24), entry(0x0112, 3, 1, 6) + entry(0x0112, 3, 1, 6));
            EXPECT_EQ(tiff.substr(10, 12), tiff.substr(22, 12));
            EXPECT_EQ(tiff.substr(loadLittle32(&tiff[18]), text.size()), text);
        }
    }
}

// Texts may lie across the cut.
TEST(Editing, NeverMovesDataThatGoOnInAFurtherSegment) {
    std::string file = photoWith(std::string("II*\0\x8\0\0\0\2\0", 10) + entry(0x010E, 2, 100, 38) +
                                 entry(0x0112, 3, 1, 1) + little(0, 4) + std::string(60, 'a'));
    // The text of 100 bytes has 60 in the first segment and 40 in this one, whose length is 2 + 6
    // + 40 = 48 = 0x30. The literal is split after \x30 because the E of Exif would be taken as
    // another hex digit.
    file.insert(file.find("aaa") + 60,
                "\xFF\xE1\0\x30"
                "Exif\0\0"s +
                    std::string(40, 'b'));
    const TestStream stream(file);
    // A new tag needs room and would push data across the cut, so it is refused with no byte
    // changed. The orientation fits into the entry it already has.
    EXPECT_EQ(set(stream.handle, {{0x0131, "a program"}}), kUnsupported);
    EXPECT_EQ(stream.content(), file);
    EXPECT_EQ(set(stream.handle, {{0x0112, "\6\0"s}}), kOk) << "this finds room in its place";
    EXPECT_EQ(stream.content().size(), file.size());
}

// What a pointer reaches stays at its place, so only its own entry changes when a value is shared.
TEST(Editing, LeavesSharedValuesAlone) {
    // Both entries point to the same 8 bytes at 38, the fraction 72/1. Writing 300 there would
    // change both, so the first one needs a place of its own.
    const TestStream stream(photoWith(std::string("II*\0\x8\0\0\0\2\0", 10) + entry(0x011A, 5, 1, 38) +
                                      entry(0x011B, 5, 1, 38) + little(0, 4) + words({72, 1})));
    ASSERT_EQ(set(stream.handle, {{0x011A, words({300, 1})}}), kOk);
    MeExifInfo* info = nullptr;
    ASSERT_EQ(MeGetExifInfo(stream.handle, &info, 1), kOk);
    uint32_t numbers[2];
    int32_t size = 8;
    EXPECT_EQ(MeGetExifFieldData(info, 0x011A, numbers, &size), kOk);
    EXPECT_EQ(numbers[0], 300u);
    EXPECT_EQ(MeGetExifFieldData(info, 0x011B, numbers, &size), kOk);
    EXPECT_EQ(numbers[0], 72u);
    MeFreeExifInfo(info);
}

TEST(ThumbnailInABlock, IsReplaced) {
    const std::string photo = fixtureText("exif_xmp_icc.jpg"), old = fixtureText("exif_thumbnail.jpg");
    // The last length leaves 65535 - 65200 = 335 bytes for all else in the segment, which is too
    // little. A refusal must leave the block and its size as they were.
    for (const size_t length : {old.size() - 1000, old.size() + 1000, size_t{65200}}) {
        const TestStream stream(photo);
        uint8_t* block = nullptr;
        int32_t size = 0;
        ASSERT_EQ(MeGetExifData(stream.handle, &block, &size), kOk);
        const std::string before(reinterpret_cast<char*>(block), static_cast<size_t>(size));
        const std::string fresh(length, 'n');
        // The block is passed by address because the call may exchange it, so the one to free is
        // whatever the pointer holds afterwards.
        const Result result = MeReplaceThumbnailInExif(&block, &size, reinterpret_cast<const uint8_t*>(fresh.data()),
                                                       static_cast<int32_t>(length));
        const std::string after(reinterpret_cast<char*>(block), static_cast<size_t>(size));
        MeFreeExifData(block);
        if (length == 65200) {
            EXPECT_EQ(result, kBadArgument);
            EXPECT_EQ(after, before);
            continue;
        }
        ASSERT_EQ(result, kOk);
        // The block has segments only; a start and an end marker around it make a file that can be
        // read.
        EXPECT_EQ(thumbnailOf("\xFF\xD8" + after + "\xFF\xD9"), fresh);
        const size_t start = before.find(old), end = start + old.size();
        // The old thumbnail began at start, so the new segment ends at start + length, and its
        // length field leaves out the two marker bytes.
        EXPECT_EQ(loadBig16(&after[2]), start + length - 2) << "the segment ends with its thumbnail";
        EXPECT_EQ(after.substr(start + length), before.substr(end)) << "other segments stay";
    }
}

// The output starts empty, and the record and thumbnail are the photo's own. Since nothing was
// changed, the new file must equal the old one byte for byte, including the segments that are not
// EXIF data.
TEST(NewFile, TakesAllSegmentsAlong) {
    const std::string photo = fixtureText("full_little_endian.jpg");
    const TestStream input(photo), output;
    MeExifInfo* info = nullptr;
    ASSERT_EQ(MeGetExifInfo(input.handle, &info, 1), kOk);
    const std::string thumbnail = thumbnailOf(photo);
    EXPECT_EQ(MeSetExifInfo(output.handle, input.handle, info, reinterpret_cast<const uint8_t*>(thumbnail.data()),
                            static_cast<int32_t>(thumbnail.size())),
              kOk);
    EXPECT_EQ(output.content(), photo);
    MeFreeExifInfo(info);
}

}  // namespace

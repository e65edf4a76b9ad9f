/*
 * Checks that files survive being packed into one file and being carried in JPEG segments, and
 * that failed operations leave the older files as they were. The pack tests go through pack and
 * unpack; the JPEG tests go through Share, which keeps a picture in a folder of its own, inserts a
 * file and reads it back. Offsets and sizes of both byte layouts are written out as numbers, so a
 * change of either format shows up here.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "foundation/file_in_jpeg.h"
#include "foundation/pack_file.h"
#include "platform/bytes.h"
#include "platform/text.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/full_disk.h"

namespace {

std::u16string wide(const std::string& text) { return toUtf16(text); }

int32_t pack(const std::string& folder, const std::string& file) {
    return CKVPackFile().Pack(wide(folder).c_str(), wide(file).c_str());
}
int32_t unpack(const std::string& file, const std::string& folder) {
    return CKVPackFile().UnPack(wide(file).c_str(), wide(folder).c_str());
}

// The pattern shifts by one after 251 bytes, so lost or swapped blocks show up. With i * 7 alone
// the bytes at 0 and 65536 would be equal; here they are 0 and 5, since 65536 / 251 is 261, or 5
// modulo 256.
std::string counted(size_t bytes) {
    std::string text(bytes, '\0');
    for (size_t i = 0; i < bytes; ++i) text[i] = static_cast<char>(i * 7 + i / 251);
    return text;
}

std::string little32(uint32_t number) {
    std::string bytes(4, '\0');
    storeLittle32(bytes.data(), number);
    return bytes;
}

// The record that the share file brings along.
struct ShareRecord {
    // The size covers the head and rest: 4 + 1700. rest has to stay directly behind head, because
    // the calls get only the head's address.
    FOJ::_tagInsertHeader head = {1704};
    char rest[1700] = "pages";
};

struct Share {
    Share() { jpeg = folder / "share.jpg"; }
    bool insert(const std::string& bytes, bool withRecord = true) {
        writeFile(folder / "in", bytes);
        return FOJ::InsertFileOnJpg(wide(jpeg).c_str(), wide(folder / "in").c_str(),
                                    withRecord ? &record.head : nullptr);
    }
    // What is stored, by both ways of reading.
    std::string stored() {
        int32_t length = -1;
        // Both readers have to agree, also on there being nothing. No test inserts the text
        // "(none)", so it can't be taken for content.
        const auto bytes = FOJ::GetFileToMemOnJpg(wide(jpeg).c_str(), length);
        if (!FOJ::GetFileOnJpg(wide(jpeg).c_str(), wide(folder / "out").c_str(), nullptr)) {
            EXPECT_FALSE(bytes);
            return "(none)";
        }
        const std::string out = readFile(folder / "out");
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(bytes.get()), length), out);
        return out;
    }
    TestFolder folder;
    std::string jpeg;
    ShareRecord record;
};

std::string fixtureJpeg() { return readFile(fixturePath("420.jpg")); }

// Expects APP0 right behind the two-byte start marker. The length at 4 counts itself but not the
// segment's marker, so a length of 16 makes the rest begin at 20.
std::string withoutApp0(const std::string& jpeg) { return jpeg.substr(0, 2) + jpeg.substr(4 + loadBig16(&jpeg[4])); }

// The length counts its own two bytes: "caption" has 7 and gets 9. The high byte is fixed at 0, so
// content may have at most 253 bytes.
std::string segment(char marker, const std::string& content) {
    return std::string{'\xFF', marker, 0, static_cast<char>(content.size() + 2)} + content;
}

#ifdef ZEL_ORACLES
std::string pixels(const std::string& jpeg) {
    const std::string out = jpeg + ".ppm";
    EXPECT_EQ(std::system(("djpeg -outfile '" + out + "' '" + jpeg + "'").c_str()), 0);
    return readFile(out);
}
#endif

}  // namespace

TEST(PackFile, GivesBackWhatItTook) {
    TestFolder folder;
    std::filesystem::create_directories(folder / "in/sub");
    writeFile(folder / "in/a.txt", "123");
    writeFile(folder / "in/\xE7\x9B\xB8.jpg", "45678");
    writeFile(folder / "in/sub/not.txt", "x");
    const std::string file = folder / "share_temp.jpg";
    writeFile(file, "left over from a killed export");

    ASSERT_EQ(pack(folder / "in/", file), 0);
    const std::string bytes = readFile(file);
    // 52 bytes of header and count, two entries of 536, then 3 + 5 bytes of data. The file in the
    // subfolder has no part in it.
    EXPECT_EQ(bytes.size(), 1132u);
    EXPECT_EQ(bytes.substr(0, 20), std::string("K\0V\0P\0A\0C\0K\0F\0I\0L\0E\0", 20));
    // The count, then the first entry's offset and size. Offsets count from the end of the table,
    // so the second file's is 3.
    EXPECT_EQ(bytes.substr(48, 12), little32(2) + little32(0) + little32(3));
    EXPECT_EQ(bytes.substr(52 + 536, 8), little32(3) + little32(5));
    EXPECT_EQ(bytes.substr(1124), "12345678");

    ASSERT_EQ(unpack(file, folder / "out/new"), 0);
    EXPECT_EQ(readFile(folder / "out/new/a.txt"), "123");
    EXPECT_EQ(readFile(folder / "out/new/\xE7\x9B\xB8.jpg"), "45678");

    // With both files empty the pack ends with its table. out/new/a.txt still holds 123 and has to
    // be replaced.
    for (const char* name : {"in/a.txt", "in/\xE7\x9B\xB8.jpg"}) writeFile(folder / name, "");
    ASSERT_EQ(pack(folder / "in", file), 0);
    ASSERT_EQ(unpack(file, folder / "out/new"), 0) << "empty files alone";
    EXPECT_EQ(readFile(folder / "out/new/a.txt"), "");

    writeFile(folder / "in/a.txt", counted(65536 * 2 + 1));
    ASSERT_EQ(pack(folder / "in", file), 0);
    ASSERT_EQ(unpack(file, folder / "out"), 0);
    EXPECT_TRUE(readFile(folder / "out/a.txt") == counted(65536 * 2 + 1));
}

TEST(PackFile, SaysWhyItCannotPack) {
    TestFolder folder;
    std::filesystem::create_directories(folder / "in/sub");
    const std::string file = folder / "pack";
    EXPECT_EQ(pack(folder / "in", file), ERROR_NO_FILE);
    writeFile(folder / "in/a", "123");
    EXPECT_EQ(pack(folder / "none", file), ERROR_PATH);
    EXPECT_EQ(CKVPackFile().Pack(nullptr, u"x"), ERROR_PATH);
    EXPECT_EQ(pack(folder / "in", folder / "in/pack"), ERROR_PATH);
    EXPECT_EQ(pack(folder / "in", folder / "IN/sub/pack"), ERROR_PATH);
    // The target is a folder above the packed one, so the path check lets it through and opening
    // it fails.
    EXPECT_EQ(pack(folder / "in", folder.path()), ERROR_OPEN_PACKAGEFILE);
    // The link is listed as a file but can't be opened. It is removed again so that it doesn't
    // hide the next errors.
    std::filesystem::create_symlink(folder / "nowhere", folder / "in/broken");
    EXPECT_EQ(pack(folder / "in", file), ERROR_OPEN_FILE);
    std::filesystem::remove(folder / "in/broken");
    // The system says 4096 bytes for this file and gives a few.
    if (const char* shorter = "/sys/devices/system/cpu/online"; std::filesystem::exists(shorter)) {
        std::filesystem::create_symlink(shorter, folder / "in/shorter");
        EXPECT_EQ(pack(folder / "in", file), ERROR_READ_DATA);
        std::filesystem::remove(folder / "in/shorter");
    }
    // Three files of 0x60000000 bytes make 4.5 GiB; two would make 3 GiB and still fit.
    for (const char* name : {"in/b", "in/c", "in/d"}) {
        writeFile(folder / name, "");
        std::filesystem::resize_file(folder / name, 0x60000000);
    }
    EXPECT_EQ(pack(folder / "in", file), ERROR_DISK);
    EXPECT_EQ(folder.entries(), 1u) << "nothing is left behind";
    EXPECT_TRUE(IsFilePathBelongtoPath(u"/A/b/", u"/a/B"));
    // The text begins with the folder's, but a match has to end at a slash.
    EXPECT_FALSE(IsFilePathBelongtoPath(u"/a/bc", u"/a/b"));
}

TEST(PackFile, RefusesWhatWouldLeaveTheFolderOrTheFile) {
    TestFolder folder;
    std::filesystem::create_directory(folder / "in");
    writeFile(folder / "in/aaaa", "123");
    writeFile(folder / "in/bbbb", "45678");
    ASSERT_EQ(pack(folder / "in", folder / "pack"), 0);
    const std::string good = readFile(folder / "pack");

    struct Case {
        const char* why;
        size_t at;
        std::string bytes;
    };
    // Behind the 52 bytes of header and count and the first entry. An entry has its offset at 0,
    // its size at 4, a reserved word at 8 and 520 bytes of path at 16.
    const size_t second = 52 + 536;
    // The second file takes bytes 3 to 8 of the 8 bytes of data. A size of 6 or an offset of 4
    // makes it end at 9; a size of 0xFFFFFFFF would seem to end at 2 in a 32-bit sum. Both paths
    // to the parent have four characters, so the terminator of bbbb ends them.
    const Case cases[] = {
        {"magic", 0, "k"},
        {"reserved word", 40, "\1"},
        {"no entries", 48, little32(0)},
        {"more entries than the file holds", 48, little32(3)},
        {"a count whose table passes 32 bits", 48, little32(0x8000000)},
        {"reserved word of an entry", second + 8, "\1"},
        {"more data than there is", second + 4, little32(6)},
        {"sizes whose sum passes 32 bits", second + 4, little32(0xFFFFFFFF)},
        {"data behind the end", second, little32(4)},
        {"a path to the parent", second + 16, std::string(".\0.\0/\0x\0", 8)},
        {"a path to the parent behind a folder", second + 16, std::string("x\0\\\0.\0.\0", 8)},
        {"no path", second + 16, std::string(2, '\0')},
        {"a path without an end", second + 16, std::string(520, 'x')},
    };
    for (const Case& c : cases) {
        std::string bad = good;
        bad.replace(c.at, c.bytes.size(), c.bytes);
        writeFile(folder / "bad", bad);
        EXPECT_EQ(unpack(folder / "bad", folder / "out"), ERROR_PACKAGE_FORMAT) << c.why;
    }
    writeFile(folder / "bad", good.substr(0, 52));
    EXPECT_EQ(unpack(folder / "bad", folder / "out"), ERROR_PACKAGE_FORMAT);
    EXPECT_FALSE(std::filesystem::exists(folder / "out")) << "refused before any file is made";
    EXPECT_EQ(unpack(folder / "none", folder / "out"), ERROR_PATH);

    // What follows a path's end means nothing.
    std::string tail = good;
    // bbbb and its terminator take 10 bytes, so the ../ lands behind the end of the path.
    tail.replace(second + 16 + 10, 6, std::string(".\0.\0/\0", 6));
    writeFile(folder / "tail", tail);
    EXPECT_EQ(unpack(folder / "tail", folder / "out"), 0);
    EXPECT_EQ(unpack(folder / "tail", folder / "tail"), ERROR_CREATE_PATH);
}

TEST(FileInJpeg, ComesOutAsItWentIn) {
    struct Case {
        size_t bytes;
        size_t segments;
    };
    // The 16-bit length counts itself and the 7 letters of ZELMOTE, which leaves 65535 - 9 = 65526
    // bytes of content. One more needs a second segment.
    for (const Case& c : {Case{3, 1}, {65526, 1}, {65527, 2}}) {
        for (const bool hasApp0 : {true, false}) {
            Share share;
            const std::string before = hasApp0 ? fixtureJpeg() : withoutApp0(fixtureJpeg());
            writeFile(share.jpeg, before);
            ASSERT_TRUE(share.insert(counted(c.bytes)));
            EXPECT_TRUE(share.stored() == counted(c.bytes)) << c.bytes;

            ShareRecord record;
            record.rest[0] = 0;
            EXPECT_TRUE(FOJ::GetInsertHead(wide(share.jpeg).c_str(), &record.head));
            EXPECT_STREQ(record.rest, "pages");
            // The caller's size has to equal the stored record's 1704; otherwise the call fails
            // and leaves the size alone.
            record.head.size = 1705;
            EXPECT_FALSE(FOJ::GetInsertHead(wide(share.jpeg).c_str(), &record.head));
            EXPECT_EQ(record.head.size, 1705u);

            // The record's segment, then the file's.
            const std::string after = readFile(share.jpeg);
            // The insertion goes behind APP0, which has to stay the first segment, or else
            // directly behind the start marker.
            const size_t front = hasApp0 ? 4 + loadBig16(&before[4]) : 2;
            // A segment costs 11 bytes: marker 2, length 2, ZELMOTE 7. For 3 bytes of content the
            // JPEG grows by 11 + 1704 + 11 + 3 = 1729.
            EXPECT_EQ(after.size(), before.size() + 11 + 1704 + 11 * c.segments + c.bytes);
            EXPECT_EQ(after.substr(front, 11), "\xFF\xEE\x06\xB1ZELMOTE");
            EXPECT_EQ(loadBig16(&after[front + 11 + 1704 + 2]), std::min<size_t>(65526, c.bytes) + 9);
            EXPECT_TRUE(after.ends_with(before.substr(front)));
#ifdef ZEL_ORACLES
            const std::string shown = pixels(share.jpeg);
            writeFile(share.jpeg, before);
            EXPECT_TRUE(shown == pixels(share.jpeg));
#endif
        }
    }
}

TEST(FileInJpeg, WithoutARecordItIsFoundOnlyRightBehindTheStart) {
    Share share;
    writeFile(share.jpeg, fixtureJpeg());
    // Inserting succeeds, but the file now lies behind APP0, where reading doesn't find it without
    // a record.
    ASSERT_TRUE(share.insert("123", false));
    EXPECT_EQ(share.stored(), "(none)");
    writeFile(share.jpeg, withoutApp0(fixtureJpeg()));
    ASSERT_TRUE(share.insert("123", false));
    EXPECT_EQ(share.stored(), "123");
}

TEST(FileInJpeg, TakesThePlaceOfTheOneBefore) {
    for (const bool withRecord : {true, false}) {
        Share share;
        writeFile(share.jpeg, withoutApp0(fixtureJpeg()));
        ASSERT_TRUE(share.insert("new", withRecord));
        // The larger file takes two segments. If either stayed behind, the result would differ
        // from these bytes.
        const std::string once = readFile(share.jpeg);
        writeFile(share.jpeg, withoutApp0(fixtureJpeg()));
        ASSERT_TRUE(share.insert(counted(65527), withRecord));
        ASSERT_TRUE(share.insert("new", withRecord));
        EXPECT_TRUE(share.stored() == "new") << withRecord;
        EXPECT_TRUE(readFile(share.jpeg) == once) << "pages that left a book are not sent";
    }
}

TEST(FileInJpeg, TakesItsPlaceAlsoWhereOthersHaveWrittenInBetween) {
    // One of these has the marker 0xEE of the inserted segments, so the marker alone doesn't tell
    // whose a segment is.
    const std::string others[] = {segment('\xE1', "caption"), segment('\xEE', "Adobe"), segment('\xEF', "another book"),
                                  segment('\xFE', "remark")};
    Share share;
    const std::string photo = withoutApp0(fixtureJpeg());
    writeFile(share.jpeg, photo.substr(0, 2) + others[0] + others[1] + others[2] + others[3] + photo.substr(2));
    ASSERT_TRUE(share.insert("new"));
    const std::string once = readFile(share.jpeg);

    writeFile(share.jpeg, photo);
    ASSERT_TRUE(share.insert(counted(65527)));
    std::string jpeg = readFile(share.jpeg);
    // Behind the book's second part, in front of that, of the first, and of the record.
    size_t at = jpeg.rfind("ZELMOTE") + 8;
    // Goes from back to front, so an insertion doesn't move the places still to come. The second
    // part holds one byte, so its end is 8 behind the start of its ZELMOTE. Marker and length are
    // the 4 bytes in front of ZELMOTE, and searching back from at finds the segment before.
    for (int i = 3; i >= 0; --i) {
        jpeg.insert(at, others[i]);
        at = jpeg.rfind("ZELMOTE", at) - 4;
    }
    writeFile(share.jpeg, jpeg);
    ASSERT_TRUE(share.insert("new"));
    EXPECT_TRUE(readFile(share.jpeg) == once) << "pages that left a book are not sent";
}

TEST(FileInJpeg, IsFoundBehindFillBytes) {
    Share share;
    writeFile(share.jpeg, fixtureJpeg());
    const std::string content = counted(65527);
    ASSERT_TRUE(share.insert(content));
    std::string jpeg = readFile(share.jpeg);
    // In front of the file's second part, its first, and the record.
    size_t at = jpeg.size();
    // JPEG allows any number of 0xFF bytes in front of a marker. Each search starts at the segment
    // just padded and finds the one before it.
    for (const size_t fill : {1, 4, 7}) {
        at = jpeg.rfind("ZELMOTE", at) - 4;
        jpeg.insert(at, fill, '\xFF');
    }
    writeFile(share.jpeg, jpeg);
    EXPECT_TRUE(share.stored() == content);
    ShareRecord record;
    EXPECT_TRUE(FOJ::GetInsertHead(wide(share.jpeg).c_str(), &record.head));
}

TEST(FileInJpeg, AFailureLeavesTheJpegAsItWas) {
    Share share;
    // The two entries are the JPEG and the source that insert writes; a third would be a leftover.
    const auto expectRefused = [&](const std::string& jpeg, const std::string& file, const char* why) {
        writeFile(share.jpeg, jpeg);
        EXPECT_FALSE(share.insert(file)) << why;
        EXPECT_TRUE(readFile(share.jpeg) == jpeg) << why;
        EXPECT_EQ(share.folder.entries(), 2u) << why;
    };
    expectRefused(fixtureJpeg(), "", "nothing to insert");
    expectRefused(fixtureJpeg().substr(0, 199), "1", "too short for a picture");
    expectRefused("XX" + fixtureJpeg().substr(2), "1", "no JPEG");
    expectRefused("\xFF\xD8\xFF\xE0\xFF\xFF" + std::string(300, 'x'), "1", "APP0 longer than the file");
    expectRefused(std::string("\xFF\xD8\xFF\xE0\0\1", 6) + std::string(300, 'x'), "1", "APP0 shorter than its length");
    // 65527 + 9 is 65536, one more than the length can hold. The record in memory has only 1704
    // bytes, so the refusal has to come before it is read.
    share.record.head.size = 65527;
    expectRefused(fixtureJpeg(), "1", "a record that no segment holds");
    EXPECT_FALSE(FOJ::InsertFileOnJpg(wide(share.jpeg).c_str(), u"/none", nullptr));
    EXPECT_FALSE(FOJ::InsertFileOnJpg(nullptr, nullptr, nullptr));
}

TEST(FullDisk, IsToldAndKeepsWhatWasThere) {
    Share share;
    const TestFolder& folder = share.folder;
    std::filesystem::create_directory(folder / "pages");
    writeFile(folder / "pages/1", counted(100000));
    writeFile(share.jpeg, fixtureJpeg());
    ASSERT_TRUE(share.insert(counted(100000)));
    const std::string jpeg = readFile(share.jpeg);
    const std::string packed = folder / "pack", out = folder / "out";
    ASSERT_EQ(pack(folder / "pages", packed), 0);
    writeFile(out, "older");
    const std::string good = readFile(packed);
    const size_t entries = folder.entries();
    {
        // Ends with the block, so the comparisons behind it run without it. Each operation has at
        // least 100000 bytes to write, above the 70000 given here.
        const FullDisk full(70000);
        EXPECT_EQ(pack(folder / "pages", packed), ERROR_WRITE_PACKAGEFILE);
        // Restores over the packed file itself, which has to keep its content when the new one
        // can't be written.
        EXPECT_EQ(unpack(packed, folder / "pages"), ERROR_OPEN_FILE);
        EXPECT_FALSE(FOJ::InsertFileOnJpg(wide(share.jpeg).c_str(), wide(folder / "in").c_str(), nullptr));
        EXPECT_FALSE(FOJ::GetFileOnJpg(wide(share.jpeg).c_str(), wide(out).c_str(), nullptr));
    }
    EXPECT_TRUE(readFile(packed) == good);
    EXPECT_TRUE(readFile(folder / "pages/1") == counted(100000));
    EXPECT_TRUE(readFile(share.jpeg) == jpeg);
    EXPECT_EQ(readFile(out), "older");
    EXPECT_EQ(folder.entries(), entries) << "nothing is left behind";
}

/*
 * Tests how EXIF data are written into JPEG files. The first tests change single fields of whole
 * photos in two ways, listed in kWays, and check that all else stays. The Block tests put
 * hand-made segments into a tiny picture and compare the outcome with the bytes expected, down to
 * the fill. The Failure tests make writes fail through file size limits, fixed memory, a stream
 * that can't be written and one that breaks off, and expect the photo to be as it was. Results are
 * read back through helpers that walk the segments anew, not through the handle that made the
 * change.
 */
#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <functional>

#include "imagelib/exif/exif.h"
#include "imagelib/exif/segments.h"
#include "platform/bytes.h"
#include "platform/stream.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// Photos are changed through both handles and by blocks, and compared byte by byte and by what others read in them.

namespace {

std::string fixtureText(const std::string& name) { return readFile(fixturePath(name)); }

// Closes the stream at the end of its scope. As a temporary in a call it is closed before the next
// statement, so the file can then be read by its path.
class FileStreamOf {
public:
    explicit FileStreamOf(const std::string& path, uint32_t mode = 3)
        : handle(MStreamOpenFromFileS(path.c_str(), mode)) {}
    ~FileStreamOf() { MStreamClose(handle); }

    const MStreamHandle handle;
};

using Change = std::function<uint32_t(MStreamHandle stream, uint32_t field, const std::string& value)>;

// The photo is written only when the handle is destroyed, so that result counts as well.
// Destroying comes even after a refused value, whose error is then the one returned.
uint32_t changeOnDestroying(MStreamHandle stream, uint32_t field, const std::string& value) {
    MdExifHandle handle = nullptr;
    EXPECT_EQ(MdExifCreate(nullptr, stream, &handle), kOk);
    const uint32_t set = MdExifSetFieldData(handle, field, value.data(), static_cast<int32_t>(value.size()));
    const uint32_t written = MdExifDestroy(handle);
    return set != kOk ? set : written;
}

// The block belongs to the locked handle, so it has to be in the file before the handle is
// unlocked. Unlocking is expected to succeed even if an error kept the lock from being taken.
Result changeByBlock(MStreamHandle stream, uint32_t field, const std::string& value) {
    MExifHandle handle = nullptr;
    EXPECT_EQ(MExif_Create(nullptr, &handle), kOk);
    EXPECT_EQ(MExif_InitFromStream(handle, stream), kOk);
    Result result = MExif_SetFieldData(handle, field, value.data(), static_cast<int32_t>(value.size()));
    uint8_t* block = nullptr;
    int32_t size = 0;
    if (result == kOk) result = MExif_LockExifData(handle, &block, &size);
    if (result == kOk) result = MExif_AddExifToJpegFile(stream, block, size);
    EXPECT_EQ(MExif_UnLockExifData(handle), kOk);
    EXPECT_EQ(MExif_Destroy(handle), kOk);
    return result;
}

// Both ways have to keep the same promises, so most tests below run once for each.
const struct {
    const char* name;
    Change change;
} kWays[] = {{"read handle", changeOnDestroying}, {"editing handle", changeByBlock}};

constexpr const char* kFullPhotos[] = {"full_big_endian.jpg", "full_little_endian.jpg"};

// The value 6 in two bytes, low byte first, whatever the byte order of the photo. The length is
// given because the zero would otherwise end the text.
const std::string kSix("\6\0", 2);

// Gives the picture itself with all that follows it, from the first quantisation table to the end
// of the file. Comparing this shows that a change may move the picture but not alter it.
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
    // Compared as one text, the segments must keep their order as well as their content. Their
    // distance from the start doesn't matter.
    for (exif::Segment segment; walker.next(segment) && segment.marker != exif::kQuantisation;)
        if (!isExif(walker, segment)) all += file.substr(segment.start, segment.size());
    return all;
}

// Asks for the size with a null buffer first, then for the value. A field that can't be found
// gives an empty text, and a file without EXIF a text of its own, so the two can be told apart in
// a failed comparison.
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

// A new orientation fits where the old one stood, so of the whole file just one byte may differ:
// the low one of the two-byte value.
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
            // Has to hold before the loop, which uses the same index for both texts.
            ASSERT_EQ(after.size(), before.size());
            int different = 0;
            for (size_t i = 0; i < after.size(); ++i) different += after[i] != before[i];
            EXPECT_EQ(different, 1);
            EXPECT_EQ(field(after, 274), kSix);
            stat(path.c_str(), &now);
            // The same inode means that the file was changed in place and not replaced by a new
            // one.
            EXPECT_EQ(now.st_ino, old.st_ino);
#ifdef ZEL_ORACLES
            std::string expected = exiftoolTags(fixturePath(name));
            const std::string tag = "Orientation                     : ";
            // The tool's output for the untouched fixture, with one character exchanged, is what
            // it has to say about the changed photo.
            expected.replace(expected.find(tag) + tag.size(), 1, "6");
            EXPECT_EQ(exiftoolTags(path), expected);
#endif
        }
}

// A text too long for its old place goes in and out ten times. The room made for it the first time
// has to serve all later turns, or photos would grow with each change.
TEST(LongText, ComesAndGoesWithoutATrace) {
    const std::string text(500, 't');
    for (const char* name : kFullPhotos)
        for (const auto& way : kWays) {
            SCOPED_TRACE(std::string(name) + ", " + way.name);
            const TestFolder folder;
            const std::string path = folder / "photo.jpg", before = fixtureText(name);
            writeFile(path, before);
            // One stream stays open for all turns while the file is read by its path, so each
            // change must have reached that path, and the handle must still work after it.
            const FileStreamOf stream(path);
            size_t first = 0;
            for (int turn = 0; turn < 10; ++turn) {
                ASSERT_EQ(way.change(stream.handle, 0x0131, text), kOk);
                const std::string longer = readFile(path);
                if (turn == 0) first = longer.size();
                EXPECT_LE(longer.size(), first) << turn;
                // The text is handed over without a closing zero and comes back with one.
                EXPECT_EQ(field(longer, 0x0131), text + '\0');
                EXPECT_EQ(fromFirstTable(longer), fromFirstTable(before));
                EXPECT_EQ(foreignSegments(longer), foreignSegments(before));
                ASSERT_EQ(way.change(stream.handle, 0x0131, ""), kOk);
                // Taking the text out doesn't shrink the file; the room is kept for the next one.
                EXPECT_EQ(readFile(path).size(), first);
                // The old text must be gone from the bytes of the file too, not just from the list
                // of fields.
                EXPECT_EQ(readFile(path).find("ttt"), std::string::npos);
            }
            // The photo is alone in its folder: no helper file is left behind.
            EXPECT_EQ(folder.entries(), 1u);
            EXPECT_EQ(fromFirstTable(readFile(path)), fromFirstTable(before));
            EXPECT_EQ(foreignSegments(readFile(path)), foreignSegments(before));
#ifdef ZEL_ORACLES
            EXPECT_EQ(exiftoolTags(path), exiftoolTags(fixturePath(name)));
#endif
        }
}

TEST(SharedBook, StaysInItsPhoto) {
    for (const auto& way : kWays) {
        const std::string before = fixtureText("shared.jpg");
        const TestStream stream(before);
        ASSERT_EQ(way.change(stream.handle, 274, kSix), kOk) << way.name;
        const std::string after = stream.content();
        EXPECT_EQ(field(after, 274), kSix);
        EXPECT_EQ(foreignSegments(after), foreignSegments(before));
        EXPECT_EQ(fromFirstTable(after), fromFirstTable(before));
        // Its readers know nothing but JFIF in front of it, and no fill bytes.
        const size_t pack = before.find("ZELMOTE") - 4;
        EXPECT_EQ(after.substr(after.find("ZELMOTE") - 4), before.substr(pack));
    }
}

// The length counts its own two bytes but not the marker: for "tables" it is 8, and the whole
// segment has 10 bytes.
std::string segment(uint8_t marker, std::string content) {
    const auto length = static_cast<uint16_t>(content.size() + 2);
    return std::string{'\xFF', static_cast<char>(marker), static_cast<char>(length >> 8), static_cast<char>(length)} +
           content;
}

// The size is that of the whole segment, so it must be at least 10: marker, length and the six
// bytes of the EXIF mark. With 2000 there are 1990 letters.
std::string exifSegment(size_t size, char content) {
    return segment(0xE1, std::string("Exif\0\0", 6) + std::string(size - 10, content));
}

// Takes the block by value, as the function under test wants a pointer to bytes that aren't const.
Result add(MStreamHandle stream, std::string block) {
    return MExif_AddExifToJpegFile(stream, reinterpret_cast<uint8_t*>(block.data()),
                                   static_cast<int32_t>(block.size()));
}

// The least that passes for a picture here: a table, a frame, a scan and the end. The frame says 8
// bits, a height of 0x0096 = 150 and a width of 0x00C8 = 200, which TellsThePicturesSize relies
// on.
const std::string kPicture = segment(0xDB, "tables") + segment(0xC0, std::string("\x8\0\x96\0\xC8\0", 6)) +
                             segment(0xDA, "scan") + "pixels\xFF\xD9";

TEST(Block, TakesTheOldOnesPlace) {
    const std::string start = "\xFF\xD8", fill(500, '\xFF');
    const std::string before = start + exifSegment(2000, 'o') + kPicture;
    {
        // A shorter block leaves the picture where it was. The 500 bytes left over become part of
        // the EXIF segment, whose length is raised to cover them: 4 + 1496 + 500 = 2000.
        const TestStream stream(before);
        EXPECT_EQ(add(stream.handle, exifSegment(1500, 'n')), kOk);
        EXPECT_EQ(stream.content(), start + segment(0xE1, exifSegment(1500, 'n').substr(4) + fill) + kPicture);
    }
    {
        // A longer one takes the room it needs, and the picture moves back by 1000 bytes.
        const TestStream stream(before);
        EXPECT_EQ(add(stream.handle, exifSegment(3000, 'n')), kOk);
        EXPECT_EQ(stream.content(), start + exifSegment(3000, 'n') + kPicture);
    }
    const std::string jfif = segment(0xE0, std::string("JFIF\0", 5)), other = segment(0xE0, std::string("JFIF\0b", 6));
    {
        // The photo's own JFIF segment stays, and the one in the block is dropped. A block of
        // nothing else therefore succeeds without a change.
        const TestStream stream(start + jfif + exifSegment(2000, 'o') + kPicture);
        EXPECT_EQ(add(stream.handle, other + exifSegment(2000, 'n')), kOk);
        EXPECT_EQ(stream.content(), start + jfif + exifSegment(2000, 'n') + kPicture);
        EXPECT_EQ(add(stream.handle, other), kOk) << "nothing is left to write";
    }
    const std::string index = segment(0xE2, std::string("MPF\0index", 9));
    {
        // 5000 bytes can't go where 1000 were, so the block goes in front of the index. The old
        // place is filled with FF, which keeps everything behind the index at the same distance
        // from it.
        const TestStream stream(start + index + exifSegment(1000, 'o') + kPicture);
        std::string block = exifSegment(5000, 'n');
        EXPECT_EQ(MExif_AddExifToReservedSpaceInJpegFile(stream.handle, reinterpret_cast<uint8_t*>(block.data()), 5000),
                  kOk);
        EXPECT_EQ(stream.content(), start + block + index + std::string(1000, '\xFF') + kPicture)
            << "other pictures keep their distance from their index";
    }
    // When writing to reserved space, the old bytes behind a shorter block stay instead of turning
    // into fill: of 4098 bytes the new block takes 1000, and 3098 old ones remain inside the
    // segment. With 5000 nothing old is left and the segment grows.
    for (const uint32_t size : {1000u, 5000u}) {
        const TestStream stream(start + exifSegment(4098, 'o') + kPicture);
        std::string block = exifSegment(size, 'n');
        EXPECT_EQ(MExif_AddExifToReservedSpaceInJpegFile(stream.handle, reinterpret_cast<uint8_t*>(block.data()),
                                                         static_cast<int32_t>(size)),
                  kOk);
        const std::string kept = size < 4098 ? std::string(4098 - size, 'o') : "";
        EXPECT_EQ(stream.content(), start + segment(0xE1, block.substr(4) + kept) + kPicture);
    }
}

TEST(Block, ReplacesOnlyWhatItBrings) {
    // Lengths are given for these texts, as a zero inside them would end them early.
    const auto typed = [](const char* content) { return segment(0xE2, std::string("FPXR\0\0ZM", 8) + content); };
    const auto own = [](const char* content) {
        return segment(0xE2, std::string("FPXR\0\0\2\0\0\0\0\0\0", 13) + content);
    };
    const std::string start = "\xFF\xD8", exif = exifSegment(50, 'o'), fresh = exifSegment(50, 'n');
    const std::string icc = segment(0xE2, std::string("ICC_PROFILE\0\1\1old", 17)),
                      newIcc = segment(0xE2, std::string("ICC_PROFILE\0\1\1new", 17));
    const std::string xmp = segment(0xE1, std::string("http://ns/\0xmp", 14)), comment = segment(0xFE, "comment");
    const std::string index = segment(0xE2, std::string("MPF\0index", 9));
    // Cameras' Flashpix data look like a stream of ours, behind a list of contents.
    const std::string flashpix = segment(0xE2, std::string("FPXR\0\0\1list", 11)) + own("camera's");
    const auto fill = [](size_t count) { return std::string(count, '\xFF'); };
    // File, block and expected hold just what stands between the first two bytes and kPicture.
    const struct {
        const char* why;
        std::string file, block, expected;
    } cases[] = {
        {"a stream goes with its EXIF data, and leaves room in them", exif + own("gone") + typed("kept") + icc, fresh,
         exifSegment(50, 'n') + typed("kept") + icc},
        {"flashpix stays", exif + flashpix + comment, fresh, fresh + flashpix + comment},
        {"a stream goes in front of flashpix, to be found", flashpix + exif, fresh + own("new"),
         fresh + own("new") + flashpix},
        {"typed streams alone", exif + typed("old") + xmp, typed("new"), exif + typed("new") + xmp},
        {"new kinds go behind EXIF", xmp + exif + icc, comment, xmp + exif + comment + icc},
        {"a profile", exif + xmp + icc + comment, newIcc, exif + newIcc + xmp + comment},
        {"nothing moves behind the index of pictures", exif + index + icc, newIcc,
         exif + newIcc + index + fill(icc.size())},
        {"an index comes with all that follows", exif + index + icc, fresh + index + icc, fresh + index + icc},
        {"EXIF behind the index stays if it fits", index + exif + xmp, fresh, index + fresh + xmp},
        {"and else moves in front of it", index + exif + xmp, exifSegment(60, 'n'),
         exifSegment(60, 'n') + index + fill(exif.size()) + xmp},
    };
    for (const auto& c : cases) {
        const TestStream stream(start + c.file + kPicture);
        EXPECT_EQ(add(stream.handle, c.block), kOk) << c.why;
        std::string expected = c.expected;
        // Only the first case needs this. The stream that goes with the EXIF data had 4 + 13 + 4 =
        // 21 bytes, and these become fill inside the new EXIF segment: 50 + 21 = 71 bytes, with
        // the rest where it was.
        if (c.file.find("gone") != std::string::npos) {
            const size_t room = own("gone").size();
            expected = segment(0xE1, fresh.substr(4) + fill(room)) + c.expected.substr(fresh.size());
        }
        EXPECT_EQ(stream.content(), start + expected + kPicture) << c.why;
    }
    // A block must consist of whole segments. The first has no marker, the second claims 65535
    // bytes it doesn't have, and the third is the mark of a picture's end. Each is refused before
    // the file is touched.
    for (const char* bad : {"no segments", "\xFF\xE1\xFF\xFFtoo long", "\xFF\xD9"}) {
        const TestStream stream(start + exif + kPicture);
        EXPECT_EQ(add(stream.handle, bad), kBadArgument);
        EXPECT_EQ(stream.content(), start + exif + kPicture);
    }
    // A scan without a frame in front of it gives no size for the picture, and the file stays as
    // it is.
    const std::string withoutFrame = start + segment(0xDA, "scan");
    const TestStream stream(withoutFrame);
    EXPECT_EQ(add(stream.handle, fresh), kUnsupported);
    EXPECT_EQ(stream.content(), withoutFrame);
}

// A block made from one photo goes into a picture of another size. The fields for width and height
// must then tell the size of the picture they ended up in: 0xC8 = 200 by 0x96 = 150.
TEST(Block, TellsThePicturesSize) {
    for (const char* name : kFullPhotos) {
        std::string file = fixtureText(name);
        const std::string frame = file.substr(file.rfind("\xFF\xC0", file.find("\xFF\xDA", 5000)));
        MExifHandle handle = nullptr;
        ASSERT_EQ(MExif_Create(nullptr, &handle), kOk);
        // The stream is gone after this line, so the handle must have taken all it needs from it
        // by then.
        ASSERT_EQ(MExif_InitFromStream(handle, TestStream(file).handle), kOk);
        uint8_t* block = nullptr;
        int32_t size = 0;
        ASSERT_EQ(MExif_LockExifData(handle, &block, &size), kOk);
        const TestStream other("\xFF\xD8" + kPicture);
        EXPECT_EQ(MExif_AddExifToJpegFile(other.handle, block, size), kOk);
        EXPECT_EQ(field(other.content(), 0xA002), std::string("\xC8\0", 2)) << name;
        EXPECT_EQ(field(other.content(), 0xA003), std::string("\x96\0", 2)) << name;
        MExif_Destroy(handle);
    }
}

// --- Failure

// Runs in a process of its own, whose files can't grow beyond the limit.
bool withFileLimit(rlim_t limit, const std::function<bool()>& check) {
    const pid_t child = fork();
    if (child == 0) {
        // A write beyond the limit would otherwise end the process by this signal. Ignored, it
        // lets the write fail with an error, which is what the tests are after.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit both = {limit, limit};
        setrlimit(RLIMIT_FSIZE, &both);
        // Leaves at once, without the exit handlers and buffered output that were copied from the
        // parent. Only the exit code gets back, so expectations that fail in here don't count by
        // themselves: the check has to put its verdict into what it returns.
        _exit(check() ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // A child that crashed counts as a failed check as well.
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// The text of 3000 bytes needs more room than any of these targets can give. Each attempt must
// report an error and leave every byte alone.
TEST(Failure, LeavesThePhotoAsItWas) {
    const std::string photo = fixtureText("full_little_endian.jpg"), text(3000, 't');
    const TestFolder folder;
    const std::string path = folder / "photo.jpg";
    writeFile(path, photo);
    const auto fails = [&](const Change& change) {
        uint32_t result = 0;
        {
            // The stream is closed before the file is compared, so anything written on closing
            // would show too.
            const FileStreamOf stream(path);
            result = change(stream.handle, 0x0131, text);
        }
        // A single entry in the folder means that no half-written copy was left beside the photo.
        return result != kOk && readFile(path) == photo && folder.entries() == 1;
    };
    for (const auto& way : kWays) {
        // All less than the text needs, so that writing runs into the limit at different points.
        for (const size_t more : {0, 1, 700, 2500})
            EXPECT_TRUE(withFileLimit(photo.size() + more, [&] { return fails(way.change); })) << way.name << more;

        std::string memory = photo;
        // A block of memory has a fixed size and can't take a longer photo.
        const MStreamHandle block = MStreamOpenFromMemoryBlock(memory.data(), static_cast<uint32_t>(memory.size()));
        EXPECT_NE(way.change(block, 0x0131, text), kOk) << way.name;
        EXPECT_EQ(memory, photo) << way.name;
        MStreamClose(block);

        // Opened this way, the stream refuses even the change of orientation, which would need no
        // more room.
        const FileStreamOf reading(path, 1);
        EXPECT_NE(way.change(reading.handle, 0x0131, text), kOk) << way.name;
        EXPECT_NE(way.change(reading.handle, 274, kSix), kOk) << way.name;
        EXPECT_EQ(readFile(path), photo) << way.name;
    }
}

// Fails once, in the middle of a write.
class FlakyStream final : public MStreamRecord {
public:
    // The number says which write fails, counted from 0.
    FlakyStream(std::string content, int failingWrite) : m_content(std::move(content)), m_writesLeft(failingWrite) {
        update();
    }
    uint32_t write(const uint8_t* from, uint32_t bytes) override {
        // Writes half of what was asked and says so. The counter goes on below zero, so the writes
        // that follow succeed, and with them the repair.
        if (m_writesLeft-- == 0) bytes /= 2;
        if (m_content.size() < m_position + bytes) m_content.resize(m_position + bytes);
        std::memcpy(&m_content[m_position], from, bytes);
        m_position += bytes;
        // Growing the text may move its bytes, so the window has to be set again after each change
        // of size.
        update();
        return bytes;
    }
    uint32_t size() override { return static_cast<uint32_t>(m_content.size()); }
    bool setSize(uint32_t bytes) override {
        m_content.resize(bytes);
        update();
        return true;
    }
    bool flush() override { return true; }
    const std::string& content() const { return m_content; }

private:
    uint32_t readBeyondWindow(uint8_t* to, uint32_t bytes) override {
        // Counts what is left from the position on. The smaller of the two keeps this at 0,
        // instead of wrapping, when the position is beyond the end.
        const uint32_t left = size() - std::min(m_position, size());
        std::memcpy(to, m_content.data() + size() - left, std::min(bytes, left));
        m_position += std::min(bytes, left);
        return std::min(bytes, left);
    }
    // Nothing to move: the window spans the whole content.
    void moveWindow() override {}
    void update() {
        m_window = reinterpret_cast<uint8_t*>(m_content.data());
        m_windowBytes = size();
    }

    std::string m_content;
    int m_writesLeft;
};

TEST(Failure, InTheMiddlePutsEverythingBack) {
    std::string photo = fixtureText("full_big_endian.jpg");
    // Several buffers' worth has to move.
    for (uint32_t i = 0; photo.size() < 1700000; ++i) photo += static_cast<char>(i * i >> 7);
    for (const size_t length : {300u, 60000u}) {
        const std::string text(length, 't');
        int failures = 0;
        // Starts afresh each time with the next write failing, until the number lies beyond the
        // last write and the change succeeds. So each write of the whole course has failed once,
        // and failures ends up as their count.
        for (;; ++failures) {
            FlakyStream stream(photo, failures);
            if (changeByBlock(&stream, 0x0131, text) == kOk) {
                EXPECT_EQ(field(stream.content(), 0x0131), text + '\0');
                EXPECT_EQ(fromFirstTable(stream.content()), fromFirstTable(photo));
                break;
            }
            // Compared as a truth value so that a failure doesn't print two texts of 1.7 million
            // bytes.
            ASSERT_EQ(stream.content() == photo, true) << "write " << failures;
        }
        // Makes sure that there were several writes to break off, and not just one that did it
        // all.
        EXPECT_GE(failures, 6);
    }
    // A date of 19 characters and its closing zero, with the very first write cut in half.
    FlakyStream stream(photo, 0);
    EXPECT_NE(changeByBlock(&stream, 0x0132, "2014:07:21 18:05:09" + std::string(1, '\0')), kOk);
    EXPECT_EQ(stream.content() == photo, true);
}

// A file without a name can't be replaced, so it is changed in place.
TEST(Failure, InPlacePutsEverythingBack) {
    const std::string photo = fixtureText("shared.jpg"), text(3000, 't');
    // How far the file may grow, with -1 for no limit. The text alone needs 3000 bytes, so 0, 1
    // and 2500 have to fail, while 4000 leaves enough.
    for (const int64_t more : {-1, 0, 1, 2500, 4000}) {
        const TestFolder folder;
        const std::string path = folder / "photo.jpg", second = folder / "same.jpg";
        writeFile(path, photo);
        const auto check = [&] {
            const FileStreamOf stream(path);
            // Larger than the photo can get here, so that the read below shows any growth. It is
            // then cut to the bytes that were really there.
            std::string now(photo.size() + 8000, '\0');
            // Opened before the name goes away, as the content can't be reached by path
            // afterwards.
            const int descriptor = open(path.c_str(), O_RDONLY);
            unlink(path.c_str());
            const Result result = changeByBlock(stream.handle, 0x0131, text);
            // Read while the stream is still open: a successful change must be in the file once
            // the call returns, and a failed one undone.
            now.resize(static_cast<size_t>(pread(descriptor, now.data(), now.size(), 0)));
            close(descriptor);
            const bool fits = more == 4000 || more < 0;
            return fits ? result == kOk && field(now, 0x0131) == text + '\0' &&
                              fromFirstTable(now) == fromFirstTable(photo) &&
                              foreignSegments(now) == foreignSegments(photo)
                        : result != kOk && now == photo;
        };
        EXPECT_TRUE(withFileLimit(more < 0 ? RLIM_INFINITY : photo.size() + more, check)) << more;
    }
}

}  // namespace

/*
 * Checks the library's containers byte by byte: blocks are made through the C functions, put into
 * photos, and the whole content is compared with strings laid out by hand. extended() and zelm()
 * turn plain data into finished blocks, which the trailer and ZELM tests append, replace and read
 * back. The typed stream test cuts data into segments and joins them again, the adjustment test
 * stores numbers in fixture photos, and the buffered stream tests follow positions and bytes
 * through small scripts of calls. Blocks that the library hands over for keeps go through taken(),
 * which copies and frees them.
 */
#include <gtest/gtest.h>

#include "imagelib/exif/adjustment.h"
#include "imagelib/exif/buffered_stream.h"
#include "imagelib/exif/exif.h"
#include "imagelib/exif/zelm.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/stream.h"

// The library's own containers in photos and behind them.

namespace {

const uint8_t* bytesOf(const std::string& text) { return reinterpret_cast<const uint8_t*>(text.data()); }
int32_t sizeOf(const std::string& text) { return static_cast<int32_t>(text.size()); }

// The block is gone afterwards, so call it once for a block. The explicit size matters because
// blocks contain zero bytes.
std::string taken(uint8_t* block, int32_t size) {
    const std::string text(reinterpret_cast<char*>(block), static_cast<size_t>(size));
    MeFreeExifData(block);
    return text;
}

// --- Behind the picture

std::string extended(const std::string& data) {
    MeExtExifInfo* record = nullptr;
    EXPECT_EQ(MeCreateExtExifInfo(&record), kOk);
    EXPECT_EQ(MeSetExtExifFieldData(record, EXIF_FIELD_EXT_EXIF, data.data(), sizeOf(data)), kOk);
    uint8_t* block = nullptr;
    int32_t size = 0;
    EXPECT_EQ(MeMakeExtExifData(record, &block, &size), kOk);
    MeFreeExtExifInfo(record);
    return taken(block, size);
}

Result addExtended(const TestStream& stream, const std::string& block) {
    return MeAddExtExifToJpegFile(stream.handle, bytesOf(block), sizeOf(block));
}

TEST(Trailer, EndsTheFile) {
    const std::string photo = "\xFF\xD8picture\xFF\xD9", data(98, 'd');
    const TestStream stream(photo);
    EXPECT_EQ(addExtended(stream, extended(data)), kOk);
    // Twelve bytes follow the data. The big-endian length before the closing FF EA leaves out just
    // that marker: 98 + 10 = 108 = 0x6C, while the whole block takes 110 bytes.
    const std::string with = photo + data + std::string("\1\0\0\1ZM\0\0\0\x6C\xFF\xEA", 12);
    EXPECT_EQ(stream.content(), with);

    const std::string shorter = extended(std::string(48, 's'));
    EXPECT_EQ(addExtended(stream, shorter), kOk);
    // The new block needs 48 + 12 = 60 bytes and the old one took 110, so 50 bytes of FF go in
    // front. The block must still end the file, or it would not be found there.
    EXPECT_EQ(stream.content(), photo + std::string(50, '\xFF') + shorter);
    EXPECT_EQ(addExtended(stream, extended(data)), kOk);
    EXPECT_EQ(stream.content(), with) << "the room is used again";
    EXPECT_EQ(addExtended(stream, shorter), kOk);

    std::string full = with;
    // This stream stands on a fixed piece of memory and cannot grow. 99 + 12 = 111 bytes are one
    // more than the old block has, so adding must fail, and before anything is overwritten.
    const MStreamHandle memory = MStreamOpenFromMemoryBlock(full.data(), static_cast<uint32_t>(full.size()));
    const std::string longer = extended(std::string(99, 'l'));
    EXPECT_EQ(MeAddExtExifToJpegFile(memory, bytesOf(longer), sizeOf(longer)), kWriteFailed);
    EXPECT_EQ(full, with);
    MStreamClose(memory);

    MeExtExifInfo* record = nullptr;
    ASSERT_EQ(MeGetExtExifInfo(stream.handle, &record), kOk);
    uint32_t length = 0;
    int32_t size = 4;
    EXPECT_EQ(MeGetExtExifFieldData(record, EXIF_FIELD_EXT_EXIF_SIZE, &length, &size), kOk);
    EXPECT_EQ(length, 48u);
    // One more than the 48 bytes of data in the record.
    length = 49;
    EXPECT_EQ(MeSetExtExifFieldData(record, EXIF_FIELD_EXT_EXIF_SIZE, &length, 4), kBadArgument);
    MeFreeExtExifInfo(record);
}

// One handle sees two photos. The second init fails for want of a trailer, but the first photo's
// record must be gone by then, or the lock would hand out data of another photo. Locking without a
// record succeeds with a size of 0.
TEST(Trailer, OfThePhotoBeforeIsForgotten) {
    const std::string photo = "\xFF\xD8picture\xFF\xD9";
    const TestStream with(photo + extended("data")), without(photo);
    MExifHandle handle = nullptr;
    ASSERT_EQ(MExif_Create(nullptr, &handle), kOk);
    uint8_t* block = nullptr;
    int32_t size = 0;
    EXPECT_EQ(MExif_InitExtExifFromStream(handle, with.handle), kOk);
    EXPECT_EQ(MExif_LockExtExifData(handle, &block, &size), kOk);
    EXPECT_GT(size, 0);
    EXPECT_NE(MExif_InitExtExifFromStream(handle, without.handle), kOk);
    EXPECT_EQ(MExif_LockExtExifData(handle, &block, &size), kOk);
    EXPECT_EQ(size, 0);
    MExif_Destroy(handle);
}

// Endings that must not pass for a trailer. The first file has 20 bytes, but a length of 0x13 = 19
// and the two marker bytes ask for 21. In the second the length is 9, while the trailer's own
// bytes before the marker already make 10.
TEST(Trailer, IsOnlyOurs) {
    const std::string block = extended("data");
    const struct {
        const char* why;
        std::string file;
    } cases[] = {
        {"a length that reaches over the start", "\xFF\xD8pixels" + std::string("\1\0\0\1ZM\0\0\0\x13\xFF\xEA", 12)},
        {"a length below the trailer's", "\xFF\xD8pixels" + std::string("\1\0\0\1ZM\0\0\0\x9\xFF\xEA", 12)},
        {"somebody else's", "\xFF\xD8pixels pixels\xFF\xEA"},
        {"no end of a picture", "\xFF\xD8pixels"},
        {"hardly a file", "\xFF\xEA"},
    };
    for (const auto& c : cases) {
        const TestStream stream(c.file);
        MeExtExifInfo* record = nullptr;
        EXPECT_EQ(MeGetExtExifInfo(stream.handle, &record), kReadFailed) << c.why;
        EXPECT_EQ(addExtended(stream, block), kReadFailed) << c.why;
        EXPECT_EQ(stream.content(), c.file) << c.why;
    }
}

// --- Typed streams

TEST(TypedStream, IsCutAndPadded) {
    // Builds the 22 bytes in front of each piece. The length is big-endian and leaves out the two
    // marker bytes, so it is the data plus 20. The reserved size is little-endian, and the number
    // at offset 20 counts the segments from 0.
    const auto header = [](uint16_t length, char type, uint32_t reserved, char index) {
        std::string bytes = std::string("\xFF\xE2\0\0FPXR\0\0ZM\0\0\0\0\0\0\0\0\0\0", 22);
        storeBig16(&bytes[2], length);
        bytes[14] = type;
        storeLittle32(&bytes[16], reserved);
        bytes[20] = index;
        return bytes;
    };
    const std::string small(100, 's'), large(65515, 'l');
    // Reserved room beyond the data goes into a segment of type 0 filled with FF, here 200 - 100 =
    // 100 bytes. The large data show where the cut is: 65514 bytes fill a segment, so one of the
    // 65515 is left for a second one with length 21. A reserved size of 0 is stored as the size of
    // the data.
    const struct {
        std::string data;
        int32_t reserved;
        std::string expected;
    } cases[] = {
        {small, 100, header(120, 3, 100, 0) + small},
        {small, 200, header(120, 3, 200, 0) + small + header(120, 0, 200, 1) + std::string(100, '\xFF')},
        {large, 0, header(65534, 3, 65515, 0) + large.substr(1) + header(21, 3, 65515, 1) + "l"},
    };
    // It has the same marker but other contents, and stands in front of the block so that reading
    // has to pass over it.
    const std::string profile = std::string("\xFF\xE2\0\x10ICC_PROFILE\0\1\1", 18);
    for (const auto& c : cases) {
        std::string block(c.expected.size(), '\0');
        const auto to = reinterpret_cast<uint8_t*>(block.data());
        EXPECT_EQ(MeWriteExifApp2(to, sizeOf(block) - 1, 3, bytesOf(c.data), sizeOf(c.data), c.reserved), kBadArgument);
        EXPECT_EQ(MeWriteExifApp2(to, sizeOf(block), 3, bytesOf(c.data), sizeOf(c.data), c.reserved), kOk);
        EXPECT_EQ(block, c.expected);
        block = profile + block;
        uint8_t* data = nullptr;
        int32_t size = 0, reserved = 0;
        ASSERT_EQ(MeReadExifApp2(bytesOf(block), sizeOf(block), 3, &data, &size, &reserved), kOk);
        EXPECT_EQ(taken(data, size), c.data);
        EXPECT_EQ(reserved, std::max(c.reserved, size));
        EXPECT_EQ(MeReadExifApp2(bytesOf(block), sizeOf(block), 2, &data, &size, &reserved), kUnsupported);
    }
}

// --- ZELM

std::string zelm(const std::string& index, const std::string& copy) {
    MeZelmInfo* record = nullptr;
    EXPECT_EQ(MeCreateZELMInfo(&record, nullptr, 0), kOk);
    EXPECT_EQ(MeSetZELMFieldData(record, kZelmIndex, index.data(), sizeOf(index)), kOk);
    EXPECT_EQ(MeSetZELMFieldData(record, kZelmCopy, copy.data(), sizeOf(copy)), kOk);
    uint8_t* block = nullptr;
    int32_t size = 0;
    EXPECT_EQ(MeMakeZELMData(record, &block, &size), kOk);
    MeDestoryZELMInfo(record);
    return taken(block, size);
}

// Asks first without a buffer for the size, then for the bytes. A field without usable data is a
// success with size 0, so it comes back as an empty string.
std::string zelmField(const std::string& block, uint32_t tag) {
    MeZelmInfo* record = nullptr;
    EXPECT_EQ(MeCreateZELMInfo(&record, bytesOf(block), sizeOf(block)), kOk);
    int32_t size = 0;
    EXPECT_EQ(MeGetZELMFieldData(record, tag, nullptr, &size), kOk);
    std::string value(static_cast<size_t>(size), '\0');
    EXPECT_EQ(MeGetZELMFieldData(record, tag, value.data(), &size), kOk);
    MeDestoryZELMInfo(record);
    return value;
}

// The small stream claims 0x10000000 reserved bytes, which is 256 MiB. Setting it anew must not
// make the file that large; less than 1000 bytes of growth are accepted.
TEST(TypedStream, ReservesNoMoreThanTheFileHolds) {
    std::string segment(22 + 3, '\0');
    ASSERT_EQ(MeWriteExifApp2(reinterpret_cast<uint8_t*>(segment.data()), sizeOf(segment), 1, bytesOf("old"), 3, 0),
              kOk);
    storeLittle32(&segment[16], 0x10000000);
    std::string photo = readFile(fixturePath("420.jpg"));
    photo.insert(2, segment);
    const TestStream stream(photo);
    MdExifHandle handle = nullptr;
    ASSERT_EQ(MdExifCreate(nullptr, stream.handle, &handle), kOk);
    EXPECT_EQ(MdExifSetFieldData(handle, EXIF_FIELD_APP2_STREAM1_DATA, "new", 3), kOk);
    EXPECT_EQ(MdExifDestroy(handle), kOk);
    const std::string changed = stream.content();
    EXPECT_NE(changed.find("new"), std::string::npos);
    EXPECT_LT(changed.size(), photo.size() + 1000);
}

// A block is a header of 16 bytes, 12 for each entry, then the data. One entry puts the copy at
// 28; two put the index at 16 + 24 = 40 and the copy at 50. An empty index gets no entry. One of
// three bytes gets an entry but no room in the data, so the copy starts at 40, and reading that
// index gives nothing.
TEST(Zelm, HoldsTwoFields) {
    const std::string ten = "0123456789", copy(1000, 'c');
    const struct {
        std::string index, copy;
        size_t size, copyAt;
        char count;
    } cases[] = {{"", copy, 1028, 28, 1}, {ten, ten, 60, 50, 2}, {"abc", ten, 50, 40, 2}};
    for (const auto& c : cases) {
        const std::string block = zelm(c.index, c.copy);
        ASSERT_EQ(block.size(), c.size);
        EXPECT_EQ(block.substr(0, 10), std::string("ZELM\x10\0\1\1", 8) + c.count + '\0');
        EXPECT_EQ(block.substr(c.copyAt, c.copy.size()), c.copy);
        EXPECT_EQ(zelmField(block, kZelmCopy), c.copy);
        EXPECT_EQ(zelmField(block, kZelmIndex), c.index.size() < 5 ? "" : c.index);
    }
    std::string outside = zelm("", copy);
    // These four bytes of the entry hold the place of its data. At 29 instead of 28 the 1000 bytes
    // would end at 1029, one past the block.
    storeLittle32(&outside[16 + 8], 29);
    EXPECT_EQ(zelmField(outside, kZelmCopy), "");
}

TEST(Zelm, TakesTheOldOnesPlaceAtTheEnd) {
    const std::string photo = "\xFF\xD8picture\xFF\xD9", large = zelm("", std::string(152, 'o')),
                      small = zelm("0123456789", "0123456789");
    // The trailer's 20 bytes repeat the block's first 16 and add a little-endian length that
    // covers block and trailer: 180 + 20 = 200 = 0xC8.
    ASSERT_EQ(large.size() + 20, 200u);
    const TestStream stream(photo);
    EXPECT_EQ(MeAddedZELMTOStream(stream.handle, bytesOf(large), sizeOf(large)), kOk);
    EXPECT_EQ(stream.content(), photo + large + large.substr(0, 16) + std::string("\xC8\0\0\0", 4));
    EXPECT_EQ(addExtended(stream, extended("data")), kReadFailed) << "both want to be last";
    EXPECT_EQ(MeAddedZELMTOStream(stream.handle, bytesOf(small), sizeOf(small)), kOk);
    // The smaller block starts where the old one did. 60 bytes, 120 zeros and the trailer's 20
    // make 200 again, so the length stays at 0xC8 and the whole room can be used the next time.
    EXPECT_EQ(stream.content(),
              photo + small + std::string(120, '\0') + small.substr(0, 16) + std::string("\xC8\0\0\0", 4));
    uint8_t* block = nullptr;
    int32_t size = 0;
    ASSERT_EQ(MeReadZELMFormStream(stream.handle, &block, &size), kOk);
    EXPECT_EQ(taken(block, size), small);

    // With a 2 at offset 6 only the first 16 bytes are handed out. The stream holds the bare block
    // here, without a picture or a trailer.
    std::string newer = small;
    newer[6] = 2;
    block = reinterpret_cast<uint8_t*>(newer.data());
    ASSERT_EQ(MeReadZELMFormStream(TestStream(newer).handle, &block, &size), kOk);
    EXPECT_EQ(taken(block, size), newer.substr(0, 16));

    // A trailer whose length leads into the picture.
    const std::string other = photo + small.substr(0, 16) + std::string("\x1A\0\0\0", 4);
    // 0x1A = 26 less the trailer's 20 would put a block 6 bytes before the end of the 11-byte
    // picture. No block stands there, so not one old byte may be overwritten.
    const TestStream lying(other);
    EXPECT_EQ(MeAddedZELMTOStream(lying.handle, bytesOf(small), sizeOf(small)), kOk);
    EXPECT_EQ(lying.content().substr(0, other.size()), other);
}

// --- Adjustments

TEST(Adjustments, ComeBack) {
    const TestFolder folder;
    const std::string path = folder / "photo.jpg";
    for (const char* name : {"full_big_endian.jpg", "420.jpg"}) {
        const std::string photo = readFile(fixturePath(name));
        const TestStream stream(photo);
        VexaltoInfo values = {}, read = {};
        EXPECT_EQ(MExif_GetVexaltoInfoFromJpegFile(stream.handle, &read), kNotFound);
        const auto writeAndRead = [&](int32_t factor) {
            int32_t numbers[17];
            for (int32_t i = 0; i < 17; ++i) numbers[i] = (i + 1) * factor;
            std::memcpy(&values, numbers, sizeof numbers);
            ASSERT_EQ(MExif_AddVexaltoInfoToJpegFile(stream.handle, &values), kOk);
            ASSERT_EQ(MExif_GetVexaltoInfoFromJpegFile(stream.handle, &read), kOk);
            EXPECT_EQ(std::memcmp(&values, &read, sizeof values), 0);
        };
        // The longest numbers come first, down to 17 * -1234567 = -20987639, so the later packets
        // fit into the room of this one.
        writeAndRead(-1234567);
        const size_t size = stream.content().size();
        writeAndRead(1);
        EXPECT_EQ(stream.content().size(), size) << "a shorter packet leaves room";
        writeAndRead(-1);
        EXPECT_EQ(stream.content().size(), size);
        EXPECT_EQ(stream.content().substr(size - 3000), photo.substr(photo.size() - 3000));
#ifdef ZEL_ORACLES
        writeFile(path, stream.content());
        const std::string tags = outputOf("exiftool -a -G1 -S -n -XMP:all -Warning " + path);
        EXPECT_EQ(tags.find("Warning"), std::string::npos) << tags;
        // The last round had the factor -1, so each number shows its place: Brightness is the
        // fifth, Cropbottom the seventeenth.
        for (const char* line : {"[XMP-crs] RedHue: -1\n", "[XMP-crs] Brightness: -5\n", "[XMP-crs] ContrastMin: -7\n",
                                 "[XMP-crs] Cropbottom: -17\n"})
            EXPECT_NE(tags.find(line), std::string::npos) << line << tags;
        // A rating that the photo already had must survive; of the two photos, the one whose name
        // begins with f has it.
        EXPECT_EQ(tags.find("[XMP-xmp] Rating: 4\n") != std::string::npos, name[0] == 'f') << tags;
#endif
    }
}

// --- Buffered streams

TEST(BufferedStream, ReadsAhead) {
    std::string content(5000, '\0');
    // Without i / 256 the bytes would repeat every 256, and a read from a wrong place could look
    // right.
    for (size_t i = 0; i < content.size(); ++i) content[i] = static_cast<char>(i * 7 + i / 256);
    const TestStream stream(content.substr(0, 1000)), longer(content);
    MdBSHandle handle = nullptr;
    // Buffer and reads have the same size, so each read ends just where a full buffer does. The
    // read after the tenth meets the end of the 1000 bytes.
    ASSERT_EQ(MdBSInit(stream.handle, kBufferReads, nullptr, 100, &handle), kOk);
    char buffer[3000];
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(MdBSRead(handle, buffer, 100), 100u);
        EXPECT_EQ(std::string(buffer, 100), content.substr(i * 100, 100));
        EXPECT_EQ(MdBSTell(handle), (i + 1) * 100);
    }
    EXPECT_EQ(MdBSRead(handle, buffer, 100), 0u);
    EXPECT_EQ(MdBSUninit(handle), kOk);

    ASSERT_EQ(MdBSInit(longer.handle, kBufferReads, nullptr, 512, &handle), kOk);
    // Origin 0 counts from the start, 1 from the end, 2 from the caller's position, which is not
    // the stream's after reading ahead: 10 + 20 + 5 = 35, then 35 + 2000 - 2000 = 35. The read of
    // 2000 is larger than the buffer, and of the 200 bytes from 4900 only 100 exist.
    const struct {
        uint32_t origin;
        int32_t offset;
        uint32_t size;
        int32_t position;
    } steps[] = {{0, 10, 20, 10}, {2, 5, 2000, 35}, {2, -2000, 50, 35}, {1, -100, 200, 4900}, {0, 60, 512, 60}};
    for (const auto& step : steps) {
        EXPECT_EQ(MdBSSeek(handle, step.origin, step.offset), 0u);
        EXPECT_EQ(MdBSTell(handle), step.position);
        const std::string expected = content.substr(static_cast<size_t>(step.position), step.size);
        EXPECT_EQ(MdBSRead(handle, buffer, step.size), expected.size());
        EXPECT_EQ(std::string(buffer, expected.size()), expected);
        EXPECT_EQ(MdBSTell(handle), step.position + sizeOf(expected));
    }
    EXPECT_EQ(MdBSUninit(handle), kOk);
}

TEST(BufferedStream, WritesBehind) {
    const TestStream stream;
    MdBSHandle handle = nullptr;
    ASSERT_EQ(MdBSInit(stream.handle, kBufferWrites, nullptr, 512, &handle), kOk);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(MdBSWrite(handle, "0123456789", 10), 1u);
    EXPECT_EQ(MdBSTell(handle), 30);
    // The 30 bytes fit into the buffer of 512, so position and size must count bytes that the
    // stream does not have yet.
    EXPECT_EQ(stream.content(), "");
    EXPECT_EQ(MdBSSeek(handle, kFromStart, 5), 0u);
    EXPECT_EQ(MdBSWrite(handle, "ab", 2), 1u);
    EXPECT_EQ(MdBSGetSize(handle), 30);
    EXPECT_EQ(MdBSSeek(handle, kFromEnd, 0), 0u);
    // More than the buffer holds. It must still land behind the 30 bytes before it and in front of
    // the three after it.
    const std::string large(600, 'l');
    EXPECT_EQ(MdBSWrite(handle, large.data(), 600), 1u);
    EXPECT_EQ(MdBSWrite(handle, "end", 3), 1u);
    EXPECT_EQ(MdBSUninit(handle), kOk);
    EXPECT_EQ(stream.content(),
              "01234ab7890123456789"
              "0123456789" +
                  large + "end");

    char small[4];
    const MStreamHandle full = MStreamOpenFromMemoryBlock(small, 4);
    ASSERT_EQ(MdBSInit(full, kBufferWrites, nullptr, 512, &handle), kOk);
    // Taken although the stream has room for 4 bytes, because it only goes into the buffer. The
    // failure first shows in MdBSUninit, so that result must not be ignored.
    EXPECT_EQ(MdBSWrite(handle, "0123456789", 10), 1u);
    EXPECT_EQ(MdBSUninit(handle), kWriteFailed);
    MStreamClose(full);
}

}  // namespace

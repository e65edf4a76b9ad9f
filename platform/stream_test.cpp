/*
 * Tests the exported stream calls on files, growing memory and a caller's block. The main check
 * drives a stream and a plain byte vector through the same long random sequence and compares
 * answers, bytes and positions after each step. Seeds are fixed, so a failing step number can be
 * reached again. Separate tests cover what the random walk does not reach: opening modes, the 2 GB
 * limit, a full disk, copying between streams and bad arguments.
 */
#include "platform/platform.h"
#include "testing/folder.h"
#include "testing/guard.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

namespace {

// What every stream promises to be: bytes with a position.
struct Model {
    std::vector<uint8_t> bytes;
    // May lie beyond the end of the bytes after a seek; reads then give 0 and a write fills the
    // gap.
    uint32_t position = 0;
    // The highest position a write can reach: the stream limit, or the length of a caller's block.
    uint32_t capacity = 0x7FFFFFFF;

    uint32_t read(uint8_t* to, uint32_t count) {
        if (position >= bytes.size()) return 0;
        count = std::min(count, static_cast<uint32_t>(bytes.size()) - position);
        std::memcpy(to, bytes.data() + position, count);
        position += count;
        return count;
    }
    uint32_t write(const uint8_t* from, uint32_t count) {
        if (count == 0 || position >= capacity) return 0;
        // Cut to the room left, as the streams do: at position 8 with capacity 10, a write of 5
        // moves 2.
        count = std::min(count, capacity - position);
        // resize fills a gap between the old end and the position with zeros, just what the
        // streams promise for it.
        if (position + count > bytes.size()) bytes.resize(position + count);
        std::memcpy(bytes.data() + position, from, count);
        position += count;
        return count;
    }
    int32_t seek(uint32_t origin, int32_t offset) {
        const int64_t start = origin == 0 ? 0 : origin == 1 ? bytes.size() : position;
        // Refuses positions before the start and nothing else; the upper limit has a check of its
        // own further down.
        if (start + offset < 0) return 1;
        position = static_cast<uint32_t>(start + offset);
        return 0;
    }
    int32_t setSize(uint32_t size) {
        if (size > capacity) return 1;
        bytes.resize(size);
        // Shrinking pulls the position back to the new end; growing leaves it where it is.
        position = std::min(position, size);
        return 0;
    }
};

// Mostly the small steps of a parser, now and then more than any buffer holds.
void compareWithModel(MStreamHandle stream, Model& model, uint32_t seed) {
    std::mt19937 random(seed);
    const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(random() % limit); };
    // One length in 100 is up to 149,999, an eighth of the others up to 4,999, the rest 0 to 15.
    // Zero is a valid draw and must move nothing.
    const auto length = [&] { return below(100) == 0 ? below(150'000) : below(8) == 0 ? below(5000) : below(16); };
    std::vector<uint8_t> data(150'000), expected(150'000), got(150'000);
    for (uint8_t& byte : data) byte = static_cast<uint8_t>(random());

    for (int step = 0; step < 100'000; ++step) {
        // Of 100 actions, 45 read, 25 write, 27 seek, 1 sets the size and 2 flush.
        const uint32_t action = below(100);
        if (action < 45) {
            const uint32_t count = length();
            const uint32_t moved = model.read(expected.data(), count);
            ASSERT_EQ(MStreamRead(stream, got.data(), count), moved) << "step " << step;
            // Compares just the bytes that moved; what follows in both buffers is left over from
            // earlier steps.
            ASSERT_EQ(std::memcmp(got.data(), expected.data(), moved), 0) << "step " << step;
        } else if (action < 70) {
            const uint32_t count = length();
            // The count is at most 149,999, so the limit given to below is at least 1 and the
            // source stays inside data.
            const uint8_t* from = data.data() + below(static_cast<uint32_t>(data.size()) - count);
            ASSERT_EQ(MStreamWrite(stream, from, count), model.write(from, count)) << "step " << step;
        } else if (action < 97) {
            const uint32_t origin = below(3);
            const auto far = static_cast<int32_t>(below(4) == 0 ? below(300'000) : below(40));
            // From the start the offset is never negative. From the end or from here two thirds go
            // backwards, and those that would pass the start must be refused by both sides.
            const int32_t offset = origin == 0 || below(3) == 0 ? far : -far;
            ASSERT_EQ(MStreamSeek(stream, origin, offset), model.seek(origin, offset)) << "step " << step;
        } else if (action < 98) {
            const uint32_t size = below(300'000);
            ASSERT_EQ(MStreamSetSize(stream, size), model.setSize(size)) << "step " << step;
        } else {
            ASSERT_NE(MStreamFlush(stream), 0);
        }
        ASSERT_EQ(MStreamTell(stream), model.position) << "step " << step;
        // Asked in one step of ten, so that long runs without a size query are tested too.
        if (below(10) == 0) {
            ASSERT_EQ(MStreamGetSize(stream), model.bytes.size()) << "step " << step;
        }
        // Keeps the content from growing without end. A caller's block of 200,001 bytes never gets
        // this far.
        if (model.bytes.size() > 400'000) {
            MStreamSetSize(stream, 100'000);
            model.setSize(100'000);
        }
    }
}

std::string text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

TEST(Stream, FileActsLikeBytesWithAPosition) {
    const TestFolder folder;
    Model model;
    const MStreamHandle stream = MStreamFileCreateS((folder / "a").c_str());
    ASSERT_TRUE(stream);
    // A failed ASSERT in the helper returns from the helper alone; the lines below still run and
    // close the stream.
    compareWithModel(stream, model, 1);
    EXPECT_NE(MStreamClose(stream), 0);
    // Read after closing, when buffered bytes have reached the file. EXPECT_TRUE keeps a mismatch
    // from printing the whole content.
    EXPECT_TRUE(readFile(folder / "a") == text(model.bytes));
}

TEST(Stream, GrowingMemoryActsLikeBytesWithAPosition) {
    Model model;
    // The size is a hint, so even the largest number must open an empty stream.
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0xFFFFFFFF);
    ASSERT_TRUE(stream);
    compareWithModel(stream, model, 2);
    EXPECT_NE(MStreamClose(stream), 0);
}

TEST(Stream, CallersBlockActsLikeBytesThatCannotGrow) {
    for (const auto guard : {GuardedBlock::Before, GuardedBlock::Behind}) {
        // Smaller than the 300,000 that sizes and far seeks are drawn from, so the walk also asks
        // for sizes and positions beyond the block.
        GuardedBlock block(200'001, guard);
        const auto bytes = static_cast<uint32_t>(block.size());
        // The model starts as zeros at full length, so the block has to start cleared as well.
        Model model{std::vector<uint8_t>(bytes), 0, bytes};
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(block.data(), bytes);
        ASSERT_TRUE(stream);
        compareWithModel(stream, model, 3);
        // Writes cut short at the end of a block do not count as lost bytes, unlike those of a
        // file at its limit.
        EXPECT_NE(MStreamClose(stream), 0);
        // Covers the model's length, which the last size change may have left shorter than the
        // block.
        EXPECT_TRUE(std::equal(model.bytes.begin(), model.bytes.end(), block.data()));
    }
}

TEST(Stream, ModesDecideWhatHappensToTheOldContent) {
    struct Case {
        const char* why;
        uint32_t mode;
        bool exists, opens;
        const char* afterwards;  // "XY" is written at the start where the mode allows it
    };
    // In mode 3 the two bytes replace "ol" and the rest stays, hence "XYd content".
    constexpr Case kCases[] = {
        {"1 reads only", 1, true, true, "old content"},
        {"1 makes no file", 1, false, false, ""},
        {"2 empties", 2, true, true, "XY"},
        {"2 creates", 2, false, true, "XY"},
        {"3 keeps the content", 3, true, true, "XYd content"},
        {"3 creates", 3, false, true, "XY"},
        {"5 empties", 5, true, true, "XY"},
        {"0 is no mode", 0, true, false, "old content"},
        {"4 is no mode", 4, true, false, "old content"},
    };
    for (const Case& c : kCases) {
        const TestFolder folder;
        const std::string path = folder / "a";
        if (c.exists) writeFile(path, "old content");
        const MStreamHandle stream = MStreamOpenFromFileS(path.c_str(), c.mode);
        EXPECT_EQ(stream != nullptr, c.opens) << c.why;
        if (stream) {
            EXPECT_EQ(MStreamTell(stream), 0u) << c.why;
            EXPECT_EQ(MStreamWrite(stream, "XY", 2), c.mode == 1 ? 0u : 2u) << c.why;
            // Setting the size it already has changes nothing, but shows whether the stream may be
            // resized at all.
            EXPECT_EQ(MStreamSetSize(stream, MStreamGetSize(stream)), c.mode == 1 ? 1 : 0) << c.why;
            MStreamClose(stream);
        }
        // Where mode 1 finds no file, readFile has to answer an empty text.
        EXPECT_EQ(readFile(path), c.afterwards) << c.why;
    }
}

TEST(Stream, RefusesFoldersAndFilesBeyondItsOffsets) {
    const TestFolder folder;
    EXPECT_FALSE(MStreamOpenFromFileS(folder.path().c_str(), kOpenToRead));
    writeFile(folder / "a", "");
    // One byte more than the highest position, 0x7FFFFFFF, so both modes must refuse it.
    std::filesystem::resize_file(folder / "a", 0x80000000);
    EXPECT_FALSE(MStreamOpenFromFileS((folder / "a").c_str(), kOpenToRead));
    EXPECT_FALSE(MStreamOpenFromFileS((folder / "a").c_str(), kOpenToChange));
    std::filesystem::resize_file(folder / "a", 0x7FFFFFFF);
    const MStreamHandle stream = MStreamOpenFromFileS((folder / "a").c_str(), kOpenToChange);
    ASSERT_TRUE(stream);
    // Lands on 0x7FFFFFFE, which leaves room for one byte: of "ab" just the "a" is taken, and the
    // next step forward is refused.
    EXPECT_EQ(MStreamSeek(stream, kFromEnd, -1), 0);
    EXPECT_EQ(MStreamWrite(stream, "ab", 2), 1u);
    EXPECT_EQ(MStreamSeek(stream, kFromHere, 1), 1);
    EXPECT_EQ(MStreamTell(stream), 0x7FFFFFFFu);
    EXPECT_EQ(MStreamClose(stream), 0) << "a byte was lost";
}

TEST(Stream, TellsWhenTheDiskIsFull) {
    const std::vector<uint8_t> data(100'000);
    // A single byte may wait in a buffer and seem written; the large block is more likely to meet
    // the device during the write itself.
    for (const uint32_t bytes : {1u, 100'000u}) {
        // On Linux this device opens normally but fails each write as if the disk had no space
        // left.
        const MStreamHandle stream = MStreamOpenFromFileS("/dev/full", kOpenToChange);
        ASSERT_TRUE(stream);
        const bool told = MStreamWrite(stream, data.data(), bytes) < bytes;
        // Either the write fell short or the flush must fail. The flush is called just when the
        // write claimed all bytes.
        EXPECT_TRUE(told || !MStreamFlush(stream)) << bytes;
        EXPECT_EQ(MStreamClose(stream), 0) << bytes;
    }
}

TEST(Stream, CopiesFromPositionToPosition) {
    const TestFolder folder;
    std::string content(300'000, 0);
    // i * 7 alone repeats every 256 bytes; i / 1000 shifts it, so a piece taken 4096 bytes too far
    // does not look right.
    for (size_t i = 0; i < content.size(); ++i) content[i] = static_cast<char>(i * 7 + i / 1000);
    writeFile(folder / "from", content);
    const MStreamHandle from = MStreamOpenFromFileS((folder / "from").c_str(), kOpenToRead);
    const MStreamHandle to = MStreamFileCreateS((folder / "to").c_str());
    MStreamSeek(from, kFromStart, 1000);
    MStreamWrite(to, "head", 4);
    EXPECT_EQ(MStreamCopy(from, to, 200'000), 200'000u);
    EXPECT_EQ(MStreamTell(from), 201'000u);
    EXPECT_EQ(MStreamTell(to), 200'004u);

    char small[10];
    const MStreamHandle block = MStreamOpenFromMemoryBlock(small, sizeof small);
    // The block takes 10 of the 20 bytes, so the source moves from 201,000 to 201,010 and no
    // further.
    EXPECT_EQ(MStreamCopy(from, block, 20), 10u);
    EXPECT_EQ(MStreamTell(from), 201'010u) << "only what really moved counts";
    MStreamClose(block);

    // Asks for more than there is and gets the rest: 300,000 - 201,010 = 98,990.
    EXPECT_EQ(MStreamCopy(from, to, 0xFFFFFFFF), 98'990u);
    EXPECT_EQ(MStreamCopy(to, to, 10), 0u);
    MStreamClose(from);
    EXPECT_NE(MStreamClose(to), 0);
    // The gap from 201,000 to 201,010 is the ten bytes that went into the small block.
    EXPECT_TRUE(readFile(folder / "to") == "head" + content.substr(1000, 200'000) + content.substr(201'010));
}

TEST(Stream, BadArgumentsGetTheFailureValue) {
    char byte = 0;
    EXPECT_FALSE(MStreamOpenFromFileS(nullptr, kOpenToRead));
    EXPECT_FALSE(MStreamOpenFromFileW(nullptr, kOpenToRead));
    EXPECT_FALSE(MStreamFileCreateS(nullptr));
    EXPECT_FALSE(MStreamFileCreateW(nullptr));
    EXPECT_EQ(MStreamRead(nullptr, &byte, 1), 0u);
    EXPECT_EQ(MStreamWrite(nullptr, &byte, 1), 0u);
    EXPECT_EQ(MStreamSeek(nullptr, kFromStart, 0), 1);
    EXPECT_EQ(MStreamTell(nullptr), 0xFFFFFFFFu);
    EXPECT_EQ(MStreamGetSize(nullptr), 0u);
    EXPECT_EQ(MStreamSetSize(nullptr, 0), 1);
    EXPECT_EQ(MStreamFlush(nullptr), 0);
    EXPECT_EQ(MStreamClose(nullptr), 0);

    // From here on the stream is real and the other arguments are bad.
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
    EXPECT_EQ(MStreamRead(stream, nullptr, 1), 0u);
    EXPECT_EQ(MStreamWrite(stream, nullptr, 1), 0u);
    EXPECT_EQ(MStreamSeek(stream, 3, 0), 1);
    EXPECT_EQ(MStreamSeek(stream, kFromHere, -1), 1);
    EXPECT_EQ(MStreamSetSize(stream, 0x80000000), 1);
    EXPECT_EQ(MStreamCopy(stream, nullptr, 1), 0u);
    EXPECT_EQ(MStreamCopy(nullptr, stream, 1), 0u);
    // None of the refused calls above may have moved the position.
    EXPECT_EQ(MStreamTell(stream), 0u);
    MStreamClose(stream);
}

}  // namespace

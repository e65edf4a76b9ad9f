/*
 * Tests the memory functions on the system's heap, then the manager over a caller's block. The
 * resize test and the manager test run long random sequences beside a model of what memory should
 * hold, and compare the two as they go. The others check fixed cases: sizes that cannot be met,
 * clearing, overlapping copies and null arguments.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <map>
#include <vector>

#include "platform/platform.h"
#include "platform/rand48.h"

namespace {

bool isAligned(const void* block) { return reinterpret_cast<uintptr_t>(block) % 16 == 0; }

uint8_t* alloc(MMemContext context, size_t bytes) { return static_cast<uint8_t*>(MMemAlloc(context, bytes)); }

// Larger than any address space, and just small enough to slip through a careless sum.
constexpr size_t kHuge[] = {SIZE_MAX, SIZE_MAX - 15, SIZE_MAX / 2};

}  // namespace

TEST(Memory, KeepsContentAndAlignmentThroughEveryResize) {
    Rand48 random(1);
    std::vector<uint8_t> expected;
    // A null block makes this an allocation, and 0 bytes must still give a real one.
    auto* block = static_cast<uint8_t*>(MMemRealloc(nullptr, nullptr, 0));
    ASSERT_TRUE(block);
    for (int i = 0; i < 2000; ++i) {
        // Every fiftieth size may reach nearly a million, so that blocks also move between small
        // and large requests.
        const size_t size = random.next() % (i % 50 == 0 ? 1'000'000 : 3000);
        block = static_cast<uint8_t*>(MMemRealloc(nullptr, block, size));
        ASSERT_TRUE(block && isAligned(block)) << size;
        // The shorter of the old and new sizes is what a resize must preserve. Bytes beyond it are
        // undefined until the loop below fills them.
        const size_t kept = std::min(size, expected.size());
        ASSERT_TRUE(std::equal(block, block + kept, expected.begin())) << size;
        expected.resize(size);
        for (size_t k = kept; k < size; ++k) expected[k] = block[k] = static_cast<uint8_t>(random.next());
    }
    MMemFree(nullptr, block);
}

TEST(Memory, AnswersNullWhenThereIsNoneAndLeavesTheOldBlockWhole) {
    uint8_t* block = alloc(nullptr, 100);
    MMemSet(block, 0x5A, 100);
    for (const size_t bytes : kHuge) {
        EXPECT_FALSE(MMemAlloc(nullptr, bytes));
        EXPECT_FALSE(MMemAllocZero(nullptr, bytes));
        EXPECT_FALSE(MMemRealloc(nullptr, block, bytes));
    }
    // A failed resize must not have freed or changed the block.
    EXPECT_EQ(block[99], 0x5A);
    MMemFree(nullptr, block);
}

TEST(Memory, ClearsOnlyWhereAsked) {
    for (const size_t bytes : {size_t{0}, size_t{1}, size_t{100}, size_t{5'000'000}}) {
        auto* block = static_cast<uint8_t*>(MMemAllocZero(nullptr, bytes));
        ASSERT_TRUE(block && isAligned(block));
        for (size_t i = 0; i < bytes; ++i) ASSERT_EQ(block[i], 0);
        // Leaves the block dirty, so that a later round would notice reused memory that was not
        // cleared.
        MMemSet(block, 0xFF, bytes);
        MMemFree(nullptr, block);
    }
}

TEST(Memory, CopiesAndCompares) {
    char text[] = "0123456789";
    // Source and destination overlap by six bytes. Copying forwards byte by byte would repeat "01"
    // instead.
    EXPECT_EQ(MMemMove(text + 2, text, 8), text + 2);
    EXPECT_STREQ(text, "0101234567");
    EXPECT_EQ(MMemCpy(text, text + 5, 2), text);
    EXPECT_STREQ(text, "3401234567");
    EXPECT_EQ(MMemSet(text, 'x', 3), text);
    EXPECT_STREQ(text, "xxx1234567");
    // Copying a block onto itself is skipped by MMemCpy, since memcpy does not allow overlap.
    EXPECT_EQ(MMemCpy(text, text, 10), text);

    EXPECT_EQ(MMemCmp("ab\0c", "ab\0c", 4), 0);
    EXPECT_GT(MMemCmp("\xFF", "\x01", 1), 0) << "bytes have no sign";
    EXPECT_LT(MMemCmp("a", "b", 1), 0);
    EXPECT_EQ(MMemCmp("a", "b", 0), 0);
}

TEST(Memory, TakesNullWithoutHarm) {
    char text[] = "ab";
    EXPECT_EQ(MMemSet(nullptr, 0, 4), nullptr);
    EXPECT_EQ(MMemCpy(nullptr, text, 2), nullptr);
    EXPECT_EQ(MMemCpy(text, nullptr, 2), text);
    EXPECT_EQ(MMemMove(text, nullptr, 2), text);
    EXPECT_STREQ(text, "ab");
    EXPECT_NE(MMemCmp(text, nullptr, 2), 0);
    MMemFree(nullptr, nullptr);
    MMemMgrDestroy(nullptr);
    EXPECT_FALSE(MMemMgrCreate(nullptr, 1000));
    // Two bytes cannot hold the manager's record and headers.
    EXPECT_FALSE(MMemMgrCreate(text, 2));
}

TEST(MemoryManager, BlocksNeverOverlapAndFreedMemoryIsJoined) {
    constexpr size_t kSize = 1 << 20;
    // An odd start: nothing promises the caller's block to be aligned.
    std::vector<uint8_t> memory(kSize + 1);
    uint8_t* const begin = memory.data() + 1;
    const MMemContext manager = MMemMgrCreate(begin, kSize);
    ASSERT_TRUE(manager);

    struct Block {
        size_t size;
        uint8_t mark;
    };
    // The model: where each living block starts, its size, and the byte it is filled with.
    std::map<uint8_t*, Block> blocks;
    Rand48 random(7);
    int refused = 0;
    const auto intact = [&](uint8_t* at, size_t size, uint8_t mark) {
        for (size_t i = 0; i < size; ++i)
            if (at[i] != mark) return false;
        return true;
    };
    // Checks a new block against its neighbours in the map, then marks and records it. Two
    // neighbours are enough, because the recorded blocks are already known not to overlap.
    const auto keep = [&](uint8_t* at, size_t size) {
        ASSERT_TRUE(isAligned(at) && at >= begin && at + size <= begin + kSize);
        const auto next = blocks.lower_bound(at);
        ASSERT_TRUE(next == blocks.end() || at + size <= next->first);
        ASSERT_TRUE(next == blocks.begin() || std::prev(next)->first + std::prev(next)->second.size <= at);
        const auto mark = static_cast<uint8_t>(random.next());
        std::memset(at, mark, size);
        blocks[at] = {size, mark};
    };

    for (int i = 0; i < 100'000; ++i) {
        const size_t size = random.next() % (random.next() % 100 == 0 ? 100'000 : 2000);
        // 0 and 1 allocate, 2 resizes, 3 and 4 free.
        const int action = random.next() % 5;
        if (blocks.empty() || action < 2) {
            uint8_t* at = alloc(manager, size);
            if (at)
                ASSERT_NO_FATAL_FAILURE(keep(at, size));
            else
                ++refused;
            continue;
        }
        // Takes the first block at or after a random address, or the lowest one when none follows.
        auto chosen = blocks.lower_bound(begin + random.next() % kSize);
        if (chosen == blocks.end()) chosen = blocks.begin();
        // Copies, not references: both are still needed after the entry is erased.
        const auto [at, block] = *chosen;
        if (action == 2) {
            auto* moved = static_cast<uint8_t*>(MMemRealloc(manager, at, size));
            // A moved block keeps the shorter of the two sizes; a refused resize must leave the
            // old block complete.
            ASSERT_TRUE(intact(moved ? moved : at, moved ? std::min(size, block.size) : block.size, block.mark));
            if (!moved) continue;
            // Must go before keep(), which would otherwise find the old entry in the way of a
            // block that has grown or shrunk in place.
            blocks.erase(chosen);
            ASSERT_NO_FATAL_FAILURE(keep(moved, size));
        } else {
            ASSERT_TRUE(intact(at, block.size, block.mark));
            blocks.erase(chosen);
            MMemFree(manager, at);
        }
    }
    for (const auto& [at, block] : blocks) {
        ASSERT_TRUE(intact(at, block.size, block.mark));
        MMemFree(manager, at);
    }
    // Fits only if the freed chunks were joined again. After alignment and headers the block
    // offers 1,048,512 bytes, so about 48,000 remain, too few for the next request.
    uint8_t* whole = alloc(manager, 1'000'000);
    EXPECT_TRUE(whole);
    EXPECT_FALSE(MMemAlloc(manager, 100'000)) << "full";
    EXPECT_FALSE(MMemRealloc(manager, whole, SIZE_MAX));
    MMemFree(manager, whole);
    // SIZE_MAX / 2 just passes the manager's limit, so there the search through the free chunks
    // has to refuse.
    for (const size_t bytes : kHuge) EXPECT_FALSE(MMemAlloc(manager, bytes));
    MMemMgrDestroy(manager);
    // Only noted in the test's result: how often the heap was full is not a matter of right or
    // wrong.
    RecordProperty("refused", refused);
}

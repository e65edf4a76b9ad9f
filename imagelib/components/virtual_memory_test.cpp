/*
 * Checks the memory budget through its public functions: contents that go to files and come back,
 * the order in which blocks leave, help from the host, and folders that are refused. The fixture
 * gives each test a new manager without a storage path and a folder of its own, which the swapping
 * tests then set. Blocks have no memory until they are locked, so tests fill them to make them
 * count against the budget.
 */
#include "imagelib/components/virtual_memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "testing/folder.h"

namespace {

class VmmTest : public testing::Test {
protected:
    VmmTest() { EXPECT_EQ(VMM_Create(nullptr, &vmm), kOk); }
    ~VmmTest() override {
        // Destroyed in the body, while the folder member still exists, so that what is left in it
        // can be counted.
        VMM_Destroy(vmm);
        EXPECT_EQ(folder.entries(), 0u) << "swap files must go with their manager";
    }

    VMMBlockHandle alloc(uint32_t bytes, uint32_t priority = 0) {
        VMMBlockHandle block = nullptr;
        EXPECT_EQ(VMM_Alloc(vmm, bytes, priority, &block), kOk);
        return block;
    }
    // Fills the block, and so gives it memory.
    Result fill(VMMBlockHandle block, uint32_t bytes, char with) {
        void* memory = nullptr;
        // The result goes back to the test instead of being asserted, because some tests expect
        // this lock to fail. After a failure there is nothing to unlock.
        const Result result = VMM_Lock2(vmm, block, &memory);
        if (result == kOk) {
            std::memset(memory, with, bytes);
            VMM_Unlock(vmm, block, 1);
        }
        return result;
    }
    std::string read(VMMBlockHandle block, uint32_t bytes) {
        void* memory = nullptr;
        EXPECT_EQ(VMM_Lock(vmm, block, &memory), kOk);
        std::string content(static_cast<char*>(memory), bytes);
        // Unlocked as unmodified, which BringsContentsBack relies on when it counts the bytes
        // written.
        VMM_Unlock(vmm, block, 0);
        return content;
    }
    VMMInfo info() {
        VMMInfo now = {};
        VMM_GetInfo(vmm, &now);
        return now;
    }

    TestFolder folder;
    VMMHandle vmm = nullptr;
};

}  // namespace

TEST_F(VmmTest, NeedsAFolderToExceedItsBudget) {
    VMM_SetMaxMem(vmm, 100);
    EXPECT_EQ(fill(alloc(60), 60, 'a'), kOk);
    // Both allocations succeed, since neither takes memory yet. The lock is what fails: 60 + 60
    // exceeds 100, and the first block has nowhere to go.
    EXPECT_EQ(fill(alloc(60), 60, 'b'), kNoMemory);
    VMMBlockHandle block = nullptr;
    // A block larger than the whole budget is already refused when it is allocated, not at its
    // first lock.
    EXPECT_EQ(VMM_Alloc(vmm, 101, 0, &block), kNoMemory);
}

TEST_F(VmmTest, BringsContentsBack) {
    EXPECT_EQ(VMM_SetStoragePath(vmm, folder.path().c_str()), kOk);
    EXPECT_EQ(VMM_SetStoragePath(vmm, folder.path().c_str()), kNotReady);
    VMM_SetMaxMem(vmm, 100);
    const VMMBlockHandle a = alloc(60), b = alloc(60);
    EXPECT_EQ(fill(a, 60, 'a'), kOk);
    EXPECT_EQ(fill(b, 60, 'b'), kOk);
    EXPECT_EQ(read(a, 60), std::string(60, 'a'));
    EXPECT_EQ(read(b, 60), std::string(60, 'b'));
    EXPECT_EQ(read(a, 60), std::string(60, 'a'));
    uint32_t written = 0;
    VMM_ReadWriteGetBytes(vmm, nullptr, &written);
    // Filling b writes a out (60), and reading a writes b out (60). The next two reads swap them
    // again, but both files still hold the right contents, so the count stays at 120.
    EXPECT_EQ(written, 120u) << "unchanged contents are written only once";
    // The file of a is now out of date, so reading b must write a again; otherwise the last read
    // would return the old letters.
    fill(a, 60, 'c');
    EXPECT_EQ(read(b, 60), std::string(60, 'b'));
    EXPECT_EQ(read(a, 60), std::string(60, 'c'));

    void* memory = nullptr;
    EXPECT_EQ(VMM_Lock(vmm, a, &memory), kOk);
    EXPECT_EQ(fill(b, 60, 'x'), kNoMemory) << "locked blocks stay";
}

TEST_F(VmmTest, TwoManagersShareAFolder) {
    VMMHandle other = nullptr;
    VMM_Create(nullptr, &other);
    for (const VMMHandle each : {vmm, other}) {
        EXPECT_EQ(VMM_SetStoragePath(each, (folder / "").c_str()), kOk);
        VMM_SetMaxMem(each, 10);
    }
    const VMMBlockHandle mine = alloc(10);
    VMMBlockHandle theirs = nullptr;
    VMM_Alloc(other, 10, 0, &theirs);
    fill(mine, 10, 'm');
    void* memory = nullptr;
    VMM_Lock(other, theirs, &memory);
    std::memset(memory, 't', 10);
    VMM_Unlock(other, theirs, 1);
    // A budget below the 10 bytes in memory pushes the unlocked block out at once, without waiting
    // for another lock.
    EXPECT_EQ(VMM_SetMaxMem(vmm, 1), kOk);
    EXPECT_EQ(VMM_SetMaxMem(other, 1), kOk);
    EXPECT_EQ(folder.entries(), 2u);
    // Destroying one manager must remove its own file only; the read below proves that the other
    // file is still there.
    VMM_Destroy(other);
    VMM_SetMaxMem(vmm, 10);
    EXPECT_EQ(read(mine, 10), "mmmmmmmmmm");
}

TEST_F(VmmTest, EvictsByPriorityThenByAge) {
    VMM_SetStoragePath(vmm, folder.path().c_str());
    // Sizes tell who went: powers of two.
    const struct { uint32_t priority, bytes; } kBlocks[] = {{4, 1}, {1, 2}, {0, 4}, {4, 8}, {0, 16}};
    for (const auto& block : kBlocks) fill(alloc(block.bytes, block.priority), block.bytes, 'x');
    uint32_t inFiles = 0;
    for (const uint32_t gone : {4, 16, 2, 8, 1}) {
        // One byte less than what is in memory forces out one block each time: from 31 bytes the
        // budget drops to 30 and 4 bytes leave, then from 27 to 26 and 16 leave. The last round
        // sets a budget of 0. Among priority 0 the older block goes first, while at priority 4 the
        // list expects the younger one (8) before the older (1).
        EXPECT_EQ(VMM_SetMaxMem(vmm, info().bytesInMemory - 1), kOk);
        EXPECT_EQ(info().bytesInFiles - inFiles, gone);
        inFiles = info().bytesInFiles;
    }
}

TEST_F(VmmTest, AsksTheHostForHelpOnce) {
    VMM_SetMaxMem(vmm, 100);
    const VMMBlockHandle first = alloc(60), second = alloc(60);
    fill(first, 60, 'a');
    struct Host {
        VMMHandle vmm;
        VMMBlockHandle spare;
        uint32_t asked;
    } host = {vmm, first, 0};
    VMM_SetNotify(
        vmm,
        [](uint32_t, uint32_t missing, void* user) {
            auto& host = *static_cast<Host*>(user);
            host.asked = missing;
            // There is no storage path, so freeing the first block is the only way to make room.
            // The manager must cope with this call from inside its own lock.
            VMM_Free(host.vmm, host.spare);
            return 0u;
        },
        &host);
    EXPECT_EQ(fill(second, 60, 'b'), kOk);
    // 60 bytes in use and 60 wanted, less the budget of 100, leaves 20 missing.
    EXPECT_EQ(host.asked, 20u);
}

TEST_F(VmmTest, RefusesFoldersThatCannotBeWritten) {
    EXPECT_EQ(VMM_SetStoragePath(vmm, (folder / "missing").c_str()), kOpenFailed);
    EXPECT_EQ(VMM_IsSetStorageSpace(vmm), 0u);
}

/*
 * Hands out blocks whose contents may move to files when memory runs short. VMM_Alloc only records
 * a block; locking gives it memory, first evicting unlocked blocks if the budget demands it, and
 * reads its file back. VMM_Unlock makes the block evictable again and discards the file if the
 * contents changed. A block sits in the list of its priority, and the context counts the bytes in
 * memory and in files. These lists and counters are plain fields, so calls on one manager mustn't
 * overlap.
 */
#include "imagelib/components/virtual_memory.h"

#include <unistd.h>

#include <array>
#include <atomic>
#include <string_view>

#include "imagelib/components/block.h"
#include "platform/platform.h"

namespace {

constexpr uint32_t kPriorities = 5;
constexpr uint32_t kUnlimited = 0x7fffffff;

// Two managers, or two processes, may share a folder.
std::atomic<uint32_t> nextFile = 0;

}  // namespace

// A new block has neither memory nor file, and its contents are undefined. With both, the two hold
// the same contents and eviction needs no write, as long as nobody changes the memory under a
// lock.
struct VMMBlock {
    uint32_t size = 0;
    uint8_t* memory = nullptr;
    char* path = nullptr;  // of its file; null when there was no storage folder yet
    bool inFile = false;   // the file holds the current contents
    bool locked = false;
    // Index of the list that the block is on; the two must change together.
    uint32_t priority = 0;
    VMMBlock* previous = nullptr;
    VMMBlock* next = nullptr;
};

namespace {

// In order of the last lock, the longest ago first.
struct BlockList {
    VMMBlock* first = nullptr;
    VMMBlock* last = nullptr;

    // The block mustn't be on a list: its old links are overwritten without a look.
    void append(VMMBlock* block) {
        block->previous = last;
        block->next = nullptr;
        (last ? last->next : first) = block;
        last = block;
    }
    void remove(VMMBlock* block) {
        (block->previous ? block->previous->next : first) = block->next;
        (block->next ? block->next->previous : last) = block->previous;
    }
};

}  // namespace

// Sizes are kept in 64 bits, so that differences such as budget less inMemory may go below zero
// without wrapping.
struct VMMContext {
    MMemContext context = nullptr;
    std::array<BlockList, kPriorities> lists;
    int64_t budget = kUnlimited;
    int64_t storageSpace = kUnlimited;
    char* folder = nullptr;
    int64_t inMemory = 0;
    int64_t inFiles = 0;
    VMMNotifyProc notify = nullptr;
    void* notifyUser = nullptr;
    // VMM_ReadWriteReset clears the first pair; the totals run on.
    uint32_t read = 0, written = 0;
    uint32_t totalRead = 0, totalWritten = 0;
};

namespace {

char* newFilePath(const VMMContext& vmm) {
    const uint32_t length = MSCsLen(vmm.folder);
    // Beyond the folder the name takes at most 31 bytes: 5 for "/vmm_", 10 for each number, 1
    // between them, 4 for ".tmp" and the terminator.
    auto* path = static_cast<char*>(MMemAlloc(vmm.context, length + 48));
    if (!path) return nullptr;
    const bool closed = length && vmm.folder[length - 1] == '/';
    MSSprintf(path, closed ? "%svmm_%u_%u.tmp" : "%s/vmm_%u_%u.tmp", vmm.folder, uint32_t(getpid()), nextFile++);
    return path;
}

Result writeFile(const char* path, const void* data, uint32_t bytes, uint32_t* written) {
    const MStreamHandle file = MStreamOpenFromFileS(path, kOpenEmpty);
    if (!file) return kOpenFailed;
    *written = MStreamWrite(file, data, bytes);
    // A close that fails counts as a failed write, even when all bytes were accepted before.
    const bool closed = MStreamClose(file) != 0;
    return closed && *written == bytes ? kOk : kWriteFailed;
}

Result readFile(const char* path, void* data, uint32_t bytes, uint32_t* read) {
    const MStreamHandle file = MStreamOpenFromFileS(path, kOpenToRead);
    if (!file) return kOpenFailed;
    *read = MStreamRead(file, data, bytes);
    MStreamClose(file);
    return *read == bytes ? kOk : kReadFailed;
}

// Saves nothing: the contents are lost unless the file holds them.
void dropMemory(VMMContext& vmm, VMMBlock& block) {
    if (!block.memory) return;
    MMemFree(vmm.context, block.memory);
    block.memory = nullptr;
    vmm.inMemory -= block.size;
}

// The path stays, so the block can be written to the same place again.
void dropFile(VMMContext& vmm, VMMBlock& block) {
    if (!block.inFile) return;
    MStreamFileDeleteS(block.path);
    block.inFile = false;
    vmm.inFiles -= block.size;
}

// The block must be off its list already. The file has to go before its path is freed.
void release(VMMContext& vmm, VMMBlock* block) {
    dropMemory(vmm, *block);
    dropFile(vmm, *block);
    MMemFree(vmm.context, block->path);
    destroyIn(vmm.context, block);
}

Result saveToFile(VMMContext& vmm, VMMBlock& block) {
    uint32_t written = 0;
    const Result result = writeFile(block.path, block.memory, block.size, &written);
    vmm.written += written;
    vmm.totalWritten += written;
    if (result != kOk) {
        // After a failed write part of a file may be left. When the file couldn't be opened there
        // is nothing of ours to delete, but the caller gets kWriteFailed either way.
        if (result == kWriteFailed) MStreamFileDeleteS(block.path);
        return kWriteFailed;
    }
    block.inFile = true;
    vmm.inFiles += block.size;
    return kOk;
}

// Brings inMemory down to target, lowest priority first. With 100 bytes in memory, a target of 60
// and unlocked blocks of 30 at priority 0, the oldest goes (70), then the next (40), and the loop
// ends.
Result evictOnce(VMMContext& vmm, int64_t target) {
    if (vmm.inMemory <= target) return kOk;
    if (!vmm.folder) return kNoMemory;
    uint32_t failure = kNoMemory;
    for (uint32_t priority = 0; priority < kPriorities; ++priority) {
        // Precious blocks are those of long standing: among them the newest goes first.
        const bool newestFirst = priority >= 3;
        const BlockList& list = vmm.lists[priority];
        for (VMMBlock* block = newestFirst ? list.last : list.first; block;
             block = newestFirst ? block->previous : block->next) {
            // Locked blocks are in use through a bare pointer, and those without a path have
            // nowhere to go.
            if (block->locked || !block->memory || !block->path) continue;
            if (!block->inFile) {
                const Result result = saveToFile(vmm, *block);
                // A later success sets this back to kNoMemory, so a write error is reported only
                // if the last attempt to save failed. One that fails doesn't stop the search.
                failure = result == kOk ? kNoMemory : result;
                if (result != kOk) continue;
            }
            dropMemory(vmm, *block);
            if (vmm.inMemory <= target) return kOk;
        }
    }
    return failure;
}

// When eviction alone falls short, the caller's procedure learns how many bytes are still missing.
// Its non-zero answer becomes the result; zero asks for a second pass, which can do better if
// blocks were unlocked or freed meanwhile. Write errors go straight back without asking.
Result evict(VMMContext& vmm, int64_t target) {
    const Result result = evictOnce(vmm, target);
    if (result != kNoMemory || !vmm.notify) return result;
    const uint32_t answer = vmm.notify(0, uint32_t(vmm.inMemory - target), vmm.notifyUser);
    return answer ? answer : evictOnce(vmm, target);
}

// Shared by VMM_Lock and VMM_Lock2, which differ only in readBack. A block that still has memory
// needs neither budget nor file.
Result lock(VMMHandle vmm, VMMBlock* block, void** memory, bool readBack) {
    if (!vmm || !block || !memory || block->priority >= kPriorities) return kBadArgument;
    BlockList& list = vmm->lists[block->priority];
    Result result = kOk;
    if (!block->memory) {
        // Others must shrink to the budget less this block: with a budget of 100, 90 in memory and
        // a block of 30, the target is 70.
        if (vmm->budget - vmm->inMemory < block->size) ZEL_TRY(evict(*vmm, vmm->budget - block->size));
        if (vmm->budget - vmm->inMemory < block->size) {
            result = kNoMemory;
        } else {
            auto* data = static_cast<uint8_t*>(MMemAlloc(vmm->context, block->size));
            if (!data) return kNoMemory;
            if (readBack && block->inFile) {
                uint32_t read = 0;
                const uint32_t failure = readFile(block->path, data, block->size, &read);
                vmm->read += read;
                vmm->totalRead += read;
                // Nothing has been recorded yet, so the block stays as it was, with its file, and
                // can be locked again later.
                if (failure) {
                    MMemFree(vmm->context, data);
                    return kReadFailed;
                }
            }
            // The file is kept and still counts as current, which spares a write if the block is
            // evicted unchanged.
            block->memory = data;
            vmm->inMemory += block->size;
        }
    }
    if (result == kOk) {
        // A flag and not a count: one VMM_Unlock undoes any number of locks.
        block->locked = true;
        *memory = block->memory;
    }
    // To the end of the list, which keeps it in order of the last lock.
    list.remove(block);
    list.append(block);
    return result;
}

// Whether files can be written there and read back.
Result probe(const VMMContext& vmm) {
    char* path = newFilePath(vmm);
    if (!path) return kNoMemory;
    constexpr std::string_view kText = "test";
    char back[kText.size()];
    uint32_t moved = 0;
    Result result = writeFile(path, kText.data(), kText.size(), &moved);
    if (result == kOk && readFile(path, back, kText.size(), &moved) != kOk) result = kReadFailed;
    if (result == kOk && std::string_view(back, kText.size()) != kText) result = kReadFailed;
    // Deleted after a failure as well, since part of the file may exist.
    MStreamFileDeleteS(path);
    MMemFree(vmm.context, path);
    return result;
}

}  // namespace

Result VMM_Create(MMemContext context, VMMHandle* vmm) {
    if (!vmm) return kBadArgument;
    *vmm = makeIn<VMMContext>(context);
    if (!*vmm) return kNoMemory;
    (*vmm)->context = context;
    return kOk;
}

// Locked blocks go too, so pointers from earlier locks end here. Files of evicted blocks are
// deleted with them.
void VMM_Destroy(VMMHandle vmm) {
    if (!vmm) return;
    for (BlockList& list : vmm->lists)
        while (VMMBlock* block = list.first) {
            list.remove(block);
            release(*vmm, block);
        }
    MMemFree(vmm->context, vmm->folder);
    destroyIn(vmm->context, vmm);
}

// Can succeed only once per manager. Blocks allocated earlier have no path and therefore stay in
// memory until they are freed.
Result VMM_SetStoragePath(VMMHandle vmm, const char* path) {
    if (!vmm || !path || !*path) return kBadArgument;
    if (vmm->folder) return kNotReady;
    const uint32_t length = MSCsLen(path);
    vmm->folder = static_cast<char*>(MMemAlloc(vmm->context, length + 1));
    if (!vmm->folder) return kNoMemory;
    MSCsCpy(vmm->folder, path);
    // newFilePath copes with a slash at the end but not with a backslash, so that one is cut off.
    if (path[length - 1] == '\\') vmm->folder[length - 1] = 0;
    // The probe writes into vmm->folder, so the folder is set first and taken back if the test
    // fails.
    const Result result = probe(*vmm);
    if (result != kOk) {
        MMemFree(vmm->context, vmm->folder);
        vmm->folder = nullptr;
    }
    return result;
}

// VMM_Alloc weighs this limit; files that exist already aren't touched.
Result VMM_SetStorageSpace(VMMHandle vmm, uint32_t bytes) {
    if (!vmm) return kBadArgument;
    vmm->storageSpace = bytes;
    return kOk;
}

// Tells whether a folder has been accepted, not whether a limit was set.
uint32_t VMM_IsSetStorageSpace(VMMHandle vmm) { return vmm && vmm->folder; }

Result VMM_SetMaxMem(VMMHandle vmm, uint32_t bytes) {
    if (!vmm) return kBadArgument;
    // Memory is brought down to the new budget before that budget is stored.
    if (vmm->budget != 0 && bytes < vmm->inMemory) ZEL_TRY(evict(*vmm, bytes));
    vmm->budget = bytes;
    return kOk;
}

Result VMM_SetNotify(VMMHandle vmm, VMMNotifyProc notify, void* user) {
    if (!vmm) return kBadArgument;
    vmm->notify = notify;
    vmm->notifyUser = user;
    return kOk;
}

// Takes no memory for the contents and writes no file; both wait for a lock and an eviction.
Result VMM_Alloc(VMMHandle vmm, uint32_t bytes, uint32_t priority, VMMBlockHandle* block) {
    if (!vmm || !bytes || !block) return kBadArgument;
    // A block above the budget could never be locked. The second test is the room left in memory
    // and files together: budget 100, storage 50, 80 in memory and 20 in files leave 50. Blocks
    // that were never locked aren't counted, and one that is in both places counts twice.
    if (bytes > vmm->budget || bytes > vmm->budget + vmm->storageSpace - vmm->inFiles - vmm->inMemory) return kNoMemory;
    if (priority >= kPriorities) return kBadArgument;
    VMMBlock* made = makeIn<VMMBlock>(vmm->context);
    if (!made) return kNoMemory;
    made->size = bytes;
    made->priority = priority;
    if (vmm->folder && !(made->path = newFilePath(*vmm))) {
        // The block isn't on a list yet, as release requires.
        release(*vmm, made);
        return kNoMemory;
    }
    vmm->lists[priority].append(made);
    *block = made;
    return kOk;
}

// Works on a locked block too; its handle and memory are gone afterwards.
Result VMM_Free(VMMHandle vmm, VMMBlockHandle block) {
    if (!vmm || !block || block->priority >= kPriorities) return kBadArgument;
    vmm->lists[block->priority].remove(block);
    release(*vmm, block);
    return kOk;
}

Result VMM_Lock(VMMHandle vmm, VMMBlockHandle block, void** memory) { return lock(vmm, block, memory, true); }

// For a block that will be overwritten in full: its old contents aren't read, yet its file still
// counts as current. Unlock it with modified set, or a later eviction drops the new contents in
// favour of that file.
Result VMM_Lock2(VMMHandle vmm, VMMBlockHandle block, void** memory) { return lock(vmm, block, memory, false); }

Result VMM_Unlock(VMMHandle vmm, VMMBlockHandle block, uint32_t modified) {
    if (!vmm || !block) return kBadArgument;
    // The file is out of date now, and the next eviction writes a new one. Without memory the file
    // is the only copy and must stay.
    if (modified && block->memory) dropFile(*vmm, *block);
    block->locked = false;
    return kOk;
}

Result VMM_SetPriority(VMMHandle vmm, VMMBlockHandle block, uint32_t priority) {
    if (!vmm || !block) return kBadArgument;
    if (priority == block->priority) return kOk;
    if (priority >= kPriorities || block->priority >= kPriorities) return kBadArgument;
    vmm->lists[block->priority].remove(block);
    block->priority = priority;
    // Joins the new list as if just locked: up to priority 2 that makes it the last to be evicted
    // there, from 3 on the first.
    vmm->lists[priority].append(block);
    return kOk;
}

Result VMM_GetInfo(VMMHandle vmm, VMMInfo* info) {
    if (!vmm || !info) return kBadArgument;
    // Not kept as a counter but added up from the lists at each call.
    int64_t locked = 0;
    for (const BlockList& list : vmm->lists)
        for (const VMMBlock* block = list.first; block; block = block->next)
            if (block->locked && block->memory) locked += block->size;
    *info = {uint32_t(vmm->budget), uint32_t(vmm->storageSpace), uint32_t(vmm->inMemory), uint32_t(vmm->inFiles),
             uint32_t(locked)};
    return kOk;
}

Result VMM_ReadWriteReset(VMMHandle vmm) {
    if (!vmm) return kBadArgument;
    vmm->read = vmm->written = 0;
    return kOk;
}

Result VMM_ReadWriteGetBytes(VMMHandle vmm, uint32_t* read, uint32_t* written) {
    if (!vmm) return kBadArgument;
    if (read) *read = vmm->read;
    if (written) *written = vmm->written;
    return kOk;
}

// Counts from VMM_Create on, failed transfers included as far as they got; the four bytes that
// test a folder aren't counted.
Result VMM_ReadWriteGetTotalBytes(VMMHandle vmm, uint32_t* read, uint32_t* written) {
    if (!vmm) return kBadArgument;
    if (read) *read = vmm->totalRead;
    if (written) *written = vmm->totalWritten;
    return kOk;
}

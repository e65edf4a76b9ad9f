#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Large blocks under a memory budget. A block has memory only from its first lock on; when the budget is exceeded,
// unlocked blocks go to files in the storage folder and come back when they are locked. A block's address may change
// from lock to lock. One thread at a time.

using VMMHandle = struct VMMContext*;
using VMMBlockHandle = struct VMMBlock*;

// Asked to free memory of the host's own: how many bytes are missing. 0 means try again; anything else is the answer.
using VMMNotifyProc = Result (*)(uint32_t reason, uint32_t missingBytes, void* user);

struct VMMInfo {
    uint32_t budget;
    uint32_t storageSpace;
    uint32_t bytesInMemory;
    uint32_t bytesInFiles;
    uint32_t bytesLocked;
};

extern "C" {

ZEL_EXPORT Result VMM_Create(MMemContext context, VMMHandle* vmm);
ZEL_EXPORT void VMM_Destroy(VMMHandle vmm);

// Only once. Without a folder nothing is swapped out, and what exceeds the budget fails with 4. Only blocks allocated
// afterwards can be swapped out.
ZEL_EXPORT Result VMM_SetStoragePath(VMMHandle vmm, const char* path);
ZEL_EXPORT Result VMM_SetStorageSpace(VMMHandle vmm, uint32_t bytes);
ZEL_EXPORT uint32_t VMM_IsSetStorageSpace(VMMHandle vmm);  // whether there is a storage PATH
ZEL_EXPORT Result VMM_SetMaxMem(VMMHandle vmm, uint32_t bytes);
ZEL_EXPORT Result VMM_SetNotify(VMMHandle vmm, VMMNotifyProc notify, void* user);

// Priorities 0 to 4; low ones are swapped out first.
ZEL_EXPORT Result VMM_Alloc(VMMHandle vmm, uint32_t bytes, uint32_t priority, VMMBlockHandle* block);
ZEL_EXPORT Result VMM_Free(VMMHandle vmm, VMMBlockHandle block);
ZEL_EXPORT Result VMM_Lock(VMMHandle vmm, VMMBlockHandle block, void** memory);
// Without reading swapped contents back, for a caller that overwrites the whole block and unlocks it as modified.
ZEL_EXPORT Result VMM_Lock2(VMMHandle vmm, VMMBlockHandle block, void** memory);
ZEL_EXPORT Result VMM_Unlock(VMMHandle vmm, VMMBlockHandle block, uint32_t modified);
ZEL_EXPORT Result VMM_SetPriority(VMMHandle vmm, VMMBlockHandle block, uint32_t priority);

ZEL_EXPORT Result VMM_GetInfo(VMMHandle vmm, VMMInfo* info);
ZEL_EXPORT Result VMM_ReadWriteReset(VMMHandle vmm);
ZEL_EXPORT Result VMM_ReadWriteGetBytes(VMMHandle vmm, uint32_t* read, uint32_t* written);
ZEL_EXPORT Result VMM_ReadWriteGetTotalBytes(VMMHandle vmm, uint32_t* read, uint32_t* written);

}  // extern "C"

// The memory manager of one codec: a memory context under another name. The fast memory that its interface speaks of
// exists on no phone that this runs on.

using MMgrHandle = struct MMgrRecord*;

extern "C" {

ZEL_EXPORT Result MMgrInit(MMemContext context, MMgrHandle* manager);
ZEL_EXPORT Result MMgrUninit(MMgrHandle manager);
ZEL_EXPORT void* MMgrAlloc(MMgrHandle manager, int32_t bytes);
ZEL_EXPORT void* MMgrAllocFast(MMgrHandle manager, int32_t bytes);
ZEL_EXPORT void MMgrFree(MMgrHandle manager, void* block);
ZEL_EXPORT Result MMgrGetMemContext(MMgrHandle manager, MMemContext* context);
ZEL_EXPORT Result MMgrSetIramMgr(MMgrHandle manager, void* fastMemory);
ZEL_EXPORT Result MMgrGetIramMgr(MMgrHandle manager, void** fastMemory);

}  // extern "C"

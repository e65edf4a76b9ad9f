/*
 * Wraps a memory context in a handle, so that callers allocate and free through the handle alone.
 * The record lives in the context that it names, and it keeps no list of the blocks it hands out.
 */
#include "imagelib/components/block.h"
#include "imagelib/components/virtual_memory.h"
#include "platform/platform.h"

struct MMgrRecord {
    MMemContext context = nullptr;
};

Result MMgrInit(MMemContext context, MMgrHandle* manager) {
    if (!manager) return kBadArgument;
    *manager = makeIn<MMgrRecord>(context);
    if (!*manager) return kNoMemory;
    (*manager)->context = context;
    return kOk;
}

Result MMgrUninit(MMgrHandle manager) {
    // The context has to be read out of the record before the record goes.
    if (manager) destroyIn(manager->context, manager);
    return kOk;
}

// Sizes of 0 and below answer null before the cast to size_t, which would turn -1 into a huge
// request.
void* MMgrAlloc(MMgrHandle manager, int32_t bytes) {
    return manager && bytes > 0 ? MMemAlloc(manager->context, size_t(bytes)) : nullptr;
}

void* MMgrAllocFast(MMgrHandle manager, int32_t bytes) { return MMgrAlloc(manager, bytes); }

void MMgrFree(MMgrHandle manager, void* block) {
    if (manager) MMemFree(manager->context, block);
}

Result MMgrGetMemContext(MMgrHandle manager, MMemContext* context) {
    if (!context) return kBadArgument;
    *context = manager ? manager->context : nullptr;
    return manager ? kOk : kBadArgument;
}

// The pointer is dropped; MMgrGetIramMgr answers null with kOk for a valid manager.
Result MMgrSetIramMgr(MMgrHandle manager, void*) { return manager ? kOk : kBadArgument; }

Result MMgrGetIramMgr(MMgrHandle manager, void** fastMemory) {
    if (!fastMemory) return kBadArgument;
    *fastMemory = nullptr;
    return manager ? kOk : kBadArgument;
}

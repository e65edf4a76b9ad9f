#pragma once

// The detector owns no memory: all of it comes from the caller's memory manager. Working images are carved out of one
// region. Nothing here locks; one thread at a time.

#include <cstddef>
#include <cstdint>

#include "platform/types.h"

// 32-byte aligned, or null. Sizes beyond 1 GB are refused.
void* gvrt_zfAlloc(size_t size, MMemContext memory);
// Clears the pointer. Ignores null, and blocks that cannot be from gvrt_zfAlloc.
void gvrt_zfFree(void** block, MMemContext memory);

template <class Thing>
void gvrt_zfFree(Thing** block, MMemContext memory) {
    void* untyped = block ? *block : nullptr;
    gvrt_zfFree(&untyped, memory);
    if (block) *block = static_cast<Thing*>(untyped);
}

// The region follows the record, so its alignment is that of the region's blocks, on 32-bit processors too.
struct alignas(8) ZFMemManager {
    uint8_t* base;
    MMemContext memory;
    size_t used;
    size_t capacity;
    void* outside;  // blocks that no longer fitted, each with a link to the next one in front
};

ZFMemManager* gvrt_zfCreateMemManager(size_t capacity, MMemContext memory);
// 8-byte aligned. What doesn't fit the region comes from the caller's memory.
void* gvrt_zfAllocMem(size_t size, ZFMemManager* manager);
void gvrt_zfRewindMemManager(ZFMemManager* manager);
void gvrt_zfDestroyMemManager(ZFMemManager** manager);

/*
 * Serves memory requests from one of two heaps: the system's when the context is null, or the one
 * inside a caller's block when it is not. Blocks come back aligned to 16 bytes either way, and a
 * request for 0 bytes still yields a block, so null means failure. The plain byte functions below
 * add null checks to their standard counterparts. A block must be resized and freed with the
 * context it came from, because the two heaps keep different data before it.
 */
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "platform/memory_manager.h"
#include "platform/platform.h"

namespace {

constexpr size_t kAlignment = 16;

// Where the system aligns to 8 bytes only, each block lies 8 or 16 bytes into a larger one, and the byte before it
// says how far. So the system's own resizing and its cleared pages still serve us.
constexpr bool kSystemAligns = alignof(std::max_align_t) >= kAlignment;

uint8_t* align(void* raw) {
    if (!raw) return nullptr;
    // Never 0, so there is room for the byte before the block: an address ending in 8 gives 8, one
    // ending in 0 gives 16.
    const size_t offset = kAlignment - (reinterpret_cast<uintptr_t>(raw) & (kAlignment - 1));
    uint8_t* block = static_cast<uint8_t*>(raw) + offset;
    block[-1] = static_cast<uint8_t>(offset);
    return block;
}

uint8_t* rawOf(void* block) {
    uint8_t* bytes = static_cast<uint8_t*>(block);
    return bytes - bytes[-1];
}

void* heapAlloc(size_t bytes) {
    // malloc(0) may answer null, which callers would take for a failure.
    if constexpr (kSystemAligns) return std::malloc(std::max<size_t>(bytes, 1));
    return bytes > SIZE_MAX / 2 ? nullptr : align(std::malloc(bytes + kAlignment));
}

void* heapAllocZero(size_t bytes) {
    if constexpr (kSystemAligns) return std::calloc(std::max<size_t>(bytes, 1), 1);
    return bytes > SIZE_MAX / 2 ? nullptr : align(std::calloc(bytes + kAlignment, 1));
}

void* heapRealloc(void* block, size_t bytes) {
    // At least 1 here too, since a resize to 0 may free the block.
    if constexpr (kSystemAligns) return std::realloc(block, std::max<size_t>(bytes, 1));
    if (bytes > SIZE_MAX / 2) return nullptr;
    uint8_t* raw = rawOf(block);
    const size_t oldOffset = static_cast<uint8_t*>(block) - raw;
    uint8_t* moved = static_cast<uint8_t*>(std::realloc(raw, bytes + kAlignment));
    if (!moved) return nullptr;
    const size_t offset = kAlignment - (reinterpret_cast<uintptr_t>(moved) & (kAlignment - 1));
    // realloc kept the content at its old distance from the start. It must be shifted before
    // align() writes its byte: going from 8 to 16, that byte is moved[15], which still holds
    // content.
    if (offset != oldOffset) std::memmove(moved + offset, moved + oldOffset, bytes);
    return align(moved);
}

void heapFree(void* block) {
    if constexpr (kSystemAligns)
        std::free(block);
    else if (block)
        std::free(rawOf(block));
}

}  // namespace

void* MMemAlloc(MMemContext context, size_t bytes) { return context ? managerAlloc(context, bytes) : heapAlloc(bytes); }

void MMemFree(MMemContext context, void* block) {
    if (!block) return;
    if (context)
        managerFree(context, block);
    else
        heapFree(block);
}

void* MMemRealloc(MMemContext context, void* block, size_t bytes) {
    if (!block) return MMemAlloc(context, bytes);
    return context ? managerRealloc(context, block, bytes) : heapRealloc(block, bytes);
}

void* MMemAllocZero(MMemContext context, size_t bytes) {
    if (!context) return heapAllocZero(bytes);
    void* block = managerAlloc(context, bytes);
    // Chunks are reused without being cleared, unlike what calloc hands out.
    if (block) std::memset(block, 0, bytes);
    return block;
}

void* MMemSet(void* block, int32_t byte, size_t bytes) {
    if (block) std::memset(block, byte, bytes);
    return block;
}

void* MMemCpy(void* destination, const void* source, size_t bytes) {
    if (destination && source && destination != source) std::memcpy(destination, source, bytes);
    return destination;
}

void* MMemMove(void* destination, const void* source, size_t bytes) {
    if (destination && source) std::memmove(destination, source, bytes);
    return destination;
}

int32_t MMemCmp(const void* a, const void* b, size_t bytes) {
    if (bytes == 0) return 0;
    // Null sorts before a real block, and two nulls are equal.
    if (!a || !b) return (a != nullptr) - (b != nullptr);
    const int order = std::memcmp(a, b, bytes);
    return (order > 0) - (order < 0);
}

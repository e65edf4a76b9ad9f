/*
 * Runs a first-fit heap inside a block that the caller provides. MMemMgrCreate lays out the
 * record, one big free chunk and the closing chunk; from then on allocation takes a chunk off the
 * free list and trims it, and freeing joins it with its free neighbours and puts it back. No two
 * free chunks ever lie side by side, which is why looking one chunk each way is enough. The record
 * and the headers are changed without a lock, so calls on one manager must not overlap in time.
 */
#include "platform/memory_manager.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <new>

#include "platform/platform.h"

// The caller's block is one row of chunks, each with a header before its bytes, so that a freed chunk finds both
// neighbours at once and joins them. Free chunks are linked through their own unused bytes. A used chunk without
// bytes closes the row.

namespace {

constexpr size_t kAlignment = 16;

constexpr size_t roundUp(size_t bytes) { return (bytes + kAlignment - 1) & ~(kAlignment - 1); }

struct alignas(kAlignment) Chunk {
    // Sizes are multiples of 16, which leaves the lowest bit free for the flag: 48 bytes in use
    // are stored as 49.
    size_t sizeAndUse;    // bytes behind this header, a multiple of 16; bit 0: in use
    size_t previousSize;  // of the chunk before; 0 for the first

    size_t size() const { return sizeAndUse & ~size_t{1}; }
    bool used() const { return sizeAndUse & 1; }
    void set(size_t size, bool use) { sizeAndUse = size | (use ? 1 : 0); }

    uint8_t* bytes() { return reinterpret_cast<uint8_t*>(this + 1); }
    Chunk* next() { return reinterpret_cast<Chunk*>(bytes() + size()); }
    // Steps back over the bytes of the chunk before, then over its header. Whoever changes a
    // chunk's size must therefore update previousSize in the one after it.
    Chunk* previous() {
        return previousSize ? reinterpret_cast<Chunk*>(reinterpret_cast<uint8_t*>(this) - previousSize) - 1 : nullptr;
    }

    static Chunk* of(void* bytes) { return static_cast<Chunk*>(bytes) - 1; }
};

struct FreeLinks {
    Chunk* before;
    Chunk* after;
};
// The smallest chunk has 16 bytes, and the links must fit into it once it is free.
static_assert(sizeof(FreeLinks) <= kAlignment);

FreeLinks& linksOf(Chunk* chunk) { return *reinterpret_cast<FreeLinks*>(chunk->bytes()); }

}  // namespace

struct alignas(kAlignment) MMemContextRecord {
    Chunk* firstFree;

    void link(Chunk* chunk) {
        // New chunks go to the front, so the list is in order of release, not of address.
        new (chunk->bytes()) FreeLinks{nullptr, firstFree};
        if (firstFree) linksOf(firstFree).before = chunk;
        firstFree = chunk;
    }

    void unlink(Chunk* chunk) {
        const FreeLinks links = linksOf(chunk);
        (links.before ? linksOf(links.before).after : firstFree) = links.after;
        if (links.after) linksOf(links.after).before = links.before;
    }

    // Keeps `size` bytes of a chunk that is in use and frees the rest, when a chunk fits into it.
    void trim(Chunk* chunk, size_t size) {
        const size_t rest = chunk->size() - size;
        // A rest of 16 bytes would hold a header and nothing else, so it stays with the chunk.
        // From 32 on it becomes a chunk of its own.
        if (rest < sizeof(Chunk) + kAlignment) return;
        // Still marked as used, or release() would join the tail to it again.
        chunk->set(size, true);
        Chunk* tail = new (chunk->next()) Chunk{0, size};
        tail->set(rest - sizeof(Chunk), true);
        tail->next()->previousSize = tail->size();
        release(tail);
    }

    void release(Chunk* chunk) {
        Chunk* next = chunk->next();
        // The closing chunk counts as used, so this never runs past the end of the row.
        if (!next->used()) {
            unlink(next);
            chunk->set(chunk->size() + sizeof(Chunk) + next->size(), true);
        }
        Chunk* previous = chunk->previous();
        if (previous && !previous->used()) {
            // The merged chunk starts at the previous header, and its size changes. It leaves the
            // list here and is linked anew below.
            unlink(previous);
            previous->set(previous->size() + sizeof(Chunk) + chunk->size(), true);
            chunk = previous;
        }
        chunk->set(chunk->size(), false);
        chunk->next()->previousSize = chunk->size();
        link(chunk);
    }
};

MMemContext MMemMgrCreate(void* block, size_t bytes) {
    if (!block) return nullptr;
    // The distance to the next multiple of 16: an address ending in 1 skips 15 bytes, an aligned
    // one none.
    const size_t skipped = -reinterpret_cast<uintptr_t>(block) & (kAlignment - 1);
    constexpr size_t kOverhead = sizeof(MMemContextRecord) + 2 * sizeof(Chunk);
    // Room for the record, two headers and one smallest chunk: 64 bytes when the start is aligned.
    if (bytes < skipped + kOverhead + kAlignment) return nullptr;
    const size_t size = (bytes - skipped - kOverhead) & ~(kAlignment - 1);

    auto* manager = new (static_cast<uint8_t*>(block) + skipped) MMemContextRecord{nullptr};
    Chunk* whole = new (manager + 1) Chunk{0, 0};
    whole->set(size, false);
    Chunk* end = new (whole->next()) Chunk{0, size};
    end->set(0, true);
    manager->link(whole);
    return manager;
}

void MMemMgrDestroy(MMemContext context) {
    // The memory stays the caller's. With an empty list, later allocations answer null.
    if (context) context->firstFree = nullptr;
}

void* managerAlloc(MMemContext manager, size_t bytes) {
    // Keeps the rounding here, and the sums with header sizes, from wrapping round to a small
    // number.
    if (bytes > SIZE_MAX / 2) return nullptr;
    // 0 and 1 byte both take 16, and 17 take 32.
    const size_t size = std::max(roundUp(bytes), kAlignment);
    for (Chunk* chunk = manager->firstFree; chunk; chunk = linksOf(chunk).after) {
        if (chunk->size() < size) continue;
        manager->unlink(chunk);
        chunk->set(chunk->size(), true);
        manager->trim(chunk, size);
        return chunk->bytes();
    }
    return nullptr;
}

void* managerRealloc(MMemContext manager, void* block, size_t bytes) {
    if (bytes > SIZE_MAX / 2) return nullptr;
    const size_t size = std::max(roundUp(bytes), kAlignment);
    Chunk* chunk = Chunk::of(block);
    const size_t oldSize = chunk->size();

    Chunk* next = chunk->next();
    // Growing in place: a chunk of 32 with a free one of 64 behind it offers 32 + 16 + 64 = 112.
    // If 80 are wanted, trim() then gives back a chunk of 16.
    if (oldSize < size && !next->used() && oldSize + sizeof(Chunk) + next->size() >= size) {
        manager->unlink(next);
        chunk->set(oldSize + sizeof(Chunk) + next->size(), true);
        chunk->next()->previousSize = chunk->size();
    }
    if (chunk->size() >= size) {
        manager->trim(chunk, size);
        return block;
    }

    void* moved = managerAlloc(manager, bytes);
    if (!moved) return nullptr;
    // Only a growing block gets here, so the whole old chunk fits into the new one. It is freed
    // after the copy, and stays valid if there is no room.
    std::memcpy(moved, block, oldSize);
    managerFree(manager, block);
    return moved;
}

void managerFree(MMemContext manager, void* block) { manager->release(Chunk::of(block)); }

#include "facedetect/memory.h"

#include <cstring>
#include <new>

#include "platform/platform.h"

namespace {

constexpr size_t kLargest = 0x40000000, kAlignment = 32, kInRegion = 8;
// Room for a link before a block outside the region, without spoiling its alignment.
constexpr size_t kLinkRoom = kAlignment;

}  // namespace

void* gvrt_zfAlloc(size_t size, MMemContext memory) {
    if (size > kLargest) return nullptr;
    void* raw = MMemAlloc(memory, size + 8 + (size < 4096 ? 32 : 64));
    if (!raw) return nullptr;
    const auto block = reinterpret_cast<uint8_t*>((reinterpret_cast<uintptr_t>(raw) + 40) & ~uintptr_t{kAlignment - 1});
    std::memcpy(block - sizeof raw, &raw, sizeof raw);
    return block;
}

void gvrt_zfFree(void** block, MMemContext memory) {
    if (!block || !*block || reinterpret_cast<uintptr_t>(*block) % kAlignment) return;
    void* raw;
    std::memcpy(&raw, static_cast<uint8_t*>(*block) - sizeof raw, sizeof raw);
    *block = nullptr;
    MMemFree(memory, raw);
}

ZFMemManager* gvrt_zfCreateMemManager(size_t capacity, MMemContext memory) {
    if (capacity < 1 || capacity > kLargest) return nullptr;
    void* block = MMemAlloc(memory, sizeof(ZFMemManager) + capacity);
    if (!block) return nullptr;
    return new (block) ZFMemManager{static_cast<uint8_t*>(block) + sizeof(ZFMemManager), memory, 0, capacity, nullptr};
}

void* gvrt_zfAllocMem(size_t size, ZFMemManager* manager) {
    if (size > kLargest) return nullptr;
    const size_t rounded = (size + kInRegion - 1) & ~(kInRegion - 1);
    if (manager->capacity - manager->used >= rounded) {
        void* block = manager->base + manager->used;
        manager->used += rounded;
        return block;
    }
    auto* block = static_cast<uint8_t*>(gvrt_zfAlloc(size + kLinkRoom, manager->memory));
    if (!block) return nullptr;
    std::memcpy(block, &manager->outside, sizeof manager->outside);
    manager->outside = block;
    return block + kLinkRoom;
}

void gvrt_zfRewindMemManager(ZFMemManager* manager) { manager->used = 0; }

void gvrt_zfDestroyMemManager(ZFMemManager** manager) {
    if (!manager || !*manager) return;
    const MMemContext memory = (*manager)->memory;
    for (void* block = (*manager)->outside; block;) {
        void* next;
        std::memcpy(&next, block, sizeof next);
        gvrt_zfFree(&block, memory);
        block = next;
    }
    MMemFree(memory, *manager);
    *manager = nullptr;
}

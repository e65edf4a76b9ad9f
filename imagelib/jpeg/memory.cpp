/*
 * Hands out zeroed, aligned blocks from the caller's allocator while a slot is free and it
 * answers, else from the platform. The raw pointer is kept right before each block; release reads
 * it there and looks for it in the slots to learn who must take it back.
 */
#include "imagelib/jpeg/memory.h"

#include "platform/platform.h"

namespace jpeg {

namespace {
constexpr size_t kAlignment = 64;
}

void* Memory::allocate(size_t bytes) {
    if (bytes > SIZE_MAX - 2 * kAlignment) return nullptr;
    const size_t room = bytes + kAlignment + sizeof(void*);
    void* raw = nullptr;
    if (m_allocate) {
        for (void*& slot : m_slots) {
            if (slot) continue;
            raw = slot = m_allocate(room, m_user);
            break;
        }
    }
    if (!raw) raw = MMemAlloc(nullptr, room);
    if (!raw) return nullptr;
    // Leaves room for the raw pointer, then rounds up: with 8-byte pointers, raw 0x1010 gives
    // start 0x1018 and block 0x1040.
    const uintptr_t start = reinterpret_cast<uintptr_t>(raw) + sizeof(void*);
    void* block = reinterpret_cast<void*>((start + kAlignment - 1) & ~(kAlignment - 1));
    std::memcpy(static_cast<char*>(block) - sizeof(void*), &raw, sizeof(void*));
    std::memset(block, 0, bytes);
    return block;
}

void Memory::release(void* block) {
    if (!block) return;
    void* raw;
    std::memcpy(&raw, static_cast<char*>(block) - sizeof(void*), sizeof(void*));
    if (m_release) {
        for (void*& slot : m_slots) {
            if (slot != raw) continue;
            slot = nullptr;
            m_release(raw, m_user);
            return;
        }
    }
    MMemFree(nullptr, raw);
}

}  // namespace jpeg

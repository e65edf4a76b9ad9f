/*
 * Serves small blocks from shared memory under one lock and passes the rest to the platform.
 * Requests of up to 16 bytes try a slab of equal slots first; those that find none there, like the
 * others below 512 bytes, go to a page of mixed blocks. Freeing and resizing find a block's owner
 * by comparing addresses. Slabs and pages are allocated at the first use and returned when their
 * last block comes back.
 */
#include "imaging/vector/memory.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <mutex>

#include "platform/platform.h"

namespace {

constexpr int32_t kPageBytes = 4096;
constexpr int kPages = 25;
constexpr size_t kLarge = 512;

bool contains(const uint8_t* base, size_t bytes, const void* block) {
    const auto at = reinterpret_cast<uintptr_t>(block), start = reinterpret_cast<uintptr_t>(base);
    return base && at >= start && at - start < bytes;
}

// 512 slots of one size. The memory lives from the first slot taken to the last one given back.
template <size_t SlotBytes>
class Slab {
public:
    void* take() {
        if (!m_base) {
            m_base = static_cast<uint8_t*>(MMemAlloc(nullptr, kSlots * SlotBytes));
            if (!m_base) return nullptr;
            std::fill(std::begin(m_taken), std::end(m_taken), 0);
        }
        for (int word = 0; word < kSlots / 32; ++word) {
            if (m_taken[word] == UINT32_MAX) continue;
            // The lowest clear bit is the first free slot: a word ending in 0111 gives bit 3,
            // which in word 2 is slot 67.
            const int bit = std::countr_one(m_taken[word]);
            m_taken[word] |= 1u << bit;
            ++m_used;
            return m_base + (32 * word + bit) * SlotBytes;
        }
        return nullptr;
    }
    bool owns(const void* block) const { return contains(m_base, kSlots * SlotBytes, block); }
    void giveBack(void* block) {
        const size_t slot = (static_cast<uint8_t*>(block) - m_base) / SlotBytes;
        m_taken[slot / 32] &= ~(1u << slot % 32);
        if (--m_used > 0) return;
        MMemFree(nullptr, m_base);
        m_base = nullptr;
    }

private:
    static constexpr int kSlots = 512;
    uint8_t* m_base = nullptr;
    uint32_t m_taken[kSlots / 32] = {};
    int m_used = 0;
};

// Blocks of mixed sizes, one behind the other, each with a header. The last header has no block.
class Page {
public:
    bool isOpen() const { return m_base; }
    int32_t largest() const { return m_largest; }
    bool owns(const void* block) const { return contains(m_base, kPageBytes, block); }
    static int32_t sizeOf(const void* block) { return (static_cast<const Header*>(block) - 1)->bytes; }

    bool open() {
        m_base = static_cast<uint8_t*>(MMemAlloc(nullptr, kPageBytes));
        if (!m_base) return false;
        *first() = {kEmpty, false};
        *next(first()) = {kEnd, false};
        m_largest = kEmpty;
        return true;
    }
    // The first free block that is large enough; there is one.
    void* take(int32_t bytes) {
        // Block sizes are multiples of 16, so a block that holds the bytes asked for also holds
        // the rounded size: 20 becomes 32.
        const int32_t needed = (bytes + kGrain - 1) / kGrain * kGrain;
        Header* block = first();
        while (block->used || block->bytes < needed) block = next(block);
        // What is left must also pay for a header of its own. Taking 32 bytes from a fresh page
        // leaves 4064 - 32 - 16 = 4016. A rest below 32 stays in the block, and sizeOf then
        // reports more than was asked for.
        const int32_t rest = block->bytes - needed - kGrain;
        if (rest >= kSmallestRest) {
            block->bytes = needed;
            *next(block) = {rest, false};
        }
        block->used = true;
        measure();
        return block + 1;
    }
    void giveBack(void* given) {
        Header* before = nullptr;
        Header* block = first();
        while (block + 1 != given) before = block, block = next(block);
        block->used = false;
        // Merging the block behind first lets the one before take in both. Two free blocks thus
        // never lie side by side, and an unused page is again one block of kEmpty bytes, which is
        // the test for returning it.
        if (Header* after = next(block); after->bytes != kEnd && !after->used) block->bytes += after->bytes + kGrain;
        if (before && !before->used) before->bytes += block->bytes + kGrain;
        measure();
        if (m_largest < kEmpty) return;
        MMemFree(nullptr, m_base);
        m_base = nullptr;
        // Keeps a closed page from being chosen, as each request asks for at least 1 byte.
        m_largest = 0;
    }

private:
    struct alignas(16) Header {
        int32_t bytes;
        bool used;
    };
    static constexpr int32_t kGrain = sizeof(Header), kSmallestRest = 32, kEnd = -1;
    static constexpr int32_t kEmpty = kPageBytes - 2 * kGrain;

    Header* first() const { return reinterpret_cast<Header*>(m_base); }
    static Header* next(Header* block) { return block + 1 + block->bytes / kGrain; }
    void measure() {
        m_largest = 0;
        for (Header* block = first(); block->bytes != kEnd; block = next(block))
            if (!block->used) m_largest = std::max(m_largest, block->bytes);
    }

    uint8_t* m_base = nullptr;
    int32_t m_largest = 0;
};

std::mutex g_lock;  // for all below
Slab<8> g_slab8;
Slab<16> g_slab16;
Page g_pages[kPages];

void* take(size_t bytes) {
    void* slot = bytes <= 8 ? g_slab8.take() : bytes <= 16 ? g_slab16.take() : nullptr;
    if (slot) return slot;
    if (bytes >= kLarge) return MMemAlloc(nullptr, bytes);

    const int32_t wanted = std::max(static_cast<int32_t>(bytes), 1);
    for (Page& page : g_pages)
        if (page.largest() >= wanted) return page.take(wanted);
    // A new page is opened only when no open one has room. With all 25 open and too full, the
    // platform serves the request.
    for (Page& page : g_pages)
        if (!page.isOpen()) return page.open() ? page.take(wanted) : nullptr;
    return MMemAlloc(nullptr, bytes);
}

void giveBack(void* block) {
    if (g_slab8.owns(block)) return g_slab8.giveBack(block);
    if (g_slab16.owns(block)) return g_slab16.giveBack(block);
    for (Page& page : g_pages)
        if (page.owns(block)) return page.giveBack(block);
    MMemFree(nullptr, block);
}

// 0: the platform's.
size_t sizeOf(const void* block) {
    if (g_slab8.owns(block)) return 8;
    if (g_slab16.owns(block)) return 16;
    for (const Page& page : g_pages)
        if (page.owns(block)) return Page::sizeOf(block);
    return 0;
}

}  // namespace

void* yglMalloc(size_t bytes) {
    const std::lock_guard lock(g_lock);
    return take(bytes);
}

void yglFree(void* block) {
    if (!block) return;
    const std::lock_guard lock(g_lock);
    giveBack(block);
}

void* yglReAlloc(void* block, size_t bytes) {
    const std::lock_guard lock(g_lock);
    if (!block) return take(bytes);
    const size_t old = sizeOf(block);
    // A block of the platform stays there, even when it shrinks to a small size.
    if (old == 0) return MMemRealloc(nullptr, block, bytes);
    // The unlocked take and giveBack are used because the mutex is already held and can't be
    // locked twice. The old block goes back only after the copy, and stays valid when there is no
    // memory.
    void* moved = take(bytes);
    if (!moved) return nullptr;
    MMemCpy(moved, block, std::min(old, bytes));
    giveBack(block);
    return moved;
}

/*
 * Stands in for the C library's allocation functions, passes each call on to it and keeps the
 * bytes held now and the most held at once. New blocks are added in counted(); free() and
 * realloc() subtract by the same measure, so the sums balance.
 */
#pragma once

// Counts what a program has allocated, its shared libraries included. For one source of it only.

#include <malloc.h>

#include <atomic>
#include <cerrno>
#include <cstddef>

inline std::atomic<size_t> g_allocated = 0, g_mostAllocated = 0;

// Asks the block itself, as free() gets no size. The extra size_t is for the allocator's header.
inline size_t bytesOf(void* block) { return block ? malloc_usable_size(block) + sizeof(size_t) : 0; }

inline void* counted(void* block) {
    const size_t now = g_allocated += bytesOf(block);
    // A failed exchange loads the newer maximum into most, and the loop checks again.
    for (size_t most = g_mostAllocated; most < now && !g_mostAllocated.compare_exchange_weak(most, now);) continue;
    return block;
}

// The C library lets a program replace these, and has its own under other names.
#pragma GCC visibility push(default)
extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* __libc_memalign(size_t alignment, size_t size);
void __libc_free(void* block);

void* malloc(size_t size) noexcept { return counted(__libc_malloc(size)); }
void* calloc(size_t count, size_t size) noexcept { return counted(__libc_calloc(count, size)); }
void* memalign(size_t alignment, size_t size) noexcept { return counted(__libc_memalign(alignment, size)); }
void* aligned_alloc(size_t alignment, size_t size) noexcept { return memalign(alignment, size); }
int posix_memalign(void** block, size_t alignment, size_t size) noexcept {
    *block = memalign(alignment, size);
    return *block ? 0 : ENOMEM;
}
void* realloc(void* block, size_t size) noexcept {
    // Read beforehand, as the block may be gone afterwards.
    const size_t before = bytesOf(block);
    void* const moved = __libc_realloc(block, size);
    // A failed realloc() leaves the old block alive, and counted.
    if (moved || size == 0) g_allocated -= before;
    return counted(moved);
}
void free(void* block) noexcept {
    g_allocated -= bytesOf(block);
    __libc_free(block);
}
}
#pragma GCC visibility pop

#pragma once

// The numbers that counter.cpp shares with the program under the emulator, in a file that both map: all instructions,
// then those of each function.

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

inline constexpr size_t kCounters = 1 << 16;

// Null without such a file.
inline uint64_t* mapCounters(int file) {
    void* const pages = mmap(nullptr, kCounters * sizeof(uint64_t), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    return pages == MAP_FAILED ? nullptr : static_cast<uint64_t*>(pages);
}

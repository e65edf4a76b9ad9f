#include <cstdint>
#include <new>

#include "platform/platform.h"

#ifdef __arm__
#include <sys/mman.h>
#endif

struct MCodeRecord {
    void* block;
    size_t bytes;
};

#ifdef __arm__

namespace {

void* mapPages(size_t bytes) {
    void* block = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED) return nullptr;
    // Jumps into the last 64 KB go to the kernel's helpers. A kernel never maps anything else there, but emulators do.
    constexpr uintptr_t kHelpers = 0xffff0000;
    if (reinterpret_cast<uintptr_t>(block) + bytes - 1 < kHelpers) return block;
    void* const lower = mapPages(bytes);
    munmap(block, bytes);
    return lower;
}

// Some systems never let written memory run. Callers don't look at the answer of MCodeUnlock, so this must be known
// before anybody relies on generated code.
bool systemRunsWrittenCode() {
    static const bool allowed = [] {
        constexpr size_t kProbe = 4096;
        void* page = mapPages(kProbe);
        if (!page) return false;
        *static_cast<volatile uint32_t*>(page) = 0;
        const bool executable = mprotect(page, kProbe, PROT_READ | PROT_EXEC) == 0;
        munmap(page, kProbe);
        return executable;
    }();
    return allowed;
}

void* allocCode(size_t bytes) { return systemRunsWrittenCode() ? mapPages(bytes) : nullptr; }
void freeCode(const MCodeRecord& code) { munmap(code.block, code.bytes); }

bool makeWritable(const MCodeRecord& code) { return mprotect(code.block, code.bytes, PROT_READ | PROT_WRITE) == 0; }

bool makeExecutable(const MCodeRecord& code, size_t written) {
    char* begin = static_cast<char*>(code.block);
    if (mprotect(begin, code.bytes, PROT_READ | PROT_EXEC) != 0) return false;
    __builtin___clear_cache(begin, begin + written);
    return true;
}

}  // namespace

#else

namespace {

// Generated code is ARM code. Elsewhere its words can be written and looked at, never run.
void* allocCode(size_t bytes) { return MMemAllocZero(nullptr, bytes); }
void freeCode(const MCodeRecord& code) { MMemFree(nullptr, code.block); }
bool makeWritable(const MCodeRecord&) { return true; }
bool makeExecutable(const MCodeRecord&, size_t) { return true; }

}  // namespace

#endif

MCodeHandle MCodeAlloc(size_t bytes) {
    if (bytes == 0) return nullptr;
    void* block = allocCode(bytes);
    if (!block) return nullptr;
    auto* code = new (std::nothrow) MCodeRecord{block, bytes};
    if (!code) freeCode({block, bytes});
    return code;
}

// Memory comes aligned, so bit 0 of the address is clear: the processor would run an odd address as Thumb code.
void* MCodeLock(MCodeHandle code, size_t bytes) {
    if (!code || bytes > code->bytes || !makeWritable(*code)) return nullptr;
    return code->block;
}

int32_t MCodeUnlock(MCodeHandle code, size_t bytes) {
    if (!code || bytes > code->bytes) return 0;
    return makeExecutable(*code, bytes);
}

void MCodeFree(MCodeHandle code) {
    if (!code) return;
    freeCode(*code);
    delete code;
}

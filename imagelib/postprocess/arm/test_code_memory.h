#pragma once

#include <dlfcn.h>

#include "imagelib/postprocess/arm/code_block.h"

// Memory for code that fails when a test wants it to. A program's own versions of the platform's calls come first, so
// one of its files may include this.

namespace {

enum class Fails { Nothing, Alloc, Lock, Unlock };
Fails fails = Fails::Nothing;
int failsAfter = 0;  // calls that still succeed
int blocks = 0;      // that live

bool failsNow(Fails call) { return fails == call && failsAfter-- <= 0; }

template <class Function>
Function* platform(const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

MCodeHandle MCodeAlloc(size_t bytes) {
    if (failsNow(Fails::Alloc)) return nullptr;
    ++blocks;
    return platform<decltype(MCodeAlloc)>("MCodeAlloc")(bytes);
}
void* MCodeLock(MCodeHandle code, size_t bytes) {
    return failsNow(Fails::Lock) ? nullptr : platform<decltype(MCodeLock)>("MCodeLock")(code, bytes);
}
int32_t MCodeUnlock(MCodeHandle code, size_t bytes) {
    return failsNow(Fails::Unlock) ? 0 : platform<decltype(MCodeUnlock)>("MCodeUnlock")(code, bytes);
}
void MCodeFree(MCodeHandle code) {
    --blocks;
    platform<decltype(MCodeFree)>("MCodeFree")(code);
}

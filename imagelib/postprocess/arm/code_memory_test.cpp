#include <dlfcn.h>
#include <gtest/gtest.h>

#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/arm/code_block.h"
#include "imagelib/postprocess/mpp.h"
#include "imagelib/postprocess/routine.h"

// This program's own versions of the platform's calls come first, so a test can let any of them fail.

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

namespace {

TEST(CodeMemory, FailsCreationAndLeavesNothingBehind) {
    struct Case {
        Fails call;
        uint32_t result;
    };
    postprocess::chooseBackEnd(postprocess::BackEnd::Generated);
    const MPPFormat destination = {kColorRgb565, 16, 16, nullptr}, source = {kColorYuvPlanar22, 16, 16, nullptr};
    MPPParam param = {};
    param.stageMode = 256;  // three stages, each with a block
    for (const Case& c : {Case{Fails::Alloc, 0xFFFFFFFF}, {Fails::Lock, 0xFFFFFFFE}, {Fails::Unlock, 0xFFFFFFFE}})
        for (int succeeded = 0; succeeded < 3; ++succeeded) {
            fails = c.call, failsAfter = succeeded;
            MPPHandle handle = nullptr;
            EXPECT_EQ(MPPCreate(&destination, &source, &param, &handle), c.result) << succeeded;
            EXPECT_EQ(handle, nullptr);
            EXPECT_EQ(blocks, 0) << succeeded;
        }
    fails = Fails::Nothing;
    MPPHandle handle = nullptr;
    EXPECT_EQ(MPPCreate(&destination, &source, &param, &handle), kOk);
    EXPECT_EQ(blocks, 3);
    MPPDestroy(handle);
    EXPECT_EQ(blocks, 0);
    postprocess::chooseBackEnd(postprocess::BackEnd::Fastest);
}

}  // namespace

/*
 * Takes a block of code memory through allocating, locking, writing, unlocking and freeing, then
 * tries sizes and handles that must be refused. The written words run only on ARM; elsewhere they
 * are just compared.
 */
#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>

#include "platform/platform.h"

TEST(Code, RunsWhatWasWritten) {
    // mov r0, #42; bx lr
    constexpr uint32_t kWords[] = {0xE3A0002A, 0xE12FFF1E};
    const MCodeHandle code = MCodeAlloc(sizeof kWords);
    ASSERT_TRUE(code);
    void* address = MCodeLock(code, sizeof kWords);
    ASSERT_TRUE(address);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(address) & 1, 0u);
    std::memcpy(address, kWords, sizeof kWords);
    ASSERT_TRUE(MCodeUnlock(code, sizeof kWords));
    // The block must stay readable at the same address after unlocking.
    EXPECT_EQ(std::memcmp(address, kWords, sizeof kWords), 0);
#ifdef __arm__
    EXPECT_EQ(reinterpret_cast<int32_t (*)()>(address)(), 42);
#endif
    MCodeFree(code);
}

TEST(Code, RefusesWhatDoesNotFit) {
    EXPECT_FALSE(MCodeAlloc(0));
    EXPECT_FALSE(MCodeAlloc(SIZE_MAX));
    EXPECT_FALSE(MCodeLock(nullptr, 4));
    EXPECT_FALSE(MCodeUnlock(nullptr, 4));
    MCodeFree(nullptr);

    const MCodeHandle code = MCodeAlloc(8);
    // One byte more than was allocated.
    EXPECT_FALSE(MCodeLock(code, 9));
    MCodeFree(code);
}

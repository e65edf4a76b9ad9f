/*
 * Checks that a number leads back to its object and, where addresses are wider than 32 bits, that
 * it ends with the object. The 32-bit build tests the address itself instead.
 */
#include "platform/java_handle.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

namespace {

TEST(JavaHandle, LeadsBackToItsObject) {
    int first, second;
    const int32_t a = toJava(&first), b = toJava(&second);
    EXPECT_NE(a, 0);
    EXPECT_NE(a, b);
    EXPECT_EQ(fromJava<int*>(a), &first);
    EXPECT_EQ(takeFromJava<int*>(a), &first);
    // Taken rather than looked up, so that no number outlives the local variables.
    EXPECT_EQ(takeFromJava<int*>(b), &second);
    EXPECT_EQ(toJava(nullptr), 0);
    EXPECT_EQ(fromJava(0), nullptr);
}

#if UINTPTR_MAX == UINT32_MAX

TEST(JavaHandle, IsTheAddressAlsoAbove2GB) {
    void* const high = reinterpret_cast<void*>(uintptr_t{0xF0000010});
    // 0xF0000010 is 0x0FFFFFF0 below 2^32, hence the negative number. The address is never read
    // through.
    EXPECT_EQ(toJava(high), -0x0FFFFFF0);
    EXPECT_EQ(fromJava(-0x0FFFFFF0), high);
}

#else

TEST(JavaHandle, IsUnknownOnceItsObjectEnded) {
    int object;
    const int32_t old = toJava(&object);
    takeFromJava(old);
    EXPECT_EQ(fromJava(old), nullptr);
    EXPECT_EQ(takeFromJava(old), nullptr);
    const int32_t fresh = toJava(&object);
    EXPECT_NE(fresh, old) << "the same address again, but not for who kept the old number";
    takeFromJava(fresh);
}

TEST(JavaHandle, BelongsToOneOfTheThreadsThatTakeIt) {
    constexpr int kObjects = 2000;
    std::vector<int> objects(kObjects);
    std::vector<int32_t> numbers;
    for (int& object : objects) numbers.push_back(toJava(&object));
    // Sized before the threads start, so each keeps a valid reference to a list that it alone
    // fills.
    std::vector<std::vector<int*>> taken(4);
    std::vector<std::thread> threads;
    for (auto& mine : taken)
        threads.emplace_back([&] {
            for (const int32_t number : numbers) {
                // Others come and go meanwhile.
                const int32_t passing = toJava(&mine);
                if (int* const object = takeFromJava<int*>(number)) mine.push_back(object);
                takeFromJava(passing);
            }
        });
    for (std::thread& thread : threads) thread.join();
    // A multiset keeps doubles, so an object taken twice raises the count. The set below shows
    // that none was missed.
    std::multiset<int*> all;
    for (const auto& mine : taken) all.insert(mine.begin(), mine.end());
    EXPECT_EQ(all.size(), size_t{kObjects});
    EXPECT_EQ(std::set<int*>(all.begin(), all.end()).size(), size_t{kObjects});
}

#endif

}  // namespace

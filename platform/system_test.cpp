/*
 * Exercises the platform's mutex, millisecond clock and log switch through their public calls. The
 * log switch ZelLog::on is global, so the test that turns it on also turns it off again.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "platform/log.h"
#include "platform/platform.h"

TEST(Mutex, LetsOneThreadInAsOftenAsItLikes) {
    const MMutexHandle mutex = MMutexCreate();
    ASSERT_TRUE(mutex);
    int count = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < 5000; ++i) {
                MMutexLock(mutex);
                // The second lock by the same thread would hang on a mutex that isn't recursive.
                // Counting after the first of two unlocks shows that one unlock doesn't release it
                // yet.
                MMutexLock(mutex);
                MMutexUnlock(mutex);
                ++count;
                MMutexUnlock(mutex);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(count, 20'000);
    MMutexDestroy(mutex);
}

TEST(Mutex, MissingOneMeansNoLocking) {
    EXPECT_FALSE(MMutexLock(nullptr));
    EXPECT_FALSE(MMutexUnlock(nullptr));
    MMutexDestroy(nullptr);
}

TEST(Time, CountsMilliseconds) {
    const uint32_t before = MGetCurTimeStamp();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    // Unsigned subtraction stays right even if the stamp wraps between the two calls.
    const uint32_t passed = MGetCurTimeStamp() - before;
    EXPECT_GE(passed, 29u);
    EXPECT_LT(passed, 10'000u);
}

TEST(Log, EvaluatesNothingWhileItIsOff) {
    int evaluated = 0;
    // The increment is an argument of the macro, so the counter tells whether arguments were
    // evaluated.
    const auto line = [&] { ZEL_LOG(LogPriority::Error, "album", "page %d", ++evaluated); };
    testing::internal::CaptureStderr();
    line();
    EXPECT_EQ(evaluated, 0);
    ZelLog::on = true;
    line();
    ZelLog::on = false;
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "E/album: page 1\n");
}

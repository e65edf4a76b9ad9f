#include "jni/view/fair_lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>

using namespace std::chrono_literals;

TEST(FairLock, LetsAFingerInBetweenTwoFrames) {
    FairLock lock;
    std::atomic<int> started = 0;
    std::atomic<bool> stop = false;
    std::thread frames([&] {
        while (!stop) {
            const std::lock_guard frame(lock), partOfIt(lock);
            ++started;
            std::this_thread::sleep_for(5ms);
        }
    });
    for (int i = 0; i < 20; ++i) {
        std::this_thread::sleep_for(1ms);
        const int before = started;
        const std::lock_guard finger(lock);
        EXPECT_LE(started, before + 1);  // one may start just before this thread waits
    }
    stop = true;
    frames.join();
}

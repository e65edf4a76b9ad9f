#include "jni/view/fair_lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>

using namespace std::chrono_literals;

TEST(FairLock, LetsAFingerInBetweenTwoFrames) {
    FairLock lock([] {});
    std::atomic<int> started = 0;
    std::atomic<bool> stop = false;
    std::thread frames([&] {
        while (!stop) {
            const std::lock_guard frame(lock), partOfIt(lock);
            ++started;
            std::this_thread::sleep_for(5ms);
        }
    });
    int overtaken = 0;
    for (int i = 0; i < 20; ++i) {
        std::this_thread::sleep_for(1ms);
        const int before = started;
        const std::lock_guard finger(lock);
        overtaken += started > before + 1;  // one may start just before this thread waits
    }
    // On a busy machine this thread may be stopped there, but not every time.
    EXPECT_LT(overtaken, 10);
    stop = true;
    frames.join();
}

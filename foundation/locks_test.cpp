/*
 * Checks the locks, the thread starters and the shared random numbers with threads that compete
 * for the same data. Mutual exclusion shows in exact totals: countUp adds to a plain int, and a
 * lost addition would leave the sum short.
 */
#include "foundation/locks.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <chrono>
#include <thread>
#include <vector>

#include "foundation/random.h"
#include "platform/rand48.h"

namespace {

using Clock = std::chrono::steady_clock;

struct Counter {
    CMyCri lock;
    int value = 0;
};

void* countUp(void* argument) {
    auto* counter = static_cast<Counter*>(argument);
    for (int i = 0; i < 10000; ++i) {
        const CLockCri outer(counter->lock.GetCri());
        // The second lock on the same mutex would hang here if the mutex were not recursive.
        const CLockCri inner(counter->lock.GetCri());
        ++counter->value;
    }
    return nullptr;
}

}  // namespace

TEST(Locks, HoldOthersOffAndLetTheHolderInAgain) {
    Counter counter;
    {
        // Both destructors join at the end of the block, so the total is read after 3 * 10000
        // additions.
        const CSimpleThread one(countUp, &counter), two(countUp, &counter);
        countUp(&counter);
    }
    EXPECT_EQ(counter.value, 30000);
    const CLockCri nothing(nullptr);
    const CSimpleLock neither(nullptr);

    // Takes the count below zero and back, to show that it has no say over the lock.
    CPeOperateCri::UnInit();
    EXPECT_NE(CPeOperateCri::GetCri(), nullptr) << "documents are locked from the first moment to the last";
    CPeOperateCri::Init();
    const CLockCri document(CPeOperateCri::GetCri()), again(CPeOperateCri::GetCri());
    // It takes another thread to see EBUSY, as the holder's own trylock on a recursive mutex
    // succeeds.
    std::thread([] { EXPECT_EQ(pthread_mutex_trylock(CPeOperateCri::GetCri()), EBUSY); }).join();
}

TEST(Locks, WaitEndsWithANoteOrWithItsTime) {
    struct Shared {
        CSimpleMutex mutex;
        bool isReady = false;
    } shared;
    const CSimpleThread notifier(
        [](void* argument) -> void* {
            auto* shared = static_cast<Shared*>(argument);
            const CSimpleLock lock(&shared->mutex);
            shared->isReady = true;
            shared->mutex.Notify();
            return nullptr;
        },
        &shared);
    {
        // The flag covers a note sent before this thread waits, and a wake-up without a note.
        const CSimpleLock lock(&shared.mutex);
        while (!shared.isReady) EXPECT_EQ(shared.mutex.Wait(0), 0);
    }

    // Longer than a second's rest, so that the sum of nanoseconds has to carry.
    const CSimpleLock lock(&shared.mutex);
    const auto start = Clock::now();
    // Nobody notifies any more. 999 ms carry into the next second unless the clock stands in the
    // first millisecond of one.
    EXPECT_EQ(shared.mutex.Wait(999), ETIMEDOUT);
    const auto took = Clock::now() - start;
    EXPECT_GE(took, std::chrono::milliseconds(990));
    EXPECT_LT(took, std::chrono::seconds(5));
}

TEST(Threads, WithAnIdentifierAreJoinedByTheirCaller) {
    Counter counter;
    struct {
        pthread_t thread;
        // Stands behind the identifier and could change if more than a pthread_t were written.
        int32_t neighbour = 7;
    } record;
    ASSERT_TRUE(Zel_CreateThread(countUp, &counter, &record.thread));
    EXPECT_EQ(pthread_join(record.thread, nullptr), 0);
    EXPECT_EQ(counter.value, 10000);
    EXPECT_EQ(record.neighbour, 7);

    ASSERT_TRUE(Zel_CreateThread(countUp, &counter, nullptr));
    // A detached thread cannot be joined, so the total is polled under the lock: 10000 from before
    // and 10000 more.
    for (int value = 0; value < 20000; std::this_thread::yield()) {
        const CLockCri lock(counter.lock.GetCri());
        value = counter.value;
    }
}

TEST(Threads, TheBaseClassClearsItsStateAtTheEnd) {
    class Worker : public CMySimpleThread {
    public:
        void Run() override { ran = true; }
        bool isBusy() const { return m_lRunState || m_lRunState2; }
        void markBusy() { m_lRunState = m_lRunState2 = 1; }
        std::atomic<bool> ran{false};
    };
    static Worker worker;  // nobody joins it
    // Set before the start, or the loop below could end before the thread has run.
    worker.markBusy();
    ASSERT_TRUE(worker.BeginThread(5));
    while (worker.isBusy()) std::this_thread::yield();
    EXPECT_TRUE(worker.ran);
}

TEST(SharedRandom, SeedingAndDrawingNeverTearItsState) {
    // Whatever the threads do, each draw is the next one of some seed's sequence.
    SeedSharedRandom(1);
    EXPECT_EQ(DrawSharedRandom(), 89400484);
    EXPECT_EQ(DrawSharedRandom(), 976015093);

    // Between two seedings each thread draws at most four times, so a draw is at most the eighth
    // of its seed, well within 64.
    constexpr int kSeeds = 4, kDraws = 64;
    std::vector<int32_t> known;
    for (uint32_t seed = 0; seed < kSeeds; ++seed) {
        Rand48 random(seed);
        for (int i = 0; i < kDraws; ++i) known.push_back(random.next());
    }
    int strangers = 0;
    // Each thread counts in an int of its own and just reads known, so the test adds no race
    // itself.
    const auto work = [&](int& strange) {
        for (int round = 0; round < 2000; ++round) {
            SeedSharedRandom(round % kSeeds);
            for (int i = 0; i < 4; ++i) {
                const int32_t drawn = DrawSharedRandom();
                strange += std::find(known.begin(), known.end(), drawn) == known.end();
            }
        }
    };
    int others = 0;
    std::thread other([&] { work(others); });
    work(strangers);
    other.join();
    EXPECT_EQ(strangers + others, 0);
}

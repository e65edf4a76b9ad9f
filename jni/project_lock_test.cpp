/*
 * Checks with real threads who gets the project lock next, when references left for later are
 * released, and what a pause gives up and restores. A drawing thread that takes the lock again and
 * again stands for those who go last. The final test lets a worker drop the last reference to the
 * object that owns it.
 */
#include "jni/project_lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <string>

#include "jni/test_threads.h"
#include "jni/worker.h"

using namespace std::chrono_literals;

namespace {

// Draws one page after the other, and lets everybody else go first.
class Pages {
public:
    explicit Pages(std::chrono::milliseconds each)
        : m_thread([this, each] {
              while (!m_stop) {
                  const ProjectGuard guard(ProjectGuard::kLast);
                  ++started;
                  std::this_thread::sleep_for(each);
              }
          }) {}
    // The flag is read only between pages, so the join may last as long as the page at hand. The
    // caller must not hold the lock here, or the thread could wait for it forever.
    ~Pages() {
        m_stop = true;
        m_thread.join();
    }

    std::atomic<int> started = 0;

private:
    std::atomic<bool> m_stop = false;
    // Declared last, so that the counter and the flag are ready before the thread uses them.
    std::thread m_thread;
};

}  // namespace

TEST(ProjectLock, LetsWhoeverWaitsGoBeforeTheNextPage) {
    const Pages pages(5ms);
    int overtaken = 0;
    for (int i = 0; i < 20; ++i) {
        std::this_thread::sleep_for(1ms);
        const int before = pages.started;
        const ProjectGuard guard;
        // With 7 pages started before, 8 is allowed, and 9 counts as overtaken.
        overtaken += pages.started > before + 1;  // one may start just before this thread waits
    }
    // On a busy machine this thread may be stopped there, but not every time.
    EXPECT_LT(overtaken, 10);
}

TEST(ProjectLock, ReleasesReferencesOnlyUnderTheLock) {
    struct Counted {
        int AddRef() { return 1; }
        int Release() {
            // Stays false if the other thread releases the object itself, since that thread
            // doesn't hold the lock.
            releasedUnderLock = projectLock().isMine();
            return 0;
        }
        std::atomic<bool> releasedUnderLock = false;
    } object;
    {
        const ProjectGuard guard;
        std::thread([&] {
            CKVAutoPtr<Counted> reference;
            reference.Attach(&object);
            projectLock().releaseLater(std::move(reference));  // without waiting
        }).join();
        EXPECT_FALSE(object.releasedUnderLock);
    }
    // The end of the guard above has released the reference, before its unlock gave the lock away.
    EXPECT_TRUE(object.releasedUnderLock);
}

TEST(ProjectLock, LetsOthersInDuringAPauseButKeepsTheBook) {
    // Two guards make a depth of 2. A pause that gave up only one level would leave the other
    // thread waiting, and the join would never return.
    const ProjectGuard outer, inner;
    const BookKept kept;
    {
        const ProjectPause pause;
        std::thread([] {
            const ProjectGuard guard;
            EXPECT_TRUE(BookKept::active());
        }).join();
        EXPECT_FALSE(projectLock().isMine());
    }
    EXPECT_TRUE(projectLock().isMine());
}

TEST(ProjectLock, LetsOthersInBetweenTheStepsOfLongWork) {
    std::atomic<bool> wasIn = false;
    const ProjectGuard outer, inner;
    // It may not wait yet when letOthersIn() is first called, which then returns at once; hence
    // the loop below.
    std::thread other([&] {
        const ProjectGuard guard;
        wasIn = true;
    });
    while (!wasIn) projectLock().letOthersIn();
    EXPECT_TRUE(projectLock().isMine());
    other.join();
}

TEST(ProjectLock, GoesOnWithLongWorkBeforeTheNextPage) {
    const Pages pages(1ms);
    for (int i = 0; i < 20; ++i) {
        const ProjectGuard guard;
        std::thread other([] { const ProjectGuard guard; });
        while (!projectLock().isWanted()) std::this_thread::yield();
        // Pages are counted under the lock, so this number stands still until letOthersIn() gives
        // the lock away.
        const int before = pages.started;
        projectLock().letOthersIn();
        EXPECT_EQ(pages.started, before);
        other.join();
    }
}

TEST(Worker, CanHoldTheLastReferenceToItsOwner) {
    struct Owner {
        explicit Owner(std::atomic<bool>& ended) : ended(ended) {}
        ~Owner() {
            worker.reset();  // joins
            ended = true;
        }
        std::atomic<bool>& ended;
        std::unique_ptr<Worker> worker;
    };
    for (const bool isRefused : {false, true}) {
        // Outside the inner block, because the worker still uses them after the owner's scope has
        // ended.
        std::atomic<bool> ended = false, alone = false, isLetGo = false;
        {
            const auto owner = makeShared<Owner>(ended);
            owner->worker = Worker::start([&, held = owner]() mutable {
                while (!alone) std::this_thread::yield();
                // The last reference, as alone is set only after the block above has dropped its
                // own. The owner's end is thus set off from the worker's thread, which the owner's
                // destructor wants to join.
                held.reset();
                isLetGo = true;
            });
        }
        const auto refused = isRefused ? std::make_unique<RefusedThreads>() : nullptr;
        alone = true;
        while (!isLetGo) std::this_thread::sleep_for(1ms);
        if (!isRefused)
            while (!ended) std::this_thread::sleep_for(1ms);
        waitForEnds();
        EXPECT_TRUE(ended);
    }
}

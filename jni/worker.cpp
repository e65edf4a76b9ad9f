#include "jni/worker.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>

#include "jni/project_lock.h"

namespace {

thread_local bool t_isWorker = false;

struct Ends {
    std::mutex mutex;
    std::condition_variable done;
    int running = 0;

    // The process should not take its globals away from a thread that still ends an album. But when Java stops in the
    // middle of things, such a thread may never go on.
    ~Ends() { wait(std::chrono::seconds(1)); }
    void wait(std::chrono::seconds most) {
        std::unique_lock held(mutex);
        done.wait_for(held, most, [this] { return running == 0; });
    }
};

Ends& ends() {
    static Ends all;
    return all;
}

}  // namespace

Worker::Worker(std::function<void()> work)
    : m_thread([work = std::move(work), id = WorkFor::current()] {
          const WorkFor album(id);
          t_isWorker = true;
          work();
      }) {}

bool Worker::isCurrent() { return t_isWorker; }

void endSafely(std::function<void()> end) {
    if (!Worker::isCurrent() && !projectLock().isMine()) return end();
    Ends& all = ends();
    {
        const std::lock_guard held(all.mutex);
        ++all.running;
    }
    std::thread([end = std::move(end), &all, id = WorkFor::current()] {
        const WorkFor album(id);
        end();
        const std::lock_guard held(all.mutex);
        --all.running;
        all.done.notify_all();
    }).detach();
}

void waitForEnds() { ends().wait(std::chrono::minutes(1)); }

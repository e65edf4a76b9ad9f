/*
 * Runs work on threads owned by an object, and ends objects on a thread where their destructors
 * can't wait for themselves. Worker marks its thread through a thread-local flag. endSafely looks
 * at that flag and at the project lock, then either does the work at once or hands it to a new
 * thread. Ends counts what was handed over until it is done, and keeps what got no thread for a
 * later call.
 */
#include "jni/worker.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

#include "foundation/locks.h"
#include "jni/project_lock.h"

namespace {

thread_local bool t_isWorker = false;

bool mayEndHere() { return !t_isWorker && !projectLock().isMine(); }

struct End {
    std::function<void()> work;
    AlbumId album;
};

struct Ends {
    std::mutex mutex;
    std::condition_variable done;
    int running = 0;            // and left over
    std::vector<End> leftOver;  // without a thread

    // The process should not take its globals away from a thread that still ends an album. But when Java stops in the
    // middle of things, such a thread may never go on.
    ~Ends() { wait(std::chrono::seconds(1)); }
    void wait(std::chrono::seconds most) {
        std::unique_lock held(mutex);
        done.wait_for(held, most, [this] { return running == 0; });
    }

    void run(const End& end) {
        {
            const WorkFor album(end.album);
            end.work();
        }
        const std::lock_guard held(mutex);
        // Counted down under the mutex and after the work returned, so wait can't see 0 while an
        // album is still ending.
        --running;
        done.notify_all();
    }
    void runLeftOver() {
        std::vector<End> all;
        {
            // Taken out first: run locks the same mutex, and the work may call endSafely again.
            const std::lock_guard held(mutex);
            all.swap(leftOver);
        }
        for (const End& end : all) run(end);
    }
};

Ends& ends() {
    static Ends all;
    return all;
}

}  // namespace

Worker::Worker(std::function<void()> work)
    : m_work(std::move(work)), m_isRunning(Zel_CreateThread(run, this, &m_thread)) {}

Worker::~Worker() {
    if (m_isRunning) pthread_join(m_thread, nullptr);
}

std::unique_ptr<Worker> Worker::start(std::function<void()> work) {
    std::unique_ptr<Worker> worker(new Worker(std::move(work)));
    return worker->m_isRunning ? std::move(worker) : nullptr;
}

void* Worker::run(void* worker) {
    t_isWorker = true;
    static_cast<Worker*>(worker)->m_work();
    return nullptr;
}

bool Worker::isCurrent() { return t_isWorker; }

void endSafely(std::function<void()> work) {
    Ends& all = ends();
    if (mayEndHere()) {
        work();
        return all.runLeftOver();
    }
    {
        const std::lock_guard held(all.mutex);
        // Counted before the thread exists, or waitForEnds could see 0 in between.
        ++all.running;
    }
    auto end = std::make_unique<End>(End{std::move(work), WorkFor::current()});
    const auto run = [](void* given) -> void* {
        const std::unique_ptr<End> mine(static_cast<End*>(given));
        ends().run(*mine);
        return nullptr;
    };
    // Once started, the thread owns the End and may have deleted it already; release only forgets
    // the pointer.
    if (Zel_CreateThread(run, end.get(), nullptr)) return static_cast<void>(end.release());
    const std::lock_guard held(all.mutex);
    all.leftOver.push_back(std::move(*end));
}

void endLeftOver() {
    if (mayEndHere()) ends().runLeftOver();
}

void waitForEnds() {
    endLeftOver();
    ends().wait(std::chrono::minutes(1));
}

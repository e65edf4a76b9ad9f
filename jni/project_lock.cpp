/*
 * Builds a recursive lock with two ranks of waiters on a mutex that is held only for moments. A
 * thread owns the lock while m_depth is above zero and m_holder names it; at zero it is free,
 * whatever m_holder still says. Threads waiting in lock() or letOthersIn() go before those in
 * lockLast().
 */
#include "jni/project_lock.h"

#include <utility>

ProjectLock& projectLock() {
    // Never destroyed: a thread that ends an album may outlive the process's other globals.
    static ProjectLock& lock = *new ProjectLock;
    return lock;
}

void ProjectLock::lock() {
    std::unique_lock held(m_mutex);
    if (m_depth == 0 || m_holder != std::this_thread::get_id()) {
        ++m_waiting;
        m_free.wait(held, [this] { return m_depth == 0; });
        --m_waiting;
        m_holder = std::this_thread::get_id();
    }
    ++m_depth;
}

void ProjectLock::lockLast() {
    std::unique_lock held(m_mutex);
    if (m_depth == 0 || m_holder != std::this_thread::get_id()) {
        m_free.wait(held, [this] { return m_depth == 0 && m_waiting == 0 && m_returning == 0; });
        m_holder = std::this_thread::get_id();
    }
    ++m_depth;
}

void ProjectLock::unlock() {
    std::unique_lock held(m_mutex);
    // Releasing may run code that takes this lock again, so the mutex must be free meanwhile.
    while (m_depth == 1 && !m_references.empty()) {
        // The depth stays 1 meanwhile, so the lock is still held; references added during the
        // releases are found by the next round.
        const std::vector<Reference> references = std::exchange(m_references, {});
        held.unlock();
        for (const Reference& reference : references) reference.release(reference.object);
        held.lock();
    }
    if (--m_depth == 0) m_free.notify_all();
}

void ProjectLock::letOthersIn() {
    std::unique_lock held(m_mutex);
    if (m_waiting == 0) return;
    // For the holder only. A depth of 2 becomes 0 until nobody waits in lock() any more, and is 2
    // again afterwards.
    const int depth = std::exchange(m_depth, 0);
    ++m_returning;
    m_free.notify_all();
    m_free.wait(held, [this] { return m_depth == 0 && m_waiting == 0; });
    --m_returning;
    m_holder = std::this_thread::get_id();
    m_depth = depth;
}

bool ProjectLock::isMine() const {
    const std::lock_guard held(m_mutex);
    return m_depth > 0 && m_holder == std::this_thread::get_id();
}

bool ProjectLock::isWanted() const {
    const std::lock_guard held(m_mutex);
    return m_waiting > 0 || m_returning > 0;
}

void ProjectLock::later(Reference reference) {
    const std::lock_guard held(m_mutex);
    m_references.push_back(reference);
}

ProjectPause::ProjectPause() {
    ProjectLock& lock = projectLock();
    const std::lock_guard held(lock.m_mutex);
    // Only the holder may pause, since m_holder is not looked at here.
    m_depth = std::exchange(lock.m_depth, 0);
    lock.m_free.notify_all();
}

ProjectPause::~ProjectPause() {
    ProjectLock& lock = projectLock();
    lock.lock();
    const std::lock_guard held(lock.m_mutex);
    // lock() has left a depth of 1; the saved one makes the outer guards' unlocks match again.
    lock.m_depth = m_depth;
}

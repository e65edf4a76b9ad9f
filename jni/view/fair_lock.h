#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>

// A recursive lock that goes to whoever has waited longest. Frames can follow each other without a pause, and from a
// plain mutex a finger would hardly ever get a turn between them.
class FairLock {
public:
    // `atEnd` runs under the lock, each time before somebody else can have it.
    explicit FairLock(std::function<void()> atEnd) : m_atEnd(std::move(atEnd)) {}

    void lock() {
        std::unique_lock held(m_mutex);
        if (m_depth == 0 || m_holder != std::this_thread::get_id()) {
            const uint32_t turn = m_lastTurn++;
            m_free.wait(held, [&] { return m_depth == 0 && m_turn == turn; });
            m_holder = std::this_thread::get_id();
        }
        ++m_depth;
    }
    void unlock() {
        if (m_depth == 1) m_atEnd();
        const std::lock_guard held(m_mutex);
        if (--m_depth > 0) return;
        ++m_turn;
        m_free.notify_all();
    }

private:
    const std::function<void()> m_atEnd;
    std::mutex m_mutex;  // for moments only
    std::condition_variable m_free;
    std::thread::id m_holder;
    int m_depth = 0;
    uint32_t m_turn = 0, m_lastTurn = 0;
};

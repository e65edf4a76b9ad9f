#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

// A recursive lock that goes to whoever has waited longest. Frames can follow each other without a pause, and from a
// plain mutex a finger would hardly ever get a turn between them.
class FairLock {
public:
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
        const std::lock_guard held(m_mutex);
        if (--m_depth > 0) return;
        ++m_turn;
        m_free.notify_all();
    }

private:
    std::mutex m_mutex;  // for moments only
    std::condition_variable m_free;
    std::thread::id m_holder;
    int m_depth = 0;
    uint32_t m_turn = 0, m_lastTurn = 0;
};

#pragma once

// The threads behind the album, and how its objects end although an event may reach the application on any of them.
// Each works for the album of whoever starts it.

#include <functional>
#include <memory>
#include <thread>

// Runs from its construction on. The destructor joins it, so make the work return first.
class Worker {
public:
    explicit Worker(std::function<void()> work);
    ~Worker() { m_thread.join(); }
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    // Whether the calling thread is one.
    static bool isCurrent();

private:
    std::thread m_thread;
};

// Ends an object whose destructor joins workers and takes the project lock. It runs here, unless here is a worker or
// holds that lock: then another thread does it.
void endSafely(std::function<void()> end);
// Waits for all those other threads, a minute at most. Not from a worker.
void waitForEnds();

// Calls that are running keep the object; the last one ends it.
template <class T, class... Arguments>
std::shared_ptr<T> makeShared(Arguments&&... arguments) {
    return {new T(std::forward<Arguments>(arguments)...), [](T* object) { endSafely([object] { delete object; }); }};
}

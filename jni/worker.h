#pragma once

// The threads behind the album, and how its objects end although an event may reach the application on any of them.
// Each works for the album of whoever starts it.

#include <functional>
#include <memory>

#include <pthread.h>

// The destructor joins it, so make the work return first.
class Worker {
public:
    // Null when the system refuses another thread.
    static std::unique_ptr<Worker> start(std::function<void()> work);
    ~Worker();
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    // Whether the calling thread is one.
    static bool isCurrent();

private:
    explicit Worker(std::function<void()> work);
    static void* run(void* worker);

    const std::function<void()> m_work;
    pthread_t m_thread = {};
    bool m_isRunning;
};

// Ends an object whose destructor joins workers and takes the project lock. It runs here, unless here is a worker or
// holds that lock: then another thread does it. When the system refuses one, whoever ends or makes the next object
// does.
void endSafely(std::function<void()> end);
void endLeftOver();
// Until all of them have ended, a minute at most. Not from a worker.
void waitForEnds();

// Calls that are running keep the object; the last one ends it.
template <class T, class... Arguments>
std::shared_ptr<T> makeShared(Arguments&&... arguments) {
    endLeftOver();
    return {new T(std::forward<Arguments>(arguments)...), [](T* object) { endSafely([object] { delete object; }); }};
}

#pragma once

#include "platform/platform.h"

namespace DozezUveraEngine {

// A recursive lock of the platform. One that could not be made locks nothing.
class Mutex {
public:
    Mutex() : m_handle(MMutexCreate()) {}
    // A copied object gets a lock of its own.
    Mutex(const Mutex&) : Mutex() {}
    Mutex& operator=(const Mutex&) = delete;
    ~Mutex() { MMutexDestroy(m_handle); }

    bool exists() const { return m_handle; }

private:
    friend class Locked;
    const MMutexHandle m_handle;
};

class Locked {
public:
    explicit Locked(const Mutex& mutex) : m_handle(mutex.m_handle) { MMutexLock(m_handle); }
    ~Locked() { MMutexUnlock(m_handle); }
    Locked(const Locked&) = delete;
    Locked& operator=(const Locked&) = delete;

private:
    const MMutexHandle m_handle;
};

}  // namespace DozezUveraEngine

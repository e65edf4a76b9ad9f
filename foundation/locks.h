#pragma once

// Locks and threads over POSIX. Every mutex is recursive: its holder may lock it again and unlocks it as often. A
// thread works for the album of whoever starts it.

#include <atomic>
#include <cstdint>

#include <pthread.h>

using ZelThreadProcedure = void* (*)(void* argument);

// A mutex with one condition variable.
class CSimpleMutex {
public:
    CSimpleMutex();
    virtual ~CSimpleMutex();
    CSimpleMutex(const CSimpleMutex&) = delete;
    CSimpleMutex& operator=(const CSimpleMutex&) = delete;

    int32_t Lock();
    int32_t Unlock();
    // Wakes one waiter.
    int32_t Notify();
    // Called with the mutex held, and once only; holds it again on return. 0 waits for ever.
    // Answers 0 when notified, ETIMEDOUT when the time is over.
    int32_t Wait(uint32_t milliseconds);

private:
    pthread_mutex_t m_mutex;
    pthread_cond_t m_condition;
};

class CSimpleLock {
public:
    explicit CSimpleLock(CSimpleMutex* mutex) : m_mutex(mutex) {
        if (m_mutex) m_mutex->Lock();
    }
    ~CSimpleLock() {
        if (m_mutex) m_mutex->Unlock();
    }
    CSimpleLock(const CSimpleLock&) = delete;
    CSimpleLock& operator=(const CSimpleLock&) = delete;

private:
    CSimpleMutex* m_mutex;
};

// Runs from its construction on. The destructor waits for the procedure's end, so make it return first.
class CSimpleThread {
public:
    CSimpleThread(ZelThreadProcedure procedure, void* argument);
    virtual ~CSimpleThread();
    CSimpleThread(const CSimpleThread&) = delete;
    CSimpleThread& operator=(const CSimpleThread&) = delete;

private:
    pthread_t m_thread;
};

// With an identifier the caller joins the thread, once. Without one it ends by itself.
bool Zel_CreateThread(ZelThreadProcedure procedure, void* argument, pthread_t* identifier);

int32_t Zel_InitializeCriticalSection(pthread_mutex_t* mutex);
int32_t Zel_EnterCriticalSection(pthread_mutex_t* mutex);
int32_t Zel_LeaveCriticalSection(pthread_mutex_t* mutex);
int32_t Zel_DeleteCriticalSection(pthread_mutex_t* mutex);

// A thread as a base class. Nobody joins it: the object must outlive Run.
class CMySimpleThread {
public:
    CMySimpleThread() = default;
    CMySimpleThread(const CMySimpleThread&) = delete;
    CMySimpleThread& operator=(const CMySimpleThread&) = delete;

    virtual bool BeginThread(int32_t unused);
    virtual void EndThread() {}
    virtual void Run() {}
    virtual int32_t ThreadTerminate(int32_t) { return 0; }

protected:
    ~CMySimpleThread() = default;

    // Derived classes say what these mean; both are 0 again once Run has returned.
    std::atomic<int32_t> m_lRunState{0};
    pthread_t m_thread{};
    std::atomic<int32_t> m_lRunState2{0};

private:
    static void* ThreadProc(void* object);
};

class CMyCri {
public:
    CMyCri() { Zel_InitializeCriticalSection(&m_mutex); }
    ~CMyCri() { Zel_DeleteCriticalSection(&m_mutex); }
    CMyCri(const CMyCri&) = delete;
    CMyCri& operator=(const CMyCri&) = delete;

    pthread_mutex_t* GetCri() { return &m_mutex; }

private:
    pthread_mutex_t m_mutex;
};

// Holds what CMyCri::GetCri or CPeOperateCri::GetCri answers.
class CLockCri {
public:
    explicit CLockCri(pthread_mutex_t* mutex) : m_mutex(mutex) {
        if (m_mutex) Zel_EnterCriticalSection(m_mutex);
    }
    ~CLockCri() {
        if (m_mutex) Zel_LeaveCriticalSection(m_mutex);
    }
    CLockCri(const CLockCri&) = delete;
    CLockCri& operator=(const CLockCri&) = delete;

private:
    pthread_mutex_t* m_mutex;
};

// The one lock of document operations. It is there from load to exit; Init and UnInit count their callers.
class CPeOperateCri {
public:
    static void Init() { ++m_lRefCount; }
    static void UnInit() { --m_lRefCount; }
    static pthread_mutex_t* GetCri() { return &m_cri; }

private:
    static pthread_mutex_t m_cri;
    static std::atomic<int32_t> m_lRefCount;
};

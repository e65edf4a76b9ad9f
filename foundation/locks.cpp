/*
 * Wraps POSIX threads and recursive mutexes. The ways to start a thread meet in start, which packs
 * the procedure, its argument and the starter's album into a Work on the heap; run takes that over
 * in the new thread and calls the procedure with the album set. Constructors cannot answer a
 * failure, so there insist ends the process.
 */
#include "foundation/locks.h"

#include <cstdio>
#include <cstdlib>
#include <memory>

#include <sys/time.h>

#include "foundation/albums.h"

namespace {

// Also in release builds: nobody can go on with a lock that does not lock.
void insist(bool holds, const char* what) {
    if (holds) return;
    std::fprintf(stderr, "assertion \"%s\" failed\n", what);
    std::abort();
}

struct Work {
    ZelThreadProcedure procedure;
    void* argument;
    AlbumId album;
};

void* run(void* work) {
    // Copies the fields and frees the Work at the end of this line, before the procedure runs, so
    // nothing of it is left over if the procedure ends its thread with pthread_exit.
    const auto [procedure, argument, id] = *std::unique_ptr<Work>(static_cast<Work*>(work));
    const WorkFor album(id);
    return procedure(argument);
}

bool start(ZelThreadProcedure procedure, void* argument, pthread_t* identifier, int kind) {
    pthread_attr_t attributes;
    if (pthread_attr_init(&attributes) != 0) return false;
    pthread_attr_setdetachstate(&attributes, kind);
    // The album is asked for here, while still on the starter's thread.
    auto work = std::make_unique<Work>(Work{procedure, argument, WorkFor::current()});
    const bool started = pthread_create(identifier, &attributes, run, work.get()) == 0;
    // After a successful pthread_create the new thread owns the Work and may have freed it
    // already; release gives it up without touching it. After a failure the unique_ptr frees it.
    if (started) static_cast<void>(work.release());
    pthread_attr_destroy(&attributes);
    return started;
}

}  // namespace

CSimpleMutex::CSimpleMutex() {
    pthread_mutexattr_t attributes;
    int cc = pthread_mutexattr_init(&attributes);
    if (cc == 0) cc = pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    insist(cc == 0, "cc == 0");
    cc = pthread_mutex_init(&m_mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
    if (cc == 0) cc = pthread_cond_init(&m_condition, nullptr);
    insist(cc == 0, "cc == 0");
}

CSimpleMutex::~CSimpleMutex() {
    pthread_cond_destroy(&m_condition);
    pthread_mutex_destroy(&m_mutex);
}

int32_t CSimpleMutex::Lock() { return pthread_mutex_lock(&m_mutex); }

int32_t CSimpleMutex::Unlock() { return pthread_mutex_unlock(&m_mutex); }

// A signal without a waiter is lost, so a waiter checks its own state under the mutex before and
// after Wait.
int32_t CSimpleMutex::Notify() { return pthread_cond_signal(&m_condition); }

int32_t CSimpleMutex::Wait(uint32_t milliseconds) {
    if (milliseconds == 0) return pthread_cond_wait(&m_condition, &m_mutex);
    timeval now;
    // The condition has the default clock, the system's real time, which gettimeofday reads too.
    gettimeofday(&now, nullptr);
    timespec deadline;
    const uint64_t nanoseconds = now.tv_usec * 1000ull + milliseconds % 1000 * 1000000ull;
    // tv_nsec must stay below a second, so the excess is carried: 1500 ms from 10.7 s give
    // 1200000000 ns, hence 10 + 1 + 1 = 12 s and 200000000 ns.
    deadline.tv_sec = now.tv_sec + milliseconds / 1000 + nanoseconds / 1000000000;
    deadline.tv_nsec = nanoseconds % 1000000000;
    return pthread_cond_timedwait(&m_condition, &m_mutex, &deadline);
}

CSimpleThread::CSimpleThread(ZelThreadProcedure procedure, void* argument) {
    // A failed start ends the process, so the destructor has a thread to join.
    insist(start(procedure, argument, &m_thread, PTHREAD_CREATE_JOINABLE), "ret == 0");
}

CSimpleThread::~CSimpleThread() { pthread_join(m_thread, nullptr); }

bool Zel_CreateThread(ZelThreadProcedure procedure, void* argument, pthread_t* identifier) {
    if (identifier) return start(procedure, argument, identifier, PTHREAD_CREATE_JOINABLE);
    pthread_t nobodyAsks;
    return start(procedure, argument, &nobodyAsks, PTHREAD_CREATE_DETACHED);
}

int32_t Zel_InitializeCriticalSection(pthread_mutex_t* mutex) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    const int result = pthread_mutex_init(mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
    return result;
}

int32_t Zel_EnterCriticalSection(pthread_mutex_t* mutex) { return pthread_mutex_lock(mutex); }

int32_t Zel_LeaveCriticalSection(pthread_mutex_t* mutex) { return pthread_mutex_unlock(mutex); }

int32_t Zel_DeleteCriticalSection(pthread_mutex_t* mutex) { return pthread_mutex_destroy(mutex); }

bool CMySimpleThread::BeginThread(int32_t) { return start(ThreadProc, this, &m_thread, PTHREAD_CREATE_DETACHED); }

void* CMySimpleThread::ThreadProc(void* object) {
    insist(object, "lpParameter");
    auto* thread = static_cast<CMySimpleThread*>(object);
    thread->Run();
    thread->m_lRunState2 = 0;
    // This is the thread's last access to the object, which must exist until then and not just
    // until Run returns.
    thread->m_lRunState = 0;
    return nullptr;
}

// Initialized as a constant, so the lock works before constructors of static objects run and
// without Init.
pthread_mutex_t CPeOperateCri::m_cri = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP;
std::atomic<int32_t> CPeOperateCri::m_lRefCount{0};

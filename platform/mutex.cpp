/*
 * Hands out recursive mutexes by handle: a thread may lock again what it holds, and must unlock as
 * often. Locking null answers 0.
 */
#include <mutex>
#include <new>

#include "platform/platform.h"

struct MMutexRecord {
    std::recursive_mutex mutex;
};

MMutexHandle MMutexCreate() { return new (std::nothrow) MMutexRecord; }

int32_t MMutexLock(MMutexHandle mutex) {
    if (!mutex) return 0;
    mutex->mutex.lock();
    return 1;
}

int32_t MMutexUnlock(MMutexHandle mutex) {
    if (!mutex) return 0;
    mutex->mutex.unlock();
    return 1;
}

void MMutexDestroy(MMutexHandle mutex) { delete mutex; }

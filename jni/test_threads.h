#pragma once

#include <pthread.h>

#include <gtest/gtest.h>

#include <cstddef>
#include <limits>

// While it is there, the process gets no further thread, as when its addresses run out: no stack is small enough.
class RefusedThreads {
public:
    RefusedThreads() {
        pthread_getattr_default_np(&m_before);
        pthread_attr_t endless;
        pthread_attr_init(&endless);
        pthread_attr_setstacksize(&endless, std::numeric_limits<ptrdiff_t>::max() & ~size_t{0xFFFF});
        EXPECT_EQ(pthread_setattr_default_np(&endless), 0);
        pthread_attr_destroy(&endless);
    }
    ~RefusedThreads() {
        EXPECT_EQ(pthread_setattr_default_np(&m_before), 0);
        pthread_attr_destroy(&m_before);
    }
    RefusedThreads(const RefusedThreads&) = delete;
    RefusedThreads& operator=(const RefusedThreads&) = delete;

private:
    pthread_attr_t m_before;
};

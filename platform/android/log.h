#pragma once

// Android's log. Elsewhere a line on standard error.
#ifdef __ANDROID__
#include <android/log.h>
#else

#include "platform/export.h"

// Priorities: 2 verbose, 3 debug, 4 information, 5 warning, 6 error. Answers a negative number on failure.
extern "C" ZEL_EXPORT int __android_log_print(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

#endif

#pragma once

#include <atomic>

#include "platform/export.h"

// ZEL_LOG(LogPriority::Error, "template_mgr", "%s need add code", name);
//
// Off by default except on Android. While it is off, the arguments are not evaluated: a log line costs one look at a
// flag, wherever it stands.

enum class LogPriority { Verbose = 2, Debug = 3, Information = 4, Error = 6 };

struct ZelLog {
    ZEL_EXPORT static std::atomic<bool> on;
    ZEL_EXPORT static void line(LogPriority priority, const char* tag, const char* format, ...)
        __attribute__((format(printf, 3, 4)));
};

#define ZEL_LOG(priority, tag, ...)                                                               \
    do {                                                                                          \
        if (ZelLog::on.load(std::memory_order_relaxed)) ZelLog::line(priority, tag, __VA_ARGS__); \
    } while (false)

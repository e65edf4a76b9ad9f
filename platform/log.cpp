/*
 * Writes formatted log lines to Android's log, where logging starts on, or to stderr elsewhere,
 * where it starts off; line() does not look at the flag, ZEL_LOG does.
 */
#include "platform/log.h"

#include <cstdarg>
#include <cstdio>

#ifdef __ANDROID__
#include <android/log.h>

std::atomic<bool> ZelLog::on = true;

void ZelLog::line(LogPriority priority, const char* tag, const char* format, ...) {
    va_list values;
    va_start(values, format);
    __android_log_vprint(static_cast<int>(priority), tag, format, values);
    va_end(values);
}
#else
std::atomic<bool> ZelLog::on = false;

void ZelLog::line(LogPriority priority, const char* tag, const char* format, ...) {
    // The priority's number is the index: Information is 4 and gives I. No priority has 0 or 1.
    const char letter = "??VDIWE"[static_cast<int>(priority)];
    va_list values;
    va_start(values, format);
    // One line stays one line, whoever else is writing.
    flockfile(stderr);
    std::fprintf(stderr, "%c/%s: ", letter, tag);
    std::vfprintf(stderr, format, values);
    std::fputc('\n', stderr);
    funlockfile(stderr);
    va_end(values);
}
#endif

/*
 * Writes a log call as a line with a priority letter and tag to standard error.
 */
#include "platform/android/log.h"

#ifndef __ANDROID__

#include <cstdarg>
#include <cstdio>

int __android_log_print(int priority, const char* tag, const char* format, ...) {
    if (!format) return -1;
    constexpr char kLetters[] = "??VDIWEF";
    // Priority 6 gives E; 99 or -1 would index outside the table.
    const char letter = priority >= 0 && priority < 8 ? kLetters[priority] : '?';
    va_list values;
    va_start(values, format);
    // One line stays one line, whoever else is writing.
    flockfile(stderr);
    int written = std::fprintf(stderr, "%c/%s: ", letter, tag ? tag : "");
    // The lock is recursive, so these calls may take it again.
    if (written >= 0) written = std::vfprintf(stderr, format, values);
    std::fputc('\n', stderr);
    funlockfile(stderr);
    va_end(values);
    return written < 0 ? -1 : 1;
}

#endif

#pragma once

#include "foundation/quv_string.h"
#include "platform/log.h"

inline constexpr char kFrameworkTag[] = "Zovor_uza";
inline constexpr char kBookTag[] = "template_mgr";

// How far the making of a book has come.
inline void logStep(const char* line) { ZEL_LOG(LogPriority::Information, kBookTag, "%s", line); }

// Why the framework could not do what the application asked for.
inline void logFailure(const char* line) { ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s", line); }

// Every photo that was given and is not in the book has such a line.
inline void logLeftOut(const char16_t* photo, const char* reason) {
    ZEL_LOG(LogPriority::Error, kBookTag, "Photo left out (%s): %s", reason, CQuvStringA(photo).View().data());
}
// So has every text that the user wrote.
inline void logLeftOutWords(const char16_t* words, const char* reason) {
    ZEL_LOG(LogPriority::Error, kBookTag, "Words left out (%s): %s", reason, CQuvStringA(words).View().data());
}

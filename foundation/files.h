#pragma once

// Paths and files by UTF-16 path, with '/' between folders.
//
// Path editors work in place, in buffers of 260 units. What would not fit changes nothing.

#include <cstdint>

#include "foundation/quv_string.h"

inline constexpr int32_t kPathUnits = 260;

struct FILETIME {
    uint32_t dwLowDateTime;
    uint32_t dwHighDateTime;
};
// -1, 0 or 1. Null comes before everything.
int32_t CompareFileTime(const FILETIME* a, const FILETIME* b);

struct _SYSTEMTIME {
    uint16_t wYear;
    uint16_t wMonth;
    uint16_t wDayOfWeek;
    uint16_t wDay;
    uint16_t wHour;
    uint16_t wMinute;
    uint16_t wSecond;
    uint16_t wMilliseconds;
};
bool operator<(const _SYSTEMTIME& a, const _SYSTEMTIME& b);

// Cuts behind the last '/', which stays. False without one, or when it is the last unit already.
bool PathRemoveFileSpec(char16_t* path);
// Both answer the end of the path; PathRemoveBackslash null when it has no '/'.
char16_t* PathRemoveBackslash(char16_t* path);
char16_t* PathAddBackslash(char16_t* path);
bool PathAppend(char16_t* path, const char16_t* component);
bool PathRemoveExtension(char16_t* path);
// The new extension comes with its dot.
bool PathRenameExtension(char16_t* path, const char16_t* extension);

// What follows the last '/' before the path's last unit.
const char16_t* PathFindFileName(const char16_t* path);
inline char16_t* PathFindFileName(char16_t* path) {
    return const_cast<char16_t*>(PathFindFileName(static_cast<const char16_t*>(path)));
}
// The last dot of the file name, or null.
const char16_t* PathFindExtension(const char16_t* path);
inline char16_t* PathFindExtension(char16_t* path) {
    return const_cast<char16_t*>(PathFindExtension(static_cast<const char16_t*>(path)));
}
// Writes the file name with its extension, and nothing else. 0, or -1 without a name or when it does not fit.
int32_t _wsplitpath(const char16_t* path, char16_t* drive, char16_t* folder, char16_t* name, char16_t* extension);

// These do nothing.
char16_t* PathCombine(char16_t* out, const char16_t* folder, const char16_t* file);
bool PathAddExtension(char16_t* path, const char16_t* extension);
int32_t _trename(const char16_t* from, const char16_t* to);

// A file or a folder.
bool PathFileExists(const char16_t* path);
uint32_t GetFileSize(const char16_t* path, uint32_t* high);
bool DeleteFile(const char16_t* path);
// Answers whether the folder is there afterwards. Makes one folder only.
bool CreateDirectory(const char16_t* path, uint32_t attributes);
bool CopyFile(const char16_t* from, const char16_t* to, bool failIfExists);
// Without the flag an existing destination stays, and the answer is false.
inline constexpr uint32_t MOVEFILE_REPLACE_EXISTING = 1;
bool MoveFileEx(const char16_t* from, const char16_t* to, uint32_t flags);

// The local time, as in "yyyy-MM-dd HH:mm:SS". MM and mm are the month behind the year, the minutes behind the hour.
void GetDateString(char16_t* out, const char16_t* format);
// A random identifier, as in "0F8FAD5B-D9CB-469F-A165-70867728950E".
CQuvStringW NewGuid();

namespace filetool {
bool IsFileExist(const char16_t* path);
inline int32_t GetFileVersion(const char16_t*, char16_t*, int32_t) { return 0; }
inline void InitUnicodePrivateProfile(const char16_t*) {}
}  // namespace filetool

#include "foundation/files.h"

#include <ctime>
#include <random>
#include <tuple>

#include <unistd.h>

#include "foundation/wide_string.h"
#include "platform/log.h"

namespace {

void logUnbuilt(const char* name) { ZEL_LOG(LogPriority::Information, "template_mgr", "%s need add code", name); }

// Whether a path of this length still has room for its terminator.
bool fits(int64_t units) { return units < kPathUnits; }

}  // namespace

int32_t CompareFileTime(const FILETIME* a, const FILETIME* b) {
    if (!a) return -1;
    if (!b) return 1;
    const auto whole = [](const FILETIME& time) { return uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime; };
    return (whole(*a) > whole(*b)) - (whole(*a) < whole(*b));
}

bool operator<(const _SYSTEMTIME& a, const _SYSTEMTIME& b) {
    const auto order = [](const _SYSTEMTIME& t) {
        return std::tie(t.wYear, t.wMonth, t.wDay, t.wHour, t.wMinute, t.wSecond, t.wMilliseconds);
    };
    return order(a) < order(b);
}

bool PathRemoveFileSpec(char16_t* path) {
    char16_t* slash = quv_wcsrchr(path, u'/');
    if (!slash || !slash[1]) return false;
    slash[1] = 0;
    return true;
}

char16_t* PathRemoveBackslash(char16_t* path) {
    char16_t* slash = quv_wcsrchr(path, u'/');
    if (!slash) return nullptr;
    if (!slash[1]) *slash = 0;
    return path + quv_wcslen(path);
}

char16_t* PathAddBackslash(char16_t* path) {
    if (!path) return nullptr;
    char16_t* end = path + quv_wcslen(path);
    if ((end > path && end[-1] == u'/') || !fits(end - path + 1)) return end;
    *end++ = u'/';
    *end = 0;
    return end;
}

bool PathAppend(char16_t* path, const char16_t* component) {
    const int32_t length = quv_wcslen(path);
    const int32_t more = quv_wcslen(component);
    if (length == 0 || more == 0) return false;
    const bool needsSlash = path[length - 1] != u'/';
    if (!fits(int64_t{length} + needsSlash + more)) return false;
    if (needsSlash) path[length] = u'/';
    quv_wcscpy(path + length + needsSlash, component);
    return true;
}

bool PathRemoveExtension(char16_t* path) {
    char16_t* dot = PathFindExtension(path);
    if (!dot) return false;
    *dot = 0;
    return true;
}

bool PathRenameExtension(char16_t* path, const char16_t* extension) {
    char16_t* dot = PathFindExtension(path);
    const int32_t more = quv_wcslen(extension);
    if (!dot || more == 0 || !fits(dot - path + more)) return false;
    quv_wcscpy(dot, extension);
    return true;
}

const char16_t* PathFindFileName(const char16_t* path) {
    const auto whole = ViewOf(path);
    if (whole.empty()) return path;
    const size_t slash = whole.substr(0, whole.size() - 1).rfind(u'/');
    return slash == whole.npos ? path : path + slash + 1;
}

const char16_t* PathFindExtension(const char16_t* path) {
    const char16_t* dot = quv_wcsrchr(path, u'.');
    return dot && !quv_wcschr(dot, u'/') ? dot : nullptr;
}

int32_t _wsplitpath(const char16_t* path, char16_t*, char16_t*, char16_t* name, char16_t*) {
    const char16_t* found = PathFindFileName(path);
    const int32_t length = quv_wcslen(found);
    if (length == 0 || !fits(length)) return -1;
    quv_wcscpy(name, found);
    return 0;
}

char16_t* PathCombine(char16_t*, const char16_t*, const char16_t*) {
    logUnbuilt("PathCombine");
    return nullptr;
}

bool PathAddExtension(char16_t*, const char16_t*) {
    logUnbuilt("PathAddExtension");
    return false;
}

int32_t _trename(const char16_t*, const char16_t*) {
    logUnbuilt("_trename");
    return -1;
}

bool PathFileExists(const char16_t* path) { return access(CQuvStringA(path), F_OK) == 0; }

uint32_t GetFileSize(const char16_t* path, uint32_t*) {
    MFileInfo info;
    return MGetFileInfoW(&info, path) ? info.size : 0;
}

bool DeleteFile(const char16_t* path) { return MStreamFileDeleteW(path) != 0; }

bool CreateDirectory(const char16_t* path, uint32_t) { return path && *path && MDirectoryCreateW(path); }

bool CopyFile(const char16_t* from, const char16_t* to, bool failIfExists) {
    return MStreamFileCopyS(CQuvStringA(to), CQuvStringA(from), failIfExists) != 0;
}

bool MoveFileEx(const char16_t* from, const char16_t* to, uint32_t flags) {
    if (!(flags & MOVEFILE_REPLACE_EXISTING) && PathFileExists(to)) return false;
    return MStreamFileMoveW(to, from) != 0;
}

void GetDateString(char16_t* out, const char16_t* format) {
    const time_t now = std::time(nullptr);
    tm local{};
    localtime_r(&now, &local);

    auto rest = ViewOf(format);
    bool isTime = false;
    const auto take = [&](std::u16string_view field) {
        if (!rest.starts_with(field)) return false;
        rest.remove_prefix(field.size());
        return true;
    };
    while (!rest.empty()) {
        if (take(u"yyyy")) {
            out += MWSprintf(out, u"%04d", local.tm_year + 1900);
        } else if (take(u"dd")) {
            out += MWSprintf(out, u"%02d", local.tm_mday);
        } else if (take(u"HH")) {
            out += MWSprintf(out, u"%02d", local.tm_hour);
            isTime = true;
        } else if (take(u"MM") || take(u"mm")) {
            out += MWSprintf(out, u"%02d", isTime ? local.tm_min : local.tm_mon + 1);
        } else if (take(u"SS")) {
            out += MWSprintf(out, u"%02d", local.tm_sec);
        } else {
            if (rest[0] != u'%') *out++ = rest[0];
            rest.remove_prefix(1);
        }
    }
    *out = 0;
}

CQuvStringW NewGuid() {
    // The system's own source: identifiers must not repeat when two books begin in the same second.
    std::random_device source;
    const uint32_t a = source(), b = source(), c = source(), d = source();
    return MWFormat(u"%08X-%04X-4%03X-%04X-%04X%08X", a, b >> 16, b & 0xFFF, (c >> 16 & 0x3FFF) | 0x8000, c & 0xFFFF,
                    d);
}

bool filetool::IsFileExist(const char16_t* path) { return MStreamFileExistsW(path) != 0; }

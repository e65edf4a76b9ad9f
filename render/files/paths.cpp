/*
 * Takes paths apart and joins them as plain text, without looking at the disk. Most functions read
 * through viewOf(), which turns null into an empty path. MakeFilePath() counts the leading steps
 * up with skipSegment() and has GetParentDir() climb that many levels.
 */
#include "render/files/paths.h"

#include <algorithm>
#include <string_view>

#include "platform/platform.h"

namespace DozezUveraEngine::CUtil {
namespace {

constexpr std::string_view kSeparators = "/\\";
constexpr size_t kNowhere = std::string_view::npos;

std::string_view viewOf(const char* path) { return path ? path : ""; }

bool hasScheme(const char* path, std::string_view scheme) {
    return path && MSCsNICmp(path, scheme.data(), uint32_t(scheme.size())) == 0;
}

bool skipSegment(std::string_view& path, std::string_view name) {
    // The name must be a whole segment with a separator behind it, so neither ".." alone nor
    // "..x/" counts.
    if (path.size() <= name.size() || !path.starts_with(name) || !isSeparator(path[name.size()])) return false;
    path.remove_prefix(name.size() + 1);
    return true;
}

}  // namespace

char* CopyString(MMemContext memory, const char* text) {
    // A null text and a failed allocation both give null. The copy has to go back to FreeString()
    // with the same memory handle.
    char* const copy = text ? static_cast<char*>(MMemAlloc(memory, MSCsLen(text) + size_t{1})) : nullptr;
    return copy ? MSCsCpy(copy, text) : nullptr;
}

void FreeString(MMemContext memory, char* text) { MMemFree(memory, text); }

const char* GetFileName(const char* path) {
    const size_t last = viewOf(path).find_last_of(kSeparators);
    // Points into the given path, so it lives no longer than that. Null comes back as null.
    return last == kNowhere ? path : path + last + 1;
}

const char* GetSuffixOfFile(const char* path) {
    const size_t dot = viewOf(path).rfind('.');
    return dot == kNowhere || dot == 0 ? nullptr : path + dot;
}

char GetDirChar(const char* path) {
    const char* const name = GetFileName(path);
    // A name that starts later than the path has a separator right before it.
    return name == path ? '/' : name[-1];
}

int32_t CmpFilePath(const char* a, const char* b) {
    const auto alike = [](char x, char y) { return x == y || (isSeparator(x) && isSeparator(y)); };
    // Null equals nothing, not even another null.
    return a && b && std::ranges::equal(viewOf(a), viewOf(b), alike) ? 0 : -1;
}

Result CheckPathNameNotNull(const char* path) { return viewOf(path).empty() ? kBadArgument : kOk; }

Result CheckPathNameInZipFile(const char* path, bool* isFolder) {
    *isFolder = !viewOf(path).empty() && isSeparator(viewOf(path).back());
    return CheckPathNameNotNull(path);
}

bool IsLocalFile(const char* path) { return hasScheme(path, "file://"); }
bool IsRemoteFile(const char* path) { return hasScheme(path, "http://"); }

Result GetIntegrityFile(const char* path, std::string* out) {
    ZEL_TRY(CheckPathNameNotNull(path));
    *out = std::string(path) + ".~temp_zelzip";
    return kOk;
}

Result GetParentDir(const char* path, std::string* out, int32_t levels) {
    const std::string_view whole = viewOf(path);
    if (levels < 0 || whole.size() < (levels == 0 ? 2 : 3)) return kBadArgument;
    // Starting at the last character keeps a closing separator out of the search. For "/a/b/c/"
    // and two levels, end goes from 6 to 4 to 2, which leaves "/a/".
    size_t end = whole.size() - 1;
    for (int32_t level = 0; level < levels; ++level) {
        end = whole.substr(0, end).find_last_of(kSeparators);
        if (end == kNowhere) return kBadArgument;
    }
    *out = std::string(whole.substr(0, levels == 0 ? end : end + 1));
    return kOk;
}

Result MakeFilePath(const char* folder, const char* relative, std::string* out) {
    if (!relative || !out) return kBadArgument;
    std::string_view rest = relative;
    int32_t levels = 0;
    // Runs until a round skips nothing, so mixed steps work: "./../x" gives one level and "x".
    for (bool skipped = true; skipped;) {
        const bool goesUp = skipSegment(rest, "..");
        levels += goesUp;
        skipped = goesUp || skipSegment(rest, ".");
    }
    std::string path(viewOf(folder));
    // A null folder is accepted only without steps up, since it has no parent. The output is
    // written last, so a failure leaves it alone.
    if (levels) ZEL_TRY(GetParentDir(folder, &path, levels));
    *out = path.append(rest);
    return kOk;
}

}  // namespace DozezUveraEngine::CUtil

/*
 * Creates, searches, measures and removes folders through the platform's search functions.
 * Removing and measuring go depth first: each lists the inner folders, calls itself for them and
 * then handles the files. Both rely on paths that end with a separator, because patterns and names
 * are simply appended, and checkFolder() refuses others before anything is listed.
 */
#include "render/files/folders.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/platform.h"
#include "render/files/paths.h"

namespace DozezUveraEngine::CUtil {
namespace {

constexpr uint32_t kFiles = 0, kFolders = 1;
constexpr size_t kLongestName = 255;

// Full paths. The platform counts links to folders as files, so no walk follows them.
std::vector<std::string> find(const std::string& pattern, uint32_t kind) {
    std::vector<std::string> found;
    const MDirHandle search = MDirStartFindS(pattern.c_str(), kind);
    // Room for the folder part, the longest name and the closing zero.
    std::vector<char> entry(pattern.size() + kLongestName + 1);
    for (uint32_t itsKind; MDirFindNextS(search, entry.data(), uint32_t(entry.size()), &itsKind);)
        found.emplace_back(entry.data());
    MDirEndFind(search);
    return found;
}

std::vector<std::string> filesIn(const std::string& folder) { return find(folder + "*.*", kFiles); }

// Each with its closing separator.
std::vector<std::string> foldersIn(const std::string& folder) {
    std::vector<std::string> inner = find(folder + "*.*", kFolders);
    // These two entries would lead the recursion back into the same folder or up into its parent.
    // They must go before the separator is added, while GetFileName() still finds a name.
    std::erase_if(inner, [](const std::string& path) {
        const std::string_view name = GetFileName(path.c_str());
        return name == "." || name == "..";
    });
    for (std::string& path : inner) path += folder.back();
    return inner;
}

Result checkFolder(const char* path) {
    bool isFolder;
    ZEL_TRY(CheckPathNameInZipFile(path, &isFolder));
    return isFolder ? kOk : kBadArgument;
}

}  // namespace

bool IsDirExist(const char* folder) { return MIsDirectoryS(folder); }

Result CreateDir(const char* folder) {
    if (IsDirExist(folder)) return kOk;
    // Parents are made first: for "/a/b/" that is "/a/". A path with no parent to name, such as
    // "a/", is created directly.
    if (std::string parent; GetParentDir(folder, &parent) == kOk) ZEL_TRY(CreateDir(parent.c_str()));
    return MDirectoryCreateS(folder) ? kOk : kWriteFailed;
}

Result SearchFileOrDirInDir(const char* folder, const char* pattern, bool isFile, std::string* out) {
    if (!folder || !pattern || !out) return kBadArgument;
    const std::vector<std::string> found = find(std::string(folder) + pattern, isFile ? kFiles : kFolders);
    if (!found.empty()) *out = found.front();
    return kOk;
}

Result SearchFileInDir(const char* folder, const char* pattern, std::string* out) {
    return SearchFileOrDirInDir(folder, pattern, true, out);
}

Result RemoveDirEx(const char* folder, bool keepFolder) {
    ZEL_TRY(checkFolder(folder));
    Result result = kOk;
    // A failure does not end the loop, so as much as possible is removed. The first failure of an
    // inner folder is kept, unless a file below fails as well.
    for (const std::string& inner : foldersIn(folder))
        if (const Result failure = RemoveDir(inner.c_str()); result == kOk) result = failure;
    for (const std::string& file : filesIn(folder))
        if (!MStreamFileDeleteS(file.c_str())) result = kDeleteFailed;
    if (!keepFolder) MDirectoryRemoveS(folder);
    return result;
}

Result RemoveDir(const char* folder) { return RemoveDirEx(folder, false); }

Result GetDirSize(const char* folder, int32_t* size) {
    if (!size) return kBadArgument;
    *size = 0;
    ZEL_TRY(checkFolder(folder));
    // The sum is made in 64 bits and then capped: 2147483000 and 1000 give 2147483647 instead of
    // overflowing.
    const auto add = [size](int64_t bytes) { *size = int32_t(std::min<int64_t>(*size + bytes, INT32_MAX)); };
    for (const std::string& inner : foldersIn(folder)) {
        int32_t bytes;
        ZEL_TRY(GetDirSize(inner.c_str(), &bytes));
        add(bytes);
    }
    for (const std::string& file : filesIn(folder)) {
        MFileInfo info;
        if (!MGetFileInfoS(&info, file.c_str())) return kReadFailed;
        add(info.size);
    }
    return kOk;
}

}  // namespace DozezUveraEngine::CUtil

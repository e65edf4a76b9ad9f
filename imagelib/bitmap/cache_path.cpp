#include <cstring>
#include <string>

#include "imagelib/bitmap/bitmap.h"
#include "platform/platform.h"

// The scaled copy of D/a.jpg lies in D/_cache, in a folder for its size, as a.jpg.tn.

namespace {

bool isSeparator(char c) { return c == '/' || c == '\\'; }

bool endsWithSeparator(const std::string& path) { return !path.empty() && isSeparator(path.back()); }

// The path's folder, and where its last separator was.
int32_t cutToFolder(std::string& path) {
    const size_t last = path.find_last_of("/\\");
    if (last == path.npos) {
        path.clear();
        return -1;
    }
    // Of a doubled separator one stays.
    path.resize(last > 0 && isSeparator(path[last - 1]) ? last : last + 1);
    return int32_t(last);
}

// The folder above.
void cutLastFolder(std::string& folder) {
    if (endsWithSeparator(folder)) folder.pop_back();
    cutToFolder(folder);
}

// The folder as it is called below the new root. Without a match its topmost folder is taken for the old root.
std::string movedFolder(const std::string& folder, const std::string& oldRoot, const std::string& newRoot) {
    std::string prefix = folder, top;
    for (; !prefix.empty(); cutLastFolder(prefix)) {
        top = prefix;
        std::string candidate = prefix;
        if (!endsWithSeparator(oldRoot) && endsWithSeparator(candidate)) candidate.pop_back();
        if (MSCsICmp(candidate.c_str(), oldRoot.c_str()) == 0) break;
    }
    return newRoot + (endsWithSeparator(newRoot) ? "" : "/") + folder.substr(top.size());
}

}  // namespace

int32_t TransFolderPath(char* path) {
    if (!path) return -1;
    std::string folder = path;
    const int32_t index = cutToFolder(folder);
    path[folder.size()] = '\0';
    return index;
}

Result MdGetCacheFile(const char* path, const char* oldRoot, const char* newRoot, int32_t width, int32_t height,
                      char* cachePath, int32_t bytes) {
    if (!path || !cachePath || width < 1 || height < 1 || !oldRoot != !newRoot) return kBadArgument;
    std::string folder = path;
    const int32_t index = cutToFolder(folder);
    if (index == 0) return kBadArgument;
    const std::string name = path + index + 1;
    if (oldRoot) folder = movedFolder(folder, oldRoot, newRoot);
    if (!endsWithSeparator(folder)) folder += '/';
    // Numbers that other versions of the cache look for.
    const auto sizeName = [](int32_t length) { return std::to_string(int64_t{length} * 98); };
    const std::string made = folder + "_cache/" + sizeName(width) + sizeName(height) + '/' + name + ".tn";
    if (bytes < 0 || made.size() >= size_t(bytes)) return kBadArgument;
    std::memcpy(cachePath, made.c_str(), made.size() + 1);
    return kOk;
}

/*
 * Lists a folder by a pattern, once for C++ callers as a vector and once behind a handle that is
 * read step by step. Both go through find, which reads the whole folder, filters and sorts before
 * anything is handed out. A handle therefore walks a snapshot: what changes in the folder
 * afterwards does not show.
 */
#include "platform/files.h"
#include "platform/platform.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>

struct MDirRecord {
    std::vector<std::string> paths;
    // The index of the path to look at next. It also moves past paths that did not fit the
    // caller's buffer.
    size_t next;
    EntryKind kind;
};

namespace {

char folded(char letter) { return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + ('a' - 'A')) : letter; }

// Counts the byte at the start and the UTF-8 continuation bytes, 10xxxxxx, after it: E7 85 A7
// gives 3.
size_t characterBytes(std::string_view text, size_t at) {
    size_t end = at + 1;
    while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
    return end - at;
}

// Walks both texts once and, on a mismatch, goes back to the last star only, letting it take one
// more character. For "a.b.c" and "a*.*c" the second star starts empty at "b", fails against "c"
// twice, grows to "b." and then matches. An earlier star need not be tried again, since the later
// one can take up whatever is left.
bool matches(std::string_view name, std::string_view wildcard) {
    if (wildcard == "*.*") return true;
    size_t n = 0, w = 0;
    size_t lastStar = std::string_view::npos, retry = 0;
    while (n < name.size()) {
        if (w < wildcard.size() && wildcard[w] == '*') {
            lastStar = w++;
            retry = n;
        } else if (w < wildcard.size() && wildcard[w] == '?') {
            n += characterBytes(name, n);
            ++w;
        } else if (w < wildcard.size() && folded(wildcard[w]) == folded(name[n])) {
            ++n;
            ++w;
        } else if (lastStar != std::string_view::npos) {
            w = lastStar + 1;
            n = retry += characterBytes(name, retry);
        } else {
            return false;
        }
    }
    // The name is used up, so only stars, which may stand for nothing, can remain.
    return wildcard.find_first_not_of('*', w) == std::string_view::npos;
}

bool isDots(std::string_view name) { return name == "." || name == ".."; }

// A link is never a folder here, so that a recursive delete does not leave the folder it was given.
EntryKind kindOf(DIR* folder, const dirent& entry) {
    // Some file systems do not tell the type here; only then is the entry itself asked.
    if (entry.d_type != DT_UNKNOWN) return entry.d_type == DT_DIR ? EntryKind::Folder : EntryKind::File;
    struct stat status;
    const bool known = fstatat(dirfd(folder), entry.d_name, &status, AT_SYMLINK_NOFOLLOW) == 0;
    return known && S_ISDIR(status.st_mode) ? EntryKind::Folder : EntryKind::File;
}

std::optional<std::vector<std::string>> find(const std::string& pattern, EntryKind kind, bool withDots) {
    // Without a separator npos plus 1 is 0: the prefix is empty, "./" is read, and the names come
    // back bare.
    const size_t prefixBytes = pattern.find_last_of("/\\") + 1;
    const std::string prefix = pattern.substr(0, prefixBytes);
    const std::string_view wildcard = std::string_view(pattern).substr(prefixBytes);
    std::string folder = prefix.empty() ? "./" : prefix;
    if (folder.back() == '\\') folder.back() = '/';

    const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
    if (!open) return std::nullopt;
    std::vector<std::string> names;
    errno = 0;
    while (const dirent* entry = readdir(open.get())) {
        const std::string_view name = entry->d_name;
        if (matches(name, wildcard) && kindOf(open.get(), *entry) == kind && (withDots || !isDots(name)))
            names.emplace_back(name);
        // readdir returns null both at the end and on an error, and only errno tells them apart.
        // It is cleared each time because fstatat in kindOf may have set it.
        errno = 0;
    }
    if (errno != 0) return std::nullopt;

    // Sorted before the prefix is added, because isDots knows only the bare names.
    std::sort(names.begin(), names.end(),
              [](const std::string& a, const std::string& b) { return isDots(a) != isDots(b) ? isDots(a) : a < b; });
    for (std::string& name : names) name.insert(0, prefix);
    return names;
}

}  // namespace

std::optional<std::vector<std::string>> listFolder(const std::string& pattern, EntryKind kind) {
    return find(pattern, kind, false);
}

MDirHandle MDirStartFindS(const char* pattern, uint32_t kind) {
    if (!pattern || kind > 1) return nullptr;
    auto paths = find(pattern, static_cast<EntryKind>(kind), true);
    if (!paths) return nullptr;
    return new (std::nothrow) MDirRecord{std::move(*paths), 0, static_cast<EntryKind>(kind)};
}

int32_t MDirFindNextS(MDirHandle search, char* path, uint32_t pathBytes, uint32_t* kind) {
    if (!search || !path) return 0;
    while (search->next < search->paths.size()) {
        const std::string& found = search->paths[search->next++];
        // The closing zero needs a byte too. A cut path could name another file, so a longer one
        // is passed over.
        if (found.size() >= pathBytes) continue;
        std::memcpy(path, found.c_str(), found.size() + 1);
        if (kind) *kind = static_cast<uint32_t>(search->kind);
        return 1;
    }
    return 0;
}

void MDirEndFind(MDirHandle search) { delete search; }

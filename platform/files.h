#pragma once

#include "platform/export.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Files and folders by path, for C++ callers. All paths are in UTF-8 and of any length.

// Copying names its two paths, so that exchanged arguments do not compile.
struct To {
    explicit To(std::string where) : path(std::move(where)) {}
    std::string path;
};
struct From {
    explicit From(std::string where) : path(std::move(where)) {}
    std::string path;
};
enum class Existing { Replace, Keep };

// True when the target stands complete. Until then an existing target stays as it was; with Keep it stays for good, and
// the answer is false.
ZEL_EXPORT bool copyFile(const To& to, const From& from, Existing existing);

// Brings the names in the file's folder to the disk. Until then a phone that loses its power may forget a new or
// renamed file, whose own bytes were there. Folders that cannot be waited for are left to the system.
ZEL_EXPORT void syncFolderOf(const std::string& file);

// What tells two files apart that stand under one path, one after the other.
struct FileStamp {
    uint64_t file = 0;
    int64_t bytes = 0;
    int64_t seconds = 0;
    int64_t nanoseconds = 0;
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};
// Nothing while there is no file.
ZEL_EXPORT std::optional<FileStamp> stampOf(const std::string& path);

enum class EntryKind : uint32_t { File, Folder };

// The full paths of all files or folders that match, in byte order of their names; nothing when the folder cannot be
// read. Only what follows the pattern's last separator is a wildcard: '*' any run, '?' one character, ASCII letters in
// either case, and "*.*" matches every name. A link to a folder counts as a file. "." and ".." are left out.
ZEL_EXPORT std::optional<std::vector<std::string>> listFolder(const std::string& pattern, EntryKind kind);

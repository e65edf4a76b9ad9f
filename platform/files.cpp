/*
 * Works on files and folders by path through the system's own calls. Questions about a path go
 * through statusOf, which follows links, so a link answers for what it leads to; where the link
 * itself matters, lstat is used. Copies are written to a NewFile and count only once it commits,
 * and a move falls back on such a copy when rename cannot cross file systems.
 */
#include "platform/files.h"

#include "platform/new_file.h"
#include "platform/platform.h"
#include "platform/text.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <limits>

namespace {

// A null path, a missing file and a link that leads nowhere all give nothing.
std::optional<struct stat> statusOf(const char* path) {
    struct stat status;
    if (!path || stat(path, &status) != 0) return std::nullopt;
    return status;
}

// Inode numbers are unique only within one device, so both must agree. Two missing files are not
// the same file.
bool sameFile(const std::optional<struct stat>& a, const std::optional<struct stat>& b) {
    return a && b && a->st_dev == b->st_dev && a->st_ino == b->st_ino;
}

template <class Number>
uint32_t limited(Number value) {
    constexpr Number kMost = std::numeric_limits<uint32_t>::max();
    return static_cast<uint32_t>(std::clamp<Number>(value, 0, kMost));
}

bool moveFile(const char* from, const char* to) {
    struct stat source;
    if (lstat(from, &source) != 0) return false;
    const bool same = sameFile(statusOf(from), statusOf(to));
    // A link that took the place of its own file would be all that is left.
    if (same && S_ISLNK(source.st_mode)) return false;
    if (rename(from, to) == 0) return true;
    // For one file under two names copyFile answers true without writing, so going on with same
    // set would unlink the only data.
    if (errno != EXDEV || same) return false;

    // Another file system: a copy that keeps the time, because photos are sorted by it. The source goes last.
    const timespec times[] = {source.st_atim, source.st_mtim};
    if (!copyFile(To(to), From(from), Existing::Replace)) return false;
    // The answer is not looked at: a time that cannot be set does not stop the move.
    utimensat(AT_FDCWD, to, times, 0);
    // The new name has to reach the disk before the old one goes, or a loss of power could leave
    // neither.
    syncFolderOf(to);
    return unlink(from) == 0;
}

}  // namespace

std::optional<FileStamp> stampOf(const std::string& path) {
    const auto status = statusOf(path.c_str());
    if (!status) return std::nullopt;
    return FileStamp{status->st_ino, status->st_size, status->st_mtim.tv_sec, status->st_mtim.tv_nsec};
}

bool copyFile(const To& to, const From& from, Existing existing) {
    const auto source = statusOf(from.path.c_str());
    if (!source || !S_ISREG(source->st_mode)) return false;
    // lstat, so that with Keep even a link that leads nowhere counts as existing.
    struct stat old;
    if (existing == Existing::Keep && lstat(to.path.c_str(), &old) == 0) return false;
    if (sameFile(source, statusOf(to.path.c_str()))) return true;

    const MStreamHandle input = MStreamOpenFromFileS(from.path.c_str(), kOpenToRead);
    if (!input) return false;
    NewFile target(to.path);
    const uint32_t size = MStreamGetSize(input);
    const bool copied = MStreamCopy(input, target.stream(), size) == size;
    MStreamClose(input);
    return copied && target.commit();
}

void syncFolderOf(const std::string& file) {
    // "/a/b" gives "/a/.", and a bare "b" gives ".", because rfind's npos plus 1 is 0.
    const std::string folder = file.substr(0, file.rfind('/') + 1) + ".";
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    fsync(descriptor);
    close(descriptor);
}

int32_t MStreamFileExistsS(const char* path) {
    const auto status = statusOf(path);
    return status && !S_ISDIR(status->st_mode);
}

int32_t MStreamFileExistsW(const MWChar* path) { return path && MStreamFileExistsS(toUtf8(path).c_str()); }

uint32_t MStreamFileGetSizeS(const char* path) {
    const auto status = statusOf(path);
    return status && !S_ISDIR(status->st_mode) ? limited(status->st_size) : 0;
}

// Unlinking a link removes the link and leaves its target. Folders are refused.
int32_t MStreamFileDeleteS(const char* path) { return path && unlink(path) == 0; }

int32_t MStreamFileCopyS(const char* destination, const char* source, int32_t failIfExists) {
    if (!destination || !source) return 0;
    return copyFile(To(destination), From(source), failIfExists ? Existing::Keep : Existing::Replace);
}

int32_t MStreamFileMoveS(const char* from, const char* to) { return from && to && moveFile(from, to); }

int32_t MStreamFileRenameS(const char* from, const char* to) { return MStreamFileMoveS(from, to); }

int32_t MGetFileInfoS(MFileInfo* info, const char* path) {
    const auto status = statusOf(path);
    if (!info || !status) return 0;
    *info = {};
    info->kind = S_ISDIR(status->st_mode);
    info->size = limited(status->st_size);
    // The last change of the inode, which new permissions also cause; it is not the time of
    // creation.
    info->changed = limited(status->st_ctim.tv_sec);
    info->modified = limited(status->st_mtim.tv_sec);
    return 1;
}

int32_t MIsDirectoryS(const char* path) {
    const auto status = statusOf(path);
    return status && S_ISDIR(status->st_mode);
}

// mkdir also fails when the name is taken; that counts as success only if a folder has it.
int32_t MDirectoryCreateS(const char* path) { return path && (mkdir(path, 0777) == 0 || MIsDirectoryS(path)); }

int32_t MDirectoryRemoveS(const char* path) { return path && rmdir(path) == 0; }

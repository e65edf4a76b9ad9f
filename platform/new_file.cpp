#include "platform/new_file.h"

#include "platform/file_stream.h"
#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <charconv>
#include <climits>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <new>

namespace {

// Then the process, a dash, and a number of its own.
constexpr std::string_view kTemporary = ".new-";
constexpr time_t kAbandonedAfter = 60 * 60;  // seconds

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// The path that a chain of links ends at, whether there is a file or not; nothing when the chain goes in circles.
std::string followLinks(std::string path) {
    for (int links = 0; links < 40; ++links) {
        char target[PATH_MAX];
        const ssize_t length = readlink(path.c_str(), target, sizeof target);
        if (length <= 0) return path;
        const std::string next(target, static_cast<size_t>(length));
        path = next.front() == '/' ? next : folderOf(path).append(next);
    }
    return {};
}

// The name is short and not derived from the target's, which may already be as long as a name can be.
int createBeside(const std::string& target, std::string& path) {
    static std::atomic<uint32_t> counter{0};
    const std::string start = folderOf(target).append(kTemporary) + std::to_string(getpid()) + "-";
    for (int attempt = 0; attempt < 1000; ++attempt) {
        path = start + std::to_string(counter++);
        const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (descriptor >= 0 || errno != EEXIST) return descriptor;
    }
    return -1;
}

// The process that has made a temporary file; 0 for all other names.
pid_t makerOf(std::string_view name) {
    if (!name.starts_with(kTemporary)) return 0;
    pid_t process = 0;
    uint32_t number = 0;
    const char* const end = name.data() + name.size();
    const char* const dash = std::from_chars(name.data() + kTemporary.size(), end, process).ptr;
    if (dash == end || *dash != '-') return 0;
    const auto [last, error] = std::from_chars(dash + 1, end, number);
    return error == std::errc() && last == end ? process : 0;
}

// What killed processes have left. It must be old: others may write into the folder from a machine of their own.
void removeAbandoned(const std::string& folder) {
    const auto files = listFolder(std::string(folder).append(kTemporary) + "*", EntryKind::File);
    for (const std::string& path : files.value_or(std::vector<std::string>())) {
        const pid_t maker = makerOf(std::string_view(path).substr(folder.size()));
        struct stat status;
        if (maker > 0 && kill(maker, 0) != 0 && errno == ESRCH && lstat(path.c_str(), &status) == 0 &&
            std::time(nullptr) - status.st_mtime >= kAbandonedAfter)
            unlink(path.c_str());
    }
}

bool takeRights(int descriptor, const struct stat& old) {
    struct stat status;
    if (fstat(descriptor, &status) != 0) return false;
    // Only the administrator can give a file away; for others the new file is their own.
    if ((status.st_uid != old.st_uid || status.st_gid != old.st_gid) &&
        fchown(descriptor, old.st_uid, old.st_gid) != 0 && errno != EPERM)
        return false;
    // Storage without rights of its own, like a memory card, refuses to change them.
    return fchmod(descriptor, old.st_mode & 07777) == 0 || errno == EPERM || errno == ENOSYS;
}

}  // namespace

NewFile::NewFile(const std::string& path) { start(path); }

NewFile::NewFile(MStreamHandle openFile) {
    auto* file = dynamic_cast<FileStream*>(openFile);
    if (!file || !file->writable()) return;
    start(file->findPath());
    m_successor = file;
}

void NewFile::start(const std::string& path) {
    m_target = followLinks(path);
    if (m_target.empty() || m_target.back() == '/') return;
    struct stat old;
    const bool replaces = stat(m_target.c_str(), &old) == 0;
    if (replaces && (!S_ISREG(old.st_mode) || access(m_target.c_str(), W_OK) != 0)) return;

    removeAbandoned(folderOf(m_target));
    const int descriptor = createBeside(m_target, m_temporary);
    if (descriptor < 0) return;
    if (!replaces || takeRights(descriptor, old))
        m_file.reset(new (std::nothrow) FileStream(descriptor, true, m_temporary));
    if (m_file) return;
    close(descriptor);
    unlink(m_temporary.c_str());
}

NewFile::~NewFile() {
    if (m_file) unlink(m_temporary.c_str());
}

MStreamHandle NewFile::stream() const { return m_file.get(); }

bool NewFile::commit() {
    if (!m_file) return false;
    const std::unique_ptr<FileStream> file = std::move(m_file);
    if (!file->sync() || rename(m_temporary.c_str(), m_target.c_str()) != 0) {
        unlink(m_temporary.c_str());
        return false;
    }
    if (m_successor) m_successor->takeFileOf(*file);
    return true;
}

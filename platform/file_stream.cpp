/*
 * Buffers a file's reads and writes in one window, the stretch of the file that m_buffer holds
 * from m_windowStart on. Large reads and writes go around it. Small writes gather in a single
 * waiting range inside the window, which flush puts into the file before the window moves or a
 * large transfer starts. Transfers name their own offset, so m_position alone says where the
 * stream stands. A write that fell short makes close and sync fail later.
 */
#include "platform/file_stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <new>
#include <utility>

#include "platform/platform.h"

namespace {

// Readers step back a little; the window keeps these bytes in front of the position when it moves on.
constexpr uint32_t kStepBack = 256;
// After a jump little is read, because the next jump may be near; reading on doubles it.
constexpr uint32_t kFirstReach = 4096;

template <class Call>
ssize_t untilNotInterrupted(Call call) {
    ssize_t moved;
    do moved = call();
    while (moved < 0 && errno == EINTR);
    return moved;
}

int openFlags(uint32_t mode) {
    constexpr uint32_t kOpenEmptyToo = 5;
    switch (mode) {
        case kOpenToRead:
            return O_RDONLY;
        case kOpenEmpty:
        case kOpenEmptyToo:
            // Writing modes read as well, because the window is filled from the same descriptor.
            return O_RDWR | O_CREAT | O_TRUNC;
        case kOpenToChange:
            return O_RDWR | O_CREAT;
        default:
            return -1;
    }
}

}  // namespace

std::unique_ptr<FileStream> FileStream::open(const std::string& path, uint32_t mode) {
    const int flags = openFlags(mode);
    if (flags < 0) return nullptr;
    const int descriptor = ::open(path.c_str(), flags | O_CLOEXEC, 0666);
    if (descriptor < 0) return nullptr;
    struct stat status;
    // A folder can be opened for reading too, so it is refused here, like a file whose size
    // exceeds kLimit.
    if (fstat(descriptor, &status) == 0 && !S_ISDIR(status.st_mode) && status.st_size <= kLimit)
        if (auto* stream = new (std::nothrow) FileStream(descriptor, mode != kOpenToRead, path))
            return std::unique_ptr<FileStream>(stream);
    ::close(descriptor);
    return nullptr;
}

FileStream::FileStream(int descriptor, bool writable, std::string path)
    : m_descriptor(descriptor), m_writable(writable), m_path(std::move(path)) {
    m_window = m_buffer;
}

FileStream::~FileStream() {
    // Nothing is flushed here; waiting bytes reach the file only if close, sync or another flush
    // came before.
    if (m_descriptor >= 0) ::close(m_descriptor);
}

bool FileStream::close() {
    const bool taken = flush();
    // Some file systems tell only now that the disk is full. An interrupted call has closed the file all the same.
    const bool closed = ::close(std::exchange(m_descriptor, -1)) == 0 || errno == EINTR;
    return taken && closed && !m_fellShort;
}

bool FileStream::sync() { return flush() && !m_fellShort && fsync(m_descriptor) == 0; }

bool FileStream::flush() {
    while (m_waitingStart < m_waitingEnd) {
        const ssize_t written = untilNotInterrupted([&] {
            return pwrite(m_descriptor, m_buffer + m_waitingStart, m_waitingEnd - m_waitingStart,
                          off_t{m_windowStart} + m_waitingStart);
        });
        if (written <= 0) return false;
        // A failure later on keeps the rest waiting: if 60 of 100 bytes went out, the next flush
        // starts at the 61st.
        m_waitingStart += static_cast<uint32_t>(written);
    }
    m_waitingStart = m_waitingEnd = 0;
    return true;
}

void FileStream::dropWindow() { m_windowBytes = m_waitingStart = m_waitingEnd = 0; }

ssize_t FileStream::readAt(uint32_t position, uint8_t* to, uint32_t bytes) {
    const ssize_t got = untilNotInterrupted([&] { return pread(m_descriptor, to, bytes, off_t{position}); });
    // Callers treat an error like the end of the file; the flag keeps the two apart.
    if (got < 0) m_lostReads = true;
    return got;
}

void FileStream::moveWindow() {
    // If waiting bytes can't be written, the window stays, since refilling the buffer would
    // destroy them.
    if (!flush()) return;
    const bool readingOn = m_position == m_windowStart + m_windowBytes;
    // Reading on from the window's end turns a reach of 4096 into 8192, up to the size of the
    // buffer. Any other position starts again at 4096.
    m_reach = readingOn ? std::clamp<uint32_t>(m_reach * 2, kFirstReach, sizeof m_buffer) : kFirstReach;
    // Position 10000 gives a start of 9744, position 100 a start of 0.
    m_windowStart = m_position - std::min(m_position, kStepBack);
    const uint32_t wanted = std::min(m_reach, kLimit - m_windowStart);
    const ssize_t got = readAt(m_windowStart, m_buffer, wanted);
    m_windowBytes = got > 0 ? static_cast<uint32_t>(got) : 0;
}

uint32_t FileStream::readBeyondWindow(uint8_t* to, uint32_t bytes) {
    uint32_t done = 0;
    while (done < bytes) {
        const uint32_t left = bytes - done;
        // Unsigned on purpose: a position in front of the window wraps to a huge number and so
        // counts as outside.
        const bool inWindow = m_position - m_windowStart < m_windowBytes;
        if (!inWindow && left >= sizeof m_buffer) {
            // Bytes still waiting may lie in the range to be read, and this read takes them from
            // the file.
            if (!flush()) break;
            const uint32_t wanted = std::min(left, kLimit - m_position);
            const ssize_t got = readAt(m_position, to + done, wanted);
            if (got <= 0) break;
            done += static_cast<uint32_t>(got);
            m_position += static_cast<uint32_t>(got);
            continue;
        }
        const auto piece = peek();
        if (piece.empty()) break;
        const uint32_t taken = std::min(left, static_cast<uint32_t>(piece.size()));
        std::memcpy(to + done, piece.data(), taken);
        done += taken;
        m_position += taken;
    }
    return done;
}

uint32_t FileStream::write(const uint8_t* from, uint32_t bytes) {
    if (!m_writable) return 0;
    const uint32_t taken = writePastBuffer(from, std::min(bytes, kLimit - m_position));
    // Remembered because a caller may not look at the count.
    if (taken < bytes) m_fellShort = true;
    return taken;
}

uint32_t FileStream::writePastBuffer(const uint8_t* from, uint32_t bytes) {
    if (bytes >= sizeof m_buffer) {
        // Older bytes go first, so that the new ones win where both overlap. The window is then
        // dropped, as it may hold what the file no longer does.
        if (!flush()) return 0;
        dropWindow();
        uint32_t done = 0;
        while (done < bytes) {
            const ssize_t written =
                untilNotInterrupted([&] { return pwrite(m_descriptor, from + done, bytes - done, off_t{m_position}); });
            if (written <= 0) break;
            done += static_cast<uint32_t>(written);
            m_position += static_cast<uint32_t>(written);
        }
        return done;
    }

    // Wraps to a huge number when the position is in front of the window, and then doesn't fit.
    uint32_t at = m_position - m_windowStart;
    const bool fits = at <= m_windowBytes && at + bytes <= sizeof m_buffer;
    // Only what the caller wrote goes into the file: bytes between two writes may have changed there since.
    const bool adjoins = at <= m_waitingEnd && at + bytes >= m_waitingStart;
    if (!fits || !adjoins) {
        if (!flush()) return 0;
        if (!fits) {
            dropWindow();
            m_windowStart = m_position;
            at = 0;
        }
        // Starts a new range. With 10 to 20 waiting, a write at 20 extends the range, but one at
        // 30 flushes it and begins its own.
        m_waitingStart = m_waitingEnd = at;
    }
    std::memcpy(m_buffer + at, from, bytes);
    m_position += bytes;
    // Written bytes belong to the window at once, so a read finds them before they are in the
    // file.
    m_windowBytes = std::max(m_windowBytes, at + bytes);
    m_waitingStart = std::min(m_waitingStart, at);
    m_waitingEnd = std::max(m_waitingEnd, at + bytes);
    return bytes;
}

uint32_t FileStream::size() {
    struct stat status;
    if (fstat(m_descriptor, &status) != 0) return 0;
    const auto stored = static_cast<uint32_t>(std::min<off_t>(status.st_size, kLimit));
    // Waiting bytes can reach past the stored end: with 1000 stored, a window from 1000 and 50
    // bytes waiting, the size is 1050.
    return m_waitingEnd > m_waitingStart ? std::max(stored, m_windowStart + m_waitingEnd) : stored;
}

bool FileStream::setSize(uint32_t bytes) {
    if (!m_writable || ftruncate(m_descriptor, off_t{bytes}) != 0) return false;
    // How much of the window lies before the new end: with a window from 900, a size of 1000 keeps
    // 100 bytes and a size of 500 none. Waiting bytes behind the end are forgotten, or a flush
    // would make the file grow again.
    const uint32_t kept = bytes - std::min(bytes, m_windowStart);
    m_windowBytes = std::min(m_windowBytes, kept);
    m_waitingEnd = std::min(m_waitingEnd, kept);
    m_waitingStart = std::min(m_waitingStart, m_waitingEnd);
    return true;
}

std::string FileStream::findPath() const {
    struct stat open;
    if (fstat(m_descriptor, &open) != 0) return {};
    // Device and inode together identify a file, so another file that has taken over the name
    // doesn't match.
    const auto leadsHere = [&](const std::string& path) {
        struct stat named;
        return stat(path.c_str(), &named) == 0 && named.st_dev == open.st_dev && named.st_ino == open.st_ino;
    };
    if (leadsHere(m_path)) return m_path;
    // Renamed since, or opened by a relative path from another working folder.
    char path[PATH_MAX];
    const std::string link = "/proc/self/fd/" + std::to_string(m_descriptor);
    const ssize_t length = readlink(link.c_str(), path, sizeof path);
    if (length <= 0) return {};
    const std::string found(path, static_cast<size_t>(length));
    // Checked again, because the link's text may no longer name the file, for instance after it
    // was deleted.
    return leadsHere(found) ? found : std::string();
}

// Discards waiting bytes instead of writing them, as they were meant for the file given away. The
// other stream gets the old descriptor and closes it.
void FileStream::takeFileOf(FileStream& other) {
    dropWindow();
    m_fellShort = false;
    std::swap(m_descriptor, other.m_descriptor);
}

/*
 * Lowers the file-size limit of the whole process while an object lives, then restores limit and
 * signal handler.
 */
#pragma once

#include <signal.h>
#include <sys/resource.h>

// A file-size limit fails writes as a full disk does.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes) {
        // By default this signal ends the process; ignored, it lets the write return an error.
        m_handler = signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        // The hard limit stays, or an ordinary process couldn't raise the soft one again.
        const rlimit limit = {bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_before);
        signal(SIGXFSZ, m_handler);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    sighandler_t m_handler;
    rlimit m_before;
};

#pragma once

#include "platform/stream.h"

#include <sys/types.h>

#include <memory>
#include <string>

// A file behind one buffer. The position is our own, so seeking costs no system call, and a target inside the buffer
// costs nothing at all. What others write into the file meanwhile is seen when the buffer moves.
class FileStream final : public MStreamRecord {
public:
    // The modes of MStreamOpenFromFileS.
    static std::unique_ptr<FileStream> open(const std::string& path, uint32_t mode);
    // Takes the descriptor over.
    FileStream(int descriptor, bool writable, std::string path);
    ~FileStream() override;

    uint32_t write(const uint8_t* from, uint32_t bytes) override;
    uint32_t size() override;
    bool setSize(uint32_t bytes) override;
    bool flush() override;
    // Also false when an earlier write moved less than it was given: many callers look at this answer alone.
    bool close() override;
    bool lostReads() const override { return m_lostReads; }

    bool writable() const { return m_writable; }
    // Brings everything to the disk; false when any bytes were lost.
    bool sync();
    // Where the open file lies now, or nothing when it has no name any more.
    std::string findPath() const;
    // Goes on with the other stream's file, at the same position. Bytes that still waited for the old file are dropped.
    void takeFileOf(FileStream& other);

private:
    uint32_t readBeyondWindow(uint8_t* to, uint32_t bytes) override;
    void moveWindow() override;
    ssize_t readAt(uint32_t position, uint8_t* to, uint32_t bytes);
    uint32_t writePastBuffer(const uint8_t* from, uint32_t bytes);
    void dropWindow();

    int m_descriptor;
    bool m_writable;
    bool m_fellShort = false;
    bool m_lostReads = false;
    std::string m_path;
    // The part of the window that the file does not have yet.
    uint32_t m_waitingStart = 0;
    uint32_t m_waitingEnd = 0;
    uint32_t m_reach = 0;
    uint8_t m_buffer[64 * 1024];
};

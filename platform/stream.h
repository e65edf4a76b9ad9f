#pragma once

#include "platform/types.h"

#include <cstring>
#include <span>

// What stands behind a stream handle. A window of the content lies in memory: all of it for a memory block, a buffer's
// worth for a file. Parsers read a few bytes at a time and step back a lot, so whatever lies in the window is served
// here, without a virtual call.
struct MStreamRecord {
public:
    // Offsets are signed 32-bit numbers at the doors, so nothing lies beyond this position.
    static constexpr uint32_t kLimit = 0x7FFFFFFF;

    MStreamRecord() = default;
    MStreamRecord(const MStreamRecord&) = delete;
    MStreamRecord& operator=(const MStreamRecord&) = delete;
    virtual ~MStreamRecord() = default;

    uint32_t read(uint8_t* to, uint32_t bytes) {
        const uint32_t at = m_position - m_windowStart;
        if (at > m_windowBytes || bytes > m_windowBytes - at) return readBeyondWindow(to, bytes);
        std::memcpy(to, m_window + at, bytes);
        m_position += bytes;
        return bytes;
    }
    virtual uint32_t write(const uint8_t* from, uint32_t bytes) = 0;

    // The next bytes as they lie in memory, as many as there are without further effort; none at the end.
    std::span<const uint8_t> peek();

    uint32_t position() const { return m_position; }
    // False leaves the position where it was.
    bool seek(int64_t target);

    virtual uint32_t size() = 0;
    virtual bool setSize(uint32_t bytes) = 0;
    // False while bytes wait that the system did not take.
    virtual bool flush() = 0;
    // The last call: false when any bytes were lost.
    virtual bool close() { return flush(); }
    // Whether the storage has ever refused a read. What looked like the end of the content may then be none.
    virtual bool lostReads() const { return false; }

protected:
    virtual uint32_t readBeyondWindow(uint8_t* to, uint32_t bytes) = 0;
    // Moves the window over the position, if there is anything to read.
    virtual void moveWindow() = 0;

    uint8_t* m_window = nullptr;
    uint32_t m_windowStart = 0;
    uint32_t m_windowBytes = 0;
    uint32_t m_position = 0;
};

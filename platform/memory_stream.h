#pragma once

#include "platform/stream.h"

// The window is the whole content, and lies in `capacity` bytes of memory.
class MemoryStream : public MStreamRecord {
public:
    uint32_t write(const uint8_t* from, uint32_t bytes) override;
    uint32_t size() override { return m_windowBytes; }
    bool setSize(uint32_t bytes) override;
    bool flush() override { return true; }

protected:
    uint32_t readBeyondWindow(uint8_t* to, uint32_t bytes) override;
    void moveWindow() override {}
    // Makes room for that many bytes, if it can.
    virtual void reserve(uint32_t) {}

    uint32_t m_capacity = 0;
};

// Over the caller's own bytes, in place, and never longer than they are.
class BlockStream final : public MemoryStream {
public:
    BlockStream(uint8_t* block, uint32_t bytes);
};

class GrowingStream final : public MemoryStream {
public:
    explicit GrowingStream(uint32_t sizeHint);
    ~GrowingStream() override;

private:
    void reserve(uint32_t bytes) override;
};

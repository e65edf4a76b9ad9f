#pragma once

#include "imagelib/components/block.h"
#include "platform/result.h"

// Streams as a whole.

// All of the stream's bytes, from its start.
Result readAll(MStreamHandle stream, Block& content, uint32_t* bytes);
Result writeAll(MStreamHandle stream, const void* content, uint32_t bytes);

class OwnedStream {
public:
    explicit OwnedStream(MStreamHandle stream) : m_stream(stream) {}
    ~OwnedStream() { MStreamClose(m_stream); }
    OwnedStream(const OwnedStream&) = delete;
    OwnedStream& operator=(const OwnedStream&) = delete;
    operator MStreamHandle() const { return m_stream; }

private:
    MStreamHandle m_stream;
};

// Empty, and growing.
inline MStreamHandle memoryStream() { return MStreamOpenFromMemoryBlock(nullptr, 4096); }

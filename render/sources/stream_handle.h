/*
 * Closes a stream with its owner, and copies one whole, into another stream or into memory,
 * without moving its reader's position.
 */
#pragma once

#include <memory>

#include "platform/platform.h"

namespace DozezUveraEngine {

struct StreamCloser {
    void operator()(MStreamHandle stream) const { MStreamClose(stream); }
};
using OwnedStreamHandle = std::unique_ptr<MStreamRecord, StreamCloser>;

// Appends all of `from`, whose position stays. False when any byte is missing.
inline bool copyWholeStream(MStreamHandle from, MStreamHandle to) {
    const uint32_t position = MStreamTell(from), size = MStreamGetSize(from);
    const bool whole = MStreamSeek(from, kFromStart, 0) == 0 && MStreamCopy(from, to, size) == size;
    // Runs after a failed copy too.
    MStreamSeek(from, kFromStart, static_cast<int32_t>(position));
    return whole;
}

// Null without memory.
inline OwnedStreamHandle copyIntoMemory(MStreamHandle stream) {
    OwnedStreamHandle copy(MStreamOpenFromMemoryBlock(nullptr, MStreamGetSize(stream)));
    if (!copy || !copyWholeStream(stream, copy.get())) return nullptr;
    // Writing has left the copy at its end; without this its reader would find no bytes.
    MStreamSeek(copy.get(), kFromStart, 0);
    return copy;
}

}  // namespace DozezUveraEngine

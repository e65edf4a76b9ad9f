/*
 * Routes the exported stream calls to the record behind the handle, after turning away null
 * handles and buffers. Opening hands out a record that the caller owns until MStreamClose deletes
 * it. Seeking changes nothing but the position; the window stays where it is until bytes are
 * wanted.
 */
#include "platform/stream.h"

#include "platform/file_stream.h"
#include "platform/memory_stream.h"
#include "platform/platform.h"
#include "platform/text.h"

#include <algorithm>
#include <memory>

std::span<const uint8_t> MStreamRecord::peek() {
    // The unsigned difference covers both sides in one test: position 10 with a window at 100
    // gives 4,294,967,206, more than any window holds.
    if (m_position - m_windowStart >= m_windowBytes) moveWindow();
    const uint32_t at = m_position - m_windowStart;
    // Still outside after the move: there is nothing to read here.
    if (at >= m_windowBytes) return {};
    return {m_window + at, m_windowBytes - at};
}

bool MStreamRecord::seek(int64_t target) {
    // A target past the end of the content is accepted, since a later write may extend up to it.
    if (target < 0 || target > kLimit) return false;
    m_position = static_cast<uint32_t>(target);
    return true;
}

MStreamHandle MStreamOpenFromFileS(const char* path, uint32_t mode) {
    if (!path) return nullptr;
    return FileStream::open(path, mode).release();
}

MStreamHandle MStreamOpenFromFileW(const MWChar* path, uint32_t mode) {
    if (!path) return nullptr;
    return FileStream::open(toUtf8(path), mode).release();
}

MStreamHandle MStreamFileCreateS(const char* path) { return MStreamOpenFromFileS(path, kOpenEmpty); }

MStreamHandle MStreamFileCreateW(const MWChar* path) { return MStreamOpenFromFileW(path, kOpenEmpty); }

MStreamHandle MStreamOpenFromMemoryBlock(void* block, uint32_t bytes) {
    if (!block) return new (std::nothrow) GrowingStream(bytes);
    return new (std::nothrow) BlockStream(static_cast<uint8_t*>(block), bytes);
}

uint32_t MStreamRead(MStreamHandle stream, void* buffer, uint32_t bytes) {
    if (!stream || !buffer || bytes == 0) return 0;
    return stream->read(static_cast<uint8_t*>(buffer), bytes);
}

uint32_t MStreamWrite(MStreamHandle stream, const void* buffer, uint32_t bytes) {
    if (!stream || !buffer || bytes == 0) return 0;
    return stream->write(static_cast<const uint8_t*>(buffer), bytes);
}

int32_t MStreamSeek(MStreamHandle stream, uint32_t origin, int32_t offset) {
    if (!stream) return 1;
    switch (origin) {
        case kFromStart:
            return !stream->seek(offset);
        case kFromEnd:
            // Summed in 64 bits to keep the sign: size 5 and offset -6 give -1, which seek
            // refuses.
            return !stream->seek(int64_t{stream->size()} + offset);
        case kFromHere:
            return !stream->seek(int64_t{stream->position()} + offset);
        default:
            return 1;
    }
}

uint32_t MStreamTell(MStreamHandle stream) { return stream ? stream->position() : 0xFFFFFFFF; }

uint32_t MStreamGetSize(MStreamHandle stream) { return stream ? stream->size() : 0; }

int32_t MStreamSetSize(MStreamHandle stream, uint32_t bytes) {
    if (!stream || bytes > MStreamRecord::kLimit || !stream->setSize(bytes)) return 1;
    // Cannot fail, as bytes was held against kLimit above.
    if (stream->position() > bytes) stream->seek(bytes);
    return 0;
}

uint32_t MStreamCopy(MStreamHandle source, MStreamHandle destination, uint32_t bytes) {
    // A stream is not copied onto itself: the write could move the window that the piece points
    // into.
    if (!source || !destination || source == destination) return 0;
    uint32_t copied = 0;
    while (copied < bytes) {
        const auto piece = source->peek();
        if (piece.empty()) break;
        const auto wanted = std::min(static_cast<uint32_t>(piece.size()), bytes - copied);
        const uint32_t written = destination->write(piece.data(), wanted);
        // peek leaves the position alone, so the source advances here, and by no more than the
        // destination took.
        source->seek(int64_t{source->position()} + written);
        copied += written;
        if (written < wanted) break;
    }
    return copied;
}

int32_t MStreamFlush(MStreamHandle stream) { return stream && stream->flush(); }

int32_t MStreamClose(MStreamHandle stream) {
    if (!stream) return 0;
    // Deletes the record after close has given its answer, whatever that is.
    const std::unique_ptr<MStreamRecord> last(stream);
    return last->close();
}

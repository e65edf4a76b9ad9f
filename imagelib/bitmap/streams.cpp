#include "imagelib/bitmap/streams.h"

#include "imagelib/bitmap/bitmap.h"

namespace {

// Streams may move less than they are asked for, as long as they move on.
template <class Move>
bool moveAll(uint32_t bytes, const Move& move) {
    for (uint32_t done = 0; done < bytes;) {
        const uint32_t moved = move(done, bytes - done);
        if (moved == 0 || moved > bytes - done) return false;
        done += moved;
    }
    return true;
}

// What goes beyond the old end is written first. A full disk shows there, while all that stood in the stream is whole.
Result overwrite(MStreamHandle stream, const uint8_t* content, uint32_t bytes) {
    const uint32_t start = MStreamTell(stream), end = MStreamGetSize(stream);
    if (start >= end || end - start >= bytes) return writeAll(stream, content, bytes);
    const uint32_t within = end - start;
    const auto seek = [&](uint32_t to) { return MStreamSeek(stream, kFromStart, int32_t(to)) == 0; };
    if (!seek(end)) return kSeekFailed;
    if (const Result result = writeAll(stream, content + within, bytes - within)) {
        MStreamSetSize(stream, end);
        seek(start);
        return result;
    }
    if (!seek(start)) return kSeekFailed;
    ZEL_TRY(writeAll(stream, content, within));
    return seek(start + bytes) ? kOk : kSeekFailed;
}

}  // namespace

Result readAll(MStreamHandle stream, Block& content, uint32_t* bytes) {
    if (MStreamSeek(stream, kFromStart, 0) != 0) return kSeekFailed;
    const uint32_t size = MStreamGetSize(stream);
    if (size > INT32_MAX) return kReadFailed;
    if (!content.reserve(size)) return kNoMemory;
    const auto read = [&](uint32_t at, uint32_t count) { return MStreamRead(stream, content.data() + at, count); };
    if (!moveAll(size, read)) return kReadFailed;
    *bytes = size;
    return kOk;
}

Result writeAll(MStreamHandle stream, const void* content, uint32_t bytes) {
    const auto write = [&](uint32_t at, uint32_t count) {
        return MStreamWrite(stream, static_cast<const uint8_t*>(content) + at, count);
    };
    // A full disk may show only when the stream's buffer goes there.
    return moveAll(bytes, write) && MStreamFlush(stream) ? kOk : kWriteFailed;
}

Result MdUtilCopyStream(MStreamHandle source, MStreamHandle destination) {
    if (!source) return kBadArgument;
    Block content;
    uint32_t bytes = 0;
    ZEL_TRY(readAll(source, content, &bytes));
    return destination ? overwrite(destination, content.data(), bytes) : kOk;
}

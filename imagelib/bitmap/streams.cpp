#include "imagelib/bitmap/streams.h"

#include <algorithm>

#include "imagelib/bitmap/bitmap.h"
#include "platform/new_file.h"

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

// A process may be killed while it writes, and the photo must outlive that: the file is exchanged as a whole. Says 5
// for what is no file, and where none can be made beside it.
Result exchange(MStreamHandle stream, const uint8_t* content, uint32_t bytes) {
    const uint32_t start = MStreamTell(stream), end = MStreamGetSize(stream);
    if (end == 0 || start > end) return kNotReady;
    NewFile file(stream);
    if (!file.stream()) return kNotReady;
    const uint32_t behind = std::min(uint64_t{start} + bytes, uint64_t{end});
    const auto seek = [&](uint32_t to) { return MStreamSeek(stream, kFromStart, int32_t(to)) == 0; };
    Block old;
    if (uint32_t size; start > 0 || behind < end) {
        const Result read = readAll(stream, old, &size);
        if (!seek(start)) return kSeekFailed;
        ZEL_TRY(read);
        if (size != end) return kReadFailed;
    }
    ZEL_TRY(writeAll(file.stream(), old.data(), start));
    ZEL_TRY(writeAll(file.stream(), content, bytes));
    ZEL_TRY(writeAll(file.stream(), old.data() + behind, end - behind));
    if (!file.commit()) return kWriteFailed;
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
    if (!destination) return kOk;
    const Result result = exchange(destination, content.data(), bytes);
    return result == kNotReady ? overwrite(destination, content.data(), bytes) : result;
}

/*
 * Replaces one range of a file with other bytes, either while copying to another stream or in the
 * file itself. For the latter, apply() overwrites when the length stays, else writes a new file if
 * it can get one, and else moves the tail up in place. The in-place ways flush after writing, so
 * that a failure shows while the old bytes are still in memory or further up in the file, and then
 * try to put them back.
 */
#include "imagelib/exif/splice.h"

#include "platform/new_file.h"

namespace exif {

namespace {

// Larger than a stream's own buffer, so that the bytes go straight to the file.
constexpr uint32_t kCopyBuffer = 512 * 1024;

Result readAt(MStreamHandle stream, uint32_t at, uint8_t* to, uint32_t bytes) {
    if (MStreamSeek(stream, kFromStart, static_cast<int32_t>(at)) != 0) return kSeekFailed;
    return MStreamRead(stream, to, bytes) == bytes ? kOk : kReadFailed;
}

Result writeAt(MStreamHandle stream, uint32_t at, ByteSpan bytes) {
    if (MStreamSeek(stream, kFromStart, static_cast<int32_t>(at)) != 0) return kSeekFailed;
    const auto size = static_cast<uint32_t>(bytes.size());
    return MStreamWrite(stream, bytes.data(), size) == size ? kOk : kWriteFailed;
}

// Reads by offset but writes on from the target's current position, so the two must be different
// streams.
Result copyRange(MStreamHandle from, uint32_t at, uint32_t end, MStreamHandle to, Buffer& buffer) {
    while (at < end) {
        const uint32_t bytes = std::min(end - at, static_cast<uint32_t>(buffer.size()));
        ZEL_TRY(readAt(from, at, buffer.data(), bytes));
        if (MStreamWrite(to, buffer.data(), bytes) != bytes) return kWriteFailed;
        at += bytes;
    }
    return kOk;
}

// Writes over what stands there, and back when that fails.
Result overwrite(MStreamHandle stream, uint32_t at, ByteSpan bytes, ByteSpan old) {
    Result result = writeAt(stream, at, bytes);
    if (result == kOk && !MStreamFlush(stream)) result = kWriteFailed;
    if (result != kOk) {
        // Whether the way back works is not looked at; the caller gets the first failure.
        writeAt(stream, at, old);
        MStreamFlush(stream);
    }
    return result;
}

// Moves the bytes [from, end) up by `distance`, last ones first. `moved` tells how far down it came, also after a
// failure: what lies above stands in its new place.
Result moveUp(MStreamHandle stream, uint32_t from, uint32_t end, uint32_t distance, Buffer& buffer, uint32_t& moved) {
    // The last bytes go first because the new place lies above the old one and may overlap it.
    // From 100 to 1000 with a buffer of 400, the parts are 600 to 1000, 200 to 600 and 100 to 200.
    moved = end;
    while (moved > from) {
        const uint32_t bytes = std::min(moved - from, static_cast<uint32_t>(buffer.size()));
        const uint32_t start = moved - bytes;
        ZEL_TRY(readAt(stream, start, buffer.data(), bytes));
        Result result = writeAt(stream, start + distance, ByteSpan(buffer).first(bytes));
        if (result == kOk && !MStreamFlush(stream)) result = kWriteFailed;
        if (result != kOk) {
            // A part may have gone over these very bytes.
            writeAt(stream, start, ByteSpan(buffer).first(bytes));
            return result;
        }
        // Lowered after the flush, so moveBack() can rely on what lies above.
        moved = start;
    }
    return kOk;
}

// Goes the other way round, lowest bytes first, since they move down. A part that can't be read is
// skipped and the rest still tried.
void moveBack(MStreamHandle stream, uint32_t from, uint32_t end, uint32_t distance, Buffer& buffer) {
    while (from < end) {
        const uint32_t bytes = std::min(end - from, static_cast<uint32_t>(buffer.size()));
        if (readAt(stream, from + distance, buffer.data(), bytes) == kOk)
            writeAt(stream, from, ByteSpan(buffer).first(bytes));
        from += bytes;
    }
}

// For a splice that brings more than it removes. With 80 bytes for 50 at 100 in a file of 1000,
// the file first grows by 30, then 150 to 1000 moves to 180, and last the 80 bytes fill 100 to
// 180.
Result growInPlace(const Splice& splice, MStreamHandle stream, uint32_t size, ByteSpan old, Buffer& buffer) {
    const uint32_t distance = static_cast<uint32_t>(splice.bytes.size()) - splice.removed;
    // Written, not only asked for: a full disk shows here, while nothing has moved yet.
    std::memset(buffer.data(), 0, buffer.size());
    Result result = kOk;
    for (uint32_t done = 0; result == kOk && done < distance;) {
        const uint32_t bytes = std::min(distance - done, static_cast<uint32_t>(buffer.size()));
        result = writeAt(stream, size + done, ByteSpan(buffer).first(bytes));
        done += bytes;
    }
    if (result == kOk && !MStreamFlush(stream)) result = kWriteFailed;
    if (result == kOk) {
        const uint32_t tail = splice.at + splice.removed;
        uint32_t moved = size;
        result = moveUp(stream, tail, size, distance, buffer, moved);
        if (result == kOk) {
            result = writeAt(stream, splice.at, splice.bytes);
            if (result == kOk && !MStreamFlush(stream)) result = kWriteFailed;
        }
        if (result == kOk) return kOk;
        // Returns just the part that had moved, then the replaced bytes; the file is cut to its
        // old size after that.
        moveBack(stream, moved, size, distance, buffer);
        writeAt(stream, splice.at, old);
    }
    MStreamSetSize(stream, size);
    MStreamFlush(stream);
    return result;
}

}  // namespace

Result copyWith(const Splice& splice, MStreamHandle from, MStreamHandle to) {
    Buffer buffer;
    if (!buffer.resize(kCopyBuffer)) return kNoMemory;
    ZEL_TRY(copyRange(from, 0, splice.at, to, buffer));
    const auto bytes = static_cast<uint32_t>(splice.bytes.size());
    if (MStreamWrite(to, splice.bytes.data(), bytes) != bytes) return kWriteFailed;
    return copyRange(from, splice.at + splice.removed, MStreamGetSize(from), to, buffer);
}

Result apply(const Splice& splice, MStreamHandle stream) {
    const KeepPosition position(stream);
    // Earlier writes that fail show here, before anything is changed.
    if (!MStreamFlush(stream)) return kWriteFailed;
    const uint32_t size = MStreamGetSize(stream);
    // A file system that fails can tell a size of 0.
    if (size < splice.at + splice.removed) return kReadFailed;
    Buffer old;
    if (!old.resize(splice.removed)) return kNoMemory;
    if (splice.removed > 0) ZEL_TRY(readAt(stream, splice.at, old.data(), splice.removed));

    // Equal bytes at both ends are left alone: for ABCDE and ABXDE a single byte is written, two
    // places further on. Without a difference nothing is written.
    if (splice.bytes.size() == splice.removed) {
        ByteSpan before = old, after = splice.bytes;
        uint32_t at = splice.at;
        while (!after.empty() && before.front() == after.front()) {
            before = before.subspan(1), after = after.subspan(1);
            ++at;
        }
        while (!after.empty() && before.back() == after.back())
            before = before.first(before.size() - 1), after = after.first(after.size() - 1);
        return after.empty() ? kOk : overwrite(stream, at, after, before);
    }

    // False when the splice reaches the end of the file, as then there is no tail to move.
    const bool moves = splice.at + splice.removed < size;
    if (moves)
        if (NewFile file(stream); file.stream()) {
            ZEL_TRY(copyWith(splice, stream, file.stream()));
            // A copy of the wrong length must not take the file's place.
            if (MStreamGetSize(file.stream()) != size - splice.removed + splice.bytes.size()) return kReadFailed;
            return file.commit() ? kOk : kWriteFailed;
        }
    // From here on a file can only grow: the distance is unsigned and would wrap around.
    if (splice.bytes.size() < splice.removed) return kUnsupported;
    // Offsets are passed to MStreamSeek as int32_t.
    if (uint64_t{size} + splice.bytes.size() - splice.removed > 0x7FFFFFFF) return kBadArgument;
    Buffer buffer;
    // At least 4096 even for an empty file, because the loops advance by the buffer's size.
    if (!buffer.resize(std::min<uint32_t>(kCopyBuffer, std::max<uint32_t>(size, 4096)))) return kNoMemory;
    return growInPlace(splice, stream, size, old, buffer);
}

}  // namespace exif

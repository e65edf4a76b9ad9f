/*
 * Puts a buffer in front of a stream, for either reading or writing, to spare it many small calls.
 * Reads are served from bytes fetched ahead, and writes collect until the buffer is full or until
 * a seek, a flush, a size query or the end needs them in the stream. Each operation keeps base and
 * offset in step with the stream, since they alone tell the logical position. If there is no
 * memory for the buffer, the same functions pass calls straight on.
 */
#include "imagelib/exif/buffered_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/platform.h"

// The logical position is base + offset. The stream itself stands behind the valid bytes when reading, and at the base
// when writing.
struct MdBSRecord {
    MStreamHandle stream;
    MMemContext context;
    uint32_t mode;      // 0 without a buffer
    uint32_t capacity;  // of the buffer, which lies right behind this record
    uint32_t valid;     // when reading
    uint32_t base;
    uint32_t offset;

    uint8_t* buffer() { return reinterpret_cast<uint8_t*>(this + 1); }
    bool hasPendingBytes() const { return mode == kBufferWrites && offset > 0; }
    bool writePending();
    void readAhead(uint32_t wanted);
    void restartAt(uint32_t position) {
        base = position;
        valid = offset = 0;
    }
};

// Works also when the stream takes only a part. If it takes 200 of 512 bytes, the other 312 move
// to the front, base grows by 200, and the answer is false; the logical position stays the same.
bool MdBSRecord::writePending() {
    if (!hasPendingBytes()) return true;
    const uint32_t written = MStreamWrite(stream, buffer(), offset);
    // What was taken is gone from the buffer, so that the next attempt does not write it twice.
    std::memmove(buffer(), buffer() + written, offset - written);
    base += written;
    offset -= written;
    return offset == 0;
}

// Callers ask for no more than the capacity, which is at least 512, so the wanted bytes fit once
// the unread ones have moved to the front. With 512 valid bytes and offset 450, a request for 10
// moves 62 bytes, adds 450 to base and reads up to 128 more. At the end of the stream fewer
// arrive.
void MdBSRecord::readAhead(uint32_t wanted) {
    wanted = std::max(wanted, 128u);
    if (valid - offset >= wanted) return;
    if (capacity - valid < wanted) {
        std::memmove(buffer(), buffer() + offset, valid - offset);
        base += offset;
        valid -= offset;
        offset = 0;
    }
    valid += MStreamRead(stream, buffer() + valid, std::min(capacity - valid, wanted));
}

Result MdBSInit(MStreamHandle stream, uint32_t mode, MMemContext context, int32_t bufferSize, MdBSHandle* handle) {
    if (handle) *handle = nullptr;
    if (!stream || !handle || bufferSize <= 0 || (mode != kBufferReads && mode != kBufferWrites)) return kBadArgument;
    // Rounds up to a multiple of 64, but to no less than 512: 1000 becomes 1024, and 100 becomes
    // 512.
    const uint32_t capacity = std::max((static_cast<uint32_t>(bufferSize) + 63) & ~63u, 512u);
    MdBSRecord record = {stream, context, mode, capacity, 0, 0, 0};
    void* memory = MMemAlloc(context, sizeof record + size_t{capacity});
    if (!memory) {
        // Mode 0 marks a record without a buffer.
        record.mode = record.capacity = 0;
        memory = MMemAlloc(context, sizeof record);
    }
    if (!memory) return kNoMemory;
    *handle = static_cast<MdBSHandle>(std::memcpy(memory, &record, sizeof record));
    return kOk;
}

Result MdBSUninit(MdBSHandle handle) {
    if (!handle) return kOk;
    // The record is freed even if this fails, and bytes that the stream did not take are lost. The
    // stream stays open.
    const bool written = handle->writePending();
    MMemFree(handle->context, handle);
    return written ? kOk : kWriteFailed;
}

uint32_t MdBSRead(MdBSHandle handle, void* buffer, uint32_t size) {
    if (!handle || !buffer) return 0;
    MdBSRecord& bs = *handle;
    if (bs.mode == kBufferWrites) {
        // Pending bytes go first, because the stream stands at base and would otherwise read from
        // where they belong.
        if (!bs.writePending()) return 0;
        const uint32_t got = MStreamRead(bs.stream, buffer, size);
        bs.base += got;
        return got;
    }
    if (bs.mode != kBufferReads) return MStreamRead(bs.stream, buffer, size);
    if (size > bs.capacity) {
        // The stream is ahead of the logical position by the unread bytes, so it has to go back
        // before a direct read.
        const uint32_t position = bs.base + bs.offset;
        if (MStreamSeek(bs.stream, kFromStart, static_cast<int32_t>(position)) != 0) return 0;
        const uint32_t got = MStreamRead(bs.stream, buffer, size);
        bs.restartAt(position + got);
        return got;
    }
    bs.readAhead(size);
    const uint32_t got = std::min(size, bs.valid - bs.offset);
    std::memcpy(buffer, bs.buffer() + bs.offset, got);
    bs.offset += got;
    return got;
}

uint32_t MdBSWrite(MdBSHandle handle, const void* data, uint32_t size) {
    if (!handle || !data) return 0;
    MdBSRecord& bs = *handle;
    if (bs.mode == kBufferReads) return 0;
    if (bs.mode != kBufferWrites) return MStreamWrite(bs.stream, data, size);
    // What is pending must reach the stream before newer bytes do. After this the buffer is empty,
    // so larger data can go past it in the right order.
    if (size > bs.capacity - bs.offset && !bs.writePending()) return 0;
    if (size > bs.capacity) {
        const uint32_t written = MStreamWrite(bs.stream, data, size);
        bs.base += written;
        return written == size;
    }
    std::memcpy(bs.buffer() + bs.offset, data, size);
    bs.offset += size;
    return 1;
}

uint32_t MdBSSeek(MdBSHandle handle, uint32_t origin, int32_t offset) {
    if (!handle) return 1;
    MdBSRecord& bs = *handle;
    if (bs.mode == 0) return MStreamSeek(bs.stream, origin, offset) != 0;
    // Must come before the target is worked out, since a size taken from the stream would miss
    // pending bytes.
    if (!bs.writePending()) return 1;
    // Origin 0 counts from the start, 1 from the end and 2 from the logical position. 64 bits keep
    // the sum from overflowing.
    int64_t target = offset;
    if (origin == 1) target += MStreamGetSize(bs.stream);
    if (origin == 2) target += int64_t{bs.base} + bs.offset;
    if (origin > 2) return 1;
    // Inside the bytes already read, only the offset moves and the stream is left alone.
    if (origin != 1 && target >= bs.base && target <= int64_t{bs.base} + bs.valid) {
        bs.offset = static_cast<uint32_t>(target - bs.base);
        return 0;
    }
    if (target < 0 || target > 0x7FFFFFFF || MStreamSeek(bs.stream, kFromStart, static_cast<int32_t>(target)) != 0)
        return 1;
    bs.restartAt(static_cast<uint32_t>(target));
    return 0;
}

int32_t MdBSTell(MdBSHandle handle) {
    if (!handle) return -1;
    return static_cast<int32_t>(handle->mode == 0 ? MStreamTell(handle->stream) : handle->base + handle->offset);
}

int32_t MdBSGetSize(MdBSHandle handle) {
    // Pending bytes may lengthen the stream, so they are written before it is asked.
    if (!handle || !handle->writePending()) return -1;
    return static_cast<int32_t>(MStreamGetSize(handle->stream));
}

Result MdBSFlush(MdBSHandle handle) {
    if (!handle || handle->mode == kBufferReads) return 0;
    if (!handle->writePending()) return kWriteFailed;
    return static_cast<uint32_t>(MStreamFlush(handle->stream));
}

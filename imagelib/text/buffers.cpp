/*
 * Serves font data to hosts through two independent C handles. A FileBuffer is a window that
 * slides along a stream: reads come from its loaded bytes, and one that needs more refills it. A
 * CharBuffer is a linked list bounded by count and total size; it owns the data added to it and
 * gives it to the host's release callback when an entry leaves.
 */
#include <algorithm>
#include <cstring>
#include <limits>
#include <memory>
#include <new>

#include "imagelib/text/text.h"
#include "platform/platform.h"
#include "platform/result.h"

// Two containers for hosts that read fonts themselves.

struct FileBuffer {
    MStreamHandle stream;
    std::unique_ptr<uint8_t[]> data;
    // Bytes from pos up to length are loaded and unread; pos <= length <= room, the size of the
    // allocation.
    uint32_t pos;
    uint32_t length;
    uint32_t room;
};

struct CharBufferEntry {
    void* data;
    uint16_t key;
    uint32_t size;
    CharBufferEntry* next;
};

struct CharBuffer {
    int16_t count;
    int16_t maxCount;
    uint32_t totalSize;
    uint32_t maxSize;
    uint32_t policy;
    CharBufferRelease release;
    CharBufferEntry* head;
};

namespace {

uint32_t restOf(MStreamHandle stream) {
    const uint32_t size = MStreamGetSize(stream), position = MStreamTell(stream);
    return size > position ? size - position : 0;
}

// The sum must stay below the limit, not reach it: with 60 of 100 held, a size of 39 fits and 40
// doesn't. 64 bits keep the sum from wrapping. A maxSize above 0x7FFFFFFF turns negative, so
// nothing fits.
bool hasRoom(const CharBuffer& buffer, uint32_t size) {
    return buffer.count < buffer.maxCount && int64_t{buffer.totalSize} + size < static_cast<int32_t>(buffer.maxSize);
}

}  // namespace

extern "C" {

// Later reads go back to the stream, so it must outlive the buffer; FileBuffer_Destroy doesn't
// close it.
FileBuffer* FileBuffer_Create(MStreamHandle stream, uint32_t size) {
    if (!stream || size == 0) return nullptr;
    size = std::min(size, restOf(stream));
    std::unique_ptr<FileBuffer> buffer(new (std::nothrow) FileBuffer{stream, nullptr, 0, size, size});
    if (!buffer) return nullptr;
    buffer->data.reset(new (std::nothrow) uint8_t[size]);
    if (!buffer->data || MStreamRead(stream, buffer->data.get(), size) != size) return nullptr;
    return buffer.release();
}

uint32_t FileBuffer_Read(FileBuffer* buffer, void* destination, uint32_t bytes) {
    if (!buffer || !destination) return kBadArgument;
    if (bytes > buffer->room) return kUnsupported;
    uint8_t* const data = buffer->data.get();
    const uint32_t unread = buffer->length - buffer->pos;
    // With room 8, pos 6 and length 8, a read of 4 moves 2 bytes to the front and asks for up to 6
    // more.
    if (bytes > unread) {
        // What was not read yet stays in front of what comes in.
        std::memmove(data, data + buffer->pos, unread);
        const uint32_t more = std::min(buffer->room - unread, restOf(buffer->stream));
        buffer->pos = 0;
        buffer->length = unread + MStreamRead(buffer->stream, data + unread, more);
        // The bytes gathered so far stay loaded, so a smaller read can still take them.
        if (buffer->length < bytes) return kReadFailed;
    }
    std::memcpy(destination, data + buffer->pos, bytes);
    buffer->pos += bytes;
    return kOk;
}

void FileBuffer_Destroy(FileBuffer* buffer) { delete buffer; }

CharBuffer* ZMTE_Core_CreateCharBuffer(int32_t maxCount, uint32_t maxSize, uint32_t policy, CharBufferRelease release) {
    if (!release || maxCount <= 0 || policy < kReplaceFirst || policy > kRefuseToo) return nullptr;
    constexpr int32_t kMost = std::numeric_limits<int16_t>::max();
    const auto count = static_cast<int16_t>(std::min(maxCount, kMost));
    return new (std::nothrow) CharBuffer{0, count, 0, maxSize, policy, release, nullptr};
}

// After a failure the data is still the caller's, since nothing is linked or released before the
// last check. Keys aren't compared, so one can be there twice.
uint32_t ZMTE_Core_AddCharIntoBuffer(CharBuffer* buffer, void* data, uint16_t key, uint32_t size) {
    if (!buffer || !data) return kBadArgument;
    const bool isAdded = hasRoom(*buffer, size);
    CharBufferEntry* const first = buffer->head;
    if (!isAdded && (buffer->policy != kReplaceFirst || !first)) return kUnsupported;
    auto* entry = new (std::nothrow) CharBufferEntry{data, key, size, nullptr};
    if (!entry) return kNoMemory;
    buffer->totalSize += size;
    if (isAdded) {
        CharBufferEntry** place = &buffer->head;
        while (*place) place = &(*place)->next;
        *place = entry;
        ++buffer->count;
        return kOk;
    }
    // The new entry takes over the head's place, so count stays as it is.
    entry->next = first->next;
    buffer->head = entry;
    buffer->totalSize -= first->size;
    buffer->release(first->data);
    delete first;
    return kOk;
}

// A key that isn't there gives null with kOk in error. Among equal keys the one nearest the head
// wins.
void* ZMTE_Core_GetCharBufInfo(CharBuffer* buffer, uint32_t key, uint32_t* error) {
    if (!error) return nullptr;
    *error = buffer ? kOk : kBadArgument;
    if (!buffer) return nullptr;
    for (const CharBufferEntry* entry = buffer->head; entry; entry = entry->next)
        if (entry->key == key) return entry->data;
    return nullptr;
}

uint32_t ZMTE_Core_DestroyCharBuffer(CharBuffer* buffer) {
    if (!buffer) return kBadArgument;
    while (CharBufferEntry* const entry = buffer->head) {
        buffer->head = entry->next;
        buffer->release(entry->data);
        delete entry;
    }
    delete buffer;
    return kOk;
}
}

#include "facedetect/sequence.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace {

constexpr uint32_t kSequenceMark = 0x42990000;
constexpr int32_t kUsualGrowth = 1024;  // bytes
constexpr int32_t kBlockRecord = (sizeof(ZFSeqBlock) + 7) & ~7;

uint8_t* freeSpaceOf(const ZFMemStorage& storage) {
    return reinterpret_cast<uint8_t*>(storage.top) + storage.blockSize - storage.freeSpace;
}

// The last block may have been extended into what the storage had left.
bool extendLastBlock(ZFSeq& sequence) {
    ZFMemStorage& storage = *sequence.storage;
    if (!sequence.first || !storage.top || storage.freeSpace < sequence.elementSize) return false;
    const ptrdiff_t gap = freeSpaceOf(storage) - sequence.blockEnd;
    if (gap < 0 || gap >= 8) return false;
    const int32_t elements = std::min(storage.freeSpace / sequence.elementSize, sequence.growth);
    if (elements < 1) return false;
    sequence.blockEnd += elements * sequence.elementSize;
    const uint8_t* end = reinterpret_cast<uint8_t*>(storage.top) + storage.blockSize;
    storage.freeSpace = static_cast<int32_t>(end - sequence.blockEnd) & ~7;
    return true;
}

ZFSeqBlock* newBlock(ZFSeq& sequence, MMemContext memory) {
    ZFMemStorage& storage = *sequence.storage;
    int32_t elements = sequence.growth;
    const auto bytes = [&] { return kBlockRecord + elements * sequence.elementSize; };
    if (storage.freeSpace < bytes()) {
        const int32_t few = sequence.growth < 6 ? 1 : sequence.growth / 3;
        if (storage.freeSpace <= sequence.elementSize * few + kBlockRecord + 7) {
            if (!zfGoNextMemBlock(&storage, memory) || storage.freeSpace < bytes()) return nullptr;
        } else {
            elements = (storage.freeSpace - kBlockRecord) / sequence.elementSize;
        }
    }
    if (elements < 1) return nullptr;
    void* place = zfMemStorageAlloc(&storage, static_cast<size_t>(bytes()), memory);
    if (!place) return nullptr;
    return new (place)
        ZFSeqBlock{nullptr, nullptr, 0, elements * sequence.elementSize, static_cast<uint8_t*>(place) + kBlockRecord};
}

void closeBlock(ZFSeqWriter& writer) {
    if (!writer.block) return;
    writer.block->count = static_cast<int32_t>((writer.position - writer.block->data) / writer.sequence->elementSize);
    writer.sequence->writePosition = writer.position;
}

}  // namespace

ZFSeq* gvrt_zfCreateSeq(uint32_t flags, int32_t headerSize, int32_t elementSize, ZFMemStorage* storage,
                        MMemContext memory) {
    if (!storage || headerSize < static_cast<int32_t>(sizeof(ZFSeq)) || elementSize <= 0) return nullptr;
    void* place = zfMemStorageAlloc(storage, static_cast<size_t>(headerSize), memory);
    if (!place) return nullptr;
    std::memset(place, 0, static_cast<size_t>(headerSize));
    auto* sequence = new (place) ZFSeq{};
    sequence->flags = (flags & 0xFFFF) | kSequenceMark;
    sequence->headerSize = headerSize;
    sequence->elementSize = elementSize;
    sequence->storage = storage;
    const int32_t room = (storage->blockSize - static_cast<int32_t>(sizeof(ZFMemBlock)) - kBlockRecord) & ~7;
    sequence->growth = std::min(kUsualGrowth / elementSize, std::max(room, 0) / elementSize);
    return sequence;
}

bool zfGrowSeq(ZFSeq* sequence, MMemContext memory) {
    ZFSeqBlock* block = sequence->freeBlocks;
    if (block) {
        sequence->freeBlocks = block->next;
    } else {
        if (extendLastBlock(*sequence)) return true;
        block = newBlock(*sequence, memory);
        if (!block) return false;
    }
    if (ZFSeqBlock* first = sequence->first) {
        ZFSeqBlock* last = first->previous;
        block->startIndex = last->startIndex + last->count;
        block->previous = last;
        block->next = first;
        last->next = first->previous = block;
    } else {
        block->startIndex = 0;
        sequence->first = block->previous = block->next = block;
    }
    sequence->writePosition = block->data;
    sequence->blockEnd = block->data + block->count;
    block->count = 0;
    return true;
}

void* gvrt_zfSeqPush(ZFSeq* sequence, const void* element, MMemContext memory) {
    if (sequence->blockEnd - sequence->writePosition < sequence->elementSize && !zfGrowSeq(sequence, memory))
        return nullptr;
    uint8_t* place = sequence->writePosition;
    if (element) std::memcpy(place, element, static_cast<size_t>(sequence->elementSize));
    sequence->writePosition += sequence->elementSize;
    ++sequence->first->previous->count;
    ++sequence->total;
    return place;
}

void* gvrt_zfGetSeqElem(const ZFSeq* sequence, int32_t index, ZFSeqBlock** block) {
    if (index < 0) index += sequence->total;
    if (index < 0 || index >= sequence->total) return nullptr;
    ZFSeqBlock* holder = sequence->first;
    while (index >= holder->startIndex + holder->count) holder = holder->next;
    if (block) *block = holder;
    return holder->data + static_cast<ptrdiff_t>(index - holder->startIndex) * sequence->elementSize;
}

void gvrt_zfClearSeq(ZFSeq* sequence) {
    while (ZFSeqBlock* first = sequence->first) {
        ZFSeqBlock* last = first->previous;
        // Only the last block can have room left.
        last->count = static_cast<int32_t>(
            (sequence->blockEnd ? sequence->blockEnd : last->data + last->count * sequence->elementSize) - last->data);
        sequence->blockEnd = nullptr;
        if (last == first) {
            sequence->first = nullptr;
        } else {
            last->previous->next = first;
            first->previous = last->previous;
        }
        last->next = sequence->freeBlocks;
        sequence->freeBlocks = last;
    }
    sequence->total = 0;
    sequence->writePosition = sequence->blockEnd = nullptr;
}

void zfStartAppendToSeq(ZFSeq* sequence, ZFSeqWriter* writer) {
    *writer = {sequence, sequence->first ? sequence->first->previous : nullptr, sequence->writePosition,
               sequence->blockEnd};
}

bool zfCreateSeqBlock(ZFSeqWriter* writer, MMemContext memory) {
    closeBlock(*writer);
    ZFSeq* sequence = writer->sequence;
    if (!zfGrowSeq(sequence, memory)) return false;
    *writer = {sequence, sequence->first->previous, sequence->writePosition, sequence->blockEnd};
    return true;
}

bool zfWriteSeqElem(ZFSeqWriter* writer, const void* element, MMemContext memory) {
    const int32_t size = writer->sequence->elementSize;
    if (writer->end - writer->position < size && !zfCreateSeqBlock(writer, memory)) return false;
    std::memcpy(writer->position, element, static_cast<size_t>(size));
    writer->position += size;
    return true;
}

void zfEndWriteSeq(ZFSeqWriter* writer) {
    closeBlock(*writer);
    ZFSeq* sequence = writer->sequence;
    sequence->total = 0;
    if (const ZFSeqBlock* first = sequence->first) {
        const ZFSeqBlock* block = first;
        do {
            sequence->total += block->count;
            block = block->next;
        } while (block != first);
    }
    ZFMemStorage& storage = *sequence->storage;
    if (!writer->block || !storage.top) return;
    const ptrdiff_t gap = freeSpaceOf(storage) - sequence->blockEnd;
    if (gap < 0 || gap >= 8) return;
    const uint8_t* end = reinterpret_cast<uint8_t*>(storage.top) + storage.blockSize;
    storage.freeSpace = static_cast<int32_t>(end - sequence->writePosition) & ~7;
    sequence->blockEnd = sequence->writePosition;
}

void zfStartReadSeq(ZFSeq* sequence, ZFSeqReader* reader) {
    ZFSeqBlock* first = sequence->first;
    *reader = {sequence, first, first ? first->data : nullptr,
               first ? first->data + first->count * sequence->elementSize : nullptr};
}

void* zfReadSeqElem(ZFSeqReader* reader) {
    while (reader->position == reader->end) {
        if (!reader->block || reader->block->next == reader->sequence->first) return nullptr;
        reader->block = reader->block->next;
        reader->position = reader->block->data;
        reader->end = reader->position + reader->block->count * reader->sequence->elementSize;
    }
    void* element = reader->position;
    reader->position += reader->sequence->elementSize;
    return element;
}

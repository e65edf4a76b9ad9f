#include "facedetect/storage.h"

#include <new>

namespace {

constexpr uint32_t kSignature = 0x42890000;
constexpr int32_t kDefaultBlock = 8064, kBlockHead = sizeof(ZFMemBlock);

int32_t wholeEights(int32_t size) { return size & ~7; }

ZFMemBlock* newBlock(const ZFMemStorage& storage, MMemContext memory) {
    return static_cast<ZFMemBlock*>(gvrt_zfAlloc(static_cast<size_t>(storage.blockSize), memory));
}

// The block behind the parent's top, taken out of the parent's list.
ZFMemBlock* borrowBlock(ZFMemStorage& parent, MMemContext memory) {
    ZFMemBlock* const top = parent.top;
    const int32_t freeSpace = parent.freeSpace;
    if (!zfGoNextMemBlock(&parent, memory)) return nullptr;
    ZFMemBlock* block = parent.top;
    parent.top = top;
    parent.freeSpace = freeSpace;
    if (block == parent.bottom) {
        parent.bottom = nullptr;
    } else {
        top->next = block->next;
        if (block->next) block->next->previous = top;
    }
    return block;
}

}  // namespace

ZFMemStorage* gvrt_zfCreateMemStorage(int32_t blockSize, MMemContext memory) {
    void* block = gvrt_zfAlloc(sizeof(ZFMemStorage), memory);
    if (!block) return nullptr;
    blockSize = blockSize < 1 ? kDefaultBlock : wholeEights(blockSize + 7);
    return new (block) ZFMemStorage{kSignature, nullptr, nullptr, nullptr, blockSize, 0};
}

ZFMemStorage* gvrt_zfCreateChildMemStorage(ZFMemStorage* parent, MMemContext memory) {
    if (!parent) return nullptr;
    ZFMemStorage* storage = gvrt_zfCreateMemStorage(parent->blockSize, memory);
    if (storage) storage->parent = parent;
    return storage;
}

bool zfGoNextMemBlock(ZFMemStorage* storage, MMemContext memory) {
    if (!storage->top || !storage->top->next) {
        ZFMemBlock* block = storage->parent ? borrowBlock(*storage->parent, memory) : newBlock(*storage, memory);
        if (!block) return false;
        block->next = nullptr;
        block->previous = storage->top;
        (storage->top ? storage->top->next : storage->bottom) = block;
        storage->top = block;
    } else {
        storage->top = storage->top->next;
    }
    storage->freeSpace = storage->blockSize - kBlockHead;
    return true;
}

void* zfMemStorageAlloc(ZFMemStorage* storage, size_t size, MMemContext memory) {
    if (size > static_cast<size_t>(wholeEights(storage->blockSize - kBlockHead))) return nullptr;
    const auto bytes = static_cast<int32_t>(size);
    if (!storage->top || storage->freeSpace < bytes)
        if (!zfGoNextMemBlock(storage, memory)) return nullptr;
    void* block = reinterpret_cast<uint8_t*>(storage->top) + storage->blockSize - storage->freeSpace;
    storage->freeSpace = wholeEights(storage->freeSpace - bytes);
    return block;
}

void gvrt_zfClearMemStorage(ZFMemStorage* storage, MMemContext memory) {
    if (!storage) return;
    if (storage->parent) return zfDestroyMemStorage(storage, memory);
    storage->top = storage->bottom;
    storage->freeSpace = storage->bottom ? storage->blockSize - kBlockHead : 0;
}

void zfDestroyMemStorage(ZFMemStorage* storage, MMemContext memory) {
    if (!storage) return;
    ZFMemStorage* const parent = storage->parent;
    for (ZFMemBlock* block = storage->bottom; block;) {
        ZFMemBlock* next = block->next;
        if (!parent) {
            gvrt_zfFree(&block, memory);
        } else if (parent->top) {
            block->previous = parent->top;
            block->next = parent->top->next;
            if (block->next) block->next->previous = block;
            parent->top->next = block;
        } else {
            block->previous = block->next = nullptr;
            parent->bottom = parent->top = block;
            parent->freeSpace = parent->blockSize - kBlockHead;
        }
        block = next;
    }
    storage->bottom = storage->top = nullptr;
    storage->freeSpace = 0;
}

void gvrt_zfReleaseMemStorage(ZFMemStorage** storage, MMemContext memory) {
    if (!storage || !*storage) return;
    ZFMemStorage* released = *storage;
    *storage = nullptr;
    zfDestroyMemStorage(released, memory);
    gvrt_zfFree(&released, memory);
}

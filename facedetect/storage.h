#pragma once

// Memory that grows block by block and is given back as a whole.

#include "facedetect/memory.h"

struct ZFMemBlock {
    ZFMemBlock *previous, *next;
};

struct ZFMemStorage {
    uint32_t signature;
    ZFMemBlock *bottom, *top;
    ZFMemStorage* parent;  // lends its blocks
    int32_t blockSize;
    int32_t freeSpace;  // at the end of the top block, in whole eights
};

ZFMemStorage* gvrt_zfCreateMemStorage(int32_t blockSize, MMemContext memory);
ZFMemStorage* gvrt_zfCreateChildMemStorage(ZFMemStorage* parent, MMemContext memory);
void* zfMemStorageAlloc(ZFMemStorage* storage, size_t size, MMemContext memory);
// False without memory.
bool zfGoNextMemBlock(ZFMemStorage* storage, MMemContext memory);
// A child gives its blocks back; others keep them for the next use.
void gvrt_zfClearMemStorage(ZFMemStorage* storage, MMemContext memory);
void zfDestroyMemStorage(ZFMemStorage* storage, MMemContext memory);
void gvrt_zfReleaseMemStorage(ZFMemStorage** storage, MMemContext memory);

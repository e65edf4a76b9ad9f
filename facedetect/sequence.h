#pragma once

// Growing lists of equal elements. They live in a storage, whose memory they keep when they are cleared.

#include "facedetect/storage.h"

struct ZFSeqBlock {
    ZFSeqBlock *previous, *next;  // in a circle
    int32_t startIndex;
    int32_t count;  // of a block on the free list: its bytes
    uint8_t* data;
};

struct ZFSeq {
    uint32_t flags;
    int32_t headerSize;
    ZFSeq* tree[4];  // for callers that link sequences; unused here
    int32_t total;
    int32_t elementSize;
    uint8_t* blockEnd;
    uint8_t* writePosition;
    int32_t growth;  // elements
    ZFMemStorage* storage;
    ZFSeqBlock* freeBlocks;
    ZFSeqBlock* first;
};

struct ZFSeqWriter {
    ZFSeq* sequence;
    ZFSeqBlock* block;
    uint8_t *position, *end;
};

struct ZFSeqReader {
    ZFSeq* sequence;
    ZFSeqBlock* block;
    uint8_t *position, *end;
};

ZFSeq* gvrt_zfCreateSeq(uint32_t flags, int32_t headerSize, int32_t elementSize, ZFMemStorage* storage,
                        MMemContext memory);
// The new element's place, or null without memory. Without an element the place keeps what it holds.
void* gvrt_zfSeqPush(ZFSeq* sequence, const void* element, MMemContext memory);
bool zfGrowSeq(ZFSeq* sequence, MMemContext memory);
// Negative indices count from the end; null beyond either end.
void* gvrt_zfGetSeqElem(const ZFSeq* sequence, int32_t index, ZFSeqBlock** block);
void gvrt_zfClearSeq(ZFSeq* sequence);

// A writer fills blocks at the end of a sequence, which counts them only when the writer is closed.
void zfStartAppendToSeq(ZFSeq* sequence, ZFSeqWriter* writer);
bool zfCreateSeqBlock(ZFSeqWriter* writer, MMemContext memory);
void zfEndWriteSeq(ZFSeqWriter* writer);
bool zfWriteSeqElem(ZFSeqWriter* writer, const void* element, MMemContext memory);

void zfStartReadSeq(ZFSeq* sequence, ZFSeqReader* reader);
// Null at the end.
void* zfReadSeqElem(ZFSeqReader* reader);

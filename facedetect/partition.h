#pragma once

#include "facedetect/sequence.h"

// Anything but 0: the two belong together.
using ZFSameClass = int32_t (*)(const void* a, const void* b, void* user);

// Answers the number of classes, and a label for each element: classes count from 0, in order of appearance. Elements
// belong together when a chain of pairs connects them. With `skipNegative` those whose first 32-bit word is negative
// stand apart, under the label -1. The labels lie in `storage`, or in the sequence's own.
int32_t gvrt_zfPartitionSeq(MMemContext memory, ZFSeq* sequence, ZFMemStorage* storage, ZFSeq** labels,
                            ZFSameClass same, void* user, bool skipNegative);

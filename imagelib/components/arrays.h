#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Growable arrays of fixed-size elements. 2 for a null array or a missing pointer.

using ZDKArrayHandle = struct ZDKArrayRecord*;

extern "C" {

// The element size is a multiple of 4.
ZEL_EXPORT Result ZDK_DArrayCreate(int32_t elementSize, MMemContext context, ZDKArrayHandle* array);
ZEL_EXPORT Result ZDK_DArrayDestroy(ZDKArrayHandle array);
ZEL_EXPORT Result ZDK_DArrayRemoveAll(ZDKArrayHandle array);
ZEL_EXPORT Result ZDK_DArrayIsValidIndex(ZDKArrayHandle array, int32_t index, int32_t* valid);
ZEL_EXPORT Result ZDK_DArrayGetBuffer(ZDKArrayHandle array, void** buffer);
ZEL_EXPORT Result ZDK_DArrayGetUpperBound(ZDKArrayHandle array, int32_t* upperBound);
ZEL_EXPORT Result ZDK_DArrayGetCount(ZDKArrayHandle array, int32_t* count);
// An invalid index gives null, or changes nothing, and is no error.
ZEL_EXPORT Result ZDK_DArrayGetAt(ZDKArrayHandle array, int32_t index, void** element);
ZEL_EXPORT Result ZDK_DArraySetAt(ZDKArrayHandle array, int32_t index, const void* element);
// The last element equal to the key, or -1.
ZEL_EXPORT Result ZDK_DArrayFind(ZDKArrayHandle array, const void* key, int32_t* index);
ZEL_EXPORT Result ZDK_DArrayAdd(ZDKArrayHandle array, const void* element, int32_t* index);
// At the end it appends, and answers 1.
ZEL_EXPORT Result ZDK_DArrayInsertAt(ZDKArrayHandle array, int32_t index, const void* element);
ZEL_EXPORT Result ZDK_DArrayRemoveAt(ZDKArrayHandle array, int32_t index, int32_t count);
ZEL_EXPORT Result ZDK_DArrayMoveElement(ZDKArrayHandle array, int32_t from, int32_t to, int32_t* moved);
ZEL_EXPORT Result ZDK_DArraySwapElement(ZDKArrayHandle array, int32_t first, int32_t second, int32_t* swapped);
ZEL_EXPORT Result ZDK_DArraySetSize(ZDKArrayHandle array, int32_t capacity);
ZEL_EXPORT Result ZDK_DArrayFreeExtra(ZDKArrayHandle array);
ZEL_EXPORT Result ZDK_DArrayGrow(ZDKArrayHandle array, int32_t count);

}  // extern "C"

/*
 * Implements growable arrays of equally sized elements behind a C handle, with elements copied in
 * as plain bytes. Adding goes through ZDK_DArrayGrow(), which picks a new capacity, to
 * ZDK_DArraySetSize(), where the buffer is reallocated. Inserting is appending followed by a move
 * into place. Record and buffer both come from the context given at creation, and removing
 * elements keeps the capacity.
 */
#include "imagelib/components/arrays.h"

#include <algorithm>
#include <cstdlib>

#include "platform/platform.h"

struct ZDKArrayRecord {
    uint8_t* buffer;
    // Counted in elements, not bytes.
    int32_t capacity;
    int32_t upperBound;  // of the indices, -1 when empty
    int32_t elementSize;
    MMemContext context;

    int32_t count() const { return upperBound + 1; }
    bool has(int32_t index) const { return index >= 0 && index <= upperBound; }
    // Widened before multiplying, so that large arrays don't overflow 32 bits.
    uint8_t* at(int32_t index) const { return buffer + size_t(index) * size_t(elementSize); }
};

namespace {

void put(int32_t* output, int32_t value) {
    if (output) *output = value;
}

// Equal indices are refused too, which ZDK_DArrayInsertAt() feels when it inserts at the end.
bool isPairOfElements(const ZDKArrayRecord& array, int32_t first, int32_t second) {
    return first != second && array.has(first) && array.has(second);
}

}  // namespace

Result ZDK_DArrayCreate(int32_t elementSize, MMemContext context, ZDKArrayHandle* array) {
    if (!array || elementSize <= 0 || elementSize % 4) return kBadArgument;
    *array = static_cast<ZDKArrayHandle>(MMemAllocZero(context, sizeof(ZDKArrayRecord)));
    if (!*array) return kNoMemory;
    **array = {nullptr, 0, -1, elementSize, context};
    return kOk;
}

Result ZDK_DArrayDestroy(ZDKArrayHandle array) {
    if (!array) return kBadArgument;
    // The buffer goes first, because its address and the context are read from the record.
    MMemFree(array->context, array->buffer);
    MMemFree(array->context, array);
    return kOk;
}

Result ZDK_DArrayRemoveAll(ZDKArrayHandle array) {
    if (!array) return kBadArgument;
    // The buffer stays for new elements; ZDK_DArrayFreeExtra() on the emptied array releases it.
    array->upperBound = -1;
    return kOk;
}

Result ZDK_DArrayIsValidIndex(ZDKArrayHandle array, int32_t index, int32_t* valid) {
    if (!array || !valid) return kBadArgument;
    *valid = array->has(index);
    return kOk;
}

Result ZDK_DArrayGetBuffer(ZDKArrayHandle array, void** buffer) {
    // The buffer is null until something has been allocated, and a later change of capacity may
    // move it.
    if (!array || !buffer) return kBadArgument;
    *buffer = array->buffer;
    return kOk;
}

Result ZDK_DArrayGetUpperBound(ZDKArrayHandle array, int32_t* upperBound) {
    if (!array || !upperBound) return kBadArgument;
    *upperBound = array->upperBound;
    return kOk;
}

Result ZDK_DArrayGetCount(ZDKArrayHandle array, int32_t* count) {
    if (!array || !count) return kBadArgument;
    *count = array->count();
    return kOk;
}

Result ZDK_DArrayGetAt(ZDKArrayHandle array, int32_t index, void** element) {
    if (!array || !element) return kBadArgument;
    *element = array->has(index) ? array->at(index) : nullptr;
    return kOk;
}

Result ZDK_DArraySetAt(ZDKArrayHandle array, int32_t index, const void* element) {
    if (!array || !element) return kBadArgument;
    if (array->has(index)) MMemMove(array->at(index), element, size_t(array->elementSize));
    return kOk;
}

Result ZDK_DArrayFind(ZDKArrayHandle array, const void* key, int32_t* index) {
    if (!array || !key) return kBadArgument;
    // Searching from the end finds the last of several equal elements. When nothing matches, or
    // the array is empty, the position runs down to -1.
    int32_t position = array->upperBound;
    while (position >= 0 && MMemCmp(array->at(position), key, size_t(array->elementSize)) != 0) --position;
    put(index, position);
    return kOk;
}

Result ZDK_DArraySetSize(ZDKArrayHandle array, int32_t capacity) {
    if (!array) return kBadArgument;
    // Only an empty array can give its buffer back; otherwise a capacity below the count is
    // refused.
    if (array->count() == 0 && capacity == 0) {
        MMemFree(array->context, array->buffer);
        array->buffer = nullptr;
        array->capacity = 0;
        return kOk;
    }
    if (capacity <= 0 || capacity <= array->upperBound) return kBadArgument;
    // Rounded up to a multiple of 8, so 33 becomes 40. The 64-bit sum can't overflow even for the
    // largest capacity.
    const int64_t rounded = (int64_t(capacity) + 7) / 8 * 8;
    if (rounded <= array->count() || rounded == array->capacity) return kOk;
    const int64_t bytes = rounded * array->elementSize;
    if (rounded > INT32_MAX || uint64_t(bytes) > SIZE_MAX) return kNoMemory;
    void* buffer = MMemRealloc(array->context, array->buffer, size_t(bytes));
    if (!buffer) return kNoMemory;
    // Buffer and capacity change together, and only after the allocation succeeded.
    array->buffer = static_cast<uint8_t*>(buffer);
    array->capacity = int32_t(rounded);
    return kOk;
}

Result ZDK_DArrayFreeExtra(ZDKArrayHandle array) {
    return array ? ZDK_DArraySetSize(array, array->count()) : kBadArgument;
}

Result ZDK_DArrayGrow(ZDKArrayHandle array, int32_t count) {
    if (!array) return kBadArgument;
    // Taken in 64 bits, because the smallest int32_t has no positive counterpart there.
    const int64_t wanted = std::abs(int64_t(count));
    if (array->count() + wanted <= array->capacity) return kOk;
    // A positive count is added to the capacity, not to the number of elements: 30 elements in 32
    // places, grown by 5, ask for 37 and get 40.
    int64_t step = count;
    if (count <= 0) {
        const int32_t now = array->capacity;
        // Otherwise the step depends on the present capacity. Adding one by one, it goes from 0 to
        // 32, 64, 96 and then 416.
        step = now <= 64 ? 32 : now <= 1024 ? 320 : now <= 5120 ? 1024 : now <= 20480 ? 512 : now <= 204800 ? 128 : 32;
    }
    const int64_t capacity = array->capacity + step;
    return capacity > INT32_MAX ? kNoMemory : ZDK_DArraySetSize(array, int32_t(capacity));
}

Result ZDK_DArrayAdd(ZDKArrayHandle array, const void* element, int32_t* index) {
    if (!array || !element) return kBadArgument;
    // This may move the buffer, so the element must not lie in the array itself.
    if (const Result result = ZDK_DArrayGrow(array, -1)) {
        put(index, -1);
        return result;
    }
    MMemMove(array->at(++array->upperBound), element, size_t(array->elementSize));
    put(index, array->upperBound);
    return kOk;
}

Result ZDK_DArrayInsertAt(ZDKArrayHandle array, int32_t index, const void* element) {
    if (!array || !element || index < 0 || index > array->count()) return kBadArgument;
    int32_t last = 0;
    // The new element lands at the end and is then rotated to its index: x inserted at 1 into a b
    // c gives a b c x, then a x b c.
    ZEL_TRY(ZDK_DArrayAdd(array, element, &last));
    int32_t moved = 0;
    ZDK_DArrayMoveElement(array, last, index, &moved);
    // At the end there is nothing to move, so the answer is kFailed although the element has been
    // added.
    return moved ? kOk : kFailed;
}

Result ZDK_DArrayRemoveAt(ZDKArrayHandle array, int32_t index, int32_t count) {
    // Comparing with what is left after the index avoids a sum that could overflow.
    if (!array || !array->has(index) || count < 1 || count > array->count() - index) return kBadArgument;
    // Of 10 elements, removing 3 at index 2 leaves 5 behind to close the gap.
    const int32_t behind = array->count() - index - count;
    MMemMove(array->at(index), array->at(index + count), size_t(behind) * size_t(array->elementSize));
    array->upperBound -= count;
    return kOk;
}

Result ZDK_DArrayMoveElement(ZDKArrayHandle array, int32_t from, int32_t to, int32_t* moved) {
    put(moved, 0);
    if (!array || !isPairOfElements(*array, from, to)) return kBadArgument;
    // The rotation shifts those in between by one place and keeps their order: moving 1 to 3 turns
    // a b c d into a c d b.
    if (from < to)
        std::rotate(array->at(from), array->at(from + 1), array->at(to + 1));
    else
        std::rotate(array->at(to), array->at(from), array->at(from + 1));
    put(moved, 1);
    return kOk;
}

Result ZDK_DArraySwapElement(ZDKArrayHandle array, int32_t first, int32_t second, int32_t* swapped) {
    put(swapped, 0);
    if (!array || !isPairOfElements(*array, first, second)) return kBadArgument;
    // Swapped byte by byte, since the element size is known only at run time.
    std::swap_ranges(array->at(first), array->at(first) + array->elementSize, array->at(second));
    put(swapped, 1);
    return kOk;
}

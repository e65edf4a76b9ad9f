#include "imagelib/components/kit.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "platform/platform.h"
#include "platform/rect.h"

struct ZDKArrayRecord {
    uint8_t* buffer;
    int32_t capacity;
    int32_t upperBound;  // of the indices, -1 when empty
    int32_t elementSize;
    MMemContext context;

    int32_t count() const { return upperBound + 1; }
    bool has(int32_t index) const { return index >= 0 && index <= upperBound; }
    uint8_t* at(int32_t index) const { return buffer + size_t(index) * size_t(elementSize); }
};

namespace {

bool isSeparator(char character) { return character == '/' || character == '\\'; }

// Rectangles come from files and callers: what doesn't fit wraps, as it does on the processors that this runs on.
int32_t wrap(int64_t value) { return int32_t(uint32_t(value)); }

void put(int32_t* output, int32_t value) {
    if (output) *output = value;
}

bool isPairOfElements(const ZDKArrayRecord& array, int32_t first, int32_t second) {
    return first != second && array.has(first) && array.has(second);
}

void copyText(char* destination, std::string_view text) {
    if (!destination) return;
    MMemCpy(destination, text.data(), text.size());
    destination[text.size()] = 0;
}

}  // namespace

// --- Arrays

uint32_t ZDK_DArrayCreate(int32_t elementSize, MMemContext context, ZDKArrayHandle* array) {
    if (!array || elementSize <= 0 || elementSize % 4) return kBadArgument;
    *array = static_cast<ZDKArrayHandle>(MMemAllocZero(context, sizeof(ZDKArrayRecord)));
    if (!*array) return kNoMemory;
    **array = {nullptr, 0, -1, elementSize, context};
    return kOk;
}

uint32_t ZDK_DArrayDestroy(ZDKArrayHandle array) {
    if (!array) return kBadArgument;
    MMemFree(array->context, array->buffer);
    MMemFree(array->context, array);
    return kOk;
}

uint32_t ZDK_DArrayRemoveAll(ZDKArrayHandle array) {
    if (!array) return kBadArgument;
    array->upperBound = -1;
    return kOk;
}

uint32_t ZDK_DArrayIsValidIndex(ZDKArrayHandle array, int32_t index, int32_t* valid) {
    if (!array || !valid) return kBadArgument;
    *valid = array->has(index);
    return kOk;
}

uint32_t ZDK_DArrayGetBuffer(ZDKArrayHandle array, void** buffer) {
    if (!array || !buffer) return kBadArgument;
    *buffer = array->buffer;
    return kOk;
}

uint32_t ZDK_DArrayGetUpperBound(ZDKArrayHandle array, int32_t* upperBound) {
    if (!array || !upperBound) return kBadArgument;
    *upperBound = array->upperBound;
    return kOk;
}

uint32_t ZDK_DArrayGetCount(ZDKArrayHandle array, int32_t* count) {
    if (!array || !count) return kBadArgument;
    *count = array->count();
    return kOk;
}

uint32_t ZDK_DArrayGetAt(ZDKArrayHandle array, int32_t index, void** element) {
    if (!array || !element) return kBadArgument;
    *element = array->has(index) ? array->at(index) : nullptr;
    return kOk;
}

uint32_t ZDK_DArraySetAt(ZDKArrayHandle array, int32_t index, const void* element) {
    if (!array || !element) return kBadArgument;
    if (array->has(index)) MMemMove(array->at(index), element, size_t(array->elementSize));
    return kOk;
}

uint32_t ZDK_DArrayFind(ZDKArrayHandle array, const void* key, int32_t* index) {
    if (!array || !key) return kBadArgument;
    int32_t position = array->upperBound;
    while (position >= 0 && MMemCmp(array->at(position), key, size_t(array->elementSize)) != 0) --position;
    put(index, position);
    return kOk;
}

uint32_t ZDK_DArraySetSize(ZDKArrayHandle array, int32_t capacity) {
    if (!array) return kBadArgument;
    if (array->count() == 0 && capacity == 0) {
        MMemFree(array->context, array->buffer);
        array->buffer = nullptr;
        array->capacity = 0;
        return kOk;
    }
    if (capacity <= 0 || capacity <= array->upperBound) return kBadArgument;
    const int64_t rounded = (int64_t(capacity) + 7) / 8 * 8;
    if (rounded <= array->count() || rounded == array->capacity) return kOk;
    const int64_t bytes = rounded * array->elementSize;
    if (rounded > INT32_MAX || uint64_t(bytes) > SIZE_MAX) return kNoMemory;
    void* buffer = MMemRealloc(array->context, array->buffer, size_t(bytes));
    if (!buffer) return kNoMemory;
    array->buffer = static_cast<uint8_t*>(buffer);
    array->capacity = int32_t(rounded);
    return kOk;
}

uint32_t ZDK_DArrayFreeExtra(ZDKArrayHandle array) {
    return array ? ZDK_DArraySetSize(array, array->count()) : kBadArgument;
}

uint32_t ZDK_DArrayGrow(ZDKArrayHandle array, int32_t count) {
    if (!array) return kBadArgument;
    const int64_t wanted = std::abs(int64_t(count));
    if (array->count() + wanted <= array->capacity) return kOk;
    int64_t step = count;
    if (count <= 0) {
        const int32_t now = array->capacity;
        step = now <= 64 ? 32 : now <= 1024 ? 320 : now <= 5120 ? 1024 : now <= 20480 ? 512 : now <= 204800 ? 128 : 32;
    }
    const int64_t capacity = array->capacity + step;
    return capacity > INT32_MAX ? kNoMemory : ZDK_DArraySetSize(array, int32_t(capacity));
}

uint32_t ZDK_DArrayAdd(ZDKArrayHandle array, const void* element, int32_t* index) {
    if (!array || !element) return kBadArgument;
    if (const uint32_t result = ZDK_DArrayGrow(array, -1)) {
        put(index, -1);
        return result;
    }
    MMemMove(array->at(++array->upperBound), element, size_t(array->elementSize));
    put(index, array->upperBound);
    return kOk;
}

uint32_t ZDK_DArrayInsertAt(ZDKArrayHandle array, int32_t index, const void* element) {
    if (!array || !element || index < 0 || index > array->count()) return kBadArgument;
    int32_t last = 0;
    ZEL_TRY(ZDK_DArrayAdd(array, element, &last));
    int32_t moved = 0;
    ZDK_DArrayMoveElement(array, last, index, &moved);
    return moved ? kOk : kFailed;
}

uint32_t ZDK_DArrayRemoveAt(ZDKArrayHandle array, int32_t index, int32_t count) {
    if (!array || !array->has(index) || count < 1 || count > array->count() - index) return kBadArgument;
    const int32_t behind = array->count() - index - count;
    MMemMove(array->at(index), array->at(index + count), size_t(behind) * size_t(array->elementSize));
    array->upperBound -= count;
    return kOk;
}

uint32_t ZDK_DArrayMoveElement(ZDKArrayHandle array, int32_t from, int32_t to, int32_t* moved) {
    put(moved, 0);
    if (!array || !isPairOfElements(*array, from, to)) return kBadArgument;
    if (from < to)
        std::rotate(array->at(from), array->at(from + 1), array->at(to + 1));
    else
        std::rotate(array->at(to), array->at(from), array->at(from + 1));
    put(moved, 1);
    return kOk;
}

uint32_t ZDK_DArraySwapElement(ZDKArrayHandle array, int32_t first, int32_t second, int32_t* swapped) {
    put(swapped, 0);
    if (!array || !isPairOfElements(*array, first, second)) return kBadArgument;
    std::swap_ranges(array->at(first), array->at(first) + array->elementSize, array->at(second));
    put(swapped, 1);
    return kOk;
}

// --- Numbers

int32_t ZDK_Multiply(int32_t a, int32_t b) { return wrap(int64_t(a) * b >> 15); }

int32_t ZDK_Divide(int32_t a, int32_t b) { return b ? wrap(int64_t(a) * 32768 / b) : INT32_MAX; }

int32_t MdUtilsZDK_Multiply(int32_t a, int32_t b) { return ZDK_Multiply(a, b); }

int32_t MdUtilsZDK_Divide(int32_t a, int32_t b) { return ZDK_Divide(a, b); }

int32_t ZDK_SQRT(uint32_t high, uint32_t low) {
    if (high >> 30) return INT32_MAX;
    uint64_t rest = (uint64_t(high) << 32 | low) >> 2;
    uint64_t root = 0;
    for (uint64_t bit = uint64_t(1) << 60; bit; bit >>= 2) {
        const bool set = rest >= root + bit;
        if (set) rest -= root + bit;
        root = (root >> 1) + (set ? bit : 0);
    }
    return int32_t(root);
}

int32_t ZDK_LENTH(int32_t x, int32_t y) {
    const uint64_t square = uint64_t(int64_t(x) * x) + uint64_t(int64_t(y) * y);
    return wrap(2 * int64_t(ZDK_SQRT(uint32_t(square >> 32), uint32_t(square))));
}

int32_t ZDK_GetColorDepth(uint32_t pixelFormat) { return pixelFormat == 5 || pixelFormat == 6 ? 16 : 24; }

int32_t ZDK_GetPixelBytes(uint32_t pixelFormat) { return ZDK_GetColorDepth(pixelFormat) / 8; }

// --- Texts

const char* ZDK_GetFileExt(const char* path) {
    if (!path) return nullptr;
    for (const char* at = path + MSCsLen(path); at != path;) {
        --at;
        if (*at == '.') return at;
        if (isSeparator(*at)) return nullptr;
    }
    return nullptr;
}

uint32_t ZDK_SplitFullPath(MMemContext, const char* path, char* folder, char* name, char* extension) {
    for (char* output : {folder, name, extension})
        if (output) *output = 0;
    if (!path || !*path) return kBadArgument;

    std::string_view rest(path);
    if (const char* dot = ZDK_GetFileExt(path)) {
        copyText(extension, rest.substr(size_t(dot - path)));
        rest = rest.substr(0, size_t(dot - path));
    }
    const size_t separator = rest.find_last_of("/\\");
    const size_t start = separator == rest.npos ? 0 : separator + 1;
    copyText(name, rest.substr(start));
    copyText(folder, rest.substr(0, start));
    return kOk;
}

uint32_t ZDK_U2Str(uint32_t value, char* buffer, uint32_t bytes) {
    if (!buffer || !bytes) return 0;
    char digits[10];
    char* first = std::end(digits);
    do *--first = char('0' + value % 10);
    while (value /= 10);
    const uint32_t length = std::min(uint32_t(std::end(digits) - first), bytes - 1);
    copyText(buffer, {first, length});
    return length;
}

uint32_t ZDK_FormatVersionInfo(uint32_t major, uint32_t minor, uint32_t build, const char* label, char* buffer,
                               uint32_t bytes) {
    if (!label || !buffer || !bytes) return kBadArgument;
    *buffer = 0;
    bool first = true;
    for (const uint32_t number : {major, minor, build}) {
        if (!first) {
            copyText(buffer++, ".");
            --bytes;
        }
        first = false;
        const uint32_t length = ZDK_U2Str(number, buffer, bytes);
        if (bytes <= length + 1) return kBufferTooSmall;
        buffer += length;
        bytes -= length;
    }
    if (!*label) return kOk;
    copyText(buffer, ".");
    copyText(buffer + 1, std::string_view(label).substr(0, bytes - 2));
    return kOk;
}

uint32_t ZDKUTILS_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* buffer, uint32_t bytes) {
    if (major) *major = 1;
    if (minor) *minor = 2;
    if (build) *build = 0;
    ZDK_FormatVersionInfo(1, 2, 0, "01302007", buffer, bytes);
    return kOk;
}

// --- Points and rectangles

uint32_t ZDK_GetFitinSize(const __tag_rect* container, __tag_rect* rect, int32_t* scale) {
    if (!container || !rect || isEmpty(*container) || isEmpty(*rect)) return kBadArgument;
    const int64_t width = int64_t(rect->right) - rect->left, height = int64_t(rect->bottom) - rect->top;
    const int64_t roomX = int64_t(container->right) - container->left;
    const int64_t roomY = int64_t(container->bottom) - container->top;
    if (width <= roomX && height <= roomY) {
        rect->left = wrap(container->left + ((roomX - width) >> 1));
        rect->top = wrap(container->top + ((roomY - height) >> 1));
        rect->right = wrap(rect->left + width);
        rect->bottom = wrap(rect->top + height);
        put(scale, 1000);
        return kOk;
    }
    const int64_t scaleX = roomX * 1000 / width, scaleY = roomY * 1000 / height;
    *rect = *container;
    if (scaleX <= scaleY) {
        const int64_t scaled = height * scaleX;
        rect->top = wrap(container->top + ((roomY - scaled / 1000 + 1) >> 1));
        rect->bottom = wrap(rect->top + (scaled / 500 >> 1));
    } else {
        const int64_t scaled = width * scaleY;
        rect->left = wrap(container->left + ((roomX - scaled / 1000 + 1) >> 1));
        rect->right = wrap(rect->left + (scaled / 500 >> 1));
    }
    put(scale, int32_t(std::min(scaleX, scaleY)));
    return kOk;
}

void ZDK_PointSet(tagPOINT* point, int32_t x, int32_t y) {
    if (point) *point = {x, y};
}

void ZDK_PointOffset(tagPOINT* point, int32_t dx, int32_t dy) {
    if (point) *point = {wrap(int64_t(point->x) + dx), wrap(int64_t(point->y) + dy)};
}

int32_t ZDK_PointIsEqual(const tagPOINT* point, int32_t x, int32_t y) { return point && *point == tagPOINT{x, y}; }

void ZDK_SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    if (rect) *rect = {left, top, right, bottom};
}

void ZDK_SetRectEmpty(__tag_rect* rect) { ZDK_SetRect(rect, 0, 0, 0, 0); }

void ZDK_OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy) {
    if (rect)
        *rect = {wrap(int64_t(rect->left) + dx), wrap(int64_t(rect->top) + dy), wrap(int64_t(rect->right) + dx),
                 wrap(int64_t(rect->bottom) + dy)};
}

void ZDK_InflateRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    if (rect)
        *rect = {wrap(int64_t(rect->left) - left), wrap(int64_t(rect->top) - top), wrap(int64_t(rect->right) + right),
                 wrap(int64_t(rect->bottom) + bottom)};
}

void ZDK_NormalizeRect(__tag_rect* rect) {
    if (!rect) return;
    if (rect->left > rect->right) std::swap(rect->left, rect->right);
    if (rect->top > rect->bottom) std::swap(rect->top, rect->bottom);
}

int32_t ZDK_PtInRect(const __tag_rect* rect, int32_t x, int32_t y) {
    return rect && rect->left <= x && x < rect->right && rect->top <= y && y < rect->bottom;
}

int32_t ZDK_IsRectEmpty(const __tag_rect* rect) { return !rect || isEmpty(*rect); }

int32_t ZDK_IsRectNull(const __tag_rect* rect) { return rect && *rect == __tag_rect{}; }

int32_t ZDK_EqualRect(const __tag_rect*, const __tag_rect*) { return 0; }

int32_t ZDK_GetRectWidth(const __tag_rect* rect) { return rect ? wrap(int64_t(rect->right) - rect->left) : 0; }

int32_t ZDK_GetRectHeight(const __tag_rect* rect) { return rect ? wrap(int64_t(rect->bottom) - rect->top) : 0; }

void ZDK_GetRectSize(__tag_size* size, const __tag_rect* rect) {
    if (size) *size = {ZDK_GetRectWidth(rect), ZDK_GetRectHeight(rect)};
}

void ZDK_RectTopLeft(tagPOINT* point, const __tag_rect* rect) {
    if (point) *point = rect ? tagPOINT{rect->left, rect->top} : tagPOINT{-1, -1};
}

void ZDK_RectBottomRight(tagPOINT* point, const __tag_rect* rect) {
    if (point) *point = rect ? tagPOINT{rect->right, rect->bottom} : tagPOINT{-1, -1};
}

void ZDK_RectCenterPoint(tagPOINT* point, const __tag_rect* rect) {
    if (!point) return;
    *point = {-1, -1};
    if (rect)
        *point = {int32_t((int64_t(rect->left) + rect->right) >> 1), int32_t((int64_t(rect->top) + rect->bottom) >> 1)};
}

int32_t ZDK_IntersectRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b) {
    if (!result || !a || !b) return 0;
    *result = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
               std::min(a->bottom, b->bottom)};
    if (!isEmpty(*result)) return 1;
    *result = {};
    return 0;
}

int32_t ZDK_UnionRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b) {
    if (!result || !a || !b) return 0;
    *result = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
               std::max(a->bottom, b->bottom)};
    if (!isEmpty(*result)) return 1;
    *result = {};
    return 0;
}

#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Small tools below the component manager: growable arrays, numbers with 15 fraction bits, rectangles, texts.

using ZDKArrayHandle = struct ZDKArrayRecord*;

extern "C" {

// --- Arrays of fixed-size elements. 2 for a null array or a missing pointer.

// The element size is a multiple of 4.
ZEL_EXPORT uint32_t ZDK_DArrayCreate(int32_t elementSize, MMemContext context, ZDKArrayHandle* array);
ZEL_EXPORT uint32_t ZDK_DArrayDestroy(ZDKArrayHandle array);
ZEL_EXPORT uint32_t ZDK_DArrayRemoveAll(ZDKArrayHandle array);
ZEL_EXPORT uint32_t ZDK_DArrayIsValidIndex(ZDKArrayHandle array, int32_t index, int32_t* valid);
ZEL_EXPORT uint32_t ZDK_DArrayGetBuffer(ZDKArrayHandle array, void** buffer);
ZEL_EXPORT uint32_t ZDK_DArrayGetUpperBound(ZDKArrayHandle array, int32_t* upperBound);
ZEL_EXPORT uint32_t ZDK_DArrayGetCount(ZDKArrayHandle array, int32_t* count);
// An invalid index gives null, or changes nothing, and is no error.
ZEL_EXPORT uint32_t ZDK_DArrayGetAt(ZDKArrayHandle array, int32_t index, void** element);
ZEL_EXPORT uint32_t ZDK_DArraySetAt(ZDKArrayHandle array, int32_t index, const void* element);
// The last element equal to the key, or -1.
ZEL_EXPORT uint32_t ZDK_DArrayFind(ZDKArrayHandle array, const void* key, int32_t* index);
ZEL_EXPORT uint32_t ZDK_DArrayAdd(ZDKArrayHandle array, const void* element, int32_t* index);
// At the end it appends, and answers 1.
ZEL_EXPORT uint32_t ZDK_DArrayInsertAt(ZDKArrayHandle array, int32_t index, const void* element);
ZEL_EXPORT uint32_t ZDK_DArrayRemoveAt(ZDKArrayHandle array, int32_t index, int32_t count);
ZEL_EXPORT uint32_t ZDK_DArrayMoveElement(ZDKArrayHandle array, int32_t from, int32_t to, int32_t* moved);
ZEL_EXPORT uint32_t ZDK_DArraySwapElement(ZDKArrayHandle array, int32_t first, int32_t second, int32_t* swapped);
ZEL_EXPORT uint32_t ZDK_DArraySetSize(ZDKArrayHandle array, int32_t capacity);
ZEL_EXPORT uint32_t ZDK_DArrayFreeExtra(ZDKArrayHandle array);
ZEL_EXPORT uint32_t ZDK_DArrayGrow(ZDKArrayHandle array, int32_t count);

// --- Signed numbers with 15 fraction bits

ZEL_EXPORT int32_t ZDK_Multiply(int32_t a, int32_t b);
ZEL_EXPORT int32_t ZDK_Divide(int32_t a, int32_t b);  // 0x7fffffff for a divisor of 0
ZEL_EXPORT int32_t MdUtilsZDK_Multiply(int32_t a, int32_t b);
ZEL_EXPORT int32_t MdUtilsZDK_Divide(int32_t a, int32_t b);
// HALF the root of the 64-bit value; ZDK_LENTH, the length of a vector, is twice that and so always even.
ZEL_EXPORT int32_t ZDK_SQRT(uint32_t high, uint32_t low);
ZEL_EXPORT int32_t ZDK_LENTH(int32_t x, int32_t y);

ZEL_EXPORT int32_t ZDK_GetColorDepth(uint32_t pixelFormat);
ZEL_EXPORT int32_t ZDK_GetPixelBytes(uint32_t pixelFormat);

// --- Texts

// From the extension's dot on, or null.
ZEL_EXPORT const char* ZDK_GetFileExt(const char* path);
// "/a/b/c.jpg" gives "/a/b/", "c" and ".jpg". Each output may be null.
ZEL_EXPORT uint32_t ZDK_SplitFullPath(MMemContext context, const char* path, char* folder, char* name, char* extension);
// Answers the count of characters written; what doesn't fit is cut at its end.
ZEL_EXPORT uint32_t ZDK_U2Str(uint32_t value, char* buffer, uint32_t bytes);
// "major.minor.build.label". Only the label may be cut; 9 when the numbers don't fit.
ZEL_EXPORT uint32_t ZDK_FormatVersionInfo(uint32_t major, uint32_t minor, uint32_t build, const char* label,
                                          char* buffer, uint32_t bytes);
ZEL_EXPORT uint32_t ZDKUTILS_GetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* buffer,
                                            uint32_t bytes);

// --- Points and rectangles. Null is ignored.

// Shrinks the rectangle into the container, centred; scale in thousandths.
ZEL_EXPORT uint32_t ZDK_GetFitinSize(const __tag_rect* container, __tag_rect* rect, int32_t* scale);

ZEL_EXPORT void ZDK_PointSet(tagPOINT* point, int32_t x, int32_t y);
ZEL_EXPORT void ZDK_PointOffset(tagPOINT* point, int32_t dx, int32_t dy);
ZEL_EXPORT int32_t ZDK_PointIsEqual(const tagPOINT* point, int32_t x, int32_t y);
ZEL_EXPORT void ZDK_SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
ZEL_EXPORT void ZDK_SetRectEmpty(__tag_rect* rect);
ZEL_EXPORT void ZDK_OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy);
ZEL_EXPORT void ZDK_InflateRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
ZEL_EXPORT void ZDK_NormalizeRect(__tag_rect* rect);
ZEL_EXPORT int32_t ZDK_PtInRect(const __tag_rect* rect, int32_t x, int32_t y);
ZEL_EXPORT int32_t ZDK_IsRectEmpty(const __tag_rect* rect);
ZEL_EXPORT int32_t ZDK_IsRectNull(const __tag_rect* rect);
ZEL_EXPORT int32_t ZDK_EqualRect(const __tag_rect* a, const __tag_rect* b);  // always 0, whatever is given
ZEL_EXPORT int32_t ZDK_GetRectWidth(const __tag_rect* rect);
ZEL_EXPORT int32_t ZDK_GetRectHeight(const __tag_rect* rect);
ZEL_EXPORT void ZDK_GetRectSize(__tag_size* size, const __tag_rect* rect);
ZEL_EXPORT void ZDK_RectTopLeft(tagPOINT* point, const __tag_rect* rect);
ZEL_EXPORT void ZDK_RectBottomRight(tagPOINT* point, const __tag_rect* rect);
ZEL_EXPORT void ZDK_RectCenterPoint(tagPOINT* point, const __tag_rect* rect);
// 0 and a rectangle of zeros when the outcome is empty.
ZEL_EXPORT int32_t ZDK_IntersectRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b);
ZEL_EXPORT int32_t ZDK_UnionRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b);

}  // extern "C"

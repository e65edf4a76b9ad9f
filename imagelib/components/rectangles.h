/*
 * Declares a C interface for arithmetic on integer points and rectangles. Results go through a
 * pointer that the caller supplies, mostly to the object being changed, while tests answer 0 or 1
 * as an int32_t. Right and bottom are exclusive: width is right minus left.
 */
#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Points and rectangles. Null is ignored.

extern "C" {

// Shrinks the rectangle into the container, centred; scale in thousandths.
ZEL_EXPORT Result ZDK_GetFitinSize(const __tag_rect* container, __tag_rect* rect, int32_t* scale);

ZEL_EXPORT void ZDK_PointSet(tagPOINT* point, int32_t x, int32_t y);
// A coordinate that leaves the 32-bit range wraps around, here and in the rectangle functions that
// move edges.
ZEL_EXPORT void ZDK_PointOffset(tagPOINT* point, int32_t dx, int32_t dy);
ZEL_EXPORT int32_t ZDK_PointIsEqual(const tagPOINT* point, int32_t x, int32_t y);
ZEL_EXPORT void ZDK_SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
ZEL_EXPORT void ZDK_SetRectEmpty(__tag_rect* rect);
ZEL_EXPORT void ZDK_OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy);
ZEL_EXPORT void ZDK_InflateRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);
// Swaps left with right and top with bottom where they are in the wrong order.
ZEL_EXPORT void ZDK_NormalizeRect(__tag_rect* rect);
ZEL_EXPORT int32_t ZDK_PtInRect(const __tag_rect* rect, int32_t x, int32_t y);
ZEL_EXPORT int32_t ZDK_IsRectEmpty(const __tag_rect* rect);
// True for four zeros only; use ZDK_IsRectEmpty to ask whether there is any area.
ZEL_EXPORT int32_t ZDK_IsRectNull(const __tag_rect* rect);
ZEL_EXPORT int32_t ZDK_EqualRect(const __tag_rect* a, const __tag_rect* b);  // always 0, whatever is given
ZEL_EXPORT int32_t ZDK_GetRectWidth(const __tag_rect* rect);
ZEL_EXPORT int32_t ZDK_GetRectHeight(const __tag_rect* rect);
ZEL_EXPORT void ZDK_GetRectSize(__tag_size* size, const __tag_rect* rect);
// A null rectangle gives (-1, -1), here and in the next two functions.
ZEL_EXPORT void ZDK_RectTopLeft(tagPOINT* point, const __tag_rect* rect);
ZEL_EXPORT void ZDK_RectBottomRight(tagPOINT* point, const __tag_rect* rect);
ZEL_EXPORT void ZDK_RectCenterPoint(tagPOINT* point, const __tag_rect* rect);
// 0 and a rectangle of zeros when the outcome is empty.
ZEL_EXPORT int32_t ZDK_IntersectRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b);
ZEL_EXPORT int32_t ZDK_UnionRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b);

}  // extern "C"

/*
 * Fits, moves, tests and combines integer rectangles whose right and bottom edges lie just
 * outside. Sums and differences are taken in 64 bits and then cut to 32, which keeps extreme
 * coordinates clear of signed overflow, undefined in C++. The small functions leave a null output
 * alone and answer a null input with a fixed value, such as 0 or the point (-1, -1);
 * ZDK_GetFitinSize reports kBadArgument instead.
 */
#include "imagelib/components/rectangles.h"

#include <algorithm>

#include "platform/rect.h"

namespace {

// Rectangles come from files and callers: what doesn't fit wraps, as it does on the processors that this runs on.
int32_t wrap(int64_t value) { return int32_t(uint32_t(value)); }

}  // namespace

// A rectangle that already fits keeps its size and is only centred; a larger one is scaled by its
// tighter axis. The scale pointer may be null.
Result ZDK_GetFitinSize(const __tag_rect* container, __tag_rect* rect, int32_t* scale) {
    if (!container || !rect || isEmpty(*container) || isEmpty(*rect)) return kBadArgument;
    const int64_t width = int64_t(rect->right) - rect->left, height = int64_t(rect->bottom) - rect->top;
    const int64_t roomX = int64_t(container->right) - container->left;
    const int64_t roomY = int64_t(container->bottom) - container->top;
    if (width <= roomX && height <= roomY) {
        // 50 by 20 in a container of 100 by 100 leaves 50 and 80 over, so the corner goes to (25,
        // 40).
        rect->left = wrap(container->left + ((roomX - width) >> 1));
        rect->top = wrap(container->top + ((roomY - height) >> 1));
        rect->right = wrap(rect->left + width);
        rect->bottom = wrap(rect->top + height);
        if (scale) *scale = 1000;
        return kOk;
    }
    // Division rounds the scales down, so the scaled sides can't outgrow the container. Empty
    // rectangles were turned away above, which keeps the divisors from being zero.
    const int64_t scaleX = roomX * 1000 / width, scaleY = roomY * 1000 / height;
    *rect = *container;
    // 400 by 200 in 100 by 100 gives scales of 250 and 500. The width decides: it takes the
    // container's full width, and the height becomes 200 * 250 / 1000 = 50, from 25 to 75.
    if (scaleX <= scaleY) {
        const int64_t scaled = height * scaleX;
        // The added 1 rounds half of an odd gap up: a height of 49 in 100 leaves 51, and the top
        // moves down by 26.
        rect->top = wrap(container->top + ((roomY - scaled / 1000 + 1) >> 1));
        rect->bottom = wrap(rect->top + (scaled / 500 >> 1));
    } else {
        const int64_t scaled = width * scaleY;
        rect->left = wrap(container->left + ((roomX - scaled / 1000 + 1) >> 1));
        rect->right = wrap(rect->left + (scaled / 500 >> 1));
    }
    if (scale) *scale = int32_t(std::min(scaleX, scaleY));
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

// Each argument pushes its own edge outward, a negative one inward. Edges may cross when
// shrinking; ZDK_NormalizeRect would then swap them.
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

// Left and top belong to the rectangle, right and bottom don't, so neighbours that share an edge
// never both claim a point.
int32_t ZDK_PtInRect(const __tag_rect* rect, int32_t x, int32_t y) {
    return rect && rect->left <= x && x < rect->right && rect->top <= y && y < rect->bottom;
}

int32_t ZDK_IsRectEmpty(const __tag_rect* rect) { return !rect || isEmpty(*rect); }

// All four coordinates must be 0, so {5, 5, 5, 5} doesn't count. A null pointer answers 0 here but
// 1 in ZDK_IsRectEmpty.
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
    // The middle of two 32-bit numbers fits in 32 bits again, so wrap isn't needed. The shift
    // rounds down below zero too: edges -3 and 0 give -2.
    if (rect)
        *point = {int32_t((int64_t(rect->left) + rect->right) >> 1), int32_t((int64_t(rect->top) + rect->bottom) >> 1)};
}

int32_t ZDK_IntersectRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b) {
    if (!result || !a || !b) return 0;
    *result = intersect(*a, *b);
    return !isEmpty(*result);
}

// Takes the outermost coordinates without asking whether a or b is empty: zeros and {10, 10, 20,
// 20} give {0, 0, 20, 20}. The new value is complete before it is stored, so result may be a or b.
int32_t ZDK_UnionRect(__tag_rect* result, const __tag_rect* a, const __tag_rect* b) {
    if (!result || !a || !b) return 0;
    *result = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
               std::max(a->bottom, b->bottom)};
    if (!isEmpty(*result)) return 1;
    *result = {};
    return 0;
}

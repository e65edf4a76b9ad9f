/*
 * Does the arithmetic of rectangles whose right and bottom edges lie just outside. Edges are moved
 * in 64 bits and then held at the limits of 32, so that far positions stick to the end of the
 * range and do not wrap around. The functions that take pointers check them before writing and
 * build on the same small helpers; the conversions from doubles and the fitting of sizes write to
 * their outputs unchecked.
 */
#include "render/pixels/rects.h"

namespace DozezUveraEngine {
namespace {

int32_t limited(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

__tag_rect allCorners(const __tag_rect& a, const __tag_rect& b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

Result moveEdges(__tag_rect* rect, int64_t left, int64_t top, int64_t right, int64_t bottom) {
    if (!rect) return kBadArgument;
    *rect = {limited(rect->left + left), limited(rect->top + top), limited(rect->right + right),
             limited(rect->bottom + bottom)};
    return kOk;
}

}  // namespace

__tag_rect around(const __tag_rect& a, const __tag_rect& b) {
    // Corners of an empty rectangle must not stretch the box, so the other one is returned as it
    // is, even when it is empty too.
    return isEmpty(a) ? b : isEmpty(b) ? a : allCorners(a, b);
}

namespace CUtil {

bool IsRectEmpty(const __tag_rect* rect) { return !rect || isEmpty(*rect); }

bool IsPtInRect(const __tag_rect* rect, const __tag_point* point) {
    return rect && point && point->x >= rect->left && point->x < rect->right && point->y >= rect->top &&
           point->y < rect->bottom;
}

bool IsRectIntersected(const __tag_rect* a, const __tag_rect* b) { return a && b && !isEmpty(intersect(*a, *b)); }

Result IntersectRect(const __tag_rect* a, const __tag_rect* b, __tag_rect* out) {
    if (!a || !b || !out) return kBadArgument;
    *out = intersect(*a, *b);
    return kOk;
}

Result UnionRect(const __tag_rect* a, const __tag_rect* b, __tag_rect* out) {
    if (!a || !b || !out) return kBadArgument;
    // Here empty rectangles do stretch the box: 0, 0, 5, 5 with the empty 10, 10, 10, 10 gives 0,
    // 0, 10, 10.
    const __tag_rect both = allCorners(*a, *b);
    *out = isEmpty(both) ? __tag_rect{} : both;
    return kOk;
}

Result OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy) { return moveEdges(rect, dx, dy, dx, dy); }
Result InflateRect(__tag_rect* rect, int32_t dx, int32_t dy) {
    // Widened before the sign changes, because the negative of INT32_MIN has no place in 32 bits.
    return moveEdges(rect, -int64_t{dx}, -int64_t{dy}, dx, dy);
}

int32_t DoubleToMLongFloor(double value) { return toI32(std::floor(value)); }
int32_t DoubleToMLongCeil(double value) { return toI32(std::ceil(value)); }

void DoubleRectToMRectInflate(double left, double top, double right, double bottom, __tag_rect* out) {
    *out = {DoubleToMLongFloor(left), DoubleToMLongFloor(top), DoubleToMLongCeil(right), DoubleToMLongCeil(bottom)};
}

// A span without a whole pixel comes out reversed, and so empty: 0.2 to 0.8 becomes 1 to 0.
void DoubleRectToMRectPinch(double left, double top, double right, double bottom, __tag_rect* out) {
    *out = {DoubleToMLongCeil(left), DoubleToMLongCeil(top), DoubleToMLongFloor(right), DoubleToMLongFloor(bottom)};
}

int32_t GetFitinSize(int32_t boxWidth, int32_t boxHeight, int32_t width, int32_t height, int32_t* fitWidth,
                     int32_t* fitHeight) {
    if (width < 1 || height < 1) return *fitWidth = *fitHeight = 1;
    // Rounds to the nearest and never goes below 1, so a picture of 1000 x 3 in a box of 100 x 100
    // is still one pixel high.
    const auto scaled = [](int64_t side, int64_t times, int64_t by) {
        return std::max(limited((side * times + by / 2) / by), 1);
    };
    *fitWidth = boxWidth;
    *fitHeight = boxHeight;
    // Proportions are compared by cross products, without rounding. For 400 x 300 in a box of 100
    // x 100, 40000 exceeds 30000: the width stays 100 and the height becomes 75.
    if (int64_t{boxHeight} * width > int64_t{boxWidth} * height) return *fitHeight = scaled(boxWidth, height, width);
    return *fitWidth = scaled(boxHeight, width, height);
}

}  // namespace CUtil
}  // namespace DozezUveraEngine

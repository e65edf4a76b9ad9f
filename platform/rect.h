#pragma once

#include <algorithm>

#include "platform/types.h"

// Sides and corners are 32-bit: whoever takes rectangles from outside limits them first.

constexpr int32_t widthOf(const __tag_rect& rect) { return rect.right - rect.left; }
constexpr int32_t heightOf(const __tag_rect& rect) { return rect.bottom - rect.top; }
constexpr bool isEmpty(const __tag_rect& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

constexpr bool contains(const __tag_rect& outer, const __tag_rect& inner) {
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}

// All zero when they have nothing in common.
constexpr __tag_rect intersect(const __tag_rect& a, const __tag_rect& b) {
    const __tag_rect common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                               std::min(a.bottom, b.bottom)};
    return isEmpty(common) ? __tag_rect{} : common;
}

constexpr __tag_rect moved(const __tag_rect& rect, int32_t x, int32_t y) {
    return {rect.left + x, rect.top + y, rect.right + x, rect.bottom + y};
}

#pragma once

#include "platform/rect.h"
#include "platform/result.h"

namespace DozezUveraEngine {

// Stored matrices can hold anything. Boxes end here, so that a box with its shadow still has a width in 32 bits.
inline constexpr int32_t kFarthest = 1 << 28;
inline constexpr __tag_rect kEverywhere = {-kFarthest, -kFarthest, kFarthest, kFarthest};

constexpr __tag_rect widened(const __tag_rect& rect, int32_t by) {
    return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}
constexpr __tag_rect rectOf(__tag_size size) { return {0, 0, size.cx, size.cy}; }
constexpr int64_t areaOf(const __tag_rect& rect) { return int64_t{widthOf(rect)} * heightOf(rect); }
// So many pixels are worked out however few of them show.
inline constexpr int64_t kNeverTooMany = 8 << 20;
// The box around both. An empty rectangle adds nothing.
__tag_rect around(const __tag_rect& a, const __tag_rect& b);

// Null counts as empty, and answers 2 where something is written. Outputs may be inputs; empty ones are all zeros.
namespace CUtil {

bool IsRectEmpty(const __tag_rect* rect);
bool IsPtInRect(const __tag_rect* rect, const __tag_point* point);
bool IsRectIntersected(const __tag_rect* a, const __tag_rect* b);
Result IntersectRect(const __tag_rect* a, const __tag_rect* b, __tag_rect* out);
// The corners of an empty rectangle count too.
Result UnionRect(const __tag_rect* a, const __tag_rect* b, __tag_rect* out);
Result OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy);
Result InflateRect(__tag_rect* rect, int32_t dx, int32_t dy);

int32_t DoubleToMLongFloor(double value);
int32_t DoubleToMLongCeil(double value);
// The smallest whole rectangle around, and the largest inside.
void DoubleRectToMRectInflate(double left, double top, double right, double bottom, __tag_rect* out);
void DoubleRectToMRectPinch(double left, double top, double right, double bottom, __tag_rect* out);

// The largest size of the picture's proportions inside the box. Answers the side that was computed.
int32_t GetFitinSize(int32_t boxWidth, int32_t boxHeight, int32_t width, int32_t height, int32_t* fitWidth,
                     int32_t* fitHeight);

}  // namespace CUtil
}  // namespace DozezUveraEngine

/*
 * Calculates with rectangles, sizes and points and hands results back through the pointers or
 * references passed in; no state is kept between calls. The Zel_ functions work on whole pixels
 * and need valid pointers, except Zel_IntersectRect, which checks for null. The RT functions work
 * mostly on doubles. Their whole-pixel forms either convert, call the double form and convert
 * back, or calculate in double or 64 bits and narrow at the end. Results are built completely
 * before the output is written where an output may also be an input.
 */
#include "foundation/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "platform/rect.h"

void Zel_SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    *rect = {left, top, right, bottom};
}

void Zel_SetRectEmpty(__tag_rect* rect) { *rect = {}; }

void Zel_CopyRect(__tag_rect* to, const __tag_rect* from) { *to = *from; }

// Rectangles of objects that lie far out end at the largest numbers, and stay there.
void Zel_OffsetRect(__tag_rect* rect, int32_t dx, int32_t dy) {
    // A double holds the sum of two 32-bit integers exactly, so the addition cannot overflow
    // before toI32 narrows it.
    const double x = dx, y = dy;
    *rect = {toI32(rect->left + x), toI32(rect->top + y), toI32(rect->right + x), toI32(rect->bottom + y)};
}

void Zel_InflateRect(__tag_rect* rect, int32_t dx, int32_t dy) {
    const double x = dx, y = dy;
    *rect = {toI32(rect->left - x), toI32(rect->top - y), toI32(rect->right + x), toI32(rect->bottom + y)};
}

// Shrinks by inflating with negated amounts: {0, 0, 10, 10} by 2 and 3 becomes {2, 3, 8, 7}.
// Negative arguments therefore grow the rectangle.
void Zel_InsetRect(__tag_rect* rect, int32_t dx, int32_t dy) { Zel_InflateRect(rect, -dx, -dy); }

bool Zel_EqualRect(const __tag_rect* a, const __tag_rect* b) { return *a == *b; }

bool Zel_IsRectEmpty(const __tag_rect* rect) { return isEmpty(*rect); }

// Half-open in both directions, so a point on a shared edge belongs to one neighbour only: x = 2
// is outside {0, 0, 2, 2} but inside {2, 0, 4, 2}. An empty or inverted rectangle contains no
// point.
bool Zel_PtInRect(const __tag_rect* rect, tagPOINT point) {
    return rect->left <= point.x && point.x < rect->right && rect->top <= point.y && point.y < rect->bottom;
}

void Zel_UnionRect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b) {
    // Tests for equal edges instead of calling isEmpty, so an inverted rectangle still takes part:
    // {5, 5, 2, 8} with {0, 0, 1, 1} gives {0, 0, 2, 8}.
    const auto addsNothing = [](const __tag_rect& r) { return r.left == r.right || r.top == r.bottom; };
    if (addsNothing(*a))
        *out = *b;
    else if (addsNothing(*b))
        *out = *a;
    else
        *out = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                std::max(a->bottom, b->bottom)};
}

bool Zel_IntersectRect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b) {
    // A missing input ends the call before out is touched, unlike a pair without a common part,
    // which does overwrite out.
    if (!a || !b) return false;
    const __tag_rect common = intersect(*a, *b);
    if (out) *out = common;
    return !isEmpty(common);
}

namespace RT {

namespace {

constexpr double kPi = 3.141592653589793;

// Rounds to the nearest integer with halves going up: 2.5 becomes 3 and -2.5 becomes -2. The floor
// makes negative values follow the same rule as positive ones.
int32_t roundToI32(double value) { return toI32(std::floor(value + 0.5)); }

// Whether the box is narrower than the source, relative to their heights.
bool isNarrower(int32_t boxCx, int32_t boxCy, int32_t sourceCx, int32_t sourceCy) {
    // Compares boxCx / boxCy with sourceCx / sourceCy by cross-multiplying, which avoids division
    // and its rounding. The products need 64 bits: 100000 * 48000 is already 4,800,000,000.
    return int64_t{boxCx} * sourceCy < int64_t{boxCy} * sourceCx;
}

// a * b / c, at least 1.
int32_t scaled(int32_t a, int32_t b, int32_t c) { return std::max(1, roundToI32(static_cast<double>(a) * b / c)); }

// Takes the inner edge on each side without checking that they still enclose anything. The callers
// decide what to do with an inverted result.
tagDRECT commonPart(const tagDRECT& a, const tagDRECT& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

}  // namespace

void SetRect(tagDRECT* rect, double left, double top, double right, double bottom) {
    if (rect) *rect = {left, top, right, bottom};
}

void SetRectEmpty(tagDRECT& rect) { rect = {}; }

void OffsetRect(tagDRECT& rect, double dx, double dy) {
    rect = {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

// Negative amounts shrink, and nothing stops the edges from crossing: {0, 0, 2, 2} by -3 gives {3,
// 3, -1, -1}, which IsRectEmpty counts as empty.
void InflateDRect(tagDRECT& rect, double dx, double dy) {
    rect = {rect.left - dx, rect.top - dy, rect.right + dx, rect.bottom + dy};
}

// Scales about the origin, so the position moves as well: {10, 10, 20, 20} by 2 becomes {20, 20,
// 40, 40}.
void ZoomRect(tagDRECT& rect, double factor) {
    rect = {rect.left * factor, rect.top * factor, rect.right * factor, rect.bottom * factor};
}

// Null and inverted rectangles count as empty too, so the RT form of UnionRect ignores rectangles
// that Zel_UnionRect would merge.
bool IsRectEmpty(const tagDRECT* rect) {
    return !rect || rect->right - rect->left <= 0 || rect->bottom - rect->top <= 0;
}

bool IsRectInRect(const tagDRECT& outer, const tagDRECT& inner) {
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

bool UnionRect(tagDRECT* out, const tagDRECT* a, const tagDRECT* b) {
    if (!out || !a || !b || (IsRectEmpty(a) && IsRectEmpty(b))) return false;
    if (IsRectEmpty(a))
        *out = *b;
    else if (IsRectEmpty(b))
        *out = *a;
    else
        *out = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                std::max(a->bottom, b->bottom)};
    return true;
}

void InterDRect(const tagDRECT& a, const tagDRECT& b, tagDRECT& out) { out = commonPart(a, b); }

bool GetDrectInDrect(const tagDRECT& a, const tagDRECT& b, tagDRECT& out) {
    out = commonPart(a, b);
    // Strict comparisons keep a touching pair: {0, 0, 2, 2} and {2, 0, 4, 2} give {2, 0, 2, 2},
    // not zeros. The return value is true either way, so callers must look at out.
    if (out.left > out.right || out.top > out.bottom) out = {};
    return true;
}

// The side that limits the size is taken from the box and the other follows from the source's
// proportions. The inputs are copies, so a caller may pass its source variables as cx and cy.
void GetFitInSize(double boxCx, double boxCy, double sourceCx, double sourceCy, double& cx, double& cy) {
    if (boxCx <= 0 || boxCy <= 0 || sourceCx <= 0 || sourceCy <= 0) {
        cx = cy = 0;
    } else if (boxCx * sourceCy >= boxCy * sourceCx) {
        cx = boxCy * sourceCx / sourceCy;
        cy = boxCy;
    } else {
        cx = boxCx;
        cy = boxCx * sourceCy / sourceCx;
    }
}

void GetFitInSize(int32_t boxCx, int32_t boxCy, int32_t sourceCx, int32_t sourceCy, int32_t& cx, int32_t& cy) {
    if (boxCx <= 0 || boxCy <= 0 || sourceCx <= 0 || sourceCy <= 0) {
        cx = cy = 0;
    } else if (isNarrower(boxCx, boxCy, sourceCx, sourceCy)) {
        cx = boxCx;
        // A very flat source would round to no height at all: 1000 x 1 in a 3 x 3 box gives 0.003,
        // which scaled raises to 1.
        cy = scaled(boxCx, sourceCy, sourceCx);
    } else {
        cx = scaled(boxCy, sourceCx, sourceCy);
        cy = boxCy;
    }
}

void GetFitOutSize(double boxCx, double boxCy, double sourceCx, double sourceCy, double& cx, double& cy) {
    if (boxCx <= 0 || boxCy <= 0 || sourceCx <= 0 || sourceCy <= 0) return;
    // Same test as in GetFitInSize with the branches swapped: the side that would leave a gap is
    // now the one taken from the box, and the other sticks out.
    if (boxCx * sourceCy >= boxCy * sourceCx) {
        cx = boxCx;
        cy = boxCx * sourceCy / sourceCx;
    } else {
        cx = boxCy * sourceCx / sourceCy;
        cy = boxCy;
    }
}

// Whole-pixel counterpart of GetFitOutSize. A 200 x 100 source over a 100 x 100 box gives 200 x
// 100, and what exceeds the box is left for the caller to crop.
void GetAutoCropSize(int32_t boxCx, int32_t boxCy, int32_t sourceCx, int32_t sourceCy, int32_t& cx, int32_t& cy) {
    if (boxCx < 1 || boxCy < 1 || sourceCx < 1 || sourceCy < 1) return;
    if (isNarrower(boxCx, boxCy, sourceCx, sourceCy)) {
        cx = scaled(boxCy, sourceCx, sourceCy);
        cy = boxCy;
    } else {
        cx = boxCx;
        cy = scaled(boxCx, sourceCy, sourceCx);
    }
}

bool GetZoomRect(const tagDSIZE& source, const tagDRECT& rect, const tagDSIZE& target, tagDRECT& out,
                 bool scaleExtent) {
    if (source.cx == 0 || source.cy == 0) return false;

    // One direction of the mapping; both follow the same rules.
    struct Span {
        double from, to;
    };
    // Looks at the extents only, not the position. The target extent is then used directly, which
    // keeps the full size free of rounding errors.
    const bool whole = rect.right - rect.left == source.cx && rect.bottom - rect.top == source.cy;
    // Judged on both directions together, before mapping, so a rectangle that already stuck out is
    // not pushed back below.
    const bool inside = rect.left >= 0 && rect.right <= source.cx && rect.top >= 0 && rect.bottom <= source.cy;
    const auto map = [&](double from, double to, double sourceExtent, double targetExtent) -> Span {
        Span span;
        span.from = targetExtent * from / sourceExtent;
        double extent = whole         ? targetExtent
                        : scaleExtent ? targetExtent * (to - from) / sourceExtent
                                      : targetExtent * to / sourceExtent - span.from;
        // Written as a negation so that NaN and negative extents also end up as 1.
        if (!(extent > 1.0)) extent = 1.0;
        // The minimum of 1 can exceed a target smaller than one unit: for a target of 0.1 the
        // extent goes back to 0.1.
        if (extent > targetExtent && to - from <= sourceExtent) extent = targetExtent;
        span.to = span.from + extent;
        // An edge on the source's far edge must land exactly on the target's. From 1000 to 100,
        // the span 999 to 1000 starts at 99.9 and is widened to 1, so it is moved back to 99 to
        // 100.
        if (to == sourceExtent) span = {targetExtent - extent, targetExtent};
        if (inside) {
            if (span.from < 0)
                span = {0, extent};
            else if (span.to > targetExtent)
                span = {targetExtent - extent, targetExtent};
        }
        return span;
    };
    // Both spans are finished before out is written, because out may be the same object as rect.
    const Span x = map(rect.left, rect.right, source.cx, target.cx);
    const Span y = map(rect.top, rect.bottom, source.cy, target.cy);
    out = {x.from, y.from, x.to, y.to};
    return true;
}

bool LimitRectInRect(const tagDRECT& area, const tagDRECT& rect, double margin, tagDPOINT& shift) {
    if (IsRectEmpty(&area) || IsRectEmpty(&rect)) return false;
    // Treats one direction by itself and writes only when the overlap is too small. With an area
    // from 0 to 100 and margin 10, a span ending at -5 gets 15, and one starting at 95 gets -5.
    const auto limit = [margin](double areaFrom, double areaTo, double from, double to, double& by) {
        if (to < areaFrom + margin)
            by = areaFrom + margin - to;
        else if (from > areaTo - margin)
            by = areaTo - from - margin;
    };
    limit(area.left, area.right, rect.left, rect.right, shift.x);
    limit(area.top, area.bottom, rect.top, rect.bottom, shift.y);
    return true;
}

void GetRotateRect(tagDRECT& rect, double angle, const tagDPOINT& centre) {
    const int32_t degrees = roundToI32(angle);
    // Whole turns leave the rectangle exactly as it was, without the small errors of sine and
    // cosine.
    if (degrees % 360 == 0) return;
    const double theta = -1.0 * degrees * kPi / 180;
    const double c = std::cos(theta);
    const double s = std::sin(theta);
    const tagDPOINT about = centre;
    // The corners are copied first because the loop overwrites rect while it is still turning
    // them.
    const tagDPOINT corners[] = {
        {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
    // The first turned corner starts the box. Merging with the old rect instead would keep the
    // unturned area in the result.
    bool first = true;
    for (const tagDPOINT& corner : corners) {
        const double x = (corner.x - about.x) * c - (corner.y - about.y) * s + about.x;
        const double y = (corner.x - about.x) * s + (corner.y - about.y) * c + about.y;
        if (first)
            rect = {x, y, x, y};
        else
            rect = {std::min(rect.left, x), std::min(rect.top, y), std::max(rect.right, x), std::max(rect.bottom, y)};
        first = false;
    }
}

void GetRotateRect(__tag_rect& rect, double angle, const tagPOINT& centre) {
    tagDRECT turned = {double(rect.left), double(rect.top), double(rect.right), double(rect.bottom)};
    GetRotateRect(turned, angle, tagDPOINT{double(centre.x), double(centre.y)});
    rect = {roundToI32(turned.left), roundToI32(turned.top), roundToI32(turned.right), roundToI32(turned.bottom)};
}

void RotatePoint(tagDPOINT& point, double angle) {
    const double theta = angle * kPi / 180;
    const double c = std::cos(theta);
    const double s = std::sin(theta);
    point = {point.x * c - point.y * s, point.x * s + point.y * c};
}

void RotatePoint(tagPOINT& point, double angle) {
    tagDPOINT turned = {double(point.x), double(point.y)};
    RotatePoint(turned, angle);
    point = {toI32(turned.x), toI32(turned.y)};
}

void RotatePoint(const tagPOINT& centre, tagPOINT& point, double angle) {
    // Compares the angle after conversion to an integer, so 0.9 turns nothing, while 1.5 is passed
    // on with its fraction.
    if (toI32(angle) == 0) return;
    const tagPOINT about = centre;
    tagPOINT offset = {point.x - about.x, point.y - about.y};
    // The negated angle makes this form turn the same way as GetRotateRect.
    RotatePoint(offset, -angle);
    point = {about.x + offset.x, about.y + offset.y};
}

void InitRectFromSize(__tag_rect& rect, const __tag_size& size) { rect = {0, 0, size.cx, size.cy}; }

// A plain copy; the edges are not converted in any way.
void Rt2QuvRt(const __tag_rect& from, __tag_rect& to) { to = from; }

void ZoomRect(__tag_rect& rect, double factor) {
    // Width and height are rounded separately from the position, so rectangles of equal size stay
    // equal wherever they lie. Rounding all four edges could make them differ by a pixel.
    const int32_t width = roundToI32((double(rect.right) - rect.left) * factor);
    const int32_t height = roundToI32((double(rect.bottom) - rect.top) * factor);
    const int32_t left = roundToI32(rect.left * factor);
    const int32_t top = roundToI32(rect.top * factor);
    rect = {left, top, left + width, top + height};
}

bool IsSameSizeRatio(const __tag_size& a, const __tag_size& b) {
    const bool bothWide = a.cy < a.cx && b.cy < b.cx;
    const bool bothHigh = a.cy > a.cx && b.cy > b.cx;
    if (bothWide || bothHigh) {
        const __tag_size& larger = a.cx > b.cx ? a : b;
        const __tag_size& smaller = a.cx > b.cx ? b : a;
        const auto longSide = [&](const __tag_size& size) { return bothWide ? size.cx : size.cy; };
        const auto shortSide = [&](const __tag_size& size) { return bothWide ? size.cy : size.cx; };
        // Scales the larger size down to the smaller one's long side and compares the rounded
        // short side. For 1921 x 1080 and 1280 x 720 this gives 719.6, rounded to 720, a match.
        const double expected = double(longSide(smaller)) * shortSide(larger) / longSide(larger);
        if (roundToI32(expected) == shortSide(smaller)) return true;
    }
    // Reached by squares, by sizes of different orientation and by pairs that failed above.
    return std::fabs(double(a.cx) / a.cy - double(b.cx) / b.cy) < 5e-08;
}

bool CalMinMaxRatio(const std::vector<__tag_size>& sizes, double& min, double& max) {
    if (sizes.empty()) return false;
    // Start values that real ratios replace. They are stored even if each size is then skipped, so
    // on false the outputs are meaningful only as untouched or start values.
    min = 2147483647.0;
    max = 1e-11;
    bool any = false;
    for (const __tag_size& size : sizes) {
        if (size.cy <= 0) continue;
        const double ratio = double(size.cx) / size.cy;
        min = std::min(min, ratio);
        max = std::max(max, ratio);
        any = true;
    }
    return any;
}

bool IsPointInRect(tagPOINT point, __tag_rect rect) {
    return rect.left <= point.x && point.x <= rect.right && rect.top <= point.y && point.y <= rect.bottom;
}

void LimitPtSizeInRect(const __tag_rect& rect, tagPOINT& point, int32_t width, int32_t height) {
    // Corrects at most one side, so a box larger than the rectangle still sticks out. Halves are
    // whole numbers: a height of 11 counts as 5 on either side.
    const auto limit = [](int32_t from, int32_t to, int32_t half, int32_t& at) {
        if (at - half < from)
            at = from + half;
        else if (at + half > to)
            at = to - half;
    };
    limit(rect.left, rect.right, width / 2, point.x);
    limit(rect.top, rect.bottom, height / 2, point.y);
}

void LimitPtSizeInRect(const __tag_rect& rect, tagPOINT& point, const __tag_size& size) {
    LimitPtSizeInRect(rect, point, size.cx, size.cy);
}

void Rect2Points(const __tag_rect& rect, std::vector<tagPOINT>& points) {
    // Appends, so points already in the vector stay in front.
    points.insert(points.end(),
                  {{rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}});
}

}  // namespace RT

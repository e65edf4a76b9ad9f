/*
 * Does the arithmetic for laying pictures onto frames: composing quarter turns and mirrors, moving
 * points and rectangles through them, fitting sizes into or around a box, cutting rectangles, and
 * finding the strips of a mask that matter. A RotationType is looked up in kTurns to get its bits,
 * combined by after, and looked up in kTypes to get back. The public fitting functions share fit,
 * the transforming ones share transform, and the strip searches share findStrips. Nothing is kept
 * between calls, and results go through the caller's pointers.
 */
#include "imaging/editor/geometry.h"

#include <algorithm>
#include <climits>
#include <iterator>
#include <utility>

#include "imagelib/components/fixed_point.h"
#include "imagelib/postprocess/mpp.h"

namespace {

// As an MPPTurn, transforms compose by themselves.
constexpr uint8_t kTurns[] = {kUpright,   kMirrorX,   kMirrorY,      kTurnBy90,
                              kTurnBy180, kTurnBy270, kExchangeAxes, kExchangeAxes | kMirrorX | kMirrorY};
// The inverse of kTurns, indexed by the MPPTurn bits, so its order has to follow their values. A
// change to one table needs the matching change in the other.
constexpr uint8_t kTypes[] = {kAsItIs,       kTurnedBy90ThenAcross, kMirroredAcross, kTurnedBy90,
                              kMirroredDown, kTurnedBy270,          kTurnedBy180,    kTurnedBy90ThenDown};

// Guards each lookup in the tables, since types arrive as plain integers.
constexpr bool isType(uint32_t type) { return type < std::size(kTurns); }

// A turn exchanges the axes first and mirrors afterwards. If the second one exchanges axes, the
// mirrors of the first therefore trade places; then equal bits cancel out. For 90 after 90,
// exchange + mirror X becomes exchange + mirror Y, and combining it with exchange + mirror X
// leaves both mirrors, a half turn.
constexpr uint32_t after(uint32_t first, uint32_t second) {
    if (second & kExchangeAxes)
        first = (first & kExchangeAxes) | (first & kMirrorX ? kMirrorY : kUpright) |
                (first & kMirrorY ? kMirrorX : kUpright);
    return first ^ second;
}

template <class Number>
void transform(uint32_t type, const __tag_rect& frame, Number* x, Number* y) {
    if (type == kAsItIs) return;
    // An unknown type sends each point to the origin, so a rectangle collapses to all zeros.
    if (!isType(type)) {
        *x = *y = 0;
        return;
    }
    Number width = frame.right - frame.left, height = frame.bottom - frame.top;
    // The exchange comes before the mirrors, and the frame's sides go with it, because the mirrors
    // work in the new frame. In a 400x300 frame turned by 90, the point (10, 20) becomes (20, 10)
    // and then (300 - 20, 10) = (280, 10). There is no - 1, as coordinates are edges and not
    // pixels.
    if (exchangesAxes(type)) {
        std::swap(*x, *y);
        std::swap(width, height);
    }
    if (kTurns[type] & kMirrorX) *x = width - *x;
    if (kTurns[type] & kMirrorY) *y = height - *y;
}

template <class Rect, class Transform>
void transformCorners(Rect* rect, Transform transform) {
    // Works on copies of two opposite corners, which may change sides, so the edges are sorted
    // again. Turned by 90 in a 400x300 frame, {10, 20, 110, 70} gives the corners (280, 10) and
    // (230, 110), and so {230, 10, 280, 110}.
    auto [left, top, right, bottom] = *rect;
    transform(&left, &top);
    transform(&right, &bottom);
    *rect = {std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom)};
}

struct Fit {
    int32_t width, height;
    double scale;
};

// Narrows a 64-bit side and keeps it at 1 or more, so that a very flat picture doesn't vanish when
// scaled down.
int32_t side(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, 1, INT32_MAX)); }

Fit fit(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, bool inside, bool force) {
    const bool isSmall = width <= boxWidth && height <= boxHeight;
    // Sides below 1 leave before they could be divided by, and come back as 1.
    if (width < 1 || height < 1 || (isSmall && !force)) return {side(width), side(height), 1.0};
    // Compares the two aspect ratios by cross products, in 64 bits and without rounding. For
    // 4000x3000 and a 1000x1000 box, across is 4000000 and down 3000000: the picture is the wider
    // one, so fitting inside takes the box's width and gives 1000x750, while fitting outside takes
    // its height and gives 1333x1000. Even unforced, fitting outside can enlarge: 2000x500 exceeds
    // that box in width only and becomes 4000x1000.
    const int64_t down = int64_t{height} * boxWidth, across = int64_t{width} * boxHeight;
    if (inside ? across > down : across < down)
        return {side(boxWidth), side((down + width / 2) / width), double(boxWidth) / width};
    return {side((across + height / 2) / height), side(boxHeight), double(boxHeight) / height};
}

void put(const Fit& fit, int32_t* width, int32_t* height) {
    if (width) *width = fit.width;
    if (height) *height = fit.height;
}

template <size_t count>
Result keepParts(bool isInside, const __tag_rect (&candidates)[count], __tag_rect* parts, uint32_t* present) {
    // All entries are written even on failure, so the caller never reads stale parts. The present
    // array may be null.
    for (size_t i = 0; i < count; ++i) {
        const bool exists = isInside && !isEmpty(candidates[i]);
        parts[i] = exists ? candidates[i] : __tag_rect{};
        if (present) present[i] = exists;
    }
    return isInside ? kOk : kBadArgument;
}

// The bitmap holds just the rectangle's content: its first pixel belongs to rect's top left
// corner, and rect's own position matters only for the strips handed out. One byte per pixel of
// plane 0 is read. With a width of 100 and strips of 40, the widths are 40, 40 and 20; if the
// first two qualify, merged gets one entry of 80 and one of 20, and count is 2.
template <class Qualifies>
Result findStrips(const MBITMAP& bitmap, const __tag_rect& rect, int32_t stripWidth, MaskStrip* strips,
                  MaskStrip* merged, int32_t* count, Qualifies qualifies) {
    if (stripWidth < 1 || isEmpty(rect) || widthOf(rect) > bitmap.width || heightOf(rect) > bitmap.height)
        return kBadArgument;
    *count = 0;
    // Stepping by what is left, and not by the full strip width, ends exactly at rect.right and
    // cannot overflow.
    for (int32_t left = rect.left, i = 0; left < rect.right; left += std::min(stripWidth, rect.right - left), ++i) {
        const int32_t right = left + std::min(stripWidth, rect.right - left);
        bool needed = false;
        // One qualifying value settles a strip, so the remaining rows are skipped.
        for (int32_t y = 0; y < heightOf(rect) && !needed; ++y) {
            const uint8_t* const row = bitmap.plane[0] + int64_t{y} * bitmap.pitch[0];
            needed = std::any_of(row + (left - rect.left), row + (right - rect.left), qualifies);
        }
        strips[i] = {{left, rect.top, right, rect.bottom}, needed};
        // Only the last run can grow, and i > 0 ensures there is one.
        if (i > 0 && merged[*count - 1].needed == strips[i].needed)
            merged[*count - 1].rect.right = right;
        else
            merged[(*count)++] = strips[i];
    }
    return kOk;
}

}  // namespace

uint32_t conversionTurn(uint32_t type) { return isType(type) ? kTurns[type] : 0; }

void MRotType2RotFlip(uint32_t type, int32_t* degrees, uint32_t* flip) {
    constexpr int32_t kDegrees[8] = {0, 0, 0, 90, 180, 270, 90, 90};
    constexpr uint32_t kFlips[8] = {kFlipNone, kFlipHorizontal, kFlipVertical,   kFlipNone,
                                    kFlipNone, kFlipNone,       kFlipHorizontal, kFlipVertical};
    *degrees = isType(type) ? kDegrees[type] : 0;
    *flip = isType(type) ? kFlips[type] : kFlipNone;
}

uint32_t MRotFlip2RotType(int32_t degrees, uint32_t flip) {
    // Both flips together equal a half turn, so they are folded into the angle: 270 with both
    // becomes 450 % 360 = 90 without a flip. The sum is 64-bit because degrees may be any value,
    // and a negative remainder is lifted into 0 to 359.
    if ((flip & kFlipBoth) == kFlipBoth) {
        degrees = static_cast<int32_t>((int64_t{degrees} + 180) % 360);
        if (degrees < 0) degrees += 360;
        flip = kFlipNone;
    }
    const uint32_t turn = degrees == 90    ? kTurnBy90
                          : degrees == 180 ? kTurnBy180
                          : degrees == 270 ? kTurnBy270
                                           : kUpright;
    const uint32_t mirror = flip == kFlipHorizontal ? kMirrorX : flip == kFlipVertical ? kMirrorY : kUpright;
    // The order counts: the turn comes first and the mirror second, as in kTurnedBy90ThenAcross.
    return kTypes[after(turn, mirror)];
}

void MMergeRotType(uint32_t next, uint8_t* current) {
    // If either type is unknown, the result falls back to kAsItIs, and what had been merged before
    // is dropped.
    const bool known = isType(next) && isType(*current);
    *current = known ? kTypes[after(kTurns[*current], kTurns[next])] : uint8_t{kAsItIs};
}

uint32_t MRotTypeSub(uint32_t from, uint32_t to) {
    if (from == kAsItIs || !isType(from)) return to;
    // Goes back through from and then forward through to. From 90 to 180, that is 270 followed by
    // 180, which gives 90.
    auto type = static_cast<uint8_t>(MGetReverseTransform(from));
    if (to != kAsItIs && isType(to)) MMergeRotType(to, &type);
    return type;
}

// Only the two quarter turns differ from their inverse. Mirrors, the half turn and the two turns
// with a mirror undo themselves.
uint32_t MGetReverseTransform(uint32_t type) {
    if (type == kTurnedBy90) return kTurnedBy270;
    if (type == kTurnedBy270) return kTurnedBy90;
    return isType(type) ? type : uint32_t{kAsItIs};
}

void CRD_TransPos(uint32_t type, const __tag_rect& frame, int32_t* x, int32_t* y) { transform(type, frame, x, y); }

void CRD_TransPos_DB(uint32_t type, const __tag_rect& frame, double* x, double* y) { transform(type, frame, x, y); }

void CRD_TransRect(uint32_t type, const __tag_rect& frame, __tag_rect* rect) {
    // kAsItIs leaves the rectangle untouched, even if its edges are out of order; the other types
    // sort them.
    if (type != kAsItIs) transformCorners(rect, [&](int32_t* x, int32_t* y) { transform(type, frame, x, y); });
}

void CRD_TransRect_DB(uint32_t type, const __tag_rect& frame, RectD* rect) {
    if (type != kAsItIs) transformCorners(rect, [&](double* x, double* y) { transform(type, frame, x, y); });
}

void CRD_TransInfo(uint32_t type, int32_t* width, int32_t* height, __tag_rect* rect) {
    // The rectangle needs the size before the turn, so it has to be moved before the sides are
    // swapped.
    CRD_TransRect(type, {0, 0, *width, *height}, rect);
    if (exchangesAxes(type)) std::swap(*width, *height);
}

void MGetFitInSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                   int32_t* fitHeight) {
    put(fit(width, height, boxWidth, boxHeight, true, false), fitWidth, fitHeight);
}

void MGetFitInSizeEx(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, bool force, int32_t* fitWidth,
                     int32_t* fitHeight) {
    put(fit(width, height, boxWidth, boxHeight, true, force), fitWidth, fitHeight);
}

void MGetFitOutSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                    int32_t* fitHeight) {
    put(fit(width, height, boxWidth, boxHeight, false, false), fitWidth, fitHeight);
}

void MGetFitOutSizeEx(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, bool force, int32_t* fitWidth,
                      int32_t* fitHeight) {
    put(fit(width, height, boxWidth, boxHeight, false, force), fitWidth, fitHeight);
}

uint32_t MGetFitInParam(__tag_rect* place, int32_t* scale, int32_t width, int32_t height, int32_t boxWidth,
                        int32_t boxHeight) {
    return MGetFitInParamEx(place, scale, width, height, boxWidth, boxHeight, false);
}

uint32_t MGetFitInParamEx(__tag_rect* place, int32_t* scale, int32_t width, int32_t height, int32_t boxWidth,
                          int32_t boxHeight, bool force) {
    // A 4000x3000 picture in a 1000x1000 box gets the place {0, 125, 1000, 875}, the scale 0.25 *
    // 32768 = 8192 and the answer 1, as only the width fills the box.
    const Fit size = fit(width, height, boxWidth, boxHeight, true, force);
    const int32_t left = (boxWidth - size.width) / 2, top = (boxHeight - size.height) / 2;
    if (place) *place = {left, top, left + size.width, top + size.height};
    // 0x7fff8000 is 65535 * 32768; a scale of 65536 would no longer fit into 32 bits.
    if (scale) *scale = size.scale > 65535.0 ? 0x7fff8000 : toI32(size.scale * 32768);
    return (size.width == boxWidth ? 1 : 0) | (size.height == boxHeight ? 2 : 0);
}

bool MGetRectIntersect(const __tag_rect& a, const __tag_rect& b, __tag_rect* common) {
    // Rectangles that merely touch share no pixels and don't count. The common part is left
    // unwritten then.
    if (a.left >= b.right || a.right <= b.left || a.top >= b.bottom || a.bottom <= b.top) return false;
    if (common)
        *common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                   std::min(a.bottom, b.bottom)};
    return true;
}

// Without an overlap the result has its edges out of order: 10 to 20 held inside 30 to 40 becomes
// 30 to 20.
void MConstrainRectInside(__tag_rect* rect, const __tag_rect& bounds) {
    *rect = {std::max(rect->left, bounds.left), std::max(rect->top, bounds.top), std::min(rect->right, bounds.right),
             std::min(rect->bottom, bounds.bottom)};
}

void MConvertRectInflate(int32_t oldWidth, int32_t oldHeight, const __tag_rect& rect, int32_t newWidth,
                         int32_t newHeight, __tag_rect* converted) {
    const auto across = [&](int32_t x) { return toI32(double(x) * newWidth / oldWidth); };
    const auto down = [&](int32_t y) { return toI32(double(y) * newHeight / oldHeight); };
    // Moving the far edges on by one covers pixels that are only partly reached. From width 1000
    // to 333, a right edge of 10 becomes 4 instead of 3, and one of 1000 becomes 334, past the new
    // width, so the result may need clipping.
    const auto next = [](int32_t value) { return value == INT32_MAX ? value : value + 1; };
    *converted = {across(rect.left), down(rect.top), next(across(rect.right)), next(down(rect.bottom))};
}

Result MAdjustRectWithPixFormat(int32_t horizontal, int32_t vertical, const __tag_rect& rect, __tag_rect* adjusted) {
    *adjusted = rect;
    if (horizontal != 1 && horizontal != 2) return kUnsupported;
    // Rounds down to an even column, 7 to 6, while the right edge stays, so the rectangle can only
    // grow.
    if (horizontal == 2) adjusted->left &= ~1;
    if (vertical != 1 && vertical != 2) return kUnsupported;
    if (vertical == 2) adjusted->top &= ~1;
    return kOk;
}

void MUtilsSubRectEx(__tag_rect* a, const __tag_rect& b, bool wholeCutsOnly) {
    if (isEmpty(*a) || isEmpty(b) || !MGetRectIntersect(*a, b, nullptr)) return;
    if (contains(b, *a)) {
        *a = {};
    } else if (!wholeCutsOnly) {
        // The four candidates run the full width or height of a and overlap at the corners. For a
        // 100x100 and b {60, 0, 100, 50}, the part below has 5000 pixels and the part to the left
        // 6000, so the left one stays. Of equal areas the first wins.
        const __tag_rect candidates[] = {{a->left, a->top, a->right, b.top},
                                         {a->left, b.bottom, a->right, a->bottom},
                                         {a->left, a->top, b.left, a->bottom},
                                         {b.right, a->top, a->right, a->bottom}};
        int64_t largest = 0;
        __tag_rect best = {};
        for (const __tag_rect& candidate : candidates) {
            if (isEmpty(candidate)) continue;
            const int64_t area = int64_t{widthOf(candidate)} * heightOf(candidate);
            if (area <= largest) continue;
            largest = area;
            best = candidate;
        }
        *a = best;
    } else if (b.left <= a->left && b.right >= a->right) {
        // Here b spans the full width of a, so a cut leaves a rectangle if b also reaches the top
        // or the bottom. A band through the middle would leave two pieces, and a stays whole.
        if (b.top <= a->top)
            a->top = b.bottom;
        else if (b.bottom >= a->bottom)
            a->bottom = b.top;
    } else if (b.top <= a->top && b.bottom >= a->bottom) {
        if (b.left <= a->left)
            a->left = b.right;
        else if (b.right >= a->right)
            a->right = b.left;
    }
}

Result MUtilsSubRect4(const __tag_rect& outer, const __tag_rect& inner, __tag_rect parts[4], uint32_t present[4]) {
    // The parts above and below take the full width, and those at the sides only the height of
    // inner, so they fill the ring without overlapping.
    const __tag_rect candidates[] = {{outer.left, outer.top, outer.right, inner.top},
                                     {outer.left, inner.bottom, outer.right, outer.bottom},
                                     {outer.left, inner.top, inner.left, inner.bottom},
                                     {inner.right, inner.top, outer.right, inner.bottom}};
    return keepParts(contains(outer, inner), candidates, parts, present);
}

Result MUtilsSubRect8(const __tag_rect& outer, const __tag_rect& inner, __tag_rect parts[8], uint32_t present[8]) {
    // Sides first, each as long as inner's edge, then the corners clockwise from the top left.
    const __tag_rect candidates[] = {
        {inner.left, outer.top, inner.right, inner.top},        {inner.left, inner.bottom, inner.right, outer.bottom},
        {outer.left, inner.top, inner.left, inner.bottom},      {inner.right, inner.top, outer.right, inner.bottom},
        {outer.left, outer.top, inner.left, inner.top},         {inner.right, outer.top, outer.right, inner.top},
        {inner.right, inner.bottom, outer.right, outer.bottom}, {outer.left, inner.bottom, inner.left, outer.bottom}};
    return keepParts(contains(outer, inner), candidates, parts, present);
}

Result MCalcRectFromMaskData(const MBITMAP& mask, bool above, const __tag_rect& rect, int32_t stripWidth,
                             int32_t threshold, MaskStrip* strips, MaskStrip* merged, int32_t* count) {
    // The comparison is strict both ways: a value equal to the threshold never makes a strip
    // needed.
    return findStrips(mask, rect, stripWidth, strips, merged, count,
                      [=](uint8_t value) { return above ? value > threshold : value < threshold; });
}

Result MCalcRectFromMarkData(const MBITMAP& mark, const __tag_rect& rect, int32_t stripWidth, MaskStrip* strips,
                             MaskStrip* merged, int32_t* count) {
    return findStrips(mark, rect, stripWidth, strips, merged, count, [](uint8_t value) { return value != 0; });
}

Result Matrix_Invert(const MFixedMatrix& matrix, MFixedMatrix* inverse) {
    const int32_t* const m = matrix.m;
    // Fixed-point products wrap around, as the multiplication itself does.
    const auto difference = [](int32_t a, int32_t b, int32_t c, int32_t d) {
        return static_cast<int32_t>(static_cast<uint32_t>(ZDK_Multiply(a, b)) -
                                    static_cast<uint32_t>(ZDK_Multiply(c, d)));
    };
    // Negating as unsigned keeps the lowest 32-bit value defined; it stays itself.
    const auto negative = [](int32_t value) { return static_cast<int32_t>(0u - static_cast<uint32_t>(value)); };
    const int32_t determinant = difference(m[0], m[4], m[3], m[1]);
    if (determinant == 0) return kBadArgument;
    // Built apart and copied at the end, so inverse may be the same object as matrix, and it stays
    // unchanged on failure.
    MFixedMatrix result = {};
    result.m[0] = ZDK_Divide(m[4], determinant);
    result.m[1] = ZDK_Divide(negative(m[1]), determinant);
    result.m[3] = ZDK_Divide(negative(m[3]), determinant);
    result.m[4] = ZDK_Divide(m[0], determinant);
    // The offset of the inverse is the old offset sent back through the inverted scale. With scale
    // 2 and m[2] = 10, the determinant is 4 and m[2] becomes (0 - 2 * 10) / 4 = -5, so that 0.5 *
    // (2x + 10) - 5 gives x again.
    if (m[2] != 0 || m[5] != 0) {
        result.m[2] = ZDK_Divide(difference(m[1], m[5], m[4], m[2]), determinant);
        result.m[5] = ZDK_Divide(difference(m[2], m[3], m[5], m[0]), determinant);
    }
    *inverse = result;
    return kOk;
}

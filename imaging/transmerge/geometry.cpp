/*
 * Does the plane geometry for transformed layers, with 3x3 matrices in the form x' = x m0 + y m3 +
 * m6, y' = x m1 + y m4 + m7 and with integer rectangles. TransformRect hands its rectangle to
 * TransformDRect, which moves the corners with TransformDPoint, and gets whole-pixel bounds back
 * through DRect2Rect. The rectangle operations compute into locals before they write, so a result
 * may replace an input.
 */
#include <algorithm>
#include <cmath>
#include <iterator>

#include "imaging/transmerge/layers.h"

using TRANSMERGE::DPOINT;
using TRANSMERGE::DRECT;
using TRANSMERGE::TMATRIX;

namespace {
constexpr double kTiny = 1e-6;
bool isTiny(double value) { return std::fabs(value) < kTiny; }
}  // namespace

bool IsMatrixIdentity(const TMATRIX* m) {
    const double differences[] = {m->m0 - 1, m->m1, m->m2, m->m3, m->m4 - 1, m->m5, m->m6, m->m7, m->m8 - 1};
    return std::all_of(std::begin(differences), std::end(differences), [](double d) { return std::fabs(d) <= kTiny; });
}

double MatrixDeterminant(const TMATRIX* m) {
    return m->m0 * (m->m4 * m->m8 - m->m5 * m->m7) - m->m3 * (m->m1 * m->m8 - m->m2 * m->m7) +
           m->m6 * (m->m1 * m->m5 - m->m2 * m->m4);
}

void MatrixInvert(TMATRIX* to, const TMATRIX* from) {
    // A copy, so that a matrix can be inverted in place.
    const TMATRIX m = *from;
    const double determinant = MatrixDeterminant(&m);
    // A determinant below 1e-6 in size would give a huge or infinite factor, so the factor stops
    // at 1e6 and keeps the sign: -5e-7 gives -1e6, and 0 counts as positive. Such a result no
    // longer leads back exactly.
    const double k = !isTiny(determinant) ? 1 / determinant : determinant >= 0 ? 1e6 : -1e6;
    *to = {(m.m4 * m.m8 - m.m5 * m.m7) * k,  -(m.m1 * m.m8 - m.m2 * m.m7) * k, (m.m1 * m.m5 - m.m2 * m.m4) * k,
           -(m.m3 * m.m8 - m.m5 * m.m6) * k, (m.m0 * m.m8 - m.m2 * m.m6) * k,  -(m.m0 * m.m5 - m.m2 * m.m3) * k,
           (m.m3 * m.m7 - m.m4 * m.m6) * k,  -(m.m0 * m.m7 - m.m1 * m.m6) * k, (m.m0 * m.m4 - m.m1 * m.m3) * k};
}

void TRANSMERGE::FixMatrix(TMATRIX* to, const TMATRIX* from) {
    *to = *from;
    // Keeps m3 from being zero beside a real m1, and m0 beside a real m4. The replacement is +1e-6
    // even for -5e-7. A quarter turn, with m0 and m4 both 0, stays as it is.
    if (isTiny(to->m3) && std::fabs(to->m1) > kTiny) to->m3 = kTiny;
    if (isTiny(to->m0) && std::fabs(to->m4) > kTiny) to->m0 = kTiny;
}

// Rounds outward, so that a partly touched pixel still belongs to the bounds: -0.5 becomes -1 and
// 3.2 becomes 4.
void DRect2Rect(const DRECT* from, __tag_rect* to) {
    if (!from || !to) return;
    *to = {toI32(std::floor(from->left)), toI32(std::floor(from->top)), toI32(std::ceil(from->right)),
           toI32(std::ceil(from->bottom))};
}

void TransformDPoint(const DPOINT* point, const TMATRIX* m, DPOINT* to) {
    if (!point || !m || !to) return;
    // Copied because point and to may be the same. m2, m5 and m8 play no part, so perspective is
    // ignored.
    const DPOINT p = *point;
    *to = {p.x * m->m0 + p.y * m->m3 + m->m6, p.x * m->m1 + p.y * m->m4 + m->m7};
}

bool TransformDRect(const DRECT* rect, const TMATRIX* matrix, DRECT* bounds, DPOINT corners[4]) {
    // The corners go round the outline, so neighbours in the array share a side, also after the
    // transformation.
    const DPOINT from[4] = {
        {rect->left, rect->top}, {rect->left, rect->bottom}, {rect->right, rect->bottom}, {rect->right, rect->top}};
    DPOINT own[4];
    DPOINT* const to = corners ? corners : own;
    for (int i = 0; i < 4; ++i) TransformDPoint(&from[i], matrix, &to[i]);
    if (bounds) {
        const auto [left, right] = std::minmax({to[0].x, to[1].x, to[2].x, to[3].x});
        const auto [top, bottom] = std::minmax({to[0].y, to[1].y, to[2].y, to[3].y});
        *bounds = {left, top, right, bottom};
    }
    return true;
}

bool TransformRect(const __tag_rect* rect, const TMATRIX* matrix, __tag_rect* bounds, DPOINT corners[4]) {
    const DRECT exact = {double(rect->left), double(rect->top), double(rect->right), double(rect->bottom)};
    DRECT transformed;
    TransformDRect(&exact, matrix, &transformed, corners);
    // Without bounds the answer is true whatever the corners became.
    if (!bounds) return true;
    DRect2Rect(&transformed, bounds);
    return !isEmpty(*bounds);
}

bool RectIntersect(__tag_rect* out, const __tag_rect* a, const __tag_rect* b) {
    const __tag_rect common = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
                               std::min(a->bottom, b->bottom)};
    // Written even when nothing is common; the result is then empty or has its edges crossed.
    if (out) *out = common;
    return !isEmpty(common);
}

bool RectUnion(__tag_rect* out, const __tag_rect* a, const __tag_rect* b) {
    // Empty inputs are not skipped: {5, 5, 5, 5} stretches {0, 0, 4, 4} to {0, 0, 5, 5}.
    const __tag_rect both = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                             std::max(a->bottom, b->bottom)};
    if (out) *out = both;
    return !isEmpty(both);
}

// Returns true when nothing remains, the reverse of the two above. A part is cut off only if it
// spans the full width or height of a and reaches an edge; otherwise a is kept whole.
bool RectSubtract(__tag_rect* out, const __tag_rect* a, const __tag_rect* b) {
    const __tag_rect from = *a;
    __tag_rect rest = from, common;
    if (RectIntersect(&common, a, b)) {
        // If b covers all of a, each edge moves to the opposite one: {0, 0, 10, 10} becomes {10,
        // 10, 0, 0}, which is empty.
        if (common.left == from.left && common.right == from.right) {
            if (common.bottom == from.bottom) rest.bottom = common.top;
            if (common.top == from.top) rest.top = common.bottom;
        }
        if (common.top == from.top && common.bottom == from.bottom) {
            if (common.left == from.left) rest.left = common.right;
            if (common.right == from.right) rest.right = common.left;
        }
    }
    *out = rest;
    return isEmpty(rest);
}

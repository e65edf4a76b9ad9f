#pragma once

#include <bit>
#include <cstdlib>

#include "imaging/vector/math.h"

// Curves as chains of straight pieces.

constexpr _GPOINT middle(_GPOINT a, _GPOINT b) {
    return {static_cast<GFixed>((int64_t{a.x} + b.x) >> 1), static_cast<GFixed>((int64_t{a.y} + b.y) >> 1)};
}

// How often to halve a curve until its pieces are straight to a fraction of a pixel.
inline int flatteningDepth(const _GPOINT* p, int points) {
    int64_t bend = 0;
    for (int i = 0; i + 2 < points; ++i)
        bend = std::max(bend, std::abs(int64_t{p[i].x} - 2 * int64_t{p[i + 1].x} + p[i + 2].x) +
                                  std::abs(int64_t{p[i].y} - 2 * int64_t{p[i + 1].y} + p[i + 2].y));
    const auto n = static_cast<uint64_t>(3 * bend >> 15);
    return (std::bit_width(n) + 1) / 2;
}

// Calls line(from, to) for each piece, in the order of the path.
template <class Line>
void flatten(const _GPOINT* p, int points, int depth, const Line& line) {
    if (depth == 0) return line(p[0], p[points - 1]);
    if (points == 3) {
        const _GPOINT left = middle(p[0], p[1]), right = middle(p[1], p[2]), centre = middle(left, right);
        const _GPOINT halves[] = {p[0], left, centre, right, p[2]};
        flatten(halves, 3, depth - 1, line);
        flatten(halves + 2, 3, depth - 1, line);
        return;
    }
    const _GPOINT left = middle(p[0], p[1]), inner = middle(p[1], p[2]), right = middle(p[2], p[3]);
    const _GPOINT left2 = middle(left, inner), right2 = middle(inner, right), centre = middle(left2, right2);
    const _GPOINT halves[] = {p[0], left, left2, centre, right2, right, p[3]};
    flatten(halves, 4, depth - 1, line);
    flatten(halves + 3, 4, depth - 1, line);
}

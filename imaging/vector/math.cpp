/*
 * Fixed-point arithmetic for vector drawing: integer roots and lengths, matrices and colour
 * transforms. Matrix sums are built in 64 bits and then wrapped to 32, so that overflow stays
 * defined. Both products of two transforms apply the left one first.
 */
#include "imaging/vector/math.h"

#include <cmath>
#include <utility>

// An input near 2^64 turns into a double root of 2^32. The loops test the range before they
// square, so the 64-bit product can't overflow.
uint32_t integerRoot(uint64_t value) {
    // The double is right to within one.
    uint64_t root = static_cast<uint64_t>(std::sqrt(static_cast<double>(value)));
    while (root > UINT32_MAX || root * root > value) --root;
    while (root < UINT32_MAX && (root + 1) * (root + 1) <= value) ++root;
    return static_cast<uint32_t>(root);
}

GFixed lengthOf(int64_t dx, int64_t dy) {
    constexpr int64_t kFar = int64_t{1} << 31;
    if (dx >= kFar || dx <= -kFar || dy >= kFar || dy <= -kFar) return -2;
    const uint64_t square = static_cast<uint64_t>(dx * dx) + static_cast<uint64_t>(dy * dy);
    if (square >= uint64_t{1} << 62) return -2;
    // Half the length is rooted and then doubled, which makes the result even and at most 2^31 -
    // 2. For 3 and 4: 25 >> 2 is 6, its root 2, the answer 4.
    return static_cast<GFixed>(2 * integerRoot(square >> 2));
}

GMatrix GMatrix::operator*(const GMatrix& next) const {
    if (IsIdentify()) return next;
    if (next.IsIdentify()) return *this;
    const auto row = [](GFixed first, GFixed second, GFixed m, GFixed n, GFixed moved) {
        return wrapped(int64_t{product(first, m)} + product(second, n) + moved);
    };
    return {row(a, c, next.a, next.b, 0), row(b, d, next.a, next.b, 0), row(tx, ty, next.a, next.b, next.tx),
            row(a, c, next.c, next.d, 0), row(b, d, next.c, next.d, 0), row(tx, ty, next.c, next.d, next.ty)};
}

GMatrix GMatrix::operator*(GFixed scale) const {
    return {product(a, scale), product(b, scale), product(tx, scale),
            product(c, scale), product(d, scale), product(ty, scale)};
}

// Gauss and Jordan, with the larger entry of each row as its pivot.
bool GMatrix::Reverse() {
    GFixed m[2][2] = {{a, b}, {c, d}};
    const auto size = [](GFixed value) { return value < 0 ? -int64_t{value} : int64_t{value}; };
    int pivots[2];
    for (int k = 0; k < 2; ++k) {
        int pivot = k;
        if (k == 0 && size(m[0][1]) > size(m[0][0])) pivot = 1;
        if (m[k][pivot] == 0) return false;
        pivots[k] = pivot;
        if (pivot != k)
            for (auto& row : m) std::swap(row[k], row[pivot]);

        const int other = 1 - k;
        const GFixed inverse = m[k][k] = quotient(kOne, m[k][k]);
        m[k][other] = product(m[k][other], inverse);
        // Needs the scaled m[k][other] from the line above and the old m[other][k], which the next
        // line overwrites.
        m[other][other] = wrapped(int64_t{m[other][other]} - product(m[k][other], m[other][k]));
        m[other][k] = wrapped(-int64_t{product(m[other][k], inverse)});
    }
    // Columns swapped on the way in mean rows swapped on the way out. Rows (0, 2), (1, 0) become
    // (2, 0), (0, 1), inverted (0.5, 0), (0, 1), and end as (0, 1), (0.5, 0).
    if (pivots[0] != 0) std::swap(m[0], m[1]);
    a = m[0][0], b = m[0][1], c = m[1][0], d = m[1][1];
    return true;
}

_GRGBA GCxform::Transform(_GRGBA colour) const {
    const auto channel = [](uint8_t value, int mul, int add) {
        return static_cast<uint8_t>(std::clamp(add + (value * mul >> 8), 0, 255));
    };
    return {channel(colour.red, redMul, redAdd), channel(colour.green, greenMul, greenAdd),
            channel(colour.blue, blueMul, blueAdd), channel(colour.alpha, alphaMul, alphaAdd)};
}

// Nothing is clamped between the two steps: 200 with +100 and then -100 stays 200 here, while two
// calls of Transform give 255 and then 155.
GCxform GCxform::operator*(const GCxform& next) const {
    const auto mul = [](int first, int second) { return static_cast<int16_t>(first * second / 256); };
    const auto add = [](int first, int nextMul, int nextAdd) {
        return static_cast<int16_t>(nextAdd + nextMul * first / 256);
    };
    return {mul(alphaMul, next.alphaMul), add(alphaAdd, next.alphaMul, next.alphaAdd),
            mul(redMul, next.redMul),     add(redAdd, next.redMul, next.redAdd),
            mul(greenMul, next.greenMul), add(greenAdd, next.greenMul, next.greenAdd),
            mul(blueMul, next.blueMul),   add(blueAdd, next.blueMul, next.blueAdd)};
}

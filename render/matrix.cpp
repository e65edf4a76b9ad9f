/*
 * Builds, combines, inverts and takes apart the matrices that carry points from one space to
 * another. The functions share no state and work on the caller's matrices. SeparateTransform and
 * CalcRTransform are a pair: both treat the linear part as scaling, then shear, then turn, so a
 * change to the formula of one needs the same change in the other.
 */
#include "render/matrix.h"

#include <cmath>

namespace DozezUveraEngine {
namespace {

// For determinants as well as for single entries. A zoom of 0.001 both ways has the determinant
// 1e-6 and counts as singular; 0.01 both ways has 1e-4 and does not.
constexpr double kAllButSingular = 1e-5;
constexpr double kAllButZero = 1e-6;
constexpr double kEndlessShear = 1e99;

// Stored projects hold their angles with these digits, not as multiples of pi.
constexpr double kQuarterTurn = 1.5707963;
// About 5e-8 short of pi, well within the 1e-6 that directionOf allows.
constexpr double kHalfTurn = 3.1415926;
constexpr double kThreeQuarterTurn = 4.7123889;
constexpr double kFullTurn = 6.2831852;

struct Direction {
    double cos, sin;
};

// Quarter turns come out exact, so that what is upright stays so.
Direction directionOf(double angle) {
    if (std::abs(angle) < kAllButZero) return {1, 0};
    if (std::abs(angle - kQuarterTurn) < kAllButZero) return {0, 1};
    if (std::abs(angle - kHalfTurn) < kAllButZero) return {-1, 0};
    if (std::abs(angle - kThreeQuarterTurn) < kAllButZero) return {0, -1};
    return {std::cos(angle), std::sin(angle)};
}

template <class T>
void give(T* out, T value) {
    if (out) *out = value;
}

}  // namespace

void CMatrix::Identity(_tagMATRIX* m) { *m = {1, 0, 0, 0, 1, 0}; }
void CMatrix::InitWithZoom(_tagMATRIX* m, double zoomX, double zoomY) { *m = {zoomX, 0, 0, 0, zoomY, 0}; }
void CMatrix::InitWithOffset(_tagMATRIX* m, double dx, double dy) { *m = {1, 0, dx, 0, 1, dy}; }

void CMatrix::InitWithRotate(_tagMATRIX* m, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    *m = {c, -s, 0, s, c, 0};
}

void CMatrix::Multiply(const _tagMATRIX* first, const _tagMATRIX* then, _tagMATRIX* out) {
    // Copied first, because writing `out` may overwrite either input.
    const _tagMATRIX a = *first, b = *then;
    *out = {b.m00 * a.m00 + b.m01 * a.m10, b.m00 * a.m01 + b.m01 * a.m11, b.m00 * a.tx + b.m01 * a.ty + b.tx,
            b.m10 * a.m00 + b.m11 * a.m10, b.m10 * a.m01 + b.m11 * a.m11, b.m10 * a.tx + b.m11 * a.ty + b.ty};
}

void CMatrix::Multiply(const _tagMATRIX3X3* first, const _tagMATRIX3X3* then, _tagMATRIX3X3* out) {
    _tagMATRIX3X3 product = {};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            for (int i = 0; i < 3; ++i) product.m[row][column] += then->m[row][i] * first->m[i][column];
    *out = product;
}

bool CMatrix::Inverse(_tagMATRIX* m) {
    const _tagMATRIX a = *m;
    const double det = a.m00 * a.m11 - a.m01 * a.m10;
    // NaN would pass the comparison, hence the separate test for finite values.
    if (!std::isfinite(det) || std::abs(det) <= kAllButSingular) return false;
    *m = {a.m11 / det,  -a.m01 / det, (a.m01 * a.ty - a.m11 * a.tx) / det,
          -a.m10 / det, a.m00 / det,  (a.m10 * a.tx - a.m00 * a.ty) / det};
    return true;
}

bool CMatrix::Inverse(_tagMATRIX3X3* m) {
    if (!m) return false;
    const _tagMATRIX3X3 a = *m;
    // Counting round the edges gives each minor its sign.
    const auto cofactor = [&](int row, int column) {
        // For row 0 and column 1 this picks rows 1, 2 and columns 2, 0: m12 * m20 - m10 * m22,
        // which is the minor with its minus sign already in it.
        const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return a.m[r1][c1] * a.m[r2][c2] - a.m[r1][c2] * a.m[r2][c1];
    };
    const double det = a.m[0][0] * cofactor(0, 0) + a.m[0][1] * cofactor(0, 1) + a.m[0][2] * cofactor(0, 2);
    if (det == 0) return false;
    // Row and column change places on writing, as the inverse is the transposed cofactors over the
    // determinant. They are read from the copy, since `m` changes meanwhile.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) m->m[column][row] = cofactor(row, column) / det;
    return true;
}

bool CMatrix::IsRotated(const _tagMATRIX* m) {
    // A half turn has zeros here and so does not count as rotated.
    return std::abs(m->m01) > kAllButSingular || std::abs(m->m10) > kAllButSingular;
}

// With zoomX 2, an m00 of 3 becomes 1.5: the point 10, now at 20, still lands on 30. Neither
// factor may be zero.
void CMatrix::ZoomSrcWithoutAffectingDst(_tagMATRIX* m, double zoomX, double zoomY) {
    *m = {m->m00 / zoomX, m->m01 / zoomY, m->tx, m->m10 / zoomX, m->m11 / zoomY, m->ty};
}

// The linear part as a turn after a shear after a scaling. Each quotient takes the larger of two divisors.
void CMatrix::SeparateTransform(const _tagMATRIX* m, double* scaleX, double* scaleY, double* tx, double* ty,
                                double* angle, double* skew, int32_t* flip) {
    // The second column is scaleY * (sin, cos), free of shear and scaleX, so it alone gives the
    // turn. scaleY never comes out negative: a matrix that mirrors only y is read as a half turn
    // with flip set.
    const double turn = std::atan2(m->m01, m->m11), c = std::cos(turn), s = std::sin(turn);
    // This is scaleX with its sign. At zero no shear can be computed, and the skew is given as a
    // quarter turn.
    const double along = c * m->m00 - s * m->m10;
    double shear = along == 0 ? kEndlessShear : (c * m->m10 + s * m->m00) / along;
    if (std::abs(shear) < kAllButZero) shear = 0;
    const double a = shear * s + c, b = shear * c - s;
    // After a quarter turn without shear `a` is nearly 0 and `b` is -1, so m10 / b is the quotient
    // to use.
    const double signedScaleX = std::abs(a) >= std::abs(b) ? m->m00 / a : m->m10 / b;

    give(scaleX, std::abs(signedScaleX));
    give(scaleY, std::abs(s) >= std::abs(c) ? m->m01 / s : m->m11 / c);
    give(tx, m->tx);
    give(ty, m->ty);
    give(angle, turn);
    give(skew, along == 0 ? kQuarterTurn : std::atan(shear));
    give<int32_t>(flip, signedScaleX < 0);
}

void CMatrix::GetRxRy(const _tagMATRIX* m, double* scaleX, double* scaleY) {
    SeparateTransform(m, scaleX, scaleY, nullptr, nullptr, nullptr, nullptr, nullptr);
}

void CMatrix::CalcRTransform(_tagMATRIX* m, double scaleX, double scaleY, double tx, double ty, double angle,
                             double skew, int32_t flip) {
    if (flip) scaleX = -scaleX;
    // Brings negative angles to the constants above: -1.5707963 + 6.2831852 = 4.7123889, an exact
    // three-quarter turn.
    const auto [c, s] = directionOf(angle < 0 ? angle + kFullTurn : angle);
    const double shear = std::tan(skew);
    *m = {scaleX * c + scaleX * shear * s, scaleY * s, tx, -scaleX * s + scaleX * shear * c, scaleY * c, ty};
}

}  // namespace DozezUveraEngine

#include "document/matrix.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace ProjectEngine {
namespace {

constexpr double kPi = std::numbers::pi;

struct Turn {
    double cosine, sine;
};

// Exact at the quarters, so that an upright photo stays on the fast roads of the renderer.
Turn turnOf(double radians) {
    constexpr Turn kQuarters[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    if (radians < 0) radians += 2 * kPi;
    for (int quarter = 0; quarter < 4; ++quarter)
        if (std::abs(radians - quarter * kPi / 2) < kNextToNothing) return kQuarters[quarter];
    return {std::cos(radians), std::sin(radians)};
}

tagDRECT boundsOf(const tagDRECT& rect, const Matrix& m) {
    const tagDPOINT first = tagDPOINT{rect.left, rect.top} * m;
    tagDRECT box{first.x, first.y, first.x, first.y};
    for (const tagDPOINT corner :
         {tagDPOINT{rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}}) {
        const auto [x, y] = corner * m;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
    }
    return box;
}

// A square matrix of any size, for Gauss-Jordan elimination with full pivoting.
struct Square {
    struct Place {
        int32_t row, column;
    };

    double* elements;
    int32_t n;

    double& at(int32_t row, int32_t column) { return elements[static_cast<size_t>(row) * n + column]; }

    void swapRows(int32_t a, int32_t b) {
        for (int32_t i = 0; i < n; ++i) std::swap(at(a, i), at(b, i));
    }
    void swapColumns(int32_t a, int32_t b) {
        for (int32_t i = 0; i < n; ++i) std::swap(at(i, a), at(i, b));
    }
    Place largestFrom(int32_t k) {
        Place best{k, k};
        for (int32_t row = k; row < n; ++row)
            for (int32_t column = k; column < n; ++column)
                if (std::abs(at(row, column)) > std::abs(at(best.row, best.column))) best = {row, column};
        return best;
    }
    void eliminate(int32_t k) {
        const double pivot = at(k, k) = 1 / at(k, k);
        for (int32_t column = 0; column < n; ++column)
            if (column != k) at(k, column) *= pivot;
        for (int32_t row = 0; row < n; ++row) {
            if (row == k) continue;
            for (int32_t column = 0; column < n; ++column)
                if (column != k) at(row, column) -= at(row, k) * at(k, column);
            at(row, k) *= -pivot;
        }
    }
};

}  // namespace

Matrix turning(int32_t degrees) {
    Matrix m;
    CalcATransform(m, 1, 1, degrees % 360, 0, 0, 0);
    return m;
}

Matrix operator*(const Matrix& a, const Matrix& b) {
    Matrix out;
    for (int column = 0; column < 2; ++column) {
        for (int row = 0; row < 3; ++row) out[row][column] = a[row][0] * b[0][column] + a[row][1] * b[1][column];
        out[2][column] += a[2][2] * b[2][column];
    }
    return out;
}

tagDPOINT operator*(tagDPOINT point, const Matrix& m) {
    return {point.x * m[0][0] + point.y * m[1][0] + m[2][0], point.x * m[0][1] + point.y * m[1][1] + m[2][1]};
}

std::optional<Matrix> inverseOf(const Matrix& m) {
    const double determinant = m[0][0] * m[1][1] - m[0][1] * m[1][0];
    const double a = m[1][1] / determinant, b = -m[0][1] / determinant;
    const double c = -m[1][0] / determinant, d = m[0][0] / determinant;
    const Matrix inverse{{{a, b, 0}, {c, d, 0}, {-(m[2][0] * a + m[2][1] * c), -(m[2][0] * b + m[2][1] * d), 1}}};
    return isFinite(inverse) ? std::optional(inverse) : std::nullopt;
}

bool isFinite(const Matrix& m) {
    return std::ranges::all_of(m.rows, [](const auto& row) { return std::isfinite(row[0]) && std::isfinite(row[1]); });
}

tagDRECT boundsOf(const Matrix& m) { return boundsOf({defPoint[0].x, defPoint[0].y, defPoint[2].x, defPoint[2].y}, m); }

__tag_rect wholePixelsOf(const tagDRECT& rect) {
    return {toI32(std::floor(rect.left)), toI32(std::floor(rect.top)), toI32(std::ceil(rect.right)),
            toI32(std::ceil(rect.bottom))};
}

tagTransInfo partsOf(const Matrix& m) {
    const tagTransInfo flat{.dx = m[2][0], .dy = m[2][1], .rx = 0, .ry = 0};
    double rot = std::atan2(m[1][0], m[1][1]);
    // A half turn is one angle, whatever the sign of a rounding error: between two of them nothing turns.
    if (rot < kNextToNothing - kPi) rot += 2 * kPi;
    const double c = std::cos(rot), s = std::sin(rot);
    double slant = (c * m[0][1] + s * m[0][0]) / (m[0][0] * c - m[0][1] * s);
    if (std::abs(slant) < kNextToNothing) slant = 0;

    // Each scale comes from the element with the larger divisor.
    const double ry = std::abs(s) >= std::abs(c) ? m[1][0] / s : m[1][1] / c;
    const double a = slant * s + c, b = slant * c - s;
    const double rx = std::abs(a) >= std::abs(b) ? m[0][0] / a : m[0][1] / b;
    if (!std::isfinite(slant) || !std::isfinite(rx) || !std::isfinite(ry) || rx == 0 || ry <= 0) return flat;
    return {.dx = flat.dx,
            .dy = flat.dy,
            .rx = std::abs(rx),
            .ry = ry,
            .rot = rot,
            .skew = std::atan(slant),
            .flip = rx < 0};
}

Matrix matrixOf(const tagTransInfo& parts) {
    Matrix m;
    CalcRTransform(m, parts.flip ? -parts.rx : parts.rx, parts.ry, parts.rot, parts.dx, parts.dy, parts.skew);
    return m;
}

bool RightDivide(Matrix& out, const Matrix& a, const Matrix& b) {
    const auto inverse = inverseOf(b);
    if (inverse) out = a * *inverse;
    return inverse.has_value();
}

bool LeftDivide(Matrix& out, const Matrix& a, const Matrix& b) {
    const auto inverse = inverseOf(b);
    if (inverse) out = *inverse * a;
    return inverse.has_value();
}

bool InverseMatrix(double* elements, int32_t n) {
    if (!elements || n < 1) return false;
    Square square{elements, n};
    std::vector<Square::Place> pivots;
    for (int32_t k = 0; k < n; ++k) {
        const auto [row, column] = pivots.emplace_back(square.largestFrom(k));
        if (std::abs(square.at(row, column)) + 1.0 == 1.0) return false;
        square.swapRows(k, row);
        square.swapColumns(k, column);
        square.eliminate(k);
    }
    for (int32_t k = n - 1; k >= 0; --k) {
        square.swapRows(k, pivots[k].column);
        square.swapColumns(k, pivots[k].row);
    }
    return true;
}

void CalcRTransform(Matrix& m, double rx, double ry, double rot, double dx, double dy, double skew) {
    const auto [c, s] = turnOf(rot);
    const double t = std::tan(skew);
    m = {{{rx * c + rx * t * s, -rx * s + rx * t * c, 0}, {ry * s, ry * c, 0}, {dx, dy, 1}}};
}

void CalcATransform(Matrix& m, double rx, double ry, int32_t rot, double dx, double dy, int32_t skew) {
    CalcRTransform(m, rx, ry, rot * kPi / 180, dx, dy, skew * kPi / 180);
}

void SeparateTransform(const Matrix& m, tagTransInfo& parts) {
    tagTransInfo found = partsOf(m);
    found.size = parts.size;
    found.valid = parts.valid;
    parts = found;
}

void CalcPoint(double& x, double& y, const Matrix& m) {
    const tagDPOINT mapped = tagDPOINT{x, y} * m;
    x = mapped.x;
    y = mapped.y;
}

void CalcOrigin(double& x, double& y, const Matrix& m) {
    if (const auto inverse = inverseOf(m)) CalcPoint(x, y, *inverse);
}

bool CalcDRectBounds(tagDRECT* out, const Matrix& m) {
    if (out) *out = boundsOf(m);
    return out != nullptr;
}

bool CalcDRectBounds(tagDRECT* out, const tagDRECT* rect, const Matrix& m) {
    if (!out || !rect) return false;
    *out = boundsOf(*rect, m);
    return true;
}

bool CalcRectBounds(__tag_rect* out, const Matrix& m) {
    if (out) *out = wholePixelsOf(boundsOf(m));
    return out != nullptr;
}

bool CalcRectBounds(__tag_rect* out, const __tag_rect* rect, const Matrix& m) {
    if (!out || !rect) return false;
    *out = wholePixelsOf(boundsOf({1.0 * rect->left, 1.0 * rect->top, 1.0 * rect->right, 1.0 * rect->bottom}, m));
    return true;
}

void TransformRect(int32_t width, int32_t height, const __tag_rect* pixels, __tag_rect* out, const Matrix& m) {
    if (!pixels || !out) return;
    const double w = width, h = height;
    const tagDRECT inSquare{pixels->left / w - 0.5, pixels->top / h - 0.5, pixels->right / w - 0.5,
                            pixels->bottom / h - 0.5};
    *out = wholePixelsOf(boundsOf(inSquare, m));
}

double Radian2DDegree(double radians) { return radians * 180 / kPi; }

int32_t Radian2Degree(double radians) { return toI32(std::floor(Radian2DDegree(radians + 2 * kPi) + 0.5)) % 360; }

}  // namespace ProjectEngine

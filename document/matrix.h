#pragma once

// Placement matrices. Points are row vectors, so in a * b it is a that acts first. A node is its unit square, from
// -0.5 to 0.5, times its matrix. With y pointing down, a positive angle turns counter-clockwise.

#include <cstdint>
#include <optional>

#include "document/records.h"

namespace ProjectEngine {

// x' = x m[0][0] + y m[1][0] + m[2][0], y' = x m[0][1] + y m[1][1] + m[2][1].
struct Matrix {
    double rows[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    double* operator[](int row) { return rows[row]; }
    const double* operator[](int row) const { return rows[row]; }
    friend bool operator==(const Matrix&, const Matrix&) = default;
};

inline constexpr Matrix defTMap;
inline constexpr tagDPOINT defPoint[4] = {{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
// Below this, placements do not differ.
inline constexpr double kNextToNothing = 1e-6;

// --- By value

constexpr Matrix scaling(double x, double y) { return {{{x, 0, 0}, {0, y, 0}, {0, 0, 1}}}; }
constexpr Matrix translation(double x, double y) { return {{{1, 0, 0}, {0, 1, 0}, {x, y, 1}}}; }
// From the pixels of a picture to the square that its matrix places.
constexpr Matrix pixelsToUnitSquare(__tag_size picture) {
    return {{{1.0 / picture.cx, 0, 0}, {0, 1.0 / picture.cy, 0}, {-0.5, -0.5, 1}}};
}
// Quarter turns are exact.
Matrix turning(int32_t degrees);

Matrix operator*(const Matrix& first, const Matrix& then);
// Where one of them is missing, the other.
inline std::optional<Matrix> chained(const std::optional<Matrix>& first, const std::optional<Matrix>& then) {
    return first && then ? *first * *then : first ? first : then;
}
tagDPOINT operator*(tagDPOINT point, const Matrix& m);
std::optional<Matrix> inverseOf(const Matrix& m);
bool isFinite(const Matrix& m);

inline tagDPOINT centerOf(const Matrix& m) { return {m[2][0], m[2][1]}; }
// Of the unit square.
tagDRECT boundsOf(const Matrix& m);
// Rounded outwards.
__tag_rect wholePixelsOf(const tagDRECT& rect);

// A matrix that flattens the plane has scales and angles of 0, and keeps its offsets.
tagTransInfo partsOf(const Matrix& m);
Matrix matrixOf(const tagTransInfo& parts);

// --- In place. An output may be one of the inputs.

inline void LoadIdentity(Matrix& m) { m = defTMap; }
inline void Offset(Matrix& m, double dx, double dy) {
    m[2][0] += dx;
    m[2][1] += dy;
}
inline void MultMatrix(Matrix& out, const Matrix& a, const Matrix& b) { out = a * b; }
inline void MultMatrix(Matrix& m, const Matrix& a) { m = m * a; }
// a times the inverse of b, and the inverse of b times a. False, and no change, when b has none.
bool RightDivide(Matrix& out, const Matrix& a, const Matrix& b);
bool LeftDivide(Matrix& out, const Matrix& a, const Matrix& b);
inline bool RightDivide(Matrix& m, const Matrix& a) { return RightDivide(m, m, a); }
inline bool LeftDivide(Matrix& m, const Matrix& a) { return LeftDivide(m, m, a); }
// Any n x n matrix, row by row. A singular one is left half done.
bool InverseMatrix(double* elements, int32_t n);

// Angles in radians, and in degrees.
void CalcRTransform(Matrix& m, double rx, double ry, double rot, double dx, double dy, double skew);
void CalcATransform(Matrix& m, double rx, double ry, int32_t rot, double dx, double dy, int32_t skew);
inline void CalcTransform(Matrix& m, const tagTransInfo& parts) { m = matrixOf(parts); }
// Leaves the record's size and valid bits alone.
void SeparateTransform(const Matrix& m, tagTransInfo& parts);

inline void CalcPoint(tagDPOINT& point, const Matrix& m) { point = point * m; }
void CalcPoint(double& x, double& y, const Matrix& m);
// The way back. The point stays when there is none.
void CalcOrigin(double& x, double& y, const Matrix& m);

// The box around the unit square, or around a rectangle. False for null.
bool CalcDRectBounds(tagDRECT* out, const Matrix& m);
bool CalcDRectBounds(tagDRECT* out, const tagDRECT* rect, const Matrix& m);
bool CalcRectBounds(__tag_rect* out, const Matrix& m);
bool CalcRectBounds(__tag_rect* out, const __tag_rect* rect, const Matrix& m);
inline void DRect2Rect(__tag_rect& out, const tagDRECT& rect) { out = wholePixelsOf(rect); }
// The box around some pixels of a picture that the matrix places.
void TransformRect(int32_t width, int32_t height, const __tag_rect* pixels, __tag_rect* out, const Matrix& m);

double Radian2DDegree(double radians);
// Rounded; from 0 to 359 for every angle above minus one turn.
int32_t Radian2Degree(double radians);

}  // namespace ProjectEngine

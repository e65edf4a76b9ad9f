/*
 * Builds and combines the matrices that carry points from the scene to the screen. Entry column *
 * 4 + row is where each number lies, so 12 to 14 hold the translation. translateM, scaleM and
 * rotateM multiply on the right, so the change called last acts first on a point; the set
 * functions and frustumM overwrite what was there.
 */
#include "jni/view/matrix.h"

#include <cmath>

namespace {

using Vector = std::array<float, 3>;

float length(const Vector& v) { return std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2]); }

// The vector must not be zero: its length is the divisor.
Vector normalised(const Vector& v) {
    const float size = length(v);
    return {v[0] / size, v[1] / size, v[2] / size};
}

Vector cross(const Vector& a, const Vector& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

}  // namespace

void setIdentityM(Matrix& matrix) { matrix = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; }

void translateM(Matrix& m, float x, float y, float z) {
    // Only the last column is written and only the others are added to it, so this works in place.
    // Row 3 counts too, since a projection has -1 there.
    for (int i = 0; i < 4; ++i) m[12 + i] += m[i] * x + m[4 + i] * y + m[8 + i] * z;
}

void scaleM(Matrix& m, float x, float y, float z) {
    for (int i = 0; i < 4; ++i) {
        m[i] *= x;
        m[4 + i] *= y;
        m[8 + i] *= z;
    }
}

// The axis may have any length but zero. 90 degrees around z give about 0 1 0 and -1 0 0 as the
// first columns: x turns towards y, counter-clockwise.
void setRotateM(Matrix& matrix, float degrees, float x, float y, float z) {
    const float radians = degrees * 0.0174533f, c = std::cos(radians), s = std::sin(radians);
    const Vector axis = normalised({x, y, z});
    const Vector sine = {axis[0] * s, axis[1] * s, axis[2] * s};
    const auto mixed = [&](int a, int b) { return axis[a] * axis[b] * (1 - c); };
    matrix = {mixed(0, 0) + c,
              mixed(0, 1) + sine[2],
              mixed(0, 2) - sine[1],
              0,
              mixed(0, 1) - sine[2],
              mixed(1, 1) + c,
              mixed(1, 2) + sine[0],
              0,
              mixed(0, 2) + sine[1],
              mixed(1, 2) - sine[0],
              mixed(2, 2) + c,
              0,
              0,
              0,
              0,
              1};
}

void rotateM(Matrix& matrix, float degrees, float x, float y, float z) {
    Matrix rotation;
    setRotateM(rotation, degrees, x, y, z);
    matrix = multiplyMM(matrix, rotation);
}

void frustumM(Matrix& matrix, float left, float right, float bottom, float top, float near, float far) {
    matrix = {};
    matrix[0] = 2 * near / (right - left);
    matrix[5] = 2 * near / (top - bottom);
    matrix[8] = (right + left) / (right - left);
    matrix[9] = (top + bottom) / (top - bottom);
    matrix[10] = (far + near) / (near - far);
    // This puts -z into w, and the division by w makes farther things smaller.
    matrix[11] = -1;
    matrix[14] = 2 * far * near / (near - far);
}

void setLookAtM(Matrix& matrix, const Vector& eye, const Vector& centre, const Vector& up) {
    const Vector forward = normalised({centre[0] - eye[0], centre[1] - eye[1], centre[2] - eye[2]});
    // up must not be parallel to the line of sight, or side would come from a zero vector.
    const Vector side = normalised(cross(forward, up));
    const Vector above = cross(side, forward);
    matrix = {side[0], above[0], -forward[0], 0, side[1], above[1], -forward[1], 0,
              side[2], above[2], -forward[2], 0, 0,       0,        0,           1};
    translateM(matrix, -eye[0], -eye[1], -eye[2]);
}

Matrix multiplyMM(const Matrix& left, const Matrix& right) {
    Matrix product{};
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            for (int i = 0; i < 4; ++i) product[column * 4 + row] += left[i * 4 + row] * right[column * 4 + i];
    return product;
}

#pragma once

// 4 x 4 matrices as OpenGL reads them: column by column, and points stand on the right.

#include <array>

using Matrix = std::array<float, 16>;

void setIdentityM(Matrix& matrix);
// These three put the change before what the matrix does already.
void translateM(Matrix& matrix, float x, float y, float z);
void scaleM(Matrix& matrix, float x, float y, float z);
void rotateM(Matrix& matrix, float degrees, float x, float y, float z);
void setRotateM(Matrix& matrix, float degrees, float x, float y, float z);
void frustumM(Matrix& matrix, float left, float right, float bottom, float top, float near, float far);
void setLookAtM(Matrix& matrix, const std::array<float, 3>& eye, const std::array<float, 3>& centre,
                const std::array<float, 3>& up);
Matrix multiplyMM(const Matrix& left, const Matrix& right);

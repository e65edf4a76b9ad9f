#pragma once

#include <algorithm>
#include <cstdint>

#include "imaging/vector/ygl.h"
#include "platform/types.h"

// Numbers with 15 fraction bits.
using GFixed = int32_t;
constexpr GFixed kOne = 32768;

// Rounds down.
constexpr GFixed product(GFixed a, GFixed b) { return static_cast<GFixed>(int64_t{a} * b >> 15); }

// Rounds towards zero. A division by zero gives the largest number, whatever the sign.
constexpr GFixed quotient(GFixed a, GFixed b) {
    if (b == 0) return INT32_MAX;
    const int64_t high = a < 0 ? -int64_t{a} : a, low = b < 0 ? -int64_t{b} : b;
    const uint32_t magnitude = static_cast<uint32_t>((high << 15) / low);
    return static_cast<GFixed>((a < 0) != (b < 0) ? 0u - magnitude : magnitude);
}

// Sums that may leave 32 bits: matrices of stored projects hold anything.
constexpr GFixed wrapped(int64_t value) { return static_cast<GFixed>(static_cast<uint32_t>(value)); }
constexpr GFixed saturated(int64_t value) {
    return static_cast<GFixed>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// Rounded down; negative numbers give 0.
uint32_t integerRoot(uint64_t value);
// Of a vector; even. -2 when it doesn't fit.
GFixed lengthOf(int64_t dx, int64_t dy);

struct GMatrix : _GMATRIX {
    GMatrix() = default;
    GMatrix(const _GMATRIX& m) : _GMATRIX(m) {}
    GMatrix(int32_t a, int32_t b, int32_t tx, int32_t c, int32_t d, int32_t ty) : _GMATRIX{a, b, tx, c, d, ty} {}

    bool IsIdentify() const { return *this == GMatrix(); }
    // This matrix is applied first.
    GMatrix operator*(const GMatrix& next) const;
    GMatrix operator*(GFixed scale) const;
    // Inverts all but the translation, which stays. False: there is no inverse, and the matrix is spoilt.
    bool Reverse();

    _GPOINT apply(_GPOINT p) const {
        return {wrapped(int64_t{product(a, p.x)} + product(b, p.y) + tx),
                wrapped(int64_t{product(c, p.x)} + product(d, p.y) + ty)};
    }
};

// Each channel is multiplied by 256ths, then added to.
struct GCxform {
    int16_t alphaMul = 256, alphaAdd = 0, redMul = 256, redAdd = 0;
    int16_t greenMul = 256, greenAdd = 0, blueMul = 256, blueAdd = 0;

    friend bool operator==(const GCxform&, const GCxform&) = default;
    bool IsIdentify() const { return *this == GCxform(); }
    _GRGBA Transform(_GRGBA colour) const;
    // This transform is applied first.
    GCxform operator*(const GCxform& next) const;
};

// The brightness of a colour, 0 to 255.
constexpr uint8_t luminance(_GRGBA c) {
    return static_cast<uint8_t>((6963 * c.red + 23442 * c.green + 2363 * c.blue) >> 15);
}

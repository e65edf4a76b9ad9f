#pragma once

#include <cmath>
#include <cstddef>
#include <span>

namespace effects {

// The second derivatives of the natural cubic spline through points with growing x. It is solved in single precision,
// which decides about the last steps of a curve. The three ranges have the same size, at most 256.
inline void solveSpline(std::span<const float> x, std::span<const float> y, std::span<float> second) {
    constexpr float kNothing = 1e-8f;
    const size_t last = x.size() - 1;
    float above[256];  // of the matrix, after elimination
    above[0] = second[0] = 0;
    for (size_t i = 1; i < last; ++i) {
        const float before = x[i] - x[i - 1], after = x[i + 1] - x[i];
        const float right = 6 * ((y[i + 1] - y[i]) / after - (y[i] - y[i - 1]) / before);
        const float pivot = 2 * (before + after) - before * above[i - 1];
        second[i] = right - before * second[i - 1];
        above[i] = after;
        if (std::fabs(pivot) <= kNothing) continue;
        second[i] /= pivot;
        above[i] /= pivot;
    }
    second[last] = 0;
    for (size_t i = last; i-- > 0;) second[i] -= above[i] * second[i + 1];
}

}  // namespace effects

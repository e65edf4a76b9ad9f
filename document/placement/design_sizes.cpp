/*
 * Turns the ratios of design sizes into values for a size in between or beyond. A tagPELayoutInfo
 * gives the ratio and decides whether two sizes count as one, Between turns three ratios into a
 * fraction, and both interpolate overloads mix two neighbouring values by it.
 */
#include "document/placement/design_sizes.h"

#include <cmath>

namespace ProjectEngine {

double tagPELayoutInfo::ratio() const {
    const double width = size.cx, height = size.cy;
    return mode == kScaleHorizontal ? width / height : height / width;
}

// Side lengths are averaged in 64 bits, as two large ones overflow 32. For 1200x800 against
// 1200x801 the tolerance is 2/800 = 0.0025 and the ratios differ by 0.0019, so they match.
bool tagPELayoutInfo::matches(__tag_size other) const {
    if (!hasArea(size)) return false;
    const int64_t sides = mode == kScaleHorizontal ? int64_t{size.cy} + other.cy : int64_t{size.cx} + other.cx;
    const double tolerance = std::min(kMostTolerance, 2.0 / static_cast<double>(sides / 2));
    return std::abs(ratio() - tagPELayoutInfo{other, mode}.ratio()) < tolerance;
}

// Not clamped: 2.5 wanted between 1 and 2 gives 1.5, which extrapolates.
std::optional<double> Between::fraction() const {
    if (std::abs(high - low) <= kNextToNothing) return std::nullopt;
    return (wanted - low) / (high - low);
}

// Part by part, and angles without wrapping around. A mirror cannot be half there: the nearer item decides.
Matrix interpolate(const Matrix& low, const Matrix& high, const Between& between) {
    const auto fraction = between.fraction();
    const bool lowIsNearer = (between.low + between.high) / 2 >= (fraction ? between.wanted : 1);
    const Matrix& nearer = lowIsNearer ? low : high;
    const tagTransInfo a = partsOf(low), b = partsOf(high);
    if (a.rx == 0 || b.rx == 0) return nearer;

    const auto mix = [t = fraction.value_or(1)](double from, double to) { return from + (to - from) * t; };
    const Matrix mixed = matrixOf({.dx = mix(a.dx, b.dx),
                                   .dy = mix(a.dy, b.dy),
                                   .rx = mix(a.rx, b.rx),
                                   .ry = mix(a.ry, b.ry),
                                   .rot = mix(a.rot, b.rot),
                                   .skew = mix(a.skew, b.skew),
                                   .flip = lowIsNearer ? a.flip : b.flip});
    // Far extrapolation can overflow, and then the nearer matrix serves.
    return isFinite(mixed) ? mixed : nearer;
}

__tag_size interpolate(const __tag_size& low, const __tag_size& high, const Between& between) {
    const auto mix = [t = between.fraction().value_or(0)](double from, double to) {
        return toI32(from + (to - from) * t);
    };
    return {mix(low.cx, high.cx), mix(low.cy, high.cy)};
}

}  // namespace ProjectEngine

#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

#include "imaging/transmerge/layers.h"

namespace TRANSMERGE {

// Every destination pixel's centre is led back into the source in fixed point with 15 fraction bits. Sums wrap at 32
// bits, so a source reaches 65536 pixels to each side.
constexpr int kFraction = 15;
constexpr int32_t kOne = 1 << kFraction;
constexpr int32_t kReach = 1 << (31 - kFraction);

inline int32_t wrapped(uint32_t value) { return static_cast<int32_t>(value); }

// Source positions of neighbouring destination pixels. They don't wrap before the last one.
struct Run {
    int32_t u, v;    // of the first pixel
    int32_t du, dv;  // to the next one
    int32_t count;

    // The run without its first pixels.
    Run from(int32_t skipped) const {
        const uint32_t n = static_cast<uint32_t>(skipped);
        return {wrapped(u + n * du), wrapped(v + n * dv), du, dv, count - skipped};
    }
    Run first(int32_t pixels) const { return {u, v, du, dv, pixels}; }
};

struct Span {
    int64_t begin, end;
};

// The steps at which a position lies in [low, high).
inline Span stepsWithin(int64_t position, int64_t step, int64_t low, int64_t high) {
    if (step == 0)
        return position >= low && position < high ? Span{0, std::numeric_limits<int32_t>::max()} : Span{0, 0};
    if (step < 0) return stepsWithin(-position, -step, 1 - high, 1 - low);
    const auto stepsTo = [&](int64_t limit) { return limit <= position ? 0 : (limit - position + step - 1) / step; };
    return {stepsTo(low), stepsTo(high)};
}

// The pixels of a run whose positions lie in a rectangle of the source.
inline Span pixelsWithin(const Run& run, const __tag_rect& rect) {
    const Span x = stepsWithin(run.u, run.du, int64_t{rect.left} * kOne, int64_t{rect.right} * kOne);
    const Span y = stepsWithin(run.v, run.dv, int64_t{rect.top} * kOne, int64_t{rect.bottom} * kOne);
    const int64_t end = std::min({x.end, y.end, int64_t{run.count}});
    return {std::min(std::max(x.begin, y.begin), end), end};
}

// The part of a layer that a walk can reach, so that positions relative to it are never negative and fit 32 bits.
class Reachable {
public:
    explicit Reachable(const LAYER& layer)
        : m_left(std::max(layer.rect.left, -kReach)),
          m_top(std::max(layer.rect.top, -kReach)),
          m_pitch(layer.pitch),
          m_first(m_left < layer.rect.right && m_top < layer.rect.bottom ? pixelAt(layer, m_left, m_top) : nullptr) {}

    uint32_t across(int32_t u) const { return static_cast<uint32_t>(u) - static_cast<uint32_t>(m_left) * kOne; }
    uint32_t down(int32_t v) const { return static_cast<uint32_t>(v) - static_cast<uint32_t>(m_top) * kOne; }
    const uint8_t* first() const { return m_first; }
    ptrdiff_t pitch() const { return m_pitch; }

private:
    int32_t m_left, m_top;
    ptrdiff_t m_pitch;
    const uint8_t* m_first;
};

class Walk {
public:
    explicit Walk(const TMATRIX& inverse)
        : m_ux(fixed(inverse.m0)),
          m_vx(fixed(inverse.m1)),
          m_uy(fixed(inverse.m3)),
          m_vy(fixed(inverse.m4)),
          m_u0(fixed(inverse.m6)),
          m_v0(fixed(inverse.m7)) {}

    // Whether columns stay columns: then each row takes the same pixels across.
    bool keepsColumns() const { return m_uy == 0; }

    // Hands every pixel of the area to draw(first pixel, run).
    template <class Draw>
    void over(const LAYER& to, const __tag_rect& area, Draw draw) const {
        const int32_t bytes = bytesPerPixel(to);
        for (int32_t y = area.top; y < area.bottom; ++y) {
            Run rest = {start(m_u0, m_ux, area.left, m_uy, y), start(m_v0, m_vx, area.left, m_vy, y), m_ux, m_vx,
                        widthOf(area)};
            for (uint8_t* out = pixelAt(to, area.left, y); rest.count > 0;) {
                const int32_t count = static_cast<int32_t>(
                    std::min({int64_t{rest.count}, stepsToWrap(rest.u, rest.du), stepsToWrap(rest.v, rest.dv)}));
                draw(out, rest.first(count));
                out += ptrdiff_t{count} * bytes;
                rest = rest.from(count);
            }
        }
    }

private:
    static int32_t fixed(double entry) { return toI32(entry * kOne); }

    // The centre of pixel (x, y).
    static int32_t start(int32_t origin, int32_t perColumn, int32_t x, int32_t perRow, int32_t y) {
        const auto centre = [](int32_t step, int32_t at) {
            return static_cast<uint32_t>(step) * static_cast<uint32_t>(at) + static_cast<uint32_t>(step >> 1);
        };
        return wrapped(static_cast<uint32_t>(origin) + centre(perColumn, x) + centre(perRow, y));
    }

    static int64_t stepsToWrap(int64_t position, int64_t step) {
        if (step == 0) return std::numeric_limits<int32_t>::max();
        const int64_t room =
            step > 0 ? std::numeric_limits<int32_t>::max() - position : position - std::numeric_limits<int32_t>::min();
        return room / (step > 0 ? step : -step) + 1;
    }

    int32_t m_ux, m_vx, m_uy, m_vy, m_u0, m_v0;
};

// Both draw the area, which lies in the destination, from a source of the same pixel size.
void drawNearest(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk,
                 const uint8_t* background, INTER_MODE mode);
void drawBilinear(const LAYER& to, const __tag_rect& area, const LAYER& from, const Walk& walk,
                  const uint8_t* background, INTER_MODE mode);

}  // namespace TRANSMERGE

#include <new>
#include <utility>

#include "imaging/vector/fill_style.h"

namespace {

enum Spread { kPad = 1, kReflect = 2 };

// A ramp of 256 colours, and for each pixel a place on it: along a line, or by the distance from a centre. Places are
// Q15, with 1 for each colour.
class GFillStyleGradient final : public GFillStyle {
public:
    GFillStyleGradient(const GGradientBrush& brush, const Setup& setup)
        : GFillStyle(setup.mode), m_isLinear(brush.type == kLinearBrush), m_spread(brush.spread) {
        InitColorGradient(brush);
        if (m_mode != kColours) {
            // Masks take a brightness, in red.
            for (_GRGBA& c : m_ramp) c.red = luminance(c);
        } else if (setup.swapRedBlue) {
            for (_GRGBA& c : m_ramp) std::swap(c.red, c.blue);
        }
        InitCoordinates((brush.matrix ? *brush.matrix : GMatrix()) * setup.matrix, brush.focalPoint);
    }

    _GRGBA GetPixel(int x, int y) override {
        const int64_t dx = x - m_x, dy = y - m_y;
        const int64_t u = m_u + m_step.a * dx + m_step.b * dy, v = m_v + m_step.c * dx + m_step.d * dy;
        const int64_t index = m_isLinear ? (u + kOne / 2) >> 15 : distance(u >> 15, v >> 15);
        return m_ramp[m_spread == kPad ? std::clamp<int64_t>(index, 0, 255) : index & 255];
    }

private:
    void InitColorGradient(const GGradientBrush& brush) {
        // A reflected ramp runs up in its first half and down in the second.
        const bool reflects = m_spread == kReflect;
        const int last = reflects ? 127 : 255;
        const auto colourOf = [&](int i) {
            return brush.cxform ? brush.cxform->Transform(brush.stops[i].colour) : brush.stops[i].colour;
        };
        int from = std::clamp(brush.stops[0].ratio, 0, 255);
        _GRGBA colour = colourOf(0);
        std::fill_n(m_ramp, (reflects ? from >> 1 : from) + 1, colour);
        for (int i = 1; i < brush.count; ++i) {
            const int to = std::clamp(brush.stops[i].ratio, from, 255), way = to - from;
            const _GRGBA next = colourOf(i);
            const auto mix = [&](int part) {
                const auto channel = [&](int a, int b) { return static_cast<uint8_t>(a + part * (b - a) / way); };
                return _GRGBA{channel(colour.red, next.red), channel(colour.green, next.green),
                              channel(colour.blue, next.blue), channel(colour.alpha, next.alpha)};
            };
            if (reflects)
                for (int k = (from + 1) >> 1, part = 1; k < (to + 1) >> 1; ++k, part += 2)
                    m_ramp[k] = mix(std::min(part, way));
            else
                for (int k = from + 1; k <= to; ++k) m_ramp[k] = mix(k - from);
            from = to, colour = next;
        }
        for (int k = reflects ? from >> 1 : from; k <= last; ++k) m_ramp[k] = colour;
        if (reflects) std::reverse_copy(m_ramp, m_ramp + 128, m_ramp + 128);
    }

    void InitCoordinates(GMatrix matrix, _GPOINT focalPoint) {
        m_x = matrix.tx >> 15, m_y = matrix.ty >> 15;
        const GFixed fx = -(matrix.tx & (kOne - 1)), fy = -(matrix.ty & (kOne - 1));
        if (!matrix.Reverse()) {
            // Nothing has a place: a ramp without transparency is black then, any other can't be seen.
            const bool isOpaque = std::ranges::all_of(m_ramp, [](const _GRGBA& c) { return c.alpha == 255; });
            const bool isBlack = isOpaque && m_isLinear && m_spread == kPad && m_mode == kColours;
            std::fill_n(m_ramp, 256, _GRGBA{0, 0, 0, static_cast<uint8_t>(isBlack ? 255 : 0)});
            return;
        }
        matrix.tx = matrix.ty = 0;
        // The ramp lies across 1638.4 units, from side to side or from the centre outwards.
        m_step = matrix * (m_isLinear ? 5100 : 10177);
        if (m_isLinear) {
            m_u = int64_t{product(m_step.a, fx)} + product(m_step.b, fy) + 0x3FC000;
        } else {
            const _GPOINT place = matrix.apply({fx, fy});
            m_u = product(place.x, 10177), m_v = product(place.y, 10177);
            if (m_spread == kPad) setFocalPoint(focalPoint);
        }
        if (m_spread == kReflect) {
            m_u >>= 1, m_v >>= 1;
            m_step = {m_step.a >> 1, m_step.b >> 1, 0, m_step.c >> 1, m_step.d >> 1, 0};
        }
    }

    // Turns the plane so that the focal point lies to the left of the centre.
    void setFocalPoint(_GPOINT focalPoint) {
        const _GPOINT away = {saturated(focalPoint.x - int64_t{m_x} * kOne),
                              saturated(focalPoint.y - int64_t{m_y} * kOne)};
        _GPOINT focal = m_step.apply(away);
        focal = {saturated(focal.x + m_u), saturated(focal.y + m_v)};
        const GFixed length = lengthOf(focal.x, focal.y);
        if (length < 0 || ((int64_t{focal.x} + kOne / 2) >> 15 == 0 && (int64_t{focal.y} + kOne / 2) >> 15 == 0))
            return;
        const GFixed c = quotient(focal.x, length), s = quotient(focal.y, length);
        const GMatrix turn{-c, -s, 0, s, -c, 0};
        m_step = m_step * turn;
        m_focalX = std::max(turn.apply(focal).x >> 15, -255);
        const _GPOINT start = turn.apply({saturated(m_u), saturated(m_v)});
        m_u = start.x, m_v = start.y;
        m_hasFocalPoint = true;
    }

    int64_t distance(int64_t u, int64_t v) const {
        if (!m_hasFocalPoint) return integerRoot(u * u + v * v);
        if (u * u + v * v > 65024) return 255;
        // Of the way from the focal point through the pixel to the rim.
        const int64_t e = u - m_focalX, way = integerRoot(e * e + v * v);
        if (way < 1) return 0;
        const int64_t k = -m_focalX * e / way, rim = integerRoot(k * k + 65536 - m_focalX * m_focalX) + k;
        return rim < 1 ? 255 : std::min<int64_t>((way << 8) / rim, 255);
    }

    const bool m_isLinear;
    const int32_t m_spread;
    _GRGBA m_ramp[256];
    int m_x = 0, m_y = 0;      // the pixel at which
    int64_t m_u = 0, m_v = 0;  // these hold,
    GMatrix m_step;            // and what a pixel to the right or down adds
    bool m_hasFocalPoint = false;
    int64_t m_focalX = 0;
};

}  // namespace

GFillStyle* createGradientFill(const GGradientBrush& brush, const GFillStyle::Setup& setup) {
    return new (std::nothrow) GFillStyleGradient(brush, setup);
}

#include "imaging/vector/outline.h"

#include <cmath>
#include <cstdlib>

#include "imaging/vector/curve_edge.h"
#include "imaging/vector/mesh.h"
#include "imaging/vector/spline.h"

namespace {

enum Shape { kRound = 0, kButt = 1, kMiter = 1, kSquare = 2, kBevel = 2 };

// A pattern that repeats more often than this along one piece of path looks solid and would take for ever.
constexpr int64_t kMostDashes = 10000;

// Sine and cosine of slopes in steps of 1/256.
struct Directions {
    GFixed sine[256], cosine[256];
    Directions() {
        for (int k = 0; k < 256; ++k) {
            const double angle = std::atan(k / 256.0);
            sine[k] = static_cast<GFixed>(kOne * std::sin(angle));
            cosine[k] = static_cast<GFixed>(kOne * std::cos(angle));
        }
    }
};

// Of the given length, to the right of a direction as seen with y pointing down.
_GPOINT normal(int64_t dx, int64_t dy, GFixed length) {
    static const Directions directions;
    const _GPOINT vertical = {0, dx > 0 ? length : -length};
    if (dy == 0) return vertical;
    if (dx == 0) return {dy > 0 ? -length : length, 0};
    const int64_t width = std::abs(dx), height = std::abs(dy);
    GFixed x = product(length, 23167), y = x;  // at 45 degrees
    if (width != height) {
        const int64_t slope = (std::min(width, height) << 8) / std::max(width, height);
        const GFixed shorter = product(length, directions.sine[slope]);
        const GFixed longer = product(length, directions.cosine[slope]);
        x = width < height ? longer : shorter, y = width < height ? shorter : longer;
    }
    if (x == 0) return vertical;
    return {dy > 0 ? -x : x, dx < 0 ? -y : y};
}

_GPOINT normal(_GPOINT from, _GPOINT to, GFixed length) {
    return normal(int64_t{to.x} - from.x, int64_t{to.y} - from.y, length);
}

_GPOINT operator-(_GPOINT p) { return {-p.x, -p.y}; }
_GPOINT sum(_GPOINT a, _GPOINT b) {
    const auto add = [](int64_t x, int64_t y) {
        return static_cast<GFixed>(std::clamp<int64_t>(x + y, -GMeshAa::kFar, GMeshAa::kFar));
    };
    return {add(a.x, b.x), add(a.y, b.y)};
}

}  // namespace

struct GOutline::Brush {
    GMeshAa& mesh;
    const _GPEN& pen;
    int index;

    GFixed halfWidth() const { return pen.width >> 1; }
    // Side 1 runs with the path and side 2 against it.
    void forward(_GPOINT from, _GPOINT to) const { mesh.AddLine(index, from, to, 1); }
    void backward(_GPOINT from, _GPOINT to) const { mesh.AddLine(index, from, to, -1); }
    void curveBackward(_GPOINT from, _GPOINT control, _GPOINT to) const {
        const _GPOINT curve[] = {from, control, to};
        mesh.AddCurve(index, curve, 3, -1);
    }
    // Leads a side round a bend. Inside it the pieces overlap, and the direct way would take that away from what other
    // pieces cover: a hole where the pen is wider than the shape. So there it goes through the joint.
    void bend(int winding, _GPOINT from, _GPOINT joint, _GPOINT to) const {
        const double ax = double{1} * from.x - joint.x, ay = double{1} * from.y - joint.y;
        const double bx = double{1} * to.x - joint.x, by = double{1} * to.y - joint.y;
        const bool isInside = (ax * by - ay * bx) * (mesh.isMirrored() ? -winding : winding) > 0;
        if (!isInside) return mesh.AddLine(index, from, to, winding);
        mesh.AddLine(index, from, joint, winding);
        mesh.AddLine(index, joint, to, winding);
    }
};

// The offset leads to side 1, in the pen's space.
void GOutline::makeCap(const Brush& brush, int kind, bool isStart, _GPOINT at, _GPOINT offset) {
    // Seen from the piece, the end is a start the other way round.
    if (!isStart) offset = -offset;
    const _GPOINT side = brush.mesh.toDeviceOffset(offset), away = brush.mesh.toDeviceOffset({-offset.y, offset.x});
    const _GPOINT plus = sum(at, side), minus = sum(at, -side);
    const _GPOINT plusAway = sum(plus, away), minusAway = sum(minus, away);
    if (kind == kRound) {
        const _GPOINT tip = sum(at, away);
        brush.curveBackward(plus, plusAway, tip);
        brush.curveBackward(tip, minusAway, minus);
    } else if (kind == kButt) {
        brush.forward(minus, plus);
    } else if (kind == kSquare) {
        brush.forward(minus, minusAway);
        brush.forward(minusAway, plusAway);
        brush.forward(plusAway, plus);
    }
    if (isStart)
        m_start = {plus, minus, true};
    else
        m_end = {minus, plus, true};
}

void GOutline::DrawCap(const Brush& brush, bool isStart, _GPOINT at, _GPOINT offset) {
    if (Sides& sides = isStart ? m_start : m_end; !sides.set) makeCap(brush, brush.pen.cap, isStart, at, offset);
    if (isStart) return;
    brush.bend(1, m_start.side1, at, m_end.side1);
    brush.bend(-1, m_start.side2, at, m_end.side2);
}

void GOutline::DrawLineJoin(GMeshAa& mesh, const _GPEN& pen, const _GPOINT (&p)[3], GEdge& in, GEdge& out) {
    const Brush brush{mesh, pen, in.pen};
    const GFixed half = brush.halfWidth();
    const auto scaled = [half](_GPOINT n) { return _GPOINT{product(half, n.x), product(half, n.y)}; };
    const _GPOINT n1 = normal(p[0], p[1], kOne), n2 = normal(p[1], p[2], kOne);
    _GPOINT h1 = scaled(n1), h2 = scaled(n2);
    const _GPOINT joint = mesh.toDevice(p[1]);
    const auto place = [&](_GPOINT offset) { return sum(joint, mesh.toDeviceOffset(offset)); };

    if (pen.join == kRound) {
        in.outline.makeCap(brush, kRound, false, joint, h1);
        out.outline.makeCap(brush, kRound, true, joint, h2);
        return;
    }
    if (pen.join != kMiter && pen.join != kBevel) return;

    // Pieces that nearly agree in direction have no corner to speak of.
    const GFixed turn = product(n1.y, n2.x) - product(n1.x, n2.y);
    if (pen.join == kMiter && std::abs(turn) > 2048) {
        // The outer sides meet on the line through the middle of both offsets.
        const _GPOINT m = {(h1.x + h2.x) >> 1, (h1.y + h2.y) >> 1};
        const GFixed ex = std::abs(h1.x - m.x), ey = std::abs(h1.y - m.y);
        const GFixed ratio = std::abs(m.x) > std::abs(m.y) ? quotient(ey, std::abs(m.x)) : quotient(ex, std::abs(m.y));
        const auto beyond = [ratio](GFixed from, GFixed step) {
            const int64_t way = int64_t{ratio} * step >> 15;
            return saturated(from < 0 ? from - way : from > 0 ? from + way : 0);
        };
        _GPOINT tip = {beyond(m.x, ey), beyond(m.y, ex)};
        const GFixed length = lengthOf(int64_t{tip.x} - m.x, int64_t{tip.y} - m.y);
        const auto fits = [&](GFixed value) { return std::abs(int64_t{value}) <= pen.limit; };
        if (pen.limit > 0 && fits(tip.x) && fits(tip.y) && length >= 0 && length <= pen.limit) {
            if (turn < 0) h1 = -h1, h2 = -h2, tip = -tip;
            const _GPOINT outer = place(tip), before = place(-h1), after = place(-h2);
            if (turn >= 0) {
                in.outline.m_end = {outer, before, true};
                out.outline.m_start = {outer, after, true};
                brush.bend(-1, before, joint, after);
            } else {
                in.outline.m_end = {before, outer, true};
                out.outline.m_start = {after, outer, true};
                brush.bend(1, before, joint, after);
            }
            return;
        }
    }
    in.outline.m_end = {place(h1), place(-h1), true};
    out.outline.m_start = {place(h2), place(-h2), true};
    brush.bend(1, in.outline.m_end.side1, joint, out.outline.m_start.side1);
    brush.bend(-1, in.outline.m_end.side2, joint, out.outline.m_start.side2);
}

// Leads both sides on, from where they stand.
void GOutline::addSides(const Brush& brush, _GPOINT from, _GPOINT to, _GPOINT offset) {
    const _GPOINT side = brush.mesh.toDeviceOffset(offset);
    const _GPOINT from1 = sum(from, side), from2 = sum(from, -side);
    // Where the curve is wider than the pen, the sides hardly turn back and nothing is taken away twice.
    const auto distance = [](_GPOINT a, _GPOINT b) {
        return std::max(std::abs(int64_t{a.x} - b.x), std::abs(int64_t{a.y} - b.y));
    };
    if (2 * distance(m_start.side1, from1) < distance(from, to)) {
        brush.forward(m_start.side1, from1);
        brush.backward(m_start.side2, from2);
    } else {
        brush.bend(1, m_start.side1, from, from1);
        brush.bend(-1, m_start.side2, from, from2);
    }
    m_start.side1 = sum(to, side), m_start.side2 = sum(to, -side);
    brush.forward(from1, m_start.side1);
    brush.backward(from2, m_start.side2);
}

// One straight piece between two device points, with its direction in the pen's space.
void GOutline::AddCurveSegGlyph(const Brush& brush, _GPOINT from, _GPOINT to, int64_t dx, int64_t dy) {
    const _GPOINT offset = normal(dx, dy, brush.halfWidth());
    const int64_t whole = lengthOf(dx, dy);
    if (dash.index < 0) {
        if (!m_start.set) DrawCap(brush, true, from, offset);
        return addSides(brush, from, to, offset);
    }
    const auto at = [&](int64_t way) {
        const auto part = [&](int64_t a, int64_t b) { return static_cast<GFixed>(a + (b - a) * way / whole); };
        return way == 0 ? from : _GPOINT{part(from.x, to.x), part(from.y, to.y)};
    };
    for (int64_t way = 0;;) {
        const int64_t rest = brush.pen.dashes[dash.index] - dash.offset, left = whole - way;
        if (dash.isDrawn()) {
            if (!m_start.set && rest > 0) DrawCap(brush, true, at(way), offset);
            if (left < rest) {
                addSides(brush, at(way), to, offset);
                dash.offset += static_cast<GFixed>(left);
                return;
            }
        } else {
            if (m_start.set) DrawCap(brush, false, at(way), offset);
            m_start.set = m_end.set = false;
            if (left <= rest) {
                dash.offset += static_cast<GFixed>(left);
                if (left == rest) dash.next(brush.pen);
                return;
            }
        }
        way += rest;
        dash.next(brush.pen);
    }
}

void GOutline::stroke(GMeshAa& mesh, const GEdge& edge, const _GPEN& pen) {
    // The pen may have been replaced meanwhile.
    if (dash.index >= pen.dashCount) dash = {};
    if (dash.index >= 0) {
        const GFixed length = curveLength(edge.user, edge.points);
        if (length < 0 || length > kMostDashes * pen.dashes[0]) dash = {};
    }
    const Brush brush{mesh, pen, edge.pen};
    const int last = edge.points - 1;
    const _GPOINT startOffset = normal(edge.user[0], edge.user[1], brush.halfWidth());
    const _GPOINT endOffset = normal(edge.user[last - 1], edge.user[last], brush.halfWidth());
    if (dash.isDrawn()) DrawCap(brush, true, edge.p[0], startOffset);
    if (edge.points > 2 || dash.index >= 0) {
        // Dashes on the way end with caps of their own.
        const Sides end = m_end;
        m_end.set = false;
        _GPOINT from = edge.p[0];
        flatten(edge.user, edge.points, flatteningDepth(edge.p, edge.points), [&](_GPOINT a, _GPOINT b) {
            const _GPOINT to = b == edge.user[last] ? edge.p[last] : mesh.toDevice(b);
            AddCurveSegGlyph(brush, from, to, int64_t{b.x} - a.x, int64_t{b.y} - a.y);
            from = to;
        });
        m_end = end;
        // A join at the end of a gap still has to be closed.
        if (!m_start.set && m_end.set) DrawCap(brush, true, edge.p[last], endOffset);
    }
    if (m_start.set) DrawCap(brush, false, edge.p[last], endOffset);
}

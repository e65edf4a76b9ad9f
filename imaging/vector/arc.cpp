/*
 * Turns an elliptical arc, given by its two ends, into a chain of quadratic curves. Both public
 * functions lead the ends into a plane where the ellipse is a unit circle, find the centre there,
 * and lead the results back. The arc is built from ready-made eighths of a circle, followed by one
 * shorter curve for what is left.
 */
#include "imaging/vector/arc.h"

#include <cmath>
#include <numbers>

namespace {

struct Point {
    double x, y;
};

// From the plane of the ellipse to one where it is the unit circle, and back.
class Circle {
public:
    explicit Circle(const GArc& arc) : m_rx(arc.rx), m_ry(arc.ry) {
        const double angle = arc.degrees / double{kOne} * std::numbers::pi / 180;
        m_sine = std::sin(angle), m_cosine = std::cos(angle);
    }
    Point to(_GPOINT p) const {
        return {(m_cosine * p.x + m_sine * p.y) / m_rx, (m_cosine * p.y - m_sine * p.x) / m_ry};
    }
    _GPOINT from(Point p) const {
        const double x = p.x * m_rx, y = p.y * m_ry;
        // Adding a half before floor rounds to the nearest unit, also for negative values.
        return {toI32(std::floor(m_cosine * x - m_sine * y + 0.5)), toI32(std::floor(m_sine * x + m_cosine * y + 0.5))};
    }

private:
    double m_rx, m_ry, m_sine, m_cosine;
};

// Two unit circles pass through both ends, and the flags choose one. From (1, 0) to (0, 1) the
// short way with sweep, `square` is 0.5 and `away` is 1, so the centre is (0, 0); the long way
// gives (1, 1). If the ends are 2 or more apart, the middle serves as centre and the distance to
// the start becomes the radius, which enlarges the ellipse.
Point centreOf(Point from, const GArc& arc, Point to) {
    const Point half = {(from.x - to.x) / 2, (from.y - to.y) / 2}, middle = {(from.x + to.x) / 2, (from.y + to.y) / 2};
    const double square = half.x * half.x + half.y * half.y;
    if (square == 0 || square >= 1) return middle;
    const double away = std::sqrt((1 - square) / square) * (arc.largeArc != arc.sweep ? 1 : -1);
    return {middle.x + half.y * away, middle.y - half.x * away};
}

// Even entries lie on the circle, 45 degrees apart. Odd ones are control points, where the
// tangents of their neighbours meet: x = 1 and the tangent at the diagonal cross at y = kTan.
constexpr double kTan = 13573 / 32768.0, kDiagonal = 23170 / 32768.0;
constexpr Point kUnitCircle[kArcPoints] = {{1, 0},  {1, kTan},   {kDiagonal, kDiagonal},   {kTan, 1},
                                           {0, 1},  {-kTan, 1},  {-kDiagonal, kDiagonal},  {-1, kTan},
                                           {-1, 0}, {-1, -kTan}, {-kDiagonal, -kDiagonal}, {-kTan, -1},
                                           {0, -1}, {kTan, -1},  {kDiagonal, -kDiagonal},  {1, -kTan},
                                           {1, 0}};

// The eighth of the circle, 0 to 7, from +x towards +y.
int FindRegion(Point p) {
    const bool right = p.x > 0, down = p.y > 0;
    if (std::fabs(p.y) <= std::fabs(p.x)) return right ? (down ? 0 : 7) : (down ? 3 : 4);
    return right ? (down ? 1 : 6) : (down ? 2 : 5);
}

}  // namespace

_GPOINT yglGetEllipseCenter(_GPOINT from, const GArc& arc, _GPOINT to) {
    const Circle circle(arc);
    return circle.from(centreOf(circle.to(from), arc, circle.to(to)));
}

int yglArcToBezier(_GPOINT (&out)[kArcPoints], _GPOINT from, const GArc& arc, _GPOINT to) {
    const Circle circle(arc);
    const Point first = circle.to(from), last = circle.to(to), centre = centreOf(first, arc, last);
    // Turn and mirror the circle so that the arc begins at angle 0 and runs towards +y.
    const Point start = {first.x - centre.x, first.y - centre.y}, end = {last.x - centre.x, last.y - centre.y};
    const double mirror = arc.sweep ? 1 : -1, square = start.x * start.x + start.y * start.y;
    // The end as seen from the start: dot and cross product divided by the squared radius. `place`
    // is the exact reverse, so both must use the same mirror.
    const Point e = {(start.x * end.x + start.y * end.y) / square,
                     (start.x * end.y - start.y * end.x) / square * mirror};
    const auto place = [&](Point p) {
        return circle.from(
            {centre.x + start.x * p.x - start.y * p.y * mirror, centre.y + start.y * p.x + start.x * p.y * mirror});
    };

    out[0] = from;
    const int whole = FindRegion(e);
    int count = 1;
    // Copies two points for each whole eighth. With 7 of them and a rest, the count reaches 17,
    // just the size of the array.
    for (; count <= 2 * whole; ++count) out[count] = place(kUnitCircle[count]);

    const Point p = kUnitCircle[2 * whole], half = {(e.x - p.x) / 2, (e.y - p.y) / 2};
    const double rest = std::fmax(std::fabs(half.x), std::fabs(half.y)) * kOne;
    // Measured in fixed-point units of the unit circle. A rest below half a unit gets no curve of
    // its own.
    if (rest >= 0.5) {
        // Where the tangents of both ends meet; a tiny rest is straight.
        const double scale = rest <= 14 ? 0 : 1 / (1 - half.x * half.x - half.y * half.y);
        // The middle of a chord has the squared length 1 - |half|², and dividing by it moves the
        // middle out to where the tangents meet. For a full eighth, (0.854, 0.354) becomes (1,
        // 0.414).
        out[count++] = scale == 0 ? place(p) : place({(p.x + e.x) / 2 * scale, (p.y + e.y) / 2 * scale});
        ++count;
    }
    // Stores the given end itself, so that rounding leaves no gap to the next piece of the path.
    out[count - 1] = to;
    return count;
}

/*
 * Turns path commands into the mesh's list of edges, kept in both user and device space. Lines,
 * curves and arcs are first reduced where points coincide, then go through addPiece, which adds
 * the edge, moves the current point and the dash place on, and joins the stroke to the piece
 * before. The join that closes a ring has to wait until the ring ends, at the next YglMoveTo or
 * call of EndLineJoin.
 */
#include <cstdlib>

#include "imaging/vector/arc.h"
#include "imaging/vector/curve_edge.h"
#include "imaging/vector/mesh.h"
#include "imaging/vector/spline.h"

// Needs an index of 0 or more and a dashes[0], the length of the whole pattern, that isn't zero.
// With a dash of 10 and a gap of 20, going 37 on from 4 into the dash leaves 7 after the
// remainder; 6 finish the dash and the place is 1 into the gap.
void GDash::advance(const _GPEN& pen, int64_t length) {
    if (length < 1) return;
    length %= pen.dashes[0];
    while (length >= pen.dashes[index] - offset) {
        length -= pen.dashes[index] - offset;
        next(pen);
        if (length < 1) return;
    }
    offset += static_cast<GFixed>(length);
}

void GMeshAa::YglMoveTo(_GPOINT to) {
    // Must come before m_lastUser moves, because the ring counts as closed if that still equals
    // its first point.
    EndLineJoin();
    if (m_pen) m_join.atStart = true;
    m_lastUser = to;
    m_current = toDevice(to);
    m_dash = startOfDashes();
}

void GMeshAa::YglLineTo(_GPOINT to) {
    if (to == m_lastUser) return;
    const _GPOINT line[] = {m_lastUser, to};
    addPiece(line, 2);
}

void GMeshAa::YglCurveTo(_GPOINT control, _GPOINT to) {
    // With the control on an end the curve is straight, and a stroke would find no direction
    // between two equal points.
    if (control == m_lastUser || control == to) return YglLineTo(to);
    const _GPOINT curve[] = {m_lastUser, control, to};
    addPiece(curve, 3);
}

void GMeshAa::YglCubicCurveTo(_GPOINT control1, _GPOINT control2, _GPOINT to) {
    if (control1 == m_lastUser) return YglCurveTo(control2, to);
    if (control1 == control2 || control2 == to) return YglCurveTo(control1, to);
    const _GPOINT curve[] = {m_lastUser, control1, control2, to};
    addPiece(curve, 4);
}

void GMeshAa::yglArcTo(GFixed rx, GFixed ry, GFixed degrees, bool largeArc, bool sweep, _GPOINT to) {
    if ((rx < 1 && ry <= 0) || to == m_lastUser) return;
    if (rx <= 0 || ry <= 0) return YglLineTo(to);
    _GPOINT points[kArcPoints];
    const int count = yglArcToBezier(points, m_lastUser, {rx, ry, degrees, largeArc, sweep}, to);
    // points[0] is the start; pairs of control and end follow.
    for (int i = 1; i + 1 < count; i += 2) YglCurveTo(points[i], points[i + 1]);
}

void GMeshAa::addPiece(const _GPOINT* user, int points) {
    const _GPOINT joint = user[0], ahead = user[1], end = user[points - 1];
    // Taken before the dash moves on, since the join lies where this piece begins.
    const bool isDrawn = m_dash.isDrawn();
    if (joint == end) m_join.previous = nullptr;

    _GPOINT device[4] = {m_current};
    for (int i = 1; i < points; ++i) device[i] = toDevice(user[i]);
    // Between two equal brushes a line changes nothing.
    GEdge* edge = m_pen || m_styleA != m_styleB ? AddEdge(device, user, points) : nullptr;
    m_current = device[points - 1];
    m_lastUser = end;
    // Comes after AddEdge, which stores in the edge the dash place where the piece begins.
    if (m_dash.index >= 0) m_dash.advance(*m_pens[m_pen], curveLength(user, points));
    if (!m_pen) return;

    if (m_join.atStart) {
        m_join.first = edge;
        m_join.firstStart = joint, m_join.firstEnd = ahead;
        m_join.atStart = false;
    } else if (isDrawn && edge && m_join.previous) {
        GOutline::DrawLineJoin(*this, *m_pens[m_pen], {m_join.previousStart, joint, ahead}, *m_join.previous, *edge);
    }
    // Null when no edge was allocated; the next join is then left out.
    m_join.previous = edge;
    m_join.previousStart = user[points - 2];
}

// Closes the ring when the path has come back to where it began.
void GMeshAa::EndLineJoin() {
    GEdge *const first = m_join.first, *const previous = m_join.previous;
    // A ring of one edge has no second one to join, and with dashes both its end and its start
    // must fall on a drawn part.
    if (m_pen && first && previous && first != previous && m_dash.isDrawn() && first->outline.dash.isDrawn() &&
        m_join.firstStart == m_lastUser)
        GOutline::DrawLineJoin(*this, *m_pens[m_pen], {m_join.previousStart, m_join.firstStart, m_join.firstEnd},
                               *previous, *first);
    m_join.first = m_join.previous = nullptr;
}

GEdge* GMeshAa::AddEdge(const _GPOINT* device, const _GPOINT* user, int points) {
    if (points == 3 && device[0] == device[2]) {
        // There and back: no area, and a stroke needs a direction at both ends.
        const _GPOINT turn = middle(device[0], device[1]), userTurn = middle(user[0], user[1]);
        // Such a curve turns halfway to its control: from 0 with the control at 100 it reaches 50.
        const _GPOINT there[] = {device[0], turn}, userThere[] = {user[0], userTurn};
        const _GPOINT back[] = {turn, device[2]}, userBack[] = {userTurn, user[2]};
        AddEdge(there, userThere, 2);
        return AddEdge(back, userBack, 2);
    }
    GEdge* edge = m_edges.AllocElem();
    if (!edge) return nullptr;
    edge->points = points;
    std::copy_n(device, points, edge->p);
    std::copy_n(user, points, edge->user);
    edge->pen = m_pen;
    edge->winding = m_styleA - m_styleB;
    edge->outline.dash = m_dash;
    (m_lastEdge ? m_lastEdge->next : m_firstEdge) = edge;
    m_lastEdge = edge;
    return edge;
}

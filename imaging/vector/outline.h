#pragma once

#include "imaging/vector/math.h"

class GMeshAa;
struct GEdge;

// A place in a pen's dash pattern. Odd entries are drawn, even ones are gaps.
struct GDash {
    int index = -1;  // -1: solid
    GFixed offset = 0;

    bool isDrawn() const { return index < 0 || (index & 1); }
    void next(const _GPEN& pen) {
        if (++index >= pen.dashCount) index = 1;
        offset = 0;
    }
    void advance(const _GPEN& pen, int64_t length);
};

// The stroke along one piece of path: two sides and what closes them. Side 1 lies to the right of a piece that is seen
// with y pointing down. A join made beforehand has already set the points where the sides begin or end.
class GOutline {
public:
    GDash dash;  // where the piece begins

    void stroke(GMeshAa& mesh, const GEdge& edge, const _GPEN& pen);
    // At p[1], between two pieces that arrive from p[0] and leave for p[2].
    static void DrawLineJoin(GMeshAa& mesh, const _GPEN& pen, const _GPOINT (&p)[3], GEdge& in, GEdge& out);

private:
    struct Sides {
        _GPOINT side1 = {}, side2 = {};
        bool set = false;
    };
    struct Brush;  // what all functions need

    void DrawCap(const Brush& brush, bool isStart, _GPOINT at, _GPOINT offset);
    void makeCap(const Brush& brush, int kind, bool isStart, _GPOINT at, _GPOINT offset);
    void AddCurveSegGlyph(const Brush& brush, _GPOINT from, _GPOINT to, int64_t dx, int64_t dy);
    void addSides(const Brush& brush, _GPOINT from, _GPOINT to, _GPOINT offset);

    Sides m_start, m_end;
};

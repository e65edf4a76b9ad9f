#pragma once

#include "imaging/vector/math.h"

struct GArc {
    GFixed rx, ry;   // above 0; enlarged when the ellipse would not reach both ends
    GFixed degrees;  // of the first axis
    bool largeArc;   // the longer way round
    bool sweep;      // towards +y from +x
};

constexpr int kArcPoints = 17;

// The ellipse that holds both ends.
_GPOINT yglGetEllipseCenter(_GPOINT from, const GArc& arc, _GPOINT to);
// The start, then a control point and an end for each quadratic curve, of 45 degrees at most. Answers the number of
// points.
int yglArcToBezier(_GPOINT (&out)[kArcPoints], _GPOINT from, const GArc& arc, _GPOINT to);

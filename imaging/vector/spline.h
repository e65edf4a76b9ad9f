#pragma once

#include "imaging/vector/math.h"

// Paths whose length is known, to find the point a part of the way along.

// Of one piece of 2 to 4 points. -2: it doesn't fit.
GFixed curveLength(const _GPOINT* points, int count);

struct spline;

enum PathStep : uint8_t { kMove = 1, kLine = 2, kCubic = 3, kQuadratic = 4, kClose = 5 };

// Types are those of PathStep; others are skipped. Null: no memory, too long, more points needed than given, or a path
// that doesn't begin with a move.
spline* bcpCurveCreate(const _GPOINT* points, int32_t pointCount, const uint8_t* types, int32_t typeCount);
void bcpCurveDestroy(spline* curve);
int32_t bcpCurveGetLength(const spline* curve);
// The part is 0 to 1 in Q15; the tangent has length 1. 0: nothing there.
int32_t bcpCurveGetPointInfo(const spline* curve, _GPOINT& point, _GPOINT& tangent, int32_t part);

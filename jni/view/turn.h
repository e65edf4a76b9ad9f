#pragma once

// The page that turns between two neighbouring spreads. Turning back is the same picture in the reverse order.

#include <cstdint>

#include "jni/view/spread.h"

enum InterpolationMode { kTurnCurve = 1, kSmoothCurve = 2 };
// From 0 to 1, for t from 0 to 1. The curve of a turn jumps at 0.63.
float getInterpolation(float t, InterpolationMode mode);

constexpr uint32_t kTurnMilliseconds = 700;

// From 0, on the right, to 180, on the left.
void drawTurn(const Canvas& canvas, int32_t lowerPosition, int32_t upperPosition, float degrees);

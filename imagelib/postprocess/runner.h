#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// The planes and pitches of both sides as the caller gives them.
struct Planes {
    uint8_t* const* destination;
    const int32_t* destinationPitch;
    const uint8_t* const* source;
    const int32_t* sourcePitch;
};

// Runs a stage on the part of `area` that lies inside its frame, cut into the bands of the routine's contract.
void runStage(const Stage& stage, const Planes& planes, Rect area);

Rect intersect(const Rect& a, const Rect& b);
constexpr bool isEmpty(const Rect& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

}  // namespace postprocess

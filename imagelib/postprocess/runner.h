#pragma once

#include "imagelib/postprocess/stage_plan.h"
#include "platform/rect.h"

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

}  // namespace postprocess

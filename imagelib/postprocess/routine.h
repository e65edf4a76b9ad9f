#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// The one place that chooses who makes the bytes of a stage: a fixed routine, or the back end that builds its loop.
Result makeRoutine(const StagePlan& plan, Routine& routine);

// RGB to RGB and grey to grey store the same bytes in every walk: same positions, no chroma.
bool anyWalkDoes(const StagePlan& plan);

}  // namespace postprocess

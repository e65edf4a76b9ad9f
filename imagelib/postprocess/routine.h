#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// Loops are C++, and on 32-bit ARM generated code where that needs fewer instructions. Both store the same bytes; tests
// hold them side by side by choosing one for the handles that they create next.
enum class BackEnd : uint8_t { Fastest, Portable, Generated };
void chooseBackEnd(BackEnd backEnd);

// The one place that chooses who makes the bytes of a stage: a fixed routine, or the back end that builds its loop.
Result makeRoutine(const StagePlan& plan, Routine& routine);

// RGB to RGB and grey to grey store the same bytes in every walk: same positions, no chroma.
bool anyWalkDoes(const StagePlan& plan);

}  // namespace postprocess

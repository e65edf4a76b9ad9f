#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace arm {

// Whether all positions fit into 32 bits. C++ takes the others, such as resampled sources of 32,768 pixels a side.
bool canCompile(const postprocess::StagePlan& plan);

// The back end for 32-bit ARM: machine code for one plan, its tables behind it. Runs on every host; what it makes runs
// on ARM only. Answers kNoCodeMemory or kCodeNotRunnable where the system has no executable memory.
Result compile(const postprocess::StagePlan& plan, postprocess::Routine& routine);

}  // namespace arm

#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace arm {

// The back end for 32-bit ARM: machine code for one plan, its tables behind it. Runs on every host; what it makes runs
// on ARM only. Refuses sources of 32,768 pixels a side and more, whose positions leave 32 bits; answers kNoCodeMemory
// or kCodeNotRunnable where the system has no executable memory.
Result compile(const postprocess::StagePlan& plan, postprocess::Routine& routine);

}  // namespace arm

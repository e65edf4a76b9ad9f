#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// The back end in C++: one routine that follows the plan of every loop, on every processor.
Result select(const StagePlan& plan, Routine& routine);

}  // namespace postprocess::portable

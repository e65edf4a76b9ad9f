#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// The walk of the plan's loop. All other decisions have been made.
BlockWalk makeWalk(const StagePlan& plan);

}  // namespace postprocess

#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// Which loop makes the bytes, and in blocks of which kind. Each asks only for what the plan holds by then; `adjusted`
// says that brightness, contrast or saturation change.

// The StageMode that the caller wishes, or the nearest one that formats and geometry allow.
int chooseBlockMode(const StagePlan& plan, int wished, bool adjusted);
Loop chooseLoop(const StagePlan& plan, int blockMode, bool adjusted);
FixBody chooseBody(const StagePlan& plan, int blockMode);

}  // namespace postprocess

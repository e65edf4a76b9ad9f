#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// The part of the source that a part of the destination reads, within srcClip.
Rect sourceOf(const StagePlan& plan, const Rect& destination);
// The part of the destination that a part of the source covers, within the frame.
Rect destinationOf(const StagePlan& plan, const Rect& source);

}  // namespace postprocess

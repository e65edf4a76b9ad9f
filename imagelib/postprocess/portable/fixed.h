#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess {

// Routines for the conversions that previews and 16-bit screens need. Their sampling and dithering differ a little from
// the general walks. Both back ends use them as they are.
RoutineFn fixedRoutine(Loop loop);

}  // namespace postprocess

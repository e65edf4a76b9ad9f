#pragma once

#include <type_traits>

#include "imagelib/postprocess/stage_plan.h"
#include "platform/export.h"

namespace postprocess {

// Routines for the conversions that previews and 16-bit screens need. Their sampling and dithering differ a little from
// the general walks. Both back ends use them as they are.
RoutineFn fixedRoutine(Loop loop);

extern "C" {

// The size relation and the turn come from the stage, so the names of one line are one routine.
using FixedRoutine = std::remove_pointer_t<RoutineFn>;
ZEL_EXPORT FixedRoutine MC_YYUV_RGB565_NoResample;
ZEL_EXPORT FixedRoutine MC_I420_RGB565, MC_I420_RGB565_NoResample;
ZEL_EXPORT FixedRoutine MC_RGB888_RGB565__Dither4X4, MC_RGB888_RGB565__Dither4X4_NoResample;
ZEL_EXPORT FixedRoutine MC_I420_NV12_Resample, MC_I420_NV12_Resample_90, MC_I420_NV12_Resample_270,
    MC_I420_NV12_NoResample, MC_I420_NV12_NoResample_90, MC_I420_NV21_NoResampleRotate;
ZEL_EXPORT FixedRoutine MC_I420_Bilinear, MC_I420_Bilinear_90, MC_I420_Bilinear_270;

}  // extern "C"

}  // namespace postprocess

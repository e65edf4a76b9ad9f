#pragma once

// Small helpers that the document shares with the rooms above it. Any thread may call them.

#include <cstdint>

#include "document/util/image_info.h"
#include "document/util/paths.h"
#include "document/util/texts.h"

namespace ProjectEngine {

// They answer the new value.
int32_t UtilAtomicInc(int32_t* counter);
int32_t UtilAtomicDec(int32_t* counter);

// Trace hooks of other platforms. They write nothing.
inline void ZMTraceWin(const char*, ...) {}
inline void ZMTraceWinCE(const char*, ...) {}
inline void ZMTraceMetro(const char*, ...) {}

// The largest size of the source's shape inside the box, rounded, and at least 1 x 1. That is also the answer for a
// source without width or height.
void UtilGetFitinSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                      int32_t* fitHeight);
// A view of the source's first plane from (x, y) on, cut to the source.
Result UtilBitmapOffset(const MBITMAP* source, int32_t width, int32_t height, int32_t x, int32_t y, MBITMAP* view);

}  // namespace ProjectEngine

#pragma once

#include "platform/export.h"
#include "platform/types.h"

// For looking at pixels while debugging. The lines come as BMP has them: bottom line first, each a multiple of 4 bytes.
// Answers 1 when the file stands complete.
extern "C" ZEL_EXPORT int32_t MdUtilsSaveAsBmp(const char* path, const void* pixels, int32_t width, int32_t height,
                                               int32_t bitsPerPixel);

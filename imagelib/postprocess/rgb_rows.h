#pragma once

#include <cstdint>

#include "platform/export.h"

namespace postprocess {

// Rows of RGB pixels between 24 and 32 bits, for callers that copy many small rectangles and cannot make a handle for
// each. They store what a handle would. With `exchange`, red and blue change places; alpha is the fourth byte, 255 for
// pixels that come without one.
ZEL_EXPORT void widenRgb(uint8_t* to, const uint8_t* from, int64_t count, bool exchange);
ZEL_EXPORT void narrowRgb(uint8_t* to, const uint8_t* from, int64_t count, bool exchange);

}  // namespace postprocess

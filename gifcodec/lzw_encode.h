#pragma once

#include <cstdint>

#include "platform/platform.h"
#include "platform/result.h"

namespace gif {

// Packs the pixels of one frame, one byte each: the code size, the data in their blocks, and the block that ends them.
Result writeLzw(MStreamHandle stream, const uint8_t* pixels, ptrdiff_t pitch, int32_t width, int32_t height);

}  // namespace gif

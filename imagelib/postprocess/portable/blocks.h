#pragma once

#include "imagelib/postprocess/stage_plan.h"

namespace postprocess::portable {

// The routine of all walks in blocks. It goes by rows like the others, and settles inside each row of blocks whose
// chroma a pixel uses and which pixels store theirs.
void convertBlocks(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const* src, const Stage* stage);

}  // namespace postprocess::portable

#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "platform/types.h"

// Quarter turns of packed RGB as nothing but moved pixels, with the bytes that post-processing gives. The orientation
// is that of MPPParam::rotate. False when anything else than a quarter turn is asked for.
bool turnPacked(const MBITMAP& destination, const __tag_rect& to, const MBITMAP& source, const __tag_rect& from,
                uint32_t orientation);

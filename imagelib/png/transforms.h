#pragma once

#include "imagelib/png/png.h"

// Conversions of the row that was decoded last, in memory of its own: the decoder goes on undisturbed. Each answers 0,
// also when the row is not of a kind that it converts, and 0x8000 without a row or without memory; the row then stays
// as it was.

extern "C" {

// Samples of 16 bits keep their high byte.
ZEL_EXPORT uint32_t Zm_Png_16_To_8(ZMCPngHandle decoder);

}  // extern "C"

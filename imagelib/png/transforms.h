#pragma once

#include "imagelib/png/png.h"

// Conversions of the row that was decoded last, in memory of its own: the decoder goes on undisturbed. Each works on
// what the one before it left. They answer 0, also when the row is not of a kind that they convert, and 0x8000 without
// a row or without memory; the row then stays as it was.

extern "C" {

// Samples of 16 bits keep their high byte.
ZEL_EXPORT uint32_t Zm_Png_16_To_8(ZMCPngHandle decoder);
// Palette indices become red, green, blue, alpha.
ZEL_EXPORT uint32_t Zm_Png_Expand_Plte(ZMCPngHandle decoder);
// Grey of less than 8 bits gets 8. Where the file names a transparent colour, pixels get an alpha sample.
ZEL_EXPORT uint32_t Zm_Png_Expand(ZMCPngHandle decoder);
ZEL_EXPORT uint32_t Zm_Png_Rgb_Gray(ZMCPngHandle decoder);
ZEL_EXPORT uint32_t Zm_Png_Gray_Rgb(ZMCPngHandle decoder);
// Words of 16 bits: red, or blue, in the highest bits.
ZEL_EXPORT uint32_t Zm_Png_Rgb565(ZMCPngHandle decoder);
ZEL_EXPORT uint32_t Zm_Png_Bgr565(ZMCPngHandle decoder);
// Exchanges red and blue.
ZEL_EXPORT uint32_t Zm_Png_Bgr(ZMCPngHandle decoder);
// Grey and RGB pixels get a sample that carries nothing.
ZEL_EXPORT uint32_t Zm_Png_Filler(ZMCPngHandle decoder);
// Lets the background show through, and drops the alpha samples that are used up by it.
ZEL_EXPORT uint32_t Zm_Png_Bkgd(ZMCPngHandle decoder);

// These two work on a whole row of the caller's, which holds the samples as native lines have them and has room for
// what they become: the output order, or blue, green, red for palettes of 2, 16 and 256 colours.
ZEL_EXPORT uint32_t Zmc_FillRow(ZMCPngHandle decoder, uint8_t* row);
ZEL_EXPORT uint32_t Zmc_FillBuf(ZMCPngHandle decoder, uint8_t* row);

}  // extern "C"

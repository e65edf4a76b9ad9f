/*
 * Names the AVX2 and NEON tables of transforms, to be used only where their code is built, and the
 * small squares that the AVX2 table borrows.
 */
#pragma once

#include "imagelib/jpeg/dct/inverse.h"
#include "imagelib/pixels/wide_registers.h"

#if defined(__x86_64__)
#define ZEL_JPEG_AVX2 1
#endif

namespace jpeg {

extern const InverseDcts kAvx2InverseDcts;
extern const InverseDcts kNeonInverseDcts;
// AVX2 gains nothing for so small ones.
void inverseTo2x2(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last);
void inverseTo1x1(uint8_t* to, ptrdiff_t pitch, int16_t* block, const DequantTable& table, int last);

}  // namespace jpeg

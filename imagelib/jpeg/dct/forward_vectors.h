/*
 * Declares the vector forward transforms and defines the macro that builds the AVX2 one on x86-64.
 */
#pragma once

#include "imagelib/jpeg/dct/forward.h"
#include "imagelib/pixels/wide_registers.h"

#if defined(__x86_64__)
#define ZEL_JPEG_AVX2 1
#endif

namespace jpeg {

void forwardDctAvx2(int16_t to[2][64], const SampleBlock from[2]);
void forwardDctNeon(int16_t to[2][64], const SampleBlock from[2]);

}  // namespace jpeg

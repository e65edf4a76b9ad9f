#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Signed numbers with 15 fraction bits.

extern "C" {

ZEL_EXPORT int32_t ZDK_Multiply(int32_t a, int32_t b);
ZEL_EXPORT int32_t ZDK_Divide(int32_t a, int32_t b);  // 0x7fffffff for a divisor of 0
ZEL_EXPORT int32_t MdUtilsZDK_Multiply(int32_t a, int32_t b);
ZEL_EXPORT int32_t MdUtilsZDK_Divide(int32_t a, int32_t b);
// HALF the root of the 64-bit value; ZDK_LENTH, the length of a vector, is twice that and so always even.
ZEL_EXPORT int32_t ZDK_SQRT(uint32_t high, uint32_t low);
ZEL_EXPORT int32_t ZDK_LENTH(int32_t x, int32_t y);

}  // extern "C"

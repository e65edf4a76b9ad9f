#pragma once

#include <cstdint>

#include "platform/result.h"

// What the stages of a read cost, in units of their own. 3 for a colour id or scale that isn't in the tables.

Result MPD_GetPower_DecodeDCT(int32_t scale, int32_t width, int32_t height, double* cost);  // scale 1, 2, 4 or 8
Result MPD_GetPower_DCT2YUV(uint32_t colorId, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Resample_YUV_YUV(uint32_t destination, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Convert_YUV_YUV(uint32_t destination, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Resample_YUV_RGB(uint32_t source, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Convert_YUV_RGB(uint32_t source, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Resample_RGB_YUV(uint32_t destination, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Convert_RGB_YUV(uint32_t destination, int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Resample_RGB_RGB(int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Convert_RGB_RGB(int32_t width, int32_t height, double* cost);
Result MPD_GetPower_AlphaBlending(int32_t width, int32_t height, double* cost);
Result MPD_GetPower_Convert(uint32_t source, uint32_t destination, int32_t width, int32_t height, double* cost);

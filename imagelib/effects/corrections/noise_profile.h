#pragma once

#include "imagelib/effects/mip.h"
#include "platform/export.h"

// Measures noise for a handle with the denoise effect; of several such effects the first one counts. Pictures are
// 24-bit, 0x37000777, 0x37001777 or 16-bit 5-6-5. Not while the handle runs.

struct MIPNoiseBlock {
    int32_t top, left, bottom, right;
};
struct MIPDenoiseResult {
    int32_t noise[3], strength;
};
static_assert(sizeof(MIPDenoiseResult) == 16);

extern "C" {

// Where noise is measured best: the flattest part of the handle's picture that is neither dark nor burnt out, found on
// a preview of it.
ZEL_EXPORT Result GetDenoiseRt(MIPHandle handle, const MBITMAP* preview, __tag_rect* region);
// Measures that region, of at least 3 x 3 pixels, and sets noise and strength of the handle's record. The filter goes
// by them after a DenoiseUpdate, or in a new handle.
ZEL_EXPORT Result DenoiseAnalyse(MIPHandle handle, const MBITMAP* region, MIPDenoiseResult* result);
// Sets a new strength, and moves the noise levels by as much. Theirs in the result are not read.
ZEL_EXPORT Result DenoiseUpdate(MIPHandle handle, MIPDenoiseResult result);
// The flattest block of a picture. Bottom and right say how large it is to be. The names stand for 0x16000777,
// 0x16001777, 0x37000777, 0x37001777, 0x15000454 and 0x15001454.
ZEL_EXPORT Result NoiseProfileLocator_RGB(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                          MIPNoiseBlock* block);
ZEL_EXPORT Result NoiseProfileLocator_BGR(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                          MIPNoiseBlock* block);
ZEL_EXPORT Result NoiseProfileLocator_ARGB(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                           MIPNoiseBlock* block);
ZEL_EXPORT Result NoiseProfileLocator_BGRA(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                           MIPNoiseBlock* block);
ZEL_EXPORT Result NoiseProfileLocator_RGB16(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                            MIPNoiseBlock* block);
ZEL_EXPORT Result NoiseProfileLocator_BGR16(const uint8_t* plane, int32_t height, int32_t width, int32_t pitch,
                                            MIPNoiseBlock* block);

}  // extern "C"

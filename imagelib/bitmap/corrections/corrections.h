#pragma once

#include "imagelib/components/component.h"
#include "imagelib/pixels/mbitmap.h"

// Photo corrections in one call: a bitmap is measured, and what would improve it is done. The picture's own memory is
// not written, but source and destination may be the same.
//
// But for MdUtilFilter, a destination may have another colour id and size: it gets the corrected picture resampled.
// Amounts run from 0 to 100.

extern "C" {

// One effect with its record. Records of 0x1600, 0x4500, 0x4600, 0x4700 and 0x5500 are measured first, and come back as
// they were used; a level of 1 to 10 says how much of a measured brightness counts. Also effects that take no record
// want a pointer. Both bitmaps have one colour id and size.
ZEL_EXPORT Result MdUtilFilter(ZMCMHandle manager, const MBITMAP* source, uint32_t effectId, void* param,
                               uint32_t paramSize, MBITMAP* destination, int32_t level);

// For 0x16000777 and 0x15000454; 3 for all others.
ZEL_EXPORT Result MdUtilsAutoBrightnessFix(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                           int32_t level);
// Stretches each channel.
ZEL_EXPORT Result MdUtilsAutoEnhance(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination);
ZEL_EXPORT Result MdUtilsSharpen(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t amount);
// Brightens photos that have hardly any lights, and leaves all others alone.
ZEL_EXPORT Result Mdutils4DarkImage_AutoFix(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination);

// Sharpens the photo after it was given more contrast, or light if it is flat. The word is not read.
ZEL_EXPORT Result MdUtilsAdjustContrastSharpness(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                                 uint32_t word, uint32_t sharpness);
// Contrast is how many of the brightest pixels may burn out; sharpness brightens strong edges.
ZEL_EXPORT Result MdUtilsAdjustContrastSharpness2(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                                  uint32_t contrast, uint32_t sharpness);
// As the first one, but flat photos that have lights are only sharpened. For 24-bit and 16-bit 5-6-5 bitmaps of one
// colour id and size.
ZEL_EXPORT Result MdUtilsAdjustContrastSharpness3(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                                  uint32_t word, uint32_t sharpness);

// Loads and sharpens. The fast ones take the thumbnail where MdBitmapLoadFast does.
ZEL_EXPORT Result MdBitmapLoadSharpen(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                      uint32_t amount);
ZEL_EXPORT Result MdBitmapLoadFastSharpen(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                          MBITMAP* bitmap, uint32_t amount);
ZEL_EXPORT Result MdBitmapLoadFastSharpen2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                           uint32_t amount);

}  // extern "C"

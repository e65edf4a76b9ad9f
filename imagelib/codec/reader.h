#pragma once

#include "imagelib/components/component.h"
#include "imagelib/components/virtual_memory.h"
#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/sampling.h"

// The image data reader: rectangles of a JPEG or of a bitmap at any size, turned and mirrored, in any colour id. It
// keeps the pixels that it decoded last, which makes panning cheap.
//
//   MIDR_AttachDecoder, MIDR_BeginGetData, MIDR_GetData as often as needed, MIDR_EndGetData
//
// One thread at a time. Attaching anew drops all kept pixels.

using MIDRHandle = struct MIDRContext*;

inline constexpr uint32_t kReaderEvenSizes = 1;  // u32, kept and answered: odd sizes are turned as exactly as even ones
inline constexpr uint32_t kReaderCanvas = 2;     // __tag_rect around the picture, set only
inline constexpr uint32_t kReaderDataRegion = 3;  // __tag_rect: the part of the output that shows the source, read only

extern "C" {

// The first one makes a memory manager of its own. `reserved` is 0.
ZEL_EXPORT Result MIDR_Create(MMemContext context, ZMCMHandle manager, uint32_t reserved, MIDRHandle* reader);
ZEL_EXPORT Result MIDR_CreateEx(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t reserved,
                                MIDRHandle* reader);
ZEL_EXPORT Result MIDR_Destroy(MIDRHandle reader);

// Source and bitmap record stay the caller's and must outlive the reader's use. 3 for a decoder without regions.
ZEL_EXPORT Result MIDR_AttachDecoder(MIDRHandle reader, MComponentHandle decoder);
ZEL_EXPORT Result MIDR_AttachBitmap(MIDRHandle reader, const MBITMAP* bitmap);
ZEL_EXPORT Result MIDR_Detach(MIDRHandle reader);

// 0 decodes in bands of 16 lines, 1 each requested rectangle at once.
ZEL_EXPORT Result MIDR_SetPriority(MIDRHandle reader, uint32_t priority);
ZEL_EXPORT Result MIDR_GetPriority(MIDRHandle reader, uint32_t* priority);
ZEL_EXPORT Result MIDR_SetProp(MIDRHandle reader, uint32_t id, const void* value, int32_t size);
ZEL_EXPORT Result MIDR_GetProp(MIDRHandle reader, uint32_t id, void* value, int32_t size);
// The YUV standard of all conversions that are made through the reader's component manager.
ZEL_EXPORT Result MIDR_SetITURMask(MIDRHandle reader, uint32_t rangeBits);

// The source rectangle (null: all) as it looks at the output size, after rotation and flip.
ZEL_EXPORT Result MIDR_BeginGetData(MIDRHandle reader, const __tag_rect* source, int32_t rotation, int32_t flip,
                                    int32_t resample, int32_t outputWidth, int32_t outputHeight);
// A rectangle of the output (null: all) into the bitmap, whose first pixel is the rectangle's corner.
ZEL_EXPORT Result MIDR_GetData(MIDRHandle reader, const __tag_rect* output, const MBITMAP* bitmap);
ZEL_EXPORT Result MIDR_GetMemCost(MIDRHandle reader, const __tag_rect* output, uint32_t colorId, uint32_t* bytes);
ZEL_EXPORT Result MIDR_EndGetData(MIDRHandle reader);
// The flag changes nothing: every call gives its conversion back to the pool. Kept pixels stay until detach.
ZEL_EXPORT Result MIDR_EndGetDataEx(MIDRHandle reader, uint32_t keepConversion);

}  // extern "C"

#pragma once

#include "imagelib/components/component.h"
#include "imagelib/components/properties.h"

// Pixels out of a stream. Two kinds of handles do it:
//
// - A DECODE HANDLE (MIDec_*) speaks colour ids. It zooms, cuts, turns and converts JPEG pictures and bitmaps in memory
//   by itself, and wraps a codec handle for all other formats.
// - A CODEC HANDLE (MCodec_*) speaks the older colour numbers and drives one decoder component of any format.
//
// A handle belongs to one thread at a time. The stream stays the caller's and must outlive the handle.

using MCodecHandle = struct MCodecRecord*;
using MIDecHandle = struct MIDecRecord*;

extern "C" {

// File format 0 reads the header. `options` are for the external decoder; excluded ids are component ids that are not
// to be tried.
ZEL_EXPORT Result MIDec_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MIDecHandle* handle);
ZEL_EXPORT Result MIDec_CreateEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, uint32_t options,
                                 const uint32_t* excludedIds, int32_t excludedCount, MIDecHandle* handle);
ZEL_EXPORT Result MIDec_CreateWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path,
                                           uint32_t fileFormat, MIDecHandle* handle);
ZEL_EXPORT Result MIDec_CreateExWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path,
                                             uint32_t fileFormat, uint32_t options, const uint32_t* excludedIds,
                                             int32_t excludedCount, MIDecHandle* handle);
// Over a decoder that the caller has opened, and destroys himself afterwards.
ZEL_EXPORT Result MIDec_CreateWithCodec(ZMCMHandle manager, uint32_t fileFormat, MComponentHandle decoder,
                                        MIDecHandle* handle);
ZEL_EXPORT Result MIDec_Destroy(MIDecHandle handle);

// Set in this order: output size, rotation and flip, output region. A new output size resets the region.
ZEL_EXPORT Result MIDec_SetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MIDec_GetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size);
// The same for handles that wrap a codec handle; 5 for all others.
ZEL_EXPORT Result MIDec_Wrapper_SetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MIDec_Wrapper_GetProp(MIDecHandle handle, uint32_t id, void* value, int32_t size);

// One band of the output region, by its first line and count; planes address the band's first pixel. Formats that come
// line by line ignore the first line that is asked for, and report the one delivered.
ZEL_EXPORT Result MIDec_Scanlines(MIDecHandle handle, uint8_t* const* planes, const int32_t* pitches,
                                  int32_t* firstLine, int32_t* lineCount);

// Component id 0 chooses by the stream's header.
ZEL_EXPORT Result MCodec_DecodeCreate(ZMCMHandle manager, MStreamHandle stream, uint32_t componentId,
                                      MCodecHandle* handle);
ZEL_EXPORT Result MCodec_CreateDecoderEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                         uint32_t options, const uint32_t* excludedIds, int32_t excludedCount,
                                         MCodecHandle* handle);
ZEL_EXPORT Result MCodec_CreateDecoderExWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path,
                                                     uint32_t fileFormat, uint32_t options, const uint32_t* excludedIds,
                                                     int32_t excludedCount, MCodecHandle* handle);
// Completes the file of an encode handle; a failure to write it is the answer.
ZEL_EXPORT Result MCodec_Destroy(MCodecHandle handle);

// On a JPEG, kPropOutputRegion switches to exact windows of a zoomed picture. Set it first, then output size, resample
// mode and colour. kPropRegion leaves that mode again: there the region grows to whole MCUs, so read it back and make
// room for it.
ZEL_EXPORT Result MCodec_SetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MCodec_GetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size);
// The next lines, or the whole region of a region decoder. Both counts are outputs as well.
ZEL_EXPORT Result MCodec_DecodeScanlines(MCodecHandle handle, uint8_t* const* planes, const int32_t* pitches,
                                         int32_t* firstLine, int32_t* lineCount);
// A zoomed rectangle (null: all) in one call, zoom at most 1.
ZEL_EXPORT Result MCodec_DecodeData(MCodecHandle handle, double zoom, const __tag_rect* rect, uint8_t* pixels,
                                    int32_t pitch);

// The core of the codec handle, without zoomed windows.
ZEL_EXPORT Result MOld_SetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MOld_GetProp(MCodecHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MOld_DecodeScanlines(MCodecHandle handle, uint8_t* const* planes, const int32_t* pitches,
                                       int32_t* firstLine, int32_t* lineCount);
ZEL_EXPORT Result MOld_Destroy(MCodecHandle handle);

}  // extern "C"

#pragma once

#include "imagelib/codec/decode.h"

// Bands of lines into a file, from the top down. All bands of a JPEG but the last hold a multiple of 16 lines.
// The file is complete only when the handle was destroyed and that answered 0.

using MIEncHandle = struct MIEncRecord*;

extern "C" {

ZEL_EXPORT Result MIEnc_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, int32_t width,
                               int32_t height, uint32_t colorId, MIEncHandle* handle);
ZEL_EXPORT Result MIEnc_CreateEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, int32_t width,
                                 int32_t height, uint32_t colorId, MIEncHandle* handle);  // answers 3
// kPropColor tells the colour id of the bands.
ZEL_EXPORT Result MIEnc_SetProp(MIEncHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MIEnc_GetProp(MIEncHandle handle, uint32_t id, void* value, int32_t size);
ZEL_EXPORT Result MIEnc_Scanlines(MIEncHandle handle, const uint8_t* const* planes, const int32_t* pitches,
                                  int32_t* lineCount);
ZEL_EXPORT Result MIEnc_Destroy(MIEncHandle handle);

// The colour id of the record becomes the one that the encoder takes; kPropBandColor tells the bands' own. The handle
// may be set although the answer isn't 0: destroy whatever comes back.
ZEL_EXPORT Result MCodec_EncodeCreate(ZMCMHandle manager, MEncCreateInfo* info, uint32_t fileFormat,
                                      uint32_t componentId, MCodecHandle* handle);
ZEL_EXPORT Result MCodec_EncodeScanlines(MCodecHandle handle, const uint8_t* const* planes, const int32_t* pitches,
                                         int32_t* lineCount);
// The whole picture from one plane, in the encoder's own colour id.
ZEL_EXPORT Result MCodec_EncodeData(MCodecHandle handle, const uint8_t* pixels, int32_t pitch);
ZEL_EXPORT Result MOld_EncodeScanlines(MCodecHandle handle, const uint8_t* const* planes, const int32_t* pitches,
                                       int32_t* lineCount);

}  // extern "C"

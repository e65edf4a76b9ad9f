#pragma once

#include "imagelib/components/component.h"
#include "imagelib/pixels/mbitmap.h"

// Planning a conversion or an effect is expensive, so each component manager keeps 20 handles of each kind. Callers
// hold a wrapper while they use a handle, and may make and destroy one for every band: an equal request gets the same
// conversion again. More than 20 at a time work too.

struct MPPFormat;  // imagelib/postprocess/mpp.h
struct MPPParam;
using MPPHandle = struct MPPHandleRecord*;
struct MIPEffectList;  // imagelib/effects/mip.h
using MIPHandle = struct MIPContext*;

using MdPPWrapperHandle = struct MdPPWrapperRecord*;
using MdIPWrapperHandle = struct MdIPWrapperRecord*;

extern "C" {

// The records stay as they are. The conversion is always planned with kSinglePixels and cpuLevel 0, and pictures of
// 32-bit pixels that change their size are sampled nearest.
ZEL_EXPORT Result MdPPWrapperCreateEx(ZMCMHandle manager, MdPPWrapperHandle* wrapper, const MPPFormat* destination,
                                      const MPPFormat* source, const MPPParam* param, MPPHandle* handle);
// The same with alpha 255, and with the YUV standard that kSharedYuvRange asks for.
ZEL_EXPORT Result MdPPWrapperCreateEx_Plus(ZMCMHandle manager, MdPPWrapperHandle* wrapper, const MPPFormat* destination,
                                           const MPPFormat* source, const MPPParam* param, MPPHandle* handle);
// A reserved place for a handle that the caller makes himself.
ZEL_EXPORT Result MdPPWrapperCreate(ZMCMHandle manager, MdPPWrapperHandle* wrapper);
ZEL_EXPORT Result MdPPWrapperGetPPAddress(MdPPWrapperHandle wrapper, MPPHandle** place);
ZEL_EXPORT Result MdPPWrapperDestroy(MdPPWrapperHandle wrapper);

// Of the bitmaps, colour id and size are read.
ZEL_EXPORT Result MdIPWrapperCreateEX(ZMCMHandle manager, MdIPWrapperHandle* wrapper, const MBITMAP* destination,
                                      const MBITMAP* source, const MIPEffectList* effects, MIPHandle* handle);
// The source is merged with the second picture, under an optional mask.
ZEL_EXPORT Result MdIPMergeWrapperCreateEX(ZMCMHandle manager, MdIPWrapperHandle* wrapper, const MBITMAP* destination,
                                           const MBITMAP* source, const MBITMAP* second, const MBITMAP* mask,
                                           const MIPEffectList* effects, MIPHandle* handle);
ZEL_EXPORT Result MdIPWrapperDestroy(MdIPWrapperHandle wrapper);

}  // extern "C"

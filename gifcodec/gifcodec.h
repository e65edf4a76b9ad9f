#pragma once

#include "imagelib/components/component.h"

// The component that reads GIF files. The image library neither links nor registers it: a host that wants GIFs calls
// MGifCodec_Register once for each manager that it makes. A component belongs to one thread at a time.

extern "C" {

// Registers the component for GIF files. A second call changes nothing, and answers 0 as well.
ZEL_EXPORT Result MGifCodec_Register(ZMCMHandle manager);

// GIF87a and GIF89a. The first frame is selected from the start; kPropFrameIndex selects another one.
ZEL_EXPORT Result MDecoder_GIFCreate(ZMCMHandle manager, MComponentHandle* component);

}  // extern "C"

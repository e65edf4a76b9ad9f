#pragma once

#include "imagelib/components/component.h"

// The components that read and write GIF files. The image library neither links nor registers them: a host that wants
// GIFs calls MGifCodec_Register once for each manager that it makes. A component belongs to one thread at a time.

extern "C" {

// Registers both components. A second call changes nothing, and answers 0 as well.
ZEL_EXPORT Result MGifCodec_Register(ZMCMHandle manager);

// GIF87a and GIF89a. The first frame is selected from the start; kPropFrameIndex selects another one.
ZEL_EXPORT Result MDecoder_GIFCreate(ZMCMHandle manager, MComponentHandle* component);

// GIF89a, every frame with a palette of its own. A frame comes as lines of 24 bits, blue first, or as indices
// (kPropEncoderPalette, then kPropIndexPixels). kPropEncodeGifFrame and kPropFrameDelay hold for the next frame only;
// without the first one it covers the whole screen. The file is complete when the encoder is destroyed.
ZEL_EXPORT Result MEncoder_GIFCreate(ZMCMHandle manager, MComponentHandle* component);

}  // extern "C"

#pragma once

#include "imagelib/bitmap/mbitmap.h"
#include "platform/export.h"
#include "platform/result.h"

// Photo effects: a list of effects is prepared once for a pixel layout and a size, and then run on whole pictures or on
// bands of lines.

struct MIPEffect {
    uint32_t id;  // a multiple of 0x100
    void* param;  // the effect's own record
    uint32_t paramSize;
};

struct MIPEffectList {
    MIPEffect* effects;
    uint32_t count;
    uint32_t mode;  // 0; other values are for generated code
};

struct MIPPlanes {
    uint8_t* plane[3];
    int32_t pitch[3];
};

struct MIPMergeRect {
    int32_t left, top, right, bottom;  // of the destination; all zero is the whole
    int32_t pictureX, pictureY;        // where the second picture's first pixel lies in the destination
    int32_t maskX, maskY;
};

using MIPHandle = struct MIPContext*;

extern "C" {

// Of the bitmaps, colour id and size are read. Second picture and mask may be null.
ZEL_EXPORT uint32_t MIPCreate(const MBITMAP* destination, const MBITMAP* source, const MIPEffectList* effects,
                              MIPHandle* handle);
ZEL_EXPORT uint32_t MIPCreateMerge(const MBITMAP* destination, const MBITMAP* source, const MBITMAP* second,
                                   const MBITMAP* mask, const MIPEffectList* effects, MIPHandle* handle);
ZEL_EXPORT uint32_t MIPDestroy(MIPHandle handle);

// Planes address the rectangle's first pixel. The rectangle comes back as what was written: effects that look at
// neighbours hold lines back until the next band.
ZEL_EXPORT uint32_t MIPProcess(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source,
                               __tag_rect* rect);
// The mask may be null.
ZEL_EXPORT uint32_t MIPMerge(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source,
                             const MIPPlanes* second, const MIPPlanes* mask, const MIPMergeRect* rect);

}  // extern "C"

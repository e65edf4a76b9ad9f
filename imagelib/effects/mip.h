#pragma once

#include "imagelib/effects/colour/records.h"
#include "imagelib/effects/corrections/records.h"
#include "imagelib/effects/effect_ids.h"
#include "imagelib/effects/geometry/records.h"
#include "imagelib/effects/neighbour/records.h"
#include "imagelib/effects/styles/records.h"
#include "imagelib/pixels/mbitmap.h"
#include "platform/export.h"
#include "platform/result.h"

// Photo effects: a list of effects is prepared once for a pixel layout and a size, and then run on whole pictures or on
// bands of lines.
//
// YUV and grey samples are taken for full range, whatever the colour id says of them: 0 is black and 255 white, as JPEG
// has it. Photos are loaded like that as 0x50001811, 0x64001000 or 0x70001002. As 0x70000002 they come in studio range,
// and would get other tones than on 24 bits. These effects take 0x70001002 and refuse 0x50001811: BrightnessContrast,
// ChannelCurves, CurveBrightness, Fisheye, FourColorPoster, Kaleidoscope, Magnifier, NewEmboss, Nostalgic,
// PartialColor, Pop, Saturation, SingleColor, Sunny, Sunset.

struct MIPEffect {
    uint32_t id;  // one of effect_ids.h
    void* param;  // the effect's own record. It is read during creation only; merges write back their limited opacity
    uint32_t paramSize;
};

struct MIPEffectList {
    MIPEffect* effects;
    uint32_t count;
    uint32_t mode;  // 2 to 4: the processor multiplies 16-bit numbers faster. The picture is the same
};

struct MIPMergeParam {
    int32_t opacity;   // 1 to 100
    uint8_t color[4];  // for kEffectMergeColor. 24- and 32-bit pictures take the first three as they lie in memory, all
                       // others as red, green and blue
};
static_assert(sizeof(MIPMergeParam) == 8);

// Of semi-planar pictures the planes 1 and 2 are the first U and the first V byte.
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

// What a colour id says about its planes. Of semi-planar pictures the chroma planes count as wide as the luma plane.
struct MIPPixelInfo {
    uint32_t colorId;  // NV21 is 0x70020011 here
    uint32_t layoutKind;
    int32_t sampleBytes[3];
    int32_t horizontal[3], vertical[3];  // chroma factors
    int32_t planeCount;
    int32_t bitsPerPixel;
    int32_t componentSize[3], componentShift[3];  // bits of packed RGB, in the order in which the colour id names them
    uint32_t componentMask[3];
};
static_assert(sizeof(MIPPixelInfo) == 88);

// Rows of factors for three inputs and an addend, one row for each output.
using MIPMatrix = float[3][4];

extern "C" {

// --- Handles. One thread at a time; different handles don't know of each other.

// Of the bitmaps, colour id and size are read. Second picture and mask may be null. The handle is written on success
// only.
ZEL_EXPORT Result MIPCreate(const MBITMAP* destination, const MBITMAP* source, const MIPEffectList* effects,
                            MIPHandle* handle);
ZEL_EXPORT Result MIPCreateMerge(const MBITMAP* destination, const MBITMAP* source, const MBITMAP* second,
                                 const MBITMAP* mask, const MIPEffectList* effects, MIPHandle* handle);
ZEL_EXPORT Result MIPDestroy(MIPHandle handle);
ZEL_EXPORT Result MIPDestroyMerge(MIPHandle handle);
// Drops all that the handle holds. After that it can only be destroyed.
ZEL_EXPORT Result MIPFreeMemory(MIPHandle handle);

// --- Runs. Planes address the rectangle's first pixel, and destination and source may be the same. The rectangle comes
// back as what was written: effects that look at neighbours hold lines back until the next band, and what they give is
// written from the destination's first pixel on. It touches one more line of 4:2:0 chroma when it begins in an odd one.
// A band goes on where the last one ended when it begins in the next line and is as wide; any other begins a new
// picture.

ZEL_EXPORT Result MIPProcess(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source, __tag_rect* rect);
// The second picture's and the mask's planes address what lies under the rectangle's first pixel. A mask byte of 255
// keeps the source, 0 lets the second picture through. The mask may be null if the handle was made without one.
ZEL_EXPORT Result MIPMerge(MIPHandle handle, const MIPPlanes* destination, const MIPPlanes* source,
                           const MIPPlanes* second, const MIPPlanes* mask, MIPMergeRect* rect);

// The most lines that a band of so many lines can give: the last one also gives what was held back.
ZEL_EXPORT Result MIPGetMaxOutLine(MIPHandle handle, uint32_t inLines, uint32_t* outLines);
// An output rectangle of zeros is computed from the input, else the input from the output. Either is widened where the
// other one reaches the picture's border.
ZEL_EXPORT Result MIPCalcRect(MIPHandle handle, __tag_rect* output, __tag_rect* input);
// The next band begins a new picture, wherever it lies.
ZEL_EXPORT Result MIPCalcRectReset(MIPHandle handle);

// --- Questions

// 1: an effect works on the colour id's family; semi-planar pictures are never included.
ZEL_EXPORT int32_t MIPIsSupport(uint32_t colorId, uint32_t effectId);
// 1: the effect writes exactly the area that it reads.
ZEL_EXPORT uint32_t MIPIsSameInOutArea(uint32_t effectId);
// 1: both effects are one look-up, and cost no more than one.
ZEL_EXPORT uint32_t MIPIsSupEffMerge(uint32_t first, uint32_t next);
// 1: all effects of the list are look-ups, and there are two or more.
ZEL_EXPORT uint32_t MIPMergeable(uint32_t colorId, const MIPEffectList* effects);
// The label needs 9 bytes and stays as it is when there are fewer.
ZEL_EXPORT Result ImageProcessGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* label,
                                             uint32_t labelSize);

// --- Pixel layouts. 2: a colour id that no effect can handle.

ZEL_EXPORT Result mbf_GetPixInfo(uint32_t colorId, MIPPixelInfo* info);
// The steps of the above, for a record whose colour id is set.
ZEL_EXPORT Result mbf_GetPixFormat(MIPPixelInfo* info);
ZEL_EXPORT Result mbf_GetRGBPixelInfo(MIPPixelInfo* info);
ZEL_EXPORT Result mbf_GetYUVPixelInfo(MIPPixelInfo* info);
ZEL_EXPORT int32_t mbf_GetMaskSize(uint32_t mask);
ZEL_EXPORT int32_t mbf_GetMaskPos(uint32_t mask);
// The matrices from and to RGB that fit the record's colour id; full-range BT.601 when the answer is not 0.
ZEL_EXPORT Result mbf_GetMatrix(const MIPMatrix** forward, const MIPMatrix** inverse, const MIPPixelInfo* info);

// Full range is YCbCr, studio range YUV.
ZEL_EXPORT extern const MIPMatrix MIP_RGB2YCbCr601, MIP_YCbCr6012RGB, MIP_RGB2YUV601, MIP_YUV6012RGB;
ZEL_EXPORT extern const MIPMatrix MIP_RGB2YCbCr709, MIP_YCbCr7092RGB, MIP_RGB2YUV709, MIP_YUV7092RGB;
ZEL_EXPORT extern const MIPMatrix MIP_StdMATRIX;

}  // extern "C"

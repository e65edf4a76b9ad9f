#pragma once

#include "imagelib/pixels/sampling.h"
#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Post-processing: a rectangle of one picture becomes a rectangle of another, with colour conversion, resampling,
// quarter turns, mirroring, cropping and picture adjustment. A handle is planned once for a pair of formats and sizes
// and then run on any number of rectangles.
//
// In every call the destination comes first.

// One side of a conversion.
struct MPPFormat {
    uint32_t colorId;  // one of imagelib/pixels/color_id.h
    int32_t width;
    int32_t height;
    // Blue, green, red and a spare byte for each of the 2, 16 or 256 indices; read for palette ids only.
    const void* palette;
};
static_assert(sizeof(MPPFormat) == (sizeof(void*) == 8 ? 24 : 16));

// How a handle goes through a picture.
enum StageMode : int32_t {
    kSinglePixels = 1,
    // In blocks where the formats allow it.
    kSmallBlocks = 2,
    kLargeBlocks = 3,
    kBilinearBlocks = 4,
    kBlocksAndRim = 256,  // blocks inside and single pixels around them
};

// How the source lies in the destination: its axes are exchanged first, then x and y are mirrored. Turns are clockwise.
enum MPPTurn : uint32_t {
    kUpright = 0,
    kExchangeAxes = 1,
    kMirrorX = 2,
    kMirrorY = 4,
    kTurnBy90 = kExchangeAxes | kMirrorX,
    kTurnBy180 = kMirrorX | kMirrorY,
    kTurnBy270 = kExchangeAxes | kMirrorY,
};

// All zero converts the whole source as it is, sampling nearest; set `alpha` to 255 when the destination has one.
struct MPPParam {
    int32_t resample;  // kResampleNearest or kResampleBilinear
    uint32_t rotate;   // an MPPTurn
    int32_t cpuLevel;  // 0; 2, 3 and 4 are levels of ARM instructions, 5 aligns the inner part of kBlocksAndRim exactly
    int32_t stageMode;   // a StageMode
    uint32_t fitFlags;   // 1 keeps the ratio with borders left unwritten, 2 keeps it by cropping the source
    int32_t dither;      // 1 dithers into 16-bit RGB
    int32_t brightness;  // these three from -128 to 128, 0 changes nothing; they act on YUV and grey sources
    int32_t contrast;
    int32_t saturation;
    int32_t srcOrgX;  // coordinates of the top left pixel of the source and of the destination
    int32_t srcOrgY;
    int32_t dstOrgX;
    int32_t dstOrgY;
    __tag_rect srcClip;  // the part of the source that may be read; all zero is the whole
    uint32_t alpha;      // what pixels without alpha get, 0 to 255
};
static_assert(sizeof(MPPParam) == 72);

using MPPHandle = struct MPPHandleRecord*;

extern "C" {

// Answers 0 and a handle, or null and 2 (a null argument, a size below 1, an empty srcClip, a palette id without a
// palette), 3 (a colour id that this side cannot have), 4 (no memory), 0xFFFFFFFF or 0xFFFFFFFE (on ARM: no executable
// memory). The records are only read, and need not outlive the call.
ZEL_EXPORT Result MPPCreate(const MPPFormat* destination, const MPPFormat* source, const MPPParam* param,
                            MPPHandle* handle);
ZEL_EXPORT void MPPDestroy(MPPHandle handle);

// Writes `area` of the destination, or all of it when `area` is null; what lies outside the destination is left out.
// Plane pointers address pixel (0, 0) of their picture's coordinates, which may lie outside the memory that is there:
// MPPAlign says which part of the source a part of the destination reads. Threads may run the same handle at the same
// time. Answers 0, or 2 when an argument or a plane that the colour id needs is null.
ZEL_EXPORT Result MPProcess(MPPHandle handle, uint8_t* const destination[3], const __tag_rect* area,
                            const int32_t destinationPitch[3], const uint8_t* const source[3],
                            const int32_t sourcePitch[3]);

// The same, with destination planes that address the pixel `at`.
ZEL_EXPORT Result MPProcessEx(MPPHandle handle, uint8_t* const destination[3], const __tag_point* at,
                              const __tag_rect* area, const int32_t destinationPitch[3], const uint8_t* const source[3],
                              const int32_t sourcePitch[3]);

// One rectangle is all zero and is computed from the other: the part of the source that a part of the destination
// reads, or the part of the destination that a part of the source covers. Answers 2 when both are given.
ZEL_EXPORT Result MPPAlign(MPPHandle handle, __tag_rect* destination, __tag_rect* source);

// Version 1.0.8, and its label when `label` has room for more than 8 bytes.
ZEL_EXPORT Result PostProcessGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* label,
                                            uint32_t labelSize);

}  // extern "C"

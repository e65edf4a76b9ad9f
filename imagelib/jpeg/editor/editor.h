#pragma once

#include "imagelib/jpeg/types.h"
#include "platform/result.h"
#include "platform/types.h"

// Turns, mirrors and crops JPEG files without loss: a decoder and an encoder with the same tables, and between them
// pieces of the picture as coefficients, or as samples. Results are the library's. One thread at a time.

using JpgEditorHandle = struct JpgEditor*;

struct JpgEditorParam {
    MStreamHandle input;
    uint32_t readBufferSize;
    uint32_t indexInterval;  // of the decoder
    MStreamHandle output;
    uint32_t writeBufferSize;
};

enum class JpgEditorKind : uint32_t { kCoefficients = 1, kSamples = 2 };

// A piece of the picture: MCUs in rows, or planes that hold whole MCUs. Coefficients use the first pitch, which is the
// bytes of one MCU row, and the first plane.
struct JpgEditorData {
    JpgEditorKind kind;
    int32_t width, height;  // in pixels
    int32_t pitches[3];
    uint8_t* planes[3];
    uint32_t sizes[3];  // told by the info functions, never read
};

// G: can be got, S: can be set.
using JpgEditorProperty = uint32_t;

inline constexpr JpgEditorProperty kJpgEditorSourceSize = 0x1001;      // G JpgSize
inline constexpr JpgEditorProperty kJpgEditorMcuSize = 0x1008;         // G JpgSize in pixels
inline constexpr JpgEditorProperty kJpgEditorSourceSampling = 0x100A;  // G JpgSampling
inline constexpr JpgEditorProperty kJpgEditorRgb = 0x100F;             // G uint32_t: 1 when there is no YCbCr
inline constexpr JpgEditorProperty kJpgEditorQuality = 0x1013;         // G int32_t
// G void*, the address of the decoder's MCU index; into four bytes, 1 when there is one. S JpgIndexInfo
inline constexpr JpgEditorProperty kJpgEditorIndex = 0x1014;
inline constexpr JpgEditorProperty kJpgEditorWrittenIndex = 0x1016;      // there is none
inline constexpr JpgEditorProperty kJpgEditorIndexSize = 0x1017;         // G uint32_t
inline constexpr JpgEditorProperty kJpgEditorBuildIndex = 0x1018;        // G any: reads the photo once
inline constexpr JpgEditorProperty kJpgEditorWrittenIndexSize = 0x1019;  // G uint32_t: 0
inline constexpr JpgEditorProperty kJpgEditorKeepStripState = 0x1019;    // S uint32_t: the file can be joined
inline constexpr JpgEditorProperty kJpgEditorInput = 0x1603;             // S MStreamHandle with the same bytes
inline constexpr JpgEditorProperty kJpgEditorReserved = 0x2001;          // S uint32_t: kept and not used
inline constexpr JpgEditorProperty kJpgEditorUserHeader = 0x2002;  // S bytes in place of the JFIF segment, NOT copied
inline constexpr JpgEditorProperty kJpgEditorOutputSize = 0x2007;  // GS JpgSize
inline constexpr JpgEditorProperty kJpgEditorOutputSampling =
    0x2009;                                                       // GS JpgSampling, for pictures written as samples
inline constexpr JpgEditorProperty kJpgEditorTransform = 0x3001;  // S uint32_t: an MTransform
// S __tag_rect in pixels. Grows to whole MCUs, also in the caller's memory.
inline constexpr JpgEditorProperty kJpgEditorReadRegion = 0x3002;

Result jpgSHEditorCreate(JpgEditorHandle* editor, const JpgEditorParam* param);
// The file is complete only when this answers 0; the editor is gone in any case.
Result jpgSHEditorDestroy(JpgEditorHandle editor);
Result jpgSHEditorGetProp(JpgEditorHandle editor, JpgEditorProperty id, void* value, uint32_t size);
Result jpgSHEditorSetProp(JpgEditorHandle editor, JpgEditorProperty id, void* value, uint32_t size);

// Sizes and pitches of a region of the source, for the record's kind.
Result jpgSHEditorGetDataInfo(JpgEditorHandle editor, const __tag_rect* region, JpgEditorData* info);
// The same for samples that will be written.
Result jpgSHEditorGetWriteDataInfo(JpgEditorHandle editor, const __tag_rect* region, JpgEditorData* info);
Result jpgSHEditorReadData(JpgEditorHandle editor, const __tag_rect* region, JpgEditorData* data);
// By the transform that was set. The destination has its own pitch, and room for all that the source holds.
Result jpgSHEditorRotateDCTData(JpgEditorHandle editor, const JpgEditorData* source, JpgEditorData* destination);
// The next MCU rows of the output.
Result jpgSHEditorWriteData(JpgEditorHandle editor, const JpgEditorData* data);

// These do nothing: the work is done piece by piece.
inline Result jpgSHEditorRotate(JpgEditorHandle) { return kOk; }
inline Result jpgSHEditorCrop(JpgEditorHandle) { return kOk; }
inline Result jpgSHEditorGetReadDataInfo(JpgEditorHandle) { return kOk; }

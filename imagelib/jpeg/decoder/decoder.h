#pragma once

#include "imagelib/jpeg/types.h"
#include "platform/export.h"

// The decoder core: baseline, extended sequential and progressive Huffman photos with 1 to 3 components of 8 bits, as
// planar samples of the full size, a half, a quarter or an eighth of it, from top to bottom or at any MCU.
// One thread at a time for each decoder.

using JpgDecoderHandle = struct JpgDecoder*;

struct JpgDecParam {
    MStreamHandle stream;  // read from its current position; it stays the caller's
    // One index entry for so many MCUs of a row, recorded while decoding; 0 for no index. Creation sets it to 0 when
    // the photo has several scans, which need none.
    uint32_t indexInterval;
    uint32_t bufferSize;  // of the entropy data held at once; 0: 4096
    uint32_t reserved[2];
    void* allocatorUser;
    JpgAllocProc allocate;  // null: the platform's
    JpgFreeProc release;
    JpgStreamProc streamAccess;  // null: the platform's
};

// G: can be got, S: can be set. The value's size must be that of the type.
using JpgDecProperty = uint32_t;

inline constexpr JpgDecProperty kJpgDecSize = 0x1001;         // G JpgSize
inline constexpr JpgDecProperty kJpgDecPrecision = 0x1002;    // G uint32_t
inline constexpr JpgDecProperty kJpgDecScale = 0x1003;        // GS uint32_t: 1, 2, 4 or 8 is the divisor of the size
inline constexpr JpgDecProperty kJpgDecComponents = 0x1004;   // G uint32_t
inline constexpr JpgDecProperty kJpgDecProgress = 0x1005;     // S JpgProgress
inline constexpr JpgDecProperty kJpgDecScaledSize = 0x1006;   // G JpgSize, rounded DOWN; the output is rounded up
inline constexpr JpgDecProperty kJpgDecMcuCount = 0x1007;     // G JpgSize: MCUs in a row, MCU rows
inline constexpr JpgDecProperty kJpgDecMcuSize = 0x1008;      // G JpgSize in pixels
inline constexpr JpgDecProperty kJpgDecMcuBlocks = 0x1009;    // G uint32_t
inline constexpr JpgDecProperty kJpgDecSampling = 0x100A;     // G JpgSampling
inline constexpr JpgDecProperty kJpgDecChromaRatio = 0x100B;  // G JpgSize: luminance samples for a chrominance sample
inline constexpr JpgDecProperty kJpgDecBuildIndex = 0x100D;   // G any: reads the photo once to complete its index
inline constexpr JpgDecProperty kJpgDecScanType = 0x100E;     // G uint32_t: 0 one scan, 1 progressive, 2 several scans
inline constexpr JpgDecProperty kJpgDecRgb = 0x100F;          // G uint32_t: 1 when the components are R, G and B
inline constexpr JpgDecProperty kJpgDecIndex = 0x1010;        // GS JpgIndexInfo; the decoder keeps the block it answers
inline constexpr JpgDecProperty kJpgDecStream = 0x1011;       // S MStreamHandle with the same bytes
inline constexpr JpgDecProperty kJpgDecIndexMemory = 0x1012;  // S uint32_t: makes the finest index of so many bytes
// S uint32_t: 1 reduces the colours of 4:2:0 and 4:2:2, which the file has halved, once less: planes of one size.
inline constexpr JpgDecProperty kJpgDecKeepChroma = 0x1013;

extern "C" {

// Reads the photo up to its samples. A failure leaves null in the handle.
ZEL_EXPORT JpgResult zjlJpgDecoderCreate(JpgDecoderHandle* decoder, JpgDecParam* param);
ZEL_EXPORT JpgResult zjlJpgDecoderDestroy(JpgDecoderHandle decoder);
// Ids that a direction does not serve answer 0 and do nothing.
ZEL_EXPORT JpgResult zjlJpgDecoderGetProp(JpgDecoderHandle decoder, JpgDecProperty id, void* value, uint32_t size);
ZEL_EXPORT JpgResult zjlJpgDecoderSetProp(JpgDecoderHandle decoder, JpgDecProperty id, const void* value,
                                          uint32_t size);

// The next lines, counted at full size, into the top of the planes. Whole MCU rows are written: ask for multiples of
// the MCU height except at the end. The count comes back clipped to the lines left.
ZEL_EXPORT JpgResult zjlJpgDecoderScanlines(JpgDecoderHandle decoder, uint8_t* const planes[3],
                                            const int32_t pitches[3], int32_t* firstLine, int32_t* lineCount);
// The same from another stream, whose photo has the same size and layout and may leave out its tables.
ZEL_EXPORT JpgResult zjlJpgDecoderDefaultScanlines(JpgDecoderHandle decoder, uint8_t* const planes[3],
                                                   const int32_t pitches[3], int32_t* firstLine, int32_t* lineCount,
                                                   MStreamHandle stream);
// MCUs from any place on. The first one lands at the top left of the planes, and so does each further row's first.
ZEL_EXPORT JpgResult zjlJpgDecoderReadMCUs(JpgDecoderHandle decoder, JpgMcuRequest* request);

}  // extern "C"

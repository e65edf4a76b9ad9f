#pragma once

#include "imagelib/jpeg/types.h"
#include "platform/export.h"

// The encoder core: writes baseline JPEG files from bands of lines, from coefficients or from an open decoder.
// One thread at a time for each encoder.

using JpgEncoderHandle = struct JpgEncState*;

// How the lines lie in memory.
using JpgEncColourFormat = uint32_t;

inline constexpr JpgEncColourFormat kJpgEncGrey = 0;
inline constexpr JpgEncColourFormat kJpgEncPlanar420 = 1;
inline constexpr JpgEncColourFormat kJpgEncPlanar422 = 2;
inline constexpr JpgEncColourFormat kJpgEncPlanar440 = 3;
inline constexpr JpgEncColourFormat kJpgEncPlanar444 = 4;
inline constexpr JpgEncColourFormat kJpgEncPlanarRgb = 5;
inline constexpr JpgEncColourFormat kJpgEncCoefficients = 6;
inline constexpr JpgEncColourFormat kJpgEncYCbYCr = 7;  // 7 to 10: packed pairs of pixels
inline constexpr JpgEncColourFormat kJpgEncCbYCrY = 8;
inline constexpr JpgEncColourFormat kJpgEncYCrYCb = 9;
inline constexpr JpgEncColourFormat kJpgEncCrYCbY = 10;
inline constexpr JpgEncColourFormat kJpgEncYThenCbLine =
    11;  // 11 to 14: one chrominance byte a pixel, its kind changes
inline constexpr JpgEncColourFormat kJpgEncYThenCrLine = 12;  // with the line; named after the even lines
inline constexpr JpgEncColourFormat kJpgEncCbThenYLine = 13;
inline constexpr JpgEncColourFormat kJpgEncCrThenYLine = 14;
inline constexpr JpgEncColourFormat kJpgEncPackedYCbCr = 15;
inline constexpr JpgEncColourFormat kJpgEncPackedRgb = 16;
inline constexpr JpgEncColourFormat kJpgEncDecoderStream = 17;
inline constexpr JpgEncColourFormat kJpgEncOtherLayout = 18;  // 18 to 20 are refused
inline constexpr JpgEncColourFormat kJpgEncSemiPlanar420 = 21;
inline constexpr JpgEncColourFormat kJpgEncSemiPlanar420Swapped = 22;
inline constexpr JpgEncColourFormat kJpgEncRgb565 = 23;

struct JpgEncCreateParam {
    MStreamHandle stream;
    int32_t width;
    int32_t height;       // 0 or less: it grows with the bands, and the header is mended at the end
    uint32_t bufferSize;  // 0: 4096
    JpgEncColourFormat format;
    JpgSampling sampling;  // for formats that leave it open
    uint32_t writeHeaderNow;
    void* allocatorUser;
    JpgAllocProc allocate;  // null: the platform's
    JpgFreeProc release;
    JpgStreamProc streamAccess;  // null: the platform's
};

// Runs of MCUs: what a decoder's request gave goes to the encoder as it is.
using JpgEncWriteParam = JpgMcuRequest;

// Which Huffman tables a new encoder takes.
inline constexpr uint32_t kJpgHuffmanStandard = 0;
inline constexpr uint32_t kJpgHuffmanFromSource = 1;
inline constexpr uint32_t kJpgHuffmanReduced = 2;

// G: can be got, S: can be set.
using JpgEncProperty = uint32_t;

inline constexpr JpgEncProperty kJpgEncQuality = 0x2001;          // GS int32_t, 0 to 100
inline constexpr JpgEncProperty kJpgEncUserHeader = 0x2002;       // S bytes in place of the JFIF segment, NOT copied
inline constexpr JpgEncProperty kJpgEncProgress = 0x2003;         // S JpgProgress
inline constexpr JpgEncProperty kJpgEncPreviewScale = 0x2004;     // S uint32_t: 1, 2, 4, 8, or 0 for none
inline constexpr JpgEncProperty kJpgEncPreviewSize = 0x2005;      // G JpgSize
inline constexpr JpgEncProperty kJpgEncPreviewPlanes = 0x2006;    // S JpgPlaneSet
inline constexpr JpgEncProperty kJpgEncSize = 0x2007;             // S JpgSize
inline constexpr JpgEncProperty kJpgEncRestartInterval = 0x2008;  // S uint32_t
inline constexpr JpgEncProperty kJpgEncSampling = 0x2009;         // S JpgSampling
inline constexpr JpgEncProperty kJpgEncBufferSize = 0x200A;       // S int32_t
inline constexpr JpgEncProperty kJpgEncRotation = 0x200B;         // S uint32_t: 0, 90, 180 or 270
inline constexpr JpgEncProperty kJpgEncQualityMode = 0x200C;      // GS uint32_t: 0 or 1
inline constexpr JpgEncProperty kJpgEncIndexInterval = 0x200D;    // S uint32_t
inline constexpr JpgEncProperty kJpgEncIndex = 0x200E;            // G JpgIndexInfo
inline constexpr JpgEncProperty kJpgEncIndexMemory = 0x200F;      // S uint32_t
inline constexpr JpgEncProperty kJpgEncKeepStripState = 0x2010;   // S uint32_t: the file can be joined with others
inline constexpr JpgEncProperty kJpgEncPatchSize = 0x2011;        // S JpgSize, into the header already written
inline constexpr JpgEncProperty kJpgEncFinish = 0x2012;           // G uint32_t: ends the file, answers its size

extern "C" {

ZEL_EXPORT JpgResult zjlJpgEncoderCreate(JpgEncoderHandle* encoder, const JpgEncCreateParam* param);
// With the decoder's size, layout and quantisation.
ZEL_EXPORT JpgResult zjlJpgEncoderCreateFromDecoder(JpgEncoderHandle* encoder, struct JpgDecoder* decoder,
                                                    MStreamHandle stream, uint32_t huffmanMode);
ZEL_EXPORT JpgResult zjlJpgEncoderCreateFromEncoder(JpgEncoderHandle* encoder, JpgEncoderHandle source,
                                                    MStreamHandle stream, uint32_t huffmanMode);
// Ends the file. A failure says that its last bytes were lost; the encoder is gone in any case.
ZEL_EXPORT JpgResult zjlJpgEncoderDestroy(JpgEncoderHandle encoder);
ZEL_EXPORT JpgResult zjlJpgEncoderGetProp(JpgEncoderHandle encoder, JpgEncProperty id, void* value, uint32_t size);
ZEL_EXPORT JpgResult zjlJpgEncoderSetProp(JpgEncoderHandle encoder, JpgEncProperty id, const void* value,
                                          uint32_t size);

// The next band: all but the last hold a multiple of the MCU height.
ZEL_EXPORT JpgResult zjlJpgEncoderScanlines(JpgEncoderHandle encoder, uint8_t* const planes[3],
                                            const int32_t pitches[3], const int32_t* firstLine,
                                            const int32_t* lineCount);
// A whole image into another stream.
ZEL_EXPORT JpgResult zjlJpgEncoderDefaultScanlines(JpgEncoderHandle encoder, uint8_t* const planes[3],
                                                   const int32_t pitches[3], const int32_t* firstLine,
                                                   const int32_t* lineCount, MStreamHandle stream);
ZEL_EXPORT JpgResult zjlJpgEncoderWriteMCUs(JpgEncoderHandle encoder, JpgEncWriteParam* run);

// Joins the second file's lines to the first's. Both keep their strip states. On failure the first stays as it was;
// with kJpgNoMemory a larger buffer helps.
ZEL_EXPORT JpgResult zjlJpgEncoderAttachStream(void* first, uint32_t* firstLength, uint32_t keepStripState,
                                               const void* second, uint32_t secondLength, uint32_t firstCapacity);

// The same into an open encoder. The strip state of the second file begins at that byte.
ZEL_EXPORT JpgResult zjlJpgEncoderAttachStreamInternal(JpgEncoderHandle encoder, const void* second,
                                                       uint32_t stateOffset);

ZEL_EXPORT JpgResult zjlJpgGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                                          uint32_t textSize);

}  // extern "C"

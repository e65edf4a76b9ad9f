#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/types.h"

// What decoder, encoder, editor and their callers share.

// The codec's own result codes. imagelib/codec turns them into the library's (platform/result.h).
using JpgResult = uint32_t;

inline constexpr JpgResult kJpgOk = 0;
inline constexpr JpgResult kJpgBadArgument = 0x8001;
inline constexpr JpgResult kJpgNoMemory = 0x8002;
inline constexpr JpgResult kJpgBadEntropyData = 0x8004;  // read: the data ran out; written: a coefficient is too large
inline constexpr JpgResult kJpgUnsupported = 0x8008;
inline constexpr JpgResult kJpgBadData = 0x8010;  // malformed or cut off, or a stream that does not seek
inline constexpr JpgResult kJpgShortWrite = 0x8020;
inline constexpr JpgResult kJpgNotReady = 0x8040;  // no complete MCU index
inline constexpr JpgResult kJpgStopped = 0x8FFF;   // by the progress callback

// Luminance samples for each chrominance sample.
using JpgSampling = uint32_t;

inline constexpr JpgSampling kJpg420 = 0;
inline constexpr JpgSampling kJpg422 = 1;  // halved horizontally
inline constexpr JpgSampling kJpg440 = 2;  // halved vertically
inline constexpr JpgSampling kJpg444 = 3;
inline constexpr JpgSampling kJpgGrey = 4;
inline constexpr JpgSampling kJpgOtherSampling = 5;  // a factor of 3 or 4

// Percent is 0 to 100. A non-zero answer stops the work.
using JpgProgressProc = int32_t (*)(int32_t percent, void* user);

// The first 18 blocks of a codec come from here, while it answers any; the platform gives the others.
using JpgAllocProc = void* (*)(size_t bytes, void* user);
using JpgFreeProc = void (*)(void* block, void* user);

// Takes the place of every stream call. It answers what MStreamRead, MStreamWrite, MStreamFlush, MStreamSeek and
// MStreamTell would.
using JpgStreamProc = uint32_t (*)(uint32_t operation, MStreamHandle stream, void* argument);

inline constexpr uint32_t kJpgStreamRead = 0;   // JpgStreamBytes
inline constexpr uint32_t kJpgStreamWrite = 1;  // JpgStreamBytes
inline constexpr uint32_t kJpgStreamFlush = 2;  // null
inline constexpr uint32_t kJpgStreamSeek = 3;   // JpgStreamPlace
inline constexpr uint32_t kJpgStreamTell = 4;   // null

struct JpgStreamBytes {
    void* buffer;
    uint32_t count;
};

struct JpgStreamPlace {
    uint32_t origin;  // as MStreamSeek: 0 start, 1 end, 2 current position
    int32_t offset;
};

// --- Property values

struct JpgProgress {
    JpgProgressProc callback;
    void* user;
};

// An MCU index: a block of bytes that callers keep beside the photo and hand to a later decoder.
struct JpgIndexInfo {
    uint32_t size;
    void* data;
};

struct JpgSize {
    int32_t width, height;
    friend bool operator==(const JpgSize&, const JpgSize&) = default;
};

// Three planes and their pitches in bytes: Y, Cb, Cr, or R, G, B, or grey in the first.
struct JpgPlaneSet {
    uint8_t** planes;
    int32_t* pitches;
};

// --- MCUs read from a decoder, or written to an encoder

using JpgMcuKind = uint32_t;

inline constexpr JpgMcuKind kJpgMcuStream = 0;  // the decoder itself, standing at the MCU
inline constexpr JpgMcuKind kJpgMcuCoefficients = 1;
inline constexpr JpgMcuKind kJpgMcuSamples = 2;
inline constexpr JpgMcuKind kJpgMcuRgb = 3;  // written only

// A run of MCUs in row order. Coefficients lie MCU after MCU in the first plane, each MCU as its blocks of 64 signed
// 16-bit values in natural order, component by component; their pitch counts values and not bytes.
struct JpgMcuRequest {
    JpgMcuKind kind;
    int32_t count;  // counted down to 0 by the decoder
    int32_t column, row;
    union {
        JpgPlaneSet* planes;
        struct JpgDecoder* decoder;  // kind 0: written by the decoder, read by the encoder
    };
};

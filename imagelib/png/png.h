#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Reads PNG pictures (ISO/IEC 15948) line by line, in memory that does not grow with their height. The component behind
// MDecoder_PNGCreate2 speaks to the codec framework; it stands on the functions below.
//
// One decoder belongs to one thread at a time; different decoders share nothing.

namespace png {

struct Decoder;

// Sample values of one colour. Grey pictures use the last one.
struct Samples {
    uint16_t red, green, blue, grey;
    friend bool operator==(const Samples&, const Samples&) = default;
};
static_assert(sizeof(Samples) == 8);

// What lies behind transparent pixels, as 8-bit samples.
struct Background {
    uint8_t index;  // as the file named it; the colour follows from the samples alone
    Samples color;
};
static_assert(sizeof(Background) == 10);

// What ZMC_PNG_DecoderGetProp and ZMC_PNG_DecoderSetProp take. Values have 32 bits unless a comment says otherwise.
enum Property : uint32_t {
    kBackground = 1,       // Background; can be set
    kHasTransparency = 2,  // a colour or palette entries are transparent, or there is an alpha channel
    kGamma = 4,            // 100000 is 1.0, and 0 is unknown; can be set
    kSourceWidth = 8,
    kSourceHeight = 16,
    kOutputWidth = 32,    // can be set. What doesn't reduce becomes the source's size and is written back
    kOutputHeight = 64,   // likewise
    kBitsPerPixel = 128,  // of the lines in the native order
    kBitDepth = 256,
    kErrorCode = 512,              // Error
    kHorizontalResolution = 1024,  // pixels per metre
    kVerticalResolution = 2048,
    kPassCount = 4096,  // 7 when interlaced: so often all lines come
    kColorsUsed = 8192,
    kPalette = 16384,             // four bytes for each colour used: blue, green, red, alpha
    kInfoHeader = 32768,          // MBitmapInfoHeader
    kTransparentColor = 0x10000,  // Samples, all 0 when there isn't exactly one
    kOutputOrder = 0x20000,       // Order; can be set
    kKeepTransparency = 0x40000,  // set only: 1 leaves the background out of orders without alpha
    kHasBackground = 0x80000,     // the file names a background
};

enum Order : uint8_t {
    kNative = 0,  // the file's own samples, at most 8 bits each
    kRgb = 1,
    kBgr = 2,
    kBgra = 3,
    kBgr565 = 4,  // from the highest bit of the little-endian word
    kRgb565 = 5,
};

// What ZMC_PNG_DecoderScanline answers, and what kErrorCode keeps.
enum Error : uint8_t {
    kNoError = 0,
    kNoSignature = 1,
    kBadHeaderChunk = 2,  // IHDR comes twice or has another length
    kBadChecksum = 3,
    kNoHeaderChunk = 4,
    kNoPalette = 5,
    kPaletteBeforeHeader = 6,
    kPaletteAfterData = 7,
    kPaletteTwice = 8,
    kBackgroundBeforeHeader = 9,
    kBadPalette = 11,
    kGammaBeforeHeader = 13,
    kTransparencyBeforeHeader = 20,
    kResolutionBeforeHeader = 22,
    kSignificantBitsBeforeHeader = 23,
    kBadHeader = 128,
    kUnexpectedEnd = 129,     // IEND comes before the image data
    kImageDataMissing = 130,  // another chunk stands where image data should go on
    kStreamTooShort = 131,
    kBadStream = 132,
};

}  // namespace png

using ZMCPngHandle = png::Decoder*;

struct ZMCPngCreateInfo {
    MStreamHandle stream;  // at the first byte of the picture
    void* (*allocate)(size_t bytes);
    void (*release)(void* block);
};

extern "C" {

// These answer 0 or 0x8000. After a failed creation the handle still tells kErrorCode, and wants to be destroyed.
ZEL_EXPORT uint32_t ZMC_PNG_DecoderCreate(ZMCPngHandle* decoder, const ZMCPngCreateInfo* info);
ZEL_EXPORT uint32_t ZMC_PNG_DecoderSetProp(ZMCPngHandle decoder, uint32_t id, void* value, uint32_t size);
ZEL_EXPORT uint32_t ZMC_PNG_DecoderGetProp(ZMCPngHandle decoder, uint32_t id, void* value, uint32_t size);
ZEL_EXPORT uint32_t ZMC_PNG_DecoderDestroy(ZMCPngHandle* decoder);

// The next output line, from the top; in an interlaced picture all lines come once for each pass. Answers an Error, or
// 0x8000 when the file is cut off or memory is short. A failed line leaves its row untouched, and the failure repeats.
// The pitch and the line's number belong to the caller: the order of the lines is fixed.
ZEL_EXPORT uint32_t ZMC_PNG_DecoderScanline(ZMCPngHandle decoder, uint8_t* const* row, int32_t pitch,
                                            const int32_t* line);

}  // extern "C"

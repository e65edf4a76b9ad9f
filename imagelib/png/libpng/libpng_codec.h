#pragma once

#include "imagelib/components/properties.h"
#include "platform/export.h"
#include "platform/result.h"

// PNG files through libpng: the writer of the whole library, and a reader to measure our own against. The two
// components (component.h) stand on these functions.

using PNGEncodeHandle = struct PNGEncodeRecord*;
using PNGDecodeHandle = struct PNGDecodeRecord*;

struct PNGInfo {
    uint32_t interlaced;
    uint32_t passes;
    uint32_t height;  // of the output
    uint32_t width;
    uint32_t bitsPerPixel;
    uint32_t bitDepth;
    uint32_t paletteEntries;
    uint32_t rowBytes;
    uint32_t horizontalResolution;
    uint32_t verticalResolution;
    uint32_t hasTransparency;
};
static_assert(sizeof(PNGInfo) == 44);

extern "C" {

// 24 and 32 bits per pixel become colours, fewer become grey; a palette makes indices of them.
ZEL_EXPORT Result PNG_EncodeInit(MStreamHandle stream, const MBitmapInfoHeader* header, PNGEncodeHandle* encoder);
// What the encoder takes in place of a colour id of the older numbering. The encoder may be null.
ZEL_EXPORT Result PNG_EncodeSetPixelFormat(PNGEncodeHandle encoder, uint32_t* oldColorId);
// Entries of blue, green, red and a spare byte; before the first line.
ZEL_EXPORT Result PNG_EncodeSetColorTab(PNGEncodeHandle encoder, const uint8_t* palette);
// Palettes and 24-bit pixels begin with red from now on; before both.
ZEL_EXPORT Result PNG_EncodeSetRGBInvert(PNGEncodeHandle encoder);
// Several lines are padded to 4 bytes each.
ZEL_EXPORT Result PNG_EncodeScanLines(PNGEncodeHandle encoder, int32_t startRow, int32_t rows, const uint8_t* pixels,
                                      int32_t* written);
// Ends the file; 0x1007 when it isn't complete.
ZEL_EXPORT Result PNG_EncodeUninit(PNGEncodeHandle encoder);

ZEL_EXPORT Result PNG_GetInfoFromFile(MStreamHandle stream, int32_t* width, int32_t* height, int32_t* bitsPerPixel);
ZEL_EXPORT Result PNG_DecodeInit(MStreamHandle stream, PNGDecodeHandle* decoder);
// Shrinks only, keeps the ratio, and writes back what comes of it.
ZEL_EXPORT Result PNG_DecodeSetDimension(PNGDecodeHandle decoder, int32_t* width, int32_t* height);
// Interlaced pictures come several times; each pass leaves the other pixels alone. Begin with cleared lines.
ZEL_EXPORT Result PNG_DecodeScanLines(PNGDecodeHandle decoder, uint8_t* pixels, int32_t rows, int32_t* position,
                                      int32_t* read);
ZEL_EXPORT Result PNG_DecodeGetInfoHeader(PNGDecodeHandle decoder, MBitmapInfoHeader* header);
ZEL_EXPORT Result PNG_DecodeGetPngInfo(PNGDecodeHandle decoder, PNGInfo* info);
ZEL_EXPORT Result PNG_DecodeGetColorTab(PNGDecodeHandle decoder, uint8_t* palette, uint32_t* bytes);
ZEL_EXPORT Result PNG_DecodeSetRGBInvert(PNGDecodeHandle decoder);
ZEL_EXPORT Result PNG_DecodeUninit(PNGDecodeHandle decoder);

}  // extern "C"

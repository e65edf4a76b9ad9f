#pragma once

#include "imagelib/components/component.h"
#include "imagelib/pixels/color_id.h"

// The conversion between what a component delivers and what its caller wants, both in the older numbering. It chooses
// between line converters (line_converter.h: palettes, grey, low depths, transparency) and post-processing (all else).

using MCCHandle = struct MCCRecord*;

struct MCCParam {
    uint32_t reserved[10];
    uint32_t alpha;
};

extern "C" {

// Null when the pair can't be converted. The rectangles' right and bottom are the sizes to plan for. Without
// `yuvRangeSet` YUV ids keep their standard. `preferPlanned` leaves direct colours into 32 bits to post-processing.
ZEL_EXPORT MCCHandle MCC_Init(ZMCMHandle manager, const MCCParam* param, const __tag_rect* destinationRect,
                              const MPixel* destination, const __tag_rect* sourceRect, const MPixel* source,
                              uint32_t yuvRangeSet, uint32_t yuvRange, uint32_t preferPlanned);
ZEL_EXPORT void MCC_Release(MCCHandle conversion);

// As many lines and pixels as the rectangle has; the planes address the first pixel.
ZEL_EXPORT Result MCC_Process(MCCHandle conversion, uint8_t* const* destination, const __tag_rect* rect,
                              const int32_t* destinationPitches, const __tag_rect* sourceRect,
                              const uint8_t* const* source, const int32_t* sourcePitches);
ZEL_EXPORT Result MCC_Process_ICO(MCCHandle conversion, uint8_t* const* destination, const __tag_rect* rect,
                                  const int32_t* destinationPitches, const __tag_rect* sourceRect,
                                  const uint8_t* const* source, const int32_t* sourcePitches,
                                  const uint8_t* const* mask, const int32_t* maskPitches);
ZEL_EXPORT Result MCC_Align(MCCHandle conversion, __tag_rect* source, __tag_rect* destination);

// These answer 3 where post-processing converts: it needs none of them.
ZEL_EXPORT Result MCC_SetPalette(MCCHandle conversion, const uint8_t* source, const uint8_t* destination);
ZEL_EXPORT Result MCC_SetTransColor(MCCHandle conversion, uint8_t color);
ZEL_EXPORT Result MCC_SetBackGroundColor(MCCHandle conversion, uint32_t color);  // 0x00RRGGBB
ZEL_EXPORT Result MCC_SetbTransColorGif(MCCHandle conversion, uint32_t on);
ZEL_EXPORT Result MCC_SetbTransColorPng(MCCHandle conversion, uint32_t on);
ZEL_EXPORT Result MCC_SetdwTransColorGif(MCCHandle conversion, uint32_t index);
ZEL_EXPORT Result MCC_SetbSupportTransparency(MCCHandle conversion, uint32_t on);
ZEL_EXPORT Result MCC_SetAlpha(MCCHandle conversion, uint32_t on, uint32_t alpha);
ZEL_EXPORT Result MCC_SetbTransColorICO(MCCHandle conversion, uint32_t on);
// Mode 1 leaves what is already drawn under empty pixels: later passes of an interlaced picture.
ZEL_EXPORT Result MCC_SetFillMode(MCCHandle conversion, uint32_t mode);

}  // extern "C"

struct MChromaTable;
// Moves the chroma of planar YUV lines by what the tables say for the luma beside it. Either table may be null.
Result s_YUVAdjustWithTable(uint8_t* const* planes, const int32_t* pitches, int32_t width, int32_t lines,
                            uint32_t colorId, const MChromaTable* tableU, const MChromaTable* tableV,
                            int32_t horizontal, int32_t vertical);
